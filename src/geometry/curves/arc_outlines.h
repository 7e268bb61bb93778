// Elliptic arcs as cubic Bezier segments and as polylines. An arc begins and ends where the rays
// from the centre of its box through `start` and `end` meet the ellipse; it runs counter-clockwise
// on the page unless `clockwise` is set. A pie goes on to the centre, a closed arc (or pie) back to
// its start. Equal points, or two on the same axis ray, make the whole ellipse.
#pragma once

#include "geometry/geometry_types.h"

// After points that are there already, the arc begins at their last one.
void GeoArcBezier(POINTBUF& out, RECT box, POINT start, POINT end, bool pie, bool closed,
                  bool clockwise);
void GeoFlattenArc(POINTBUF& out, RECT box, POINT start, POINT end, bool pie, bool closed,
                   bool clockwise, bool uniform);
