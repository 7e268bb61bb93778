// Rows of frames for devices with few colours.
#include "engine/device/row_dithers.h"

#include "engine/device/device_info.h"
#include "platform/canvas.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace
{

// Feeds rows of eight equal pixels through CRowDither and compares the packed result. The device's
// depth, the DC and the mode together decide how many bits a pixel gets. In diffused mode a dither
// carries errors from one row to the next, so the order of the calls on one object matters.
DEVICEINFO MakeInfo(int32_t depth)
{
    DEVICEINFO info;
    info.planes = 1;
    info.bitsPixel = depth;
    // Depths up to 8 give 2, 16 or 256 colours; deeper devices report -1, as GetDeviceCaps does
    // for NUMCOLORS.
    info.numColors = depth > 8 ? -1 : 1 << depth;
    return info;
}

std::vector<uint8_t> ConvertEight(CRowDither& dither, const BGR& color)
{
    // Eight pixels of n bits fill exactly n bytes, so the bit count serves as the byte count.
    std::vector<uint8_t> row(dither.GetBitsPerPixel());
    dither.Convert(std::vector(8, color), {0, 0}, row.data());
    return row;
}

} // namespace

TEST(RowDither, ChoosesTheColorsOfTheDevice)
{
    constexpr struct {
        int32_t depth;
        uint32_t byDepth, diffused, ordered, byDevice;
    } kCases[] = {{1, 4, 1, 1, 1}, {4, 4, 4, 4, 24}, {8, 8, 4, 8, 24}, {24, 24, 4, 24, 24}};
    const Canvas canvas(1, 1);
    const CRaster frame;
    for (const auto& test : kCases) {
        const auto bitsOf = [&](DITHERMODE mode) {
            return CRowDither(MakeInfo(test.depth), canvas.dc, frame, mode).GetBitsPerPixel();
        };
        EXPECT_EQ(bitsOf(DITHER_BY_DEPTH), test.byDepth) << test.depth;
        EXPECT_EQ(bitsOf(DITHER_DIFFUSED), test.diffused) << test.depth;
        EXPECT_EQ(bitsOf(DITHER_ORDERED), test.ordered) << test.depth;
        EXPECT_EQ(bitsOf(DITHER_BY_DEVICE), test.byDevice) << test.depth;
    }
}

// Chance sends errors down, right, right, down, right, right, right, down.
TEST(RowDither, HandsErrorsToTheNeighbours)
{
    using Bytes = std::vector<uint8_t>;
    const Canvas canvas(1, 1);
    const CRaster frame = RasterMake(8, 1, 24);
    CRowDither two(MakeInfo(1), canvas.dc, frame, DITHER_DIFFUSED);
    // Traced from the left, the values are 100, 100, 200, 45, 100, 200, 45 and 145. Those of 145
    // and 200 turn white and pass on -110 and -55; the others turn black and pass on their whole
    // value.
    EXPECT_EQ(ConvertEight(two, {100, 100, 100}), Bytes{0b00100101});
    CRowDither sixteen(MakeInfo(4), canvas.dc, frame, DITHER_DIFFUSED);
    // Blue 0 and red 255 are exact and leave no error. Green 100 takes the same course as the grey
    // above, so pixels 2, 5 and 7 become 0xB instead of 9.
    EXPECT_EQ(ConvertEight(sixteen, {0, 100, 255}), (Bytes{0x99, 0xB9, 0x9B, 0x9B}));
    const BGR none{0, 0, 0}; // what is left of the row before: 100, 45 and -110
    // The mask skips pixels 0, 3 and 7, which received the errors. Neither 100 nor 45 is enough
    // for white alone, so the pixels between them must stay black.
    EXPECT_EQ(ConvertEight(two, none)[0] & 0b01101110, 0);

    // The hook changes the colours before they are dithered, so black input comes out white. The
    // first row after it still takes up errors from the black row.
    two.prepare = [](std::span<BGR> row) { std::ranges::fill(row, BGR{255, 255, 255}); };
    ConvertEight(two, none);
    EXPECT_EQ(ConvertEight(two, none), Bytes{0xFF});
}

TEST(RowDither, MixesGreysFromThoseThatTheDeviceShows)
{
    const CRaster frame = RasterMake(8, 1, 8, {}, RASTER_FRAME);
    const auto countOf = [&](const Canvas& canvas, uint8_t grey) {
        CRowDither dither(MakeInfo(4), canvas.dc, frame, DITHER_ORDERED);
        const std::vector<uint8_t> row = ConvertEight(dither, {grey, grey, grey});
        return std::ranges::count_if(row, [](uint8_t pair) {
            // A byte holds two pixels, and 0 and 15 are the only nibbles divisible by 15. The
            // count is therefore of bytes with at least one grey pixel, 4 at most.
            return (pair >> 4) % 15 != 0 || (pair & 15) % 15 != 0; // neither black nor white
        });
    };
    EXPECT_EQ(countOf(Canvas(1, 1, 4), 128), 4);
    // The device info is the same as above; only the canvas behind the DC differs, and it has no
    // greys to offer.
    EXPECT_EQ(countOf(Canvas(1, 1, 1), 128), 0);
}
