// An image that picture symbols share.
#pragma once

#include "raster/raster.h"
#include "storage/stream/document_stream.h"

class CPictureHandle final : public CRefObject
{
public:
    explicit CPictureHandle(CRaster image = {}) : image(std::move(image)) {}

    CObjectRef Clone() override { return MakeRef<CPictureHandle>(image); }

    // Chunks: 0xC0000060, i32 id, the image as a typed value; reading begins behind the tag.
    // Records: i32 id and the image in a record; a negative id is the reader's affair.
    static constexpr uint32_t kBeginTag = 0xC0000060;
    bool ReadChunk(CChunkStream& stream);
    bool WriteChunk(CChunkStream& stream);
    bool WriteRecord(CDocStream& stream);

    CRaster image;
};

using CPictureHandleRef = CRefHandle<CPictureHandle>;
