// Drawings as images: their size, what is clear, and colours in between.
#include "model/conversion/bitmap_renderer.h"

#include "engine/dc_render_context.h"
#include "engine/engine_start.h"

#include <gtest/gtest.h>

namespace
{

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
    for (const auto& [resolution, width] :
         {std::pair(31, 0), {32, 32}, {96, 96}, {600, 600}, {601, 0}}) {
        const CRaster image = SymRenderImage(kInch, resolution, false, drawNothing);
        EXPECT_EQ(image.width, width);
        EXPECT_EQ(image.height, width);
    }
    EXPECT_FALSE(SymRenderImage({0, 0, 100, 25400}, 96, false, drawNothing)) << "no pixel wide";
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

TEST(RenderedImages, MergePixelsWhenSmooth)
{
    const CGreStartCounter engine;
    const auto draw = [](CRenderContext& context) { return DrawHalf(context, GreBlackFill); };
    for (const bool isSmooth : {false, true}) {
        const CRaster image = SymRenderImage(kInch, 33, false, draw, isSmooth); // half of the 17th
        int greys = 0;
        for (int32_t x = 0; x < image.width; ++x) {
            const COLORREF color = ColorToColorRef(RasterGetPixel(image, {x, 16}));
            greys += color != 0 && color != RGB(255, 255, 255);
        }
        EXPECT_EQ(greys, isSmooth ? 1 : 0);
    }
}

} // namespace
