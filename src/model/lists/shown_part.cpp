// How envelopes spread what they bend: no piece of a symbol gets farther from its middle than that.
#include "model/lists/shown_part.h"

#include "geometry/points/rounding.h"
#include "geometry/transforms/transform_stack.h"

#include <cmath>

namespace
{

// The ways on the page for one unit to the right (a and b) and one down (c and d), at most. No cell
// bends more than its grid points part.
LINEARMATRIX GetSpread(const MESHWARP& mesh)
{
    // The grid lies row by row. Each point is compared with its left and upper neighbours, where
    // it has them, and the widest gaps count.
    LINEARMATRIX spread(0, 0, 0, 0);
    for (size_t i = 0; i < mesh.grid.size(); ++i) {
        const auto part = [&](size_t before, double& x, double& y) {
            x = std::max(x, std::abs(double(mesh.grid[i].x) - mesh.grid[before].x));
            y = std::max(y, std::abs(double(mesh.grid[i].y) - mesh.grid[before].y));
        };
        if (i % mesh.columns > 0) part(i - 1, spread.a, spread.b);
        if (i >= mesh.columns) part(i - mesh.columns, spread.c, spread.d);
    }
    // Cells per unit of the source: 5 columns over a width of 200 give 0.02, so a gap of 60 on the
    // page means 1.2 per unit. A width of 0 counts as 1.
    const double across = (mesh.columns - 1.0) / std::max(mesh.width, 1);
    const double down = (mesh.rows - 1.0) / std::max(mesh.height, 1);
    return {spread.a * across, spread.b * across, spread.c * down, spread.d * down};
}

LINEARMATRIX GetSpread(const LINEARMATRIX& matrix)
{
    // Without signs, so that parts which would cancel each other add up instead, and the result
    // stays an upper limit.
    return {std::abs(matrix.a), std::abs(matrix.b), std::abs(matrix.c), std::abs(matrix.d)};
}

LINEARMATRIX GetSpread(const XFORMSTACK& stack)
{
    LINEARMATRIX spread;
    // From the last entry to the first, and within each its matrix, its meshes, then what comes
    // after them. An empty grid is left out, for its spread of zeros would shrink all to a point.
    for (auto entry = stack.entries.rbegin(); entry != stack.entries.rend(); ++entry) {
        XformLinearConcat(spread, GetSpread(*entry));
        for (const MESHWARP& mesh : entry->meshes.meshes) {
            if (!mesh.grid.empty()) XformLinearConcat(spread, GetSpread(mesh));
        }
        XformLinearConcat(spread, GetSpread(XformEntryGetAfter(*entry)));
    }
    return spread;
}

} // namespace

// The members are set in the order of their declaration, which has to keep `toPage` and
// `isOnlyMoved` ahead of the flags that use them. The context is held by reference and must
// outlive this object.
CShownPart::CShownPart(CSymbolList& list, const CRenderContext& context, const RECT& part,
                       uint32_t drawFlags, int64_t sizesOfReach)
    : sizesOfReach(sizesOfReach), part(part), context(context), toPage(context.GetStackComposite()),
      isInPage(!context.HasMeshes() && XformIsIdentity(toPage)),
      isOnlyMoved(!context.HasMeshes() && XformClassify(toPage) <= XFORM_TRANSLATION),
      isAsMeasured(isOnlyMoved && !(drawFlags & DRAW_NO_FILL)),
      mayShowAll(WearsOtherStyles(context, drawFlags) || (!isOnlyMoved && list.HoldsAnnotations()))
{
    // Only Bend reads it, and MayShow calls that for contexts with meshes alone.
    if (context.HasMeshes()) spread = GetSpread(context.GetStack());
}

RECT CShownPart::Bend(const RECT& box) const
{
    POINT middle = GeoRectCentre(box);
    const SIZE size = GeoRectExtent(box);
    // Half the size and one more, against what the rounded middle loses: a width of 10 gives 6.
    // Only the middle goes through the real transforms; the spread limits how far the rest can lie
    // from it.
    const double x = size.cx / 2.0 + 1, y = size.cy / 2.0 + 1;
    CoordMapModelToPagePoint(context, middle);
    const double across = spread.a * x + spread.c * y, down = spread.b * x + spread.d * y;
    return {GeoRound(middle.x - across), GeoRound(middle.y - down), GeoRound(middle.x + across),
            GeoRound(middle.y + down)};
}
