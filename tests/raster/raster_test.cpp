// Pixels of every depth: each operation against the same one done pixel by pixel.
#include "geometry/points/rectangles.h"
#include "raster/frames.h"
#include "raster/pixel_reader.h"
#include "raster/raster_sampling.h"

#include <gtest/gtest.h>

#include <random>

namespace
{

// Checks what is done to whole images against the same result worked out for single pixels, at
// four depths. MakeColored gives repeatable images, and ExpectPixels compares an image before and
// after, with a rule for the pixels inside a box and no change allowed outside it. The later tests
// cover copies, frames, masks and sizes that are refused. Boxes include their right and bottom
// edges throughout.
constexpr uint32_t kDepths[] = {1, 4, 8, 24};

// Thirteen columns end within a byte at 1 and at 4 bits, so operations that work on whole bytes
// have to take care of the rest.
CRaster MakeColored(uint32_t bitsPerPixel, int32_t width = 13, int32_t height = 5)
{
    std::vector<COLORVALUE> palette;
    for (uint32_t i = 0; i < RasterColorCount(bitsPerPixel); ++i) {
        // The products wrap at 256, but as 37 is odd no two entries get the same red. Equal
        // colours therefore mean equal indices.
        const auto level = uint8_t(bitsPerPixel == 1 ? i * 255 : i * 37);
        palette.push_back(ColorRGB(level, uint8_t(255 - i * 11), uint8_t(i * 16)));
    }
    CRaster raster = RasterMake(width, height, bitsPerPixel, palette);
    std::mt19937 random(bitsPerPixel);
    for (uint8_t& byte : raster.pixels)
        byte = uint8_t(random());
    return raster;
}

bool IsInside(const RECT& box, POINT at)
{
    return at.x >= box.left && at.x <= box.right && at.y >= box.top && at.y <= box.bottom;
}

// What each pixel is afterwards, by `expected`, which gets the pixel before.
template <class Expected>
void ExpectPixels(const CRaster& before, const CRaster& after, const RECT& box, Expected expected)
{
    for (POINT at{0, 0}; at.y < before.height; ++at.y) {
        for (at.x = 0; at.x < before.width; ++at.x) {
            const COLORVALUE old = RasterGetPixel(before, at);
            EXPECT_TRUE(
                ColorIsEqual(RasterGetPixel(after, at), IsInside(box, at) ? expected(old) : old))
                << before.bitsPerPixel << " bits at " << at.x << ", " << at.y;
        }
    }
}

TEST(Raster, FillsAndInvertsExactlyTheBox)
{
    // The images have columns 0 to 12 and rows 0 to 4; `done` is what is left of `asked` within
    // them.
    const struct {
        RECT asked, done;
    } boxes[] = {{{3, 1, 9, 3}, {3, 1, 9, 3}},      {{4, 2, 4, 2}, {4, 2, 4, 2}},
                 {{-9, -9, 99, 99}, {0, 0, 12, 4}}, {{7, 4, 99, 99}, {7, 4, 12, 4}},
                 {{9, 1, 5, 3}, {5, 1, 5, 3}}, // from right to left: only the right column
                 {{13, 0, 20, 4}, kEmptyRect},      {{-5, 0, -1, 4}, kEmptyRect},
                 {{0, 5, 12, 9}, kEmptyRect}};
    for (const uint32_t depth : kDepths) {
        const CRaster before = MakeColored(depth);
        for (const auto& [asked, done] : boxes) {
            CRaster filled = before, inverted = before;
            // The last palette entry is a colour that the image can show exactly. At 24 bits there
            // is no palette to take one from.
            const COLORVALUE color = depth == 24 ? ColorRGB(1, 2, 3) : before.palette.back();
            RasterFillRect(filled, GeoPixelsUnder(asked), color);
            ExpectPixels(before, filled, done, [&](const COLORVALUE&) { return color; });
            RasterInvertRect(inverted, GeoPixelsUnder(asked));
            ExpectPixels(before, inverted, done, [&](const COLORVALUE& old) {
                // The complement also sets the top byte, which is no part of the colour, so it is
                // cut off: (1, 2, 3) becomes (254, 253, 252).
                const COLORREF opposite = ~ColorToColorRef(old) & 0xFFFFFF;
                COLORVALUE expected;
                ColorFromColorRef(expected, opposite);
                if (depth == 24) return expected;
                // The comparison serves as index: the first colour gives 1 and so turns into the
                // second, and the second gives 0 and turns into the first.
                if (depth == 1) return before.palette[ColorIsEqual(old, before.palette[0])];
                // Other palettes need not hold the opposite colour, so the entry nearest to it is
                // expected.
                return before.palette[RasterNearestColor(before.palette, opposite)];
            });
        }
    }
}

TEST(Raster, CopiesPartsWithTheirMask)
{
    for (const uint32_t depth : kDepths) {
        CRaster image = MakeColored(depth);
        RasterInitMask(image, false);
        RasterSetMaskBit(image, {5, 2}, false);
        // Columns 3 to 11 and rows 1 to 3 make 9 by 3 pixels. The mask pixel {5, 2} moves to {2,
        // 1}.
        const CRaster part = RasterCopyRect(image, {3, 1, 11, 3});
        ASSERT_EQ(part.width, 9);
        ASSERT_EQ(part.height, 3);
        for (POINT at{0, 0}; at.y < part.height; ++at.y) {
            for (at.x = 0; at.x < part.width; ++at.x) {
                const POINT source{at.x + 3, at.y + 1};
                EXPECT_TRUE(ColorIsEqual(RasterGetPixel(part, at), RasterGetPixel(image, source)));
                EXPECT_EQ(RasterIsMaskPixel(part, at), source == (POINT{5, 2}));
            }
        }
        // Column 13 is one past the last. Copying refuses such a box, while filling cuts it to the
        // image.
        EXPECT_FALSE(RasterCopyRect(image, {3, 1, 13, 3})); // reaches out of the image
    }
}

TEST(Raster, ShowsTheSamePictureInEveryForm)
{
    for (const uint32_t depth : kDepths) {
        const CRaster image = MakeColored(depth);
        const CRaster frame = RasterToKind(image, RASTER_FRAME);
        EXPECT_GE(frame.bitsPerPixel, 8u);
        // The rule returns the old colour, so no pixel may differ, whatever the box.
        ExpectPixels(image, frame, kEmptyRect, [](const COLORVALUE& old) { return old; });
        const CRaster back = RasterToKind(frame, RASTER_DIB);
        ExpectPixels(image, back, kEmptyRect, [](const COLORVALUE& old) { return old; });
    }
}

TEST(Raster, FramesWithoutAPaletteRunFromBlackToWhite)
{
    for (const auto& [bits, last] : {std::pair<uint32_t, uint8_t>{1, 0x40}, {8, 0xFF}}) {
        CRaster frame = RasterMake(2, 1, bits, {}, RASTER_FRAME);
        // Sets the second pixel alone: at 1 bit it is the second highest bit of byte 0, at 8 bits
        // it is byte 1.
        frame.Row(0)[bits == 1 ? 0 : 1] = last;
        // The DIB made from the frame must show the same greys, and so must the reader of pixels,
        // which is asked apart from RasterGetPixel.
        for (const CRaster& image : {frame, RasterToKind(frame, RASTER_DIB)}) {
            EXPECT_TRUE(ColorIsEqual(RasterGetPixel(image, {0, 0}), GreBlack));
            EXPECT_TRUE(ColorIsEqual(RasterGetPixel(image, {1, 0}), GreWhite));
            EXPECT_EQ(CPixelReader(image).Read({1, 0}), (BGR{255, 255, 255}));
        }
    }
}

TEST(Raster, FramesTakeRowsOfOthers)
{
    CRaster frame = RasterMake(3, 4, 24, {}, RASTER_FRAME);
    const CRaster mapped = RasterConvertFrame(frame, FRAME_COLORMAP);
    EXPECT_EQ(mapped.bitsPerPixel, 8u);
    CRaster source = frame;
    RasterFillRect(source, {0, 0, 2, 3}, GreRed);
    EXPECT_TRUE(
        ColorIsEqual(RasterGetPixel(RasterConvertFrame(source, FRAME_COLORMAP), {2, 3}), GreRed));
    // The source has four rows, but from row 3 on there is room for one; row 2 must stay black.
    RasterCopyRows(frame, source, 3); // as many as there is room for
    EXPECT_TRUE(ColorIsEqual(RasterGetPixel(frame, {0, 2}), GreBlack));
    EXPECT_TRUE(ColorIsEqual(RasterGetPixel(frame, {2, 3}), GreRed));

    // The mean of four; that of the upper two is rounded by itself in colours.
    for (const auto& [bits, mean] : {std::pair{24u, 127}, std::pair{8u, 128}}) {
        CRaster four = RasterMake(2, 2, bits, {}, RASTER_FRAME);
        CRaster half = RasterMake(1, 3, bits, {}, RASTER_FRAME);
        RasterSetPixel(four, {0, 0}, GreWhite);
        RasterSetPixel(four, {0, 1}, GreWhite);
        // The pixels are 255 and 0 above, 255 and 2 below. Their sum of 512 gives 128 at 8 bits.
        // At 24 bits the upper mean of 127.5 is first cut to 127, which brings the result down to
        // 127.
        RasterSetPixel(four, {1, 1}, ColorRGB(2, 2, 2));
        // Two rows become one, put into row 1; row 2 stays as it was.
        RasterHalveRows(half, four, 1);
        EXPECT_EQ(RasterGetPixel(half, {0, 1}).rgb.r, mean);
        EXPECT_TRUE(ColorIsEqual(RasterGetPixel(half, {0, 2}), GreBlack));
    }
}

TEST(Raster, MasksColors)
{
    CRaster image = RasterMake(3, 1, 24);
    RasterSetPixel(image, {0, 0}, GreRed);
    RasterSetPixel(image, {1, 0}, GreGrey);
    RasterSetPixel(image, {2, 0}, GreWhite);
    for (const bool isClear : {true, false}) {
        // A colour counts if each of its parts lies in the range. Red fails as its green is 0, and
        // white on the upper limit still belongs. isClear turns the whole mask round.
        RasterBuildMask(image, RGB(100, 100, 100), RGB(255, 255, 255), isClear);
        EXPECT_EQ(RasterIsMaskPixel(image, {0, 0}), !isClear);
        EXPECT_EQ(RasterIsMaskPixel(image, {1, 0}), isClear);
        EXPECT_EQ(RasterIsMaskPixel(image, {2, 0}), isClear);
    }
    EXPECT_FALSE(RasterIsMaskPixel(image, {3, 0}));
    const CRaster copy = image;
    EXPECT_FALSE(RasterIsEqual(image, copy)); // two images with masks never are
    // Without its mask the converted image can be compared by its pixels.
    EXPECT_TRUE(RasterIsEqual(image, RasterToKind(image, RASTER_DIB)));
}

TEST(Raster, RefusesSizesThatNoImageHas)
{
    EXPECT_FALSE(RasterMake(0, 5, 8));
    EXPECT_FALSE(RasterMake(5, -1, 8));
    // A single row of this width would need over 6 thousand million bytes, more than 32 bits can
    // count.
    EXPECT_FALSE(RasterMake(INT32_MAX, INT32_MAX, 24));
    EXPECT_FALSE(RasterMakeHatch(32, GreBlack, GreWhite));
    const CRaster hatch = RasterMakeHatch(4, GreBlack, GreWhite); // 9f, but 00 in the sixth row
    // Set bits show the second colour: 9f starts with 100, so the first pixel is white and the
    // next one black.
    EXPECT_TRUE(ColorIsEqual(RasterGetPixel(hatch, {0, 0}), GreWhite));
    EXPECT_TRUE(ColorIsEqual(RasterGetPixel(hatch, {1, 0}), GreBlack));
    EXPECT_TRUE(ColorIsEqual(RasterGetPixel(hatch, {0, 5}), GreBlack));
}

} // namespace
