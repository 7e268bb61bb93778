// Rectangles whose right and bottom edges belong to them, and the bounds of point arrays.
#pragma once

#include "geometry/geometry_types.h"
#include "geometry/points/point_algebra.h"
#include "geometry/points/rounding.h"

#include <utility>

// The pixels of a RECT that ends before its right and bottom, and the way back.
constexpr PIXELBOX GeoPixelsOf(const RECT& rect)
{
    return {rect.left, rect.top, GeoSaturate(int64_t{rect.right} - 1),
            GeoSaturate(int64_t{rect.bottom} - 1)};
}
constexpr RECT GeoRectOf(const PIXELBOX& pixels)
{
    return {pixels.left, pixels.top, GeoSaturate(int64_t{pixels.right} + 1),
            GeoSaturate(int64_t{pixels.bottom} + 1)};
}

// The pixels under bounds, which go from edge to edge, and the way back.
constexpr PIXELBOX GeoPixelsUnder(const RECT& bounds)
{
    return {bounds.left, bounds.top, bounds.right, bounds.bottom};
}
constexpr RECT GeoBoundsOf(const PIXELBOX& pixels)
{
    return {pixels.left, pixels.top, pixels.right, pixels.bottom};
}

constexpr SIZE GeoCountPixels(const PIXELBOX& box) // columns and rows
{
    return {GeoSaturate(int64_t{box.right} - box.left + 1),
            GeoSaturate(int64_t{box.bottom} - box.top + 1)};
}

template <class Rect> constexpr bool GeoRectIsEmpty(const Rect& box)
{
    return box.right < box.left || box.bottom < box.top;
}

constexpr void GeoNormalizeRect(RECT& box) // left to right and top to bottom
{
    if (box.right < box.left) std::swap(box.left, box.right);
    if (box.bottom < box.top) std::swap(box.top, box.bottom);
}

constexpr void GeoMoveRect(RECT& box, POINT delta)
{
    box = {GeoSaturate(int64_t{box.left} + delta.x), GeoSaturate(int64_t{box.top} + delta.y),
           GeoSaturate(int64_t{box.right} + delta.x), GeoSaturate(int64_t{box.bottom} + delta.y)};
}

template <class Rect> constexpr Rect GeoWidenRect(const Rect& box, int32_t margin)
{
    return {GeoSaturate(int64_t{box.left} - margin), GeoSaturate(int64_t{box.top} - margin),
            GeoSaturate(int64_t{box.right} + margin), GeoSaturate(int64_t{box.bottom} + margin)};
}

constexpr POINT GeoRectCentre(const RECT& box)
{
    return {GeoMiddle(box.left, box.right), GeoMiddle(box.top, box.bottom)};
}

constexpr SIZE GeoRectExtent(const RECT& box) // from edge to edge; below 0 when mirrored
{
    return {GeoSaturate(int64_t{box.right} - box.left), GeoSaturate(int64_t{box.bottom} - box.top)};
}

constexpr RECT GeoRectAround(POINT centre, int64_t reach)
{
    return {GeoSaturate(centre.x - reach), GeoSaturate(centre.y - reach),
            GeoSaturate(centre.x + reach), GeoSaturate(centre.y + reach)};
}

template <class Rect> constexpr bool GeoRectsTouch(const Rect& a, const Rect& b)
{
    return b.right >= a.left && a.right >= b.left && a.top <= b.bottom && b.top <= a.bottom;
}

// False, with an empty rectangle, when the two do not even touch.
bool GeoIntersectRect(const RECT& a, const RECT& b, RECT& out);
bool GeoIntersectRect(const PIXELBOX& a, const PIXELBOX& b, PIXELBOX& out);
bool GeoIntersectDRect(const DRECT& a, const DRECT& b, DRECT& out);
// Whether the union holds anything.
bool GeoUnionRect(const RECT& a, const RECT& b, RECT& out);
bool GeoUnionRect(const PIXELBOX& a, const PIXELBOX& b, PIXELBOX& out);
bool GeoUnionDRect(const DRECT& a, const DRECT& b, DRECT& out);

// High digit of the alignment: 0 left, 2 right, else centre; low digit: 0 top, 2 bottom, else
// middle.
POINT GeoRectAnchorPoint(const RECT& box, uint32_t alignment);

RECT GeoPointsBounds(std::span<const POINT> points); // kEmptyRect without points
void GeoBoundsAddPoints(RECT& box, std::span<const POINT> points);
