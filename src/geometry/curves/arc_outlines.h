// Elliptic arcs as cubic Bezier segments and as polylines. Equal points, or two on the same axis
// ray, make the whole ellipse.
#pragma once

#include "geometry/geometry_types.h"

// After points that are there already, the arc begins at their last one.
void GeoArcBezier(POINTBUF& out, const ARCREC& arc);
void GeoFlattenArc(POINTBUF& out, const ARCREC& arc, bool uniform);
