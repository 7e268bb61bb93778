// Lines as runs of pixels: the error term tells how far a run goes before the line leaves its row
// or column.
#include "geometry/points/line_walker.h"

#include "geometry/points/rectangles.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace
{

// A line as steps along its longer axis, some of which also move it aside.
struct LINESTEPS {
    bool vertical; // the longer axis is y
    int64_t major, minor;
    int majorStep, minorStep;
    int64_t along, fixed; // where the line begins
    int64_t error;        // 1 to `major`; the line moves aside when a step takes it below 1

    LINESTEPS(POINT from, POINT to)
    {
        const int64_t dx = int64_t(to.x) - from.x, dy = int64_t(to.y) - from.y;
        vertical = std::abs(dy) >= std::abs(dx);
        major = vertical ? std::abs(dy) : std::abs(dx);
        minor = vertical ? std::abs(dx) : std::abs(dy);
        majorStep = (vertical ? dy : dx) < 0 ? -1 : 1;
        minorStep = (vertical ? dx : dy) < 0 ? -1 : 1;
        along = vertical ? from.y : from.x;
        fixed = vertical ? from.x : from.y;
        error = std::max<int64_t>((dy < 0 ? major + 1 : major) / 2, 1);
    }

    // The row or column that the line has reached after so many steps.
    int64_t FixedAfter(int64_t steps) const
    {
        return fixed + minorStep * int64_t(MovesAfter(steps));
    }

    void Skip(int64_t steps)
    {
        const uint64_t moves = MovesAfter(steps);
        along += majorStep * steps;
        fixed += minorStep * int64_t(moves);
        error =
            int64_t(uint64_t(error) + moves * uint64_t(major) - uint64_t(steps) * uint64_t(minor));
    }

    // The first and last step in the box, as far as the longer axis tells; first > last when no
    // pixel lies there.
    std::pair<int64_t, int64_t> FindStepsIn(const RECT& box) const
    {
        const auto [low, high] =
            vertical ? std::pair(box.top, box.bottom) : std::pair(box.left, box.right);
        const auto [fixedLow, fixedHigh] =
            vertical ? std::pair(box.left, box.right) : std::pair(box.top, box.bottom);
        const int64_t first = std::max<int64_t>(majorStep > 0 ? low - along : along - high, 0);
        const int64_t last = std::min(majorStep > 0 ? high - along : along - low, major);
        if (first > last) return {0, -1};
        const auto [nearest, farthest] = std::minmax({FixedAfter(first), FixedAfter(last)});
        if (nearest > fixedHigh || farthest < fixedLow) return {0, -1};
        return {first, last};
    }

private:
    uint64_t MovesAfter(int64_t steps) const
    {
        return (uint64_t(steps) * uint64_t(minor) + uint64_t(major - error)) / uint64_t(major);
    }
};

bool Walk(LINESTEPS line, int64_t left, RunCallback callback) // steps still to go
{
    for (;;) {
        const int64_t steps =
            line.minor == 0 ? left + 1 : (line.error + line.minor - 1) / line.minor;
        const int64_t length = std::min(steps - 1, left);
        if (!callback(int32_t(line.along), int32_t(line.along + line.majorStep * length),
                      int32_t(line.fixed), line.vertical)) {
            return false;
        }
        if (steps > left) return true;
        left -= steps;
        line.along += line.majorStep * steps;
        line.fixed += line.minorStep;
        line.error += line.major - steps * line.minor;
    }
}

} // namespace

bool GeoWalkLine(POINT from, POINT to, RunCallback callback)
{
    if (from == to) return true;
    const LINESTEPS line(from, to);
    return Walk(line, line.major, callback);
}

void GeoWalkLineIn(const PIXELBOX& box, POINT from, POINT to, RunCallback callback,
                   FunctionRef<void(int64_t pixels)> skip)
{
    if (from == to) return;
    LINESTEPS line(from, to);
    const auto [first, last] = line.FindStepsIn(GeoBoundsOf(box));
    if (first > last) return skip(line.major + 1);
    if (first > 0) skip(first);
    line.Skip(first);
    if (Walk(line, last - first, callback) && last < line.major) skip(line.major - last);
}

bool GeoLineTouchesRect(POINT from, POINT to, const RECT& box)
{
    if (from == to) return false;
    const auto [first, last] = LINESTEPS(from, to).FindStepsIn(box);
    return first <= last;
}

bool GeoPointListWalkRuns(std::span<const POINT> points, RunCallback callback)
{
    for (size_t i = 1; i < points.size(); ++i) {
        if (!GeoWalkLine(points[i - 1], points[i], callback)) return false;
    }
    return true;
}

bool GeoPointListWalkPixels(std::span<const POINT> points, PixelCallback callback)
{
    return GeoPointListWalkRuns(
        points, [&](int32_t first, int32_t last, int32_t fixed, bool vertical) {
            const int64_t step = first <= last ? 1 : -1;
            for (int64_t at = first; at != last + step; at += step) {
                const int32_t along = int32_t(at);
                if (!(vertical ? callback(fixed, along) : callback(along, fixed))) return false;
            }
            return true;
        });
}

bool GeoPolyListWalkRuns(POLYVIEW polygons, RunCallback callback)
{
    return std::all_of(polygons.begin(), polygons.end(), [&](const POINTLIST& polygon) {
        return GeoPointListWalkRuns(polygon.points, callback);
    });
}

bool GeoPolyListWalkPixels(POLYVIEW polygons, PixelCallback callback)
{
    return std::all_of(polygons.begin(), polygons.end(), [&](const POINTLIST& polygon) {
        return GeoPointListWalkPixels(polygon.points, callback);
    });
}
