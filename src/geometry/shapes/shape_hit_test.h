// A single shape's pixels, and whether a point or a rectangle hits it.
#pragma once

#include "geometry/geometry_types.h"
#include "geometry/points/function_ref.h"

enum SHAPEHITMODE : uint32_t {
    SHAPEHIT_BOUNDS = 0,
    SHAPEHIT_AREA = 1,
    SHAPEHIT_OUTLINE = 2,
};

// Every mode but SHAPEHIT_BOUNDS leaves the shape flattened.
bool ShapeHitTest(SHAPEREC& shape, POINT point, uint32_t mode, bool winding, uint32_t tolerance);
bool ShapeHitTestRect(SHAPEREC& shape, const RECT& rect, uint32_t mode, bool winding);

// Callbacks as for polygons: each answers true to go on, and the scan answers false once one did
// not. Outlines are walked without a closing edge unless the shape itself returns to its start.
bool ShapeScanPixels(const SHAPEREC& shape, FunctionRef<bool(int32_t x, int32_t y)> callback);
bool ShapeScanRuns(
    const SHAPEREC& shape,
    FunctionRef<bool(int32_t first, int32_t last, int32_t fixed, bool vertical)> callback);
bool ShapeScanRects(const SHAPEREC& shape, FunctionRef<bool(const RECT& rect)> callback,
                    bool winding, bool omitLast);
bool ShapeScanOutlines(const SHAPEREC& shape,
                       FunctionRef<bool(std::span<const POINT> outline)> callback, bool winding,
                       bool omitLast);
