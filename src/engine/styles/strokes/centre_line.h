// The points along which a wide line is drawn.
#pragma once

#include "geometry/geometry_types.h"

#include <cmath>

constexpr bool StrokeIsSame(DPOINT a, DPOINT b)
{
    return a.x == b.x && a.y == b.y;
}

// Points that nearly coincide would tell no direction.
inline void StrokeAddPoint(std::vector<DPOINT>& line, DPOINT point)
{
    constexpr double kSamePlace = 1.0 / 1024;
    const DPOINT last = line.back();
    if (std::abs(point.x - last.x) + std::abs(point.y - last.y) > kSamePlace) line.push_back(point);
}
