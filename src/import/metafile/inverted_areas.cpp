#include "import/metafile/inverted_areas.h"

#include "geometry/curves/box_outlines.h"
#include "geometry/points/covered_outline.h"
#include "geometry/points/polygon_list.h"

#include <algorithm>
#include <cstdlib>
#include <span>

namespace
{

constexpr size_t kMostAreas = 4096;   // more than a gradient has rows of pixels
constexpr int32_t kLeastPixels = 128; // of pictures, by which programs round their areas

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

RECT GetBox(const IMPNODE& node)
{
    const POLYLIST outline = GetOutline(node);
    RECT box = outline.polygons.empty() ? node.box : kEmptyRect;
    GeoPolyListBounds(outline.polygons, box);
    return box;
}

// The longest way of a side from one box to the other.
int64_t GetDistance(const RECT& a, const RECT& b)
{
    return std::max({std::abs(int64_t{a.left} - b.left), std::abs(int64_t{a.top} - b.top),
                     std::abs(int64_t{a.right} - b.right), std::abs(int64_t{a.bottom} - b.bottom)});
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

CInvertedAreas::CInvertedAreas(SIZE units, PLACENODE place)
    : rounding(std::max(std::abs(units.cx), std::abs(units.cy)) / kLeastPixels),
      place(std::move(place))
{
}

void CInvertedAreas::Add(IMPNODE&& node, const CMetafileClip& clip)
{
    const bool isFigure = ImpIsClosedType(node.type) && node.fill == NODEFILL_COLOR;
    const bool isInverted = isFigure && node.rasterOperation == SRCINVERT;
    const RECT box = isInverted ? GetBox(node) : kEmptyRect;
    const bool hasFigure = !figure.polygons.empty();
    if (isInverted && hasFigure && InvertAgain(box)) return;
    if (hasFigure || waiting.size() == kMostAreas) Finish();
    if (isInverted || (isFigure && !waiting.empty() && SetFigure(node))) {
        waiting.push_back({std::move(node), clip, box});
    } else {
        Finish();
        place(std::move(node), clip);
    }
}

// Figures lie upon the areas that stay inverted, and below the colours of the others.
void CInvertedAreas::Finish()
{
    const auto colors = std::stable_partition(
        waiting.begin(), waiting.end(), [](const AREA& area) { return !area.isInvertedAgain; });
    if (colors != waiting.end()) {
        // Where several colours are rounded, one of them shows between them.
        const auto black = colors - 1;
        black->node.fillColor = black[(waiting.end() - colors) / 2].node.fillColor;
        black->node.flags = kNoLine;
    }
    for (auto each = waiting.begin(); each != waiting.end(); ++each) {
        const bool isLast = each + 1 == waiting.end();
        if (each < colors || CutToFigure(each->node, isLast ? nullptr : &each[1].node))
            place(std::move(each->node), each->clip);
    }
    waiting.clear();
    figure = {};
}

// False: it is another area. Some programs go through theirs in another order. Thin ones may be
// taken for their neighbours, which then get what is left.
bool CInvertedAreas::InvertAgain(const RECT& box)
{
    AREA* nearest = nullptr;
    int64_t least = INT64_MAX;
    bool isKnown = false;
    for (AREA& area : std::span(waiting).first(waiting.size() - 1)) { // without the figure
        const int64_t distance = GetDistance(area.box, box);
        isKnown |= distance <= rounding;
        if (area.isInvertedAgain || distance > least) continue;
        nearest = &area;
        least = distance;
    }
    if (!isKnown || !nearest) return false;
    nearest->isInvertedAgain = true;
    return true;
}

bool CInvertedAreas::SetFigure(const IMPNODE& node)
{
    constexpr COLORREF kColor = 0xFFFFFF; // without the kind of colour
    const POLYLIST outline = GetOutline(node);
    if ((node.fillColor & kColor) != 0 || !TakeRoom(outline.polygons)) return false;
    figure = GeoCoveredOutline(outline.polygons, node.flags & NODE_WINDING);
    return !figure.polygons.empty();
}

// Each area reaches below the next one, so that there are no gaps between them. False: nothing is
// left, or it would take too long.
bool CInvertedAreas::CutToFigure(IMPNODE& area, const IMPNODE* next)
{
    POLYLIST outline = GetOutline(area);
    if (next) GeoPolyListAppendCopies(outline, GetOutline(*next));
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
