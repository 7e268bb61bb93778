// Exact bounds of curves: their ends and their extrema.
#pragma once

#include "geometry/geometry_types.h"

RECT GeoBezierRunBounds(std::span<const POINT> points); // of complete cubic segments only
RECT GeoBSplineBounds(std::span<const POINT> points);   // of a curve through its points
