// The area of polygons as rectangles or as the outlines of its regions. Callbacks answer true to
// go on; a scan that was stopped answers false.
#pragma once

#include "geometry/geometry_types.h"
#include "geometry/points/function_ref.h"

using RectCallback = FunctionRef<bool(const PIXELBOX& box)>;
using OutlineCallback = FunctionRef<bool(std::span<const POINT> outline)>;

// Winding and half-open are those of CSpanRenderer. Who wants to know about a few rows only says
// so, and the others cost nothing.
bool GeoPolyListScanRects(POLYVIEW polygons, RectCallback callback, bool winding, bool halfOpen,
                          int32_t firstRow = INT32_MIN, int32_t lastRow = INT32_MAX);
bool GeoPolyListScanOutlines(POLYVIEW polygons, OutlineCallback callback, bool winding,
                             bool halfOpen);
