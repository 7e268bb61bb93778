// Runs of Bezier segments into polylines. Segment j of a run of degree d has the points j*d to
// j*d + d: neighbours share their end point. Too few points at the end make a shorter last segment.
#pragma once

#include "geometry/geometry_types.h"

inline constexpr uint32_t kHighestDegree = 10; // the lowest is 1; all others count as 3

// Appends the polyline of a run. Polylines may hold a point several times in a row. `uniform` steps
// cubics evenly instead of halving them until they are flat to within `tolerance` units; `raw` does
// too, and keeps points that merely continue a line.
void GeoFlattenBezier(POINTBUF& out, std::span<const POINT> points, int32_t degree, bool uniform,
                      bool raw, uint32_t tolerance);

// For drawing, where the units are pixels: flat to within a quarter of one, and bent only at pixels
// that lie close to the curve, or circles have corners.
void GeoFlattenForPixels(POINTBUF& out, std::span<const POINT> points, int32_t degree);

// The point of a cubic at t/1024, truncated toward zero.
POINT GeoBezierPointAt(uint32_t t, POINT p0, POINT p1, POINT p2, POINT p3);
int32_t GeoBezierCoordAt(uint32_t t, int32_t p0, int32_t p1, int32_t p2, int32_t p3); // x or y

// The point of one segment of any degree at t, not rounded.
DPOINT GeoBezierPointAtD(double t, std::span<const POINT> segment);

struct CUBICWEIGHTS {
    double b0, b1, b2, b3;
};
CUBICWEIGHTS GeoBernsteinCubic(double t);

// Three points of a quadratic segment as the four of a cubic.
void GeoRaiseQuadratic(POINT segment[4]);

// Halves one segment of any degree `depth` times and appends the control points of every piece but
// their first ones.
void GeoSubdivideBezierNPolygons(POINTBUF& out, std::span<const POINT> segment, uint32_t depth);
