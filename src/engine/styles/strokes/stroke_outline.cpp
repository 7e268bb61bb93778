// Collects the points of both sides and hands out polygons.
#include "engine/styles/strokes/stroke_outline.h"

// Turns a polygon whose corners lie between pixels into one that has them on pixels and covers the
// same ones. Edges from pixel to pixel stay as they are, others get a corner in each row that they
// meet.
class CStrokeOutline::CPixelFinder
{
public:
    explicit CPixelFinder(std::vector<POINT>& pixels) : pixels(pixels) {}

    void AddEdge(POINT from, POINT to)
    {
        if (((from.x | from.y | to.x | to.y) & (kPixel - 1)) == 0) {
            AddCorner({from.x / kPixel, from.y / kPixel});
            AddCorner({to.x / kPixel, to.y / kPixel});
            return;
        }
        const bool goesDown = from.y < to.y;
        const POINT high = goesDown ? from : to, low = goesDown ? to : from;
        const int32_t first = GetRow(high.y), end = GetRow(low.y);
        if (first == end) return;
        const double slope = (double(low.x) - high.x) / (double(low.y) - high.y);
        const auto meet = [&](int32_t row) {
            return RoundUp((high.x + slope * (double(row) * kPixel - high.y)) / kPixel);
        };
        if (goesDown) {
            for (int32_t row = first; row < end; ++row)
                AddCorner({meet(row), row});
        } else {
            if (pixels.empty() || pixels.back().y != end) AddCorner({meet(end - 1), end});
            for (int32_t row = end - 1; row >= first; --row)
                AddCorner({meet(row), row});
        }
    }

private:
    static constexpr int32_t kPixel = 1 << kFractionBits;

    // The first one that isn't above.
    static int32_t GetRow(int32_t y) { return (y + kPixel - 1) >> kFractionBits; }

    static int32_t RoundUp(double value)
    {
        constexpr double kSamePlace = 1e-7;
        const auto whole = int32_t(value - kSamePlace);
        return whole < value - kSamePlace ? whole + 1 : whole;
    }

    // Where an edge goes on with the same step, it needs no corner.
    void AddCorner(POINT point)
    {
        const POINT last = pixels.empty() ? POINT{0, 0} : pixels.back();
        const POINT step{point.x - last.x, point.y - last.y};
        if (step == lastStep && pixels.size() > 1) {
            pixels.back() = point;
        } else if (pixels.empty() || point != last) {
            pixels.push_back(point);
            lastStep = step;
        }
    }

    std::vector<POINT>& pixels;
    POINT lastStep{0, 0};
};

CStrokeOutline::CStrokeOutline(bool collect) : collect(collect)
{
    if (!collect) return;
    constexpr size_t kMostlyEnough = 128; // larger blocks of memory take longer to get
    right.reserve(kMostlyEnough);
    left.reserve(kMostlyEnough);
}

void CStrokeOutline::Begin(bool withFractions, double by)
{
    scale = withFractions ? 1 << kFractionBits : 1;
    shift = by * scale;
    bounds = kEmptyRect;
    isStopped = false;
}

void CStrokeOutline::Cut()
{
    if (right.empty() || left.empty()) return;
    if (!isCut) {
        firstRight = right.front();
        firstLeft = left.front();
        isCut = true;
    }
    const POINT lastRight = right.back(), lastLeft = left.back();
    Emit();
    right.push_back(lastRight);
    left.push_back(lastLeft);
}

void CStrokeOutline::FinishOpen()
{
    Emit();
    isCut = false;
}

// An edge without width leads from the outer ring to the inner one and back.
void CStrokeOutline::FinishRing()
{
    if (!right.empty() && !left.empty()) {
        right.push_back(isCut ? firstRight : right.front());
        right.push_back(isCut ? firstLeft : left.front());
    }
    FinishOpen();
}

void CStrokeOutline::FindPixels()
{
    pixels.clear();
    pixels.reserve(2 * right.size());
    CPixelFinder finder(pixels);
    for (size_t i = 0; i < right.size(); ++i)
        finder.AddEdge(right[i > 0 ? i - 1 : right.size() - 1], right[i]);
    right.swap(pixels);
}

void CStrokeOutline::Emit()
{
    right.insert(right.end(), left.rbegin(), left.rend());
    if (HasFractions()) FindPixels();
    if (collect) GeoBoundsAddPoints(bounds, right);
    if (right.size() > 2 && !isStopped) isStopped = !EmitPolygon(right);
    right.clear();
    left.clear();
}
