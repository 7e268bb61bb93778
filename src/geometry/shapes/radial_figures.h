// Figures made by turning points about a centre. They close themselves by repeating their first
// point.
#pragma once

#include "geometry/geometry_types.h"

// Copies of the pattern, turned by even steps. Two copies or fewer, or an empty pattern, append
// nothing and answer false.
bool GeoRotatedPoints(POINTBUF& out, std::span<const POINT> pattern, POINT centre, uint32_t copies);

// With `around`, `corner` is the middle of an edge: the polygon lies around the circle. Fewer than
// three corners, or one on the centre, give the line from centre to corner; so does a star.
void GeoRegularPolygon(POINTBUF& out, POINT centre, POINT corner, uint32_t corners, bool around);
void GeoStarPoints(POINTBUF& out, POINT centre, POINT corner, uint32_t corners,
                   int32_t innerRadius);
