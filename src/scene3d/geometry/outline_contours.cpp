#include "scene3d/geometry/outline_contours.h"

#include "geometry/points/point_arrays.h"
#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_conversion.h"
#include "scene3d/geometry/flat_polygons.h"

#include <algorithm>
#include <optional>

namespace
{

struct MEMBER {
    S3DCONTOUR contour;
    RECT box;
    bool isHole = false;
};

S3DCONTOUR Flatten(SHAPEREC shape, bool isAlone, int32_t tolerance)
{
    if (!ShapeFlattenBezier(shape, uint32_t(std::max(tolerance, 1)), false, false))
        ShapeFlatten(shape);
    S3DCONTOUR contour{std::move(shape.points), shape.closed || !isAlone};
    GeoRemoveDuplicatePoints(contour.points);
    if (contour.points.size() > 1 && contour.points.front() == contour.points.back()) {
        contour.points.pop_back();
        contour.isClosed = true;
    }
    return contour;
}

// How far to the right of the inner contour the outer one is met; none: it isn't around it.
std::optional<double> FindAround(const MEMBER& outer, const MEMBER& inner)
{
    constexpr double onBorder = 1e-5;
    const std::span<const POINT> polygon = outer.contour.points;
    for (const POINT& p : inner.contour.points) {
        if (!GeoRectsTouch(outer.box, RECT{p.x, p.y, p.x, p.y})) return {};
        const double distance = S3dNearestCrossing(polygon, {double(p.x), double(p.y)});
        if (distance > onBorder) return distance;
        if (distance <= -onBorder) return {};
    }
    return {}; // they run along each other
}

void AppendSets(std::vector<MEMBER>& group, std::vector<S3DCONTOURSET>& sets)
{
    std::vector<const MEMBER*> around; // of each set, its outer member
    for (MEMBER& member : group) {
        member.isHole =
            std::ranges::count_if(group,
                                  [&](const MEMBER& other) {
                                      return &other != &member && FindAround(other, member);
                                  }) %
                2 !=
            0;
        if (!member.isHole) around.push_back(&member);
    }
    const size_t firstSet = sets.size();
    for (const MEMBER* outer : around)
        sets.push_back({outer->contour, {}});
    for (MEMBER& hole : group) {
        if (!hole.isHole) continue;
        double nearest = std::numeric_limits<double>::max();
        S3DCONTOURSET* holder = nullptr;
        for (size_t i = 0; i < around.size(); ++i) {
            const double distance = FindAround(*around[i], hole).value_or(nearest);
            if (distance >= nearest) continue;
            nearest = distance;
            holder = &sets[firstSet + i];
        }
        if (holder) holder->holes.push_back(std::move(hole.contour));
    }
    group.clear();
}

} // namespace

std::vector<S3DCONTOURSET> S3dFindContours(const SHAPELIST& outline, int32_t tolerance)
{
    std::vector<S3DCONTOURSET> sets;
    std::vector<MEMBER> group;
    for (const SHAPEREC& shape : outline.shapes) {
        if (shape.groupStart != 0) AppendSets(group, sets);
        S3DCONTOUR contour = Flatten(shape, outline.shapes.size() == 1, tolerance);
        const RECT box = GeoPointsBounds(contour.points);
        if (contour.points.size() > 1) group.push_back({std::move(contour), box});
    }
    AppendSets(group, sets);
    return sets;
}
