// Every row lies between two edges. These are thin lines as displays draw them, so that an image
// fills exactly the outline around it. Rows are found one by one, in any order.
#include "engine/turned_place.h"

#include "geometry/points/rectangles.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>

namespace
{

// Two corners then lie at most 2^30 apart, so the largest products in FindRun, twice a width times
// a row, stay near 2^61.
constexpr int32_t kFarthest = 1 << 29; // of corners, so that products of distances fit in 64 bits

} // namespace

// The corners come as top left, bottom left, bottom right and top right of the part. Each edge
// keeps its two ends with the image pixels that belong there, and FindRow reads both from it.
CTurnedPlace::CTurnedPlace(const std::array<POINT, 4>& ends, const PIXELBOX& part, POINT origin)
    : corners(ends), part(part), origin(origin)
{
    for (POINT& corner : corners) {
        corner = {std::clamp(corner.x, -kFarthest, kFarthest),
                  std::clamp(corner.y, -kFarthest, kFarthest)};
    }
    box = GeoPixelsUnder(GeoPointsBounds(corners));
    const std::array<POINT, 4> sources{{{part.left, part.top},
                                        {part.left, part.bottom},
                                        {part.right, part.bottom},
                                        {part.right, part.top}}};
    constexpr size_t kRound[] = {0, 3, 2, 1, 0};
    for (size_t i = 0; i < edges.size(); ++i) {
        size_t upper = kRound[i], lower = kRound[i + 1];
        // Every edge runs downwards from here on, its image ends swapped along with it; FindRun
        // and FindShare count rows from the top.
        if (corners[upper].y > corners[lower].y) std::swap(upper, lower);
        edges[i] = {corners[upper], corners[lower], sources[upper], sources[lower]};
    }
}

SIZE CTurnedPlace::GetSize() const
{
    const auto& [topLeft, bottomLeft, bottomRight, topRight] = corners;
    const auto measure = [](POINT from, POINT to, POINT otherFrom, POINT otherTo, int64_t first,
                            int64_t last) {
        const double length =
            std::max(std::hypot(double(to.x) - from.x, double(to.y) - from.y),
                     std::hypot(double(otherTo.x) - otherFrom.x, double(otherTo.y) - otherFrom.y));
        // The longer of two opposite sides counts, but no more than the image has: sides of 300
        // and 280 over columns 0 to 99 give 99 + 1 = 100.
        return int32_t(std::min(std::round(length), double(std::abs(last - first)))) + 1;
    };
    return {measure(topLeft, topRight, bottomLeft, bottomRight, part.left, part.right),
            measure(topLeft, bottomLeft, topRight, bottomRight, part.top, part.bottom)};
}

int32_t CTurnedPlace::GetBlockSize() const
{
    const auto times = [](int32_t first, int32_t last, int32_t sourceFirst, int32_t sourceLast) {
        return uint32_t(last - first) / uint32_t(std::max(std::abs(sourceLast - sourceFirst), 1));
    };
    const uint32_t enlarged = std::min(times(box.left, box.right, part.left, part.right),
                                       times(box.top, box.bottom, part.top, part.bottom));
    if (enlarged < 4) return 1;
    // From 4 to 7 times the shift would give 1, hence the case of its own. From 8 to 15 it gives
    // 2, and 20, with a bit width of 5, gives 4.
    return enlarged < 8 ? 2 : 1 << (std::bit_width(enlarged) - 3);
}

CTurnedPlace::RUN CTurnedPlace::FindRun(const EDGE& edge, int32_t y)
{
    const int64_t width = std::abs(int64_t(edge.bottom.x) - edge.top.x);
    const int64_t height = int64_t(edge.bottom.y) - edge.top.y, row = int64_t(y) - edge.top.y;
    int64_t first, last;
    // A steep edge has one pixel in each row, at the nearest column. FindRow passes edges that
    // cross the row, so the height is at least 1 here.
    if (height >= width) {
        first = last = (2 * width * row + height) / (2 * height);
    } else {
        // The first column whose nearest row is the wanted one, so a run ends just before the next
        // begins. An edge 6 wide and 2 high has columns 0 to 1, 2 to 4 and 5 to 6.
        const auto firstOf = [&](int64_t wanted) {
            return wanted == 0 ? 0 : (width * (2 * wanted - 1) + 2 * height - 1) / (2 * height);
        };
        first = firstOf(row);
        last = std::min(firstOf(row + 1) - 1, width);
    }
    const int direction = edge.bottom.x < edge.top.x ? -1 : 1;
    // On an edge that leans left, `first` lies right of `last`, which is why FindRow compares all
    // four ends.
    return {int32_t(edge.top.x + direction * first), int32_t(edge.top.x + direction * last)};
}

