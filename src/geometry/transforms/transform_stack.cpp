// How transforms of nested drawing compose, and how the stack keeps count of its meshes.
#include "geometry/transforms/transform_stack.h"

#include "geometry/points/point_algebra.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/mesh_list.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

namespace
{

// Null when there is none.
template <class Meshes> auto* FindLastWarp(Meshes&& meshes)
{
    // Searches from the back and skips meshes without a grid, which may stand behind the last one
    // that has one.
    const auto last = std::find_if(meshes.rbegin(), meshes.rend(),
                                   [](const MESHWARP& m) { return !m.grid.empty(); });
    return last == meshes.rend() ? nullptr : &*last;
}

// Does what the matrix does with all that the mesh before it can yield. Its size is a power of two:
// so FindMatrix finds exactly the matrix again that made it.
MESHWARP MakeStraightMesh(const AFFINEMATRIX& matrix, const MESHWARP& before)
{
    constexpr uint32_t kCells = 8, kSmallest = 1024 * kCells, kLargest = 1 << 30;
    // Weights aren't negative and add up to one, so interpolated points stay within the bounds of
    // the grid.
    const auto [left, top, right, bottom] = GeoPointsBounds(before.grid);
    const int64_t extent = std::max(int64_t{right} - left, int64_t{bottom} - top);
    // Eight cells divide such a size without remainder, so each lattice step is exact: an extent
    // of 10000 gives 16384 and cells of 2048.
    const uint32_t size = std::bit_ceil(uint32_t(std::clamp<int64_t>(extent, kSmallest, kLargest)));
    MESHWARP mesh;
    MeshInit(mesh, {left, top, GeoSaturate(int64_t{left} + size), GeoSaturate(int64_t{top} + size)},
             kCells, kCells, false);
    MeshTransformGrid(mesh, matrix);
    return mesh;
}

// Reads the matrix off three corners: both ends of the first row and the start of the last. With
// width 8192 and the first row going from x = 100 to 16484, the scale is 16384 / 8192 = 2. The
// other grid points aren't looked at, so XformEntryFromStored has to compare the whole mesh.
AFFINEMATRIX FindMatrix(const MESHWARP& straight)
{
    const DPOINT origin = GeoToDouble(straight.grid.front());
    const DPOINT right = GeoToDouble(straight.grid[straight.columns - 1]);
    const DPOINT below = GeoToDouble(straight.grid[straight.grid.size() - straight.columns]);
    const double width = straight.width, height = straight.height;
    return XformMultiply({1, 0, 0, 1, -double(straight.left), -double(straight.top)},
                         {(right.x - origin.x) / width, (right.y - origin.y) / width,
                          (below.x - origin.x) / height, (below.y - origin.y) / height, origin.x,
                          origin.y});
}

// The mean of all grid lines: corners alone may come together. Where something flat gets many times
// as high, what lies beside it goes only a little farther away.
LINEARMATRIX FindTrend(const MESHWARP& mesh)
{
    constexpr double kFarthest = 1.5;
    // Adds up the vectors from start to end of each line. `next` leads to the start of the
    // following line, `way` to the end of the same one. The result is per unit of the rectangle.
    const auto findStep = [&](size_t lines, size_t next, size_t way, int32_t length) {
        DPOINT sum{0, 0};
        for (size_t i = 0; i < lines; ++i) {
            const POINT from = mesh.grid[i * next], to = mesh.grid[i * next + way];
            sum.x += double(to.x) - from.x;
            sum.y += double(to.y) - from.y;
        }
        const double parts = double(lines) * std::max(length, 1);
        return DPOINT{sum.x / parts, sum.y / parts};
    };
    const size_t columns = mesh.columns, rows = mesh.rows;
    const DPOINT right = findStep(rows, columns, columns - 1, mesh.width);
    const DPOINT down = findStep(columns, 1, (rows - 1) * columns, mesh.height);
    const double across = std::hypot(right.x, right.y), along = std::hypot(down.x, down.y);
    // Each direction is cut to 1.5 times the other, or to 1.5 if the other is shorter than 1.
    // Lengths of 1 across and 10 along give y = 0.15, so 10 becomes 1.5. A length of 0 divides to
    // infinity, which min turns into 1.
    const double x = std::min(1.0, kFarthest * std::max(along, 1.0) / across);
    const double y = std::min(1.0, kFarthest * std::max(across, 1.0) / along);
    return {right.x * x, right.y * x, down.x * y, down.y * y};
}

} // namespace

