// Drawing into images.
#include "engine/engine_start.h"
#include "engine/image_drawing.h"
#include "engine/raster_render_context.h"
#include "engine/styles/solid_fill.h"

#include <gtest/gtest.h>

namespace
{

// Draws into images held in memory and reads them back as text. One scene with a triangle, a very
// tall strip and an image with a clear pixel is drawn whole, in bands and as a silhouette, and the
// first picture is the measure for the others. A separate test checks the resolution and size that
// a context reports for its image.
const CGreStartCounter engine;

std::string Describe(const CRaster& image)
{
    std::string text;
    for (POINT at{0, 0}; at.y < image.height; ++at.y) {
        for (at.x = 0; at.x < image.width; ++at.x) {
            // Red is the low byte here, so 0xFF is pure red. Colours that are not black, white or
            // red all become 'g'.
            const COLORREF color = ColorToColorRef(RasterGetPixel(image, at));
            text += color == 0 ? '.' : color == 0xFFFFFF ? 'w' : color == 0xFF ? 'r' : 'g';
        }
        text += '\n';
    }
    return text;
}

CRaster MakeSource() // red and green, and a clear pixel
{
    CRaster source = RasterMake(2, 2, 24);
    RasterFillRect(source, {0, 0, 0, 1}, GreRed);
    RasterFillRect(source, {1, 0, 1, 1}, GreGreen);
    // The mask has to exist before a bit of it can be cleared.
    RasterInitMask(source, false);
    RasterSetMaskBit(source, {1, 1}, false);
    return source;
}

void DrawScene(CRenderContext& context)
{
    CSolidFill fill(GreRed);
    // The guards come after the fill and so end before it, leaving the context without a pointer
    // to a dead style.
    const StyleGuard<CFillStyle> filled(context.fill, &fill);
    const StyleGuard<CLineStyle> unlined(context.line, GreNoLine);
    context.DrawPolyline(std::array<POINT, 3>{{{0, 0}, {7, 0}, {0, 7}}}, true);
    // Its height of 4000000000 doesn't fit in 32 signed bits, yet column 7 must come out filled.
    context.DrawPolyline(
        std::array<POINT, 4>{
            {{7, -2000000000}, {8, -2000000000}, {8, 2000000000}, {7, 2000000000}}},
        true);
    GreDrawImage(context, {4, 4, 7, 7}, SRCCOPY, MakeSource(), nullptr);
}

} // namespace

TEST(RasterRenderContext, MeasuresItsImage)
{
    CRaster frame = RasterMake(144, 72, 24, {}, RASTER_FRAME);
    frame.head.resolution = 72;
    const struct {
        CRaster image;
        SIZE resolution;
        // Without a resolution the image counts as one inch, 25 millimetres. At 100 per inch 300
        // columns are 3 inches, 76.2 cut to 76. The frame brings its own 72, so 144 columns make
        // 50.
        POINT perInch, millimetres;
    } kCases[] = {{RasterMake(300, 150, 24), {0, 0}, {300, 150}, {25, 25}},
                  {RasterMake(300, 150, 24), {100, 0}, {100, 150}, {76, 25}},
                  {frame, {0, 0}, {72, 72}, {50, 25}},
                  {{}, {0, 0}, {0, 0}, {0, 0}}};
    for (const auto& [image, resolution, perInch, millimetres] : kCases) {
        const CRasterRenderContext context(image, resolution);
        const DEVICEINFO& info = context.GetDevice()->info;
        EXPECT_EQ((POINT{info.logPixelsX, info.logPixelsY}), perInch);
        EXPECT_EQ((POINT{info.horzSize, info.vertSize}), millimetres);
    }
}

TEST(RasterRenderContext, DrawsShapesAndImagesWholeAndInBands)
{
    CRasterRenderContext whole(RasterMake(8, 8, 24));
    DrawScene(whole);
    const std::string picture = Describe(whole.GetImage());
    // Skips four rows of eight letters and a line end. In the last two rows the strip in column 7
    // shows through the clear pixel.
    EXPECT_EQ(picture.substr(4 * 9), "rrr.rrgg\nrr..rrgg\nr...rr.r\n....rr.r\n");

    std::string bands;
    // Bands of 3, 3 and 2 rows make up the page of 8; each draws the entire scene.
    for (const int32_t top : {0, 3, 6}) {
        CRasterRenderContext band(RasterMake(8, top == 6 ? 2 : 3, 24), top, 8);
        DrawScene(band);
        bands += Describe(band.DetachImage());
        EXPECT_FALSE(band.GetImage());
    }
    EXPECT_EQ(bands, picture);

    CRasterRenderContext copy(RasterMake(8, 8, 24)), coverage(RasterMake(8, 8, 24));
    GreBlitFromContext(copy, {0, 0, 8, 8}, SRCCOPY, &whole, nullptr);
    EXPECT_EQ(Describe(copy.GetImage()), picture);
    coverage.SetSilhouette(true);
    DrawScene(coverage);
    // Whatever was painted must turn white, while dots and line ends stay.
    std::string white = picture;
    for (char& pixel : white)
        pixel = pixel == 'r' || pixel == 'g' ? 'w' : pixel;
    EXPECT_EQ(Describe(coverage.GetImage()), white);
}
