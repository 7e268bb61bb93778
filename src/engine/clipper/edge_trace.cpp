// Where an edge stands on a row.
#include "engine/clipper/edge_trace.h"

#include <algorithm>
#include <cstdlib>

// Row k begins (k * columns + rest) / rows columns away from the top, with the rest of row 0. A
// border has its whole height for its width, a line counts the pixels at both ends.
CEdgeTrace::CEdgeTrace(const SCANEDGE& edge, int32_t row, KIND kind)
    : bottom(edge.bottom.y), winding(edge.winding), column(edge.top.x)
{
    const bool isLine = kind == Line;
    const int64_t dx = int64_t(edge.bottom.x) - edge.top.x;
    const int64_t columns = std::abs(dx) + isLine;
    rows = std::max<int64_t>(int64_t(edge.bottom.y) - edge.top.y + isLine, 1);
    direction = dx < 0 ? -1 : 1;
    isWide = isLine && columns > rows;
    whole = columns / rows * direction;
    fraction = columns % rows;
    if (isLine) {
        rest = isWide || dx < 0 ? 0 : columns - 1;
    } else {
        const bool isBehind = kind == BorderByColumns && dx > 0;
        column += isBehind;
        rest = isBehind || dx < 0 ? 0 : rows - 1;
    }
    if (row > edge.top.y) {
        const __int128 way = __int128(int64_t(row) - edge.top.y) * columns + rest;
        column += int64_t(way / rows) * direction;
        rest = int64_t(way % rows);
    }
    GoToNextRow();
}
