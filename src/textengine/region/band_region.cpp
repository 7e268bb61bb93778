/*
 * Keeps an area as sorted bands that don't overlap, and makes, moves, turns and queries it. Rows
 * enter through TeRegionAddRows from top to bottom, which merges a row with the one above when
 * their spans are alike. Readers walk row by row: one call finds the first row, and each row leads
 * to the next as long as the bands don't change meanwhile. Left and right edges may lie anywhere,
 * while tops and bottoms are rounded to the grid before rows are added.
 */
#include "textengine/region/band_region.h"

#include "textengine/arithmetic.h"

#include <algorithm>

namespace
{

// The bands from an index on that lie side by side.
std::span<const TEBAND> RowFrom(const TEREGION& region, size_t first)
{
    const std::span<const TEBAND> rest = std::span(region.bands).subspan(first);
    size_t count = 0;
    while (count < rest.size() && rest[count].top == rest[0].top)
        ++count;
    return rest.first(count);
}

} // namespace

int64_t TeRoundToNearestGrid(int64_t value, int32_t grid)
{
    // The remainder takes the sign of the value, so its size is the distance from the grid line on
    // the side of zero. With a grid of 10, 15 gives 20 and -15 gives -20, but -13 gives -10. Half
    // an odd grid is cut down: with 1053, a rest of 526 already goes away from zero.
    const int64_t rest = std::abs(value % grid);
    if (rest == 0) return value;
    const bool awayFromZero = rest >= grid / 2;
    return TeRoundToGrid(value, grid, awayFromZero == (value > 0) ? 1 : -1);
}

TESTATUS TeRegionFromRect(TEREGION& region, const TERECT& rect)
{
    const int64_t top = TeRoundToGrid(rect.y, region.grid, -1);
    const int64_t bottom = TeRoundToGrid(TeBottom(rect), region.grid, 1);
    // A rectangle without height still touches a row unless it lies on a grid line: with a grid of
    // 10, y 15 gives the row from 10 to 20, y 20 gives none.
    if (bottom <= top) return TE_ERR_NOMEM;
    region.frame = rect;
    region.bands.clear();
    const TESPAN span{rect.x, TeSaturate(TeRight(rect))};
    TeRegionAddRows(region, TeSaturate(top), TeSaturate(bottom), {&span, 1});
    return TE_OK;
}

void TeRegionOffset(TEREGION& region, int32_t dx, int32_t dy)
{
    // The frame moves down by the same rounded distance as the bands, so it keeps its place within
    // the outermost rows. dx is applied unrounded.
    const int64_t down = TeRoundToNearestGrid(dy, region.grid);
    for (TEBAND& band : region.bands) {
        band = {{TeSaturate(int64_t(band.left) + dx), TeSaturate(int64_t(band.right) + dx)},
                TeSaturate(band.top + down),
                TeSaturate(band.bottom + down)};
    }
    std::erase_if(region.bands, [](const TEBAND& band) {
        return band.left >= band.right || band.top >= band.bottom; // moved out of the plane
    });
    region.frame.x = TeSaturate(int64_t(region.frame.x) + dx);
    region.frame.y = TeSaturate(region.frame.y + down);
}

void TeRegionAddRows(TEREGION& region, int32_t top, int32_t bottom, std::span<const TESPAN> spans)
{
    std::vector<TEBAND>& bands = region.bands;
    if (!bands.empty() && bands.back().bottom == top) {
        // Finds the first band of the lowest row. The comparison below looks at left and right
        // only: rows 0 to 10 and 10 to 20 that both hold 5 to 20 become one band from 0 to 20.
        const auto above = std::find_if(bands.rbegin(), bands.rend(), [&](const TEBAND& band) {
                               return band.top != bands.back().top;
                           }).base();
        if (std::equal(above, bands.end(), spans.begin(), spans.end())) {
            std::for_each(above, bands.end(), [&](TEBAND& band) { band.bottom = bottom; });
            return;
        }
    }
    for (const TESPAN& span : spans) {
        if (span.left < span.right) bands.push_back({span, top, bottom});
    }
}

