// What all shapes share: measuring by drawing, comparing, and making an empty one of any kind.
#include "model/shapes/shape.h"

#include "engine/render_context.h"
#include "engine/value_guard.h"
#include "geometry/transforms/affine_matrix.h"
#include "model/extension/extension_shape.h"
#include "model/paths/compound_shape.h"
#include "model/paths/poly_curve_shape.h"
#include "model/shapes/ellipse_shape.h"
#include "model/shapes/line_shape.h"
#include "model/shapes/point_list_shape.h"
#include "model/shapes/polygon_shape.h"
#include "model/shapes/rect_shape.h"

bool CShape::IsEqual(const CShape& other) const
{
    return kind == other.kind && GetElementCount() == other.GetElementCount() &&
           GetContentFlags() == other.GetContentFlags() && GetNodeCount() == other.GetNodeCount() &&
           GetKeyPointCount() == other.GetKeyPointCount();
}

void CShape::GetBounds(CRenderContext& context, RECT& out, int, uint32_t drawFlags)
{
    const ValueGuard<uint32_t> measuring(context.outputFlags,
                                         (context.outputFlags & ~OUTPUT_ON) | OUTPUT_BOUNDS);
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

CShapeRef SymNewShape(uint32_t kind, uint32_t tag)
{
    switch (kind) {
    case SHAPETYPE_RECT:
        return new CRectShape;
    case SHAPETYPE_ELLIPSE:
        return new CEllipseShape;
    case SHAPETYPE_POLYGON:
        return new CPolygonShape;
    case SHAPETYPE_LINE:
        return new CLineShape;
    case SHAPETYPE_POLYCURVE:
        return new CPolyCurveShape;
    case SHAPETYPE_COMPOUND:
        return new CCompoundShape;
    case SHAPETYPE_POINTLIST:
        return new CPointListShape;
    default:
        return new CExtDataShape(tag);
    }
}
