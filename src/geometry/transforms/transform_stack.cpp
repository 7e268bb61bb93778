// How transforms of nested drawing compose, and how the stack keeps count of its meshes.
#include "geometry/transforms/transform_stack.h"

#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/mesh_list.h"

#include <algorithm>

XFORMENTRY XformEntryCompose(const XFORMENTRY& first, const XFORMENTRY& second)
{
    XFORMENTRY result = first;
    XformEntryConcat(result, second);
    return result;
}

// A matrix that acts after a warp is the same as a warp to the grid that the matrix has mapped.
void XformEntryConcat(XFORMENTRY& entry, const XFORMENTRY& next)
{
    std::vector<MESHWARP>& meshes = entry.meshes.meshes;
    const std::vector<MESHWARP> added = next.meshes.meshes; // `next` may be the entry itself
    const auto last = std::find_if(meshes.rbegin(), meshes.rend(),
                                   [](const MESHWARP& mesh) { return !mesh.grid.empty(); });
    if (last != meshes.rend()) {
        MeshTransformGrid(*last, next);
    } else if (!XformIsIdentity(next)) {
        XformConcat(entry, next);
    }
    meshes.insert(meshes.end(), added.begin(), added.end());
}

uint32_t XformEntryStreamSize(const XFORMENTRY& entry)
{
    return XformStreamSize(entry) + MeshListStreamSize(entry.meshes);
}

bool XformEntryRead(XFORMENTRY& entry, CDocStream& stream)
{
    return XformRead(entry, stream) && MeshListRead(entry.meshes, stream);
}

bool XformEntryWrite(const XFORMENTRY& entry, CDocStream& stream)
{
    return XformWrite(entry, stream) && MeshListWrite(entry.meshes, stream);
}

void XformStackPush(XFORMSTACK& stack, const XFORMENTRY& entry)
{
    stack.entries.push_back(entry);
    if (!MeshListIsEmpty(stack.entries.back().meshes)) ++stack.meshEntries;
}

bool XformStackPop(XFORMSTACK& stack)
{
    if (stack.entries.empty()) return false;
    if (!MeshListIsEmpty(stack.entries.back().meshes)) --stack.meshEntries;
    stack.entries.pop_back();
    return true;
}

void XformStackReplaceTop(XFORMSTACK& stack, const XFORMENTRY& entry)
{
    const XFORMENTRY top = entry; // it may stand on the stack
    XformStackPop(stack);
    XformStackPush(stack, top);
}

AFFINEMATRIX XformStackComposite(const XFORMSTACK& stack)
{
    AFFINEMATRIX composite;
    for (auto entry = stack.entries.rbegin(); entry != stack.entries.rend(); ++entry)
        XformConcat(composite, *entry);
    return composite;
}

bool XformStackIsIdentity(const XFORMSTACK& stack)
{
    return std::all_of(stack.entries.begin(), stack.entries.end(), [](const XFORMENTRY& entry) {
        return XformIsIdentity(entry) && MeshListIsEmpty(entry.meshes);
    });
}

void XformStackTransformPoints(const XFORMSTACK& stack, std::span<POINT> points)
{
    for (auto entry = stack.entries.rbegin(); entry != stack.entries.rend(); ++entry) {
        XformTransformPoints(*entry, points);
        MeshListWarpPoints(entry->meshes, points, {});
    }
}
