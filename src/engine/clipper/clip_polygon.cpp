// Two edges meet at each point of an outline. Where it passes on through the scan line, only the
// arriving one counts as a crossing; where it turns back, both do and cancel out.
#include "engine/clipper/clip_polygon.h"

namespace
{

POINT ToScanLine(POINT point, bool byColumns)
{
    return byColumns ? POINT{point.y, point.x} : point;
}

// The last other scan line on the way to the first point; the same one when all lie on it.
int32_t FindLineBefore(std::span<const POINT> points, bool byColumns)
{
    const int32_t line = ToScanLine(points[0], byColumns).y;
    for (size_t i = points.size(); i-- > 1;) {
        const int32_t before = ToScanLine(points[i], byColumns).y;
        if (before != line) return before;
    }
    return line;
}

void CollectEdges(std::span<const POINT> points, bool byColumns, std::vector<CLIPEDGE>& edges)
{
    int32_t before = FindLineBefore(points, byColumns);
    POINT from = ToScanLine(points[0], byColumns);
    for (size_t i = 1; i <= points.size(); ++i) {
        const POINT to = ToScanLine(points[i < points.size() ? i : 0], byColumns);
        const bool passes = from.y == to.y || (before < from.y) == (from.y < to.y);
        edges.push_back({CEdgeTrace(from, to), from.y, to.y < from.y ? -1 : 1, !passes});
        if (from.y != to.y) before = from.y;
        from = to;
    }
}

} // namespace

void ClipCollectEdges(POLYVIEW polygons, bool byColumns, std::vector<CLIPEDGE>& edges)
{
    edges.clear();
    for (const POINTLIST& polygon : polygons) {
        if (!polygon.points.empty()) CollectEdges(polygon.points, byColumns, edges);
    }
}
