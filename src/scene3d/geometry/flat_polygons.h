// Polygons in a plane: which way round they go, and what lies in them.
#pragma once

#include "geometry/geometry_types.h"
#include "scene3d/geometry/vectors.h"

#include <limits>
#include <span>

// By x and y; positive for counter-clockwise with y up.
double S3dSignedArea(std::span<const VEC3F> polygon);

// How far to the right of the point the polygon is crossed first; kS3dOutside when the point isn't
// in it. Works on any record with x and y.
inline constexpr double kS3dOutside = -std::numeric_limits<float>::max();
template <class Point> double S3dNearestCrossing(std::span<const Point> polygon, DPOINT from)
{
    bool isInside = false;
    double nearest = std::numeric_limits<float>::max();
    if (polygon.empty()) return kS3dOutside;
    double x1 = polygon.back().x - from.x, y1 = polygon.back().y - from.y;
    for (const Point& point : polygon) {
        const double x2 = point.x - from.x, y2 = point.y - from.y;
        if ((y1 < 0) != (y2 < 0) && (x1 >= 0 || x2 >= 0)) {
            const double x = x1 - (x2 - x1) / (y2 - y1) * y1;
            if ((x1 >= 0 && x2 >= 0) || x > 0) {
                isInside = !isInside;
                nearest = std::min(nearest, x);
            }
        }
        x1 = x2;
        y1 = y2;
    }
    return isInside ? nearest : kS3dOutside;
}
template <class Point> bool S3dPointInPolygon(std::span<const Point> polygon, DPOINT point)
{
    return S3dNearestCrossing(polygon, point) != kS3dOutside;
}
