// Few colours that look like all others.
#include "raster/dithering.h"

#include <gtest/gtest.h>

#include <random>

namespace
{

// Checks the dithering code by turning small test pictures into images of 1, 4, 8 or 24 bits and
// reading the pixels back as COLORREF values. The tests build a source with MakeImage, pass it
// through DibConvertRows, and compare either single pixels or, through MeanOf, the average of an 8
// by 8 square. Palettes are checked entry by entry against known colours. The tests share no
// state, so they can run in any order.
COLORREF ColorOf(const CRaster& image, int32_t x, int32_t y)
{
    return ColorToColorRef(RasterGetPixel(image, {x, y}));
}

// The colours repeat along the rows without starting afresh on each one: with side 16 and five
// colours, every row begins one colour later than the row above. The list must not be empty, as
// its size is the divisor.
CRaster MakeImage(int32_t side, std::span<const COLORREF> colors)
{
    CRaster image = RasterMake(side, side, 24);
    for (int32_t i = 0; i < side * side; ++i) {
        COLORVALUE color;
        ColorFromColorRef(color, colors[size_t(i) % colors.size()]);
        RasterSetPixel(image, {i % side, i / side}, color);
    }
    return image;
}

// Of red, green and blue in a square of eight.
std::array<double, 3> MeanOf(const CRaster& image)
{
    // The braces matter, since the loop adds to these sums. The image must be at least 8 by 8.
    std::array<double, 3> mean{};
    for (int32_t i = 0; i < 64; ++i) {
        for (uint32_t part = 0; part < 3; ++part)
            mean[part] += (ColorOf(image, i % 8, i / 8) >> 8 * part & 0xFF) / 64.0;
    }
    return mean;
}

} // namespace

TEST(Dithering, MakesPalettesForDevices)
{
    EXPECT_EQ(DibCreateEnginePalette(235), nullptr);
    EXPECT_EQ(DibCreateEnginePalette(70000), nullptr);
    const HPALETTE palette = DibCreateEnginePalette(256);
    std::array<PALETTEENTRY, 256> entries;
    // The array starts uninitialised, so a wrong count has to end the test before any entry is
    // read.
    ASSERT_EQ(GetPaletteEntries(palette, 0, 256, entries.data()), 256u);
    // The places up to 215 fit a cube of six steps per part, with red changing slowest: 59 is 1 *
    // 36 + 3 * 6 + 5, which gives 64, 160 and 255. Greys run from 216 to 235, and black is
    // expected at 236 and 255.
    const struct {
        size_t place;
        COLORREF color;
    } kKnown[] = {{0, 0},
                  {59, RGB(64, 160, 255)},
                  {215, RGB(255, 255, 255)},
                  {216, RGB(16, 16, 16)},
                  {222, RGB(120, 120, 120)},
                  {235, RGB(248, 248, 248)},
                  {236, 0},
                  {255, 0}};
    for (const auto& [place, color] : kKnown) {
        const PALETTEENTRY& entry = entries[place];
        EXPECT_EQ(RGB(entry.peRed, entry.peGreen, entry.peBlue), color) << place;
        EXPECT_EQ(DibPaletteIndexToColorRef(uint32_t(place)), color) << place;
    }
    DeleteObject(palette);

    const HPALETTE halftones = DibCreateHalftonePalette();
    ASSERT_EQ(GetPaletteEntries(halftones, 0, 256, entries.data()), kEngineColors);
    // Here the cube has five steps per part and starts at 55, so 80 is 55 + 25, the first step of
    // red, and 179 is 55 + 124, white.
    const std::pair<size_t, COLORREF> kHalftones[] = {
        {54, RGB(125, 125, 125)},  {55, 0},
        {56, RGB(0, 0, 64)},       {80, RGB(64, 0, 0)},
        {179, RGB(255, 255, 255)}, {180, RGB(128, 128, 128)},
        {230, RGB(255, 255, 255)}, {231, 0}};
    for (const auto& [place, color] : kHalftones) {
        const PALETTEENTRY& entry = entries[place];
        EXPECT_EQ(RGB(entry.peRed, entry.peGreen, entry.peBlue), color) << place;
        EXPECT_EQ(entry.peFlags, 1);
    }
    DeleteObject(halftones);
}

