// The edges that cross the current scan line are kept in order. From one line to the next they
// hardly change places.
#include "engine/clipper/scan_sweep.h"

#include <algorithm>

namespace
{

constexpr size_t kBlock = 64;
constexpr size_t kMany = 32; // new edges, for insertion

bool IsBefore(const CLIPEDGE* a, const CLIPEDGE* b)
{
    return a->trace.GetRun().first < b->trace.GetRun().first;
}

void AppendSpan(SPANLIST& spans, SPAN span)
{
    if (!spans.empty() && span.first <= int64_t(spans.back().last) + 1) {
        spans.back().last = std::max(spans.back().last, span.last);
    } else {
        spans.push_back(span);
    }
}

} // namespace

void CScanSweep::Start(POLYVIEW polygons, bool isWinding, bool byColumns)
{
    winding = isWinding;
    ClipCollectEdges(polygons, byColumns, edges);
    waiting.clear();
    for (CLIPEDGE& edge : edges)
        waiting.push_back(&edge);
    std::sort(waiting.begin(), waiting.end(), [](const CLIPEDGE* a, const CLIPEDGE* b) {
        return a->trace.GetFirstLine() < b->trace.GetFirstLine();
    });
    blockEnds.assign((waiting.size() + kBlock - 1) / kBlock, INT32_MIN);
    for (size_t i = 0; i < waiting.size(); ++i) {
        int32_t& end = blockEnds[i / kBlock];
        end = std::max(end, waiting[i]->trace.GetLastLine());
    }
    nextLine = INT64_MAX;
}

std::span<const SPAN> CScanSweep::CoverLine(int32_t line, uint32_t parts)
{
    if (line == nextLine) {
        std::erase_if(active, [line](CLIPEDGE* edge) {
            if (edge->trace.GetLastLine() < line) return true;
            edge->trace.Advance();
            return false;
        });
    } else {
        LookUp(line);
    }
    nextLine = int64_t(line) + 1;

    const size_t sorted = active.size();
    for (; begun < waiting.size() && waiting[begun]->trace.GetFirstLine() == line; ++begun) {
        waiting[begun]->trace.Enter(line);
        active.push_back(waiting[begun]);
    }
    SortActive(sorted);
    JoinSpans(line, parts);
    return spans;
}

// Finds the edges that come from before the line. Blocks that end before it are skipped whole.
void CScanSweep::LookUp(int32_t line)
{
    active.clear();
    for (begun = 0; begun < waiting.size(); ++begun) {
        if (begun % kBlock == 0 && blockEnds[begun / kBlock] < line) {
            begun = std::min(begun + kBlock, waiting.size()) - 1;
            continue;
        }
        CEdgeTrace& trace = waiting[begun]->trace;
        if (trace.GetFirstLine() >= line) break;
        if (trace.GetLastLine() < line) continue;
        trace.Enter(line);
        active.push_back(waiting[begun]);
    }
    std::sort(active.begin(), active.end(), IsBefore);
}

void CScanSweep::SortActive(size_t sorted)
{
    if (active.size() - sorted > kMany) return std::sort(active.begin(), active.end(), IsBefore);
    for (size_t i = 1; i < active.size(); ++i) {
        CLIPEDGE* const edge = active[i];
        size_t place = i;
        for (; place > 0 && IsBefore(edge, active[place - 1]); --place)
            active[place] = active[place - 1];
        active[place] = edge;
    }
}

// All edges that begin before a gap have also ended before it, so that the crossings up to there
// tell whether it lies inside.
void CScanSweep::JoinSpans(int32_t line, uint32_t parts)
{
    spans.clear();
    int64_t covered = INT64_MIN; // the last pixel so far that lies on an edge
    int32_t depth = 0;
    for (const CLIPEDGE* edge : active) {
        const SPAN run = edge->trace.GetRun();
        if (depth != 0 && parts & SWEEP_INTERIOR && covered + 1 < run.first)
            AppendSpan(spans, {int32_t(covered + 1), run.first - 1});
        if (parts & SWEEP_BOUNDARY) AppendSpan(spans, run);
        covered = std::max<int64_t>(covered, run.last);
        if (edge->IsCrossedOn(line)) depth = winding ? depth + edge->direction : depth ^ 1;
    }
}
