// Every cell has its place by its row and column alone: a part that is drawn again shows what was
// there before.
#include "model/tiles/tile_grid.h"

#include "geometry/points/rounding.h"

#include <algorithm>
#include <cmath>

// For offsets up to 100 the remainder is at most 0, so the first cell begins at or before the
// area's edge: an offset of 25 with a size of 200 starts 150 before it. A gap of 10 then makes the
// pitch 220.
CTileGrid::AXIS::AXIS(int32_t from, int32_t to, int32_t visibleFrom, int32_t visibleTo,
                      int32_t size, int32_t gap, int32_t offset)
    : areaSize(int64_t{to} - from), start(from + int64_t{(offset - 100) % 100} * size / 100),
      end(std::min(to, visibleTo)), visible(visibleFrom), size(size),
      pitch(size + int64_t{size} * gap / 100)
{
}

// Rounds up to the first cell that doesn't end before visible. With visible 1000, size 200, start
// 0 and pitch 220, hidden is 800 and the answer 4: cell 3 ends at 860, cell 4 at 1080.
int64_t CTileGrid::AXIS::FindFirst(int64_t shift) const
{
    const int64_t hidden = visible - size - (start + shift);
    return hidden > 0 ? (hidden + pitch - 1) / pitch : 0;
}

// The settings are held by reference and must outlive the grid. The references along and across
// point to its own x and y, so a copy would still look into the first grid.
CTileGrid::CTileGrid(const TILESETTINGS& settings, const RECT& area, const RECT& visible, SIZE cell)
    : settings(settings), isInColumns(settings.layout == TILE_COLUMNS),
      x(area.left, area.right, visible.left, visible.right, cell.cx, settings.placing.gapX,
        settings.placing.offsetX),
      y(area.top, area.bottom, visible.top, visible.bottom, cell.cy, settings.placing.gapY,
        settings.placing.offsetY),
      along(isInColumns ? y : x), across(isInColumns ? x : y)
{
}

double CTileGrid::GetCellCount() const
{
    double count = 1;
    for (const AXIS* const axis : {&x, &y}) {
        // ForEachCell would divide by 0 or never reach the end with such cells, so ask here before
        // calling it.
        if (axis->size <= 0 || axis->pitch <= 0) return 0;
        // A shift may bring one more into view at either end.
        const int64_t way = axis->end - std::max(axis->start, axis->visible - axis->size);
        count *= double(std::max<int64_t>(way, 0) / axis->pitch + 3);
    }
    return count;
}

double CTileGrid::GetAreaCount() const
{
    double count = 1;
    for (const AXIS* const axis : {&x, &y})
        count *= std::floor(double(axis->areaSize) / double(axis->pitch) + 0.5);
    return count;
}

bool CTileGrid::ForEachCell(FunctionRef<bool(POINT corner, bool isMirrored)> draw) const
{
    const int64_t stagger = (settings.placing.stagger - 100) * along.size / 100;
    for (int64_t line = across.FindFirst(0);; ++line) {
        const int64_t level = across.start + line * across.pitch;
        if (level > across.end) return true;
        // A stagger of 50 with a size of 200 gives -100, and so shifts of 0, -100, 0, -100: every
        // second line lies half a cell back.
        const int64_t shift = line * stagger % along.size;
        for (int64_t number = along.FindFirst(shift);; ++number) {
            const int64_t place = along.start + shift + number * along.pitch;
            if (place > along.end) break;
            const bool isMirrored =
                settings.flip == TILEFLIP_ALL ||
                (settings.flip == TILEFLIP_CHECKER && (line + number) % 2 != 0) ||
                (settings.flip == TILEFLIP_ALTERNATE && line % 2 != 0);
            const POINT corner = isInColumns ? POINT{GeoSaturate(level), GeoSaturate(place)}
                                             : POINT{GeoSaturate(place), GeoSaturate(level)};
            if (!draw(corner, isMirrored)) return false;
        }
    }
}
