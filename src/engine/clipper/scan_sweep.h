// Scans polygons row by row. An outline belongs to its polygon, with all pixels that its edges pass
// through.
#pragma once

#include "engine/clipper/clip_polygon.h"
#include "engine/clipper/pixel_row.h"

enum class SCANAREA {
    Whole,
    Bare,     // what a device fills without an outline
    Interior, // without the pixels of the outline
    Outline
};

class CScanSweep
{
public:
    void Start(const CClipPolygon& polygon, SCANAREA area, int32_t firstRow, int32_t lastRow);
    PIXELROWVIEW ScanRow(); // the next row; it holds until the one after it is scanned

private:
    void FollowEdges();
    void MeetEdges();
    void Settle(size_t index, size_t count);
    void Append(int64_t first, int64_t end);

    std::vector<SCANEDGE> waiting; // from `next` on
    size_t next = 0;
    std::vector<CEdgeTrace> active; // by their first columns
    PIXELROW covered;
    int32_t row = 0;
    bool winding = false;
    SCANAREA area = SCANAREA::Whole;
    CEdgeTrace::KIND edgeKind = CEdgeTrace::Line;
};
