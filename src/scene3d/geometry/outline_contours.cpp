#include "scene3d/geometry/outline_contours.h"

#include "geometry/points/point_arrays.h"
#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_conversion.h"
#include "scene3d/geometry/flat_polygons.h"
#include "scene3d/geometry/vectors.h"

#include <algorithm>
#include <optional>

namespace
{

struct MEMBER {
    S3DCONTOUR contour;
    RECT box;
    bool isHole = false;
    size_t set = 0; // that it is the outer contour of
};

bool IsBefore(POINT a, POINT b)
{
    return a.x != b.x ? a.x < b.x : a.y < b.y;
}

// Where lines and curves meet at an angle: they turn by more than 25 degrees. In order.
std::vector<POINT> FindCorners(const SHAPEREC& shape)
{
    constexpr double slight = -0.9; // the cosine between both
    const std::vector<POINT>& points = shape.points;
    const size_t count = points.size();
    const size_t step = shape.kind == SHAPE_BEZIER ? std::max(shape.degree, 1u) : 1;
    const auto findWay = [&](size_t from, size_t by) { // to the next point elsewhere
        size_t to = from;
        for (size_t i = 0; i <= 2 * step && points[to] == points[from]; ++i)
            to = (to + by) % count;
        VEC3F way = S3dVecSet(double(points[to].x) - points[from].x,
                              double(points[to].y) - points[from].y, 0);
        S3dVecNormalize(way);
        return way;
    };
    std::vector<POINT> corners;
    for (size_t i = 0; i < count; i += step) {
        if (S3dVecDot(findWay(i, 1), findWay(i, count - 1)) > slight) corners.push_back(points[i]);
    }
    std::ranges::sort(corners, IsBefore);
    return corners;
}

S3DCONTOUR Flatten(SHAPEREC shape, bool isAlone, int32_t tolerance)
{
    const std::vector<POINT> corners = FindCorners(shape);
    if (!ShapeFlattenBezier(shape, uint32_t(std::max(tolerance, 1)), false, false))
        ShapeFlatten(shape);
    S3DCONTOUR contour{std::move(shape.points), {}, shape.closed || !isAlone};
    GeoRemoveDuplicatePoints(contour.points);
    if (contour.points.size() > 1 && contour.points.front() == contour.points.back()) {
        contour.points.pop_back();
        contour.isClosed = true;
    }
    for (const POINT& p : contour.points)
        contour.areCorners.push_back(std::ranges::binary_search(corners, p, IsBefore));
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

// Finds the members around another one. The group is cut into strips, as wide as its members are on
// average, so that a point need only be compared with those in its strip.
class CNesting
{
public:
    explicit CNesting(std::span<const MEMBER> group) : group(group)
    {
        RECT whole = kEmptyRect;
        double width = 0, height = 0; // of all members together
        for (const MEMBER& member : group) {
            GeoUnionRect(RECT(whole), member.box, whole);
            width += double(member.box.right) - member.box.left;
            height += double(member.box.bottom) - member.box.top;
        }
        const double wholeWidth = double(whole.right) - whole.left;
        const double wholeHeight = double(whole.bottom) - whole.top;
        isUpright = width * wholeHeight <= height * wholeWidth;
        origin = isUpright ? whole.left : whole.top;
        const double length = isUpright ? wholeWidth : wholeHeight;
        step = std::max({isUpright ? width : height, length, 1.0}) / double(group.size());
        strips.resize(FindStrip({whole.right, whole.bottom}) + 1);
        for (uint32_t i = 0; i < group.size(); ++i) {
            const RECT& box = group[i].box;
            const size_t last = FindStrip({box.right, box.bottom});
            for (size_t strip = FindStrip({box.left, box.top}); strip <= last; ++strip)
                strips[strip].push_back({box, i});
        }
    }

    // Calls `use` with each of them and the distance to the right where it is met.
    template <class Use> void ForEachAround(const MEMBER& inner, Use use)
    {
        const POINT p = inner.contour.points[0];
        for (const ENTRY& entry : strips[FindStrip(p)]) {
            const MEMBER& outer = group[entry.member];
            if (!GeoRectsTouch(entry.box, RECT{p.x, p.y, p.x, p.y}) || &outer == &inner) continue;
            if ((pointsLeft -= int64_t(outer.contour.points.size())) < 0) return;
            if (const std::optional<double> distance = FindAround(outer, inner))
                use(outer, *distance);
        }
    }

private:
    struct ENTRY {
        RECT box;
        uint32_t member;
    };

    size_t FindStrip(POINT point) const
    {
        return size_t((double(isUpright ? point.x : point.y) - origin) / step);
    }

    const std::span<const MEMBER> group;
    bool isUpright;
    double origin, step;
    std::vector<std::vector<ENTRY>> strips;
    int64_t pointsLeft = 1'000'000'000; // damaged files may nest any number of contours
};

// A hole belongs to the nearest contour around it that isn't one.
void AppendSets(std::vector<MEMBER>& group, std::vector<S3DCONTOURSET>& sets)
{
    if (group.empty()) return;
    CNesting nesting(group);
    for (MEMBER& member : group) {
        nesting.ForEachAround(member,
                              [&](const MEMBER&, double) { member.isHole = !member.isHole; });
    }
    for (MEMBER& member : group) {
        if (member.isHole) continue;
        member.set = sets.size();
        sets.push_back({member.contour, {}});
    }
    for (MEMBER& hole : group) {
        if (!hole.isHole) continue;
        double nearest = std::numeric_limits<double>::max();
        const MEMBER* holder = nullptr;
        nesting.ForEachAround(hole, [&](const MEMBER& outer, double distance) {
            if (outer.isHole || distance >= nearest) return;
            nearest = distance;
            holder = &outer;
        });
        if (holder) sets[holder->set].holes.push_back(hole.contour);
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
