// Intersections, unions, anchor points and bounds.
#include "geometry/points/rectangles.h"

#include "geometry/points/point_algebra.h"

#include <algorithm>
#include <limits>

namespace
{

// The right and bottom edges of the empty double rectangle are the smallest positive numbers.
constexpr DRECT kEmptyDRect{std::numeric_limits<double>::max(), std::numeric_limits<double>::max(),
                            std::numeric_limits<double>::min(), std::numeric_limits<double>::min()};

// Edges belong to the rectangles, so a shared edge is enough: columns 0 to 10 and 10 to 20 give 10
// to 10 and true.
template <class Rect> bool Intersect(const Rect& a, const Rect& b, const Rect& empty, Rect& out)
{
    const bool meet = GeoRectsTouch(a, b);
    // The new rectangle is complete before it is assigned, so `out` may be one of the two inputs.
    out = !meet ? empty
                : Rect{std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
                       std::min(a.bottom, b.bottom)};
    return meet;
}

// This is the box around both, including any gap between them: columns 0 to 2 and 8 to 10 give 0
// to 10.
template <class Rect> bool Unite(const Rect& a, const Rect& b, Rect& out)
{
    out = {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
           std::max(a.bottom, b.bottom)};
    // False when the result still ends before it begins, in either direction. Equal edges count as
    // holding something.
    return out.right >= out.left && out.top <= out.bottom;
}

// `choice`: 0 the low edge, 2 the high one, else halfway, toward zero.
int32_t PickEdge(uint32_t choice, int32_t low, int32_t high)
{
    if (choice == 0) return low;
    return choice == 2 ? high : GeoMiddle(low, high);
}

} // namespace

bool GeoIntersectRect(const RECT& a, const RECT& b, RECT& out)
{
    return Intersect(a, b, kEmptyRect, out);
}

bool GeoIntersectRect(const PIXELBOX& a, const PIXELBOX& b, PIXELBOX& out)
{
    // The clip that hides everything ends before it begins, and still touches others.
    return Intersect(a, b, GeoPixelsUnder(kEmptyRect), out) && !GeoRectIsEmpty(out);
}

bool GeoIntersectDRect(const DRECT& a, const DRECT& b, DRECT& out)
{
    return Intersect(a, b, kEmptyDRect, out);
}

bool GeoUnionRect(const RECT& a, const RECT& b, RECT& out)
{
    return Unite(a, b, out);
}

bool GeoUnionRect(const PIXELBOX& a, const PIXELBOX& b, PIXELBOX& out)
{
    return Unite(a, b, out);
}

bool GeoUnionDRect(const DRECT& a, const DRECT& b, DRECT& out)
{
    return Unite(a, b, out);
}

POINT GeoRectAnchorPoint(const RECT& box, uint32_t alignment)
{
    // The shift binds tighter than the mask, and bits above the low eight are ignored. For a box
    // from (0, 0) to (100, 50), 0x20 gives (100, 0) and 0x12 gives (50, 50).
    return {PickEdge(alignment >> 4 & 0xF, box.left, box.right),
            PickEdge(alignment & 0xF, box.top, box.bottom)};
}

RECT GeoPointsBounds(std::span<const POINT> points)
{
    // The start has to give way to the first point in all four comparisons; a zero rectangle would
    // pull the origin into the bounds.
    RECT box = kEmptyRect;
    GeoBoundsAddPoints(box, points);
    return box;
}

void GeoBoundsAddPoints(RECT& box, std::span<const POINT> points)
{
    // Worked on in locals: the box and the points are all 32-bit integers that might overlap for
    // the compiler, which would otherwise have to store an edge within the loop.
    int32_t left = box.left, top = box.top, right = box.right, bottom = box.bottom;
    for (const POINT& point : points) {
        left = std::min(left, point.x);
        top = std::min(top, point.y);
        // The farthest point lies on the edge, not before it, so the single point (5, 7) gives a
        // box from (5, 7) to (5, 7).
        right = std::max(right, point.x);
        bottom = std::max(bottom, point.y);
    }
    box = {left, top, right, bottom};
}
