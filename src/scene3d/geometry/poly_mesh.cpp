// Stored as four arrays of points (vertices, vertex normals, face normals, carried along), a block
// 0x1016 with the u16 number of faces, and for each face a block 0x1068: u32 count, so many u32
// numbers of vertices.
#include "scene3d/geometry/poly_mesh.h"

#include "scene3d/geometry/face_normal.h"
#include "scene3d/model/node_archive.h"
#include "scene3d/render/render_state.h"

#include <algorithm>
#include <cstdlib>

namespace
{

constexpr uint32_t kFaceBlock = 0x1068;

// The count takes a word of its own: a triangle needs (3 + 1) * 4 = 16 bytes.
uint32_t FaceBlockSize(size_t count)
{
    return uint32_t((count + 1) * sizeof(uint32_t));
}

// Memory grows with the numbers that arrive.
bool ReadIndices(CS3dArchive& archive, std::vector<int32_t>& indices)
{
    uint32_t left = 0;
    int32_t some[256];
    indices.clear();
    if (!archive.ReadBegin() || !archive.stream.ReadValue(left)) return false;
    while (left > 0) {
        // A count of 600 is taken in portions of 256, 256 and 88.
        const uint32_t count = std::min(left, uint32_t(std::size(some)));
        if (!archive.stream.Read(some, count * uint32_t(sizeof(int32_t)))) return false;
        indices.insert(indices.end(), some, some + count);
        left -= count;
    }
    return true;
}

} // namespace

// The vertices must be in the mesh before the face that names them, as its normal is worked out
// here. Vertex 0 can't end an outline, since -0 is 0.
void CS3dPolyMesh::AddFace(std::span<const int32_t> added, S3DNORMALRULE rule)
{
    const size_t count = added.size();
    // The remainder lets the corners behind the last one start again at the first.
    const auto getPoint = [&](size_t i) { return vertices[size_t(std::abs(added[i % count]))]; };
    VEC3F normal;
    // In a triangle the products at all three corners are the same, so their sum would only be a
    // longer normal.
    if (rule == S3DNORMAL_SUM && count != 3) {
        for (size_t i = 0; i < count; ++i) {
            const VEC3F corner = getPoint(i);
            // Each product is as long as twice the area of its three corners, so large corners
            // weigh more. A counterclockwise unit square in x and y gives (0, 0, 1) four times, in
            // all (0, 0, 4).
            normal = S3dVecAdd(normal, S3dVecCross(S3dVecSubtract(corner, getPoint(i + 1)),
                                                   S3dVecSubtract(corner, getPoint(i + 2))));
        }
    } else {
        normal = S3dFaceNormal(count, getPoint);
    }
    // Normals and faces grow together: one number finds both.
    faceNormals.push_back(normal);
    faces.push_back({uint32_t(indices.size()), uint32_t(count)});
    indices.insert(indices.end(), added.begin(), added.end());
}

bool CS3dPolyMesh::GetBounds(S3DBOUNDS& bounds) const
{
    bounds = {};
    S3dBoundsFromPoints(bounds, vertices);
    return !vertices.empty();
}

// Call this when all faces are there: a list that has been filled is answered as it is.
const std::vector<VEC3F>& CS3dPolyMesh::GetVertexNormals()
{
    if (!vertexNormals.empty()) return vertexNormals;
    vertexNormals.resize(vertices.size());
    for (size_t face = 0; face < faces.size(); ++face) {
        for (const int32_t index : GetFace(face)) {
            VEC3F& normal = vertexNormals[size_t(std::abs(index))];
            // Longer face normals weigh more: (0, 0, 3) and (1, 0, 0) add up to (1, 0, 3), which
            // becomes about (0.32, 0, 0.95).
            normal = S3dVecAdd(normal, faceNormals[face]);
        }
    }
    // A vertex that no face uses keeps the zero vector.
    for (VEC3F& normal : vertexNormals)
        S3dVecNormalize(normal);
    return vertexNormals;
}

bool CS3dPolyMesh::EstimateSize(S3DRENDERSTATE& state)
{
    *state.estimate = {S3dEstimateBytes(faces.size() * 2 / 3, 4), uint32_t(faces.size()),
                       uint32_t(vertices.size())};
    return true;
}

bool CS3dPolyMesh::Read(CS3dArchive& archive)
{
    if (!S3dReadPointArrayChunk(archive, vertices) ||
        !S3dReadPointArrayChunk(archive, vertexNormals) ||
        !S3dReadPointArrayChunk(archive, faceNormals) || !S3dReadPointArrayChunk(archive, carried))
        return false;
    // Normals are found by the number of their vertex. A list of another length is dropped, and
    // GetVertexNormals makes a new one.
    if (vertexNormals.size() != vertices.size()) vertexNormals.clear();
    return ReadFaces(archive);
}

bool CS3dPolyMesh::ReadFaces(CS3dArchive& archive)
{
    uint16_t count = 0;
    std::vector<int32_t> face;
    faces.clear();
    indices.clear();
    // Read has filled the normals by now; there must be one for each face.
    if (!archive.ReadBegin() || !archive.stream.ReadValue(count) || count != faceNormals.size())
        return false;
    // Later steps look up vertices without checking the number, so one outside the list fails the
    // whole mesh here.
    const auto isVertex = [this](int32_t index) {
        return index >= 0 && size_t(index) < vertices.size();
    };
    for (uint32_t i = 0; i < count; ++i) {
        if (!ReadIndices(archive, face) || !std::ranges::all_of(face, isVertex)) return false;
        faces.push_back({uint32_t(indices.size()), uint32_t(face.size())});
        indices.insert(indices.end(), face.begin(), face.end());
    }
    return true;
}

bool CS3dPolyMesh::Write(CS3dArchive& archive)
{
    constexpr uint32_t toldSize = 4; // of 2 bytes
    // The number of faces must fit 16 bits; a mesh with more than 65535 is refused before anything
    // is written.
    if (faces.size() > UINT16_MAX || !S3dWritePointArrayChunk(archive, vertices) ||
        !S3dWritePointArrayChunk(archive, vertexNormals) ||
        !S3dWritePointArrayChunk(archive, faceNormals) ||
        !S3dWritePointArrayChunk(archive, carried) ||
        !archive.WriteBegin(S3DKIND_POLY_MESH, toldSize) ||
        !archive.stream.WriteValue(uint16_t(faces.size())))
        return false;
    for (size_t i = 0; i < faces.size(); ++i) {
        const std::span<const int32_t> face = GetFace(i);
        if (!archive.WriteBegin(kFaceBlock, FaceBlockSize(face.size())) ||
            !archive.stream.WriteValue(uint32_t(face.size())) ||
            !archive.stream.Write(face.data(), uint32_t(face.size_bytes())))
            return false;
    }
    return true;
}
