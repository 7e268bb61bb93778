// Labels: letter by letter with the advances of their font, so that they take the same room on
// every device.
#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/text/text_bar.h"
#include "engine/text/text_outlines.h"
#include "engine/text/text_output.h"
#include "engine/value_guard.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "geometry/shapes/shape_list.h"
#include "model/symbols/styled_object.h"
#include "text/draw/letter_ink.h"
#include "text/host/font_metrics_cache.h"
#include "text/object/drawing_text.h"

struct CDrawingText::PLACEDLINE {
    POINT start;
    SIZE extent; // only where it was asked for or moves the start
    std::vector<int32_t> advances;
    POINT anchor; // see GreDrawText
};

// The start is the upper left corner of the line. It is the anchor, moved left by the width for
// right alignment or by half of it for centred text, and up by the height or half of it as the fit
// mode asks. A caller that needs the extent itself must pass `withBox`, else it may still be zero.
CDrawingText::PLACEDLINE CDrawingText::PlaceSimple(const FONTREC& font, bool withBox) const
{
    const uint32_t alignment = GetAlignment();
    const GRETEXTMETRIC metrics = TxtGetFontMetrics(font);
    PLACEDLINE line{anchor, {0, 0}, TxtGetAdvances(text, font), {0, metrics.ascent}};

    // Summed in 64 bits, so that places near the limits are saturated at the end and don't wrap.
    int64_t x = anchor.x, y = anchor.y;
    // In this mode the line moves by what its height without the internal leading exceeds the
    // ascent: 1000, 150 and 800 add 50 to y.
    if (anchorMode == 0) y += int64_t{metrics.height} - metrics.internalLeading - metrics.ascent;
    const bool isRight = alignment == 2 || alignment == TEXTALIGN_RIGHT;
    const bool isShiftedX = isRight || alignment == TEXTALIGN_CENTRE;
    const bool isShiftedY = fitMode == TEXTFIT_MIDDLE || fitMode == TEXTFIT_ABOVE;
    if (withBox || isShiftedX || isShiftedY) line.extent = TxtGetTextExtent(text, font);
    if (isShiftedX) x -= isRight ? line.extent.cx : line.extent.cx / 2;
    // The reference point within the line lies at its right end here, one width from the start.
    // Turned text keeps it at the left end.
    if (isRight && font.escapement == 0) line.anchor.x = line.extent.cx;
    if (isShiftedY) y -= fitMode == TEXTFIT_MIDDLE ? line.extent.cy / 2 : line.extent.cy;
    line.start = {GeoSaturate(x), GeoSaturate(y)};
    return line;
}

// The start on the baseline: the corner from PlaceSimple, lowered by the ascent. It uses the
// format's own font, where LayoutSimple takes the one the context asks for.
POINT CDrawingText::GetSimpleStart() const
{
    const FONTREC& font = format.GetFont();
    const POINT corner = PlaceSimple(font, false).start;
    return {corner.x, GeoSaturate(int64_t{corner.y} + TxtGetFontMetrics(font).ascent)};
}

// In the font that is painted, which may be that of a group.
bool CDrawingText::LayoutSimple(CRenderContext& context, uint32_t drawMask)
{
    CFillStyle* const behind = format.background.fill.get();
    const bool hasBox = behind && behind->kind != FILL_NONE && !text.empty();
    const bool isFontAround = !(context.requestedFont == GreSystemFontRec);
    if (!isFontAround) drawMask &= ~uint32_t{DRAW_NO_FONT}; // there is none to hand on
    const AppliedStyles applied(format.styles, format.styles.font.get(), context, drawMask);
    // Placed after the styles are applied, since they can change the requested font that is
    // measured here.
    const PLACEDLINE line = PlaceSimple(context.requestedFont, hasBox);
    RECT bounds = kEmptyRect; // what drawing a text measures takes the place of what was there
    // Fills the cell of the line without an outline or effect. The guards end with this block, so
    // the letters are drawn with their own styles. The cell turns with the font and thus stays
    // behind slanted text.
    const auto drawBox = [&] {
        const StyleGuard fill(context.fill, behind);
        const StyleGuard noLine(context.line, GreNoLine);
        const StyleGuard noEffect(context.effect, GreNoEffect);
        const LINEARMATRIX turn = GreGetTextTurn(context.requestedFont.escapement);
        const TEXTCELL cell = GreGetTextCell(line.start, line.extent, turn);
        SHAPELIST box = ShapeListInitSingle(GreGetCellFigure(cell));
        context.DrawShapes(box);
        GeoUnionRect(bounds, context.bounds, bounds);
    };

    // The box must lie under the letters: it's drawn before them, or after them where the context
    // takes the front first.
    if (hasBox && !context.DrawsFrontFirst()) drawBox();
    // Half a label is none: the host isn't asked in between.
    const ValueGuard whole(context.abortCallback, decltype(context.abortCallback){});
    const bool isDrawn =
        GreDrawText(context, line.start, text, line.advances.data(), behind, false, line.anchor);
    // Has to follow GreDrawText, whose measured bounds would otherwise replace those of the ink.
    TxtAddInk(context, line.start, text, line.advances, context.requestedFont);
    GeoUnionRect(bounds, context.bounds, bounds);
    if (hasBox && context.DrawsFrontFirst()) drawBox();
    // Leaves the caller the union of box, letters and ink instead of the bounds of the last step.
    context.bounds = bounds;
    return isDrawn;
}

// A text with a host lets DrawLetters collect the outlines. A plain label converts its one line at
// once and then adds a single run for it.
bool CDrawingText::GetOutlines(CRenderContext& context, TEXTOUTLINES& outlines)
{
    if (host) {
        TEXTDRAWING drawing{context, 0, &outlines};
        DrawLetters(drawing);
        return drawing.goesOn;
    }
    const STYLESET& styles = format.styles;
    const FONTREC& font = format.GetFont();
    const PLACEDLINE line = PlaceSimple(font, false);
    // GreTextToShapes isn't given a font, so the context must have it before the call.
    context.SetFontRecord(font);
    if (!GreTextToShapes(context, outlines.contours, line.start, text, line.advances.data(), true,
                         false)) {
        return false;
    }
    // The run is closed with the number of shapes so far: 3 that were there and 5 new ones give 8.
    // It gets copies of the fill and the line.
    outlines.runs.push_back({outlines.contours.shapes.size(), StyleCopy(styles.fill.get()),
                             StyleCopy(styles.line.get())});
    return true;
}
