// Fourteen figures, some of them the same with and without a fill or a bar.
#include "model/arrowheads/arrowhead_figures.h"

#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "styles/basic/solid_fill.h"
#include "styles/basic/stroked_line.h"

#include <algorithm>

namespace
{

// Draws the built-in heads from a table that the type indexes. ArrowheadDraw picks the row,
// chooses pen and fill by whether the head follows its line, and hands the row's circle, outline
// and bar to helpers. These map the points with the context's matrix and exchange its stack
// afterwards; the other way round, the matrix that places the head would be out of reach.
constexpr POINT kNotched[] = {{-200, -100}, {0, 0}, {-200, 100}, {-100, 0}};
constexpr POINT kArrow[] = {{-200, -100}, {0, 0}, {-200, 100}};
constexpr POINT kSlash[] = {{-100, -100}, {100, 100}};
constexpr POINT kSquare[] = {{-100, -100}, {100, -100}, {100, 100}, {-100, 100}};
constexpr POINT kTriangle[] = {{0, -100}, {100, 100}, {-100, 100}};
constexpr int32_t kBarOfWideLine = 50; // behind the tip, which reaches over the end

struct FIGURE {
    std::span<const POINT> outline;
    bool isClosed, isHollow, hasBar, isCircle;
};
// The index is the head's type, so rows can't change places. Rows 1 to 6 have to stay the arrows,
// since ArrowheadIsArrow tests for that range; row 0 is empty and draws nothing.
constexpr FIGURE kFigures[] = {
    {},
    {kNotched, true, false, false, false},
    {kArrow, true, false, false, false},
    {kArrow, false, false, false, false},
    {kNotched, true, false, true, false},
    {kArrow, true, false, true, false},
    {kArrow, false, false, true, false},
    {{}, false, false, true, false},
    {kSlash, false, false, false, false},
    {kSquare, true, true, false, false},
    {kSquare, true, false, false, false},
    {{}, true, true, false, true},
    {{}, true, false, false, true},
    {kTriangle, true, true, false, false},
    {kTriangle, true, false, false, false},
};

std::unique_ptr<CFillStyle> FillOf(const CLineStyle& line)
{
    switch (line.kind) {
    case LINE_SOLID:
        return std::make_unique<CSolidFill>(line.GetColor1());
    case LINE_STROKED: {
        // A stroked line without a fill of its own counts as black.
        const auto& fill = static_cast<const CStrokedLine&>(line).fill;
        return (fill ? *fill : *GreBlackFill).Clone();
    }
    default:
        return GreNoFill->Clone();
    }
}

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
    // The mapping changes points in place, so the constant figure is copied first.
    std::vector<POINT> points(outline.begin(), outline.end());
    CoordMapModelToPage(context, points);
    const ExchangedStack placed(context);
    return context.DrawPolyline(points, isClosed);
}

bool ArrowheadDraw(CRenderContext& context, uint32_t type, const CLineStyle& line,
                   bool usesLineStyle)
{
    // A type of 15 or more draws nothing and still counts as success.
    if (type >= std::size(kFigures)) return true;
    const FIGURE& figure = kFigures[type];
    // Pen and fill are declared before the guards that put them into the context. Locals go in
    // reverse order, so both styles outlive their guards.
    const std::unique_ptr<CLineStyle> pen = (usesLineStyle ? line : *GreBlackHairline).Clone();
    const std::unique_ptr<CFillStyle> fill = (figure.isHollow ? GreNoFill->Clone()
                                              : usesLineStyle ? FillOf(line)
                                                              : GreBlackFill->Clone());
    const StyleGuard penGuard(context.line, pen.get());
    const StyleGuard fillGuard(context.fill, fill.get());
    const StyleGuard endGuard(context.lineEnd, GreNoLineEnd);

    const bool isBehindTip = ArrowheadIsArrow(type) && usesLineStyle && line.kind == LINE_STROKED;
    const int32_t barX = isBehindTip ? kBarOfWideLine : 0;
    const POINT bar[] = {{barX, -100}, {barX, 100}};
    return (!figure.isCircle || DrawCircle(context)) &&
           (figure.outline.empty() ||
            ArrowheadDrawOutline(context, figure.outline, figure.isClosed)) &&
           (!figure.hasBar || ArrowheadDrawOutline(context, bar, false));
}
