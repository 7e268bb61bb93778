// A small image of each page, made when it is asked for, so that hosts can show a drawing without
// drawing it.
#pragma once

#include "raster/raster.h"
#include "storage/document/content_object.h"

#include <memory>
#include <vector>

class CPage;
class CPageContainer;
class CRenderContext;

class CThumbnailSet final : public CContentObject
{
public:
    static constexpr SIZE kSize{100, 75};
    static constexpr int32_t kWholePage = -1; // in place of a layer

    CThumbnailSet() : CContentObject(CONTENT_THUMBNAILS) {}

    // The pages whose images it makes; they outlive it. The background page lies behind all others.
    void Attach(CPageContainer& container, CPage* behind);
    // Null: there is none. Where the host stops the drawing of a new one, the earlier one stays.
    const CRaster* GetImage(int32_t page, int32_t layer = kWholePage);
    CRaster RenderPage(int32_t page, int32_t layer, SIZE size = kSize) const;
    // False when there is nothing to draw.
    bool Draw(CRenderContext& context, const RECT& target, uint32_t rop, int32_t page,
              int32_t layer = kWholePage);
    void UpdatePage(int32_t page, int32_t layer = kWholePage); // its image is out of date

    // Chunk files and records of version 0x510 are written without thumbnails.
    bool ReadChunk(CChunkStream& stream, FOURCC tag) override;
    bool ReadRecord(CRecordStream& stream, FOURCC tag) override;
    bool WriteRecord(CRecordStream& stream) override;

private:
    struct ENTRY {
        bool isValid = false;
        CRaster image;
        std::vector<ENTRY> layers;
    };
    ENTRY* FindEntry(int32_t page, int32_t layer);
    const CPage* GetPage(int32_t page) const;
    void ReadImages(CRecordStream& stream);
    void KeepImage(uint32_t page, CRaster image); // that was stored

    CPageContainer* pages = nullptr;
    CPage* background = nullptr;
    std::vector<ENTRY> entries; // one for each page
};
