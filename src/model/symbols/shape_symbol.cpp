// Shape symbols leave drawing, measuring and comparing to their outlines.
#include "model/symbols/shape_symbol.h"

#include "model/symbols/clip_rectangle.h"

CShapeSymbol::CShapeSymbol(CShape* shape) : CStyledSymbol(SYMTYPE_SHAPE), shape(shape) {}

void CShapeSymbol::SetShape(CShape* other)
{
    shape.Assign(other);
    Changed();
}

void CShapeSymbol::CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask)
{
    out = kEmptyRect;
    if (shape) shape->GetBounds(context, out, mode, drawMask);
}

bool CShapeSymbol::DrawGeometry(CRenderContext& context, uint32_t drawMask)
{
    return !shape || shape->Render(context, drawMask);
}

bool CShapeSymbol::IsEqual(const CSymbol& other) const
{
    if (!CSymbol::IsEqual(other) || GetElementCount() != other.GetElementCount()) return false;
    const auto& symbol = static_cast<const CShapeSymbol&>(other);
    if (!styles.IsEqualButEffect(symbol.styles)) return false;
    return shape && symbol.shape ? shape->IsEqual(*symbol.shape) : !shape && !symbol.shape;
}

uint32_t CShapeSymbol::GetContentFlags() const
{
    return shape ? shape->GetContentFlags() : 0;
}

uint32_t CShapeSymbol::GetElementCount() const
{
    return shape ? 1 + shape->GetElementCount() : 1; // only a compound path has elements
}

void CShapeSymbol::SetStyle2(const CLineEndStyle* lineEnd, uint32_t mask)
{
    if (shape && shape->IsClosed()) {
        styleMask = SymMergeStyleMask(styleMask, mask, STYLEMASK_LINE_END);
    } else {
        CStyledSymbol::SetStyle2(lineEnd, mask);
    }
}

void CShapeSymbol::SetStyle3(const CFillStyle* fill, uint32_t mask)
{
    if (shape && !shape->IsClosed()) {
        styleMask = SymMergeStyleMask(styleMask, mask, STYLEMASK_FILL);
    } else {
        CStyledSymbol::SetStyle3(fill, mask);
    }
}

void CClipShapeSymbol::CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask)
{
    CShapeSymbol::CalcBounds(context, out, mode, drawMask);
    SymClipBounds(context, clip, out);
}

bool CClipShapeSymbol::DrawGeometry(CRenderContext& context, uint32_t drawMask)
{
    if (!shape) return true;
    const ClipLevel level(context, clip);
    return shape->Render(context, drawMask);
}
