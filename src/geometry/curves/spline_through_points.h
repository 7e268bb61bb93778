// The smooth curve of SHAPE_BSPLINE, which passes through every one of its points: each span blends
// the parabola through the points before it with the parabola through the points after it.
#pragma once

#include "geometry/geometry_types.h"

// A curve of more than 3 points whose last equals its first closes smoothly in spline mode 0.
void GeoFlattenSpline(POINTBUF& out, std::span<const POINT> points, bool raw, uint32_t splineMode);

// The parabola that passes through the three points at u = 0, 512 and 1024.
POINT GeoParabolaPointOf(const POINT points[3], int32_t u);
