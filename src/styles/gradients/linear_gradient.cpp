// The bands are laid out where they are rows. Under a clip they are then turned onto the device, as
// an image or as polygons; else the shapes are cut into rectangles.
#include "styles/gradients/linear_gradient.h"

#include "engine/render_context.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/polygon_list.h"
#include "geometry/points/rectangles.h"
#include "styles/gradients/gradient_definition.h"

#include <algorithm>
#include <cstdlib>

namespace
{

constexpr uint32_t kBoxesPerPoll = 20;
constexpr int64_t kMostBands = 256;

// A quarter turn to the left, of points and of the pixels to the right of and below them.
constexpr POINT LayDown(POINT point)
{
    return {GeoSaturate(-int64_t(point.y)), point.x};
}
constexpr PIXELBOX LayDown(const PIXELBOX& box)
{
    return {~box.bottom, box.left, ~box.top, box.right};
}
constexpr PIXELBOX Raise(const PIXELBOX& box)
{
    return {box.top, ~box.right, box.bottom, ~box.left};
}

} // namespace

CLinearGradientRenderer::CLinearGradientRenderer(CRenderContext& context,
                                                 const GRADIENTDEF& definition,
                                                 const GRADIENTAREA& area)
    : CGradientRenderer(context, area, kBoxesPerPoll),
      angle(ANGLE10((definition.angle + area.turn) % 3600)), level(area.bounds)
{
    int32_t startPercent = definition.centreY;
    if (area.isClipped) {
        level = GetLevelBounds(angle);
    } else {
        if (angle >= 1800) startPercent = 100 - startPercent;
        isOnItsSide = angle % 1800 != 0;
    }
    if (isOnItsSide) {
        laidDown.assign(area.polygons.begin(), area.polygons.end());
        for (POINTLIST& polygon : laidDown)
            std::ranges::transform(polygon.points, polygon.points.begin(),
                                   [](POINT point) { return LayDown(point); });
        level = kEmptyRect;
        GeoPolyListBounds(laidDown, level);
    }
    DivideIntoBands(definition, startPercent);
}

// The start colour lies at its percentage of the way down. From there the colours run in both
// directions, and reach the end colour on the longer side.
void CLinearGradientRenderer::DivideIntoBands(const GRADIENTDEF& definition, int32_t startPercent)
{
    int64_t height = int64_t(level.bottom) - level.top + 1;
    const int32_t longerSide = std::max(startPercent, 100 - startPercent);
    int32_t count =
        int32_t(std::clamp<int64_t>(area.CountBands(height, longerSide), 1, kMostBands));
    if (startPercent == 50) count |= 1; // one in the middle
    if (count < area.fewestBands) {
        count = area.fewestBands;
        --height; // the row of the lower edge shows nothing
        if (height < 2) {
            colors = {GradientDefGetAverage(definition)};
            bandHeight = 2;
            return;
        }
    }
    if (count <= height) {
        bandHeight = height / count;
        higherBands = size_t(height % count);
    }
    const int32_t last = (count * longerSide + 50) / 100 - 1;
    const int32_t startBand = startPercent >= 50 ? last : count - last - 1;
    const std::vector<COLORVALUE> ramp = GradientDefColorRamp(definition, uint32_t(last) + 1);
    for (int32_t i = 0; i < count; ++i)
        colors.push_back(ramp[size_t(std::min(std::abs(i - startBand), last))]);
}

int32_t CLinearGradientRenderer::GetTop(size_t band) const
{
    return GeoSaturate(level.top + int64_t(band) * bandHeight +
                       int64_t(std::min(band, higherBands)));
}

size_t CLinearGradientRenderer::FindBand(int32_t row) const
{
    const int64_t offset = int64_t(row) - level.top;
    const auto higherRows = int64_t(higherBands) * (bandHeight + 1);
    return size_t(offset < higherRows ? offset / (bandHeight + 1)
                                      : (offset - int64_t(higherBands)) / bandHeight);
}

bool CLinearGradientRenderer::Render()
{
    if (area.isClipped) {
        lines = FindLines();
        const bool isImage = area.takesImages && area.IsWithinReach(GeoPointsBounds(lines));
        return isImage ? DrawImage(GeoPixelsUnder(area.bounds), colors) : DrawBands(colors);
    }
    if (isOnItsSide) return ScanPolygons(laidDown, LayDown(area.clipBox));
    return ScanPolygons(area.polygons, area.clipBox);
}

// Between the bands and at both ends: two points for each, turned onto the device.
std::vector<POINT> CLinearGradientRenderer::FindLines() const
{
    constexpr int64_t kMargin = 2; // so that rounded corners leave nothing out
    const int32_t left = GeoSaturate(level.left - kMargin);
    const int32_t right = GeoSaturate(level.right + kMargin);
    std::vector<POINT> lines;
    for (size_t i = 0; i <= colors.size(); ++i)
        lines.insert(lines.end(), {{left, GetTop(i)}, {right, GetTop(i)}});
    for (const size_t end : {size_t(0), lines.size() - 2}) {
        const int64_t outward = end == 0 ? -kMargin : kMargin;
        lines[end].y = lines[end + 1].y = GeoSaturate(lines[end].y + outward);
    }
    GeoRotatePointsAbout(lines, GeoRectCentre(area.bounds), angle, area.aspectX, area.aspectY);
    return lines;
}

POLYLIST CLinearGradientRenderer::GetBands(size_t fromEdge, size_t toEdge) const
{
    const POINT *const from = &lines[2 * fromEdge], *const to = &lines[2 * toEdge];
    return {{{{from[0], from[1], to[1], to[0]}}}};
}

// From left to right. Below 1800, lines go up to their end and the first band lies on the left.
void CLinearGradientRenderer::PaintBands(CBandImage& image) const
{
    const size_t last = colors.size() - 1;
    if (angle < 1800) {
        for (size_t i = 0; i <= last; ++i)
            image.FillToLine(lines[2 * i + 3], lines[2 * i + 2], i);
    } else {
        for (size_t i = last + 1; i-- > 0;)
            image.FillToLine(lines[2 * i], lines[2 * i + 1], i);
    }
}

bool CLinearGradientRenderer::PaintRect(const PIXELBOX& box)
{
    PIXELBOX left;
    if (!GeoIntersectRect(box, isOnItsSide ? LayDown(area.clipBox) : area.clipBox, left))
        return true;
    size_t band = FindBand(left.top);
    constexpr size_t kFew = 3; // bands, which are sooner painted one by one
    if (isOnItsSide && area.takesImages && FindBand(left.bottom) >= band + kFew)
        return PaintColumns(left);
    for (; left.top <= left.bottom; ++band) {
        PIXELBOX piece = left;
        piece.bottom = std::min(left.bottom, GetTop(band + 1) - 1);
        SetColor(colors[band]);
        if (!FillBox(isOnItsSide ? Raise(piece) : piece)) return false;
        left.top = piece.bottom + 1;
    }
    return true;
}

// The box lies on its side. One row of pixels is stretched over it.
bool CLinearGradientRenderer::PaintColumns(const PIXELBOX& box)
{
    const PIXELBOX upright = Raise(box);
    CBandImage image({upright.left, upright.top, upright.right, upright.top}, GetPatterns(colors));
    for (size_t band = FindBand(box.top), last = FindBand(box.bottom); band <= last; ++band)
        image.FillTo(upright.top, GetTop(band + 1), band);
    return image.Draw(context, upright);
}
