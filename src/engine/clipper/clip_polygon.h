// Polygons as edges that know on which scan lines the outline crosses there.
#pragma once

#include "engine/clipper/edge_trace.h"

struct CLIPEDGE {
    CEdgeTrace trace;
    int32_t startLine; // where the outline enters the edge
    int32_t direction; // 1: it goes with the scan lines here, -1: against them
    bool isCounted;    // as a crossing on its start line

    bool IsCrossedOn(int32_t line) const { return isCounted || line != startLine; }
};

// Scan lines are rows or columns.
void ClipCollectEdges(POLYVIEW polygons, bool byColumns, std::vector<CLIPEDGE>& edges);
