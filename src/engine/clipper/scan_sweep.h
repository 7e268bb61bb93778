// Which pixels polygons cover, scan line by scan line: those that their edges pass through, and
// those inside.
#pragma once

#include "engine/clipper/clip_polygon.h"

enum SWEEPPARTS : uint32_t { SWEEP_BOUNDARY = 0x1, SWEEP_INTERIOR = 0x8, SWEEP_ALL = 0x9 };

class CScanSweep
{
public:
    void Start(POLYVIEW polygons, bool winding, bool byColumns);

    // Valid until the next call. The scan line after the last one costs least, any other is looked
    // up.
    std::span<const SPAN> CoverLine(int32_t line, uint32_t parts);

private:
    void LookUp(int32_t line);
    void SortActive(size_t sorted);
    void JoinSpans(int32_t line, uint32_t parts);

    bool winding = false;
    std::vector<CLIPEDGE> edges;
    std::vector<CLIPEDGE*> waiting; // by their first lines
    std::vector<int32_t> blockEnds; // the last lines that blocks of them reach
    size_t begun = 0;               // how many of them lie behind
    std::vector<CLIPEDGE*> active;  // on the current line, by their first pixels
    int64_t nextLine = INT64_MAX;
    SPANLIST spans;
};
