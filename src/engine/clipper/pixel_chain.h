// Joins runs of pixels that follow one another into a polyline. It goes along rows, columns and
// diagonals only, so that a device covers exactly the same pixels.
#pragma once

#include "geometry/geometry_types.h"

class CPixelChain
{
public:
    bool IsEmpty() const { return points.empty(); }
    bool GoesOnTo(POINT pixel) const;  // it lies next to the last one
    void AddRun(POINT from, POINT to); // along a row

    // Two points at least. With `straighten`, straight lines take the place of staircases. The next
    // run begins a new chain.
    std::span<const POINT> Finish(bool straighten);

private:
    void AddPoint(POINT point);

    std::vector<POINT> points, finished;
    POINT direction; // of the last step
};
