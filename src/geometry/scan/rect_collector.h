// Joins equal spans of consecutive rows into rectangles, so that a convex area costs one call in
// place of one for each row.
#pragma once

#include "geometry/geometry_types.h"

#include <array>

class CRectCollector
{
public:
    virtual ~CRectCollector() = default;

    bool AddSpan(int32_t x1, int32_t x2, int32_t y); // false when PaintRect answered false
    bool FlushRects();                               // empties the collector in any case

protected:
    virtual bool PaintRect(const PIXELBOX& box) = 0; // true: go on

private:
    bool PaintAndRemove(uint32_t index);

    std::array<PIXELBOX, 10> pending; // from left to right
    uint32_t count = 0;
};
