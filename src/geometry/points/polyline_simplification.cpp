// Walks a polyline and keeps the farthest point that still lies in the cone of directions which all
// points since the last kept one allow.
#include "geometry/points/polyline_simplification.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace
{

constexpr int64_t kMostSteps = 16; // longer segments are taken in one step

class PolylineWalker
{
public:
    PolylineWalker(std::span<const POINT> points, bool walkSteps)
        : point(points[0]), points(points), walkSteps(walkSteps)
    {
        if (walkSteps) {
            PrepareSteps();
        } else {
            while (!IsAtEnd() && points[index + 1] == point)
                ++index;
        }
    }

    bool IsAtEnd() const { return index + 1 == points.size(); }

    void Advance()
    {
        if (stepsLeft > 0) {
            point = {point.x + step.x, point.y + step.y};
            --stepsLeft;
            return;
        }
        const POINT before = point;
        do {
            point = points[++index];
        } while (!walkSteps && !IsAtEnd() && point == before);
        if (walkSteps && !IsAtEnd()) PrepareSteps();
    }

    POINT point;

private:
    // Only along horizontals, verticals and diagonals do whole steps stay on the segment.
    void PrepareSteps()
    {
        const int64_t dx = int64_t(points[index + 1].x) - point.x;
        const int64_t dy = int64_t(points[index + 1].y) - point.y;
        const int64_t between = std::max(std::abs(dx), std::abs(dy)) - 1;
        const bool straight = dx == 0 || dy == 0 || std::abs(dx) == std::abs(dy);
        stepsLeft = straight && between > 0 && between <= kMostSteps ? int(between) : 0;
        step = {(dx > 0) - (dx < 0), (dy > 0) - (dy < 0)};
    }

    std::span<const POINT> points;
    bool walkSteps;
    size_t index = 0; // of the point last reached
    int stepsLeft = 0;
    POINT step{0, 0};
};

double Cross(DPOINT a, DPOINT b)
{
    return a.x * b.y - a.y * b.x;
}

// The directions from the last kept point that pass a vector within the tolerance.
struct Cone {
    Cone(DPOINT v, double tolerance) : upper(v), lower(v)
    {
        const double aside = v.y > 0 ? tolerance : v.y < 0 ? -tolerance : 0;
        const double down = v.x > 0 ? tolerance : v.x < 0 ? -tolerance : 0;
        upper.x += aside;
        lower.x -= aside;
        upper.y -= down;
        lower.y += down;
    }
    bool Holds(DPOINT v) const { return Cross(lower, v) < 0 && Cross(upper, v) >= 0; }

    DPOINT upper, lower;
};

// In doubled units: a tolerance of 1 is half a pixel. Doubles can't overflow here.
DPOINT Offset(POINT from, POINT to)
{
    return {2.0 * (double(to.x) - from.x), 2.0 * (double(to.y) - from.y)};
}

double LengthSquared(DPOINT v)
{
    return v.x * v.x + v.y * v.y;
}

// Leaves the walker on the farthest point that one segment from the start can reach.
void SkipFittingPoints(PolylineWalker& walker, POINT start, double tolerance)
{
    const DPOINT first = Offset(start, walker.point);
    Cone cone(first, tolerance);
    double distance = LengthSquared(first);
    PolylineWalker ahead = walker;
    bool goOn = true;
    while (goOn && !ahead.IsAtEnd()) {
        ahead.Advance();
        const DPOINT v = Offset(start, ahead.point);
        const double length = LengthSquared(v);
        const bool fits = length >= distance && cone.Holds(v);
        if (fits) walker = ahead;
        distance = length;

        const Cone next(v, tolerance);
        const bool narrowsUpper = cone.Holds(next.upper);
        if (narrowsUpper) cone.upper = next.upper;
        const bool narrowsLower = cone.Holds(next.lower);
        if (narrowsLower) cone.lower = next.lower;
        goOn = fits || narrowsUpper || narrowsLower;
    }
}

// By how much the line gets shorter without its point b.
double GetDetour(POINT a, POINT b, POINT c)
{
    const auto measure = [](POINT from, POINT to) {
        const double dx = double(to.x) - from.x, dy = double(to.y) - from.y;
        return std::sqrt(dx * dx + dy * dy);
    };
    return measure(a, b) + measure(b, c) - measure(a, c);
}

// Takes one point out of each run of those between the first and the last.
size_t ThinRuns(std::span<POINT> points, size_t runs)
{
    const size_t inner = points.size() - 2;
    size_t kept = 1;
    for (size_t run = 0; run < runs; ++run) {
        const size_t begin = 1 + run * inner / runs, end = 1 + (run + 1) * inner / runs;
        size_t least = begin;
        double leastDetour = HUGE_VAL;
        for (size_t i = begin; i < end; ++i) {
            const double detour = GetDetour(points[i - 1], points[i], points[i + 1]);
            if (detour < leastDetour) {
                least = i;
                leastDetour = detour;
            }
        }
        for (size_t i = begin; i < end; ++i) {
            if (i != least) points[kept++] = points[i];
        }
    }
    points[kept++] = points.back();
    return kept;
}

} // namespace

size_t GeoThinPolyline(std::span<POINT> points, size_t most)
{
    constexpr size_t kShortestRun = 8; // so that far corners stay, also several in a row
    while (points.size() > most) {
        const size_t runs = (points.size() - 2 + kShortestRun - 1) / kShortestRun;
        points = points.first(ThinRuns(points, std::min(points.size() - most, runs)));
    }
    return points.size();
}

size_t GeoSimplifyPolyline(std::span<POINT> points, bool walkSteps, uint32_t tolerance)
{
    if (points.size() < 3) return points.size();
    // Without a tolerance nothing ever fits, and steps would only add points.
    PolylineWalker walker(points, walkSteps && tolerance > 0);
    size_t kept = 1;
    do {
        const POINT start = walker.point;
        if (!walker.IsAtEnd()) walker.Advance();
        if (!walker.IsAtEnd()) SkipFittingPoints(walker, start, tolerance);
        points[kept++] = walker.point;
    } while (!walker.IsAtEnd());
    return kept;
}

void GeoSimplifyPolyline(POINTLIST& list, bool walkSteps, uint32_t tolerance)
{
    list.points.resize(GeoSimplifyPolyline(std::span(list.points), walkSteps, tolerance));
}

POINTBUF GeoSimplifyPolylineCopy(std::span<const POINT> points, uint32_t extraTolerance)
{
    POINTBUF copy;
    copy.points.assign(points.begin(), points.end());
    GeoSimplifyPolyline(copy, false, 1);
    GeoSimplifyPolyline(copy, false, 1);
    if (extraTolerance != 0) {
        GeoSimplifyPolyline(copy, false, 2 * std::min<uint32_t>(extraTolerance, INT32_MAX));
    }
    return copy;
}
