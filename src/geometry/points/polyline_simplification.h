// Thins a polyline: a point stays only where the line leaves a narrow cone of directions seen from
// the last point that stayed. Staircases of pixel outlines collapse into single segments.
#pragma once

#include "geometry/geometry_types.h"

// In place; answers how many points are left. The line may deviate by half the tolerance.
// `walkSteps` also tries the pixels between the points of short straight segments.
size_t GeoSimplifyPolyline(std::span<POINT> points, bool walkSteps, uint32_t tolerance);
void GeoSimplifyPolyline(POINTLIST& list, bool walkSteps, uint32_t tolerance);

// Leaves so many points at most, two or more. The others go evenly all along the line, and each is
// the one among its neighbours that the line misses least. In place; answers how many are left.
size_t GeoThinPolyline(std::span<POINT> points, size_t most);

// A copy for curve fitting, simplified twice; once more when an extra tolerance is given.
POINTBUF GeoSimplifyPolylineCopy(std::span<const POINT> points, uint32_t extraTolerance);
