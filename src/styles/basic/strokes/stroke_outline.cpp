// Collects the points of both sides and hands out polygons.
#include "styles/basic/strokes/stroke_outline.h"

#include "geometry/points/point_arrays.h"
#include "geometry/points/rounding.h"

#include <algorithm>

namespace
{

constexpr size_t kMostPoints = 512; // of one polygon
constexpr size_t kMostOfCorner = 32;

// Halves go up, on both sides of 0: the outline keeps its form wherever it lies.
int32_t RoundUp(double value)
{
    const int32_t whole = GeoTruncate(value + 0.5);
    return whole > value + 0.5 && whole > INT32_MIN ? whole - 1 : whole;
}

} // namespace

CStrokeOutline::CStrokeOutline(bool collect) : collect(collect)
{
    if (!collect) return;
    right.reserve(kMostPoints);
    left.reserve(kMostPoints);
}

void CStrokeOutline::Begin()
{
    bounds = kEmptyRect;
    isStopped = false;
}

void CStrokeOutline::Add(SIDE side, DPOINT at, DPOINT offset)
{
    const POINT point{RoundUp(at.x + offset.x), RoundUp(at.y + offset.y)};
    bounds.left = std::min(bounds.left, point.x);
    bounds.top = std::min(bounds.top, point.y);
    bounds.right = std::max(bounds.right, point.x);
    bounds.bottom = std::max(bounds.bottom, point.y);
    if (collect) GeoAppendPointMerged(side == SIDE::right ? right : left, point);
}

void CStrokeOutline::MakeRoom()
{
    if (right.size() + left.size() < kMostPoints - kMostOfCorner) return;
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
        const POINT ends[] = {isCut ? firstRight : right.front(), isCut ? firstLeft : left.front()};
        right.insert(right.end(), std::begin(ends), std::end(ends));
    }
    FinishOpen();
}

void CStrokeOutline::Emit()
{
    right.insert(right.end(), left.rbegin(), left.rend());
    if (right.size() > 2 && !isStopped) isStopped = !EmitPolygon(right);
    right.clear();
    left.clear();
}
