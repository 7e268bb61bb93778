// Images as other programs hand them over, and as devices hold them.
#include "engine/engine_start.h"
#include "platform/canvas.h"
#include "raster/device_bitmap.h"
#include "raster/packed_dib.h"
#include "storage/chunk_memory.h"

#include <gtest/gtest.h>

#include <cstring>
#include <random>

namespace
{

// Takes images through packed DIB bytes, chunk storage and device bitmaps, and compares what comes
// back pixel by pixel. The images are made from their depth alone, so a failure repeats itself;
// headers that the writer would not produce are put together by hand. Bytes cut short must give no
// image rather than a part of one. The engine object is constructed before main runs and lasts
// until after the tests.
const CGreStartCounter engine;

CRaster MakeImage(uint32_t depth)
{
    std::mt19937 random(depth);
    std::vector<COLORVALUE> palette(RasterColorCount(depth));
    for (COLORVALUE& color : palette)
        color = ColorRGB(uint8_t(random()), uint8_t(random()), uint8_t(random()));
    // Nine pixels take 2, 5, 9 or 27 bytes at the four depths. None of these is a multiple of
    // four, so the rows of a DIB need padding at each depth.
    CRaster image = RasterMake(9, 4, depth, palette);
    for (uint8_t& byte : image.pixels)
        byte = uint8_t(random());
    return image;
}

void ExpectSamePixels(const CRaster& read, const CRaster& image)
{
    // A failed ASSERT leaves this helper alone, not the test that called it; here it keeps the
    // loops from comparing images of different sizes.
    ASSERT_EQ(read.width, image.width);
    ASSERT_EQ(read.height, image.height);
    for (POINT at{0, 0}; at.y < image.height; ++at.y) {
        for (at.x = 0; at.x < image.width; ++at.x)
            EXPECT_TRUE(ColorIsEqual(RasterGetPixel(read, at), RasterGetPixel(image, at)))
                << image.bitsPerPixel << " bits at " << at.x << ", " << at.y;
    }
}

} // namespace

TEST(PackedDib, ComesBackWholeAndNeverInPart)
{
    for (const uint32_t depth : {1u, 4u, 8u, 24u}) {
        const CRaster image = MakeImage(depth);
        const std::vector<uint8_t> dib = RasterToPackedDib(image);
        ExpectSamePixels(RasterFromPackedDib(dib), image);
        for (size_t size = 0; size < dib.size(); ++size) // nothing behind the bytes is read
            EXPECT_FALSE(RasterFromPackedDib(std::vector(dib.begin(), dib.begin() + long(size))));
    }
}

// Two colours in a table for sixteen, the top row first; then pixels of 32 bits with masks.
TEST(PackedDib, FollowsItsHeader)
{
    // The negative height puts the top row first. Read from the bottom up, pixel {0, 0} would come
    // out green instead of red.
    BITMAPINFOHEADER header{sizeof header, 2, -2, 1, 4, BI_RGB, 0, 0, 0, 2, 0};
    std::vector<uint8_t> dib(sizeof header);
    std::memcpy(dib.data(), &header, sizeof header);
    // Table entries hold blue, green, red and a spare byte, so these are red and green. Each row
    // then fills four bytes: 0x01 holds the pixels 0 and 1, and 0x11 holds 1 and 1.
    dib.insert(dib.end(), {0, 0, 255, 0, 0, 255, 0, 0, 0x01, 0, 0, 0, 0x11, 0, 0, 0});
    const CRaster small = RasterFromPackedDib(dib);
    ASSERT_EQ(small.palette.size(), 16u);
    EXPECT_TRUE(ColorIsEqual(RasterGetPixel(small, {0, 0}), GreRed));
    EXPECT_TRUE(ColorIsEqual(RasterGetPixel(small, {0, 1}), GreGreen));

    header = {sizeof header, 1, 1, 1, 32, BI_BITFIELDS, 0, 0, 0, 0, 0};
    std::memcpy(dib.data(), &header, sizeof header);
    // Cuts off the old table and pixels, so that the masks follow the new header directly.
    dib.resize(sizeof header);
    dib.insert(dib.end(), {255, 0, 0, 0, 0, 255, 0, 0, 0, 0, 255, 0, 255, 0, 0, 0}); // red is low
    const CRaster masked = RasterFromPackedDib(dib);
    ASSERT_EQ(masked.bitsPerPixel, 24u);
    EXPECT_TRUE(ColorIsEqual(RasterGetPixel(masked, {0, 0}), GreRed));

    // Of the oldest form: two pixels of one bit.
    const uint8_t oldest[] = {12, 0, 0, 0,   2, 0,   1, 0,    1, 0, 1,
                              0,  0, 0, 255, 0, 255, 0, 0x40, 0, 0, 0};
    // Here the header has 12 bytes with sizes of 16 bits, and the table has three bytes a colour.
    // The row byte 0x40 is 01 in its upper bits: first red, then green.
    const CRaster old = RasterFromPackedDib(oldest);
    EXPECT_TRUE(ColorIsEqual(RasterGetPixel(old, {0, 0}), GreRed));
    EXPECT_TRUE(ColorIsEqual(RasterGetPixel(old, {1, 0}), GreGreen));
    for (size_t size = 0; size < sizeof oldest; ++size)
        EXPECT_FALSE(RasterFromPackedDib(std::span(oldest).first(size)));
}

TEST(PackedDib, IsStoredWholeWhateverSizeItTells)
{
    const CRaster image = MakeImage(24);
    std::vector<uint8_t> dib = RasterToPackedDib(image);
    // The true size is 4 rows of 28 bytes, 112 in all. The header may leave it at 0, tell too
    // little or tell two bytes too many; the value 7 behind the image is found only if writer and
    // reader agree on the length.
    for (const uint32_t size : {0u, 1u, 114u}) {
        std::memcpy(&dib[offsetof(BITMAPINFOHEADER, biSizeImage)], &size, sizeof size);
        const ChunkMemory chunks([&](CChunkStream& stream) {
            return RasterWrite(RasterFromPackedDib(dib), stream) && stream.WriteValue(7);
        });
        CRaster read;
        int32_t next = 0;
        EXPECT_TRUE(chunks.ReadBack([&](CChunkStream& stream) {
            return RasterRead(read, stream) && stream.ReadValue(next);
        }));
        EXPECT_EQ(next, 7);
        ExpectSamePixels(read, image);
    }
}

TEST(DeviceBitmap, HoldsTheSamePicture)
{
    const Canvas canvas(1, 1);
    for (const uint32_t depth : {1u, 4u, 8u, 24u}) {
        const CRaster image = MakeImage(depth);
        const HBITMAP bitmap = RasterToBitmap(image, canvas.dc);
        ASSERT_TRUE(bitmap);
        // A device bitmap of one bit keeps no colours, so the two of the palette have to be handed
        // in again.
        ExpectSamePixels(depth == 1 ? RasterFromBitmap(bitmap, image.palette[0], image.palette[1])
                                    : RasterFromBitmap(bitmap),
                         image);
        DeleteObject(bitmap);
    }
    EXPECT_FALSE(RasterToBitmap(RasterMake(32768, 1, 1), canvas.dc));
}
