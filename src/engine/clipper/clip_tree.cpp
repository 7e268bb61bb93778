// Most drawings put many things behind one clip. So what it shows on a scan line is found once and
// kept, whatever the clip is made of.
#include "engine/clipper/clip_tree.h"

#include "engine/device/coordinate_clamp.h"
#include "geometry/points/rectangles.h"

#include <algorithm>
#include <utility>

namespace
{

constexpr RECT kDrawingRange{kLowestCoordinate, kLowestCoordinate, kHighestCoordinate,
                             kHighestCoordinate};
constexpr SPAN kWholeLine{kLowestCoordinate, kHighestCoordinate};
constexpr uint32_t kUnknown = UINT32_MAX;
constexpr size_t kMostKept = 1 << 20; // spans

} // namespace

int32_t CClipTree::AddLeaf(POLYVIEW polygons, bool winding)
{
    RECT box = kEmptyRect;
    for (const POINTLIST& polygon : polygons)
        GeoBoundsAddPoints(box, polygon.points);
    GeoIntersectRect(box, kDrawingRange, box);
    nodes.push_back({0, int32_t(leaves.size()), 0, box});
    leaves.push_back({{polygons.begin(), polygons.end()}, winding, {}, {}});
    return int32_t(nodes.size() - 1);
}

int32_t CClipTree::Combine(int32_t first, int32_t second, CLIPOPERATION operation)
{
    RECT box = nodes[size_t(first)].box;
    const RECT& other = nodes[size_t(second)].box;
    if (operation == CLIP_INTERSECTION) {
        GeoIntersectRect(RECT(box), other, box);
    } else if (operation != CLIP_DIFFERENCE) {
        GeoUnionRect(RECT(box), other, box);
    }
    nodes.push_back({operation, first, second, box});
    return int32_t(nodes.size() - 1);
}

int32_t CClipTree::SetCurrent(int32_t node)
{
    for (Known* known : {&knownRows, &knownColumns}) {
        known->lines.clear();
        known->spans.clear();
    }
    return std::exchange(current, node);
}

void CClipTree::DropLater()
{
    for (; int64_t(nodes.size()) > int64_t(current) + 1; nodes.pop_back()) {
        if (nodes.back().operation == 0) leaves.pop_back();
    }
}

const RECT& CClipTree::GetBox() const
{
    return current < 0 ? kDrawingRange : nodes[size_t(current)].box;
}

std::span<const SPAN> CClipTree::GetVisible(int32_t line, bool byColumns, SPAN pixels)
{
    if (current < 0) return {&kWholeLine, 1};
    const RECT& box = GetBox();
    Known& known = byColumns ? knownColumns : knownRows;
    if (known.lines.empty() || known.spans.size() > kMostKept) {
        const int32_t count = byColumns ? box.right - box.left : box.bottom - box.top;
        known.lines.assign(size_t(count) + 1, {kUnknown, 0});
        known.spans.clear();
    }
    Known::Line& place = known.lines[size_t(line - (byColumns ? box.left : box.top))];
    if (place.begin == kUnknown) {
        SPANLIST found;
        Evaluate(current, line, byColumns, found);
        place = {uint32_t(known.spans.size()), uint32_t(found.size())};
        known.spans.insert(known.spans.end(), found.begin(), found.end());
    }
    const auto spans = std::span<const SPAN>(known.spans).subspan(place.begin, place.count);
    const auto begin = std::lower_bound(spans.begin(), spans.end(), pixels.first,
                                        [](SPAN span, int32_t first) { return span.last < first; });
    auto end = begin;
    while (end != spans.end() && end->first <= pixels.last)
        ++end;
    return {begin, end};
}

void CClipTree::Evaluate(int32_t node, int32_t line, bool byColumns, SPANLIST& out)
{
    const Node& place = nodes[size_t(node)];
    if (place.operation == 0) {
        Leaf& leaf = leaves[size_t(place.first)];
        std::optional<CScanSweep>& sweep = byColumns ? leaf.columns : leaf.rows;
        if (!sweep) sweep.emplace().Start(leaf.polygons, leaf.winding, byColumns);
        const std::span<const SPAN> covered = sweep->CoverLine(line, SWEEP_ALL);
        out.assign(covered.begin(), covered.end());
        return;
    }
    SPANLIST first, second;
    Evaluate(place.first, line, byColumns, first);
    Evaluate(place.second, line, byColumns, second);
    ClipCombineSpans(first, second, CLIPOPERATION(place.operation), out);
}
