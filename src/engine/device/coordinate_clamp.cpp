// Figures that lie in the window, nearly all, are only copied. Of the others, each side is clipped.
#include "engine/device/coordinate_clamp.h"

#include "geometry/points/rounding.h"

#include <algorithm>
#include <cmath>

namespace
{

// Brings figures into the coordinate window. GreAppendClamped copies a figure that passes
// IsInside; otherwise it sends each side through ClampSide, which works on outcodes until both
// ends lie inside. Sides that miss the window run along its border instead of vanishing, so the
// outline stays connected.
constexpr int32_t kLowest = kLowestCoordinate, kHighest = kHighestCoordinate;

enum OUTCODE : uint32_t { OUT_LEFT = 0x1, OUT_RIGHT = 0x2, OUT_ABOVE = 0x4, OUT_BELOW = 0x8 };

uint32_t GetOutcode(POINT point)
{
    uint32_t outcode = 0;
    if (point.x < kLowest) outcode |= OUT_LEFT;
    if (point.x > kHighest) outcode |= OUT_RIGHT;
    if (point.y < kLowest) outcode |= OUT_ABOVE;
    if (point.y > kHighest) outcode |= OUT_BELOW;
    return outcode;
}

bool IsBeyondCorner(uint32_t outcode)
{
    return outcode & (OUT_LEFT | OUT_RIGHT) && outcode & (OUT_ABOVE | OUT_BELOW);
}

bool IsInside(std::span<const POINT> points)
{
    // One unsigned comparison tests both limits. The span is 40958: -8192 gives 0 and 32766 gives
    // 40958, while -8193 wraps round to a huge value and fails.
    constexpr uint32_t kSpan = uint32_t(kHighest - kLowest);
    bool isInside = true;
    for (const POINT& point : points) {
        isInside &= uint32_t(point.x) - uint32_t(kLowest) <= kSpan;
        isInside &= uint32_t(point.y) - uint32_t(kLowest) <= kSpan;
    }
    return isInside;
}

// Where the line from a to b meets the border, in the other coordinate.
int32_t FindCrossing(int32_t a, int32_t b, int32_t border, int32_t crossA, int32_t crossB)
{
    // Doubles keep the differences from overflowing. `a` and `b` must differ, which ClampSide
    // ensures by treating ends beyond the same border first. From -9192 to -7192 the border -8192
    // is half way, so cross values 0 and 100 give 50.
    const double way = (double(border) - a) / (double(b) - a);
    return GeoTruncate(std::floor(crossA + (double(crossB) - crossA) * way + 0.5));
}

void PressOnto(POINT& point, uint32_t sides)
{
    if (sides & OUT_LEFT) point.x = kLowest;
    if (sides & OUT_RIGHT) point.x = kHighest;
    if (sides & OUT_ABOVE) point.y = kLowest;
    if (sides & OUT_BELOW) point.y = kHighest;
}

// Moves an end that lies outside along the line onto one border.
void CutEnd(POINT& end, uint32_t outcode, POINT other)
{
    // An end beyond a corner is cut at the left or right border first. If it still lies above or
    // below, the next round of ClampSide cuts it again.
    if (outcode & (OUT_LEFT | OUT_RIGHT)) {
        const int32_t border = outcode & OUT_LEFT ? kLowest : kHighest;
        end = {border, FindCrossing(end.x, other.x, border, end.y, other.y)};
    } else {
        const int32_t border = outcode & OUT_ABOVE ? kLowest : kHighest;
        end = {FindCrossing(end.y, other.y, border, end.x, other.x), border};
    }
}

void ClampSide(POINT& from, POINT& to)
{
    for (;;) {
        const uint32_t fromCode = GetOutcode(from), toCode = GetOutcode(to);
        if (!(fromCode | toCode)) return;
        // No part of the side can be inside, so both ends are pressed: (-10000,0) to (-9000,500)
        // becomes (-8192,0) to (-8192,500).
        if (const uint32_t shared = fromCode & toCode) {
            PressOnto(from, shared);
            PressOnto(to, shared);
        } else if (fromCode) {
            CutEnd(from, fromCode, to);
        } else {
            CutEnd(to, toCode, from);
        }
    }
}

} // namespace

size_t GreAppendClamped(std::vector<POINT>& out, std::span<const POINT> points, bool closed)
{
    if (points.size() < 2) return 0;
    const size_t start = out.size();
    const auto append = [&out, start](POINT point) {
        // Looks no further back than `start`, so a point equal to the last one of an earlier
        // figure is kept.
        if (out.size() == start || !(out.back() == point)) out.push_back(point);
    };
    if (IsInside(points)) {
        out.insert(out.end(), points.begin(), points.end());
        out.erase(std::unique(out.begin() + ptrdiff_t(start), out.end()), out.end());
    } else {
        const size_t sides = closed ? points.size() : points.size() - 1;
        for (size_t i = 0; i < sides; ++i) {
            POINT from = points[i], to = points[i + 1 < points.size() ? i + 1 : 0];
            if (const uint32_t outcode = GetOutcode(from); IsBeyondCorner(outcode)) {
                // Without the corner, an outline that arrives on the left border and leaves from
                // the top one would cut across the window.
                POINT corner = from; // its sides may meet different borders
                PressOnto(corner, outcode);
                append(corner);
            }
            ClampSide(from, to);
            append(from);
            append(to);
        }
    }
    // Adds nothing if the figure already ends where it began. Two equal points thus count as one.
    if (closed) append(POINT(out[start]));
    return out.size() - start;
}
