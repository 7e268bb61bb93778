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

    // No rectangle that comes later touches a region that ends above the last scan line. False when
    // EmitOutline answered false.
    bool AddSpan(const PIXELBOX& box, int32_t lastScanLine);
    bool FlushAll();

protected:
    virtual bool EmitOutline(std::span<const POINT> outline) = 0; // closed; true: go on

private:
    // Two chains of corners, down the left and down the right side. The extent is that of the
    // rectangle added last, right and bottom excluded.
    struct Region {
        int32_t left = 0, right = 0, bottom = 0;
        std::vector<POINT> leftSide, rightSide;

        size_t GetPointCount() const { return leftSide.size() + rightSide.size(); }
        bool IsFree() const { return GetPointCount() == 0; }
    };

    bool Append(Region& region, const RECT& box);
    void Merge(Region& target, Region& other);
    bool Emit(Region& region);
    bool EmitAlone(const RECT& box);

    const bool swapped;
    uint32_t count = 0; // regions in use, or free again
    std::array<Region, 64> regions;
};
