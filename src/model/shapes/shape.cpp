// What all shapes share: measuring by drawing, and comparing.
#include "model/shapes/shape.h"

#include "engine/render_context.h"
#include "engine/value_guard.h"
#include "geometry/transforms/affine_matrix.h"
#include "model/paths/compound_shape.h"
#include "model/paths/poly_curve_shape.h"
#include "model/shapes/line_shape.h"

namespace
{

// Gives shapes their common defaults: measuring by a Render that only gathers bounds, shifting by
// a matrix, comparing by counts and casting by kind. A derived class gets the first two from its
// own Render and Transform. CountMembers answers 0 for whatever isn't a compound, so IsEqual can
// use it on any kind.
uint32_t CountMembers(const CShape& shape)
{
    return shape.GetKind() == SHAPETYPE_COMPOUND
               ? static_cast<const CCompoundShape&>(shape).members.GetCount()
               : 0;
}

} // namespace

CObjectRef CShape::Clone()
{
    return CloneShape();
}

CPolyCurveRef CShape::ToPolyCurve() const
{
    return nullptr;
}

uint32_t CShape::GetDrawWeight() const
{
    constexpr uint32_t kPointsOfSymbol = 4;
    // Whole division: 12 points weigh 3, and fewer than 4 weigh 0.
    return GetDrawnPointCount() / kPointsOfSymbol;
}

bool CShape::IsEqual(const CShape& other) const
{
    return kind == other.kind && CountMembers(*this) == CountMembers(other) &&
           GetContentFlags() == other.GetContentFlags() && GetNodeCount() == other.GetNodeCount() &&
           GetDrawnPointCount() == other.GetDrawnPointCount() &&
           GetKeyPointCount() == other.GetKeyPointCount();
}

void CShape::GetBounds(CRenderContext& context, RECT& out, int, uint32_t drawFlags)
{
    const ValueGuard<uint32_t> measuring(context.outputFlags,
                                         (context.outputFlags & ~OUTPUT_ON) | OUTPUT_BOUNDS);
    // In a nested call the bounds gathered so far stay and are part of the result.
    if (context.nesting == 0) context.bounds = kEmptyRect; // a path of one point draws nothing
    Render(context, drawFlags);
    out = context.bounds;
}

void CShape::Offset(POINT delta)
{
    Transform(AFFINEMATRIX(1, 0, 0, 1, delta.x, delta.y));
}

CLineShape* CShape::AsLine()
{
    // The cast rests on the kind alone, so no other class may pass SHAPETYPE_LINE to the
    // constructor.
    return kind == SHAPETYPE_LINE ? static_cast<CLineShape*>(this) : nullptr;
}

CCompoundShape* CShape::AsCompound()
{
    return kind == SHAPETYPE_COMPOUND ? static_cast<CCompoundShape*>(this) : nullptr;
}

CPolyCurveShape* CShape::AsPolyCurve()
{
    return kind == SHAPETYPE_POLYCURVE ? static_cast<CPolyCurveShape*>(this) : nullptr;
}
