// The circle through three points, in doubles, and cubics of up to 120 degrees each along it.
#include "geometry/curves/arc_through_points.h"

#include "geometry/curves/box_outlines.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/point_buffer.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"

#include <cmath>

namespace
{

int32_t Round(double value) // just above a half goes away from zero
{
    return GeoTruncate(value < 0 ? value - 0.5001 : value + 0.5001);
}

struct LINE { // a x + b y = c
    double a, b, c;
};
LINE PerpendicularBisector(POINT p, POINT q)
{
    const double mx = (double(p.x) + q.x) / 2, my = (double(p.y) + q.y) / 2;
    const double dx = double(q.x) - p.x, dy = double(q.y) - p.y;
    if (dy == 0) return {1, 0, mx};
    return {dx, dy, my * dy + mx * dx};
}

struct CIRCLE {
    DPOINT centre;
    double radius;
};
bool FindCircle(POINT start, POINT end, POINT through, CIRCLE& circle)
{
    if (through == start || through == end) return false;
    const LINE l = PerpendicularBisector(start, through), m = PerpendicularBisector(end, through);
    const double determinant = l.a * m.b - l.b * m.a;
    if (determinant == 0) return false;
    circle.centre = {(m.b * l.c - l.b * m.c) / determinant, (l.a * m.c - m.a * l.c) / determinant};
    const double dx = start.x - circle.centre.x, dy = start.y - circle.centre.y;
    circle.radius = std::sqrt(dx * dx + dy * dy);
    return true;
}

int32_t AngleFrom(DPOINT centre, POINT point) // 0..3599
{
    const double dx = point.x - centre.x, dy = point.y - centre.y;
    const int32_t angle = dx != 0   ? Round(std::atan2(-dy, dx) * 1800 / 3.14159265359)
                          : dy >= 0 ? -900
                                    : 900;
    return angle < 0 ? angle + 3600 : angle;
}

// The inner control points of the cubic from p to q that passes through `middle` halfway, with
// tangents at right angles to the radii. All are seen from the centre.
void FindControls(DPOINT p, DPOINT q, DPOINT middle, DPOINT& c1, DPOINT& c2)
{
    if (p.y == 0 && q.y == 0) {
        c1 = {p.x, 8 * middle.y / 6};
        c2 = {(8 * middle.x - 4 * p.x - q.x) / 3, c1.y};
    } else if (p.y == 0) {
        c1.x = p.x;
        c2.x = (8 * middle.x - 4 * p.x - q.x) / 3;
        c2.y = q.y - (c2.x - q.x) * (q.x / q.y);
        c1.y = (8 * middle.y - 3 * c2.y - q.y) / 3;
    } else if (q.y == 0) {
        c2.x = q.x;
        c1.x = (8 * middle.x - 4 * q.x - p.x) / 3;
        c1.y = p.y - (c1.x - p.x) * (p.x / p.y);
        c2.y = (8 * middle.y - 3 * c1.y - p.y) / 3;
    } else {
        const double s = p.x / p.y, t = q.x / q.y;
        c1.x =
            (8 * middle.y - 4 * p.y - 3 * s * p.x - 4 * q.y + (8 * middle.x - p.x - 4 * q.x) * t) /
            (3 * (t - s));
        c1.y = p.y - (c1.x - p.x) * s;
        c2.x = (8 * middle.x - 3 * c1.x - p.x - q.x) / 3;
        c2.y = (8 * middle.y - 3 * c1.y - p.y - q.y) / 3;
    }
}

// Counter-clockwise from `from` to `to`, in up to three cubics. False, without points, when one of
// them would leave the coordinate range.
bool AppendArc(POINTBUF& out, const CIRCLE& circle, POINT from, POINT to, int32_t startAngle,
               int32_t endAngle)
{
    const auto onCircle = [&](int32_t angle) {
        return DPOINT{GeoCos(ANGLE10(angle)) * circle.radius / kFixedOne,
                      GeoSin(ANGLE10(angle)) * circle.radius / kFixedOne};
    };
    const auto seen = [&](POINT point) {
        return DPOINT{point.x - circle.centre.x, point.y - circle.centre.y};
    };
    const auto place = [&](DPOINT offset) {
        return POINT{Round(offset.x + circle.centre.x), Round(offset.y + circle.centre.y)};
    };
    const auto isSaturated = [](int32_t v) { return v == INT32_MAX || v <= -INT32_MAX; };

    const int32_t span = endAngle - startAngle + (endAngle < startAngle ? 3600 : 0);
    const int32_t count = span <= 1200 ? 1 : span <= 2400 ? 2 : 3;
    POINT previous = from;
    int32_t previousAngle = startAngle;
    for (int32_t i = 1; i <= count; ++i) {
        const int32_t angle = startAngle + span * i / count;
        const POINT next = i == count ? to : place(onCircle(angle));
        DPOINT c1, c2;
        FindControls(seen(previous), seen(next), onCircle((angle + previousAngle) / 2), c1, c2);
        const POINT segment[] = {previous, place(c1), place(c2), next};
        for (POINT point : segment) {
            if (!isSaturated(point.x) && !isSaturated(point.y)) continue;
            out.points.clear();
            return false;
        }
        GeoBezierAppendSegment(out, segment);
        previous = next;
        previousAngle = angle;
    }
    return true;
}

} // namespace

void GeoArcThroughPoints(POINTBUF& out, POINT start, POINT end, POINT through, bool closed,
                         bool otherSide, bool pie)
{
    CIRCLE circle;
    const auto appendArc = [&] {
        if (!FindCircle(start, end, through, circle)) return false;
        const int32_t from = AngleFrom(circle.centre, start);
        int32_t middle = AngleFrom(circle.centre, through), to = AngleFrom(circle.centre, end);
        if (middle < from) middle += 3600;
        if (to < from) to += 3600;
        if ((middle <= to) != otherSide) return AppendArc(out, circle, start, end, from, to);
        return AppendArc(out, circle, end, start, to, from);
    };
    if (!appendArc()) {
        const POINT line[] = {start, end};
        return GeoPointBufAppend(out, line);
    }
    const auto lineTo = [&](POINT to) { // its control points sit on its ends
        const POINT rest[] = {out.points.back(), to, to};
        GeoPointBufAppend(out, rest);
    };
    if (pie) lineTo({GeoTruncate(circle.centre.x), GeoTruncate(circle.centre.y)});
    if (closed) lineTo(out.points.front());
}

RECT GeoArcThroughPointsBounds(POINT start, POINT end, POINT through)
{
    CIRCLE circle;
    if (FindCircle(start, end, through, circle)) {
        const DPOINT centre = circle.centre;
        const RECT box{GeoTruncate(centre.x - circle.radius), GeoTruncate(centre.y - circle.radius),
                       GeoTruncate(centre.x + circle.radius),
                       GeoTruncate(centre.y + circle.radius)};
        if (!GeoRectIsEmpty(box)) return box;
    }
    const POINT points[] = {start, end, through};
    return GeoPointsBounds(points);
}
