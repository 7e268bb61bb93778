// Draws what the engine has laid out, and what lies behind it.
#include "engine/engine_start.h"
#include "engine/measuring_context.h"
#include "engine/render_context.h"
#include "engine/text/text_bar.h"
#include "engine/value_guard.h"
#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/transforms/affine_matrix.h"
#include "model/symbols/styled_object.h"
#include "model/symbols/symbol.h"
#include "text/draw/letter_ink.h"
#include "text/host/font_metrics_cache.h"
#include "text/object/drawing_text.h"

#include <algorithm>
#include <vector>

bool CDrawingText::Layout(CRenderContext& context, uint32_t drawMask)
{
    return host ? LayoutRich(context, drawMask) : LayoutSimple(context, drawMask);
}

int32_t CDrawingText::GetTipReach()
{
    const FONTREC& font = format.GetFont();
    if (!host) return TxtGetTipReach(text, TxtGetAdvances(text, font), font);
    if (!IsPlacedFree()) return 0; // frames are measured with what leaves them
    int32_t reach = 0;
    GreMeasure([&](CRenderContext& context) {
        TEXTDRAWING drawing{context};
        drawing.tipReach = &reach;
        DrawLetters(drawing);
    });
    return reach;
}

bool CDrawingText::LayoutRich(CRenderContext& context, uint32_t drawMask)
{
    TEXTDRAWING drawing{context, drawMask};
    if (!context.DrawsFrontFirst()) DrawBehind(context, drawMask, drawing.bounds);
    std::vector<uint32_t> layers{TEXT_WHOLE};
    const bool isPainted = context.outputFlags & OUTPUT_ON && !context.IsRecordingPath();
    if (isPainted && (host->PaintsBehindLetters() || !context.effect->IsNone())) {
        // Else tight lines would cut the ones above, and shadows cover their neighbours.
        layers = {TEXT_GROUND, TEXT_EFFECT, TEXT_LETTERS};
        if (context.DrawsFrontFirst()) std::ranges::reverse(layers);
    }
    for (const uint32_t parts : layers) {
        drawing.parts = parts;
        if (drawing.goesOn) DrawLetters(drawing);
    }
    if (context.DrawsFrontFirst()) DrawBehind(context, drawMask, drawing.bounds);
    context.bounds = drawing.bounds; // of all runs
    return drawing.goesOn;
}

void CDrawingText::DrawLetters(TEXTDRAWING& drawing)
{
    TEINSTANCE& engine = Engine();
    const ValueGuard current(host->drawing, &drawing);
    if (IsOnPath() && DrawOnPath(drawing)) return;
    drawing.turn = GetTurn();
    TxtCheckMemory(TeDrawBlock(engine, frame->block));
}

// Around the corner of the first letter, as labels do. In vertical text the letters turn one by
// one: so they can stand upright below each other.
AFFINEMATRIX CDrawingText::GetTurn() const
{
    const TELINE* const line = frame->block->firstLine;
    const CTextStyle* const style = host->GetFirstStyle();
    if (!line || !style || line->mode.IsVertical()) return {};
    const FONTREC& font = style->format.GetFont();
    const int64_t top = int64_t{line->y} + line->shift - TxtGetFontMetrics(font).ascent;
    return GreGetTextTurn(font.escapement, {GeoSaturate(int64_t{frame->rect.left} + line->x),
                                            GeoSaturate(frame->rect.top + top)});
}

void CDrawingText::DrawBehind(CRenderContext& context, uint32_t drawMask, RECT& box)
{
    CFillStyle* const behind = GetBackgroundFill();
    const bool isWarped = owner && !owner->GetTransform().meshes.meshes.empty();
    if (!behind || behind->kind == FILL_NONE || isWarped) return;
    SHAPELIST ground = IsPlacedFree() ? GetGroundOfLetters(context, drawMask) : GetFrameOutline();
    if (ground.shapes.empty()) return;
    const StyleGuard fill(context.fill, behind);
    const StyleGuard noLine(context.line, GreNoLine);
    const StyleGuard noEffect(context.effect, GreNoEffect);
    context.DrawShapes(ground);
    GeoUnionRect(box, context.bounds, box);
}

// A box around all letters, which turns with them.
SHAPELIST CDrawingText::GetGroundOfLetters(CRenderContext& context, uint32_t drawMask)
{
    if (context.IsRecordingPath()) { // it would take the letters
        SHAPELIST ground;
        GreMeasure([&](CRenderContext& own) { ground = GetGroundOfLetters(own, drawMask); });
        return ground;
    }
    const AFFINEMATRIX turn = IsOnPath() ? AFFINEMATRIX() : GetTurn();
    const ExchangedStack untransformed(context);
    const TransformLevel level(context, XformInvert(turn));
    const ValueGuard<uint32_t> measuring(context.outputFlags,
                                         (context.outputFlags & ~OUTPUT_ON) | OUTPUT_BOUNDS);
    const ValueGuard own(context.bounds, kEmptyRect); // arrowheads add theirs to what is there
    TEXTDRAWING letters{context, drawMask};
    DrawLetters(letters);
    if (GeoRectExtent(letters.bounds).cx <= 0) return {}; // empty lines
    return ShapeListInitSingle(GreGetCellFigure(GreGetTextCell(letters.bounds, turn)));
}

void CDrawingText::GetBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask)
{
    const ValueGuard<uint32_t> measuring(context.outputFlags,
                                         (context.outputFlags & ~OUTPUT_ON) | OUTPUT_BOUNDS);
    if (!host || IsPlacedFree()) {
        context.bounds = kEmptyRect;
        Layout(context, drawMask);
        out = context.bounds;
        return;
    }
    RECT box = kEmptyRect;
    { // the line and the effect are those of the letters
        const StyleGuard noLine(context.line, GreNoLine);
        const StyleGuard noEffect(context.effect, GreNoEffect);
        const TransformLevel level(context, frameTransform);
        frameShape->GetBounds(context, box, mode, drawMask);
    }
    TEXTDRAWING drawing{context, drawMask}; // lines may stand out of the frame
    drawing.measuresInk = true;
    DrawLetters(drawing);
    GeoUnionRect(box, drawing.bounds, out);
}
