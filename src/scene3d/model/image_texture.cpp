// Stored as a block 0x1310: u16 type of the frame, u32 width, height, 0, and the rows from the last
// to the first.
#include "scene3d/model/image_texture.h"

#include "scene3d/model/node_archive.h"

#include <cstring>

namespace
{

constexpr uint32_t kToldHead = 16; // of 14 bytes

// Widened before multiplying, so that a huge width from a file can't overflow.
uint64_t RowSize(const CRaster& frame)
{
    return uint64_t(frame.width) * (frame.bitsPerPixel / 8);
}

} // namespace

bool CS3dImageTexture::SetImage(const CRaster& other)
{
    const bool isGrey = other.bitsPerPixel == 8 && other.palette.empty();
    if (!other.HasPixels() || (!isGrey && other.bitsPerPixel != 24)) return false;
    CRaster frame;
    frame.kind = RASTER_FRAME;
    frame.width = other.width;
    frame.height = other.height;
    frame.bitsPerPixel = other.bitsPerPixel;
    // No padding: 5 pixels of 24 bits take 15 bytes, not 16.
    frame.bytesPerRow = uint32_t(RowSize(frame));
    frame.head.frameType = isGrey ? FRAME_COLORMAP : FRAME_BGR;
    frame.pixels.resize(size_t(frame.bytesPerRow) * size_t(frame.height));
    // Row by row, since the rows of the other image may be padded.
    for (int32_t y = 0; y < frame.height; ++y)
        std::memcpy(frame.Row(y), other.Row(y), frame.bytesPerRow);
    // The old image stays until the new one is complete, so the other may even be this texture's
    // own.
    image = std::move(frame);
    return true;
}

bool CS3dImageTexture::Read(CS3dArchive& archive)
{
    CChunkStream& stream = archive.stream;
    CRaster frame;
    uint16_t type = 0;
    // The sizes are checked before the division below, which needs a height above 0.
    if (!archive.ReadBegin() || !stream.ReadValue(type) || !stream.ReadValue(frame.width) ||
        !stream.ReadValue(frame.height) || !stream.ReadValue(frame.head.resolution) ||
        (type != FRAME_COLORMAP && type != FRAME_BGR) || frame.width < 1 || frame.height < 1)
        return false;
    frame.kind = RASTER_FRAME;
    frame.head.frameType = type;
    frame.bitsPerPixel = type == FRAME_BGR ? 24 : 8;
    const uint64_t rowSize = RowSize(frame);
    // Dividing avoids a product that overflows. With a height of 1000 a row may have 2147483
    // bytes, and the product below then fits 32 bits.
    if (rowSize > INT32_MAX / uint64_t(frame.height)) return false;
    frame.bytesPerRow = uint32_t(rowSize);
    if (!stream.ReadBytes(frame.bytesPerRow * uint32_t(frame.height), frame.pixels)) return false;
    image = std::move(frame);
    return true;
}

// The pixels go out in one piece. That works because SetImage and Read both make rows without
// padding, which is what Read expects.
bool CS3dImageTexture::Write(CS3dArchive& archive)
{
    CChunkStream& stream = archive.stream;
    const auto size = uint32_t(image.pixels.size());
    return image && archive.WriteBegin(S3DKIND_IMAGE_TEXTURE, size + kToldHead) &&
           stream.WriteValue(uint16_t(image.head.frameType)) && stream.WriteValue(image.width) &&
           stream.WriteValue(image.height) && stream.WriteValue(uint32_t(0)) &&
           stream.Write(image.pixels.data(), size);
}
