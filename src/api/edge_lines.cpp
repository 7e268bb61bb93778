#include "api/edge_lines.h"

#include "api/symbols/symbol_walk.h"
#include "engine/engine_start.h"
#include "geometry/points/line_walker.h"
#include "geometry/shapes/shape_conversion.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/shapes/shape_record.h"
#include "geometry/transforms/affine_matrix.h"
#include "model/lists/shown_part.h"
#include "model/shapes/shape.h"
#include "model/symbols/shape_list_symbol.h"

#include <algorithm>

CEdgeLines::CEdgeLines(CRenderContext& context, const RECT& target)
    : context(context), target{target.left, target.top, target.right, target.bottom},
      right{true, target.right}, bottom{false, target.bottom}
{
}

// The pixels on both sides of an edge, on the page.
RECT CEdgeLines::GetPlace(const EDGE& edge) const
{
    RECT place = GeoBoundsOf(target);
    (edge.isUpright ? place.left : place.top) = edge.outside;
    place = GeoWidenRect(place, 1);
    XformInverseTransformRect(context.GetPageToDevice(), place);
    return place;
}

void CEdgeLines::Add(CSymbolList& list, uint32_t drawFlags, bool withHidden)
{
    const CShownPart atRight(list, context, GetPlace(right), drawFlags, 0);
    const CShownPart atBottom(list, context, GetPlace(bottom), drawFlags, 0);
    const auto reachesEdge = [&](const RECT& box) {
        return atRight.MayShow(box) || atBottom.MayShow(box);
    };
    for (CSymbol* const symbol : list.FindSymbols(reachesEdge)) {
        if (withHidden || symbol->IsVisible()) Add(*symbol, drawFlags);
    }
}

void CEdgeLines::Add(CSymbol& symbol, uint32_t drawFlags)
{
    if (symbol.GetType() == SYMTYPE_PICTURE) {
        SHAPELIST frame = ShapeListInitSingle(ShapeInitBox(SHAPE_RECT, symbol.GetBounds()));
        return AddShapes(frame, true);
    }
    const TransformLevel level(context, symbol.GetTransform());
    const AppliedStyles styles(symbol, context, drawFlags);
    if (CGroupSymbol* const group = ApiGroupOf(&symbol))
        return Add(group->children, styles.GetDrawMask(), true);
    if (symbol.IsShapeList()) {
        auto& list = static_cast<CShapeListSymbol&>(symbol);
        const StyleGuard<CLineStyle> hairline(context.line, GreBlackHairline);
        if (!list.outlinesOnly) return Add(list.children, 0, true);
        for (const CSymbol& member : list.children)
            AddOutline(member.GetShape());
        return;
    }
    AddOutline(symbol.GetShape());
}

// In the styles that are current.
void CEdgeLines::AddOutline(const CShape* outline)
{
    const std::unique_ptr<CLineStyle> fitted = context.line->FitToDevice(context, nullptr);
    const CLineStyle& line = fitted ? *fitted : *context.line;
    // The bounds hold the width of wide lines.
    if (!outline || line.IsWide() || (line.IsNone() && context.fill->IsNone())) return;
    SHAPELIST shapes;
    if (outline->AppendToShapeList(shapes, false, 1)) AddShapes(shapes, line.IsNone());
}

void CEdgeLines::AddShapes(SHAPELIST& shapes, bool isFill)
{
    CoordMapShapeListToDevice(context, shapes);
    for (SHAPEREC& shape : shapes.shapes) {
        ShapeFlatten(shape);
        if (shape.closed && !shape.points.empty()) shape.points.push_back(POINT(shape.points[0]));
        AddRuns(shape.points, right, isFill);
        AddRuns(shape.points, bottom, isFill);
    }
}

// Lines that merely end at an edge have one pixel there.
void CEdgeLines::AddRuns(std::span<const POINT> points, EDGE& edge, bool isFill)
{
    const auto across = edge.isUpright ? &POINT::x : &POINT::y;
    const auto addRun = [&](int32_t from, int32_t to, int32_t fixed, bool isUpright) {
        if (isUpright == edge.isUpright && fixed == edge.outside && from != to) {
            (isFill ? edge.fills : edge.lines).push_back({std::min(from, to), std::max(from, to)});
        }
        return true;
    };
    for (size_t i = 1; i < points.size(); ++i) {
        const POINT from = points[i - 1], to = points[i];
        if (std::max(from.*across, to.*across) >= edge.outside)
            GeoWalkLineIn(target, from, to, addRun, [](int64_t) {});
    }
}

// A pixel that is left free shows wherever no line lies on it.
bool CEdgeLines::EDGE::IsNeeded()
{
    std::ranges::sort(lines, {}, &RUN::first);
    std::vector<RUN> joined;
    for (const RUN& line : lines) {
        if (joined.empty() || line.first > joined.back().last) joined.push_back(line);
        joined.back().last = std::max(joined.back().last, line.last);
    }
    const auto isCovered = [&](const RUN& fill) {
        const auto next = std::ranges::upper_bound(joined, fill.first, {}, &RUN::first);
        return next != joined.begin() && std::prev(next)->last >= fill.last;
    };
    return !joined.empty() && std::ranges::all_of(fills, isCovered);
}

SIZE CEdgeLines::GetNeededPixels()
{
    return {right.IsNeeded(), bottom.IsNeeded()};
}
