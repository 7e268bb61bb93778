// Screens get the rings as an image, printers as ellipses where these lie inside the shapes or are
// clipped to them. All others get them row by row.
#include "styles/gradients/radial_gradient.h"

#include "engine/device/coordinate_clamp.h"
#include "engine/device/output_device.h"
#include "engine/image_drawing.h"
#include "engine/render_context.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/rectangles.h"
#include "raster/raster.h"
#include "styles/gradients/gradient_definition.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace
{

constexpr uint32_t kBoxesPerPoll = 500;
constexpr int64_t kMostSteps = 65535;
constexpr int64_t kImageSize = 65500; // bytes; larger ones are painted in parts

// The largest disc around the centre that lies inside the polygons. The rows count that follow one
// another through the centre.
class CInnerDisc final : public CSpanRenderer
{
public:
    CInnerDisc(POINT centre, const GRADIENTAREA& area)
        : CSpanRenderer(false, true), centre(centre), area(area)
    {
    }
    int32_t GetRadius() const // in columns
    {
        const int64_t below = int64_t(lastRow) - centre.y;
        return below > 0 ? std::min(radius, area.ToColumns(below)) : 0;
    }

private:
    bool EmitSpan(int32_t x1, int32_t x2, int32_t y) override
    {
        if (centre.x < x1 || centre.x > x2) return true;
        const int32_t away = area.ToColumns(std::abs(int64_t(y) - centre.y));
        if (int64_t(y) - lastRow == 1) {
            const int32_t toEnd =
                GeoSaturate(std::min(int64_t{centre.x} - x1, int64_t{x2} - centre.x));
            radius = std::min(radius, GeoDistance(0, 0, toEnd, away));
        } else if (y <= centre.y) {
            radius = away;
        } else {
            return false;
        }
        lastRow = y;
        return true;
    }

    const POINT centre;
    const GRADIENTAREA& area;
    int32_t radius = 0;
    int32_t lastRow = INT32_MIN;
};

void FillPixels(uint8_t* pixels, int64_t from, int64_t to, const COLORVALUE& color)
{
    for (uint8_t *pixel = pixels + 3 * from, *end = pixels + 3 * to; pixel < end; pixel += 3) {
        pixel[0] = color.rgb.b;
        pixel[1] = color.rgb.g;
        pixel[2] = color.rgb.r;
    }
}

} // namespace

CRadialGradientRenderer::CRadialGradientRenderer(CRenderContext& context,
                                                 const GRADIENTDEF& definition,
                                                 const GRADIENTAREA& area)
    : CGradientRenderer(context, area, kBoxesPerPoll),
      drawsEllipses(device.info.caps & DEVCAPS_ELLIPSES && device.info.kind != DEVKIND_DISPLAY),
      takesImages(device.info.caps & DEVCAPS_BITBLT && !(device.info.caps & DEVCAPS_METAFILE) &&
                  device.info.kind != DEVKIND_PLOTTER),
      centre(TurnOntoDevice(GradientDefGetCentre(definition, GetLevelBounds(area.turn))))
{
    for (const POINTLIST& outline : area.outlines) {
        for (const POINT& point : outline.points)
            reach = std::max<int64_t>(reach, GetDistance(point));
    }
    const int64_t wanted = (reach + area.bandWidth - 1) / area.bandWidth;
    const int64_t count = std::clamp<int64_t>(wanted, area.fewestBands, kMostSteps);
    std::vector<COLORVALUE> ramp = GradientDefColorRamp(definition, uint32_t(count));
    if (reach < 2 && count > 1) // the rings lie on one another
        std::ranges::fill(ramp, GradientDefGetAverage(definition));
    std::ranges::reverse(ramp);
    for (int64_t i = 0; i < count; ++i) {
        COLORVALUE color = ramp[size_t(i)];
        if (takesImages) {
            const COLORVALUE::RGBPARTS rgb = ColorGetRGB(color);
            color = ColorRGB(rgb.r, rgb.g, rgb.b);
        }
        if (colors.empty() || !ColorIsEqual(color, colors.back())) {
            colors.push_back(color);
            radii.push_back(area.ToRows(reach - 2 * reach * i / (2 * count - 1)));
        }
        ringOfStep.push_back(colors.size() - 1);
    }
    wholeRings = colors.size();
}

int32_t CRadialGradientRenderer::GetDistance(POINT point) const
{
    const POINT way = GeoPointDifference(point, centre);
    return GeoDistance(0, 0, way.x, area.ToColumns(way.y));
}

size_t CRadialGradientRenderer::FindRing(int64_t distance) const
{
    if (distance >= reach) return 0;
    const auto steps = int64_t(ringOfStep.size());
    return ringOfStep[size_t((2 * steps - 1) * (reach - distance) / (2 * reach))];
}

RECT CRadialGradientRenderer::GetBox(size_t ring) const
{
    const int64_t height = radii[ring], width = area.ToColumns(height);
    return {GeoSaturate(centre.x - width), GeoSaturate(centre.y - height),
            GeoSaturate(centre.x + width), GeoSaturate(centre.y + height)};
}

