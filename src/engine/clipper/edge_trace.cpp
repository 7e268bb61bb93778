// Where an edge stands on a row.
#include "engine/clipper/edge_trace.h"

#include <cstdlib>

// Row k begins (k * columns + rest) / rows columns away from the top, with the rest of row 0.
CEdgeTrace::CEdgeTrace(const SCANEDGE& edge, int32_t row)
    : bottom(edge.bottom.y), winding(edge.winding), column(edge.top.x)
{
    const int64_t dx = int64_t(edge.bottom.x) - edge.top.x;
    const int64_t columns = std::abs(dx) + 1;
    rows = int64_t(edge.bottom.y) - edge.top.y + 1;
    direction = dx < 0 ? -1 : 1;
    isWide = columns > rows;
    whole = columns / rows * direction;
    fraction = columns % rows;
    rest = isWide || dx < 0 ? 0 : columns - 1;
    if (row > edge.top.y) {
        const __int128 way = __int128(int64_t(row) - edge.top.y) * columns + rest;
        column += int64_t(way / rows) * direction;
        rest = int64_t(way % rows);
    }
    GoToNextRow();
}
