// In each row that an edge meets it has a first pixel on its right. A thread that is pulled tight
// between the edge and these pixels covers the same ones as the edge, and bends at a few of them
// only, however long the edge is.
#include "engine/styles/strokes/pixel_corners.h"

#include <algorithm>

namespace
{

constexpr int32_t kPixel = 1 << kPixelFractionBits;

struct EDGE {
    EDGE(POINT high, POINT low)
        : high(high), dx(int64_t{low.x} - high.x), dy(int64_t{low.y} - high.y),
          slope(double(dx) / double(dy))
    {
    }

    POINT FindPixel(int32_t row) const // the first one on its right
    {
        constexpr double kSamePlace = 1e-7;
        const double x = (high.x + slope * (double(row) * kPixel - high.y)) / kPixel - kSamePlace;
        const auto whole = int32_t(x);
        return {whole < x ? whole + 1 : whole, row};
    }

    // How far a pixel lies from it along the row, in parts of which a pixel has `dy`.
    int64_t GetDistance(POINT pixel) const
    {
        const int64_t x = int64_t{pixel.x} * kPixel - high.x;
        const int64_t y = int64_t{pixel.y} * kPixel - high.y;
        return std::max<int64_t>(x * dy - y * dx, 0) / kPixel;
    }

    POINT high;
    int64_t dx, dy; // from there to its lower end
    double slope;
};

// From one pixel to another, and by how much that leads away from the edge.
struct STEP {
    void Add(const STEP& other, int64_t times)
    {
        rows += other.rows * times;
        columns += other.columns * times;
        distance += other.distance * times;
    }

    int64_t rows, columns, distance;
};

class CCornerFinder
{
public:
    CCornerFinder(const PIXELBOX& visible, std::vector<POINT>& corners)
        : visible(visible), corners(corners)
    {
    }

    void AddEdge(POINT from, POINT to)
    {
        const int32_t way = from.y < to.y ? 1 : -1;
        const POINT high = way > 0 ? from : to, low = way > 0 ? to : from;
        const int32_t top = GetRow(high.y), end = GetRow(low.y), rows = end - top;
        if (rows == 0) return;
        const EDGE edge(high, low);
        const POINT first = edge.FindPixel(way > 0 ? top : end - 1);
        // Rows count from their upper end, so that an edge that goes up begins a row lower.
        if (way < 0 && (corners.empty() || corners.back().y != end)) AddCorner({first.x, end});
        AddCorner(first);
        constexpr int32_t kFewRows = 6; // one after the other is faster then
        if (rows <= kFewRows) {
            for (int32_t i = 1; i < rows; ++i)
                AddCorner(edge.FindPixel(first.y + i * way));
            return;
        }
        const POINT last = edge.FindPixel(first.y + (rows - 1) * way);
        if (LiesAside(first, last)) return AddCorner(last);
        thread.clear();
        Approach(edge, first, rows, way);
        for (const POINT& corner : thread)
            AddCorner(corner);
        thread.assign(1, last);
        Approach(edge, last, rows, -way);
        for (; !thread.empty(); thread.pop_back()) {
            if ((thread.back().y - corners.back().y) * way > 0) AddCorner(thread.back());
        }
    }

private:
    // The first one that isn't above.
    static int32_t GetRow(int32_t y) { return (y + kPixel - 1) >> kPixelFractionBits; }

    // Out of sight it doesn't matter how an edge gets from its first pixel to its last one.
    bool LiesAside(POINT a, POINT b) const
    {
        return std::max(a.x, b.x) < visible.left || std::min(a.x, b.x) > visible.right ||
               std::max(a.y, b.y) < visible.top || std::min(a.y, b.y) > visible.bottom;
    }

    // Follows the thread from one end of the edge to the pixel closest to it, by steps that come
    // nearer and don't cross it. They are found as fractions are that come ever closer to a number:
    // `near` crosses the edge until enough of `far`, which leads away, is added.
    void Approach(const EDGE& edge, POINT pixel, int32_t rows, int32_t way)
    {
        const int64_t dx = edge.dx * way, columns = dx / edge.dy - (dx % edge.dy < 0);
        STEP near{1, columns, columns * edge.dy - dx}, far{0, 1, edge.dy};
        int64_t distance = edge.GetDistance(pixel), rowsLeft = rows - 1;
        while (near.rows <= rowsLeft) {
            const int64_t beyond = -(distance + near.distance);
            if (beyond > 0) {
                const int64_t enough = (beyond - 1) / far.distance + 1;
                near.Add(far, std::min(enough, -near.distance / far.distance));
                if (distance + near.distance < 0)
                    far.Add(near, (far.distance - 1) / -near.distance);
                continue;
            }
            int64_t times = rowsLeft / near.rows;
            if (near.distance < 0) times = std::min(times, distance / -near.distance);
            pixel.x += int32_t(near.columns * times);
            pixel.y += int32_t(near.rows * times) * way;
            distance += near.distance * times;
            rowsLeft -= near.rows * times;
            thread.push_back(pixel);
            if (near.distance == 0) return;
        }
    }

    // Where an edge goes on with the same step, it needs no corner.
    void AddCorner(POINT point)
    {
        const POINT last = corners.empty() ? POINT{0, 0} : corners.back();
        const POINT step{point.x - last.x, point.y - last.y};
        if (step == lastStep && corners.size() > 1) {
            corners.back() = point;
        } else if (corners.empty() || point != last) {
            corners.push_back(point);
            lastStep = step;
        }
    }

    const PIXELBOX visible;
    std::vector<POINT>& corners;
    std::vector<POINT> thread; // from one end of the edge
    POINT lastStep{0, 0};
};

} // namespace

void StrokeFindPixelCorners(std::span<const POINT> fine, const PIXELBOX& visible,
                            std::vector<POINT>& corners)
{
    corners.clear();
    corners.reserve(2 * fine.size());
    CCornerFinder finder(visible, corners);
    for (size_t i = 0; i < fine.size(); ++i)
        finder.AddEdge(fine[i > 0 ? i - 1 : fine.size() - 1], fine[i]);
}
