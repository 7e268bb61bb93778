// Duplicates, scaling and the meeting point of two lines.
#include "geometry/points/point_arrays.h"

#include "geometry/points/point_algebra.h"
#include "geometry/points/rounding.h"

#include <algorithm>

namespace
{

enum class Direction { vertical, horizontal, sloped };

// A line as y = slope * x + intercept. A vertical one has no such form and keeps only its start;
// two equal points count as vertical too. AtY divides by the slope and is meant for sloped lines
// alone.
struct Line {
    Line(POINT from, POINT to) : start(from)
    {
        const double dx = double(from.x) - to.x, dy = double(from.y) - to.y;
        if (dx == 0) return;
        direction = dy == 0 ? Direction::horizontal : Direction::sloped;
        slope = dy / dx;
        intercept = from.y - from.x * slope;
    }
    double AtX(double x) const { return x * slope + intercept; }
    double AtY(double y) const { return (y - intercept) / slope; }

    POINT start;
    Direction direction = Direction::vertical;
    double slope = 0, intercept = 0;
};

// For lines that differ in direction, one of them sloped.
POINT MeetSloped(const Line& sloped, const Line& straight)
{
    // The coordinate that the straight line fixes is taken over exactly; only the other one is
    // calculated and truncated.
    if (straight.direction == Direction::vertical) {
        return {straight.start.x, GeoTruncate(sloped.AtX(straight.start.x))};
    }
    return {GeoTruncate(sloped.AtY(straight.start.y)), straight.start.y};
}

} // namespace

void GeoRemoveDuplicatePoints(std::vector<POINT>& points)
{
    // Only neighbours are compared, so a closed outline keeps its last point although it equals
    // the first.
    points.erase(std::unique(points.begin(), points.end()), points.end());
}

void GeoPointBufReverse(POINTLIST& list)
{
    std::reverse(list.points.begin(), list.points.end());
}

void GeoScalePoints(std::span<POINT> points, int32_t sx, int32_t sy)
{
    // Products are formed in 64 bits and clipped, since a wrapped coordinate would land on the
    // opposite side.
    for (POINT& point : points)
        point = {GeoSaturate(int64_t(point.x) * sx), GeoSaturate(int64_t(point.y) * sy)};
}

void GeoOffsetPoints(std::span<POINT> points, int32_t dx, int32_t dy)
{
    for (POINT& point : points)
        point = GeoPointSum(point, {dx, dy});
}

// The lines go on beyond the given points, so the meeting point may lie outside both stretches.
// When the answer is false, `out` is left as it was.
bool GeoIntersectLines(POINT a0, POINT a1, POINT b0, POINT b1, POINT& out)
{
    const Line a(a0, a1), b(b0, b1);
    if (a.direction != b.direction) {
        if (a.direction == Direction::sloped) {
            out = MeetSloped(a, b);
        } else if (b.direction == Direction::sloped) {
            out = MeetSloped(b, a);
        } else {
            const bool aVertical = a.direction == Direction::vertical;
            out = aVertical ? POINT{a0.x, b0.y} : POINT{b0.x, a0.y};
        }
        return true;
    }
    // Two verticals or two horizontals count as parallel, even where they coincide.
    if (a.direction != Direction::sloped || a.slope == b.slope) return false;
    // The lines through (0,0), (2,2) and (0,4), (4,0) have slopes 1 and -1 and intercepts 0 and 4,
    // so x = 4 / 2 = 2 and y = 2.
    const double x = (b.intercept - a.intercept) / (a.slope - b.slope);
    out = {GeoTruncate(x), GeoTruncate(a.AtX(x))};
    return true;
}

bool GeoHasSlantedEdge(std::span<const POINT> outline)
{
    // The side from the last point to the first is tested apart. If the outline repeats its first
    // point, that side has no length and is not slanted.
    return std::ranges::adjacent_find(outline, GeoIsSlanted) != outline.end() ||
           (!outline.empty() && GeoIsSlanted(outline.back(), outline.front()));
}

bool GeoIsUprightBox(std::span<const POINT> outline)
{
    if (outline.size() == 5 && outline[4] == outline[0]) outline = outline.first(4);
    // Both pairs of opposite corners must differ in x and y. This rejects flat boxes and outlines
    // that run back on themselves, such as (0,0), (5,0), (5,5), (5,0).
    return outline.size() == 4 && !GeoHasSlantedEdge(outline) &&
           GeoIsSlanted(outline[0], outline[2]) && GeoIsSlanted(outline[1], outline[3]);
}
