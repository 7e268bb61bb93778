// Tracing the edges of polygons into the map of crossings.
#include "platform/drawing/polygon_spans.h"

#include "platform/drawing/thread_memory.h"

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

namespace
{

// Words of marks that the map holds at once; larger figures are traced in several bands of rows.
// Each word has 64 turns when there is winding, which needs far more memory.
constexpr int kMapWords = 1 << 17, kWindingMapWords = 1 << 14;
constexpr int kWideRow = 32; // in words

struct SCANMEMORY {
    std::vector<uint64_t> marks, used;
    std::vector<int> turns, changes;
};

template <class T> T* Reserve(std::vector<T>& memory, size_t size)
{
    if (memory.size() < size) memory.resize(size);
    return memory.data();
}

pixman_box32_t Meet(const pixman_box32_t& a, const pixman_box32_t& b)
{
    return {std::max(a.x1, b.x1), std::max(a.y1, b.y1), std::min(a.x2, b.x2), std::min(a.y2, b.y2)};
}

} // namespace

pixman_box32_t BoundsOf(std::span<const POINT> points)
{
    if (points.empty()) return {0, 0, 0, 0};
    int left = points[0].x, top = points[0].y, right = left, bottom = top;
    for (const POINT& point : points) {
        left = std::min(left, point.x);
        top = std::min(top, point.y);
        right = std::max(right, point.x);
        bottom = std::max(bottom, point.y);
    }
    return {left, top, right, bottom};
}

PolygonScan::PolygonScan(std::span<const POINT> points, std::span<const int> counts, int fillMode,
                         const pixman_box32_t& visible)
    : points(points), counts(counts), fillMode(fillMode), box(Meet(BoundsOf(points), visible))
{
    if (box.x1 >= box.x2 || box.y1 >= box.y2) {
        box = {0, 0, 0, 0};
        return;
    }
    rowWords = (box.x2 - box.x1) / 64 + 1;
    rowsAtOnce = std::clamp((fillMode == WINDING ? kWindingMapWords : kMapWords) / rowWords, 1,
                            box.y2 - box.y1);
    rowsBottom = box.y1;
    const size_t words = size_t(rowWords) * size_t(rowsAtOnce);
    SCANMEMORY& memory = ThreadMemory<SCANMEMORY>();
    marks = Reserve(memory.marks, words);
    isWide = rowWords > kWideRow;
    if (isWide) {
        rowUsedWords = (rowWords + 63) / 64;
        used = Reserve(memory.used, size_t(rowUsedWords) * size_t(rowsAtOnce));
    }
    if (fillMode == WINDING) turns = Reserve(memory.turns, words * 64);
    if (HasTallBoxes()) changes = Reserve(memory.changes, size_t(rowsAtOnce) + 2);
}

// At least two upright edges long enough to be worth the count.
bool PolygonScan::HasTallBoxes() const
{
    constexpr int64_t kTall = 16;
    if (box.y2 - box.y1 < kTall) return false;
    int found = 0;
    for (size_t i = 1; i < points.size(); ++i) {
        const int64_t height = int64_t{points[i].y} - points[i - 1].y;
        found += points[i].x == points[i - 1].x && std::abs(height) >= kTall;
    }
    return found > 1;
}

// Upright edges change the row where they begin and the one behind their end, slanted ones all
// between too.
void PolygonScan::FindChanges()
{
    const int rows = rowsBottom - rowsTop;
    std::fill_n(changes, size_t(rows) + 2, 0);
    changes[0] = 1; // first by how much each is more than the one before, then summed up
    changes[1] = -1;
    const auto change = [&](int first, int last) {
        ++changes[first];
        --changes[last + 1];
    };
    ForEachEdge([&](POINT from, POINT to) {
        const auto [top, bottom] = std::minmax(from.y, to.y);
        const int first = std::max(top, rowsTop) - rowsTop;
        const int end = std::min(bottom, rowsBottom) - rowsTop;
        if (first >= end) return;
        if (from.x != to.x) return change(first, end);
        change(first, first);
        change(end, end);
    });
    for (int row = 1; row < rows; ++row)
        changes[row] += changes[row - 1];
}

bool PolygonScan::TraceNextRows()
{
    if (rowsBottom >= box.y2) return false;
    rowsTop = rowsBottom;
    rowsBottom = std::min(box.y2, rowsTop + rowsAtOnce);
    const size_t rows = size_t(rowsBottom - rowsTop);
    if (changes) FindChanges();
    if (isWide) {
        std::fill_n(used, size_t(rowUsedWords) * rows, 0);
        fillMode == WINDING ? TraceFigures<true, true>() : TraceFigures<false, true>();
    } else {
        std::fill_n(marks, size_t(rowWords) * rows, 0);
        fillMode == WINDING ? TraceFigures<true, false>() : TraceFigures<false, false>();
    }
    return true;
}

template <bool isWinding, bool isWide> void PolygonScan::TraceFigures()
{
    ForEachEdge([this](POINT from, POINT to) { TraceEdge<isWinding, isWide>(from, to); });
}

// An edge meets the rows from its upper end to before its lower one. The mark stands at the
// crossing rounded up; `surplus` is what the rounding added, in parts of the edge's height, so that
// no row is off however long the edge.
template <bool isWinding, bool isWide> inline void PolygonScan::TraceEdge(POINT from, POINT to)
{
    int direction = 1;
    if (from.y > to.y) {
        std::swap(from, to);
        direction = -1;
    }
    const int first = std::max(from.y, rowsTop), end = std::min(to.y, rowsBottom);
    if (first >= end) return;

    const int64_t width = int64_t{to.x} - from.x;
    const uint32_t height = uint32_t(to.y) - uint32_t(from.y);
    const uint32_t distance = uint32_t(width < 0 ? -width : width);
    int64_t step = distance / height, rest = distance % height; // x moves by step + rest / height
    if (width < 0) {
        step = rest == 0 ? -step : -step - 1;
        rest = rest == 0 ? 0 : height - rest;
    }
    int64_t x = int64_t{from.x} - box.x1, surplus = 0;
    if (first > from.y) {
        const int64_t rows = int64_t{first} - from.y;
        const int64_t carried = (rows * rest + height - 1) / height;
        x += rows * step + carried;
        surplus = carried * height - rows * rest;
    }

    const int64_t lastColumn = box.x2 - box.x1;
    uint64_t* row = marks + size_t(first - rowsTop) * size_t(rowWords);
    uint64_t* rowUsed = used + size_t(first - rowsTop) * size_t(rowUsedWords);
    const bool isRepeated = changes && width == 0;
    for (int y = first; y < end; ++y, row += rowWords) {
        if (isRepeated && !changes[y - rowsTop]) {
            if constexpr (isWide) rowUsed += rowUsedWords;
            continue;
        }
        const int64_t column = std::clamp<int64_t>(x, 0, lastColumn);
        uint64_t& word = row[column >> 6];
        if constexpr (isWide) {
            uint64_t& use = rowUsed[column >> 12];
            const uint64_t bit = uint64_t{1} << (column >> 6 & 63);
            if (!(use & bit)) word = 0;
            use |= bit;
            rowUsed += rowUsedWords;
        }
        const uint64_t mark = uint64_t{1} << (column & 63);
        if constexpr (isWinding) {
            int& turn = turns[(row - marks) * 64 + column];
            turn = (word & mark ? turn : 0) + direction;
            word |= mark;
        } else {
            word ^= mark;
        }
        surplus -= rest;
        const int64_t borrow = surplus >> 63; // -1 when the crossing has passed a pixel
        surplus += height & borrow;
        x += step - borrow;
    }
}