// A square of the pattern has the colour asked for, as nearly as 64 pixels can.
TEST(Dithering, KeepsTheColourOfAnArea)
{
    std::mt19937 random(3);
    for (int i = 0; i < 300; ++i) {
        // The mask clears the top byte, so the value is a plain RGB colour and color >> 16 below
        // needs no mask of its own.
        const uint32_t value = random() & 0xFFFFFF, grey = value & 0xFF;
        const COLORREF color = i % 3 ? value : RGB(grey, grey, grey);
        const CRaster area = MakeImage(8, std::array{color});
        // A random origin shows that the mean holds wherever the square falls on the pattern.
        const POINT place{int32_t(random() % 99), int32_t(random() % 99)};
        const std::array<double, 3> mean =
            MeanOf(DibConvertRows(area, {0, 0, 7, 7}, {8, 8}, 8, place));
        for (uint32_t part = 0; part < 3; ++part)
            EXPECT_NEAR(mean[part], color >> 8 * part & 0xFF, 1.01) << std::hex << color;
        const double light = ((color & 0xFF) + (color >> 8 & 0xFF) + (color >> 16)) / 3.0;
        // One pixel of 64 changing from 0 to 255 moves the mean by 3.98, hence the wider
        // tolerance. Light is the plain average of the three parts, without weights.
        EXPECT_NEAR(MeanOf(DibConvertRows(area, {0, 0, 7, 7}, {8, 8}, 1, place))[0], light, 4.5);
    }
    // Colours that a device has stay as they are.
    for (const uint32_t bits : {1u, 4u, 8u}) {
        for (const COLORVALUE& color : DibGetDefaultColors(bits)) {
            const COLORREF wanted = ColorToColorRef(color);
            const CRaster area = MakeImage(8, std::array{wanted});
            const CRaster shown = DibConvertRows(area, {0, 0, 7, 7}, {8, 8}, bits, {0, 0});
            for (int32_t at = 0; at < 64; ++at)
                ASSERT_EQ(ColorOf(shown, at % 8, at / 8), wanted) << bits;
        }
    }
}

// Whatever is converted by itself shows what the whole would show there, and what pixels show.
TEST(Dithering, DependsOnThePlaceAlone)
{
    const std::array<COLORREF, 5> colors{RGB(100, 100, 100), RGB(10, 200, 77), RGB(90, 30, 120),
                                         RGB(250, 251, 249), RGB(140, 20, 200)};
    const CRaster image = MakeImage(16, colors);
    for (const uint32_t bits : {1u, 4u, 8u}) {
        const CRaster whole = DibConvertRows(image, {0, 0, 15, 15}, {16, 16}, bits, {3, 5});
        // The rectangle includes its last column and row, so 5 to 15 and 6 to 12 give 11 by 7
        // pixels. The origin moves along with it: {3 + 5, 5 + 6} is {8, 11}.
        const CRaster part = DibConvertRows(image, {5, 6, 15, 12}, {11, 7}, bits, {8, 11});
        for (POINT at{0, 0}; at.y < 7; ++at.y) {
            for (at.x = 0; at.x < 11; ++at.x) {
                const COLORREF shown = ColorOf(part, at.x, at.y);
                ASSERT_EQ(shown, ColorOf(whole, at.x + 5, at.y + 6)) << bits;
                const COLORREF color = ColorOf(image, at.x + 5, at.y + 6);
                const int32_t x = at.x + 8, y = at.y + 11;
                // These functions return an index into the default colours of their depth, so it
                // is looked up there before comparing.
                const uint32_t place = bits == 8   ? DibDitherColorIndex(color, x, y)
                                       : bits == 4 ? DibDither4ColorIndex(color, x, y)
                                                   : DibDitherMono(color, x, y);
                ASSERT_EQ(shown, ColorToColorRef(DibGetDefaultColors(bits)[place])) << bits;
            }
        }
    }
}

TEST(Dithering, BringsImagesToSize)
{
    const CRaster image =
        MakeImage(2, std::array<COLORREF, 4>{0, RGB(255, 255, 255), RGB(255, 255, 255), 0});
    const CRaster mean = DibConvertRows(image, {0, 0, 1, 1}, {1, 1}, 24, {0, 0}, true);
    // Two black and two white pixels average 127.5, which is expected to be cut to 127.
    EXPECT_EQ(ColorOf(mean, 0, 0), RGB(127, 127, 127));
    const CRaster larger = DibConvertRows(image, {0, 0, 1, 1}, {5, 4}, 24, {0, 0}, true);
    // Enlarging repeats pixels without blending: column 2 comes from 2 * 2 / 5 = 0, black, and
    // column 3 from 3 * 2 / 5 = 1, white.
    EXPECT_EQ(ColorOf(larger, 2, 1), 0u);
    EXPECT_EQ(ColorOf(larger, 3, 1), RGB(255, 255, 255));
    // Refused in turn are a rectangle reaching column 2 of a two-column image, a width of zero,
    // and a depth of 16 bits.
    EXPECT_FALSE(DibConvertRows(image, {0, 0, 2, 1}, {1, 1}, 24, {0, 0}));
    EXPECT_FALSE(DibConvertRows(image, {0, 0, 1, 1}, {0, 1}, 24, {0, 0}));
    EXPECT_FALSE(DibConvertRows(image, {0, 0, 1, 1}, {1, 1}, 16, {0, 0}));
}
