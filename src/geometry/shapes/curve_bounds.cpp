// Curves are bounded by their ends and by the points where a coordinate turns. Each segment is
// searched from both of its ends: the parameters are whole 1024ths, and the roundings differ.
#include "geometry/shapes/curve_bounds.h"

#include "geometry/curves/bezier_flattening.h"
#include "geometry/curves/spline_through_points.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/rectangles.h"

#include <algorithm>

namespace
{

struct RANGE {
    int32_t low = INT32_MAX, high = INT32_MIN;

    void Add(int32_t value)
    {
        low = std::min(low, value);
        high = std::max(high, value);
    }
};

void AddCubicExtrema(RANGE& range, int32_t a, int32_t b, int32_t c, int32_t d)
{
    int32_t t1, t2;
    GeoQuadraticRoots(double(d) - 3.0 * c + 3.0 * b - a, 2 * (double(c) - 2.0 * b + a),
                      double(b) - a, t1, t2);
    if (t1 >= 1 && t1 <= 1024) range.Add(GeoBezierCoordAt(uint32_t(t1), a, b, c, d));
    if (t2 != t1 && t2 >= 1 && t2 <= 1024) range.Add(GeoBezierCoordAt(uint32_t(t2), a, b, c, d));
}

// The curve stays within its control points: mostly they add nothing to what the ends have covered.
void AddCubic(RANGE& range, int32_t a, int32_t b, int32_t c, int32_t d)
{
    if (std::min(b, c) >= range.low && std::max(b, c) <= range.high) return;
    AddCubicExtrema(range, a, b, c, d);
    AddCubicExtrema(range, d, c, b, a);
}

// The parabola through three points may go beyond all of them.
void AddParabolaExtremum(RECT& box, const POINT points[3])
{
    const auto find = [](int64_t a, int64_t b, int64_t c) -> int64_t {
        const int64_t bend = a - 2 * b + c;
        return bend == 0 ? 0 : (768 * a - 1024 * b + 256 * c + bend / 2) / bend;
    };
    const int64_t atX = find(points[0].x, points[1].x, points[2].x);
    const int64_t atY = find(points[0].y, points[1].y, points[2].y);
    if (atX >= 1 && atX <= 1024) {
        const int32_t x = GeoParabolaPointOf(points, int32_t(atX)).x;
        box.left = std::min(box.left, x);
        box.right = std::max(box.right, x);
    }
    if (atY >= 1 && atY <= 1024) {
        const int32_t y = GeoParabolaPointOf(points, int32_t(atY)).y;
        box.top = std::min(box.top, y);
        box.bottom = std::max(box.bottom, y);
    }
}

void AddParabola(RECT& box, POINT a, POINT b, POINT c)
{
    const POINT forward[] = {a, b, c}, backward[] = {c, b, a};
    GeoBoundsAddPoints(box, forward);
    AddParabolaExtremum(box, forward);
    AddParabolaExtremum(box, backward);
}

} // namespace

RECT GeoBezierRunBounds(std::span<const POINT> points)
{
    RANGE x, y;
    if (points.size() < 4) return kEmptyRect;
    for (size_t i = 0; i < points.size(); i += 3) {
        x.Add(points[i].x);
        y.Add(points[i].y);
    }
    for (size_t i = 3; i < points.size(); i += 3) {
        const POINT* p = &points[i - 3];
        AddCubic(x, p[0].x, p[1].x, p[2].x, p[3].x);
        AddCubic(y, p[0].y, p[1].y, p[2].y, p[3].y);
    }
    return {x.low, y.low, x.high, y.high};
}

RECT GeoBSplineBounds(std::span<const POINT> points)
{
    const size_t n = points.size();
    if (n < 3) return GeoPointsBounds(points);
    RECT box = kEmptyRect;
    if (points[n - 1] == points[0]) AddParabola(box, points[n - 2], points[0], points[1]);
    for (size_t i = 2; i < n; ++i)
        AddParabola(box, points[i - 2], points[i - 1], points[i]);
    return box;
}
