#include "import/metafile/inverted_areas.h"

#include "geometry/curves/box_outlines.h"
#include "geometry/points/covered_outline.h"
#include "geometry/points/polygon_list.h"

#include <algorithm>

namespace
{

// None: a figure of another kind.
POLYLIST GetOutline(const IMPNODE& node)
{
    POLYLIST outline;
    POINTBUF points;
    switch (node.type) {
    case NODE_POLYGON:
        points.points = node.points;
        break;
    case NODE_RECT:
        GeoRectPolyline(points, node.box);
        break;
    case NODE_ELLIPSE:
        GeoFlattenEllipse(points, node.box, false);
        break;
    case NODE_COMPOUND:
        for (const IMPNODE& part : node.children)
            GeoPolyListAddPoints(outline, part.points);
        break;
    }
    GeoPolyListAddPoints(outline, points.points);
    return outline;
}

// The pairs of sides that share a row: only they can cross each other.
int64_t CountPairs(POLYVIEW polygons)
{
    std::vector<int32_t> tops, bottoms;
    for (const POINTLIST& polygon : polygons) {
        for (size_t i = 0, last = polygon.points.size() - 1; i < polygon.points.size();
             last = i++) {
            const auto [top, bottom] = std::minmax(polygon.points[last].y, polygon.points[i].y);
            tops.push_back(top);
            bottoms.push_back(bottom);
        }
    }
    std::ranges::sort(tops);
    std::ranges::sort(bottoms);
    int64_t pairs = 0;
    size_t ended = 0;
    for (size_t i = 0; i < tops.size(); ++i) {
        while (bottoms[ended] < tops[i])
            ++ended;
        pairs += int64_t(i + 1 - ended);
    }
    return pairs;
}

} // namespace

void CInvertedAreas::Add(IMPNODE&& node, const CMetafileClip& clip)
{
    const bool isFigure = ImpIsClosedType(node.type) && node.fill == NODEFILL_COLOR;
    const bool isInverted = isFigure && node.rasterOperation == SRCINVERT;
    const bool hasFigure = !figure.polygons.empty();
    if (isInverted && hasFigure) {
        if (filled == 0) PlaceFigure();
        if (CutToFigure(node)) place(std::move(node), clip);
        if (filled == waiting.size() - 1) Finish();
    } else if (isInverted || (isFigure && !waiting.empty() && !hasFigure && SetFigure(node))) {
        waiting.push_back({std::move(node), clip});
    } else {
        Finish();
        place(std::move(node), clip);
    }
}

void CInvertedAreas::Finish()
{
    if (filled == 0) {
        for (CLIPPEDNODE& each : waiting)
            place(std::move(each.node), each.clip);
    }
    waiting.clear();
    figure = {};
    filled = 0;
}

bool CInvertedAreas::SetFigure(const IMPNODE& node)
{
    constexpr COLORREF kColor = 0xFFFFFF; // without the kind of colour
    const POLYLIST outline = GetOutline(node);
    if ((node.fillColor & kColor) != 0 || !TakeRoom(outline.polygons)) return false;
    figure = GeoCoveredOutline(outline.polygons, node.flags & NODE_WINDING);
    return !figure.polygons.empty();
}

// In a colour of those that will lie on it: where they are rounded, it shows between them.
void CInvertedAreas::PlaceFigure()
{
    auto& [node, clip] = waiting.back();
    node.fillColor = waiting[waiting.size() / 2].node.fillColor;
    node.flags = kNoLine;
    place(std::move(node), clip);
}

// Each area reaches below the next one, so that there are no gaps between them. False: nothing is
// left, or it would take too long.
bool CInvertedAreas::CutToFigure(IMPNODE& area)
{
    POLYLIST outline = GetOutline(area);
    if (++filled < waiting.size() - 1)
        GeoPolyListAppendCopies(outline, GetOutline(waiting[filled].node));
    POLYLIST all = outline;
    GeoPolyListAppendCopies(all, figure);
    if (!TakeRoom(all.polygons)) return false;
    const POLYLIST shown = GeoCommonOutline(outline.polygons, figure.polygons);
    area.type = NODE_COMPOUND;
    area.flags = kNoLine;
    area.children.clear();
    for (const POINTLIST& polygon : shown.polygons) {
        IMPNODE& part = area.children.emplace_back();
        part.type = NODE_POLYGON;
        part.points = polygon.points;
    }
    return !area.children.empty();
}

bool CInvertedAreas::TakeRoom(POLYVIEW polygons)
{
    const int64_t pairs = CountPairs(polygons);
    if (pairs > room) return false;
    room -= pairs;
    return true;
}
