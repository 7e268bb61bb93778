// Smooth outlines for traced, drawn or warped runs of points.
#pragma once

#include "geometry/geometry_types.h"

// Cubic Bezier segments (1 + 3k control points) that follow the points to within `tolerance` units;
// none for no points. The run has no point twice in a row. Mode 0 keeps every leg straight; from
// 1 to 19 ever fewer points count as corners, from 20 none does.
POINTBUF GeoFitBezier(std::span<const POINT> points, uint32_t mode, int32_t tolerance);
