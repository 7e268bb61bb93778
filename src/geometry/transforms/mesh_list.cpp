// The meshes of one transform: each acts on what the one before it left.
#include "geometry/transforms/mesh_list.h"

#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_record.h"
#include "geometry/transforms/affine_matrix.h"
#include "storage/stream/document_stream.h"

#include <algorithm>
#include <array>

namespace
{

bool BendsLines(const MESHWARP& mesh)
{
    return mesh.curved && !mesh.grid.empty();
}

} // namespace

bool MeshListIsEmpty(const MESHLIST& list)
{
    return std::all_of(list.meshes.begin(), list.meshes.end(),
                       [](const MESHWARP& mesh) { return mesh.grid.empty(); });
}

bool MeshListBendsLines(const MESHLIST& list)
{
    return std::ranges::any_of(list.meshes, BendsLines);
}

void MeshListAppend(MESHLIST& list, const MESHWARP& mesh)
{
    list.meshes.push_back(mesh);
}

MESHWARP& MeshListGetAt(MESHLIST& list, uint32_t index)
{
    return index < list.meshes.size() ? list.meshes[index] : list.meshes.emplace_back();
}

void MeshListReplaceLast(MESHLIST& list, const MESHWARP& mesh)
{
    if (list.meshes.empty()) {
        list.meshes.push_back(mesh);
    } else {
        list.meshes.back() = mesh;
    }
}

bool MeshListRemoveLast(MESHLIST& list)
{
    if (list.meshes.empty()) return false;
    list.meshes.pop_back();
    return true;
}

void MeshListTrimEmpty(MESHLIST& list)
{
    while (!list.meshes.empty() && list.meshes.back().grid.empty())
        list.meshes.pop_back();
}

RECT MeshListGrow(MESHLIST& list, const RECT& box)
{
    RECT bent = box;
    for (MESHWARP& mesh : list.meshes) {
        if (mesh.grid.empty()) continue;
        MeshGrow(mesh, bent);
        std::array corners{POINT{bent.left, bent.top}, POINT{bent.right, bent.top},
                           POINT{bent.left, bent.bottom}, POINT{bent.right, bent.bottom}};
        MeshWarpPoints(mesh, corners, {});
        bent = GeoPointsBounds(corners);
    }
    return bent;
}

void MeshListApplyToShape(const MESHLIST& list, SHAPEREC& shape, const AFFINEMATRIX& matrix,
                          bool refit)
{
    if (list.meshes.empty()) ShapeTransform(shape, matrix);
    for (const MESHWARP& mesh : list.meshes) {
        MeshWarpShape(mesh, shape, matrix, refit);
        if (BendsLines(mesh)) refit = false; // the shape is fine enough now
    }
}

void MeshListWarpPoints(const MESHLIST& list, std::span<POINT> points, const AFFINEMATRIX& matrix)
{
    if (list.meshes.empty()) XformTransformPoints(matrix, points);
    for (const MESHWARP& mesh : list.meshes)
        MeshWarpPoints(mesh, points, matrix);
}

uint32_t MeshListStreamSize(const MESHLIST& list)
{
    uint32_t size = sizeof(uint16_t);
    for (const MESHWARP& mesh : list.meshes)
        size += MeshStreamSize(mesh);
    return size;
}

bool MeshListRead(MESHLIST& list, CDocStream& stream)
{
    uint16_t count;
    list.meshes.clear();
    if (!stream.ReadValue(count)) return false;
    while (count-- > 0) {
        if (!MeshRead(list.meshes.emplace_back(), stream)) return false;
    }
    return true;
}

bool MeshListWrite(const MESHLIST& list, CDocStream& stream)
{
    const size_t count = list.meshes.size();
    if (count > UINT16_MAX || !stream.WriteValue(uint16_t(count))) return false;
    return std::all_of(list.meshes.begin(), list.meshes.end(),
                       [&](const MESHWARP& mesh) { return MeshWrite(mesh, stream); });
}
