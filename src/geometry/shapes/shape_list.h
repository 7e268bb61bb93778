// What the engine fills, strokes, clips and hit-tests: shapes that belong together. A list is a
// value; append to its `shapes` or clear them directly.
#pragma once

#include "geometry/geometry_types.h"
#include "geometry/points/line_walker.h"
#include "geometry/scan/polygon_scan.h"

class CDocStream;

SHAPELIST ShapeListInitSingle(SHAPEREC shape);
void ShapeListTakeAll(SHAPELIST& list, SHAPELIST& other); // leaves the other one empty

bool ShapeListIsFillable(const SHAPELIST& list);    // several shapes, or one that is closed
bool ShapeListHasNoStraight(const SHAPELIST& list); // no polyline and no rectangle
void ShapeListGetBounds(const SHAPELIST& list, RECT& bounds); // widens it; start from kEmptyRect
void ShapeListGetCoarseBounds(const SHAPELIST& list, RECT& bounds);
LINEENDS ShapeListGetLineEnds(const SHAPELIST& list); // of the first open shape

// Each shape in turn, up to the first that can't be converted.
bool ShapeListToBezier(SHAPELIST& list);
bool ShapeListFlatten(SHAPELIST& list, bool uniform = false, bool raw = false);
bool ShapeListFlattenBeziers(SHAPELIST& list, uint32_t tolerance, bool uniform, bool raw);
bool ShapeListNormalize(SHAPELIST& list);

void ShapeListTransform(SHAPELIST& list, const AFFINEMATRIX& matrix);
// `refitAll` fits curves through what the meshes have warped.
void ShapeListTransformByEntry(SHAPELIST& list, const XFORMENTRY& entry, bool refit, bool refitAll);
void ShapeListRefit(SHAPELIST& list, uint32_t mode, int32_t tolerance);

// One polygon for each shape, appended.
bool ShapeListToPolygons(const SHAPELIST& list, POLYLIST& out);

// These do for lists what shape_hit_test.h says of a single shape.
bool ShapeListHitTest(SHAPELIST& list, POINT point, uint32_t mode, bool winding,
                      uint32_t tolerance);
bool ShapeListHitTestRect(SHAPELIST& list, const RECT& rect, uint32_t mode, bool winding);
bool ShapeListScanPixels(const SHAPELIST& list, PixelCallback callback);
bool ShapeListScanRuns(const SHAPELIST& list, RunCallback callback);
bool ShapeListScanRects(const SHAPELIST& list, RectCallback callback, bool winding, bool halfOpen);
bool ShapeListScanOutlines(const SHAPELIST& list, OutlineCallback callback, bool winding,
                           bool halfOpen);

uint32_t ShapeListStreamSize(const SHAPELIST& list);
bool ShapeListRead(SHAPELIST& list, CDocStream& stream); // into an empty list
bool ShapeListWrite(const SHAPELIST& list, CDocStream& stream);
