/*
 * Gathers lit faces in flat arrays and readies them for drawing. AddPolygon appends camera points,
 * which a polygon names by position and count, and projecting puts the screen point of each at the
 * same position. Sort or Finish then empties the camera points but keeps those of the screen. So
 * more faces may come only after Clear: they would start at position 0 again and be drawn with the
 * screen points of older ones.
 */
#include "scene3d/render/face_list.h"

#include "scene3d/render/depth_sort.h"

#include <cstdlib>
#include <limits>

void S3DPOLYGONS::TakeNewPoints(S3DPOLYGON& polygon, size_t firstPoint) const
{
    polygon.firstPoint = uint32_t(firstPoint);
    polygon.pointCount = uint32_t(cameraPoints.size() - firstPoint);
    // The range starts inside out, so that the first point sets both ends: z of -5 and -9 give
    // nearest -5 and farthest -9.
    polygon.farthest = std::numeric_limits<float>::max();
    polygon.nearest = -polygon.farthest;
    for (const VEC3F& point : GetCamera(polygon)) {
        polygon.farthest = std::min(polygon.farthest, point.z);
        polygon.nearest = std::max(polygon.nearest, point.z);
    }
}

void S3DPOLYGONS::ProjectNewPoints(const S3DRENDERSTATE& state)
{
    screenPoints.reserve(cameraPoints.capacity());
    VEC3F some[64];
    // The length of screenPoints tells how far projecting has come; a repeated call takes only
    // what was appended since.
    while (screenPoints.size() < cameraPoints.size()) {
        const size_t count = std::min(std::size(some), cameraPoints.size() - screenPoints.size());
        std::copy_n(cameraPoints.begin() + ptrdiff_t(screenPoints.size()), count, some);
        state.camera.Project({some, count}, state.viewport);
        for (size_t i = 0; i < count; ++i)
            screenPoints.push_back({some[i].x, some[i].y});
    }
}

void CS3dPolygonRenderer::Clear()
{
    // The next picture is likely to need as much memory.
    list.polygons.clear();
    list.wholes.clear();
    list.cameraPoints.clear();
    list.screenPoints.clear();
    list.cutSides.clear();
    list.contourEnds.clear();
    list.lines.clear();
}

void CS3dPolygonRenderer::AddPolygon(std::span<const int32_t> indices,
                                     std::span<const VEC3F> camera, const VEC3F& colour,
                                     uint32_t flags)
{
    const size_t firstPoint = list.cameraPoints.size();
    S3DPOLYGON& polygon = list.polygons.emplace_back();
    polygon.firstContour = uint32_t(list.contourEnds.size());
    list.cameraPoints.resize(firstPoint + indices.size());
    VEC3F* out = &list.cameraPoints[firstPoint];
    for (size_t i = 0; i < indices.size(); ++i) {
        // Ends count from the polygon's own first point: 4, 7, -9, 2, 5, -6 gives 2 and 5. Vertex
        // 0 cannot end a contour, as it has no negative.
        if (indices[i] < 0) list.contourEnds.push_back(uint32_t(i));
        *out++ = camera[size_t(std::abs(indices[i]))];
    }
    polygon.contourCount = uint32_t(list.contourEnds.size()) - polygon.firstContour;
    polygon.flags = flags | (polygon.contourCount > 0 ? S3DPOLY_CONTOURS : 0u);
    polygon.colour = colour;
    list.TakeNewPoints(polygon, firstPoint);
}

void CS3dPolygonRenderer::SetLine(size_t firstPolygon, CS3dLineAttribute* line)
{
    // They share the number of the entry that is appended next.
    for (size_t i = firstPolygon; i < list.polygons.size(); ++i)
        list.polygons[i].line = uint32_t(list.lines.size());
    if (firstPolygon < list.polygons.size()) list.lines.emplace_back(line);
}

bool CS3dPolygonRenderer::Sort(const S3DRENDERSTATE& state, bool exact, bool contours)
{
    list.ProjectNewPoints(state);
    const S3DSORTRESULT result = S3dSortByDepth(list, state, exact, contours);
    if (result == S3DSORT_STOPPED) Clear();
    list.cameraPoints = {};
    return result == S3DSORT_DONE;
}

void CS3dPolygonRenderer::Finish(const S3DRENDERSTATE& state)
{
    list.ProjectNewPoints(state);
    list.cameraPoints = {};
}
