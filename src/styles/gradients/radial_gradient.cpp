// Screens get the rings as an image, printers as ellipses where these lie inside the shapes or are
// clipped to them, and metafiles as polygons. All others get them row by row.
#include "styles/gradients/radial_gradient.h"

#include "engine/device/coordinate_clamp.h"
#include "engine/device/output_device.h"
#include "engine/render_context.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/polyline_simplification.h"
#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_conversion.h"
#include "geometry/shapes/shape_record.h"
#include "styles/gradients/gradient_definition.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace
{

// Paints a gradient as rings numbered from 0 at the edge to the disc in the centre. The
// constructor derives colors, radii and ringOfStep once, and the other methods read them through
// FindRing, GetBox and GetHalfWidth. Render chooses between overlapping bands, a clipped area and
// a scan of the polygons, after which ellipses may cover the inner rings. Distances are in columns
// and radii in rows, so one has to be converted before the two are compared.
constexpr uint32_t kBoxesPerPoll = 500;
constexpr int64_t kMostSteps = 65535;

// The largest disc around the centre that lies inside the polygons. The rows count that follow one
// another through the centre.
class CInnerDisc final : public CSpanRenderer
{
public:
    CInnerDisc(POINT centre, const GRADIENTAREA& area)
        : CSpanRenderer(false, true), centre(centre), area(area)
    {
    }
    // The run of rows has to go on below the centre, and its last row limits the radius too;
    // otherwise there is no disc.
    int32_t GetRadius() const // in columns
    {
        const int64_t below = int64_t(lastRow) - centre.y;
        return below > 0 ? std::min(radius, area.ToColumns(below)) : 0;
    }

private:
    // A run that starts at or above the centre sets the radius to its height over it, and the rows
    // that follow can only lower it. With square pixels and the centre on row 50, a start on row
    // 10 gives 40, and row 30 with its nearer end 15 columns away cuts this to 25. A gap down to
    // the centre starts anew; below it, false ends the scan.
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

// How far it is from the centre, in columns; 0 where that isn't covered.
int64_t FindNearestSide(const GRADIENTAREA& area, POINT centre)
{
    const double scale = double(area.aspectY) / area.aspectX;
    const auto getWay = [&](POINT to) {
        return DPOINT{double(to.x) - centre.x, (double(to.y) - centre.y) * scale};
    };
    double nearest = INT32_MAX;
    bool isCovered = false;
    for (const POINTLIST& polygon : area.polygons) {
        DPOINT last = getWay(polygon.points.back());
        for (const POINT& point : polygon.points) {
            const DPOINT next = getWay(point);
            const double x = next.x - last.x, y = next.y - last.y, length = std::hypot(x, y);
            // Repeated points have a length of 0 and make this NaN, so both tests below fail. Past
            // the end of an edge nothing is done either, for the next edge starts there.
            const double along = -(last.x * x + last.y * y) / length; // where it is nearest
            const double beside = last.x * y - last.y * x;
            if (along <= 0) {
                nearest = std::min(nearest, std::hypot(last.x, last.y));
            } else if (along < length) {
                nearest = std::min(nearest, std::abs(beside) / length);
            }
            // Counts the edges that cross the centre's row on its right. An odd number over all
            // polygons means covered, so a hole isn't.
            isCovered ^= (last.y > 0) != (next.y > 0) && (beside > 0) == (y > 0);
            last = next;
        }
    }
    return isCovered ? int64_t(nearest) : 0;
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
    const int64_t count = std::clamp<int64_t>(area.CountBands(reach), area.fewestBands, kMostSteps);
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
            // The outer edge, taken from the first step of a colour. The disc in the centre has
            // half a ring's width as its radius: three steps over a reach of 100 columns begin at
            // 100, 60 and 20.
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

// Reverses the division in the constructor: with a reach of 100 and three steps, a distance of 61
// falls into step 0, 60 into step 1 and 20 into step 2. A reach of 0 returns before it would be
// divided by.
size_t CRadialGradientRenderer::FindRing(int64_t distance) const
{
    if (distance >= reach) return 0;
    const auto steps = int64_t(ringOfStep.size());
    return ringOfStep[size_t((2 * steps - 1) * (reach - distance) / (2 * reach))];
}

size_t CRadialGradientRenderer::FindOutermostRing(const PIXELBOX& box) const
{
    const POINT farthest{
        int64_t(box.left) + box.right < 2 * int64_t(centre.x) ? box.left : box.right,
        int64_t(box.top) + box.bottom < 2 * int64_t(centre.y) ? box.top : box.bottom};
    const size_t ring = FindRing(GetDistance(farthest));
    return ring > 0 ? ring - 1 : 0; // distances are rounded: a pixel may belong to the next one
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
    // Adding away comes close to measuring half a row nearer to the centre. With a radius of 100,
    // the row 100 away gets the root of 100, which is 10 instead of 0; the row 60 away is under
    // the limit of 70 and gets 80.
    const int64_t rounding = away > radius * 1000 / 1414 ? away : 0; // where the edge is flat
    const int64_t square = radius * radius - away * away + rounding;
    return area.ToColumns(int64_t(std::sqrt(double(square)) + 0.5));
}

bool CRadialGradientRenderer::Render()
{
    if (bandsOverlap) {
        // Rings farther in than the nearest side lie inside the shapes as a whole. A centre that
        // isn't covered has the distance 0, which makes this the number of rings.
        wholeBands = FindRing(FindNearestSide(area, centre)) + 1;
        return DrawBands(colors);
    }
    if (area.isClipped)
        return drawsEllipses ? DrawRings(0) : PaintRect(GeoPixelsUnder(area.bounds));
    if (drawsEllipses && !context.GetClipper()) wholeRings = FindWholeRings();
    // The ellipses come last, since PaintRect may have left out the discs from wholeRings on.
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
    // The disc may end inside the ring that was found. With edges at 100, 60 and 20 and square
    // pixels, a radius of 50 finds ring 1, whose 60 is too large, so ring 2 is the first; a radius
    // of 60 keeps ring 1.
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

// The outermost one is a box, for the rounded points of a circle could leave something out.
POLYLIST CRadialGradientRenderer::GetBands(size_t fromEdge, size_t toEdge) const
{
    POLYLIST rings;
    const auto add = [&rings](SHAPEREC shape) {
        ShapeFlatten(shape, true);
        GeoSimplifyPolyline(shape, false, 1);
        rings.polygons.push_back(std::move(shape));
    };
    add(fromEdge == 0 ? ShapeInitBox(SHAPE_RECT, area.bounds)
                      : ShapeInitBox(SHAPE_ELLIPSE, GetBox(fromEdge)));
    if (toEdge < colors.size()) add(ShapeInitBox(SHAPE_ELLIPSE, GetBox(toEdge)));
    return rings;
}

// ---- rings in a rectangle ----

bool CRadialGradientRenderer::PaintRect(const PIXELBOX& box)
{
    PIXELBOX piece;
    if (!GeoIntersectRect(box, area.clipBox, piece)) return true;
    if (takesImages) return DrawImage(piece, colors);

    size_t ring = FindOutermostRing(piece);
    SetColor(colors[ring]);
    if (!FillBox(piece)) return false;
    // Later rings lie within the box of this one, so the first that misses the piece ends the
    // loop.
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
        // A run is empty at the start and where the disc misses the box: with columns 0 to 9, the
        // centre on 50 and a half width of 20, left is 30 and right is 9.
        if (!GeoRectIsEmpty(rows) && !FillBox(rows)) return false;
        rows = {left, row, right, row};
    }
    return GeoRectIsEmpty(rows) || FillBox(rows);
}

// Rows as far above the centre as below it are the same.
void CRadialGradientRenderer::PaintBands(CBandImage& image) const
{
    const PIXELBOX& box = image.GetBox();
    const size_t outermost = FindOutermostRing(box);
    std::vector<int64_t> halves(colors.size()); // of the width inside each ring
    for (int32_t row = box.top; row <= box.bottom; ++row) {
        const int64_t opposite = 2 * int64_t(centre.y) - row;
        // Only a row that is already painted can be copied: with the centre on row 100, row 103
        // takes row 97 if the box has it.
        if (opposite >= box.top && opposite < row) {
            image.CopyRow(int32_t(opposite), row);
            continue;
        }
        size_t ring = outermost;
        for (; ring + 1 < colors.size(); ++ring) {
            const int64_t half = GetHalfWidth(ring + 1, row);
            if (half < 0 || centre.x - half > box.right || centre.x + half < box.left) break;
            image.FillTo(row, centre.x - half, ring);
            halves[ring] = half;
        }
        // Back outward, each ring up to its own right edge, which halves holds one place earlier.
        // With half widths of 60 and 20 around column 100, ring 0 ends before column 40, ring 1
        // before 80, ring 2 before 121 and ring 1 again before 161.
        for (; ring > outermost; --ring)
            image.FillTo(row, centre.x + halves[ring - 1] + 1, ring);
        image.FillTo(row, int64_t{box.right} + 1, ring);
    }
}
