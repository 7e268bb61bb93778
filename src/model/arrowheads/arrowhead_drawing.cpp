// The figures are mapped first and drawn where they lie, so that pens aren't scaled with them.
#include "model/arrowheads/arrowhead_drawing.h"

#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/styles/line_style.h"

namespace
{

// Draws one built-in head. ArrowheadDraw looks the figure up by type, puts pen and fill into the
// context through guards, and draws circle, outline and bar in that order, stopping at the first
// that fails. Each shape has its points mapped with the matrix on the stack; then the stack is
// exchanged and the shape is drawn from the mapped points.
constexpr int32_t kBarOfWideLine = 50; // behind the tip, which reaches over the end

bool DrawCircle(CRenderContext& context)
{
    POINT ends[] = {{-100, 0}, {100, 0}};
    CoordMapModelToPage(context, ends);
    const ExchangedStack placed(context);
    return context.DrawCircle2P(ends[0], ends[1]);
}

} // namespace

bool ArrowheadDrawOutline(CRenderContext& context, std::span<const POINT> outline, bool isClosed)
{
    std::vector<POINT> points(outline.begin(), outline.end());
    CoordMapModelToPage(context, points);
    const ExchangedStack placed(context);
    return context.DrawPolyline(points, isClosed);
}

bool ArrowheadDraw(CRenderContext& context, uint32_t type, const CLineStyle& line,
                   bool usesLineStyle)
{
    if (type >= std::size(kArrowheadFigures)) return true;
    const ARROWHEADFIGURE& figure = kArrowheadFigures[type];
    const std::unique_ptr<CLineStyle> pen = (usesLineStyle ? line : *GreBlackHairline).Clone();
    const std::unique_ptr<CFillStyle> fill =
        ArrowheadMakeFill(figure, usesLineStyle ? &line : nullptr);
    const StyleGuard penGuard(context.line, pen.get());
    const StyleGuard fillGuard(context.fill, fill.get());
    const StyleGuard endGuard(context.lineEnd, GreNoLineEnd);

    // A stroked pen that follows the line moves an arrow's bar from 0 to 50, so that it runs from
    // (50, -100) to (50, 100).
    const bool isBehindTip = ArrowheadIsArrow(type) && usesLineStyle && line.kind == LINE_STROKED;
    const int32_t barX = isBehindTip ? kBarOfWideLine : 0;
    const POINT bar[] = {{barX, -100}, {barX, 100}};
    return (!figure.isCircle || DrawCircle(context)) &&
           (figure.outline.empty() ||
            ArrowheadDrawOutline(context, figure.outline, figure.isClosed)) &&
           (!figure.hasBar || ArrowheadDrawOutline(context, bar, false));
}
