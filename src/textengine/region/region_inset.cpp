/*
 * Shifts the edges of a region inwards or outwards, treating the two directions apart. Left and
 * right edges are shifted row by row; rows are gained or lost by combining the region with copies
 * of itself moved up and down. Both results are then intersected to shrink or united to grow, but
 * when the signs differ, one direction works on the outcome of the other.
 */
#include "textengine/region/region_inset.h"

#include "textengine/arithmetic.h"
#include "textengine/region/region_operations.h"

#include <algorithm>
#include <cstdlib>

namespace
{

void InsetHorizontally(TEREGION& region, int64_t dx)
{
    TEREGION inset{region.grid, region.frame, {}};
    std::vector<TESPAN> spans;
    for (auto row = TeRegionRowAt(region, INT32_MIN); !row.empty();
         row = TeRegionNextRow(region, row)) {
        spans.clear();
        for (const TEBAND& band : row) {
            const int32_t left = TeSaturate(band.left + dx), right = TeSaturate(band.right - dx);
            if (left >= right) continue;
            // Bands that grow may meet: 0 to 10 and 14 to 20, each grown by 2, become one span
            // from -2 to 22.
            if (!spans.empty() && spans.back().right >= left) {
                spans.back().right = right;
            } else {
                spans.push_back({left, right});
            }
        }
        TeRegionAddRows(inset, row[0].top, row[0].bottom, spans);
    }
    region = std::move(inset);
}

// A place survives when all places up to dy above and below it belong to the region; growing, when
// one of them does. Each round reaches three times as far as the one before.
void InsetVertically(TEREGION& region, int64_t dy)
{
    const auto combine = dy > 0 ? TeRegionIntersect : TeRegionUnion;
    int64_t left = std::abs(dy);
    // A distance of 5 rows is covered by steps of 1, 3 and 1. After a reach of r rows a step may
    // be 2r + 1 rows without skipping a place, and tripling keeps within that. dy must be a
    // multiple of the grid, or the moved copies would be rounded.
    for (int64_t step = region.grid; left > 0 && !region.bands.empty(); step *= 3) {
        step = std::min(step, left);
        left -= step;
        const TERECT frame = region.frame;
        TEREGION lower = region, upper = region;
        TeRegionOffset(lower, 0, int32_t(step));
        TeRegionOffset(upper, 0, int32_t(-step));
        combine(region, lower, region);
        combine(region, upper, region);
        // Combining fits the frame to the bands, so the one the caller has set is put back.
        region.frame = frame;
    }
}

// Both distances have the same sign.
void InsetOnce(TEREGION& region, int64_t dx, int64_t dy)
{
    dy = TeRoundToNearestGrid(dy, region.grid);
    TEREGION other = region;
    InsetHorizontally(region, dx);
    InsetVertically(other, dy);
    const auto combine = dx > 0 || dy > 0 ? TeRegionIntersect : TeRegionUnion;
    combine(region, other, region);
}

} // namespace

void TeRegionInset(TEREGION& region, int32_t dx, int32_t dy, bool stepwise)
{
    if (dx == 0 && dy == 0) return;
    TERECT& frame = region.frame;
    frame = {TeSaturate(int64_t(frame.x) + dx), TeSaturate(int64_t(frame.y) + dy),
             TeSaturate(frame.width - 2 * int64_t(dx)), TeSaturate(frame.height - 2 * int64_t(dy))};
    if ((dx < 0 && dy > 0) || (dx > 0 && dy < 0)) {
        InsetHorizontally(region, dx);
        InsetVertically(region, TeRoundToNearestGrid(dy, region.grid));
        return;
    }
    if (!stepwise || dx != dy) return InsetOnce(region, dx, dy);
    // At most two rows at a time: with a grid of 10, a distance of 50 goes in steps of 20, 20 and
    // 10.
    const int64_t longest = 2 * int64_t(region.grid);
    for (int64_t left = dx; left != 0 && !region.bands.empty();) {
        const int64_t step = std::clamp(left, -longest, longest);
        InsetOnce(region, step, step);
        left -= step;
    }
}
