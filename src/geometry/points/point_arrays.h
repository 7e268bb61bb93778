// Operations on plain runs of points: the rule by which flattened points are merged, duplicates,
// scaling, and the meeting point of two lines.
#pragma once

#include "geometry/geometry_types.h"

// Appends a point unless it repeats the last one. A point that goes on exactly as the last step
// did, or further along the same horizontal or vertical, replaces the last point. An outline side
// that is built backward is a vector of its own, turned round when the sides are joined.
void GeoAppendPointMerged(std::vector<POINT>& points, POINT point);

void GeoRemoveDuplicatePoints(std::vector<POINT>& points); // consecutive ones
void GeoPointBufReverse(POINTLIST& list);

void GeoScalePoints(std::span<POINT> points, int32_t sx, int32_t sy);
void GeoOffsetPoints(std::span<POINT> points, int32_t dx, int32_t dy);

// The point where the line through a0, a1 meets the one through b0, b1; false: they are parallel.
bool GeoIntersectLines(POINT a0, POINT a1, POINT b0, POINT b1, POINT& out);
