// Every kind of shape as cubic Bezier segments and as a polyline. Kinds that only a file can name
// answer false and stay as they are.
#pragma once

#include "geometry/geometry_types.h"

bool ShapeToBezier(SHAPEREC& shape);
bool ShapeFlatten(SHAPEREC& shape, bool uniform = false, bool raw = false);
// False for all but Beziers.
bool ShapeFlattenBezier(SHAPEREC& shape, uint32_t tolerance, bool uniform, bool raw);
bool ShapeNormalize(SHAPEREC& shape); // kinds that are boxes get points

// The points that ShapeFlatten would leave in the shape.
bool ShapeAppendPolyline(const SHAPEREC& shape, POINTBUF& out, bool uniform = false,
                         bool raw = false);

// In place of a tolerance: the units are pixels, and a quarter of one is wanted.
inline constexpr uint32_t kPixelTolerance = 0;

// For paths, into one buffer. These differ from the conversions in place: Beziers of any degree are
// appended as they are, and the polylines of splines reach both ends whatever the spline mode.
bool ShapeAppendBezier(const SHAPEREC& shape, POINTBUF& out);
bool ShapeAppendFlattened(const SHAPEREC& shape, POINTBUF& out, uint32_t tolerance);
