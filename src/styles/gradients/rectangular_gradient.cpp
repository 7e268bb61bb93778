// Under a clip, the bands between the rectangles are drawn from outside inward. Without one, the
// shapes are cut into rectangles, or into rows when the rings are turned.
#include "styles/gradients/rectangular_gradient.h"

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
constexpr int64_t kMostRings = 255;

template <class Box> constexpr std::array<POINT, 4> GetCorners(const Box& box)
{
    return {{{box.left, box.top},
             {box.left, box.bottom},
             {box.right, box.bottom},
             {box.right, box.top}}};
}

} // namespace

CRectGradientRenderer::CRectGradientRenderer(CRenderContext& context, const GRADIENTDEF& definition,
                                             const GRADIENTAREA& area)
    : CGradientRenderer(context, area, kBoxesPerPoll),
      angle(ANGLE10((definition.angle + area.turn) % 900))
{
    // How far the rings have to reach, where the drawing isn't turned.
    RECT box = GetLevelBounds(area.turn);
    const POINT levelCentre = GradientDefGetCentre(definition, box);
    centre = TurnOntoDevice(levelCentre);
    if (const int32_t slant = definition.angle % 900) {
        auto corners = GetCorners(box);
        GeoRotatePointsAbout(corners, levelCentre, ANGLE10(-slant), area.aspectX, area.aspectY);
        box = GeoPointsBounds(corners);
    }
    const int64_t across =
        std::max(int64_t(levelCentre.x) - box.left, int64_t(box.right) - levelCentre.x);
    const int64_t down =
        std::max(int64_t(levelCentre.y) - box.top, int64_t(box.bottom) - levelCentre.y);

    const int64_t reach = std::max<int64_t>(across, area.ToColumns(down));
    // The ring in the middle is as wide as the others, however small the shape is.
    const int64_t middle = std::max<int64_t>(reach / (2 * area.fewestBands - 1), 2);
    const int64_t way = reach + std::min<int64_t>(middle, area.bandWidth / 2);
    const auto divideUp = [](int64_t a, int64_t b) { return (a + b - 1) / b; };
    const int64_t wanted = std::min(area.CountBands(way), kMostRings);
    const bool isSmall = wanted < area.fewestBands;
    stepX = std::max<int64_t>(isSmall ? way / area.fewestBands : divideUp(way, wanted), 1);
    const int64_t count = std::max<int64_t>(divideUp(way, stepX), 1); // wider rings are fewer
    stepY = std::max(area.ToRows(stepX), 1);
    colors = GradientDefColorRamp(definition, uint32_t(count));
    if (reach < 2 && count > 1) // only one of them shows
        std::ranges::fill(colors, GradientDefGetAverage(definition));
    for (int64_t i = 0; i <= count; ++i) {
        const int64_t width = stepX / 2 + i * stepX, height = stepY / 2 + i * stepY;
        rings.push_back(
            GetCorners(RECT{GeoSaturate(centre.x - width), GeoSaturate(centre.y - height),
                            GeoSaturate(centre.x + width), GeoSaturate(centre.y + height)}));
        GeoRotatePointsAbout(rings.back(), centre, angle, area.aspectX, area.aspectY);
    }
}

bool CRectGradientRenderer::Render()
{
    return area.isClipped ? DrawRings() : ScanPolygons(area.polygons, area.clipBox);
}

bool CRectGradientRenderer::DrawRings()
{
    const bool canCross = stepX < 2 || stepY < 2; // where their corners are rounded
    if (area.takesImages && !canCross && area.IsWithinReach(GeoPointsBounds(rings.back())))
        return DrawImage(GeoPixelsUnder(area.bounds), colors);
    return DrawBands(std::vector<COLORVALUE>(colors.rbegin(), colors.rend()));
}

// The outermost band is wider than it has to be: with the most rings, rounding could leave a rim.
POLYLIST CRectGradientRenderer::GetBands(size_t fromEdge, size_t toEdge) const
{
    POLYLIST parts;
    const size_t count = colors.size();
    GeoPolyListAddPoints(parts, rings[fromEdge == 0 ? count : count - 1 - fromEdge]);
    if (toEdge < count) GeoPolyListAddPoints(parts, rings[count - 1 - toEdge]);
    return parts;
}

// Inward to the left sides of the rings, and outward to the right ones.
void CRectGradientRenderer::PaintBands(CBandImage& image) const
{
    const size_t last = colors.size() - 1;
    for (size_t ring = last; ring > 0; --ring) {
        const auto& [left, bottom, right, top] = rings[ring - 1];
        image.FillToEdge(top, left, ring);
        image.FillToEdge(left, bottom, ring);
    }
    for (size_t ring = 0; ring < last; ++ring) {
        const auto& [left, bottom, right, top] = rings[ring];
        image.FillToEdge(top, right, ring);
        image.FillToEdge(right, bottom, ring);
    }
    image.FillRest(last);
}

bool CRectGradientRenderer::PaintRect(const PIXELBOX& box)
{
    PIXELBOX piece;
    if (!GeoIntersectRect(box, area.clipBox, piece)) return true;
    if (angle == 0) return PaintRings(piece);
    for (int32_t row = piece.top; row <= piece.bottom; ++row) {
        if (!PaintRings({piece.left, row, piece.right, row})) return false;
    }
    return true;
}

// Each ring over the one around it.
bool CRectGradientRenderer::PaintRings(PIXELBOX piece)
{
    size_t ring = 0;
    for (const POINT corner : GetCorners(piece))
        ring = std::max(ring, FindRing(corner));
    do {
        SetColor(colors[ring]);
        if (!FillBox(piece)) return false;
    } while (ring > 0 && CutToRing(piece, rings[--ring]));
    return true;
}

size_t CRectGradientRenderer::FindRing(POINT pixel) const
{
    const POINT level =
        GeoRotatePointAbout(pixel, centre, ANGLE10(3600 - angle), area.aspectX, area.aspectY);
    const int64_t x = area.ToRows(int64_t(level.x) - centre.x);
    const int64_t y = int64_t(level.y) - centre.y;
    const int64_t ring = (stepY / 2 + std::max(std::abs(x), std::abs(y))) / stepY;
    return std::min(size_t(ring), colors.size() - 1);
}

// False when the piece, one row unless the ring is level, misses the ring. Level ones own their
// left and top edges, as drawn ones do.
bool CRectGradientRenderer::CutToRing(PIXELBOX& piece, const RING& ring) const
{
    if (angle == 0) {
        const PIXELBOX inside{ring[0].x, ring[0].y, ring[2].x - 1, ring[2].y - 1};
        return GeoIntersectRect(piece, inside, piece);
    }
    PIXELBOX crossed{INT32_MAX, piece.top, INT32_MIN, piece.top};
    for (size_t i = 0; i < ring.size(); ++i) {
        const POINT from = ring[i], to = ring[(i + 1) % ring.size()];
        if (piece.top < std::min(from.y, to.y) || piece.top > std::max(from.y, to.y)) continue;
        int32_t first, last;
        GeoEdgeSpanOnRow(from, to, piece.top, true, first, last);
        crossed.left = std::min(crossed.left, first);
        crossed.right = std::max(crossed.right, last);
    }
    return GeoIntersectRect(piece, crossed, piece);
}
