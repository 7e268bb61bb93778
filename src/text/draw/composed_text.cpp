// Draws what the engine has laid out, and what lies behind it.
#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/value_guard.h"
#include "geometry/points/rectangles.h"
#include "model/symbols/styled_object.h"
#include "model/symbols/symbol.h"
#include "text/object/drawing_text.h"

bool CDrawingText::Layout(CRenderContext& context, uint32_t drawMask)
{
    return host ? LayoutRich(context, drawMask) : LayoutSimple(context, drawMask);
}

bool CDrawingText::LayoutRich(CRenderContext& context, uint32_t drawMask)
{
    TEXTDRAWING drawing{context, drawMask};
    DrawBehind(context, drawMask, drawing.bounds);
    DrawLetters(drawing);
    context.bounds = drawing.bounds; // of all runs
    return drawing.goesOn;
}

void CDrawingText::DrawLetters(TEXTDRAWING& drawing)
{
    TEINSTANCE& engine = Engine();
    const ValueGuard current(host->drawing, &drawing);
    if (!IsOnPath() || !DrawOnPath(drawing)) TeDrawBlock(engine, frame->block);
}

void CDrawingText::DrawBehind(CRenderContext& context, uint32_t drawMask, RECT& box)
{
    CFillStyle* const behind = GetBackgroundFill();
    const bool isWarped = owner && !owner->GetTransform().meshes.meshes.empty();
    if (!behind || behind->kind == FILL_NONE || isWarped || !(context.outputFlags & OUTPUT_ON)) {
        return;
    }
    RECT bounds = kEmptyRect;
    if (IsPlacedFree()) {
        const ExchangedStack untransformed(context);
        GetBounds(context, bounds, BOUNDS_DRAWING, drawMask);
        if (GeoRectIsEmpty(bounds)) return;
    }
    const StyleGuard fill(context.fill, behind);
    const StyleGuard noLine(context.line, GreNoLine);
    const StyleGuard noEffect(context.effect, GreNoEffect);
    if (IsPlacedFree()) {
        context.DrawRect(bounds);
    } else {
        context.DrawShapes(GetFrameOutline());
    }
    box = context.bounds;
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
