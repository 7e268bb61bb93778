// Lines cross the rows where the device lets polygons end.
#include "styles/gradients/band_image.h"

#include "engine/clipper/edge_trace.h"
#include "engine/image_drawing.h"
#include "engine/render_context.h"
#include "geometry/points/rectangles.h"

// Builds bands of colour in an image in memory and stretches it onto the device. Each colour first
// becomes a pattern of bytes; every fill then carries a row on from the column where the last one
// stopped, so bands must come from left to right.
std::vector<BANDPATTERN> MakeBandPatterns(std::span<const COLORVALUE> colors)
{
    std::vector<BANDPATTERN> patterns(colors.size());
    for (size_t i = 0; i < colors.size(); ++i) {
        const COLORVALUE::RGBPARTS rgb = ColorGetRGB(colors[i]);
        const uint8_t pixel[] = {rgb.b, rgb.g, rgb.r};
        // Byte 15 starts a sixth pixel, so the index wraps to blue again.
        for (size_t j = 0; j < sizeof(BANDPATTERN); ++j)
            patterns[i][j] = pixel[j % 3];
    }
    return patterns;
}

// The spare columns on the right take what a pattern writes past the last column.
CBandImage::CBandImage(const PIXELBOX& box, std::span<const BANDPATTERN> patterns)
    : box(box), width(GeoCountPixels(box).cx),
      image(RasterMake(int32_t(width) + kBandPixels, GeoCountPixels(box).cy, 24)),
      patterns(patterns), filled(size_t(image.height))
{
}

void CBandImage::FillToEdge(POINT top, POINT bottom, size_t color)
{
    const int32_t first = std::max(top.y, box.top), end = std::min(bottom.y, box.bottom + 1);
    if (first >= end) return;
    CEdgeTrace edge({top, bottom, 1}, first, CEdgeTrace::Border);
    for (int32_t row = first; row < end; ++row, edge.GoToNextRow())
        FillTo(row, edge.first, color);
}

void CBandImage::FillToLine(POINT top, POINT bottom, size_t color)
{
    FillToEdge(top, bottom, color);
    // Leaning to the left, the line leaves the rows above its upper end wholly on its left side;
    // leaning to the right, those from its lower end down.
    if (top.x > bottom.x) FillRows(box.top, std::min(top.y, box.bottom + 1), color);
    if (top.x < bottom.x) FillRows(std::max(bottom.y, box.top), box.bottom + 1, color);
}

void CBandImage::FillRows(int32_t first, int32_t end, size_t color)
{
    for (int32_t row = first; row < end; ++row)
        FillTo(row, int64_t{box.right} + 1, color);
}

bool CBandImage::Draw(CRenderContext& context, const PIXELBOX& target) const
{
    const PIXELBOX shown{0, 0, int32_t(width) - 1, image.height - 1};
    GreDrawImage(context, target, SRCCOPY, image, &shown);
    return context.ContinueDrawing();
}
