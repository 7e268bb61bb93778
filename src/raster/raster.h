// An image of any kind behind one interface.
#pragma once

#include "engine/colour/colour_value.h"
#include "geometry/geometry_types.h"

#include <memory>

class CBitmapRaster;
class CDibRaster;
class CFrameRaster;
class CMaskRaster;
struct IMAGEPLACE;

enum RASTERKIND : uint32_t {
    RASTER_NONE = 0, // in streams only
    RASTER_BITMAP = 1,
    RASTER_DIB = 2,
    RASTER_FRAME = 3,
    RASTER_OLD_DIB = 4,      // in streams only
    RASTER_OLD_DIB_WORD = 5, // in streams only
    RASTER_MASK = 6
};

class CRaster
{
public:
    explicit CRaster(uint32_t kind) : kind(kind) {}
    virtual ~CRaster() = default;

    // With `take` the pixels move into the copy and this raster is left empty.
    virtual std::unique_ptr<CRaster> Clone(bool take) = 0;
    virtual uint8_t GetPlanes() const = 0;
    virtual uint8_t GetBitsPerPixel() const = 0;
    virtual bool IsMonochrome() const = 0;
    virtual bool IsMask() const { return false; }  // carries transparency
    virtual void Assign(const CRaster& other) = 0; // of the same kind
    virtual bool Equals(const CRaster& other) const = 0;
    virtual COLORVALUE GetPixel(POINT point) const = 0; // white outside
    virtual bool IsMaskPixel(POINT point) const = 0;    // transparent
    virtual void SetPixel(POINT point, const COLORVALUE& color) = 0;
    virtual void FillRect(const RECT& box, const COLORVALUE& color) = 0; // inclusive
    virtual void InvertRect(const RECT& box) = 0;                        // inclusive
    virtual std::unique_ptr<CBitmapRaster> ToBitmap() const = 0;
    virtual std::unique_ptr<CDibRaster> ToDib() const = 0;
    virtual std::unique_ptr<CMaskRaster> ToMask() const = 0;
    virtual std::unique_ptr<CFrameRaster> ToFrame() const = 0;
    // By the calls of engine/device/gdi_rasters.h; false: this kind can't be shown there.
    virtual bool StretchToDC(const IMAGEPLACE&) const { return false; }
    virtual uint32_t GetStreamSize() const { return 0; }
    virtual bool Read(CChunkStream&, uint32_t /*kindCode*/) { return false; }
    virtual bool Write(CChunkStream&) const { return false; }
    virtual bool ReadRecord(CDocStream&, uint32_t /*kindCode*/) { return false; }
    virtual bool WriteRecord(CDocStream&) const { return false; }

    const uint32_t kind; // RASTERKIND
    int32_t width = 0, height = 0;
};
