// Where the tiles of a pattern lie: cells in rows, or in columns, as far as they can be seen.
#pragma once

#include "geometry/points/function_ref.h"
#include "model/tiles/tiled_fill.h"

class CTileGrid
{
public:
    CTileGrid(const TILESETTINGS& settings, const RECT& area, const RECT& visible, SIZE cell);

    double GetCellCount() const; // at most, of those that show; 0 for cells that get nowhere
    double GetAreaCount() const; // about, whatever shows
    // Until one call answers false; then that is the answer. The corner is the top left one.
    bool ForEachCell(FunctionRef<bool(POINT corner, bool isMirrored)> draw) const;

private:
    struct AXIS {
        AXIS(int32_t from, int32_t to, int32_t visibleFrom, int32_t visibleTo, int32_t size,
             int32_t gap, int32_t offset);
        int64_t FindFirst(int64_t shift) const;

        const int64_t areaSize;
        int64_t start, end; // of the cells' near edges
        int64_t visible;    // what ends before it doesn't show
        int64_t size, pitch;
    };

    const TILESETTINGS& settings;
    const bool isInColumns;
    const AXIS x, y;
    const AXIS &along, &across; // the rows or columns
};