// How far a ring's outer edge is from the middle on a row; below 0 when it doesn't reach the row.
int64_t CRadialGradientRenderer::GetHalfWidth(size_t ring, int32_t row) const
{
    const int64_t radius = radii[ring], away = std::abs(int64_t(row) - centre.y);
    if (away > radius) return -1;
    const int64_t rounding = away > radius * 1000 / 1414 ? away : 0; // where the edge is flat
    const int64_t square = radius * radius - away * away + rounding;
    return area.ToColumns(int64_t(std::sqrt(double(square)) + 0.5));
}

bool CRadialGradientRenderer::Render()
{
    if (area.isClipped)
        return drawsEllipses ? DrawRings(0) : PaintRect(GeoPixelsUnder(area.bounds));
    if (drawsEllipses && !context.GetClipper()) wholeRings = FindWholeRings();
    return ScanPolygons(area.polygons, area.clipBox) && DrawRings(wholeRings);
}

// ---- rings as ellipses, each over the one around it ----

// The same ones whatever the clip hides.
size_t CRadialGradientRenderer::FindWholeRings()
{
    CInnerDisc disc(centre, area);
    disc.ScanPolygons(area.polygons, std::max(area.bounds.top, kLowestCoordinate),
                      std::min(area.bounds.bottom, kHighestCoordinate));
    const int32_t radius = disc.GetRadius();
    const size_t ring = FindRing(radius);
    return radii[ring] > area.ToRows(radius) ? ring + 1 : ring;
}

bool CRadialGradientRenderer::DrawRings(size_t first)
{
    for (size_t i = first; i < colors.size(); ++i) {
        SetColor(colors[i]);
        context.DrawEllipse(GetBox(i));
        if (i % 8 == 0 && !context.ContinueDrawing()) return false;
    }
    return true;
}

// ---- rings in a rectangle ----

bool CRadialGradientRenderer::PaintRect(const PIXELBOX& box)
{
    PIXELBOX piece;
    if (!GeoIntersectRect(box, area.clipBox, piece)) return true;
    const POINT farthest{
        int64_t(piece.left) + piece.right < 2 * int64_t(centre.x) ? piece.left : piece.right,
        int64_t(piece.top) + piece.bottom < 2 * int64_t(centre.y) ? piece.top : piece.bottom};
    size_t ring = FindRing(GetDistance(farthest));
    if (ring > 0) --ring; // distances are rounded: a pixel of the piece may belong to the next one
    if (takesImages) return PaintImage(piece, ring);

    SetColor(colors[ring]);
    if (!FillBox(piece)) return false;
    while (++ring < wholeRings && GeoRectsTouch(GeoBoundsOf(piece), GetBox(ring))) {
        if (!PaintDisc(piece, ring)) return false;
    }
    return true;
}

// Rows of the same width together.
bool CRadialGradientRenderer::PaintDisc(const PIXELBOX& box, size_t ring)
{
    PIXELBOX rows = GeoPixelsUnder(kEmptyRect);
    SetColor(colors[ring]);
    const RECT disc = GetBox(ring);
    const int32_t bottom = std::min(box.bottom, disc.bottom);
    for (int32_t row = std::max(box.top, disc.top); row <= bottom; ++row) {
        const int64_t half = GetHalfWidth(ring, row);
        const int32_t left = std::max(box.left, GeoSaturate(centre.x - half));
        const int32_t right = std::min(box.right, GeoSaturate(centre.x + half));
        if (left == rows.left && right == rows.right) {
            rows.bottom = row;
            continue;
        }
        if (!GeoRectIsEmpty(rows) && !FillBox(rows)) return false;
        rows = {left, row, right, row};
    }
    return GeoRectIsEmpty(rows) || FillBox(rows);
}

bool CRadialGradientRenderer::PaintImage(const PIXELBOX& box, size_t outermost)
{
    const int64_t width = int64_t(box.right) - box.left + 1;
    const int64_t rowsAtOnce = std::max<int64_t>(kImageSize / int64_t(RasterRowSize(width, 24)), 1);
    PIXELBOX part = box;
    for (int64_t top = box.top; top <= box.bottom; top += rowsAtOnce) {
        part.top = int32_t(top);
        part.bottom = int32_t(std::min(top + rowsAtOnce - 1, int64_t(box.bottom)));
        CRaster image = RasterMake(int32_t(width), part.bottom - part.top + 1, 24);
        for (int32_t row = part.top; row <= part.bottom; ++row)
            PaintImageRow(image.Row(row - part.top), part, row, outermost);
        GreDrawImage(context, part, SRCCOPY, image, nullptr);
        if (!context.ContinueDrawing()) return false;
    }
    return true;
}

// From both ends to the middle.
void CRadialGradientRenderer::PaintImageRow(uint8_t* pixels, const PIXELBOX& box, int32_t row,
                                            size_t ring) const
{
    int64_t left = box.left, right = int64_t(box.right) + 1;
    for (; left < right; ++ring) {
        const int64_t half = ring + 1 < colors.size() ? GetHalfWidth(ring + 1, row) : -1;
        const int64_t innerLeft = half < 0 ? right : std::clamp(centre.x - half, left, right);
        const int64_t innerRight = std::clamp(centre.x + half + 1, innerLeft, right);
        FillPixels(pixels, left - box.left, innerLeft - box.left, colors[ring]);
        FillPixels(pixels, innerRight - box.left, right - box.left, colors[ring]);
        left = innerLeft;
        right = innerRight;
    }
}
