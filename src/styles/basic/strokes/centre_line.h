// The points along which a line is drawn.
#pragma once

#include "geometry/geometry_types.h"

// Closed shapes don't all repeat their first point at the end, and lines are drawn from point to
// point.
inline void StrokeCloseOutline(std::vector<POINT>& points, bool closed)
{
    if (closed && points.size() > 2 && !(points.front() == points.back())) {
        const POINT first = points.front();
        points.push_back(first);
    }
}
