// A mesh in each mode. Closed meshes leave out the faces that look away, and draw the edge between
// two faces once.
#include "scene3d/geometry/poly_mesh.h"
#include "scene3d/render/face_emission.h"

#include <cstdlib>

namespace
{

// A contour ends in a negated vertex number, and so does the last one, which is why the last entry
// is enough to tell.
bool HasContours(std::span<const int32_t> face)
{
    return !face.empty() && face.back() < 0;
}

} // namespace

bool CS3dPolyMesh::Render(S3DRENDERSTATE& state)
{
    // This relies on the order of the modes: from S3DMODE_BOXES up, the whole face count is taken
    // from the budget before anything is drawn, even if that is just the box.
    if (state.mode >= S3DMODE_BOXES && !state.budget.TakeFaces(faces.size())) return false;
    switch (state.mode) {
    case S3DMODE_ESTIMATE:
        return EstimateSize(state);
    case S3DMODE_BOXES:
        return S3dDrawBoxWireframe(state, *this);
    case S3DMODE_WIREFRAME:
        return DrawWireframe(state);
    case S3DMODE_FLAT:
        return DrawFlat(state);
    case S3DMODE_GOURAUD:
    case S3DMODE_PIXELS:
        return DrawRaster(state);
    default:
        return false;
    }
}

bool CS3dPolyMesh::DrawWireframe(S3DRENDERSTATE& state) const
{
    const S3DMESHPOINTS points(state, vertices);
    for (size_t i = 0; i < faces.size(); ++i) {
        const std::span<const int32_t> face = GetFace(i);
        // The neighbours of a closed mesh walk their common edge in opposite directions; in a strip
        // of open ones, the edge at the third corner is that of the next face.
        const bool drawsAll = isClosed ? HasContours(face) : i + 1 == faces.size();
        // A skipped edge returns true so that the walk goes on. In a closed mesh, the face that
        // goes from 3 to 7 draws that edge; its neighbour goes from 7 to 3 and leaves it out.
        const bool isDrawn = S3dForEachEdge(face, [&](size_t from, size_t to, size_t place) {
            const bool isOwn = drawsAll || (isClosed ? to > from : place != 2);
            return !isOwn || S3dDrawEdge(state, points, from, to);
        });
        if (!isDrawn) return false;
    }
    return true;
}

bool CS3dPolyMesh::DrawFlat(S3DRENDERSTATE& state) const
{
    const S3DMESHPOINTS points(state, vertices);
    for (size_t i = 0; i < faces.size(); ++i) {
        const std::span<const int32_t> face = GetFace(i);
        if (face.size() < 3) continue;
        const VEC3F normal = S3dXformNormal(faceNormals[i], points.normalMatrix);
        // One corner stands for the whole face. Its number may be negated as the end of a contour,
        // hence the abs.
        if (state.camera.SeesFront(points.world[size_t(std::abs(face[0]))], normal)) {
            S3dAddFlatFace(state, points, face, normal);
        } else if (!isClosed) {
            // An open mesh can be seen from behind, so the normal is turned over to the side in
            // view.
            S3dAddFlatFace(state, points, face, S3dVecScale(-1, normal));
        }
    }
    return true;
}

bool CS3dPolyMesh::DrawRaster(S3DRENDERSTATE& state)
{
    const S3DMESHPOINTS points(state, vertices);
    const std::vector<VEC3F>& normals = GetVertexNormals();
    // Works out one value for each vertex, which its faces then share: the result of S3dShade for
    // S3DMODE_GOURAUD, else the normal itself. A `side` of -1 gives the values for the back.
    const auto getValues = [&](double side) {
        std::vector<VEC3F> values(vertices.size());
        for (size_t i = 0; i < values.size(); ++i) {
            const VEC3F normal = S3dVecScale(side, S3dXformNormal(normals[i], points.normalMatrix));
            values[i] =
                state.mode == S3DMODE_GOURAUD ? S3dShade(state, points.world[i], normal) : normal;
        }
        return values;
    };
    // In a closed mesh `back` is just a filler, as faces that look away are skipped below.
    const std::vector<VEC3F> front = getValues(1), back = isClosed ? front : getValues(-1);
    for (size_t i = 0; i < faces.size(); ++i) {
        const std::span<const int32_t> face = GetFace(i);
        if (face.size() < 3) continue;
        const VEC3F normal = S3dXformNormal(faceNormals[i], points.normalMatrix);
        // The face normal decides for all corners at once, so a face never mixes the values of
        // both sides.
        const bool isFront =
            state.camera.SeesFront(points.world[size_t(std::abs(face[0]))], normal);
        if (isFront || !isClosed) S3dAddRasterFace(state, points, face, isFront ? front : back);
    }
    return true;
}
