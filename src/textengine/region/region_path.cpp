/*
 * Turns closed outlines into rows by scanning them at the grid lines. Curves are first replaced by
 * straight pieces, and pieces that aren't level become edges sorted by their tops. The scan takes
 * in the edges it has reached, drops those it has passed and pairs the rest from left to right,
 * with the inside between the two of a pair. This needs an even number of edges at each line,
 * which is why heights at corners are shared out with care.
 */
#include "textengine/region/region_path.h"

#include <algorithm>
#include <array>

namespace
{

struct EDGE {
    int64_t top, bottom; // the heights at which it counts, both included
    int64_t upperX, width, height;
    int64_t x = 0; // at the row that is scanned

    void MoveTo(int64_t y)
    {
        // Computed in double because the product can exceed 64 bits. The height is never 0, since
        // level pieces make no edge.
        x = upperX + int64_t(double(width) * double(y - top) / double(height));
    }
};

bool EndsPiece(const TEPATHPOINT& point)
{
    return point.kind == TE_PT_BREAK || point.kind == TE_PT_END;
}

// The height at which the outline goes on behind a point, when that differs from the point's own.
// `closing` is the one behind the start of its piece.
int32_t HeightBehind(std::span<const TEPATHPOINT> path, size_t point, int32_t closing)
{
    for (; !EndsPiece(path[point]); ++point) {
        if (path[point + 1].y != path[point].y) return path[point + 1].y;
    }
    return closing;
}

int32_t HeightBehindStart(std::span<const TEPATHPOINT> path, size_t start)
{
    size_t point = start + 1;
    while (path[point].y == path[point - 1].y && !EndsPiece(path[point]))
        ++point;
    return path[point].y;
}

// Where the outline passes a corner on its way up or down, the height of the corner belongs to one
// of the two edges only; where it turns back, to both or to none.
std::vector<EDGE> MakeEdges(std::span<const TEPATHPOINT> path)
{
    std::vector<EDGE> edges;
    int32_t closing = path[0].y;
    for (size_t i = 0; i + 1 < path.size(); ++i) {
        const TEPATHPOINT &from = path[i], &to = path[i + 1];
        if (EndsPiece(from)) continue;
        // The last corner of a piece is its start again, so the height that follows it is looked
        // up ahead, at the beginning of the piece.
        if (from.kind == TE_PT_START) closing = HeightBehindStart(path, i);
        if (from.y == to.y) continue;
        const int32_t next = HeightBehind(path, i + 1, closing);
        const bool isDown = from.y < to.y;
        const TEPATHPOINT &upper = isDown ? from : to, &lower = isDown ? to : from;
        EDGE edge{upper.y, lower.y, upper.x, int64_t(lower.x) - upper.x,
                  int64_t(lower.y) - upper.y};
        // Going down over 0, 10 and 20, the first edge ends at 9 and the second begins at 10;
        // going up, the lower edge begins at 11. Otherwise a scan at 10 would find two edges on
        // this side and pair the wrong ones.
        if (isDown && next > to.y) --edge.bottom;
        if (!isDown && next < to.y) ++edge.top;
        edge.x = edge.upperX;
        edges.push_back(edge);
    }
    std::ranges::stable_sort(edges, [](const EDGE& a, const EDGE& b) {
        return a.top != b.top ? a.top < b.top : a.x < b.x;
    });
    return edges;
}

TERECT BoundingBox(std::span<const TEPATHPOINT> points)
{
    const auto [left, right] = std::ranges::minmax(points, {}, &TEPATHPOINT::x);
    const auto [top, bottom] = std::ranges::minmax(points, {}, &TEPATHPOINT::y);
    return {left.x, top.y, TeSaturate(int64_t(right.x) - left.x),
            TeSaturate(int64_t(bottom.y) - top.y)};
}

// Point k of 16 on a Bezier segment: the four Bernstein weights add up to 65536.
int32_t BezierCoordinate(const std::array<int32_t, 4>& values, uint32_t k)
{
    const uint32_t weights[4] = {(16 - k) * (16 - k) * (16 - k), 3 * k * (16 - k) * (16 - k),
                                 3 * k * k * (16 - k), k * k * k};
    std::array<int32_t, 4> whole;
    std::ranges::transform(values, whole.begin(), [](int32_t value) { return value >> 16; });
    // Subtracting a negative minimum lets the sum run unsigned. The differences are at most 65535
    // and the weights add up to 65536, so it fits 32 bits. Whole values 0, 0, 16 and 16 give 8 at
    // k = 8.
    const int32_t least = std::min(std::ranges::min(whole), 0);
    uint32_t sum = 0;
    for (int i = 0; i < 4; ++i)
        sum += 16 * weights[i] * uint32_t(whole[i] - least);
    return (int32_t(sum >> 16) + least) * 65536;
}

bool StartsCurve(std::span<const TEPATHPOINT> path, size_t i)
{
    // The segment also needs the point before the two control points and the one after them.
    return i > 0 && i + 2 < path.size() && path[i].kind == TE_PT_CURVE &&
           path[i + 1].kind == TE_PT_CURVE;
}

} // namespace

