// Rows of pixels tell what steep strokes lack, and columns what flat ones do.
#include "engine/device/thin_fills.h"

#include "engine/device/output_device.h"
#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/shapes/shape_record.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numeric>
#include <span>
#include <utility>
#include <vector>

namespace
{

constexpr int32_t kLongest = 1 << 16;

using OUTLINES = std::vector<std::vector<POINT>>;

// Points into the outlines, which must stay where they are while edges are in use. IsStroke also
// tells by these addresses whether two edges share a corner.
struct EDGE {
    const POINT *from, *to;
};

struct CROSSING {   // of a row and an edge
    int32_t column; // of the first pixel on its right
    const EDGE* edge;
};

struct SPAN {
    int32_t row, first, end; // without a pixel where a stroke lies between two
};

struct EXTENT {
    double length = 0, area = 0; // the area twice, and with the sign of its direction
};

// The outline must have a point. Steps sideways and steps down are added up separately: a box of
// 10 by 1 has a length of 22, and an area of 20 as it is twice the real one.
EXTENT MeasureOutline(std::span<const POINT> outline)
{
    EXTENT extent;
    POINT last = outline.back();
    for (const POINT point : outline) {
        extent.area += double(last.x) * point.y - double(last.y) * point.x;
        extent.length += std::abs(double(point.x) - last.x) + std::abs(double(point.y) - last.y);
        last = point;
    }
    return extent;
}

// False: there are lines among them, or figures that aren't made of points.
bool MeasureOutlines(const SHAPELIST& shapes, double& length, double& area)
{
    double all = 0, largest = 0; // twice the areas, of which the others may be holes
    for (const SHAPEREC& shape : shapes.shapes) {
        if (!shape.closed || shape.points.empty()) return false;
        const EXTENT own = MeasureOutline(shape.points);
        length += own.length;
        all += std::abs(own.area);
        largest = std::max(largest, std::abs(own.area));
    }
    // The largest figure less all others, as plain area: 100 with a hole of 60 gives 200 - 320 / 2
    // = 40. Many figures side by side can bring it below zero, and then they pass as thin.
    area = largest - all / 2;
    return true;
}

bool HaveWayBack(const SHAPELIST& shapes)
{
    // Without its cast to 32 bits, a negative y would fill the upper half, where x is.
    const auto getPlace = [](POINT point) { return uint64_t(point.x) << 32 | uint32_t(point.y); };
    std::vector<std::pair<uint64_t, uint64_t>> lines;
    for (const SHAPEREC& shape : shapes.shapes) {
        if (shape.points.empty()) continue;
        uint64_t last = getPlace(shape.points.back());
        for (const POINT point : shape.points) {
            const uint64_t next = getPlace(point);
            // The lesser end comes first, so a line and its way back become equal pairs, which
            // sorting puts side by side.
            if (next != last) lines.push_back(std::minmax(last, next));
            last = next;
        }
    }
    std::ranges::sort(lines);
    return std::ranges::adjacent_find(lines) != lines.end();
}

std::vector<EDGE> FindEdges(const OUTLINES& outlines)
{
    std::vector<EDGE> edges;
    for (const std::vector<POINT>& outline : outlines) {
        const POINT* from = &outline.back();
        for (const POINT& to : outline) {
            // Level edges cross no row, and VisitRows divides by the height of an edge.
            if (from->y != to.y) edges.push_back({from, &to});
            from = &to;
        }
    }
    return edges;
}

// Calls back with each row and what crosses it, from left to right.
template <class Visit> void VisitRows(const std::vector<EDGE>& edges, Visit visit)
{
    constexpr double kSamePlace = 1e-9;
    if (edges.empty()) return;
    int32_t first = INT32_MAX, end = INT32_MIN;
    for (const auto [from, to] : edges) {
        first = std::min(first, to->y);
        end = std::max(end, to->y);
    }
    std::vector<uint32_t> places(end - first + 1); // where the crossings of a row go on
    for (const auto [from, to] : edges) {
        // An edge leaves out its bottom row. Where one goes on from another, their corner so
        // counts once, and each row gets an even number of crossings, as FindSpans needs to find
        // its pairs.
        const auto [top, bottom] = std::minmax(from->y, to->y);
        for (int32_t row = top; row < bottom; ++row)
            ++places[row - first];
    }
    // Counts become starting places: 2, 4, 2, 0 turn into 0, 2, 6, 8, the last being the total.
    // Each crossing that is stored moves the place of its row on, so in the end it tells where the
    // row ends.
    std::exclusive_scan(places.begin(), places.end(), places.begin(), 0u);
    std::vector<CROSSING> crossings(places.back());
    for (const EDGE& edge : edges) {
        const POINT from = *edge.from, to = *edge.to;
        const auto [top, bottom] = std::minmax(from.y, to.y);
        const double slope = double(to.x - from.x) / (to.y - from.y);
        for (int32_t row = top; row < bottom; ++row) {
            // Rounded up below, after a tiny step to the left: a crossing that comes out as
            // 5.0000000001 still gives column 5, while 5.2 gives 6.
            const double column = from.x + slope * (row - from.y) - kSamePlace;
            const int32_t whole = int32_t(column);
            crossings[places[row - first]++] = {whole + (whole < column), &edge};
        }
    }
    auto start = crossings.begin();
    for (int32_t row = first; row < end; ++row) {
        const auto next = crossings.begin() + places[row - first];
        std::ranges::sort(start, next, {}, &CROSSING::column);
        visit(row, std::span(start, next));
        start = next;
    }
}

// Tips end where they do, and flat strokes are steep in columns.
bool IsStroke(int32_t row, const EDGE& left, const EDGE& right)
{
    const auto isSteep = [](const EDGE& edge) {
        return std::abs(edge.to->x - edge.from->x) <= std::abs(edge.to->y - edge.from->y);
    };
    // A corner that both edges share, at this row or the next, is the end of a stroke, which must
    // not grow by a pixel. Either edge may be the earlier one, so this is asked both ways.
    const auto isTip = [row](const EDGE& edge, const EDGE& next) {
        return edge.to == next.from && (edge.to->y == row || edge.to->y == row + 1);
    };
    return isSteep(left) && isSteep(right) && !isTip(left, right) && !isTip(right, left);
}

// Strokes side by side keep a pixel between them.
std::vector<SPAN> FindSpans(const OUTLINES& outlines, bool isWinding)
{
    const auto goesDown = [](const CROSSING& crossing) {
        return crossing.edge->from->y < crossing.edge->to->y;
    };
    std::vector<SPAN> spans;
    VisitRows(FindEdges(outlines), [&](int32_t row, std::span<const CROSSING> crossings) {
        // The column that has to stay free: after pixels 3 and 4 it is 5, so a span from 5 is too
        // near, and one from 6 is let in.
        int32_t taken = INT32_MIN;
        for (auto right = crossings.begin(); right != crossings.end(); ++right) {
            const auto left = right;
            // When winding, a span ends where the directions cancel out; otherwise the very next
            // crossing ends it.
            for (int depth = 1; depth > 0;)
                depth += goesDown(*++right) == goesDown(*left) && isWinding ? 1 : -1;
            const SPAN span{row, left->column, right->column};
            const bool hasPixels = span.first < span.end;
            if (span.first <= taken) {
                // Joins the span before. If that one had no pixels it has some now, and AddPixels
                // passes over it.
                if (hasPixels) taken = spans.back().end = span.end;
            } else if (hasPixels || IsStroke(row, *left->edge, *right->edge)) {
                spans.push_back(span);
                taken = std::max(span.end, span.first + 1);
            }
        }
    });
    return spans;
}

bool HasPixel(const std::vector<SPAN>& rows, int32_t x, int32_t y)
{
    const auto getStart = [](const SPAN& span) { return std::pair(span.row, span.first); };
    // Relies on the order in which FindSpans makes the rows. Only the last span that starts at or
    // before the place can hold it, and one without pixels counts as the single pixel it is to
    // get.
    const auto next = std::ranges::upper_bound(rows, std::pair(y, x), {}, getStart);
    return next != rows.begin() && next[-1].row == y &&
           x < std::max(next[-1].end, next[-1].first + 1);
}

// One below the other they become one box.
template <class Add> void AddPixels(std::vector<SPAN> spans, Add add)
{
    std::erase_if(spans, [](const SPAN& span) { return span.first < span.end; });
    // Thin spans at column 7 in rows 3, 4 and 5 now follow each other, and make one box from 3 to
    // 6.
    std::ranges::sort(spans, {}, [](const SPAN& span) { return std::pair(span.first, span.row); });
    for (auto next = spans.begin(); next != spans.end();) {
        const auto [row, column, end] = *next;
        int32_t bottom = row;
        for (; next != spans.end() && next->first == column && next->row == bottom; ++next)
            ++bottom;
        add(RECT{column, row, column + 1, bottom});
    }
}

} // namespace

