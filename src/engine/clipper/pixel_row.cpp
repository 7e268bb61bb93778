// Boundaries of both rows are met from left to right; an odd count of them means "inside".
#include "engine/clipper/pixel_row.h"

#include <algorithm>

void RowAppendCombined(PIXELROW& out, PIXELROWVIEW a, PIXELROWVIEW b, CLIPOPERATION operation)
{
    constexpr uint32_t kOnlyInB = 0b0010;
    const bool staysInA = !(operation & kOnlyInB);
    size_t i = 0, k = 0;
    if (staysInA) {
        if (a.empty()) return;
        // Boundaries of b to the left of a's first one are skipped but stay counted: with a = {5,
        // 8} and b = {2, 9}, k starts at 1, which is odd, so the walk begins inside b.
        k = size_t(std::lower_bound(b.begin(), b.end(), a[0]) - b.begin());
    }
    bool inside = false;
    while (i < a.size() || (k < b.size() && !staysInA)) {
        const int32_t nextA = i < a.size() ? a[i] : INT32_MAX;
        const int32_t nextB = k < b.size() ? b[k] : INT32_MAX;
        const int32_t column = std::min(nextA, nextB);
        i += nextA == column;
        k += nextB == column;
        const bool stays = operation >> ((i & 1) * 2 + (k & 1)) & 1;
        if (stays != inside) out.push_back(column);
        inside = stays;
    }
}

// Stretches that touch the new one join it.
void RowCover(PIXELROW& row, int32_t first, int32_t end)
{
    const auto from = std::lower_bound(row.begin(), row.end(), first);
    const auto to = std::upper_bound(from, row.end(), end);
    int32_t boundaries[2];
    size_t count = 0;
    // A border of the new stretch is kept only where it lies outside the old ones, with an even
    // count before it. Covering 4 to 9 in {2, 6} drops the 4, keeps the 9 and leaves {2, 9}.
    if ((from - row.begin()) % 2 == 0) boundaries[count++] = first;
    if ((to - row.begin()) % 2 == 0) boundaries[count++] = end;
    row.insert(row.erase(from, to), boundaries, boundaries + count);
}
