// Building polygon lists, changing all their points, and their stored form.
#include "geometry/points/polygon_list.h"

#include "geometry/points/point_algebra.h"
#include "geometry/points/point_arrays.h"
#include "geometry/points/point_buffer.h"
#include "geometry/points/polyline_simplification.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "storage/stream/document_stream.h"

#include <utility>

// Builds lists of polygons, changes their points in place and moves them to and from a stream.
// Most of the work is a loop that hands the points of one polygon after another to a point helper,
// so the polygons keep their number and order. The stored form is a 16-bit count followed by the
// polygons, and the reader and the writer must agree on it. Of the functions that add polygons,
// two drop those without points, while adopting a buffer keeps even an empty one.
void GeoPolyListAddPoints(POLYLIST& list, std::span<const POINT> points)
{
    if (!points.empty()) list.polygons.push_back({{points.begin(), points.end()}});
}

void GeoPolyListAdopt(POLYLIST& list, POINTBUF&& buffer)
{
    // The exchange takes the points without copying them and leaves the buffer ready for the next
    // outline.
    list.polygons.push_back({std::exchange(buffer.points, {})});
}

void GeoPolyListAppendCopies(POLYLIST& list, const POLYLIST& other)
{
    // Fixed before the loop, or a list appended to itself would never end: 3 polygons become 6.
    // Indexing afresh in each round also survives a reallocation, which an iterator would not.
    const size_t count = other.polygons.size(); // the other list may be this one
    for (size_t i = 0; i < count; ++i) {
        if (!other.polygons[i].points.empty())
            list.polygons.push_back(POINTLIST(other.polygons[i]));
    }
}

void GeoPolyListOffset(POLYLIST& list, POINT delta)
{
    for (POINTLIST& polygon : list.polygons)
        GeoOffsetPoints(polygon.points, delta.x, delta.y);
}

void GeoPolyListSubtract(POLYLIST& list, POINT delta)
{
    for (POINTLIST& polygon : list.polygons) {
        for (POINT& point : polygon.points)
            point = GeoPointDifference(point, delta);
    }
}

void GeoPolyListMultiply(POLYLIST& list, int32_t factor)
{
    for (POINTLIST& polygon : list.polygons)
        GeoScalePoints(polygon.points, factor, factor);
}

void GeoPolyListDivide(POLYLIST& list, int32_t divisor)
{
    for (POINTLIST& polygon : list.polygons) {
        for (POINT& point : polygon.points) {
            // Divided in 64 bits because INT32_MIN / -1 does not fit in 32; it saturates to
            // INT32_MAX. The divisor must not be 0.
            point.x = GeoSaturate(int64_t(point.x) / divisor);
            point.y = GeoSaturate(int64_t(point.y) / divisor);
        }
    }
}

void GeoPolyListSwapXY(POLYLIST& list)
{
    for (POINTLIST& polygon : list.polygons) {
        for (POINT& point : polygon.points)
            std::swap(point.x, point.y);
    }
}

void GeoPolyListReverse(POLYLIST& list)
{
    for (POINTLIST& polygon : list.polygons)
        GeoPointBufReverse(polygon);
}

void GeoPolyListSimplify(POLYLIST& list, bool walkSteps, uint32_t tolerance)
{
    // Each polygon counts as an open line: its first and last points stay, and fewer than three
    // points are left alone.
    for (POINTLIST& polygon : list.polygons)
        GeoSimplifyPolyline(polygon, walkSteps, tolerance);
}

void GeoPolyListBounds(POLYVIEW polygons, RECT& box)
{
    // The box must hold a valid start, such as kEmptyRect, since its old edges take part in the
    // result.
    for (const POINTLIST& polygon : polygons)
        GeoBoundsAddPoints(box, polygon.points);
}

uint32_t GeoPolyListStreamSize(const POLYLIST& list)
{
    // The count is stored even for an empty list, which therefore takes 2 bytes.
    uint32_t size = sizeof(uint16_t);
    for (const POINTLIST& polygon : list.polygons)
        size += GeoPointListStreamSize(polygon);
    return size;
}

bool GeoPolyListRead(POLYLIST& list, CDocStream& stream)
{
    uint16_t count;
    list.polygons.clear();
    if (!stream.ReadValue(count)) return false;
    while (count-- > 0) {
        // The polygon is in the list before it is read, so after a failure the list holds the
        // earlier polygons and this last one. Nothing is reserved from the count, which comes from
        // the stream.
        if (!GeoPointListRead(list.polygons.emplace_back(), stream)) return false;
    }
    return true;
}

bool GeoPolyListWrite(const POLYLIST& list, CDocStream& stream)
{
    const size_t count = list.polygons.size();
    // Too many polygons fail before anything is written. A polygon that fails later leaves the
    // count and its predecessors in the stream.
    if (count > UINT16_MAX || !stream.WriteValue(uint16_t(count))) return false;
    for (const POINTLIST& polygon : list.polygons) {
        if (!GeoPointListWrite(polygon, stream)) return false;
    }
    return true;
}
