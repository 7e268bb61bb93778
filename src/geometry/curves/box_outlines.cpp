// Quarters of ellipses and straight segments, put together along the edges of a box.
#include "geometry/curves/box_outlines.h"

#include "geometry/curves/bezier_flattening.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/point_algebra.h"
#include "geometry/points/point_buffer.h"
#include "geometry/points/rectangles.h"

#include <cstdlib>

namespace
{

// Distance of a quarter's control points from its ends, for an extent along one axis.
int32_t QuarterOffset(int32_t extent)
{
    // The ratio is about 0.552, so an extent of 100 gives 55.
    return GeoMulDivRound(extent, 6786, 12288);
}

bool AppendFlatBox(POINTBUF& out, const RECT& box)
{
    // A box with no width or no height encloses nothing, so it becomes a line there and back, and
    // true tells the caller to stop.
    if (box.left != box.right && box.top != box.bottom) return false;
    const POINT line[] = {{box.left, box.top}, {box.right, box.bottom}, {box.left, box.top}};
    GeoPointBufAppend(out, line);
    return true;
}

} // namespace

void GeoBezierAppendSegment(POINTBUF& out, const POINT segment[4])
{
    // After the first segment, segment[0] is dropped without being compared: it must equal the
    // last point in the buffer. This keeps runs at 1 + 3k points.
    const size_t first = out.points.empty() ? 0 : 1;
    GeoPointBufAppend(out, {segment + first, 4 - first});
}

void GeoStraightenSegment(POINT segment[4])
{
    const POINT from = segment[0], to = segment[3];
    // 64 bits, since neither the difference nor its double need fit into 32. The division
    // truncates: from 0 to 10 the inner points are 3 and 6.
    const int64_t dx = int64_t(to.x) - from.x, dy = int64_t(to.y) - from.y;
    segment[1] = {int32_t(from.x + dx / 3), int32_t(from.y + dy / 3)};
    segment[2] = {int32_t(from.x + 2 * dx / 3), int32_t(from.y + 2 * dy / 3)};
}

void GeoBezierAppendLine(POINTBUF& out, POINT from, POINT to)
{
    POINT segment[] = {from, from, to, to};
    GeoStraightenSegment(segment);
    GeoBezierAppendSegment(out, segment);
}

void GeoBezierClose(POINTBUF& out)
{
    const std::vector<POINT>& points = out.points;
    // The size test comes first and also keeps back() away from an empty buffer.
    if (points.size() % 3 == 1 && points.back() != points.front())
        GeoBezierAppendLine(out, points.back(), points.front());
}

void GeoBezierAppendQuarter(POINTBUF& out, POINT from, POINT to)
{
    // The signs choose the bend, which is outward only if the ends come in counter-clockwise
    // order. From (0, 100) to (100, 200) both are positive, so the curve leaves along y, with
    // inner points (0, 155) and (45, 200).
    const auto [dx, dy] = GeoPointDifference(to, from);
    POINT segment[] = {from, from, to, to};
    if ((dx < 0) != (dy < 0)) { // leaves along x
        segment[1].x += QuarterOffset(dx);
        segment[2].y -= QuarterOffset(dy);
    } else {
        segment[1].y += QuarterOffset(dy);
        segment[2].x -= QuarterOffset(dx);
    }
    GeoBezierAppendSegment(out, segment);
}

void GeoEllipseBezier(POINTBUF& out, RECT box)
{
    GeoNormalizeRect(box);
    const auto [x, y] = GeoRectCentre(box);
    // The last quarter returns to the first node, which makes 13 points in an empty buffer. In a
    // filled one the leftmost point is dropped and the first quarter starts from whatever stands
    // last.
    const POINT nodes[] = {{box.left, y}, {x, box.bottom}, {box.right, y}, {x, box.top}};
    for (int i = 0; i < 4; ++i)
        GeoBezierAppendQuarter(out, nodes[i], nodes[(i + 1) % 4]);
}

void GeoRectBezier(POINTBUF& out, RECT box)
{
    GeoNormalizeRect(box);
    const POINT corners[] = {
        {box.left, box.top}, {box.left, box.bottom}, {box.right, box.bottom}, {box.right, box.top}};
    for (int i = 0; i < 4; ++i)
        GeoBezierAppendLine(out, corners[i], corners[(i + 1) % 4]);
}

