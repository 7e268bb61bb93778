// Rows of pixels tell what steep strokes lack, and columns what flat ones do.
#include "engine/device/thin_fills.h"

#include "engine/device/output_device.h"
#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/shapes/shape_record.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <utility>
#include <vector>

namespace
{

using OUTLINES = std::vector<std::vector<POINT>>;

struct CROSSING {        // of a row and an edge
    int32_t row, column; // of the first pixel on its right
    const POINT *from, *to;
};

struct SPAN {
    int32_t row, first, end; // without a pixel where a stroke lies between two
};

bool AreThin(const SHAPELIST& shapes)
{
    constexpr double kThin = 2, kLongest = 1 << 16;
    double length = 0, area = 0, largest = 0; // twice the areas, of which the others may be holes
    for (const SHAPEREC& shape : shapes.shapes) {
        if (!shape.closed || shape.points.empty()) return false;
        POINT last = shape.points.back();
        double covered = 0;
        for (const POINT point : shape.points) {
            covered += double(last.x) * point.y - double(last.y) * point.x;
            length += std::abs(double(point.x) - last.x) + std::abs(double(point.y) - last.y);
            last = point;
        }
        area += std::abs(covered);
        largest = std::max(largest, std::abs(covered));
    }
    return length < kLongest && 2 * largest - area <= kThin * length;
}

bool HaveWayBack(const SHAPELIST& shapes)
{
    using PLACE = std::array<int32_t, 2>;
    std::vector<std::pair<PLACE, PLACE>> lines;
    for (const SHAPEREC& shape : shapes.shapes) {
        if (shape.points.empty()) continue;
        PLACE last{shape.points.back().x, shape.points.back().y};
        for (const POINT point : shape.points) {
            const PLACE next{point.x, point.y};
            if (next != last) lines.push_back(std::minmax(last, next));
            last = next;
        }
    }
    std::ranges::sort(lines);
    return std::ranges::adjacent_find(lines) != lines.end();
}

std::vector<CROSSING> FindCrossings(const OUTLINES& outlines)
{
    constexpr double kSamePlace = 1e-9;
    std::vector<CROSSING> crossings;
    for (const std::vector<POINT>& outline : outlines) {
        const POINT* from = &outline.back();
        for (const POINT& to : outline) {
            const auto [top, bottom] = std::minmax(from->y, to.y);
            const double slope = double(to.x - from->x) / (to.y - from->y);
            for (int32_t row = top; row < bottom; ++row) {
                const double column = from->x + slope * (row - from->y);
                crossings.push_back({row, int32_t(std::ceil(column - kSamePlace)), from, &to});
            }
            from = &to;
        }
    }
    std::ranges::sort(crossings, {}, [](const CROSSING& crossing) {
        return std::pair(crossing.row, crossing.column);
    });
    return crossings;
}

// Tips end where they do, and flat strokes are steep in columns.
bool IsStroke(const CROSSING& left, const CROSSING& right)
{
    const auto isSteep = [](const CROSSING& edge) {
        return std::abs(edge.to->x - edge.from->x) <= std::abs(edge.to->y - edge.from->y);
    };
    const auto isTip = [](const CROSSING& edge, const CROSSING& next) {
        return edge.to == next.from && (edge.to->y == edge.row || edge.to->y == edge.row + 1);
    };
    return isSteep(left) && isSteep(right) && !isTip(left, right) && !isTip(right, left);
}

// Strokes side by side keep a pixel between them.
std::vector<SPAN> FindSpans(const OUTLINES& outlines, bool isWinding)
{
    const auto goesDown = [](const CROSSING& edge) { return edge.from->y < edge.to->y; };
    const std::vector<CROSSING> crossings = FindCrossings(outlines);
    std::vector<SPAN> spans;
    for (auto right = crossings.begin(); right != crossings.end(); ++right) {
        const auto left = right;
        for (int depth = 1; depth > 0;)
            depth += goesDown(*++right) == goesDown(*left) && isWinding ? 1 : -1;
        const SPAN span{left->row, left->column, right->column};
        const bool hasPixels = span.first < span.end;
        if (!spans.empty() && spans.back().row == span.row &&
            std::max(spans.back().end, spans.back().first + 1) >= span.first) {
            if (hasPixels) spans.back().end = span.end;
        } else if (hasPixels || IsStroke(*left, *right)) {
            spans.push_back(span);
        }
    }
    return spans;
}

bool HasPixel(const std::vector<SPAN>& rows, int32_t x, int32_t y)
{
    const auto getStart = [](const SPAN& span) { return std::pair(span.row, span.first); };
    const auto next = std::ranges::upper_bound(rows, std::pair(y, x), {}, getStart);
    return next != rows.begin() && next[-1].row == y &&
           x < std::max(next[-1].end, next[-1].first + 1);
}

} // namespace

void GreJoinStrokes(SHAPELIST& shapes, const SHAPELIST& exact, COutputDevice& device,
                    bool isWinding)
{
    if (!AreThin(shapes) || HaveWayBack(exact)) return;
    RECT bounds = kEmptyRect;
    ShapeListGetBounds(shapes, bounds);
    if (!GeoRectsTouch(bounds, GeoBoundsOf(device.GetClipBox()))) return;
    OUTLINES outlines;
    for (const SHAPEREC& shape : shapes.shapes) {
        POINTBUF outline;
        if (!device.AppendOutline(shape, outline)) return;
        std::vector<POINT>& points = outline.points;
        if (points.size() > 1 && points.front() == points.back()) points.pop_back();
        if (!points.empty()) outlines.push_back(std::move(points));
    }
    const auto addPixel = [&](int32_t x, int32_t y) {
        const POINT corners[] = {{x, y}, {x, y + 1}, {x + 1, y + 1}, {x + 1, y}};
        shapes.shapes.push_back(ShapeInitPoints(SHAPE_POLYLINE, corners, true));
    };
    const std::vector<SPAN> rows = FindSpans(outlines, isWinding);
    for (const auto& [y, x, end] : rows)
        if (x == end) addPixel(x, y);
    for (std::vector<POINT>& outline : outlines) {
        for (POINT& point : outline)
            std::swap(point.x, point.y);
    }
    for (const auto& [x, y, end] : FindSpans(outlines, isWinding)) {
        if (y == end && !HasPixel(rows, x, y)) addPixel(x, y);
    }
}
