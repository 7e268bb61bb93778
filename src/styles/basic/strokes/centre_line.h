// The points along which a line is drawn.
#pragma once

#include "geometry/geometry_types.h"

#include <cmath>

// Closed shapes don't all repeat their first point at the end, and lines are drawn from point to
// point.
inline void StrokeCloseOutline(std::vector<POINT>& points, bool closed)
{
    if (closed && points.size() > 2 && !(points.front() == points.back())) {
        const POINT first = points.front();
        points.push_back(first);
    }
}

// Points that nearly coincide would tell no direction.
inline void StrokeAddPoint(std::vector<DPOINT>& line, DPOINT point)
{
    constexpr double kSamePlace = 1.0 / 1024;
    const DPOINT last = line.back();
    if (std::abs(point.x - last.x) + std::abs(point.y - last.y) > kSamePlace) line.push_back(point);
}
