// Along the longer axis of an edge each pixel has a place of its own.
#include "engine/clipper/edge_dashes.h"

#include <algorithm>
#include <cstdlib>

namespace
{

int64_t CountSteps(POINT from, POINT to)
{
    return std::max(std::abs(int64_t(to.x) - from.x), std::abs(int64_t(to.y) - from.y));
}

} // namespace

void CEdgeDashes::Begin(uint32_t pattern, int32_t pixelsPerInch, bool isCornerShared)
{
    ruler = CDashRuler(pattern, pixelsPerInch);
    this->isCornerShared = isCornerShared;
    next = 0;
}

void CEdgeDashes::GoToEdge(POINT from, POINT to)
{
    start = next;
    // From (0, 0) to (5, 2) takes 5 steps: if corners are shared, the next edge starts at place 5,
    // on the pixel both have, otherwise at 6. An edge without length takes no place.
    if (!(from == to)) next += CountSteps(from, to) + !isCornerShared;
    origin = from;
    goesRight = from.x <= to.x;
}

PIXELROWVIEW CEdgeDashes::CutRow(int32_t row, int32_t first, int32_t end)
{
    covered.clear();
    for (int64_t column = first; column < end;) {
        const int64_t place = start + CountSteps(origin, {int32_t(column), row});
        const CDashRuler::RUN& run = ruler.FindRun(place);
        // Columns rise here, but on an edge that goes left the places fall. In a run from 4 to 10,
        // place 7 leaves three pixels going right (7, 8, 9) and four going left (7 down to 4).
        const int64_t left = goesRight ? run.end - place : place - run.first + 1;
        const int64_t runEnd = std::min<int64_t>(column + left, end);
        if (run.isDrawn) covered.insert(covered.end(), {int32_t(column), int32_t(runEnd)});
        column = runEnd;
    }
    return covered;
}