void GeoRoundRectBezier(POINTBUF& out, RECT box, int32_t cornerWidth, int32_t cornerHeight)
{
    GeoNormalizeRect(box);
    // Widened before abs, because the lowest int32_t has no positive counterpart.
    const int64_t halfWidth = std::abs(int64_t(cornerWidth)) / 2;
    const int64_t halfHeight = std::abs(int64_t(cornerHeight)) / 2;
    // Corners too wide for the box meet at its centre, without a straight edge between them. In a
    // box from 0 to 100, a width of 60 gives x1 = 30 and x2 = 70, but 240 gives 50 for both.
    const bool flatTop = box.left + halfWidth <= box.right - halfWidth;
    const bool flatSide = box.top + halfHeight <= box.bottom - halfHeight;
    const POINT middle = GeoRectCentre(box);
    const int32_t x1 = flatTop ? int32_t(box.left + halfWidth) : middle.x;
    const int32_t x2 = flatTop ? int32_t(box.right - halfWidth) : middle.x;
    const int32_t y1 = flatSide ? int32_t(box.top + halfHeight) : middle.y;
    const int32_t y2 = flatSide ? int32_t(box.bottom - halfHeight) : middle.y;

    // Each piece must start where the one before ended, as its first point is dropped. Where an
    // edge is left out, its two ends coincide, so the chain holds.
    GeoBezierAppendQuarter(out, {x1, box.top}, {box.left, y1});
    if (flatSide) GeoBezierAppendLine(out, {box.left, y1}, {box.left, y2});
    GeoBezierAppendQuarter(out, {box.left, y2}, {x1, box.bottom});
    if (flatTop) GeoBezierAppendLine(out, {x1, box.bottom}, {x2, box.bottom});
    GeoBezierAppendQuarter(out, {x2, box.bottom}, {box.right, y2});
    if (flatSide) GeoBezierAppendLine(out, {box.right, y2}, {box.right, y1});
    GeoBezierAppendQuarter(out, {box.right, y1}, {x2, box.top});
    if (flatTop) GeoBezierAppendLine(out, {x2, box.top}, {x1, box.top});
}

void GeoPolylineBezier(POINTBUF& out, std::span<const POINT> points)
{
    if (points.size() < 2) return;
    if (out.points.empty()) {
        out.points.reserve(3 * points.size());
    } else { // a straight segment from what stands there
        // Three points complete a segment whose inner points lie on its ends, so the run stays
        // whole and ends at points[0], where the first line begins.
        const POINT join[] = {out.points.back(), points[0], points[0]};
        GeoPointBufAppend(out, join);
    }
    for (size_t i = 1; i < points.size(); ++i)
        GeoBezierAppendLine(out, points[i - 1], points[i]);
}

void GeoFlattenEllipse(POINTBUF& out, RECT box, bool uniform)
{
    // GeoStepsUniformly needs ordered edges too: a reversed box would give negative sizes, which
    // never exceed its limit.
    GeoNormalizeRect(box);
    if (AppendFlatBox(out, box)) return;
    // A buffer of its own, so that the outline starts at its own first point and not at the last
    // one in `out`.
    POINTBUF outline;
    outline.points.reserve(1 + 3 * 4);
    GeoEllipseBezier(outline, box);
    GeoFlattenBezier(out, outline.points, 3, uniform || GeoStepsUniformly(box), false, 1);
}

void GeoFlattenRoundRect(POINTBUF& out, RECT box, POINT corner)
{
    GeoNormalizeRect(box);
    if (AppendFlatBox(out, box)) return;
    POINTBUF outline;
    GeoRoundRectBezier(outline, box, corner.x, corner.y);
    GeoFlattenBezier(out, outline.points, 3, true, false, 1);
}

void GeoRectPolyline(POINTBUF& out, const RECT& box)
{
    // The repeated first corner closes the outline. With only left and right swapped it runs
    // clockwise.
    const POINT corners[] = {{box.left, box.top},
                             {box.left, box.bottom},
                             {box.right, box.bottom},
                             {box.right, box.top},
                             {box.left, box.top}};
    GeoPointBufAppend(out, corners);
}
