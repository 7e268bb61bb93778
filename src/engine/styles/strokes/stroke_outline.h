// The outline of a wide line while it grows: its right side forward, its left side back. A long one
// can go out in pieces that share an edge.
#pragma once

#include "engine/device/coordinate_clamp.h"
#include "geometry/points/point_arrays.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"

#include <algorithm>

class CStrokeOutline
{
public:
    virtual ~CStrokeOutline() = default;

    const RECT& GetBounds() const { return bounds; } // of all outlines since Begin

protected:
    enum class SIDE { Right, Left };

    explicit CStrokeOutline(bool collect); // false: only the bounds are wanted

    virtual bool EmitPolygon(std::span<const POINT> outline) = 0; // closed; false: stop

    // The device has no others: what lies farther out may be left out.
    void ShowOnly(const PIXELBOX& pixels) { visible = pixels; }
    void FitIntoRecords() { mostPoints = kMostRecordedPoints; } // of metafiles
    // With fractions the outline covers the pixels whose middle lies inside, once it is moved.
    // Else its corners go to the next pixel.
    void Begin(bool withFractions, double by);
    bool HasFractions() const { return scale > 1; }
    void Add(SIDE side, DPOINT at, DPOINT offset)
    {
        const POINT point{RoundUp((at.x + offset.x) * scale + shift),
                          RoundUp((at.y + offset.y) * scale + shift)};
        if (collect) {
            GeoAppendPointMerged(side == SIDE::Right ? right : left, point);
        } else {
            bounds = {std::min(bounds.left, point.x), std::min(bounds.top, point.y),
                      std::max(bounds.right, point.x), std::max(bounds.bottom, point.y)};
        }
    }
    void AddBoth(DPOINT at, DPOINT right) // the left side lies opposite
    {
        Add(SIDE::Right, at, right);
        Add(SIDE::Left, at, {-right.x, -right.y});
    }
    void MakeRoom() // for a cap or a join; here the outline may be cut
    {
        if (right.size() + left.size() >= mostPoints - kMostOfCorner) Cut();
    }
    // Whether what reaches so far from a line can show.
    bool MayShow(std::span<const DPOINT> line, double reach) const
    {
        DPOINT low = line[0], high = line[0];
        for (const DPOINT& point : line.subspan(1)) {
            low = {std::min(low.x, point.x), std::min(low.y, point.y)};
            high = {std::max(high.x, point.x), std::max(high.y, point.y)};
        }
        return low.x - reach <= visible.right && high.x + reach >= visible.left &&
               low.y - reach <= visible.bottom && high.y + reach >= visible.top;
    }
    bool MayShow(const RECT& box, int32_t reach) const
    {
        return GeoRectsTouch(GeoWidenRect(box, reach), GeoBoundsOf(visible));
    }
    bool ShowsWhole(const RECT& box, int32_t reach) const
    {
        const RECT all = GeoWidenRect(box, reach);
        return all.left >= visible.left && all.right <= visible.right && all.top >= visible.top &&
               all.bottom <= visible.bottom;
    }
    void FinishOpen();
    void FinishRing(); // the line has come back to its start
    bool IsStopped() const { return isStopped; }
    bool IsMeasuring() const { return !collect; }
    // Whether what reaches so far from there can lie outside of the bounds.
    bool MayWiden(DPOINT at, DPOINT reach) const
    {
        return at.x - reach.x < bounds.left || at.x + reach.x > bounds.right ||
               at.y - reach.y < bounds.top || at.y + reach.y > bounds.bottom;
    }

private:
    static constexpr size_t kMostOfCorner = 32;

    // Halves go up, on both sides of 0: the outline keeps its form wherever it lies.
    static int32_t RoundUp(double value)
    {
        const int32_t whole = GeoTruncate(value + 0.5);
        return whole > value + 0.5 && whole > INT32_MIN ? whole - 1 : whole;
    }
    void Cut();
    void Emit();

    const bool collect;
    double scale = 1, shift = 0;  // of the coordinates of both sides
    size_t mostPoints = SIZE_MAX; // of one polygon
    bool isStopped = false;
    RECT bounds = kEmptyRect;
    PIXELBOX visible = kInfinitePixels;
    std::vector<POINT> right, left, pixels;
    bool isCut = false; // pieces of this outline have gone out
    POINT firstRight{0, 0}, firstLeft{0, 0};
};
