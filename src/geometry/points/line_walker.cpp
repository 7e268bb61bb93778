// Lines as runs of pixels: the error term tells how far a run goes before the line leaves its row
// or column.
#include "geometry/points/line_walker.h"

#include <algorithm>
#include <cstdlib>

bool GeoWalkLine(POINT from, POINT to, RunCallback callback)
{
    GeoLineWalkFirstRun = true;
    const int64_t dx = int64_t(to.x) - from.x, dy = int64_t(to.y) - from.y;
    if (dx == 0 && dy == 0) return true;

    const bool vertical = std::abs(dy) >= std::abs(dx);
    const int64_t major = vertical ? std::abs(dy) : std::abs(dx);
    const int64_t minor = vertical ? std::abs(dx) : std::abs(dy);
    const int majorStep = (vertical ? dy : dx) < 0 ? -1 : 1;
    const int minorStep = (vertical ? dx : dy) < 0 ? -1 : 1;
    int64_t along = vertical ? from.y : from.x;
    int64_t fixed = vertical ? from.x : from.y;
    int64_t error = (dy < 0 ? major + 1 : major) / 2;

    for (int64_t left = major;;) { // steps still to go along the major axis
        // After `steps` the error drops below 1 and the line moves aside.
        const int64_t steps =
            minor == 0 ? left + 1 : std::max<int64_t>((error + minor - 1) / minor, 1);
        const int64_t length = std::min(steps - 1, left);
        const bool goOn =
            callback(int32_t(along), int32_t(along + majorStep * length), int32_t(fixed), vertical);
        GeoLineWalkFirstRun = false;
        if (!goOn) return false;
        if (steps > left) return true;
        left -= steps;
        along += majorStep * steps;
        fixed += minorStep;
        error += major - steps * minor;
    }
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
