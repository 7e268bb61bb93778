// Edges in the order of their top rows are a search tree as they stand.
#include "engine/clipper/clip_polygon.h"

#include "geometry/points/rectangles.h"

#include <algorithm>
#include <utility>

void CClipPolygon::Assign(POLYVIEW polygons, bool isWinding, bool isByColumns)
{
    winding = isWinding;
    byColumns = isByColumns;
    box = kEmptyRect;
    edges.clear();
    for (const auto& [points] : polygons) {
        GeoBoundsAddPoints(box, points);
        for (size_t i = 0; i < points.size(); ++i) {
            // The last point joins up with the first, so three points give the edges 0-1, 1-2 and
            // 2-0.
            POINT from = points[i], to = points[i + 1 < points.size() ? i + 1 : 0];
            if (byColumns) {
                std::swap(from.x, from.y);
                std::swap(to.x, to.y);
            }
            // Edges are stored from top to bottom, and the sign keeps the direction they had.
            // Level edges count as going down.
            const bool goesDown = from.y <= to.y;
            edges.push_back({{goesDown ? from : to, goesDown ? to : from, goesDown ? 1 : -1}, 0});
        }
    }
    // The box was gathered from points that had not changed places, so it has to follow the edges.
    if (byColumns) box = {box.top, box.left, box.bottom, box.right};
    std::ranges::sort(edges, {}, [](const NODE& edge) { return edge.top.y; });
    // Only after sorting, since the tree is nothing but positions in the sorted list.
    SetLowest({0, edges.size()});
}

// An empty range answers INT32_MIN, which never wins the maximum. With bottoms 20, 5 and 9 in
// sorted order the middle edge ends at 5 but gets the lowest 20, so a search for row 12 still goes
// on to its left.
int32_t CClipPolygon::SetLowest(RANGE range)
{
    if (range.first == range.end) return INT32_MIN;
    const size_t middle = range.GetMiddle();
    return edges[middle].lowest =
               std::max({edges[middle].bottom.y, SetLowest({range.first, middle}),
                         SetLowest({middle + 1, range.end})});
}

void CClipPolygon::FindEdges(int32_t firstRow, int32_t lastRow,
                             FunctionRef<void(const SCANEDGE& edge)> found) const
{
    FindEdges({0, edges.size()}, firstRow, lastRow, found);
}

void CClipPolygon::FindEdges(RANGE range, int32_t firstRow, int32_t lastRow,
                             FunctionRef<void(const SCANEDGE& edge)> found) const
{
    if (range.first == range.end) return;
    const size_t middle = range.GetMiddle();
    const NODE& edge = edges[middle];
    if (edge.lowest < firstRow) return;
    // The left half goes before the test of the top row, because its edges may start earlier than
    // this one. Beyond an edge that starts below lastRow, all the others do too.
    FindEdges({range.first, middle}, firstRow, lastRow, found);
    if (edge.top.y > lastRow) return;
    if (edge.bottom.y >= firstRow) found(edge);
    FindEdges({middle + 1, range.end}, firstRow, lastRow, found);
}
