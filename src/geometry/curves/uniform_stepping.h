// Curves stepped at even parameters: the step count follows from the length of the control polygon.
#pragma once

#include "geometry/geometry_types.h"

// Appends the points of one quadratic (3 points) or cubic (4) segment, its end point last.
void GeoFlattenUniform(POINTBUF& out, std::span<const POINT> segment, bool raw);
