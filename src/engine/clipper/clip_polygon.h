// Polygons as the edges that a scan meets, found by row without a look at all the others.
#pragma once

#include "engine/clipper/edge_trace.h"
#include "geometry/points/function_ref.h"

class CClipPolygon
{
public:
    // By columns: x and y change places, here and in everything that is found.
    void Assign(POLYVIEW polygons, bool winding, bool byColumns);

    // Tells the edges that meet the rows, in the order of their top rows.
    void FindEdges(int32_t firstRow, int32_t lastRow,
                   FunctionRef<void(const SCANEDGE& edge)> found) const;
    const RECT& GetBox() const { return box; }
    bool IsWinding() const { return winding; }
    bool IsByColumns() const { return byColumns; }

private:
    // A search tree: the edge in the middle of a range stands for the range.
    struct NODE : SCANEDGE {
        int32_t lowest; // row that an edge of the range reaches
    };
    struct RANGE {
        size_t first, end;

        size_t GetMiddle() const { return first + (end - first) / 2; }
    };

    int32_t SetLowest(RANGE range);
    void FindEdges(RANGE range, int32_t firstRow, int32_t lastRow,
                   FunctionRef<void(const SCANEDGE& edge)> found) const;

    std::vector<NODE> edges;
    RECT box = kEmptyRect;
    bool winding = false, byColumns = false;
};
