// The patterns, and which of their runs a line gets.
#include "engine/styles/strokes/dash_patterns.h"

#include <algorithm>

namespace
{

// The last pattern takes up all 16 places, so that a longer one needs a larger number here.
constexpr size_t kMostRuns = 16;

// A 0 follows the last run.
constexpr uint8_t DASHPATTERNS[][kMostRuns] = {
    {4, 1},
    {1, 1},
    {4, 1, 1, 1},
    {4, 1, 1, 1, 1, 1},
    {2, 1},
    {2, 1, 1, 1},
    {2, 2},
    {4, 2},
    {6, 1},
    {6, 2},
    {8, 1},
    {8, 2},
    {8, 4},
    {4, 2, 1, 2},
    {6, 1, 1, 1},
    {8, 1, 1, 1},
    {8, 1, 2, 1},
    {8, 2, 2, 2},
    {12, 6},
    {4, 2, 1, 1, 1, 2},
    {6, 1, 1, 1, 1, 1},
    {6, 1, 2, 1, 2, 1},
    {8, 2, 1, 1, 1, 2},
    {8, 1, 2, 1, 2, 1},
    {8, 2, 2, 2, 2, 2},
    {8, 2, 3, 2, 3, 2},
    {4, 1, 1, 1, 1, 1, 1, 1},
    {4, 2, 1, 1, 1, 1, 1, 2},
    {6, 1, 1, 1, 1, 1, 1, 1},
    {6, 1, 2, 1, 1, 1, 2, 1},
    {6, 1, 2, 1, 2, 1, 2, 1},
    {9, 1, 1, 1, 1, 1, 1, 1},
    {9, 2, 1, 1, 1, 1, 1, 2},
    {9, 1, 3, 1, 1, 1, 3, 1},
    {4, 1, 4, 1, 1, 1},
    {1, 1, 2, 1, 4, 1},
    {1, 1, 2, 1, 4, 1, 8, 1},
    {4, 1, 2, 1, 1, 1},
    {8, 1, 4, 1, 2, 1, 1, 1},
    {1, 1, 4, 1, 4, 1, 1, 1},
    {1, 1, 2, 1, 4, 1, 2, 1},
    {1, 1, 2, 1, 1, 1, 3, 1, 1, 1, 2, 1},
    {1, 1, 2, 3, 3, 2, 2, 1, 4, 3, 1, 1, 3, 1, 6, 3},
};

// Thin lines show these four a little differently.
struct THINPATTERN {
    // Counted from 1, as callers count, and not the index of a row.
    uint32_t pattern;
    uint8_t runs[kMostRuns];
};
// Number 19 breaks its gap of 6 into gap, dash and gap of 2 each, which keeps the period at 18.
// The others shorten only their first dash, from 9 to 8.
constexpr THINPATTERN kThinPatterns[] = {
    {19, {12, 2, 2, 2}},
    {32, {8, 1, 1, 1, 1, 1, 1, 1}},
    {33, {8, 2, 1, 1, 1, 1, 1, 2}},
    {34, {8, 1, 3, 1, 1, 1, 3, 1}},
};

// Cuts a row at its first 0: {4, 1, 0, ...} gives two runs, and a full row all 16. The answer
// points into the row itself, which must outlive it.
std::span<const uint8_t> GetRuns(std::span<const uint8_t> row)
{
    return {row.begin(), std::find(row.begin(), row.end(), 0)};
}

} // namespace

std::span<const uint8_t> DashGetWideRuns(uint32_t pattern)
{
    // Number 1 is the first row and 43 the last. Without the test for 0, the subtraction below
    // would wrap round to a huge index.
    if (pattern == 0 || pattern > std::size(DASHPATTERNS)) return {};
    return GetRuns(DASHPATTERNS[pattern - 1]);
}

std::span<const uint8_t> DashGetThinRuns(uint32_t pattern)
{
    // Numbers without a row of their own here, solid ones included, fall through to the wide runs.
    for (const THINPATTERN& thin : kThinPatterns) {
        if (thin.pattern == pattern) return GetRuns(thin.runs);
    }
    return DashGetWideRuns(pattern);
}
