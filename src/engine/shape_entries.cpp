// One call for each figure that callers draw; each makes one shape and draws it.
#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/value_guard.h"
#include "geometry/curves/arc_through_points.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/point_algebra.h"
#include "geometry/points/point_arrays.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "geometry/shapes/shape_record.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

// Primitives come by the hundred thousand: the list and its points keep their memory in between.
bool CRenderContext::DrawPrimitive(FunctionRef<void(SHAPEREC& shape)> describe)
{
    SHAPELIST list = std::exchange(spareList, {}); // a style that draws meanwhile finds none
    // Whatever number of shapes the last drawing left in the list, one remains.
    list.shapes.resize(1);
    SHAPEREC& shape = list.shapes[0];
    // The points are taken out before the shape is reset, because the reset would give up their
    // memory. Clearing them drops the contents and keeps the capacity.
    std::vector<POINT> points = std::move(shape.points);
    points.clear();
    shape = {};
    shape.points = std::move(points);
    describe(shape);
    // The list isn't const, so this picks the overload that maps it in place and saves a copy.
    const bool drawn = DrawShapes(list);
    // The contents are used up by now; only the memory matters. If a style drew primitives
    // meanwhile, their list is replaced by this one.
    spareList = std::move(list);
    return drawn;
}

bool CRenderContext::DrawArc(const ARCREC& arc)
{
    // The lambdas here refer to the caller's arguments, which is enough because DrawPrimitive
    // calls them before it returns.
    return DrawPrimitive([&](SHAPEREC& shape) { ShapeSetArc(shape, arc); });
}

bool CRenderContext::DrawArc3P(POINT start, POINT end, POINT through, bool closed, bool otherSide,
                               bool pie)
{
    POINTBUF arc;
    GeoArcThroughPoints(arc, start, end, through, closed, otherSide, pie);
    // The arc goes on as a Bezier of degree 3. Whether it is a pie is settled in the points alone,
    // as DrawBezier learns only whether the figure is closed.
    return DrawBezier(arc.points, closed, 3);
}

bool CRenderContext::DrawBezier(std::span<const POINT> points, bool closed, uint32_t degree)
{
    return DrawPrimitive([&](SHAPEREC& shape) { ShapeSetBezier(shape, points, closed, degree); });
}

bool CRenderContext::DrawCurve(std::span<const POINT> points, bool closed, uint32_t splineMode)
{
    return DrawPrimitive([&](SHAPEREC& shape) {
        // The whole shape is replaced, so the kept point memory isn't filled in place as it is in
        // DrawPolyline. The spline parameter is fixed at 3, while DrawBSpline leaves it to the
        // caller.
        shape = ShapeInitSpline(SHAPE_CURVE, points, closed, 3, splineMode);
    });
}

bool CRenderContext::DrawBSpline(std::span<const POINT> points, bool closed,
                                 uint32_t splineParameter, uint32_t splineMode)
{
    return DrawPrimitive([&](SHAPEREC& shape) {
        shape = ShapeInitSpline(SHAPE_BSPLINE, points, closed, splineParameter, splineMode);
        GeoRemoveDuplicatePoints(shape.points); // or the curve has loops there
    });
}

bool CRenderContext::DrawPolyline(std::span<const POINT> points, bool closed)
{
    return DrawPrimitive([&](SHAPEREC& shape) {
        // The other fields have their defaults, since DrawPrimitive has reset the shape; nothing
        // of the figure before it shows through.
        shape.kind = SHAPE_POLYLINE;
        shape.closed = closed;
        shape.points.assign(points.begin(), points.end()); // into memory that is there already
    });
}

bool CRenderContext::DrawRotatedPoints(std::span<const POINT> pattern, POINT centre,
                                       uint32_t copies, bool smooth)
{
    return DrawPrimitive(
        [&](SHAPEREC& shape) { ShapeSetRotatedPoints(shape, pattern, centre, copies, smooth); });
}

bool CRenderContext::DrawRegularPolygon(POINT centre, POINT corner, uint32_t corners, bool around)
{
    return DrawPrimitive(
        [&](SHAPEREC& shape) { ShapeSetRegularPolygon(shape, centre, corner, corners, around); });
}

bool CRenderContext::DrawStar(POINT centre, POINT corner, uint32_t corners, int32_t innerRadius)
{
    return DrawPrimitive(
        [&](SHAPEREC& shape) { ShapeSetStar(shape, centre, corner, corners, innerRadius); });
}

bool CRenderContext::DrawEllipse(const RECT& box)
{
    return DrawPrimitive([&](SHAPEREC& shape) { ShapeSetEllipse(shape, box); });
}

bool CRenderContext::DrawEllipse3P(POINT a, POINT b, POINT c)
{
    // The three points serve only to find the circle's bounding box, and the ellipse in that box
    // is drawn.
    return DrawEllipse(GeoArcThroughPointsBounds(a, b, c));
}

bool CRenderContext::DrawCircle(POINT centre, int32_t radius)
{
    return DrawEllipse(GeoRectAround(centre, radius));
}

bool CRenderContext::DrawCircle2P(POINT a, POINT b)
{
    // Halving drops the odd unit: points (0, 0) and (15, 20) are 25 apart and give a radius of 12.
    return DrawCircle(GeoMiddle(a, b), GeoPointDistance(a, b) >> 1);
}

bool CRenderContext::DrawRect(const RECT& box)
{
    return DrawPrimitive([&](SHAPEREC& shape) { ShapeSetRect(shape, box); });
}

bool CRenderContext::DrawRoundRect(const RECT& box, int32_t cornerWidth, int32_t cornerHeight)
{
    return DrawPrimitive(
        [&](SHAPEREC& shape) { ShapeSetRoundRect(shape, box, {cornerWidth, cornerHeight}); });
}

bool CRenderContext::DrawSquare(POINT centre, POINT corner)
{
    // The larger distance becomes half the side: centre (100, 100) and corner (130, 80) give 30
    // and 20, so 30. Widening to 64 bits before subtracting keeps points far apart from
    // overflowing.
    return DrawRect(GeoRectAround(centre, std::max(std::abs(int64_t(corner.x) - centre.x),
                                                   std::abs(int64_t(corner.y) - centre.y))));
}

// ---- with styles of their own ----

void CRenderContext::FillRect(const RECT& box, CFillStyle* with)
{
    const StyleGuard noLine(line, GreNoLine);
    // Null puts the current fill in place of itself, so one guard serves both cases.
    const StyleGuard filled(fill, with ? with : fill.Get());
    // While a path is being recorded, the box joins the path instead of being painted, as with
    // every primitive.
    DrawRect(box);
}

void CRenderContext::InvertPolyline(std::span<const POINT> points, bool closed)
{
    const StyleGuard outlined(line, GreBlackHairline);
    const StyleGuard filled(fill, GreBlackWindingFill);
    // R2_NOT inverts the pixels that are there and ignores the colour of pen and brush, so the
    // black styles only decide which pixels are touched. HandStylesToDevice passes the mode on at
    // drawing time, so it must be set before the call below.
    const ValueGuard inverted(rop2, uint32_t(R2_NOT));
    DrawPolyline(points, closed);
}

void CRenderContext::InvertRect(const RECT& box)
{
    // Without a line, the rectangle is inverted by its fill alone, whatever line style is current.
    // The guards put line, fill and mode back at the end.
    const StyleGuard noLine(line, GreNoLine);
    const StyleGuard filled(fill, GreBlackWindingFill);
    const ValueGuard inverted(rop2, uint32_t(R2_NOT));
    DrawRect(box);
}
