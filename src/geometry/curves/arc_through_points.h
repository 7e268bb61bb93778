// Circular arcs given by their ends and one more point on the circle.
#pragma once

#include "geometry/geometry_types.h"

// Fills an empty buffer with the cubic Bezier segments of the arc through `through`, or of the rest
// of the circle with `otherSide` set. Points on one line give the two ends alone.
void GeoArcThroughPoints(POINTBUF& out, POINT start, POINT end, POINT through, bool closed,
                         bool otherSide, bool pie);

// The bounds of the whole circle, or of the three points when there is none.
RECT GeoArcThroughPointsBounds(POINT start, POINT end, POINT through);
