// Walks lines pixel by pixel and reports whole runs, so that hit tests and dashes that need only
// runs do not pay for pixels. Callbacks answer true to go on; a walk answers the last answer.
#pragma once

#include "geometry/geometry_types.h"
#include "geometry/points/function_ref.h"

// Pixels from first to last, both included and in either direction: along y in the column `fixed`
// when vertical, else along x in the row `fixed`.
using RunCallback = FunctionRef<bool(int32_t first, int32_t last, int32_t fixed, bool vertical)>;
using PixelCallback = FunctionRef<bool(int32_t x, int32_t y)>;

bool GeoWalkLine(POINT from, POINT to, RunCallback callback);

// Goes the way of GeoWalkLine, without the pixels before and behind the stretch that meets the box:
// only their number is told. Long lines take no longer.
void GeoWalkLineIn(const PIXELBOX& box, POINT from, POINT to, RunCallback callback,
                   FunctionRef<void(int64_t pixels)> skip);

// Whether a pixel of that walk lies in the box, edges included. Long lines take no longer.
bool GeoLineTouchesRect(POINT from, POINT to, const RECT& box);

// Consecutive points only: nothing closes the polygon, and a shared vertex is reported twice.
bool GeoPointListWalkRuns(std::span<const POINT> points, RunCallback callback);
bool GeoPointListWalkPixels(std::span<const POINT> points, PixelCallback callback);
bool GeoPolyListWalkRuns(POLYVIEW polygons, RunCallback callback);
bool GeoPolyListWalkPixels(POLYVIEW polygons, PixelCallback callback);
