// The owner of one image, or of none.
#pragma once

#include "raster/raster.h"

// Keeps an image behind a pointer that may be null, so that an empty holder answers with zero
// sizes instead of failing. Copies clone the image, while moves hand it over.
class CImageHolder
{
public:
    CImageHolder() = default;
    CImageHolder(CRaster& source, bool take) : raster(source.Clone(take)) {}
    CImageHolder(const CImageHolder& other)
        : raster(other.raster ? other.raster->Clone(false) : nullptr)
    {
    }
    CImageHolder(CImageHolder&&) noexcept = default;
    // The copy is complete before the old image goes, so assigning a holder to itself works.
    CImageHolder& operator=(const CImageHolder& other) { return *this = CImageHolder(other); }
    CImageHolder& operator=(CImageHolder&&) noexcept = default;

    // Still owned here: the pointer ends with Clear, assignment or the holder.
    CRaster* Get() const { return raster.get(); }
    void Clear() { raster.reset(); }
    int32_t GetWidth() const { return raster ? raster->width : 0; }
    int32_t GetHeight() const { return raster ? raster->height : 0; }

    bool Contains(POINT point) const;
    bool ClipToImage(RECT& box) const;
    void FillRect(const RECT& box, const COLORVALUE& color);
    bool InvertRect(const RECT& box);
    uint32_t GetStreamSize() const { return 2 + (raster ? raster->GetStreamSize() : 0); }
    bool Read(CChunkStream& stream);
    bool Write(CChunkStream& stream) const;
    bool ReadRecord(CDocStream& stream);
    bool WriteRecord(CDocStream& stream) const;

private:
    std::unique_ptr<CRaster> raster;
};
