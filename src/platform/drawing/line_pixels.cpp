// Which pixels of lines can be seen, the dashes of the pens, and the outline of wide lines.
#include "platform/drawing/line_pixels.h"

#include <cmath>

namespace
{

// Drawn and skipped in turn, in 1/96 inch, for the styles from PS_DASH on; 0 ends a pattern.
constexpr int kDashes[][6] = {{16, 4}, {4, 4}, {16, 4, 4, 4}, {16, 4, 4, 4, 4, 4}};

PixelRange Meet(PixelRange a, PixelRange b)
{
    return {std::max(a.first, b.first), std::min(a.end, b.end)};
}

int64_t DivideDown(int64_t value, int64_t divisor)
{
    const int64_t quotient = value / divisor;
    return value % divisor != 0 && (value < 0) != (divisor < 0) ? quotient - 1 : quotient;
}
int64_t DivideUp(int64_t value, int64_t divisor)
{
    return -DivideDown(-value, divisor);
}

// Whole numbers from first to last.
struct Stretch {
    int64_t first, last;

    void Add(const Stretch& other)
    {
        if (other.first > other.last) return;
        first = std::min(first, other.first);
        last = std::max(last, other.last);
    }
    // Keeps the numbers x with factor * (x - origin) <= most.
    void Limit(int64_t factor, int64_t most, int64_t origin)
    {
        if (factor > 0) {
            last = std::min(last, origin + DivideDown(most, factor));
        } else if (factor < 0) {
            first = std::max(first, origin + DivideUp(most, factor));
        } else if (most < 0) {
            *this = {1, 0};
        }
    }
};

} // namespace

Hairline::Hairline(POINT from, POINT to)
{
    const int64_t dx = int64_t{to.x} - from.x, dy = int64_t{to.y} - from.y;
    const int64_t width = std::abs(dx), height = std::abs(dy);
    isSteep = width <= height;
    length = std::max(width, height);
    breadth = std::min(width, height);
    isBackwards = (isSteep ? dx : dy) < 0;
    start = isBackwards ? to : from;
    if (((isSteep ? dy : dx) < 0) != isBackwards) direction = -1;
}

PixelRange Hairline::Visible(const pixman_box32_t& box) const
{
    const int64_t along = isSteep ? start.y : start.x, across = isSteep ? start.x : start.y;
    const PixelRange majorBox = isSteep ? PixelRange{box.y1, box.y2} : PixelRange{box.x1, box.x2};
    const PixelRange minorBox = isSteep ? PixelRange{box.x1, box.x2} : PixelRange{box.y1, box.y2};
    const int64_t majors = length + 1, minors = breadth + 1;
    const int64_t first = direction > 0 ? along : along - length;
    if (first >= majorBox.first && first + majors <= majorBox.end && across >= minorBox.first &&
        across + minors <= minorBox.end) {
        return {0, majors}; // nearly always
    }

    PixelRange range = direction > 0
                           ? PixelRange{majorBox.first - along, majorBox.end - along}
                           : PixelRange{along - majorBox.end + 1, along - majorBox.first + 1};
    range = Meet(range, {0, majors});
    const PixelRange lines = Meet({minorBox.first - across, minorBox.end - across}, {0, minors});
    if (lines.first >= lines.end) return {0, 0};
    if (lines.first > 0) range.first = std::max(range.first, lines.first * majors / minors);
    if (lines.end < minors) range.end = std::min(range.end, lines.end * majors / minors);
    if (range.first >= range.end) return {0, 0};
    return isBackwards ? PixelRange{majors - range.end, majors - range.first} : range;
}

DashPattern::DashPattern(uint32_t penStyle, int dotsPerInch)
{
    for (const int part : kDashes[penStyle - PS_DASH]) {
        if (part == 0) break;
        runs[runCount] = std::max<int64_t>(1, int64_t{part} * dotsPerInch / 96);
        period += runs[runCount++];
    }
}

// All lengths are counted in half pixels from `from`, which makes the middles of even pens whole.
// `reach` is the last cross product below width x length of the line.
WideLine::WideLine(POINT from, POINT to, int width)
    : from(from), to(to), width(width), dx(int64_t{to.x} - from.x), dy(int64_t{to.y} - from.y)
{
    using Wide = __int128;
    const Wide limit = Wide{width} * width * (Wide{dx} * dx + Wide{dy} * dy);
    reach = int64_t(width * std::hypot(double(dx), double(dy)));
    while (Wide{reach} * reach >= limit && reach > 0)
        --reach;
    while (Wide{reach + 1} * (reach + 1) < limit)
        ++reach;
}

// The rows in which the line can show. Large curves have very many lines, and most of them pass far
// beside what is visible.
PixelRange WideLine::FindRows(const pixman_box32_t& visible) const
{
    const int grown = width / 2 + 1;
    const auto [left, right] = std::minmax(from.x, to.x);
    const auto [top, bottom] = std::minmax(from.y, to.y);
    if (left - grown >= visible.x2 || right + grown < visible.x1) return {0, 0};
    const int even = width % 2 == 0 ? 1 : 0;
    const auto rise = [&](int x) { return (2 * (int64_t{x} - from.x) + even) * dy; };
    const auto [least, most] = std::minmax({rise(visible.x1), rise(visible.x2)});
    Stretch rows{2 * (int64_t{std::max(top - grown, visible.y1)} - from.y) + even,
                 2 * (int64_t{std::min(bottom + grown, visible.y2 - 1)} - from.y) + even};
    rows.Limit(dx, most + reach, 0);
    rows.Limit(-dx, reach - least, 0);
    return {from.y + DivideUp(rows.first - even, 2), from.y + DivideDown(rows.last - even, 2) + 1};
}

// The pixels of a row that lie in one of the round ends or in the box between them. The figure is
// convex, so they stand side by side.
bool WideLine::FindRow(int y, int64_t& left, int64_t& right) const
{
    const int even = width % 2 == 0 ? 1 : 0;
    const int64_t v = 2 * (int64_t{y} - from.y) + even, vEnd = v - 2 * dy;
    Stretch row{INT64_MAX, INT64_MIN};
    const auto addCap = [&](int64_t distance, int64_t middle) {
        if (std::abs(distance) >= width) return;
        const int64_t square = int64_t{width} * width - distance * distance;
        const int64_t half = int64_t(std::sqrt(double(square - 1)));
        row.Add({middle - half, middle + half});
    };
    addCap(v, 0);
    addCap(vEnd, 2 * dx);
    if (dx != 0 || dy != 0) {
        Stretch body{INT64_MIN, INT64_MAX};
        body.Limit(-dx, v * dy, 0); // not before the start, not past the end
        body.Limit(dx, -vEnd * dy, 2 * dx);
        body.Limit(dy, v * dx + reach, 0); // not too far to either side
        body.Limit(-dy, reach - v * dx, 0);
        row.Add(body);
    }
    if (row.first > row.last) return false;
    left = from.x + DivideUp(row.first - even, 2);
    right = from.x + DivideDown(row.last - even, 2) + 1;
    return left < right;
}