TEREGION TeRegionTurned(const TEREGION& region, int32_t blockWidth)
{
    constexpr size_t kMostBands = 4096; // each row looks at all of them
    const TERECT& frame = region.frame;
    TEREGION turned{region.grid, {}, {}};
    turned.frame = {frame.y, TeSaturate(blockWidth - TeRight(frame)), frame.height, frame.width};
    if (region.bands.size() > kMostBands) {
        TeRegionFromRect(turned, TERECT(turned.frame));
        return turned;
    }
    const auto topOf = [&](const TEBAND& band) { return int64_t(blockWidth) - band.right; };
    const auto bottomOf = [&](const TEBAND& band) { return int64_t(blockWidth) - band.left; };
    std::vector<int64_t> edges; // between two of them all rows look alike
    for (const TEBAND& band : region.bands)
        edges.insert(edges.end(), {topOf(band), bottomOf(band)});
    std::ranges::sort(edges);

    std::vector<TESPAN> spans;
    for (size_t i = 1; i < edges.size(); ++i) {
        // A row takes what lies at its top, so a slice gets the rows whose tops fall inside it.
        // With a grid of 10, edges 13 and 38 give rows from 20 to 40, while 13 and 18 give none.
        const int32_t top = TeSaturate(TeRoundToGrid(edges[i - 1], region.grid, 1));
        const int32_t bottom = TeSaturate(TeRoundToGrid(edges[i], region.grid, 1));
        if (top == bottom) continue;
        spans.clear();
        for (const TEBAND& band : region.bands) {
            if (top < topOf(band) || top >= bottomOf(band)) continue;
            // The bands met here come sorted by their tops, which become left edges, so the spans
            // need no sorting and those that touch are joined.
            if (!spans.empty() && spans.back().right == band.top) {
                spans.back().right = band.bottom;
            } else {
                spans.push_back({band.top, band.bottom});
            }
        }
        TeRegionAddRows(turned, top, bottom, spans);
    }
    return turned;
}

std::span<const TEBAND> TeRegionRowAt(const TEREGION& region, int64_t y)
{
    // The search works because bottoms never decrease along the sorted bands. The row found may
    // begin below y, which is why TeRegionContainsPoint checks the top as well.
    const auto row = std::partition_point(region.bands.begin(), region.bands.end(),
                                          [&](const TEBAND& band) { return band.bottom <= y; });
    return RowFrom(region, size_t(row - region.bands.begin()));
}

std::span<const TEBAND> TeRegionNextRow(const TEREGION& region, std::span<const TEBAND> row)
{
    // The row has to point into this region's own bands, since its index is worked out from its
    // address. The empty row at the end leads to an empty one again.
    return RowFrom(region, size_t(row.data() - region.bands.data()) + row.size());
}

TERECT TeRegionBounds(const TEREGION& region)
{
    if (region.bands.empty()) return {};
    int32_t left = INT32_MAX, right = INT32_MIN;
    for (const TEBAND& band : region.bands) {
        left = std::min(left, band.left);
        right = std::max(right, band.right);
    }
    const int32_t top = region.bands.front().top;
    return {left, top, TeSaturate(int64_t(right) - left),
            TeSaturate(int64_t(region.bands.back().bottom) - top)};
}

bool TeRegionContainsPoint(const TEREGION& region, POINT point)
{
    return std::ranges::any_of(TeRegionRowAt(region, point.y), [&](const TEBAND& band) {
        return band.top <= point.y && band.left <= point.x && point.x < band.right;
    });
}

bool TeRegionMeetsRect(const TEREGION& region, const TERECT& rect)
{
    const TERECT bounds = TeRegionBounds(region);
    return rect.x < TeRight(bounds) && bounds.x < TeRight(rect) && rect.y < TeBottom(bounds) &&
           bounds.y < TeBottom(rect);
}

bool TeRegionEqual(const TEREGION& a, const TEREGION& b)
{
    // Frames aren't compared, and the grid doesn't matter when neither region has bands.
    return a.bands == b.bands && (a.grid == b.grid || a.bands.empty());
}