// How far down its edge, from 0 to 1, the end of a row lies.
double CTurnedPlace::FindShare(const EDGE& edge, POINT end)
{
    const double width = double(edge.bottom.x) - edge.top.x;
    const double height = double(edge.bottom.y) - edge.top.y;
    const double share = std::abs(width) > height ? (double(end.x) - edge.top.x) / width
                                                  : (double(end.y) - edge.top.y) / height;
    return std::clamp(share, 0.0, 1.0);
}

bool CTurnedPlace::FindRow(int32_t y, TURNEDROW& row) const
{
    // The last row has no edges of its own: those that end on it bound it.
    const int32_t crossed = std::min(y, box.bottom - 1);
    std::array<const EDGE*, 2> sides{};
    size_t count = 0;
    for (const EDGE& edge : edges) {
        // The top row belongs to an edge and the bottom row does not, so a corner between two
        // edges counts once and level edges never count.
        if (edge.top.y > crossed || edge.bottom.y <= crossed) continue;
        if (count == sides.size()) return false;
        sides[count++] = &edge;
    }
    if (count < sides.size()) return false;

    const std::array<RUN, 2> runs{FindRun(*sides[0], y), FindRun(*sides[1], y)};
    const int32_t ends[] = {runs[0].first, runs[0].last, runs[1].first, runs[1].last};
    const int32_t* const lowest = std::ranges::min_element(ends);
    row.left = *lowest;
    row.right = std::ranges::max(ends);

    const size_t left = size_t(lowest - ends) / 2;
    size_t right = 1 - left;
    // With runs of 10 to 30 and 10 to 12, the first side gives both ends of the row.
    if (std::max(runs[right].first, runs[right].last) < row.right) right = left; // at a corner
    const double leftShare = FindShare(*sides[left], {row.left, y});
    const double rightShare = FindShare(*sides[right], {row.right, y});
    const auto between = [](int32_t from, int32_t to, double share) {
        return std::llround((from + (double(to) - from) * share) *
                            (int64_t(1) << TURNEDROW::kFractionBits));
    };
    const EDGE &a = *sides[left], &b = *sides[right];
    const int64_t steps = std::max<int64_t>(int64_t(row.right) - row.left, 1);
    row.column = between(a.from.x, a.to.x, leftShare);
    row.line = between(a.from.y, a.to.y, leftShare);
    row.columnStep = (between(b.from.x, b.to.x, rightShare) - row.column) / steps;
    row.lineStep = (between(b.from.y, b.to.y, rightShare) - row.line) / steps;
    // Taken off after the steps are known: the origin shifts the start of the row but cancels out
    // of the differences.
    row.column -= int64_t{origin.x} << TURNEDROW::kFractionBits;
    row.line -= int64_t{origin.y} << TURNEDROW::kFractionBits;
    return true;
}

PIXELBOX CTurnedPlace::FindSources(const PIXELBOX& visible) const
{
    // Starts inside out, so that the first point sets every side; where no row is visible, it
    // stays that way.
    PIXELBOX sources{INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN};
    TURNEDROW row;
    for (int32_t y = visible.top; y <= visible.bottom && FindRow(y, row); ++y) {
        const int32_t left = std::max(row.left, visible.left);
        const int32_t right = std::min(row.right, visible.right);
        if (left > right) continue;
        // The image position changes evenly along a row, so the two visible ends bound all
        // between.
        const POINT ends[] = {row.SourceOf(left), row.SourceOf(right)};
        for (const POINT& end : ends) {
            sources = {std::min(sources.left, end.x), std::min(sources.top, end.y),
                       std::max(sources.right, end.x), std::max(sources.bottom, end.y)};
        }
    }
    return sources;
}
