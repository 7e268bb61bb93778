// Images in both stored forms and every version.
#include "model/records/record_file.h"
#include "raster/raster.h"
#include "storage/chunk_memory.h"

#include <algorithm>
#include <random>

namespace
{

// Writes images as records of four versions and as chunks, reads them back and compares pixels,
// palettes, masks and heads. The list starts with an empty image, and then has a plain image, a
// masked one and a frame for each depth, and last a frame with a short palette. ExpectSame is told
// whether the form keeps masks, and expects a plain image where it does not. Further tests read
// planes put together by hand, sizes that the bytes cannot fill, and damaged files.
std::vector<CRaster> MakeImages()
{
    std::vector<CRaster> images(1); // none
    std::mt19937 random(7);
    for (const uint32_t depth : {1u, 4u, 8u, 24u}) {
        std::vector<COLORVALUE> palette(RasterColorCount(depth));
        for (COLORVALUE& color : palette)
            color = ColorRGB(uint8_t(random()), uint8_t(random()), uint8_t(random()));
        CRaster image = RasterMake(9, 4, depth, palette);
        for (uint8_t& byte : image.pixels)
            byte = uint8_t(random());
        // 3780 pixels per metre are 96 per inch (3780 * 0.0254 = 96.01), which is the resolution
        // expected of the frame below.
        image.head.xPixelsPerMetre = 3780;
        image.onesAreClear = depth == 1;
        images.push_back(image);
        // The mask goes into a copy, so that the frame below is made from an image without one.
        CRaster masked = image;
        RasterInitMask(masked, true);
        RasterSetMaskBit(masked, {3, 1}, true);
        images.push_back(masked);
        const CRaster frame = RasterToKind(image, RASTER_FRAME);
        EXPECT_EQ(frame.head.resolution, 96);
        images.push_back(frame);
    }
    CRaster fewColors = RasterMake(2, 1, 8, {}, RASTER_FRAME);
    // Two colours, though 8 bits could name 256. The second pixel holds 2, one past the last
    // entry, and has to come back unchanged all the same.
    fewColors.palette = {GreRed, GreBlue};
    fewColors.pixels = {1, 2, 0, 0};
    images.push_back(fewColors);
    return images;
}

void ExpectSame(const CRaster& read, const CRaster& image, bool knowsMasks)
{
    EXPECT_EQ(read.kind, image.kind == RASTER_MASK && !knowsMasks ? RASTER_DIB : image.kind);
    EXPECT_EQ(read.pixels, image.pixels);
    EXPECT_EQ(read.mask, knowsMasks ? image.mask : std::vector<uint8_t>());
    EXPECT_EQ(read.onesAreClear, knowsMasks && image.onesAreClear);
    EXPECT_TRUE(read.head == image.head);
    // The loop indexes both palettes by one count, so differing sizes must end the comparison
    // here.
    ASSERT_EQ(read.palette.size(), image.palette.size());
    for (size_t i = 0; i < read.palette.size(); ++i)
        EXPECT_TRUE(ColorIsEqual(read.palette[i], image.palette[i])) << i;
}

TEST(RasterStreams, ImagesComeBackWhole)
{
    for (const CRaster& image : MakeImages()) {
        SCOPED_TRACE(testing::Message() << "kind " << image.kind << ", " << image.bitsPerPixel);
        for (const uint16_t version : {0x300, 0x400, 0x500, 0x510}) {
            RecordFile file(WriteRecordFile(version, [&](CRecordStream& stream) {
                return RasterWriteRecord(image, stream) && stream.WriteValue(uint8_t{77});
            }));
            CRaster read;
            uint8_t next = 0;
            ASSERT_TRUE(RasterReadRecord(read, file.stream) && file.stream.ReadValue(next));
            EXPECT_EQ(next, 77); // and leave the stream behind themselves
            // Version 0x300 loses the mask and onesAreClear; from 0x400 on both are kept.
            ExpectSame(read, image, version > 0x300);
        }
        const ChunkMemory chunks([&](CChunkStream& stream) { return RasterWrite(image, stream); });
        CRaster read;
        EXPECT_TRUE(
            chunks.ReadBack([&](CChunkStream& stream) { return RasterRead(read, stream); }));
        ExpectSame(read, image, false);
    }
}

// Four planes of one bit, as old drawings have them: a word each, full or not.
TEST(RasterStreams, PlanesBecomePixels)
{
    for (const int32_t width : {3, 16}) {
        const ChunkMemory chunks([width](CChunkStream& stream) {
            uint8_t colors[16][4] = {};
            // The red is ten times the index, so the colour of a pixel tells which index was put
            // together from the planes.
            for (uint8_t i = 0; i < 16; ++i)
                colors[i][0] = uint8_t(i * 10); // red
            // A row has four planes of two bytes. In the first row, pixel 0 is set in plane 0,
            // pixel 1 in plane 1 and pixel 2 in plane 3, which gives 1, 2 and 8. In the second
            // row, 0xC0 sets the first two pixels in all four planes, so they are 15 and the third
            // is 0.
            constexpr uint8_t rows[2][8] = {{0x80, 0, 0x40, 0, 0, 0, 0x20, 0},
                                            {0xC0, 0, 0xC0, 0, 0xC0, 0, 0xC0, 0}};
            return stream.WriteValue(uint16_t{RASTER_OLD_DIB}) && stream.WriteValue(1) &&
                   stream.WriteValue(width) && stream.WriteValue(2) &&
                   stream.WriteValue(uint8_t{4}) && stream.WriteValue(uint8_t{1}) &&
                   stream.WriteValue(8) && stream.WriteValue(colors) && stream.WriteValue(rows);
        });
        CRaster image;
        ASSERT_TRUE(
            chunks.ReadBack([&](CChunkStream& stream) { return RasterRead(image, stream); }));
        ASSERT_EQ(image.bitsPerPixel, 4u);
        const uint8_t expected[2][3] = {{1, 2, 8}, {15, 15, 0}};
        for (POINT at{0, 0}; at.y < 2; ++at.y) {
            for (at.x = 0; at.x < 3; ++at.x)
                EXPECT_EQ(RasterGetPixel(image, at).rgb.r, expected[at.y][at.x] * 10) << width;
        }
    }
}

TEST(RasterStreams, FewBytesAreNoHugeImage)
{
    for (const uint32_t kind : {RASTER_DIB, RASTER_FRAME}) {
        CRaster small = RasterMake(1, 1, 24, {}, kind), read;
        // At 24 bits this would take 1.2 thousand million bytes, while the stream holds about
        // 20000.
        small.width = small.height = 20000;
        small.head.imageSize = 4;
        // With one byte a row, 20000 rows match the bytes that are there, so the count of bytes
        // alone gives no reason to refuse the frame; the width does.
        small.bytesPerRow = 1; // of a frame
        small.pixels.resize(20000);
        const ChunkMemory chunks([&](CChunkStream& stream) { return RasterWrite(small, stream); });
        EXPECT_FALSE(
            chunks.ReadBack([&](CChunkStream& stream) { return RasterRead(read, stream); }));
        EXPECT_FALSE(read);
    }
}

// No byte of an image that a file may hold makes the reader trust a size, and pixels of what was
// read can be asked for.
TEST(RasterStreams, DamagedImagesDoNoHarm)
{
    std::mt19937 random(1);
    for (const CRaster& image : MakeImages()) {
        for (const uint16_t version : {0x300, 0x510}) {
            const Bytes file = WriteRecordFile(
                version, [&](CRecordStream& stream) { return RasterWriteRecord(image, stream); });
            // The first 20 bytes stay whole, so the damage falls on what follows them. The limit
            // of size - 1 leaves at least one byte to hit, as the remainder below must not divide
            // by zero.
            const size_t head = std::min<size_t>(20, file.size() - 1); // of the file
            for (int round = 0; round < 100; ++round) {
                Bytes damaged = file;
                for (int i = 0; i < 3; ++i)
                    damaged[head + random() % (damaged.size() - head)] = uint8_t(random());
                RecordFile records(damaged);
                CRaster read;
                // The result is ignored on purpose: whether reading succeeds or fails, the image
                // left in `read` must bear the calls below.
                RasterReadRecord(read, records.stream);
                // Reaches out of the image on the left and at the top, and past the right and
                // bottom edges of the undamaged sizes.
                RasterFillRect(read, {-3, -3, 40, 40}, GreRed);
                RasterInvertRect(read, {0, 0, 5, 5});
                // The last pixel of the size that was read is where too few bytes would show. For
                // an empty image this asks for {-1, -1}.
                RasterGetPixel(read, {read.width - 1, read.height - 1});
                RasterIsMaskPixel(read, {read.width - 1, 0});
            }
        }
    }
}

} // namespace
