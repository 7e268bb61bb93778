// The curve kinds of shapes as runs of cubic Bezier segments (1 + 3k points). A run that is
// appended to a buffer with points in it is joined to them by a straight segment.
#pragma once

#include "geometry/geometry_types.h"

// SHAPE_CURVE: the points are a control polygon, and only its ends lie on the curve.
void GeoSmoothCurveBezier(POINTBUF& out, std::span<const POINT> points);
void GeoFlattenSmoothCurve(POINTBUF& out, std::span<const POINT> points, bool uniform,
                           uint32_t splineMode);

// SHAPE_BSPLINE: the curve passes through every point.
void GeoBSplineBezier(POINTBUF& out, std::span<const POINT> points, bool closed);

// A run of segments of `segmentPoints` points each (degree 4 to 10): four cubics for each of them.
void GeoReduceBezierRun(POINTBUF& out, std::span<const POINT> points, uint32_t segmentPoints);
