// An area that text flows into: the inside of a shape, cut into rows of one height, the grid. Rows
// that look alike and follow each other are kept together, so a rectangle is one band however high
// it is. What is made once and handed to a block never changes.
#pragma once

#include "textengine/engine_types.h"

#include <cstdint>
#include <span>
#include <vector>

struct TESPAN { // from left up to right, which lies outside
    int32_t left = 0, right = 0;

    bool operator==(const TESPAN&) const = default;
};

struct TEBAND : TESPAN {
    int32_t top = 0, bottom = 0; // bands that share a row share both

    bool operator==(const TEBAND&) const = default;
};

struct TEREGION {
    int32_t grid = 1053;
    TERECT frame;              // the area's own box; its edges may lie inside the outermost rows
    std::vector<TEBAND> bands; // sorted by top, then by left; never empty ones, none over another
};

// So many bands of one row each a file can hold.
constexpr int32_t TE_MAX_BANDS = 32767;

// ---- the grid ----
constexpr int64_t TeRoundToGrid(int64_t value, int32_t grid, int direction) // -1 down, 1 up
{
    const int64_t below = value - (value % grid + grid) % grid;
    return direction < 0 || below == value ? below : below + grid;
}
int64_t TeRoundToNearestGrid(int64_t value, int32_t grid); // half a row goes away from zero

// ---- making regions ----
// All rows that the rectangle touches. TE_ERR_NOMEM when it touches none: the region stays as it
// was.
TESTATUS TeRegionFromRect(TEREGION& region, const TERECT& rect);
void TeRegionOffset(TEREGION& region, int32_t dx, int32_t dy); // by whole rows
// Adds the spans of further rows, which lie below all others.
void TeRegionAddRows(TEREGION& region, int32_t top, int32_t bottom, std::span<const TESPAN> spans);
// As the lines of vertical text see it, which run down, in a block of this width. One of very many
// bands becomes its frame.
TEREGION TeRegionTurned(const TEREGION& region, int32_t blockWidth);

// ---- questions ----
// The bands side by side in the first rows that end below y, and those of the rows after them.
std::span<const TEBAND> TeRegionRowAt(const TEREGION& region, int64_t y);
std::span<const TEBAND> TeRegionNextRow(const TEREGION& region, std::span<const TEBAND> row);

TERECT TeRegionBounds(const TEREGION& region); // of its bands
bool TeRegionContainsPoint(const TEREGION& region, POINT point);
bool TeRegionMeetsRect(const TEREGION& region, const TERECT& rect); // its bounds do
bool TeRegionEqual(const TEREGION& a, const TEREGION& b);
