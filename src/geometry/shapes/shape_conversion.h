// Every kind of shape as cubic Bezier segments and as a polyline. Kinds that only a file can name
// answer false and stay as they are.
#pragma once

#include "geometry/geometry_types.h"

bool ShapeToBezier(SHAPEREC& shape);
bool ShapeFlatten(SHAPEREC& shape, bool uniform = false, bool raw = false);
bool ShapeFlattenBezier(SHAPEREC& shape, uint32_t tolerance, bool uniform,
                        bool raw);    // Beziers only
bool ShapeNormalize(SHAPEREC& shape); // kinds that are boxes get points

// The same into a caller's buffer. They differ from the conversions in place: Beziers of any degree
// are appended as they are, and a spline's polyline reaches both ends whatever its mode.
bool ShapeAppendBezier(const SHAPEREC& shape, POINTBUF& out);
bool ShapeAppendFlattened(const SHAPEREC& shape, POINTBUF& out, uint32_t tolerance);
