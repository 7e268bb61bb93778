// Drivers and metafiles take 16-bit coordinates. What lies beyond them is pressed onto the border
// of the window -8192 to 32766, so that figures keep their shape inside it.
#pragma once

#include "geometry/geometry_types.h"

inline constexpr int32_t kLowestCoordinate = -8192, kHighestCoordinate = 32766;
// All that the records of a metafile can name. On either side of 0 they can count them, too.
inline constexpr PIXELBOX kRecordedPixels{-INT16_MAX, -INT16_MAX, INT16_MAX - 1, INT16_MAX - 1};
inline constexpr size_t kMostRecordedPoints = INT16_MAX; // of one figure

// Appends the figure without repeated points; a closed one ends with its first point. Answers how
// many points were appended: a figure of a single point has none.
size_t GreAppendClamped(std::vector<POINT>& out, std::span<const POINT> points, bool closed);
