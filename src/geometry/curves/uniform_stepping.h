// Cubics stepped at even parameters: the number of steps follows from the length of the control
// polygon.
#pragma once

#include "geometry/geometry_types.h"

// Appends the points of one segment, its end point last. `raw` keeps those that continue a line.
void GeoFlattenUniform(POINTBUF& out, const POINT segment[4], bool raw);
