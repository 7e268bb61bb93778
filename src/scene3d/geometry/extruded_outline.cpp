/*
 * Makes a solid from a flat outline: bands of sides run from the front to a back that is scaled
 * and moved, and a last mesh closes both ends. Tessellate takes the contours one by one, gives
 * them their direction, passes them to AddSides and gathers their points for the ends. It does
 * nothing while there are meshes. Bounds and estimate come from the outline's box and point count
 * instead.
 */
#include "scene3d/geometry/extruded_outline.h"

#include "scene3d/geometry/flat_polygons.h"
#include "scene3d/geometry/mesh_builders.h"
#include "scene3d/geometry/outline_contours.h"
#include "scene3d/render/render_state.h"

#include <algorithm>
#include <cmath>

namespace
{

// A line is a bar, as thick as those that are made of level and upright lines.
void Thicken(std::vector<VEC3F>& line)
{
    const VEC3F from = line[0], to = line[1], way = S3dVecSubtract(to, from);
    // A quarter turn of the line's direction, one unit long, so that the bar is two units thick:
    // (0, 0) to (10, 0) becomes (0, 1), (0, -1), (10, -1), (10, 1).
    VEC3F aside{-way.y, way.x, 0};
    S3dVecNormalize(aside);
    line = {S3dVecAdd(from, aside), S3dVecSubtract(from, aside), S3dVecSubtract(to, aside),
            S3dVecAdd(to, aside)};
}

} // namespace

bool CS3dExtrudedOutline::GetBounds(S3DBOUNDS& bounds) const
{
    if (!HasOutline()) return false;
    // Opposite corners are enough, since the back is only scaled and moved, not turned.
    const VEC3F front[] = {S3dVecSet(box.left, box.top, 0), S3dVecSet(box.right, box.bottom, 0)};
    bounds = {};
    for (const VEC3F& corner : front) {
        S3dBoundsAddPoint(bounds, corner);
        S3dBoundsAddPoint(bounds,
                          S3dVecAdd(S3dVecSet(corner.x * scaleX, corner.y * scaleY, 0), offset));
    }
    bounds.middle = S3dVecLerp(bounds.minimum, bounds.maximum, 0.5);
    return true;
}

// Sides between two corners have points of their own: the light doesn't blur across these.
void CS3dExtrudedOutline::AddSides(std::span<const VEC3F> outline,
                                   const std::vector<bool>& areCorners)
{
    // Unequal scales give front and back edges different directions, so that a side between them
    // is no longer flat and needs triangles.
    constexpr double unlike = 0.01; // scales that bend the sides
    CS3dPolyMesh& mesh = *meshes.emplace_back(MakeRef<CS3dPolyMesh>());
    const size_t count = outline.size();
    const auto start = size_t(std::ranges::find(areCorners, true) - areCorners.begin());
    S3DEXTRUSION extrusion{.offset = offset,
                           .isOutlineClosed = start == count,
                           .isTriangulated = std::fabs(scaleX - scaleY) > unlike,
                           .scaleX = scaleX,
                           .scaleY = scaleY};
    if (extrusion.isOutlineClosed) return S3dMeshExtrude(mesh, outline, extrusion);
    // Walks once round from the first corner back to it. With corners at 1 and 3 of four points
    // the runs are 1, 2, 3 and 3, 0, 1.
    std::vector<VEC3F> run{outline[start]};
    for (size_t i = start + 1; i <= start + count; ++i) {
        run.push_back(outline[i % count]);
        if (!areCorners[i % count]) continue;
        S3dMeshExtrude(mesh, run, extrusion);
        run = {outline[i % count]};
    }
}

// One band of sides for each contour; then both ends, each a single face with all contours.
void CS3dExtrudedOutline::Tessellate(const S3DRENDERSTATE&)
{
    if (!meshes.empty()) return;
    std::vector<VEC3F> all;
    std::vector<uint32_t> ends;
    const auto addContour = [&](const S3DCONTOUR& contour, bool isHole) {
        std::vector<VEC3F> points;
        if (contour.points.size() < 2) return;
        for (const POINT& p : contour.points)
            points.push_back(S3dVecSet(p.x, p.y, 0));
        std::vector<bool> areCorners = contour.areCorners;
        if (points.size() == 2) {
            Thicken(points);
            areCorners.assign(points.size(), true);
        }
        // Outer contours must go counter-clockwise and holes the other way; the corner flags are
        // turned with their points.
        if ((S3dSignedArea(points) < 0) != isHole) {
            std::ranges::reverse(points);
            std::reverse(areCorners.begin(), areCorners.end());
        }
        AddSides(points, areCorners);
        all.insert(all.end(), points.begin(), points.end());
        // The index of the contour's last point: contours of 4 and 3 points give 3 and 6.
        ends.push_back(uint32_t(all.size() - 1));
    };
    for (const S3DCONTOURSET& set : S3dFindContours(outline, detail)) {
        addContour(set.outer, false);
        for (const S3DCONTOUR& hole : set.holes)
            addContour(hole, true);
    }
    if (!all.empty())
        S3dMeshAddCaps(*meshes.emplace_back(MakeRef<CS3dPolyMesh>()), all, ends, offset, scaleX,
                       scaleY);
}

bool CS3dExtrudedOutline::EstimateSize(S3DRENDERSTATE& state)
{
    // Eight points are told as 368 + 832 = 1200 bytes, then 8 + 2 = 10 and 6 * 8 = 48.
    const size_t points = CountPoints();
    *state.estimate = {};
    if (HasOutline()) {
        *state.estimate = {uint32_t(36 * points + 80) + S3dEstimateBytes(points / 2, 4),
                           uint32_t(points + 2), uint32_t(6 * points)};
    }
    return HasOutline();
}