TESTATUS TeRegionFromPath(TEREGION& region, std::span<const TEPATHPOINT> path)
{
    if (path.empty() || path.back().kind != TE_PT_END) return TE_ERR_ARG;
    region = {region.grid, {}, {}};
    if (path.size() == 1) return TE_OK;
    const TEPATH flat = TeFlattenPath(path);
    const std::vector<EDGE> edges = MakeEdges(flat);
    // The last point is left out because in a closed outline it repeats the start of its piece.
    region.frame = BoundingBox(std::span(flat).first(flat.size() - 1));
    if (edges.empty()) return TE_OK;

    std::vector<EDGE> active;
    std::vector<TESPAN> spans;
    size_t bandCount = 0;
    auto next = edges.begin();
    const int64_t lowest = TeBottom(region.frame);
    // A row takes the shape found at its top line. With a grid of 10, a rectangle from 5 to 25 has
    // no edges at 0 and two at 10 and 20, so its rows cover 10 to 30.
    for (int64_t y = TeRoundToGrid(next->top, region.grid, -1); y <= lowest; y += region.grid) {
        for (; next != edges.end() && next->top <= y; ++next)
            active.push_back(*next);
        // Comes after the adding, so that edges too short to reach a grid line are dropped unused.
        std::erase_if(active, [&](const EDGE& edge) { return edge.bottom < y; });
        for (EDGE& edge : active)
            edge.MoveTo(y);
        std::ranges::stable_sort(active, {}, &EDGE::x);

        // Counts before rows are merged, since a file holds one band for each row and span. A row
        // without spans counts as one.
        bandCount += std::max<size_t>(1, active.size() / 2);
        if (bandCount > size_t(TE_MAX_BANDS)) return TeRegionFromRect(region, TERECT(region.frame));
        spans.clear();
        for (size_t i = 0; i + 1 < active.size(); i += 2) {
            const int32_t left = int32_t(active[i].x), right = int32_t(active[i + 1].x);
            if (!spans.empty() && spans.back().right == left) {
                spans.back().right = right;
            } else if (left < right) {
                spans.push_back({left, right});
            }
        }
        TeRegionAddRows(region, TeSaturate(y), TeSaturate(y + region.grid), spans);
        // An edge without a partner ends the scan, but the row has already been added with the
        // pairs it has.
        if (active.size() % 2 != 0) return TE_ERR_NOTFOUND;
    }
    return TE_OK;
}

TEPATH TeFlattenPath(std::span<const TEPATHPOINT> path)
{
    TEPATH flat;
    flat.reserve(path.size());
    for (size_t i = 0; i < path.size(); ++i) {
        if (!StartsCurve(path, i)) {
            flat.push_back(path[i]);
            continue;
        }
        const std::span<const TEPATHPOINT, 4> curve(&path[i - 1], 4);
        // Only the 15 points in between are computed, as both ends of the segment are points of
        // the path itself.
        for (uint32_t k = 1; k < 16; ++k) {
            flat.push_back({BezierCoordinate({curve[0].x, curve[1].x, curve[2].x, curve[3].x}, k),
                            BezierCoordinate({curve[0].y, curve[1].y, curve[2].y, curve[3].y}, k),
                            TE_PT_LINE});
        }
        ++i;
    }
    return flat;
}

TESTATUS TeRegionFromPathRotated(TEREGION& region, std::span<const TEPATHPOINT> path, TEMODE mode,
                                 int32_t extent)
{
    TEPATH rotated(path.begin(), path.end());
    // Control points turn like all others, because turning them turns the curve. The extent is
    // combined with the coordinates as they are, so it must be in the same units.
    for (TEPATHPOINT& point : rotated) {
        const POINT turned = TeRotatePointIn({point.x, point.y}, mode, extent);
        point.x = turned.x;
        point.y = turned.y;
    }
    return TeRegionFromPath(region, rotated);
}
