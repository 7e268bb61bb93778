// A single shape's pixels, and whether a point or a rectangle hits it.
#pragma once

#include "geometry/geometry_types.h"
#include "geometry/points/line_walker.h"
#include "geometry/scan/polygon_scan.h"

enum SHAPEHITMODE : uint32_t {
    SHAPEHIT_BOUNDS = 0,
    SHAPEHIT_AREA = 1,
    SHAPEHIT_OUTLINE = 2,
};

// Every mode but SHAPEHIT_BOUNDS leaves the shape flattened.
bool ShapeHitTest(SHAPEREC& shape, POINT point, uint32_t mode, bool winding, uint32_t tolerance);
bool ShapeHitTestRect(SHAPEREC& shape, const RECT& rect, uint32_t mode, bool winding);

// What a hit test of any kind rests on: whether the polygons of an outline touch the rectangle.
bool ShapePolygonsHitRect(POLYVIEW polygons, const RECT& rect, uint32_t mode, bool winding);

// Outlines are walked, and areas scanned, as those of polygons are.
bool ShapeScanPixels(const SHAPEREC& shape, PixelCallback callback);
bool ShapeScanRuns(const SHAPEREC& shape, RunCallback callback);
bool ShapeScanRects(const SHAPEREC& shape, RectCallback callback, bool winding, bool halfOpen);
bool ShapeScanOutlines(const SHAPEREC& shape, OutlineCallback callback, bool winding,
                       bool halfOpen);
