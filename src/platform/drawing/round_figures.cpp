// Rows of rounded boxes, and curves as polylines.
#include "platform/drawing/round_figures.h"

#include "platform/drawing/thread_memory.h"

#include <algorithm>
#include <array>
#include <climits>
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

constexpr double kTurn = 2 * std::numbers::pi;

// Seen from the centre of an ellipse that is stretched into a circle; y grows upward.
struct Direction {
    double x, y;

    double Angle() const { return std::atan2(y, x); }
    // On the way round, counter-clockwise from the right.
    bool IsBefore(const Direction& other) const
    {
        const bool isLower = y < 0, isOtherLower = other.y < 0;
        return isLower == isOtherLower ? x * other.y > y * other.x : isOtherLower;
    }
    // The sine of the angle between them.
    double GetDistance(const Direction& other) const
    {
        return std::abs(x * other.y - y * other.x) /
               std::sqrt((x * x + y * y) * (other.x * other.x + other.y * other.y));
    }
};

// The places of its pixels are counted from the corner of the box.
struct BoxEllipse {
    const int left, top;
    const double a, b;

    explicit BoxEllipse(const RECT& box)
        : left(box.left), top(box.top), a((double(box.right) - box.left - 1) / 2),
          b((double(box.bottom) - box.top - 1) / 2)
    {
    }

    Direction DirectionTo(double x, double y) const { return {(x - a) / a, (b - y) / b}; }
    // Between two pixels a ray goes to the one that the centre is rounded to, too.
    Direction DirectionOfRay(POINT ray) const
    {
        constexpr double kAside = 1e-3;
        return DirectionTo(double(ray.x) - left + kAside, double(ray.y) - top + kAside);
    }
    POINT PointAt(double angle) const
    {
        return {RoundToPixel(left + a + a * std::cos(angle)),
                RoundToPixel(top + b - b * std::sin(angle))};
    }
    // The nearest pixel of the outline, which TraceEllipse has made. Flat ones come back to their
    // start along its row, where all pixels lie in its direction.
    size_t FindPixel(std::span<const POINT> outline, const Direction& ray) const
    {
        while (outline.size() > 1 && outline.back().y == b)
            outline = outline.first(outline.size() - 1);
        const auto look = [&](POINT pixel) { return DirectionTo(pixel.x, pixel.y); };
        const auto isBefore = [&](POINT pixel) { return look(pixel).IsBefore(ray); };
        const auto found = std::ranges::partition_point(outline, isBefore) - outline.begin();
        const size_t next = size_t(found) % outline.size();
        const size_t previous = (next + outline.size() - 1) % outline.size();
        const double toNext = look(outline[next]).GetDistance(ray);
        return look(outline[previous]).GetDistance(ray) < toNext ? previous : next;
    }
};

// The outline of an ellipse, pixel by pixel, counter-clockwise from the right end of its middle
// row on. All quarters are the first one, mirrored or turned.
void TraceEllipse(int width, int height, std::vector<POINT>& pixels)
{
    const BoxFigure ellipse({0, 0, width, height}, INT_MAX, INT_MAX);
    const int acrossX = width - 1, acrossY = height - 1;
    pixels.clear();
    int y = acrossY / 2;
    RowSpan row = ellipse.Row(y), above = ellipse.Row(y - 1);
    for (; !above.IsEmpty(); --y, row = above, above = ellipse.Row(y - 1)) {
        int x = row.right - 1;
        do
            pixels.push_back({x, y});
        while (--x >= above.right);
    }
    for (int x = row.right - 1; 2 * x >= acrossX; --x)
        pixels.push_back({x, y});
    for (size_t i = pixels.size() - (acrossX % 2 == 0); i-- > 0;)
        pixels.push_back({acrossX - pixels[i].x, pixels[i].y});
    if (acrossY % 2 == 0) pixels.pop_back(); // the lower half begins in this row
    for (size_t i = 0, half = pixels.size(); i < half; ++i)
        pixels.push_back({acrossX - pixels[i].x, acrossY - pixels[i].y});
}

// The slices of a pie share an outline, and so do equal circles, also when rings have two of them.
std::span<const POINT> FindOutline(int width, int height)
{
    struct OUTLINE {
        int width = 0, height = 0;
        std::vector<POINT> pixels;
    };
    struct OUTLINES {
        std::array<OUTLINE, 4> known;
        size_t oldest = 0;
    };
    auto& [known, oldest] = ThreadMemory<OUTLINES>();
    for (const OUTLINE& outline : known) {
        if (outline.width == width && outline.height == height) return outline.pixels;
    }
    OUTLINE& outline = known[oldest];
    oldest = (oldest + 1) % known.size();
    outline.width = 0; // until it is whole
    TraceEllipse(width, height, outline.pixels);
    outline.width = width;
    outline.height = height;
    return outline.pixels;
}

// Appends some of the pixels that follow one another around an outline, by the ends of the straight
// lines that they form.
void AppendTraced(std::span<const POINT> outline, size_t first, size_t steps, POINT corner,
                  std::vector<POINT>& points)
{
    POINT last = outline[first], direction{0, 0};
    const auto place = [corner](POINT pixel) {
        return POINT{corner.x + pixel.x, corner.y + pixel.y};
    };
    points.push_back(place(last));
    for (size_t i = first; steps > 0; --steps) {
        if (++i == outline.size()) i = 0;
        const POINT next = outline[i], ahead{next.x - last.x, next.y - last.y};
        if (ahead.x == direction.x && ahead.y == direction.y) {
            points.back() = place(next);
        } else {
            points.push_back(place(next));
        }
        last = next;
        direction = ahead;
    }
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
    constexpr int kLargestTraced = 1 << 10; // half axis; no pixel more or less shows on larger ones
    constexpr double kSameRay = 1e-12;      // what rounding makes of equal rays
    if (box.left >= box.right || box.top >= box.bottom) return;
    const BoxEllipse ellipse(box);
    if (ellipse.a == 0 || ellipse.b == 0) {
        points.push_back({box.left, box.top});
        points.push_back({box.right - 1, box.bottom - 1});
        return;
    }
    const Direction startsAt = ellipse.DirectionOfRay(startRay);
    const Direction endsAt = ellipse.DirectionOfRay(endRay);
    const double start = startsAt.Angle();
    double span = endsAt.Angle() - start;
    if (span < kSameRay) span += kTurn;
    const double size = std::max(ellipse.a, ellipse.b);
    if (size > kLargestTraced) {
        const int steps = std::max(1, int(std::ceil(span * std::sqrt(size))));
        for (int i = 0; i <= steps; ++i)
            points.push_back(ellipse.PointAt(start + span * i / steps));
        return;
    }
    const std::span<const POINT> outline = FindOutline(box.right - box.left, box.bottom - box.top);
    const size_t whole = outline.size(), first = ellipse.FindPixel(outline, startsAt);
    const size_t last = span < kTurn ? ellipse.FindPixel(outline, endsAt) : first;
    const bool isWhole = first == last && span > kTurn / 2;
    const size_t steps = isWhole ? whole : (last + whole - first) % whole;
    AppendTraced(outline, first, steps, {box.left, box.top}, points);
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
