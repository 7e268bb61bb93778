// The edges that meet a row stay in order from one row to the next, but for the few that cross.
// Pixels between edges lie inside by what the edges to their left add up to. An edge counts on all
// its rows but the last: so an outline that goes on through a row crosses it once, and one that
// turns back there twice or not at all.
#include "engine/clipper/scan_sweep.h"

#include "engine/device/coordinate_clamp.h"

#include <algorithm>

void CScanSweep::Start(const CClipPolygon& polygon, SCANAREA wanted, int32_t firstRow,
                       int32_t lastRow)
{
    waiting.clear();
    polygon.FindEdges(firstRow, lastRow, [&](const SCANEDGE& edge) { waiting.push_back(edge); });
    next = 0;
    active.clear();
    row = firstRow;
    winding = polygon.IsWinding();
    area = wanted;
    edgeKind = area != SCANAREA::Bare  ? CEdgeTrace::Line
               : polygon.IsByColumns() ? CEdgeTrace::BorderByColumns
                                       : CEdgeTrace::Border;
}

PIXELROWVIEW CScanSweep::ScanRow()
{
    FollowEdges();
    MeetEdges();
    covered.clear();
    if (active.empty()) {
        ++row;
        return covered;
    }

    const int64_t edgeWidth = area != SCANAREA::Bare;
    int32_t depth = 0;
    int64_t begin = active[0].first,
            end = begin; // of a stretch; edges cover no column from `end` on
    for (const CEdgeTrace& edge : active) {
        if (edge.first > end) {
            const bool isInside = winding ? depth != 0 : depth & 1;
            if (area == SCANAREA::Interior) {
                if (isInside) Append(end, edge.first);
            } else if (!isInside || area == SCANAREA::Outline) {
                Append(begin, end);
                begin = edge.first;
            }
        }
        end = std::max(end, int64_t(edge.last) + edgeWidth);
        if (row < edge.bottom) depth += edge.winding;
    }
    if (area != SCANAREA::Interior) Append(begin, end);
    ++row;
    return covered;
}

void CScanSweep::FollowEdges()
{
    size_t kept = 0;
    for (size_t i = 0; i < active.size(); ++i) {
        if (active[i].bottom < row) continue;
        active[i].GoToNextRow();
        Settle(i, kept++);
    }
    active.erase(active.begin() + ptrdiff_t(kept), active.end());
}

void CScanSweep::MeetEdges()
{
    constexpr size_t kMany = 32;
    const size_t known = active.size();
    for (; next < waiting.size() && waiting[next].top.y <= row; ++next)
        active.emplace_back(waiting[next], row, edgeKind);
    if (active.size() - known > kMany) {
        std::ranges::sort(active, {}, &CEdgeTrace::first);
    } else {
        for (size_t i = known; i < active.size(); ++i)
            Settle(i, i);
    }
}

// Moves an edge to its place among the first `count` ones, which are in order.
void CScanSweep::Settle(size_t index, size_t count)
{
    if (index != count) active[count] = active[index];
    if (count == 0 || active[count - 1].first <= active[count].first) return;
    const CEdgeTrace edge = active[count];
    do {
        active[count] = active[count - 1];
        --count;
    } while (count > 0 && active[count - 1].first > edge.first);
    active[count] = edge;
}

void CScanSweep::Append(int64_t first, int64_t end)
{
    first = std::max<int64_t>(first, kLowestCoordinate);
    end = std::min<int64_t>(end, kHighestCoordinate + 1);
    if (first < end) covered.insert(covered.end(), {int32_t(first), int32_t(end)});
}
