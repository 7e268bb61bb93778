// The width of an edge, in pixels, is dealt out among its scan lines. An edge that is higher than
// wide has less than a pixel for each; its runs of lines are dealt out from the lower coordinate
// on.
#include "engine/clipper/edge_trace.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

CEdgeTrace::CEdgeTrace(POINT from, POINT to)
{
    if (to.y < from.y) std::swap(from, to);
    firstLine = from.y;
    lastLine = to.y;
    start = from.x;
    sign = to.x < from.x ? -1 : 1;
    lines = int64_t(to.y) - from.y + 1;
    const int64_t width = std::abs(int64_t(to.x) - from.x) + 1;
    whole = width / lines;
    rest = width % lines;
}

void CEdgeTrace::Enter(int32_t line)
{
    const uint64_t passed = uint64_t(int64_t(line) - firstLine);
    const bool isSteep = whole == 0;
    const uint64_t surplus = passed * uint64_t(rest) + uint64_t(isSteep && sign > 0 ? rest - 1 : 0);
    offset = int64_t(passed * uint64_t(whole) + surplus / uint64_t(lines));
    error = int64_t(surplus % uint64_t(lines));
    Advance();
}

void CEdgeTrace::Advance()
{
    const int64_t begin = offset;
    offset += whole;
    error += rest;
    if (error >= lines) {
        error -= lines;
        ++offset;
    }
    const int64_t end = std::max(begin, offset - 1);
    run = sign > 0 ? SPAN{int32_t(start + begin), int32_t(start + end)}
                   : SPAN{int32_t(start - end), int32_t(start - begin)};
}
