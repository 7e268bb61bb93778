// Rows of rounded boxes, and curves as polylines.
#include "platform/drawing/round_figures.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

int32_t RoundToPixel(double value)
{
    return int32_t(std::floor(value + 0.5));
}

// Whether a pixel lies in the ellipse of a box. u and v are twice its distance from the middle.
bool IsInEllipse(int64_t u, int64_t v, int64_t width, int64_t height)
{
    if (width <= INT16_MAX && height <= INT16_MAX) {
        const int64_t a = u * height, b = v * width, whole = width * height;
        return a * a + b * b <= whole * whole;
    }
    const double a = double(u) * double(height), b = double(v) * double(width);
    const double whole = double(width) * double(height);
    return a * a + b * b <= whole * whole;
}

// The largest component of a - 2 b + c: how far a curve bends there.
int64_t Bend(POINT a, POINT b, POINT c)
{
    return std::max(std::abs(int64_t{a.x} - 2 * int64_t{b.x} + c.x),
                    std::abs(int64_t{a.y} - 2 * int64_t{b.y} + c.y));
}

// Appends the points of a segment after its first one. The weights are whole numbers, so that
// halves are met exactly.
void AppendSegment(std::span<const POINT, 4> p, std::vector<POINT>& points)
{
    const int64_t bend = std::max(Bend(p[0], p[1], p[2]), Bend(p[1], p[2], p[3]));
    const int steps = int(std::clamp(std::ceil(std::sqrt(3.0 * double(bend))), 1.0, 4096.0));
    const double whole = double(steps) * steps * steps;
    for (int i = 1; i < steps; ++i) {
        const double t = i, s = steps - i;
        const double w0 = s * s * s, w1 = 3 * s * s * t, w2 = 3 * s * t * t, w3 = t * t * t;
        points.push_back(
            {RoundToPixel((w0 * p[0].x + w1 * p[1].x + w2 * p[2].x + w3 * p[3].x) / whole),
             RoundToPixel((w0 * p[0].y + w1 * p[1].y + w2 * p[2].y + w3 * p[3].y) / whole)});
    }
    points.push_back(p[3]);
}

} // namespace

BoxFigure::BoxFigure(const RECT& box, int cornerWidth, int cornerHeight)
    : box(box), width(std::max<int64_t>(0, int64_t{box.right} - box.left)),
      height(std::max<int64_t>(0, int64_t{box.bottom} - box.top)),
      cornerWidth(std::clamp<int64_t>(cornerWidth, 0, width)),
      cornerHeight(std::clamp<int64_t>(cornerHeight, 0, height))
{
    const double a = double(this->cornerWidth) / 2, b = double(this->cornerHeight) / 2;
    if (a == 0 || b == 0) return;
    turnX = int64_t(a - a * a / std::hypot(a, b));
    turnY = int64_t(b - b * b / std::hypot(a, b));
}

RowSpan BoxFigure::Row(int y) const
{
    if (y < box.top || y >= box.bottom) return {0, 0};
    const int inset = CornerInset(std::min(int64_t{y} - box.top, int64_t{box.bottom} - 1 - y));
    return {box.left + inset, box.right - inset};
}

// How many pixels the corner ellipse leaves out at each end of a row, which counts from the nearer
// end of the box.
int BoxFigure::CornerInset(int64_t row) const
{
    const int64_t v = 2 * row + 1 - cornerHeight;
    if (v >= 0 || cornerWidth == 0) return 0;
    const auto isInside = [&](int64_t column) {
        return IsInEllipse(2 * column + 1 - cornerWidth, v, cornerWidth, cornerHeight);
    };
    const int64_t middle = cornerWidth / 2;
    int64_t inset = lastInset; // neighbouring rows of what is round differ little
    if (std::abs(row - lastRow) > 1 ||
        cornerWidth > std::min<int64_t>(2 * cornerHeight, INT16_MAX)) {
        const double slope = double(v) / double(cornerHeight);
        const double reach = double(cornerWidth) * std::sqrt(1 - slope * slope);
        inset = std::clamp<int64_t>(int64_t((double(cornerWidth) - reach) / 2), 0, middle);
    }
    while (inset > 0 && isInside(inset - 1))
        --inset;
    while (inset < middle && !isInside(inset))
        ++inset;
    lastRow = row;
    lastInset = inset;
    return int(inset);
}

// The flat parts of the outline count by columns and the steep ones by rows, as each has one pixel
// there.
int64_t BoxFigure::OutlinePosition(int x, int y) const
{
    const int64_t flat = std::max<int64_t>(0, width - 1 - 2 * turnX);
    const int64_t steep = std::max<int64_t>(0, height - 1 - 2 * turnY);
    const int64_t fromLeft = int64_t{x} - box.left, fromRight = width - 1 - fromLeft;
    const int64_t fromTop = int64_t{y} - box.top, fromBottom = height - 1 - fromTop;
    if (fromTop <= turnY) return std::max<int64_t>(0, fromLeft - turnX);
    if (fromBottom <= turnY) return flat + steep + std::max<int64_t>(0, fromRight - turnX);
    if (fromRight <= fromLeft) return flat + fromTop - turnY;
    return 2 * flat + steep + fromBottom - turnY;
}

void ArcPoints(const RECT& box, POINT startRay, POINT endRay, std::vector<POINT>& points)
{
    if (box.left >= box.right || box.top >= box.bottom) return;
    const double a = (double(box.right) - box.left - 1) / 2;
    const double b = (double(box.bottom) - box.top - 1) / 2;
    if (a == 0 || b == 0) {
        points.push_back({box.left, box.top});
        points.push_back({box.right - 1, box.bottom - 1});
        return;
    }
    const double centerX = box.left + a, centerY = box.top + b;
    const auto angle = [&](POINT ray) {
        return std::atan2(-(ray.y - centerY) / b, (ray.x - centerX) / a);
    };
    constexpr double kSameRay = 1e-12; // what rounding makes of equal rays
    const double start = angle(startRay);
    double span = angle(endRay) - start;
    if (span < kSameRay) span += 2 * std::numbers::pi;
    const int steps = std::max(1, int(std::ceil(span * std::sqrt(std::max(a, b)))));
    for (int i = 0; i <= steps; ++i) {
        const double at = start + span * i / steps;
        points.push_back(
            {RoundToPixel(centerX + a * std::cos(at)), RoundToPixel(centerY - b * std::sin(at))});
    }
}

POINT ArcCenter(const RECT& box)
{
    return {RoundToPixel((double(box.left) + box.right - 1) / 2),
            RoundToPixel((double(box.top) + box.bottom - 1) / 2)};
}

void BezierPoints(std::span<const POINT> controls, std::vector<POINT>& points)
{
    points.push_back(controls[0]);
    for (size_t i = 0; i + 3 < controls.size(); i += 3) {
        AppendSegment(controls.subspan(i).first<4>(), points);
    }
}
