// B-splines, splines through points, and Bezier segments of degree 4 to 10, as cubics. Thirds and
// halves are truncated toward zero.
#include "geometry/curves/curve_conversion.h"

#include "geometry/curves/bezier_flattening.h"
#include "geometry/curves/box_outlines.h"
#include "geometry/curves/spline_through_points.h"
#include "geometry/curves/tangent_fit.h"
#include "geometry/points/point_algebra.h"
#include "geometry/points/point_buffer.h"
#include "geometry/points/rounding.h"

#include <algorithm>

namespace
{

// Joins a new run to what stands in the buffer, by a straight segment, and begins it.
void BeginRun(POINTBUF& out, POINT first, size_t room)
{
    if (out.points.empty()) {
        out.points.reserve(room);
    } else {
        const POINT join[] = {out.points.back(), first};
        GeoPointBufAppend(out, join);
    }
    GeoPointBufAppend(out, first);
}

// ---- uniform cubic B-splines ----
// Where the curve passes near a point of its control polygon, between the two control points that
// lie on the polygon's legs.
struct JOINT {
    POINT before, after, on;

    JOINT(std::span<const POINT> polygon, size_t i)
        : before(GeoThirdOfWay(polygon[i], polygon[i - 1])),
          after(GeoThirdOfWay(polygon[i], polygon[i + 1])), on(GeoMiddle(before, after))
    {
    }
};

// At least 3 points. The curve reaches an end of the polygon or stops at the joint next to it.
void AppendSmoothCurve(POINTBUF& out, std::span<const POINT> polygon, bool fromFirst, bool toLast)
{
    const size_t last = polygon.size() - 1;
    size_t i = 1;
    if (fromFirst) {
        GeoPointBufAppend(out, GeoThirdOfWay(polygon[0], polygon[1]));
    } else {
        const JOINT joint(polygon, i++);
        GeoPointBufAppend(out, joint.on);
        if (!toLast && last == 2) return;
        GeoPointBufAppend(out, joint.after);
    }
    for (; i < last; ++i) {
        const JOINT joint(polygon, i);
        const POINT points[] = {joint.before, joint.on, joint.after};
        const bool stops = !toLast && i == last - 1;
        GeoPointBufAppend(out, std::span(points).first(stops ? 2 : 3));
    }
    if (!toLast) return;
    GeoPointBufAppend(out, GeoThirdOfWay(polygon[last], polygon[last - 1]));
    GeoPointBufAppend(out, polygon[last]);
}

// ---- splines through points ----
// The cubic through both ends and two samples at a third and two thirds of the way.
int32_t ControlFromSamples(int64_t nearEnd, int64_t nearSample, int64_t farSample, int64_t farEnd)
{
    return GeoSaturate((18 * nearSample - 5 * nearEnd - 9 * farSample + 2 * farEnd) / 6);
}

void AppendThroughSamples(POINTBUF& out, POINT p0, POINT q1, POINT q2, POINT p3)
{
    const POINT rest[] = {
        {ControlFromSamples(p0.x, q1.x, q2.x, p3.x), ControlFromSamples(p0.y, q1.y, q2.y, p3.y)},
        {ControlFromSamples(p3.x, q2.x, q1.x, p0.x), ControlFromSamples(p3.y, q2.y, q1.y, p0.y)},
        p3};
    GeoPointBufAppend(out, rest);
}

// From window[1] to window[2], at u = 512 to 1024 of the parabola through the first three points.
void AppendBlendedSpan(POINTBUF& out, const POINT (&window)[4])
{
    const auto sample = [&](int32_t u) {
        const POINT before = GeoParabolaPointOf(window, u);
        const POINT after = GeoParabolaPointOf(window + 1, u - 512);
        const auto blend = [u](int64_t a, int64_t b) {
            return int32_t((a * (1024 - u) + b * (u - 512)) / 512);
        };
        return POINT{blend(before.x, after.x), blend(before.y, after.y)};
    };
    AppendThroughSamples(out, window[1], sample(683), sample(853), window[2]);
}

void AppendHalfSpan(POINTBUF& out, const POINT* window, bool secondHalf)
{
    const int32_t u = secondHalf ? 683 : 171;
    AppendThroughSamples(out, window[secondHalf], GeoParabolaPointOf(window, u),
                         GeoParabolaPointOf(window, u + 170), window[secondHalf + 1]);
}

// ---- segments of high degree ----
// Four cubics, each fitted to a quarter of the segment. All points but the first are appended.
void ReduceSegment(POINTBUF& out, std::span<const POINT> segment, POINTBUF& quarters)
{
    quarters.points.assign(1, segment[0]);
    GeoSubdivideBezierNPolygons(quarters, segment, 2);
    const size_t degree = segment.size() - 1;
    const double step = 1.0 / double(segment.size() + 1);
    for (size_t first = 0; first < 4 * degree; first += degree) {
        const std::span<const POINT> quarter(&quarters.points[first], segment.size());
        const auto leg = [&](size_t from, size_t to) {
            return DPOINT{double(quarter[to].x) - quarter[from].x,
                          double(quarter[to].y) - quarter[from].y};
        };
        CTangentFit fit(quarter[0], quarter[degree], leg(0, 1), leg(degree, degree - 1));
        double t = step;
        for (size_t i = 0; i < segment.size(); ++i, t += step)
            fit.AddPoint(t, GeoBezierPointAtD(t, quarter));
        POINT rest[3];
        fit.Solve(1e-13, rest[0], rest[1]);
        rest[2] = quarter[degree];
        GeoPointBufAppend(out, rest);
    }
}

} // namespace

