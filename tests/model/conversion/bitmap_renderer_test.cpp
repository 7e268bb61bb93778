// Drawings as images: their size, what is clear, and colours in between.
#include "model/conversion/bitmap_renderer.h"

#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "model/records/record_file.h"
#include "model/records/symbol_record.h"
#include "model/symbols/picture_symbol.h"

#include <gtest/gtest.h>

namespace
{

// At 25400 units to the inch, a drawing of this size has as many pixels a side as the resolution
// names.
constexpr RECT kInch{0, 0, 25400, 25400};

// The left half of an inch.
bool DrawHalf(CRenderContext& context, CFillStyle* fill)
{
    const StyleGuard noLine(context.line, GreNoLine);
    context.FillRect({0, 0, 12700, 25400}, fill);
    return true;
}

TEST(RenderedImages, HaveTheSizeThatTheResolutionAsksFor)
{
    const CGreStartCounter engine;
    const auto drawNothing = [](CRenderContext&) { return true; };
    // 32 and 600 are still taken; 31 and 601, just outside, give an empty image whose sides are 0.
    // The first entry names its type because the braced ones take theirs from it.
    for (const auto& [resolution, width] :
         {std::pair(31, 0), {32, 32}, {96, 96}, {600, 600}, {601, 0}}) {
        const CRaster image = SymRenderImage(kInch, resolution, false, drawNothing);
        EXPECT_EQ(image.width, width);
        EXPECT_EQ(image.height, width);
    }
    // 100 units at 96 to the inch are 0.38 of a pixel.
    EXPECT_FALSE(SymRenderImage({0, 0, 100, 25400}, 96, false, drawNothing)) << "no pixel wide";
    // At 96 this would be 19200 by 9600, some 184 million pixels against a limit of 16.8 million,
    // so both sides must shrink by the same factor, and the width stays twice the height but for
    // rounding.
    const CRaster wide = SymRenderImage({0, 0, 200 * 25400, 100 * 25400}, 96, false, drawNothing);
    EXPECT_LE(wide.width * wide.height, 1 << 24) << "it becomes coarser";
    EXPECT_NEAR(wide.width, wide.height * 2, 2);
    EXPECT_FALSE(SymRenderImage(kInch, 96, false, [](CRenderContext&) { return false; }));
}

TEST(RenderedImages, AreClearWhereNothingWasDrawn)
{
    const CGreStartCounter engine;
    for (const bool isSmooth : {false, true}) {
        const CRaster image = SymRenderImage(
            kInch, 96, true,
            [](CRenderContext& context) { return DrawHalf(context, GreWhiteFill); }, isSmooth);
        ASSERT_TRUE(image);
        EXPECT_FALSE(RasterIsMaskPixel(image, {20, 50})) << "though it is white";
        EXPECT_TRUE(RasterIsMaskPixel(image, {70, 50}));
    }
}

TEST(RenderedImages, KeepThinLinesOfClearPictures)
{
    const CGreStartCounter engine;
    CRaster image = RasterMake(96, 96, 24);
    RasterInitMask(image, true);
    for (int32_t y = 0; y < image.height; ++y) {
        RasterSetPixel(image, {21, y}, GreRed);
        RasterSetMaskBit(image, {21, y}, true);
    }
    const CRefHandle<CPictureSymbol> picture(
        new CPictureSymbol(new CPictureHandle(image), {0, 0, 95, 95}, kInch));
    // Column 21 of 96 falls between 8.75 and 9.17 of 40 columns. Taking one source column out of
    // 2.4 could pass over it, and mixing it with its neighbours would change the red, yet one pure
    // red column is wanted.
    const CRaster drawn = SymRenderImage(
        kInch, 40, true, [&](CRenderContext& context) { return picture->Draw(context, 0); });
    int32_t lines = 0;
    for (int32_t x = 0; x < drawn.width; ++x) {
        if (RasterIsMaskPixel(drawn, {x, 20})) continue;
        ++lines;
        EXPECT_TRUE(ColorIsEqual(RasterGetPixel(drawn, {x, 20}), GreRed));
    }
    EXPECT_EQ(lines, 1);
}

TEST(RenderedImages, MergePixelsWhenSmooth)
{
    const CGreStartCounter engine;
    const auto draw = [](CRenderContext& context) { return DrawHalf(context, GreBlackFill); };
    for (const bool isSmooth : {false, true}) {
        // 12700 units at 33 to the inch are 16.5 pixels, so column 16 is half covered: grey when
        // smooth, plain black or white otherwise.
        const CRaster image = SymRenderImage(kInch, 33, false, draw, isSmooth); // half of the 17th
        int greys = 0;
        for (int32_t x = 0; x < image.width; ++x) {
            const COLORREF color = ColorToColorRef(RasterGetPixel(image, {x, 16}));
            greys += color != 0 && color != RGB(255, 255, 255);
        }
        EXPECT_EQ(greys, isSmooth ? 1 : 0);
    }
}

TEST(RenderedImages, KeepTheDepthOfPictures)
{
    const CGreStartCounter engine;
    const struct {
        uint32_t depth, kept;
    } cases[] = {{1, 4}, {4, 4}, {8, 8}, {24, 24}}; // two colours, and the corners beside them
    for (const auto& [depth, kept] : cases) {
        SCOPED_TRACE(depth);
        const COLORVALUE colors[] = {GreRed, GreBlue};
        CRaster image = RasterMake(8, 8, depth, colors);
        RasterFillRect(image, {0, 0, 7, 3}, GreBlack);
        RasterFillRect(image, {0, 4, 7, 7}, GreWhite);
        const CRefHandle<CPictureSymbol> picture(
            new CPictureSymbol(new CPictureHandle(image), {0, 0, 7, 7}, kInch));
        // Turned, the square no longer fills the raster that is stored, and the corners left over
        // have to be white.
        picture->Rotate({0, 0}, 450);
        RecordFile file(WriteRecordFile(
            0x300, [&](CRecordStream& stream) { return picture->WriteRecord(stream); }));
        CSymbolRef read;
        ASSERT_TRUE(SymCreateFromRecord(file.stream, read));
        const CRaster& stored = dynamic_cast<CPictureSymbol&>(*read).GetPictureHandle()->image;
        EXPECT_EQ(stored.bitsPerPixel, kept);
        // A sixth of the height below the centre is still on the lower half's side of the slanted
        // border. The expected colour is read from the source, since a palette of just red and
        // blue has no white to give back.
        const COLORVALUE low = RasterGetPixel(stored, {stored.width / 2, stored.height * 2 / 3});
        EXPECT_TRUE(ColorIsEqual(low, RasterGetPixel(image, {4, 5})));
        EXPECT_TRUE(ColorIsEqual(RasterGetPixel(stored, {0, 0}), GreWhite));
    }
}

} // namespace
