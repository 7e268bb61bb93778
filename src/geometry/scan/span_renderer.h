// Scan conversion of polygons into horizontal spans, row by row from the top.
#pragma once

#include "geometry/geometry_types.h"

// The columns that an edge covers on a row. A shallow edge covers a run of pixels there, unless a
// single pixel is asked for.
void GeoEdgeSpanOnRow(POINT from, POINT to, int32_t row, bool singlePixel, int32_t& first,
                      int32_t& last);

class CSpanRenderer
{
public:
    // Winding fills what the outlines go round more than zero times, else every second area.
    // Half-open leaves out the last pixel of each span and the bottom row of each polygon set.
    CSpanRenderer(bool winding, bool halfOpen) : winding(winding), halfOpen(halfOpen) {}
    virtual ~CSpanRenderer() = default;

    bool ScanPolygons(POLYVIEW polygons); // false when EmitSpan answered false

protected:
    virtual bool EmitSpan(int32_t x1, int32_t x2, int32_t y) = 0; // x2 included; true: go on

private:
    const bool winding;
    const bool halfOpen;
};