// The reference leads into the entry and holds only until its meshes change. Without a warp it is
// the static identity.
const AFFINEMATRIX& XformEntryGetAfter(const XFORMENTRY& entry)
{
    static const AFFINEMATRIX kIdentity;
    const MESHWARP* const last = FindLastWarp(entry.meshes.meshes);
    return last ? last->after : kIdentity;
}

AFFINEMATRIX XformEntryGetMatrix(const XFORMENTRY& entry)
{
    if (entry.meshes.meshes.empty()) return entry;
    return XformMultiply(entry, XformEntryGetAfter(entry));
}

LINEARMATRIX XformEntryGetTrend(const XFORMENTRY& entry)
{
    // Concatenates in the order in which a point meets them: matrix, envelopes, then what follows
    // these.
    LINEARMATRIX trend = entry;
    for (const MESHWARP& mesh : entry.meshes.meshes) {
        if (!mesh.grid.empty()) XformLinearConcat(trend, FindTrend(mesh));
    }
    XformLinearConcat(trend, XformEntryGetAfter(entry));
    return trend;
}

XFORMENTRY XformEntryCompose(const XFORMENTRY& first, const XFORMENTRY& second)
{
    XFORMENTRY result = first;
    XformEntryConcat(result, second);
    return result;
}

// Further envelopes bend what the matrix has moved: only then it goes into the grid before them.
void XformEntryConcat(XFORMENTRY& entry, const XFORMENTRY& next)
{
    const XFORMENTRY added = next; // which may be the entry itself
    std::vector<MESHWARP>& meshes = entry.meshes.meshes;
    MESHWARP* const last = FindLastWarp(meshes);
    // Without a warp the new matrix joins the entry's own. With one it joins `after`: a move by 10
    // and then one by 5 make 15 there, and the grid isn't rounded again.
    XformConcat(last ? last->after : entry, added);
    if (last && !MeshListIsEmpty(added.meshes)) {
        // Only the last warp's `after` is applied, so this one must go into its grid before
        // another warp follows. The added meshes bring their own.
        MeshTransformGrid(*last, last->after);
        last->after = {};
    }
    // Inserting may move the meshes in memory, so `last` can't be used from here on.
    meshes.insert(meshes.end(), added.meshes.meshes.begin(), added.meshes.meshes.end());
}

// Chooses `after` so that both matrices together give the wanted one: with a scale of 2 before the
// envelopes and 6 wanted, it becomes 3. A singular matrix has no inverse: then `after` is reset
// and the entry's own matrix replaced, as it is without a warp.
void XformEntrySetMatrix(XFORMENTRY& entry, const AFFINEMATRIX& matrix)
{
    MESHWARP* const last = FindLastWarp(entry.meshes.meshes);
    const bool isBehind = last && !XformIsSingular(entry);
    if (last) last->after = isBehind ? XformMultiply(XformInvert(entry), matrix) : AFFINEMATRIX();
    // The cast assigns the matrix alone and leaves the meshes.
    if (!isBehind) static_cast<AFFINEMATRIX&>(entry) = matrix;
}

// ---- stored form ----
// A matrix and its envelopes, and nothing after them. There a move goes into all of them, and what
// else the last matrix does is done by one envelope more, which doesn't bend.

XFORMENTRY XformEntryToStored(const XFORMENTRY& entry)
{
    XFORMENTRY stored = entry;
    std::vector<MESHWARP>& meshes = stored.meshes.meshes;
    MESHWARP* const last = FindLastWarp(meshes);
    if (!last || XformIsIdentity(last->after)) return stored;
    const AFFINEMATRIX after = std::exchange(last->after, {});
    // Takes the matrix as it will be found again once the grid has rounded it, so the choice below
    // rests on what the stored form can hold.
    const AFFINEMATRIX rounded = FindMatrix(MakeStraightMesh(after, *last));
    if (XformClassify(rounded) > XFORM_TRANSLATION) {
        meshes.push_back(MakeStraightMesh(rounded, *last));
        return stored;
    }
    // Moving the first matrix and every rectangle and grid alike moves just the result: with 40, a
    // point that came to 10 comes to 50, finds the same place in the moved mesh and leaves it 40
    // farther on.
    const POINT offset{GeoRound(rounded.tx), GeoRound(rounded.ty)};
    stored.tx += offset.x;
    stored.ty += offset.y;
    for (MESHWARP& mesh : meshes)
        MeshMoveBy(mesh, offset);
    return stored;
}

