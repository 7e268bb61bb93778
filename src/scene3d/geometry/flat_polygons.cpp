/*
 * Sums the cross products of neighbouring points in double, the last joined to the first; no
 * points give 0.
 */
#include "scene3d/geometry/flat_polygons.h"

double S3dSignedArea(std::span<const VEC3F> polygon)
{
    double sum = 0;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const VEC3F& a = polygon[i];
        const VEC3F& b = polygon[i + 1 < polygon.size() ? i + 1 : 0];
        sum += double(a.x) * b.y - double(b.x) * a.y;
    }
    return sum / 2;
}
