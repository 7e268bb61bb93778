// The outline of what polygons cover. It has no sides within that, so whoever fills it paints the
// same by either rule. Sides are cut where they meet, at the nearest whole unit.
#pragma once

#include "geometry/geometry_types.h"

// Nothing where sides cross more often than anybody can wait for.
POLYLIST GeoCoveredOutline(POLYVIEW polygons, bool isWinding);
// The edges of pixels, as coarse as a screen has them, and coarser where many sides pass each row.
// Nothing where these are mere specks.
POLYLIST GeoOutlinePixels(POLYVIEW polygons, bool isWinding);
// Where the alternate rule would leave holes in what the winding rule covers, the outline of this
// takes the place of the polygons. False: both rules show the same of them, or their sides cross
// more often than anybody can wait for.
bool GeoCloseHoles(POLYLIST& polygons);
// Only what lies in both, which are filled by the alternate rule. The work grows by the looks at
// sides that this took, of some nanoseconds each.
POLYLIST GeoCommonOutline(POLYVIEW polygons, POLYVIEW others, int64_t* work = nullptr);
// Fewer points, which have the same in common with the others.
POLYLIST GeoKeepNear(POLYVIEW polygons, POLYVIEW others);
