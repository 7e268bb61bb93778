// Collects visible runs of pixels. Those that go on from one another become one, and leave as
// chains for lines or as rectangles for areas.
#pragma once

#include "geometry/geometry_types.h"
#include "geometry/points/function_ref.h"

class CSegmentOutput
{
public:
    // Both ends belong to the run. Only chains go on diagonally.
    void Add(POINT from, POINT to, bool isChain);
    bool IsFull() const;
    void Clear();

    // Two points for each straight piece; whoever gets the chain may change them.
    void ForEachChain(FunctionRef<void(std::span<POINT> chain)> callback);
    void ForEachRect(FunctionRef<void(const RECT& box)> callback) const; // right, bottom included

private:
    std::vector<POINT> ends; // first and last pixel in turn
    POINT lastStep{0, 0};    // from pixel to pixel of the last run; 0, 0 when it is a single one
};
