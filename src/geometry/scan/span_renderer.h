// Scan conversion of polygons into horizontal spans, row by row from the top.
#pragma once

#include "geometry/geometry_types.h"

// The columns that an edge covers on a row: one pixel, or, of an edge that is wider than high, the
// run of pixels up to where it enters the next row. A horizontal edge covers all its columns.
void GeoEdgeSpanOnRow(POINT from, POINT to, int32_t row, bool singlePixel, int32_t& first,
                      int32_t& last);

class CSpanRenderer
{
public:
    // Winding fills what the outlines go round more than zero times, else every second area.
    // Half-open leaves out the last pixel of each span and the bottom row of each area, so that
    // polygons side by side do not overlap; else the outline belongs to the polygon.
    CSpanRenderer(bool winding, bool halfOpen) : winding(winding), halfOpen(halfOpen) {}
    virtual ~CSpanRenderer() = default;

    // False when EmitSpan answered false. Rows outside the given ones cost nothing.
    bool ScanPolygons(POLYVIEW polygons, int32_t firstRow = INT32_MIN, int32_t lastRow = INT32_MAX);

protected:
    virtual bool EmitSpan(int32_t x1, int32_t x2, int32_t y) = 0; // x2 included; true: go on

private:
    const bool winding;
    const bool halfOpen;
};