void GeoSmoothCurveBezier(POINTBUF& out, std::span<const POINT> points)
{
    if (points.size() < 3) return GeoPolylineBezier(out, points);
    BeginRun(out, points[0], 3 * points.size());
    AppendSmoothCurve(out, points, true, true);
}

void GeoFlattenSmoothCurve(POINTBUF& out, std::span<const POINT> points, bool uniform,
                           uint32_t splineMode)
{
    POINTBUF curve;
    if (splineMode == 0) {
        GeoSmoothCurveBezier(curve, points);
    } else if (points.size() < 3) {
        GeoPointBufAppendMerged(curve, points);
    } else {
        if (splineMode == 1) GeoPointBufAppend(curve, points[0]);
        AppendSmoothCurve(curve, points, splineMode == 1, splineMode == 2);
    }
    GeoFlattenBezier(out, curve.points, 3, uniform, false, 1);
}

void GeoBSplineBezier(POINTBUF& out, std::span<const POINT> points, bool closed)
{
    const size_t n = points.size();
    if (n < 3) return GeoPolylineBezier(out, points);

    const bool ring = points[n - 1] == points[0];
    BeginRun(out, points[0], 3 * n);
    if (ring)
        AppendBlendedSpan(out, {points[n - 2], points[0], points[1], points[2]});
    else
        AppendHalfSpan(out, &points[0], false);
    for (size_t i = 3; i < n; ++i)
        AppendBlendedSpan(out, {points[i - 3], points[i - 2], points[i - 1], points[i]});
    if (ring)
        AppendBlendedSpan(out, {points[n - 3], points[n - 2], points[0], points[1]});
    else
        AppendHalfSpan(out, &points[n - 3], true);
    if (closed && !ring) GeoBezierAppendLine(out, out.points.back(), out.points.front());
}

void GeoReduceBezierRun(POINTBUF& out, std::span<const POINT> points, uint32_t segmentPoints)
{
    if (points.empty()) return;
    GeoPointBufAppend(out, points[0]);
    POINTBUF quarters;
    for (size_t start = 0; start + 1 < points.size(); start += segmentPoints - 1) {
        const size_t count = std::min<size_t>(segmentPoints, points.size() - start);
        const std::span<const POINT> segment = points.subspan(start, count);
        if (count > 3) {
            ReduceSegment(out, segment, quarters);
        } else if (count == 2) {
            GeoBezierAppendLine(out, segment[0], segment[1]);
        } else {
            POINT cubic[4] = {segment[0], segment[1], segment[2], segment[2]};
            GeoRaiseQuadratic(cubic);
            GeoBezierAppendSegment(out, cubic);
        }
    }
}