void XformEntryFromStored(XFORMENTRY& entry)
{
    std::vector<MESHWARP>& meshes = entry.meshes.meshes;
    // The last mesh can stand for a matrix only if a warp before it can take that matrix as its
    // `after`.
    if (meshes.size() < 2 || meshes.back().grid.empty()) return;
    MESHWARP* const before = FindLastWarp(std::span(meshes).first(meshes.size() - 1));
    if (!before) return;
    // Builds the mesh again from the matrix and compares: one displaced grid point is enough to
    // keep it as an envelope.
    const AFFINEMATRIX matrix = FindMatrix(meshes.back());
    if (XformClassify(matrix) <= XFORM_TRANSLATION || // an envelope that nobody has bent yet
        !MeshIsEqual(meshes.back(), MakeStraightMesh(matrix, *before))) {
        return;
    }
    // Removing the last mesh leaves `before` valid, since it points to an earlier one.
    meshes.pop_back();
    before->after = matrix;
}

uint32_t XformEntryStreamSize(const XFORMENTRY& entry)
{
    // Measured in the stored form, which can have one mesh more than the entry.
    const XFORMENTRY stored = XformEntryToStored(entry);
    return XformStreamSize(stored) + MeshListStreamSize(stored.meshes);
}

bool XformEntryRead(XFORMENTRY& entry, CDocStream& stream)
{
    if (!XformRead(entry, stream) || !MeshListRead(entry.meshes, stream)) return false;
    XformEntryFromStored(entry);
    return true;
}

bool XformEntryWrite(const XFORMENTRY& entry, CDocStream& stream)
{
    const XFORMENTRY stored = XformEntryToStored(entry);
    return XformWrite(stored, stream) && MeshListWrite(stored.meshes, stream);
}

// ---- the stack ----

void XformStackPush(XFORMSTACK& stack, const XFORMENTRY& entry)
{
    stack.entries.push_back(entry);
    // Looks at the copy on the stack: `entry` may have lain in the vector itself, which push_back
    // can move.
    if (!MeshListIsEmpty(stack.entries.back().meshes)) ++stack.meshEntries;
}

bool XformStackPop(XFORMSTACK& stack)
{
    if (stack.entries.empty()) return false;
    // Uses the same test as XformStackPush, before the entry is gone. An entry that gained its
    // first grid or lost its last one while on the stack would upset the count.
    if (!MeshListIsEmpty(stack.entries.back().meshes)) --stack.meshEntries;
    stack.entries.pop_back();
    return true;
}

void XformStackReplaceTop(XFORMSTACK& stack, const XFORMENTRY& entry)
{
    const XFORMENTRY top = entry; // it may stand on the stack
    // Popping and pushing, rather than assigning, keeps meshEntries right when only one of the two
    // has a grid.
    XformStackPop(stack);
    XformStackPush(stack, top);
}

AFFINEMATRIX XformStackComposite(const XFORMSTACK& stack)
{
    AFFINEMATRIX composite;
    for (auto entry = stack.entries.rbegin(); entry != stack.entries.rend(); ++entry)
        XformConcat(composite, XformEntryGetMatrix(*entry));
    return composite;
}

bool XformStackIsIdentity(const XFORMSTACK& stack)
{
    // `after` needs no test, as it counts only with a mesh that has a grid, and then the list
    // isn't empty. A stack without entries is the identity.
    return std::all_of(stack.entries.begin(), stack.entries.end(), [](const XFORMENTRY& entry) {
        return XformIsIdentity(entry) && MeshListIsEmpty(entry.meshes);
    });
}

void XformStackTransformPoints(const XFORMSTACK& stack, std::span<POINT> points)
{
    for (auto entry = stack.entries.rbegin(); entry != stack.entries.rend(); ++entry) {
        XformTransformPoints(*entry, points);
        // The list gets the identity, since `after` acts in the step that follows.
        MeshListWarpPoints(entry->meshes, points, {});
        XformTransformPoints(XformEntryGetAfter(*entry), points);
    }
}
