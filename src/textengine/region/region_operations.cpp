/*
 * Combines two regions by sweeping both from top to bottom in slices within which neither changes.
 * In a slice, the edges of both rows are passed from left to right, and the bits of the operation
 * decide whether the stretch behind an edge belongs to the result. The result is built apart and
 * moved into place last, so it may replace an input that is still being read.
 */
#include "textengine/region/region_operations.h"

#include "textengine/arithmetic.h"

#include <algorithm>

namespace
{

// Which places belong to the result: bit 0 those in neither region, bit 1 in the first only, bit 2
// in the second only, bit 3 in both.
enum OPERATION : uint32_t { SUBTRACT = 2, XOR = 6, INTERSECT = 8, UNION = 14 };

// SUBTRACT is binary 0010, so only place 1 answers true. No operation has bit 0, so a span is
// closed at the latest where both regions end.
constexpr bool Belongs(OPERATION operation, uint32_t place)
{
    return operation >> place & 1;
}

// The left and right edges of the bands of a row, from left to right.
struct EDGES {
    std::span<const TEBAND> row;
    // Odd while the sweep is inside a band, even while it is outside.
    size_t passed = 0;

    int64_t Next() const
    {
        if (passed == 2 * row.size()) return INT64_MAX;
        const TEBAND& band = row[passed / 2];
        return passed % 2 ? band.right : band.left;
    }
    void Pass(int64_t x)
    {
        // Touching bands have two edges at one x, and passing both keeps the sweep inside.
        // INT64_MAX must not be passed, as the count would run beyond the row.
        while (Next() == x)
            ++passed;
    }
};

void CombineRow(OPERATION operation, EDGES a, EDGES b, std::vector<TESPAN>& spans)
{
    spans.clear();
    uint32_t place = 0;
    while (true) {
        const int64_t x = std::min(a.Next(), b.Next());
        if (x == INT64_MAX) return;
        a.Pass(x);
        b.Pass(x);
        const uint32_t next = a.passed % 2 + b.passed % 2 * 2;
        const bool was = Belongs(operation, place), is = Belongs(operation, next);
        // Only UNION carries a span on across an edge. Of 0 to 10 and 10 to 20, XOR makes two
        // touching spans, UNION a single one from 0 to 20.
        const bool isOneSpan = was && is && operation == UNION;
        if (was && !isOneSpan) spans.back().right = int32_t(x);
        if (is && !isOneSpan) spans.push_back({int32_t(x), int32_t(x)});
        place = next;
    }
}

// The frame keeps its upper and lower edge where they lie in the outermost rows.
TERECT FitFrame(const TEREGION& region, int64_t top, int64_t bottom)
{
    if (region.bands.empty()) return {};
    const TERECT bounds = TeRegionBounds(region);
    // With a grid of 10 and bands from 0 to 40, a top of 7 stays, while 13 becomes 0.
    if (top < bounds.y || top > int64_t(bounds.y) + region.grid) top = bounds.y;
    const int64_t lowest = TeBottom(bounds);
    if (bottom < lowest - region.grid || bottom > lowest) bottom = lowest;
    return {bounds.x, TeSaturate(top), bounds.width, TeSaturate(bottom - top)};
}

TESTATUS Combine(OPERATION operation, const TEREGION& a, const TEREGION& b, TEREGION& result)
{
    if (a.grid != b.grid) return TE_ERR_ARG;
    TEREGION combined{a.grid, {}, {}};
    std::vector<TESPAN> spans;
    std::span<const TEBAND> rowA = TeRegionRowAt(a, INT32_MIN), rowB = TeRegionRowAt(b, INT32_MIN);
    int32_t y = INT32_MIN;
    while (!rowA.empty() || !rowB.empty()) {
        const int32_t topA = rowA.empty() ? INT32_MAX : std::max(y, rowA[0].top);
        const int32_t topB = rowB.empty() ? INT32_MAX : std::max(y, rowB[0].top);
        const int32_t top = std::min(topA, topB);
        // A row that begins further down ends the slice at its top: a from 0 to 30 and b from 10
        // to 20 give slices 0 to 10, 10 to 20 and 20 to 30. A region that is used up stands at
        // INT32_MAX, so its missing row isn't touched.
        const int32_t endA = topA > top ? topA : rowA[0].bottom;
        const int32_t endB = topB > top ? topB : rowB[0].bottom;
        y = std::min(endA, endB);
        CombineRow(operation, {topA > top ? std::span<const TEBAND>() : rowA},
                   {topB > top ? std::span<const TEBAND>() : rowB}, spans);
        TeRegionAddRows(combined, top, y, spans);
        if (!rowA.empty() && rowA[0].bottom == y) rowA = TeRegionNextRow(a, rowA);
        if (!rowB.empty() && rowB[0].bottom == y) rowB = TeRegionNextRow(b, rowB);
    }

    // SUBTRACT keeps the upper and lower edge of a; the other operations take b into account.
    int64_t top = a.frame.y, bottom = TeBottom(a.frame);
    if (operation == INTERSECT) {
        top = std::max(a.frame.y, b.frame.y);
        bottom = std::min(bottom, TeBottom(b.frame));
    } else if (operation != SUBTRACT) {
        const TERECT both = TeRectUnion(a.frame, b.frame);
        top = both.y;
        bottom = TeBottom(both);
    }
    combined.frame = FitFrame(combined, top, bottom);
    result = std::move(combined);
    return TE_OK;
}

} // namespace

TESTATUS TeRegionIntersect(const TEREGION& a, const TEREGION& b, TEREGION& result)
{
    return Combine(INTERSECT, a, b, result);
}

TESTATUS TeRegionUnion(const TEREGION& a, const TEREGION& b, TEREGION& result)
{
    return Combine(UNION, a, b, result);
}

TESTATUS TeRegionSubtract(const TEREGION& a, const TEREGION& b, TEREGION& result)
{
    return Combine(SUBTRACT, a, b, result);
}

TESTATUS TeRegionXor(const TEREGION& a, const TEREGION& b, TEREGION& result)
{
    return Combine(XOR, a, b, result);
}
