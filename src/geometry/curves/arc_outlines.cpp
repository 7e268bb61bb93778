// An arc is built counter-clockwise from pieces that never cross an axis of its ellipse: a partial
// one up to the first axis, whole quarters, and a partial one to the end.
#include "geometry/curves/arc_outlines.h"

#include "geometry/curves/bezier_flattening.h"
#include "geometry/curves/box_outlines.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/point_algebra.h"
#include "geometry/points/point_buffer.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace
{

// Each quadrant has the number of the axis point where it begins, counter-clockwise on the page.
enum QUADRANT { FROM_BOTTOM = 0, FROM_RIGHT = 1, FROM_TOP = 2, FROM_LEFT = 3 };
constexpr POINT kAxisPoints[] = {{0, 1}, {1, 0}, {0, -1}, {-1, 0}};
constexpr int kAxisAngles[] = {2700, 0, 900, 1800};

constexpr int Next(int quadrant)
{
    return (quadrant + 1) % 4;
}
constexpr int Turn(int angle) // 0..3599
{
    return (angle % 3600 + 3600) % 3600;
}

int GetQuadrant(int64_t x, int64_t y) // offsets from the centre
{
    if (x >= 0 && y >= 1) return FROM_BOTTOM;
    if (x >= 1 && y <= 0) return FROM_RIGHT;
    return x <= 0 && y < 0 ? FROM_TOP : FROM_LEFT;
}

// a b in 2.14 fixed point, rounded half away from zero.
int32_t Scale(int64_t a, int64_t b)
{
    const int64_t half = (a > 0) == (b > 0) ? kFixedOne / 2 : -kFixedOne / 2;
    return GeoSaturate((a * b + half) / kFixedOne);
}

struct ELLIPSE {
    POINT centre;
    int32_t rx, ry;

    POINT At(POINT unit) const { return {Scale(unit.x, rx), Scale(unit.y, ry)}; } // unit: 2.14
    POINT Place(POINT offset) const { return GeoPointSum(centre, offset); }
    POINT AxisPoint(int quadrant) const
    {
        return Place({kAxisPoints[quadrant].x * rx, kAxisPoints[quadrant].y * ry});
    }
    int AngleOf(POINT ray) const { return GeoDirection(centre, ray, rx, ry); }
};

POINT UnitPoint(int angle)
{
    return {GeoCos(ANGLE10(Turn(angle))), GeoSin(ANGLE10(Turn(angle)))};
}

struct SEGMENT {
    POINT points[4];
};

// The arc of the unit circle (2.14) between an axis point, which comes first in the result, and an
// angle less than a quarter away: after it, or before it with `back`. Short ones are straight.
SEGMENT MakeUnitArc(int axis, int angle, bool back)
{
    const POINT start{kAxisPoints[axis].x * kFixedOne, kAxisPoints[axis].y * kFixedOne};
    const POINT end = UnitPoint(angle);
    const int span = Turn(back ? kAxisAngles[axis] - angle : angle - kAxisAngles[axis]);
    if (span < 100 || span > 900) return {{start, start, end, end}};

    // The control points lie at 4/3 tan(span / 4) on the tangents. The middle of the arc may lie
    // between two tenths of a degree.
    const auto at = [&](int way) { return UnitPoint(back ? angle + way : angle - way); };
    const POINT twiceMiddle = GeoPointSum(at(span / 2), at(span - span / 2));
    const bool onX = start.x != 0;
    const int64_t bulge = (onX ? twiceMiddle.y - end.y : twiceMiddle.x - end.x) * int64_t(65536);
    int64_t divisor = 3 * (kFixedOne - std::abs(onX ? end.x : end.y));
    const int64_t half = (bulge < 1 ? -divisor : divisor) / 2;
    if (divisor == 0) divisor = kFixedOne;
    const int64_t offset = (bulge + half) / divisor;
    const int64_t endOffset = (onX ? start.x : start.y) < 0 ? -offset : offset;

    SEGMENT arc{{start, start, end, end}};
    if (onX) {
        arc.points[1].y = int32_t(offset);
        arc.points[2].x += Scale(endOffset, end.y);
        arc.points[2].y -= Scale(endOffset, end.x);
    } else {
        arc.points[1].x = int32_t(offset);
        arc.points[2].x -= Scale(end.y, endOffset);
        arc.points[2].y += Scale(end.x, endOffset);
    }
    return arc;
}

// The piece between an axis point and the ray through a point.
void AppendPartial(POINTBUF& out, const ELLIPSE& ellipse, int axis, POINT ray, bool back)
{
    SEGMENT arc = MakeUnitArc(axis, ellipse.AngleOf(ray), back);
    for (POINT& point : arc.points)
        point = ellipse.Place(ellipse.At(point));
    if (back) std::reverse(std::begin(arc.points), std::end(arc.points));
    GeoBezierAppendSegment(out, arc.points);
}

// An arc inside one quadrant: made at the quadrant's beginning and turned to its place.
void AppendWithinQuadrant(POINTBUF& out, const ELLIPSE& ellipse, int quadrant, POINT first,
                          POINT second)
{
    const int startAngle = ellipse.AngleOf(first), endAngle = ellipse.AngleOf(second);
    const int offset = Turn(startAngle - kAxisAngles[quadrant]);
    SEGMENT arc = MakeUnitArc(quadrant, endAngle - offset, false);
    const bool isStraight = arc.points[1] == arc.points[0];
    GeoRotatePointsAbout({arc.points + 1, 2}, {0, 0}, ANGLE10(offset), 1, 1);
    arc.points[0] = UnitPoint(startAngle);
    arc.points[3] = UnitPoint(endAngle);
    if (isStraight) { // the turn has rounded: wide lines would take what is left for a direction
        arc.points[1] = arc.points[0];
        arc.points[2] = arc.points[3];
    }
    for (POINT& point : arc.points)
        point = ellipse.Place(ellipse.At(point));
    GeoBezierAppendSegment(out, arc.points);
}

// The curve alone, counter-clockwise, whichever way the arc runs. The box is normalised.
POINTBUF MakeArc(const ARCREC& arc, const RECT& box)
{
    POINTBUF out;
    const POINT first = arc.clockwise ? arc.end : arc.start;
    const POINT second = arc.clockwise ? arc.start : arc.end;
    const POINT centre = GeoRectCentre(box);
    ELLIPSE ellipse{centre, GeoSaturate(int64_t(box.right) - centre.x),
                    GeoSaturate(int64_t(box.bottom) - centre.y)};
    const int64_t sx = int64_t(first.x) - centre.x, sy = int64_t(first.y) - centre.y;
    const int64_t ex = int64_t(second.x) - centre.x, ey = int64_t(second.y) - centre.y;
    const int startQuadrant = GetQuadrant(sx, sy), endQuadrant = GetQuadrant(ex, ey);
    const bool startOnAxis = sx == 0 || sy == 0, endOnAxis = ex == 0 || ey == 0;

    if (startQuadrant == endQuadrant && !startOnAxis && !endOnAxis &&
        double(sy) * double(ex) > double(ey) * double(sx)) {
        AppendWithinQuadrant(out, ellipse, startQuadrant, first, second);
    } else {
        // An odd height leaves one side of the centre shorter.
        ellipse.ry = std::min(ellipse.ry, GeoSaturate(int64_t(centre.y) - box.top));
        int quadrant = startQuadrant;
        if (!startOnAxis) {
            quadrant = Next(quadrant);
            AppendPartial(out, ellipse, quadrant, first, true);
        }
        const bool sameRay = startOnAxis && endOnAxis && startQuadrant == endQuadrant;
        bool fullTurn = first == second || sameRay;
        for (; fullTurn || quadrant != endQuadrant; quadrant = Next(quadrant), fullTurn = false)
            GeoBezierAppendQuarter(out, ellipse.AxisPoint(quadrant),
                                   ellipse.AxisPoint(Next(quadrant)));
        if (!endOnAxis) AppendPartial(out, ellipse, quadrant, second, false);
    }
    return out;
}

} // namespace