void GreJoinStrokes(SHAPELIST& shapes, const SHAPELIST& exact, COutputDevice& device,
                    bool isWinding)
{
    // Strokes are half as long as their outlines: thin ones are two pixels thick on average.
    double length = 0, area = 0;
    if (!MeasureOutlines(shapes, length, area) || length > kLongest || area > length) return;
    RECT bounds = kEmptyRect;
    ShapeListGetBounds(shapes, bounds);
    if (!GeoRectsTouch(bounds, GeoBoundsOf(device.GetClipBox()))) return;
    const SIZE extent = GeoRectExtent(bounds);
    const double room = (extent.cx + 2.0) * (extent.cy + 2.0);
    const bool isDense = length > room && area > room / 4; // no pixel stays free between strokes
    // The exact shapes are asked, as rounding may lay both sides of a thin stroke on one line,
    // which would look like a way there and back.
    if (isDense || std::max(extent.cx, extent.cy) > kLongest || HaveWayBack(exact)) return;
    OUTLINES outlines;
    length = 0;
    for (const SHAPEREC& shape : shapes.shapes) {
        POINTBUF outline;
        if (!device.AppendOutline(shape, outline)) return;
        std::vector<POINT>& points = outline.points;
        // A repeated end would separate the last edge from the first: they would no longer share
        // the address of their corner, and IsStroke would miss a tip there.
        if (points.size() > 1 && points.front() == points.back()) points.pop_back();
        if (points.empty()) continue;
        length += MeasureOutline(points).length;
        outlines.push_back(std::move(points));
    }
    const std::vector<SPAN> rows = FindSpans(outlines, isWinding);
    // Areas cancelled out where outlines cross themselves. Those of broad pens do, and have thin
    // strokes too: they may be eight pixels thick on average.
    constexpr double kBroad = 4;
    area = 0;
    for (const SPAN& span : rows)
        area += span.end - span.first;
    if (area > kBroad * length) return;
    const auto addBox = [&](const RECT& box) {
        const POINT corners[] = {{box.left, box.top},
                                 {box.left, box.bottom},
                                 {box.right, box.bottom},
                                 {box.right, box.top}};
        shapes.shapes.push_back(ShapeInitPoints(SHAPE_POLYLINE, corners, true));
    };
    AddPixels(rows, addBox);
    // With x and y changed over, the same search finds the flat strokes. All directions turn
    // alike, so the winding rule still holds.
    for (std::vector<POINT>& outline : outlines) {
        for (POINT& point : outline)
            std::swap(point.x, point.y);
    }
    std::vector<SPAN> columns = FindSpans(outlines, isWinding);
    // These spans have x in row and y in first. Edges at 45 degrees are steep both ways, so the
    // pixel may be there already.
    std::erase_if(columns, [&](const SPAN& span) { return HasPixel(rows, span.row, span.first); });
    AddPixels(std::move(columns),
              [&](const RECT& box) { addBox({box.top, box.left, box.bottom, box.right}); });
}
