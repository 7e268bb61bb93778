/*
 * Makes the area that a text may fill from the shapes of its frame's outline. Each shape that has
 * points becomes a region measured from the corner of the box, and what later shapes give is
 * intersected with it. A lone upright rectangle or open line ends early with null, as its box says
 * enough.
 */
#include "text/host/engine_frame.h"

#include "textengine/region/region_operations.h"
#include "textengine/region/region_path.h"

namespace
{

// Whether the edges are upright and level in turn.
bool IsRectPolygon(std::span<const POINT> points)
{
    if (points.size() == 5 && points.front() == points.back()) points = points.first(4);
    if (points.size() != 4) return false;
    const bool startsUpright = points[0].x == points[1].x;
    for (size_t i = 0; i < 4; ++i) {
        const POINT &a = points[i], &b = points[(i + 1) % 4];
        // If edge 0 is upright, edge 2 must be too, and 1 and 3 level: (0,0), (0,10), (20,10),
        // (20,0) passes.
        const bool isUpright = (i % 2 == 0) == startsUpright;
        if (isUpright ? a.x != b.x : a.y != b.y) return false;
    }
    return true;
}

std::shared_ptr<TEREGION> RegionOf(std::span<const POINT> points, POINT corner)
{
    TEPATH path;
    for (const POINT& point : points) {
        path.push_back({GeoSaturate(int64_t{point.x} - corner.x),
                        GeoSaturate(int64_t{point.y} - corner.y),
                        path.empty() ? TE_PT_START : TE_PT_LINE});
    }
    // Needs at least one point; the caller skips empty shapes.
    path.push_back({path.front().x, path.front().y, TE_PT_END});
    auto region = std::make_shared<TEREGION>();
    return TeRegionFromPath(*region, path) == TE_OK ? region : nullptr;
}

} // namespace

std::shared_ptr<const TEREGION> TxtRegionOfOutline(const SHAPELIST& outline, RECT& box)
{
    box = kEmptyRect;
    std::shared_ptr<TEREGION> region;
    for (const SHAPEREC& shape : outline.shapes) {
        if (shape.points.empty()) continue;
        // A box that is still empty, as after a first shape without width, makes the next shape
        // start box and region anew.
        const bool isFirst = GeoRectIsEmpty(box);
        if (isFirst) {
            box = GeoPointsBounds(shape.points);
            const bool isBox = !shape.closed || IsRectPolygon(shape.points);
            if (isBox && outline.shapes.size() == 1) return nullptr;
        }
        std::shared_ptr<TEREGION> piece = RegionOf(shape.points, {box.left, box.top});
        if (!piece) return nullptr;
        if (!isFirst && region) {
            auto common = std::make_shared<TEREGION>();
            // Where the engine can't intersect, what was gathered before stays the area.
            if (TeRegionIntersect(*region, *piece, *common) != TE_OK) return region;
            piece = std::move(common);
        }
        region = std::move(piece);
    }
    return region;
}
