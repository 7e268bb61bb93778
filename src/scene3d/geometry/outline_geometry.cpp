/*
 * Keeps a flat outline and the meshes made from it, which can be dropped and built again. The
 * constructor brings the shapes into a common form, drawing has them tessellated, and a release or
 * a change of detail clears the meshes. The point count is kept between calls too and depends on
 * the same detail.
 */
#include "scene3d/geometry/outline_geometry.h"

#include "geometry/shapes/shape_conversion.h"
#include "geometry/shapes/shape_list.h"
#include "scene3d/geometry/outline_contours.h"
#include "scene3d/render/face_emission.h"

#include <algorithm>

CS3dOutlineGeometry::CS3dOutlineGeometry(SHAPELIST list, int32_t detail)
    : CS3dGeometry(true), outline(std::move(list)), detail(detail)
{
    for (SHAPEREC& shape : outline.shapes) {
        const bool isStraight = shape.kind == SHAPE_POLYLINE || shape.kind == SHAPE_RECT;
        isStraight ? ShapeFlatten(shape) : ShapeToBezier(shape);
    }
    RECT bounds = kEmptyRect;
    ShapeListGetBounds(outline, bounds);
    if (HasOutline()) box = bounds;
}

void CS3dOutlineGeometry::SetDetail(int32_t other)
{
    if (HasDetail(other)) return;
    detail = other;
    pointCount = 0;
    meshes.clear();
}

bool CS3dOutlineGeometry::Render(S3DRENDERSTATE& state)
{
    if (state.mode == S3DMODE_RELEASE) {
        meshes.clear();
        return true;
    }
    if (state.mode == S3DMODE_ESTIMATE) return EstimateSize(state);
    // A box that is a single point has nothing to draw; one that is flat in just one direction
    // goes on.
    if (box.left == box.right && box.top == box.bottom) return false;
    if (state.mode == S3DMODE_BOXES) return S3dDrawBoxWireframe(state, *this);
    try {
        Tessellate(state);
    } catch (...) {
        meshes.clear(); // half a solid would stay for the next drawing
        throw;
    }
    // all_of is true for an empty list, hence the test before it.
    return !meshes.empty() &&
           std::ranges::all_of(
               meshes, [&](const CRefHandle<CS3dPolyMesh>& mesh) { return mesh->Render(state); });
}

size_t CS3dOutlineGeometry::CountPoints()
{
    // 0 means not counted yet, which is why SetDetail puts it back to that.
    if (pointCount > 0) return pointCount;
    for (const S3DCONTOURSET& set : S3dFindContours(outline, detail)) {
        pointCount += set.outer.points.size();
        for (const S3DCONTOUR& hole : set.holes)
            pointCount += hole.points.size();
    }
    return pointCount;
}
