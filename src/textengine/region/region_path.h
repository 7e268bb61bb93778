// From the outline of a shape to the region inside it. Where outlines lie in each other, every
// second one is a hole.
#pragma once

#include "textengine/arithmetic.h"
#include "textengine/region/band_region.h"

#include <span>
#include <vector>

enum TEPOINTKIND : int16_t {
    TE_PT_START = 1, // of a closed piece
    TE_PT_BREAK = 2, // closes a piece; the next point starts another
    TE_PT_LINE = 3,
    TE_PT_CURVE = 5, // two of them are the control points of a Bezier segment
    TE_PT_END = -1,  // closes the last piece
};

struct TEPATHPOINT {
    int32_t x = 0, y = 0;
    TEPOINTKIND kind = TE_PT_LINE;
};
using TEPATH = std::vector<TEPATHPOINT>; // ends with TE_PT_END

// The region keeps its grid. An outline that is open answers TE_ERR_NOTFOUND, and the region holds
// the rows above the gap. One of more than TE_MAX_BANDS bands becomes its bounding box.
// TE_ERR_ARG when the path doesn't end with TE_PT_END.
TESTATUS TeRegionFromPath(TEREGION& region, std::span<const TEPATHPOINT> path);

// Bezier segments as 16 straight pieces. Paths with curves have their coordinates in 16.16 fixed
// point, and the fractions of a curve's points don't count.
TEPATH TeFlattenPath(std::span<const TEPATHPOINT> path);

// Vertical text is laid out as if it were horizontal, in a block turned by a quarter. `extent` is
// the block's width.
inline POINT TeRotatePointIn(POINT point, TEMODE mode, int32_t extent)
{
    return mode.IsVertical() ? POINT{point.y, TeSaturate(int64_t(extent) - point.x)} : point;
}
inline POINT TeRotatePointOut(POINT point, TEMODE mode, int32_t extent)
{
    return mode.IsVertical() ? POINT{TeSaturate(int64_t(extent) - point.y), point.x} : point;
}
TESTATUS TeRegionFromPathRotated(TEREGION& region, std::span<const TEPATHPOINT> path, TEMODE mode,
                                 int32_t extent);
