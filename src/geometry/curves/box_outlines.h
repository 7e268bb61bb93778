// Ellipses, rectangles and rounded rectangles, which shapes store as boxes, and polylines: as runs
// of cubic Bezier segments (1 + 3k points) and as polylines. All but the polyline run
// counter-clockwise on the page.
#pragma once

#include "geometry/geometry_types.h"

void GeoEllipseBezier(POINTBUF& out, RECT box); // starts at the leftmost point
void GeoRectBezier(POINTBUF& out, RECT box);
// The corner sizes are those of the whole corner ellipse.
void GeoRoundRectBezier(POINTBUF& out, RECT box, int32_t cornerWidth, int32_t cornerHeight);
void GeoPolylineBezier(POINTBUF& out, std::span<const POINT> points);

void GeoFlattenEllipse(POINTBUF& out, RECT box, bool uniform);
void GeoFlattenRoundRect(POINTBUF& out, RECT box, POINT corner);
void GeoRectPolyline(POINTBUF& out, const RECT& box); // five points, the box taken as it stands

// What outlines are put together from. A segment that follows another shares its joint.
void GeoBezierAppendSegment(POINTBUF& out, const POINT segment[4]);
void GeoBezierAppendLine(POINTBUF& out, POINT from, POINT to);
void GeoBezierClose(POINTBUF& out);          // by a line, where it doesn't end at its first point
void GeoStraightenSegment(POINT segment[4]); // moves the inner points to the thirds of the chord
void GeoBezierAppendQuarter(POINTBUF& out, POINT from, POINT to); // of an upright ellipse

// Curves in boxes wider or taller than this are stepped uniformly, whatever the caller wants.
constexpr bool GeoStepsUniformly(const RECT& box)
{
    constexpr int64_t largest = 256;
    return int64_t(box.right) - box.left > largest || int64_t(box.bottom) - box.top > largest;
}
