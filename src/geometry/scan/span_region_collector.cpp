// Finds the region above each rectangle, and joins regions that meet below.
#include "geometry/scan/span_region_collector.h"

#include "geometry/points/polyline_simplification.h"
#include "geometry/points/rectangles.h"

#include <algorithm>
#include <utility>

namespace
{

// Grows regions downward from rectangles and hands each out as one outline. A rectangle joins the
// region whose lower edge it touches; if it touches several, they are merged first. An outline is
// simplified just before it goes out, and its slot becomes free by having no points. Callers add
// all rectangles and then flush, since most regions leave only then or when room runs out.
constexpr size_t kMostPoints = 4096; // a region with more is handed out at once

// Down one side and up the other: the second one backwards.
void AppendReversed(std::vector<POINT>& to, const std::vector<POINT>& from)
{
    to.insert(to.end(), from.rbegin(), from.rend());
}

void SwapAxes(std::span<POINT> points)
{
    for (POINT& point : points)
        std::swap(point.x, point.y);
}

} // namespace

bool CSpanRegionCollector::AddSpan(const PIXELBOX& box, int32_t lastScanLine)
{
    // Columns are turned into rows here, so that the code below only knows the way down; the
    // emitting methods turn them back. With the far edges excluded, pixel rows 2 to 4 end at 5,
    // just where a rectangle starting on row 5 begins.
    const RECT added =
        GeoRectOf(swapped ? PIXELBOX{box.top, box.left, box.bottom, box.right} : box);

    const std::span used(regions.data(), count);
    Region* target = nullptr;
    Region* unused = nullptr;
    for (Region& region : used) {
        // Meeting at a corner is enough: a region over 0 to 3 and a rectangle over 3 to 6 share
        // only x = 3 and are joined.
        const bool touches = !region.IsFree() && region.bottom == added.top &&
                             region.right >= added.left && region.left <= added.right;
        if (touches && !target) {
            target = &region;
        } else if (touches) {
            // The merged region loses its points, so the check below can offer its slot for reuse.
            Merge(*target, region);
        }
        if (region.IsFree()) unused = &region;
    }
    if (target) return Append(*target, added);
    if (unused) return Append(*unused, added);
    if (count < regions.size()) return Append(regions[count++], added);

    // All slots are taken here and none is free. A region that ended above the scan line makes
    // room; without one, the rectangle goes out by itself and no region is disturbed.
    const auto finished = std::find_if(used.begin(), used.end(), [&](const Region& region) {
        return region.bottom < lastScanLine;
    });
    if (finished == used.end()) return EmitAlone(added);
    return Emit(*finished) && Append(*finished, added);
}

bool CSpanRegionCollector::FlushAll()
{
    for (Region& region : std::span(regions.data(), count)) {
        // Free slots stay within the count and must be skipped, or they would give empty outlines.
        if (!region.IsFree() && !Emit(region)) return false;
    }
    return true;
}

bool CSpanRegionCollector::Append(Region& region, const RECT& box)
{
    region.leftSide.insert(region.leftSide.end(), {{box.left, box.top}, {box.left, box.bottom}});
    region.rightSide.insert(region.rightSide.end(),
                            {{box.right, box.top}, {box.right, box.bottom}});
    region.left = box.left;
    region.right = box.right;
    region.bottom = box.bottom;
    // A rectangle adds four points, so without merging the 1025th exceeds the limit. It is still
    // part of the outline, and whatever follows below begins a new region.
    return region.GetPointCount() <= kMostPoints || Emit(region);
}

// The outline goes up the side that faces the other region and down that region's far side.
void CSpanRegionCollector::Merge(Region& target, Region& other)
{
    // With the target over 6 to 9 and the other over 0 to 3, the target's left chain goes down at
    // 6, up at 3 and down at 0. Its right chain is unchanged.
    const bool onLeft = other.left < target.left;
    std::vector<POINT>& side = onLeft ? target.leftSide : target.rightSide;
    AppendReversed(side, onLeft ? other.rightSide : other.leftSide);
    const std::vector<POINT>& farSide = onLeft ? other.leftSide : other.rightSide;
    side.insert(side.end(), farSide.begin(), farSide.end());
    // The rectangle may touch a third region, whose merge compares its left edge with this one, so
    // the extent must be right before the rectangle is appended.
    target.left = target.leftSide.back().x;
    target.right = target.rightSide.back().x;
    other.leftSide.clear();
    other.rightSide.clear();
}

bool CSpanRegionCollector::Emit(Region& region)
{
    std::vector<POINT>& outline = region.leftSide;
    AppendReversed(outline, region.rightSide);
    if (swapped) SwapAxes(outline);
    // The first pass also tries the pixels between corners, to flatten staircases; the second
    // thins what remains. Points beyond `left` are leftovers and must not go out.
    size_t left = GeoSimplifyPolyline(outline, true, 1);
    left = GeoSimplifyPolyline(std::span(outline).first(left), false, 1);
    const bool goOn = EmitOutline(std::span(outline).first(left));
    // Only now, because the outline handed out lies in this very vector. It happens after a stop
    // as well, so the region can't go out twice.
    region.leftSide.clear();
    region.rightSide.clear();
    return goOn;
}

bool CSpanRegionCollector::EmitAlone(const RECT& box)
{
    POINT outline[] = {
        {box.left, box.top}, {box.left, box.bottom}, {box.right, box.bottom}, {box.right, box.top}};
    if (swapped) SwapAxes(outline);
    return EmitOutline(outline);
}