void GeoArcBezier(POINTBUF& out, const ARCREC& arc)
{
    RECT box = arc.box;
    GeoNormalizeRect(box);
    POINTBUF outline = MakeArc(arc, box);
    if (arc.pie) GeoBezierAppendLine(outline, outline.points.back(), GeoRectCentre(box));
    if (arc.closed) GeoBezierAppendLine(outline, outline.points.back(), outline.points.front());
    if (arc.clockwise) std::ranges::reverse(outline.points);
    const size_t shared = out.points.empty() ? 0 : 1;
    GeoPointBufAppend(out, std::span<const POINT>(outline.points).subspan(shared));
}

void GeoFlattenArc(POINTBUF& out, const ARCREC& arc, bool uniform)
{
    RECT box = arc.box;
    GeoNormalizeRect(box);
    if (box.left == box.right || box.top == box.bottom) {
        const POINT line[] = {{box.left, box.top}, {box.right, box.bottom}};
        return GeoPointBufAppendMerged(out, line);
    }
    const POINTBUF outline = MakeArc(arc, box);
    POINTBUF line; // by itself: what stands before it may go on as it begins
    GeoFlattenBezier(line, outline.points, 3, uniform || GeoStepsUniformly(box), false, 1);
    if (arc.pie) GeoPointBufAppend(line, GeoRectCentre(box)); // slices that touch share whole sides
    if (arc.closed) GeoPointBufAppend(line, line.points.front());
    if (arc.clockwise) std::ranges::reverse(line.points);
    const bool isJoined = !out.points.empty() && out.points.back() == line.points.front();
    GeoPointBufAppend(out, std::span<const POINT>(line.points).subspan(isJoined ? 1 : 0));
}
