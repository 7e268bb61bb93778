// Two points at either end of a shape say in which direction its line leaves there.
#include "geometry/shapes/line_ends.h"

#include "geometry/curves/spline_through_points.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/point_algebra.h"
#include "geometry/points/rounding.h"

#include <algorithm>

namespace
{

// Finds the two end points of a shape and the directions, in tenths of a degree, in which its line
// runs out there. Polylines, curves and boxes differ only in the points they pick near each end;
// MakeEnds turns the picked pairs into angles. Arcs go through CBoxEllipse, which makes angles of
// rays and points of angles. GeoSnapArcEnds uses it too, to move the caller's points.
LINEENDS MakeEnds(POINT first, POINT afterFirst, POINT beforeLast, POINT last)
{
    // The half turn makes the start point out of the line, as the end does: a line running at 0
    // gets 1800 and 0.
    const uint16_t start = uint16_t(GeoAngleAdd(GeoDirection(first, afterFirst), 1800));
    return {start, GeoDirection(beforeLast, last), first, last};
}

class CBoxEllipse
{
public:
    explicit CBoxEllipse(const RECT& box)
        : width(GeoSaturate(int64_t(box.right) - box.left)),
          height(GeoSaturate(int64_t(box.bottom) - box.top)),
          centre{box.left + width / 2, box.top + height / 2}
    {
    }

    POINT At(int32_t angle) const
    {
        const ANGLE10 turn = ANGLE10(angle % 3600);
        return GeoPointSum(centre, {GeoMulCos(turn, width / 2), GeoMulSin(turn, height / 2)});
    }
    // A ray through the centre itself takes the direction of the other.
    void FindAngles(POINT start, POINT end, int32_t& startAngle, int32_t& endAngle) const
    {
        startAngle = AngleOf(start == centre ? end : start);
        endAngle = AngleOf(end == centre ? start : end);
    }

private:
    int32_t AngleOf(POINT ray) const { return GeoDirection(centre, ray, width, height); }

    // Must stay declared before centre, which is computed from them: members are initialised in
    // order of declaration.
    const int32_t width, height;
    const POINT centre;
};

} // namespace

LINEENDS GeoArcEnds(const RECT& box, POINT start, POINT end, bool clockwise)
{
    constexpr int32_t chord = 80; // tenths of a degree: short enough to pass for the tangent
    const int32_t forward = clockwise ? -chord : chord;
    const CBoxEllipse ellipse(box);
    int32_t from, to;
    ellipse.FindAngles(start, end, from, to);
    // With chord 80, a counterclockwise arc from 0 to 900 is judged by its points at 0 and 80, and
    // at 820 and 900.
    return MakeEnds(ellipse.At(from), ellipse.At(from + forward), ellipse.At(to - forward),
                    ellipse.At(to));
}

LINEENDS GeoBezierEnds(std::span<const POINT> points)
{
    const size_t n = points.size();
    if (n < 3) return GeoPolylineEnds(points);
    if (n == 3) return MakeEnds(points[0], points[1], points[1], points[2]);
    // A control point that sits on its end says nothing: the next one does.
    return MakeEnds(points[0], points[points[1] == points[0] ? 2 : 1],
                    points[points[n - 2] == points[n - 1] ? n - 3 : n - 2], points[n - 1]);
}

LINEENDS GeoPolylineEnds(std::span<const POINT> points)
{
    const size_t n = points.size();
    if (n == 0) return {};
    // With one point, n - 2 would wrap around below zero.
    if (n == 1) return MakeEnds(points[0], points[0], points[0], points[0]);
    return MakeEnds(points[0], points[1], points[n - 2], points[n - 1]);
}

LINEENDS GeoBSplineEnds(std::span<const POINT> points)
{
    const size_t n = points.size();
    if (n < 3) return GeoPolylineEnds(points);
    // Samples the first and the last parabola an eighth of the way in from the end: 128 of 1024,
    // and 1024 - 128 = 896.
    return MakeEnds(points[0], GeoParabolaPointOf(&points[0], 128),
                    GeoParabolaPointOf(&points[n - 3], 896), points[n - 1]);
}

LINEENDS GeoRectEnds(const RECT& box)
{
    const POINT corner{box.left, box.top};
    return MakeEnds(corner, {box.left, box.bottom}, {box.right, box.top}, corner);
}

LINEENDS GeoRoundRectEnds(const RECT& box, int32_t cornerWidth, int32_t cornerHeight)
{
    // Half the box is the limit: a width of 100 with a cornerWidth of 80 gives 50.
    const int64_t x = std::min((int64_t(box.right) - box.left) / 2, int64_t(cornerWidth));
    const int64_t y = std::min((int64_t(box.bottom) - box.top) / 2, int64_t(cornerHeight));
    const POINT corner{GeoSaturate(box.left + x), GeoSaturate(box.top + y)};
    return MakeEnds(corner, corner, corner, corner);
}

void GeoSnapArcEnds(const RECT& box, POINT& start, POINT& end)
{
    const CBoxEllipse ellipse(box);
    int32_t from, to;
    // Both angles are needed before either point is overwritten, since a ray through the centre
    // borrows the other point.
    ellipse.FindAngles(start, end, from, to);
    start = ellipse.At(from);
    end = ellipse.At(to);
}
