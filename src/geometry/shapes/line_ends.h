// Where open shapes begin and end, and in which direction their line leaves there: arrowheads are
// placed by it.
#pragma once

#include "geometry/geometry_types.h"

LINEENDS GeoArcEnds(const RECT& box, POINT start, POINT end, bool clockwise);
LINEENDS GeoBezierEnds(std::span<const POINT> points); // also of a control polygon
LINEENDS GeoPolylineEnds(std::span<const POINT> points);
LINEENDS GeoBSplineEnds(std::span<const POINT> points);
LINEENDS GeoRectEnds(const RECT& box);
LINEENDS GeoRoundRectEnds(const RECT& box, int32_t cornerWidth, int32_t cornerHeight);

// Moves the points that an arc's rays pass through onto its ellipse.
void GeoSnapArcEnds(const RECT& box, POINT& start, POINT& end);
