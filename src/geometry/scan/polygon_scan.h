// The area of polygons as rectangles or as the outlines of its regions. Callbacks answer true to
// go on; a scan that was stopped answers false.
#pragma once

#include "geometry/geometry_types.h"
#include "geometry/points/function_ref.h"

using RectCallback = FunctionRef<bool(const RECT& box)>; // right and bottom included
using OutlineCallback = FunctionRef<bool(std::span<const POINT> outline)>;

// Winding and half-open are those of CSpanRenderer.
bool GeoPolyListScanRects(POLYVIEW polygons, RectCallback callback, bool winding, bool halfOpen);
bool GeoPolyListScanOutlines(POLYVIEW polygons, OutlineCallback callback, bool winding,
                             bool halfOpen);
