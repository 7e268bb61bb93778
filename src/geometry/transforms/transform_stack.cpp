// How transforms of nested drawing compose, and how the stack keeps count of its meshes.
#include "geometry/transforms/transform_stack.h"

#include "geometry/points/point_algebra.h"
#include "geometry/points/rectangles.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/mesh_list.h"

#include <algorithm>

namespace
{

MESHWARP* FindLastWarp(MESHLIST& list) // null when there is none
{
    const auto last = std::find_if(list.meshes.rbegin(), list.meshes.rend(),
                                   [](const MESHWARP& mesh) { return !mesh.grid.empty(); });
    return last == list.meshes.rend() ? nullptr : &*last;
}

} // namespace

XFORMENTRY XformEntryCompose(const XFORMENTRY& first, const XFORMENTRY& second)
{
    XFORMENTRY result = first;
    XformEntryConcat(result, second);
    return result;
}

// A matrix that acts after a warp is the same as a warp to the grid that the matrix has mapped.
void XformEntryConcat(XFORMENTRY& entry, const XFORMENTRY& next)
{
    const std::vector<MESHWARP> added = next.meshes.meshes; // `next` may be the entry itself
    if (MESHWARP* const last = FindLastWarp(entry.meshes)) {
        MeshTransformGrid(*last, next);
    } else if (!XformIsIdentity(next)) {
        XformConcat(entry, next);
    }
    std::vector<MESHWARP>& meshes = entry.meshes.meshes;
    meshes.insert(meshes.end(), added.begin(), added.end());
}

// The way from the old matrix to the new one is gone behind the envelopes. They are moved with it
// as far as their middle: so whoever looks at the matrix alone finds the place. Where no way leads
// back, the new matrix stands in front, from where it can be taken away again.
XFORMENTRY XformEntryReplaceMatrix(const XFORMENTRY& entry, const AFFINEMATRIX& matrix)
{
    XFORMENTRY result = entry;
    MESHWARP* const last = FindLastWarp(result.meshes);
    if (!last || XformIsSingular(entry) || XformIsSingular(matrix)) {
        static_cast<AFFINEMATRIX&>(result) = matrix;
        return result;
    }
    const AFFINEMATRIX after = XformMultiply(XformInvert(entry), matrix);
    const POINT middle = GeoRectCentre(GeoPointsBounds(last->grid));
    POINT moved = middle;
    XformTransformPoints(after, {&moved, 1});
    const POINT offset = GeoPointDifference(moved, middle);
    result.tx += offset.x;
    result.ty += offset.y;
    for (MESHWARP& mesh : result.meshes.meshes)
        MeshMoveBy(mesh, offset);
    const AFFINEMATRIX back(1, 0, 0, 1, -double(offset.x), -double(offset.y));
    MeshTransformGrid(*last, XformMultiply(back, after));
    return result;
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
