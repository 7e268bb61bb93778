// Operations on plain runs of points: the rule by which flattened points are merged, duplicates,
// scaling, and the meeting point of two lines.
#pragma once

#include "geometry/geometry_types.h"

// Whether the step from b to c goes on as the one from a to b did: exactly so, or in the same
// direction along a horizontal or vertical.
constexpr bool GeoStepContinues(POINT a, POINT b, POINT c)
{
    const int64_t dx1 = int64_t(b.x) - a.x, dy1 = int64_t(b.y) - a.y;
    const int64_t dx2 = int64_t(c.x) - b.x, dy2 = int64_t(c.y) - b.y;
    if (dx1 == dx2) return dy1 == dy2 || (dx1 == 0 && (dy1 == 0 || dy2 == 0 || (dy1 ^ dy2) >= 0));
    return dy1 == 0 && dy2 == 0 && (dx1 == 0 || dx2 == 0 || (dx1 ^ dx2) >= 0);
}

// Appends a point unless it repeats the last one; a point that continues the last step replaces the
// last one. An outline side that is built backward is a vector of its own, turned round when the
// sides are joined.
inline void GeoAppendPointMerged(std::vector<POINT>& points, POINT point)
{
    const size_t count = points.size();
    if (count > 0 && points[count - 1] == point) return;
    if (count > 1 && GeoStepContinues(points[count - 2], points[count - 1], point)) {
        points[count - 1] = point;
    } else {
        points.push_back(point);
    }
}

// Closed figures don't all repeat their first point at the end; whoever goes from point to point
// needs it there.
inline void GeoCloseOutline(std::vector<POINT>& points)
{
    if (points.size() > 2 && points.back() != points.front()) points.push_back(POINT(points[0]));
}

void GeoRemoveDuplicatePoints(std::vector<POINT>& points); // consecutive ones
void GeoPointBufReverse(POINTLIST& list);

void GeoScalePoints(std::span<POINT> points, int32_t sx, int32_t sy);
void GeoOffsetPoints(std::span<POINT> points, int32_t dx, int32_t dy);

// The point where the line through a0, a1 meets the one through b0, b1; false: they are parallel.
bool GeoIntersectLines(POINT a0, POINT a1, POINT b0, POINT b1, POINT& out);

// Of closed outlines, whether or not these end with their first point.
bool GeoHasSlantedEdge(std::span<const POINT> outline);
bool GeoIsUprightBox(std::span<const POINT> outline);
