// Which pixels of an image the pixels of a smaller place show.
#include "raster/raster_shrinking.h"

#include <gtest/gtest.h>

#include <string_view>

namespace
{

// Shrinks pictures of black and white columns to a single row and compares the red of its pixels
// with means worked out by hand. The same columns are drawn in seven forms of depth and kind, so
// one list of results serves them all. Each pixel is then made once more by itself and must not
// differ from the one in the whole row.
constexpr int32_t kHeight = 3; // rows of one kind

// Black where the text has a '#', and white elsewhere.
CRaster MakeImage(std::string_view columns, uint32_t bits, uint32_t kind)
{
    std::vector<COLORVALUE> greys(kind == RASTER_FRAME ? 0 : RasterColorCount(bits));
    // Entry 0 is black and the rest are white, so a pixel with all its bits set is white at any of
    // these depths.
    for (size_t i = 0; i < greys.size(); ++i)
        greys[i] = i == 0 ? GreBlack : GreWhite;
    CRaster image = RasterMake(int32_t(columns.size()), kHeight, bits, greys, kind);
    const bool areInks = bits == 32;
    for (int32_t i = 0; i < image.width * kHeight; ++i) {
        const int32_t x = i % image.width;
        const bool isBlack = columns[size_t(x)] == '#';
        uint8_t* const row = image.Row(i / image.width);
        // Going bit by bit serves every depth: at 4 bits, column 3 has the bits 12 to 15, the
        // lower half of byte 1. The pixels must start as zeros, since bits are only added.
        for (uint32_t bit = uint32_t(x) * bits; bit < (uint32_t(x) + 1) * bits; ++bit)
            row[bit / 8] |= uint8_t((isBlack == areInks) << (7 - bit % 8));
    }
    return image;
}

} // namespace

TEST(ShrunkRasters, ShowTheMeanOfWhatTheirPixelsCover)
{
    constexpr struct {
        uint32_t bits, kind;
    } kForms[] = {{1, RASTER_DIB},   {4, RASTER_DIB},    {8, RASTER_DIB},   {24, RASTER_DIB},
                  {8, RASTER_FRAME}, {24, RASTER_FRAME}, {32, RASTER_FRAME}};
    const struct {
        std::string_view columns;
        std::vector<int> shown;
        bool isMirrored = false;
    } kCases[] = {
        {"##...#", {0, 255, 128}},
        {"##...#", {128, 255, 0}, true},
        {"#..#..#..#..", {170, 170, 170, 170}},
        {"#.#.#.#.#.#", {0, 255, 0, 255, 0, 255, 0, 255, 0, 128}}, // sharp but for one
        {"..#............#........", {234, 234}},
        {"#.#.#.#.#.#.#.#.#.#.#.#.#.#.#.#.#.", {128, 128}}, // a few stand for all
        {"#.", {0, 0, 255, 255}},                           // shrunk in height alone
    };
    // In the first case the pairs give 0, 255 and 127.5, which is rounded up to 128. One black
    // column in twelve gives 255 * 11 / 12, or 234.
    for (const auto& [columns, shown, isMirrored] : kCases) {
        for (const auto& [bits, kind] : kForms) {
            const CRaster image = MakeImage(columns, bits, kind);
            const int32_t last = image.width - 1;
            const PIXELBOX part{isMirrored ? last : 0, 0, isMirrored ? 0 : last, kHeight - 1};
            // Edges belong to the box: three pixels run from -5 to -3, and the three rows of the
            // image fall into row 7.
            const PIXELBOX box{-5, 7, int32_t(shown.size()) - 6, 7};
            const CRaster whole = RasterShrink(image, part, box, box);
            for (int32_t x = 0; x < whole.width; ++x) {
                const COLORVALUE color = RasterGetPixel(whole, {x, 0});
                EXPECT_EQ(color.rgb.r, shown[size_t(x)]) << columns << ", " << bits << ": " << x;
                const PIXELBOX piece{box.left + x, 7, box.left + x, 7};
                const CRaster alone = RasterShrink(image, part, box, piece);
                EXPECT_TRUE(ColorIsEqual(color, RasterGetPixel(alone, {0, 0})));
            }
        }
    }
}
