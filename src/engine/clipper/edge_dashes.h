// Cuts the edges of a line to its dashes, which go on from one edge to the next. The rows of an
// edge may come in any order.
#pragma once

#include "engine/clipper/pixel_row.h"
#include "engine/styles/strokes/dash_ruler.h"
#include "geometry/geometry_types.h"

class CEdgeDashes
{
public:
    // The pixel of a corner counts once, or for each of its edges.
    void Begin(uint32_t pattern, int32_t pixelsPerInch, bool isCornerShared);
    bool IsSolid() const { return ruler.IsSolid(); }

    void GoToEdge(POINT from, POINT to);
    PIXELROWVIEW CutRow(int32_t row, int32_t first, int32_t end); // it holds until the next one

private:
    CDashRuler ruler{0, 0};
    bool isCornerShared = true;
    int64_t start = 0, next = 0; // the places of an edge's first pixel, and of the next one's
    POINT origin{0, 0};
    bool goesRight = true;
    PIXELROW covered;
};
