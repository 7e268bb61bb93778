// Joins the rectangles of a scan into regions and hands out their outlines: a metafile takes a few
// polygons in place of hundreds of rectangles.
#pragma once

#include "geometry/geometry_types.h"

#include <array>

class CSpanRegionCollector
{
public:
    // Swapped: the scan went by columns.
    explicit CSpanRegionCollector(bool swapped) : swapped(swapped) {}
    virtual ~CSpanRegionCollector() = default;

    // The rectangle includes its right and bottom; lastScanLine is the one the scan has reached.
    bool AddSpan(const RECT& box, int32_t lastScanLine);
    bool FlushAll();

protected:
    virtual bool EmitOutline(std::span<const POINT> outline) = 0; // closed; true: go on

private:
    struct Region {
        RECT last = kEmptyRect; // the rectangle added last; right and bottom excluded
        POINTBUF leftSide, rightSide;

        size_t GetPointCount() const { return leftSide.points.size() + rightSide.points.size(); }
    };

    bool Append(Region& region, const RECT& box);
    void Merge(Region& target, Region& other);
    bool Emit(Region& region);

    const bool swapped;
    uint32_t count = 0; // regions in use, or free again
    std::array<Region, 64> regions;
};
