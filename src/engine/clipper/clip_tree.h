// The areas that clip: polygons, and combinations of areas made before. Each is a node, known by
// its index. Its pixels are worked out where something is drawn, and kept.
#pragma once

#include "engine/clipper/clip_polygon.h"
#include "engine/clipper/pixel_row.h"
#include "engine/clipper/scan_sweep.h"
#include "engine/device/coordinate_clamp.h"

#include <array>
#include <memory>

class CClipTree
{
public:
    explicit CClipTree(bool byColumns) : byColumns(byColumns) {}

    int32_t AddPolygons(POLYVIEW polygons, bool winding, SCANAREA area);
    int32_t Combine(int32_t first, int32_t second, CLIPOPERATION operation);
    void ForgetAfter(int32_t node);

    const PIXELBOX& GetBox(int32_t node) const { return nodes[size_t(node)].box; }
    PIXELROWVIEW GetRow(int32_t node, int32_t row); // holds until the next call

private:
    static constexpr int32_t kBandRows = 64;
    static constexpr size_t kBands = (kHighestCoordinate - kLowestCoordinate) / kBandRows + 1;

    struct BAND { // some rows, one after the other
        std::array<size_t, kBandRows + 1> starts;
        PIXELROW columns;

        PIXELROWVIEW GetRow(size_t index) const
        {
            return PIXELROWVIEW(columns).subspan(starts[index], starts[index + 1] - starts[index]);
        }
    };
    struct NODE {
        PIXELBOX box;
        std::unique_ptr<CClipPolygon> polygon; // null in a combination
        int32_t first, second;
        CLIPOPERATION operation;
        SCANAREA area; // of the polygon
        std::vector<std::unique_ptr<BAND>> bands;
        size_t keptColumns = 0; // in the bands
    };

    const BAND& GetBand(int32_t node, size_t index);
    void ScanBand(const NODE& node, int32_t firstRow, BAND& band);

    const bool byColumns;
    std::vector<NODE> nodes;
    CScanSweep sweep;
};
