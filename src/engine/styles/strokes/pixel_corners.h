// Polygons whose corners lie between pixels, as polygons that have them on pixels.
#pragma once

#include "geometry/geometry_types.h"

inline constexpr int kPixelFractionBits = 10;

// Both cover the same ones of the visible pixels. The coordinates of the fine one have so many bits
// behind the point, and at most 2^30 of their units.
void StrokeFindPixelCorners(std::span<const POINT> fine, const PIXELBOX& visible,
                            std::vector<POINT>& corners);
