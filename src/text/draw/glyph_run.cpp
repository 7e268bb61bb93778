// Draws a run of glyphs where the engine has put it: in the run's styles, with its underline and,
// at the start of a paragraph, the paragraph's object.
#include "engine/device/output_device.h"
#include "engine/render_context.h"
#include "engine/text/glyph_outline.h"
#include "engine/text/text_lines.h"
#include "engine/text/text_outlines.h"
#include "engine/text/text_output.h"
#include "engine/value_guard.h"
#include "geometry/transforms/affine_matrix.h"
#include "model/symbols/silent_drawing.h"
#include "model/symbols/styled_object.h"
#include "model/symbols/text_object.h"
#include "text/draw/letter_forms.h"
#include "text/draw/letter_ink.h"
#include "text/draw/underline.h"
#include "text/host/engine_frame.h"
#include "text/host/engine_host.h"
#include "text/host/font_metrics_cache.h"
#include "textengine/content/character_codes.h"

#include <algorithm>
#include <numeric>

namespace
{

// Draws one run of glyphs for the text engine, or measures it or collects its outlines, as the
// TEXTDRAWING asks. Draw handles the paragraph's object first, then applies the run's styles and
// lets DrawLetters put glyphs and underline in the right order. DrawGlyphs gathers bytes and
// advances as long as the font stays the same, and Flush sends them off and moves the pen. The pen
// is shared by all these steps, so their order decides where things land.
class CGlyphRun
{
public:
    CGlyphRun(TEXTDRAWING& drawing, const TEGLYPHRUN& run, const CTextStyle& style)
        : drawing(drawing), style(style), glyphs(run.glyphs), isVertical(run.mode.IsVertical()),
          font(run.initialLetter && style.format.character.font ? *style.format.character.font
                                                                : style.format.GetFont()),
          hasGround(style.format.background.fill &&
                    style.format.background.fill->kind == FILL_SOLID),
          fillsCells(font.flags & FONT_STRIKEOUT || hasGround)
    {
        // The block's hostValue must be the frame's record. Run positions count from the frame's
        // corner, line end and anchor from its left or, in vertical text, its top.
        const RECT& frame = static_cast<const TEXTFRAMEREC*>(run.block->hostValue)->rect;
        pen = {GeoSaturate(int64_t{frame.left} + run.x), GeoSaturate(int64_t{frame.top} + run.y)};
        const int64_t start = isVertical ? frame.top : frame.left;
        lineEnd = start + run.lineEnd;
        anchor = start + run.anchor;
    }

    void Draw(bool& startsParagraph)
    {
        // Needs at least one glyph, which CTextEngineHost::DrawGlyphs checks before.
        if (glyphs.front().code == TE_CH_MARKER) glyphs = glyphs.subspan(1);
        const bool isPlaceholder = !glyphs.empty() && glyphs.front().code == TXT_CH_OBJECT;
        // The object comes at its placeholder or with the first run of the paragraph. Clearing the
        // caller's flag keeps later runs from drawing it again. This happens before the test for
        // empty glyphs, since a run may hold nothing else.
        if (style.HasObject() && (startsParagraph || isPlaceholder)) {
            DrawObject();
            startsParagraph = false;
        }
        if (isPlaceholder) glyphs = glyphs.subspan(1);
        if (glyphs.empty()) return;
        // Collecting outlines applies no styles to the context; AddOutlineRun stores copies of
        // them beside the contours instead.
        if (drawing.outlines) {
            DrawLetters();
            AddOutlineRun();
            return;
        }
        // With an empty callback the run is not interrupted halfway.
        const ValueGuard whole(drawing.context.abortCallback,
                               decltype(drawing.context.abortCallback){});
        // Comes before the test below, which reads the fill, line and effect from the context.
        const AppliedStyles applied(style.format.styles, &font, drawing.context, drawing.drawMask);
        if (drawing.measuresInk ? IsSeen() : HasPart()) DrawLetters();
    }

private:
    void AddBounds()
    {
        if (drawing.context.outputFlags & OUTPUT_BOUNDS) {
            GeoUnionRect(drawing.bounds, drawing.context.bounds, drawing.bounds);
        }
    }

    void AddOutlineRun()
    {
        std::vector<TEXTOUTLINES::RUN>& runs = drawing.outlines->runs;
        const size_t end = drawing.outlines->contours.shapes.size();
        // A run that joins the one before only moves its end: 5 shapes and then 3 more make one
        // run that ends at 8. Each run begins where the previous one ends.
        if (drawing.joinsRun && !runs.empty()) {
            runs.back().end = end;
            return;
        }
        const STYLESET& styles = style.format.styles;
        runs.push_back({end, StyleCopy(styles.fill.get()), StyleCopy(styles.line.get())});
    }

    void DrawObject()
    {
        CGroupSymbol& object = *style.format.paragraph.object;
        const RECT& box = object.GetBounds();
        const int32_t ascent = TxtGetFontMetrics(font).ascent;
        const POINT top{pen.x, GeoSaturate(int64_t{pen.y} - ascent)};
        POINT place = style.PlaceObject(top, ascent);
        if (style.HasObjectInText()) {
            place = {GeoSaturate(int64_t{top.x} + style.format.paragraph.objectGap), top.y};
            pen.x = GeoSaturate(int64_t{pen.x} + style.GetObjectAdvance());
        }
        // The pen has already moved past an object in the text, so the letters stand in the same
        // place in passes that do not draw it.
        if (drawing.outlines || !(drawing.parts & TEXT_LETTERS)) return;
        CRenderContext& context = drawing.context;
        const ValueGuard whole(context.abortCallback, decltype(context.abortCallback){});
        const SilentDrawing silent;
        const TransformLevel turned(context, drawing.turn);
        // Moves the object's top left corner to its place: a box that starts at 100 and belongs at
        // 250 shifts by 150. The turn lies outside, so the object turns together with the text.
        const TransformLevel level(context, AFFINEMATRIX(1, 0, 0, 1, double(place.x) - box.left,
                                                         double(place.y) - box.top));
        if (context.outputFlags & OUTPUT_ON) object.Draw(context, 0);
        if (context.outputFlags & OUTPUT_BOUNDS) {
            RECT bounds = kEmptyRect;
            object.CalcBounds(context, bounds, BOUNDS_DRAWING, 0);
            GeoUnionRect(drawing.bounds, bounds, drawing.bounds);
        }
    }

    // The underline lies on the letters and on what is behind them.
    void DrawLetters()
    {
        const bool isFrontFirst = drawing.context.DrawsFrontFirst();
        // DrawGlyphs moves the pen, so the underline needs the place where the letters began.
        const POINT start = pen;
        if (isFrontFirst) DrawUnderline(start);
        DrawGlyphs();
        if (!isFrontFirst) DrawUnderline(start);
    }

    // Letters of one size at once; those of vertical text one by one.
    void DrawGlyphs()
    {
        const uint8_t flags = style.format.character.flags;
        LETTERFORM form{font};
        bytes.reserve(glyphs.size());
        advances.reserve(glyphs.size());
        for (const TEGLYPH& glyph : glyphs) {
            // Sends off the glyph before; on the first round there is nothing to send.
            if (isVertical) Flush(form);
            uint16_t code = glyph.code;
            if (flags != 0) { // else all letters have one font
                const LETTERFORM next = TxtLetterForm(font, flags, code);
                // The gathered letters belong to the old form, so they must go before it is
                // replaced.
                if (!(next.font == form.font)) Flush(form);
                form = next;
                code = form.code;
            }
            const int32_t advance = isVertical ? glyph.advanceY : glyph.advanceX;
            // A blank shows up to the line's end when something fills it; else it has no ink.
            const bool isFilled = fillsCells && bytes.empty();
            if (IsMark(glyph.code) ||
                (glyph.code == ' ' && (isFilled ? Along() >= lineEnd : drawing.measuresInk))) {
                // A skipped glyph still takes its room: from the pen if nothing is gathered, else
                // from the last advance. An advance of 300 followed by a skipped 50 becomes 350.
                int32_t& before = bytes.empty() ? Along() : advances.back();
                before = GeoSaturate(int64_t{before} + advance);
                continue;
            }
            // A blank that moves backwards gives its advance to the byte before and keeps 0: 300
            // and -40 become 260 and 0.
            if (glyph.code == ' ' && advance < 0 && !bytes.empty()) {
                Append(' ', 0);
                advances[advances.size() - 2] += advance;
                continue;
            }
            // A code of two bytes goes out with its low byte first. That one has no advance, the
            // second carries it all, so there is still one advance for each byte.
            if (code > 0xFF) Append(char(code), 0);
            Append(char(code > 0xFF ? code >> 8 : code), advance);
        }
        Flush(form);
    }

    // Of the text engine. It has no width, but may get some room in a line that is spread.
    bool IsMark(uint16_t code) const
    {
        // TXT_CH_OBJECT_BESIDE is a mark only in a style with an object; otherwise it is drawn
        // like a letter.
        return code == TE_CH_INDENTHERE || code == TE_CH_MARKER || code == TXT_CH_OBJECT ||
               (code == TXT_CH_OBJECT_BESIDE && style.HasObject());
    }

    int32_t& Along() { return isVertical ? pen.y : pen.x; }

    void Append(char byte, int32_t advance)
    {
        bytes += byte;
        advances.push_back(advance);
    }

    // The blank where a line was wrapped has no room: what lies behind or on the letters ends with
    // the last one, which devices then leave in its place.
    void TakeFromEnd(int64_t beyond)
    {
        // Goes backwards through the blanks up to and including the last letter, and no advance
        // falls below 0 by it. With a letter of 200, two blanks of 50 and 120 beyond, the blanks
        // become 0 and the letter 180.
        for (size_t i = advances.size(); i-- > 0 && beyond > 0;) {
            const int64_t taken = std::min<int64_t>(beyond, std::max(advances[i], 0));
            advances[i] -= int32_t(taken);
            beyond -= taken;
            if (bytes[i] != ' ') return;
        }
    }

    void Flush(const LETTERFORM& form)
    {
        if (bytes.empty()) return;
        CRenderContext& context = drawing.context;
        const int32_t ascent = TxtGetFontMetrics(form.font).ascent;
        FONTREC drawn = form.font;
        // DrawUnderline draws the underline for the whole run, so the font must not bring its own.
        drawn.flags &= ~(FONT_UNDERLINE | TXT_LINE_CODE);
        CFillStyle* ground = style.format.background.fill.get();
        // From the baseline to the top of the cell: a pen at 1000 with a rise of 100 and an ascent
        // of 700 gives 200.
        POINT corner{pen.x, GeoSaturate(int64_t{pen.y} - form.rise - ascent)};
        if (isVertical) {
            // Tenths of a degree: 0 becomes 2700 and 900 becomes 0. The letters' tops then point
            // to the right, hence the corner to the right of the pen.
            drawn.escapement = uint16_t((drawn.escapement + 2700) % 3600);
            corner = {GeoSaturate(int64_t{pen.x} + form.rise + ascent), pen.y};
        }
        XformTransformPoints(drawing.turn, {&corner, 1});
        int32_t& along = Along();
        // Summed before the end is trimmed, so the pen moves on by the full advances and later
        // letters keep their places.
        const int64_t end = std::accumulate(advances.begin(), advances.end(), int64_t{along});
        if (fillsCells || !IsRecorded()) TakeFromEnd(end - lineEnd);
        if (drawing.parts == TEXT_GROUND) drawn.flags &= ~FONT_STRIKEOUT;
        if (end == along) { // an empty line has a place, but shows nothing
            drawn.flags &= ~FONT_STRIKEOUT;
            ground = nullptr;
        }
        // The calls below are handed no font, so the context must hold it until the end of this
        // method.
        const ValueGuard fontGuard(context.requestedFont, drawn);
        if (drawing.tipReach) {
            *drawing.tipReach = std::max(*drawing.tipReach, TxtGetTipReach(bytes, advances, drawn));
        } else if (drawing.outlines) {
            drawing.goesOn = GreTextToShapes(context, drawing.outlines->contours, corner, bytes,
                                             advances.data(), true, false);
        } else if (drawing.measuresInk && IsPaintedInOutlines()) {
            MeasureInk(corner, drawn);
        } else {
            drawing.goesOn = GreDrawText(context, corner, bytes, advances.data(), ground, false,
                                         {GeoSaturate(anchor - along), ascent}, drawing.parts);
            TxtAddInk(context, corner, bytes, advances, drawn);
            AddBounds();
        }
        along = GeoSaturate(end);
        bytes.clear();
        advances.clear();
    }

    // Metafiles hold all blanks as they are.
    bool IsRecorded() const
    {
        const COutputDevice* const device = drawing.context.GetDevice();
        return device && device->info.kind == DEVKIND_METAFILE;
    }

    // That is being drawn.
    bool HasPart() const
    {
        // A pass with the letters has something to do for every run, one for the ground alone
        // needs a solid background, and the remaining ones need an effect.
        return drawing.parts & TEXT_LETTERS ||
               (drawing.parts == TEXT_GROUND ? hasGround : !drawing.context.effect->IsNone());
    }

    bool IsSeen() const
    {
        const CRenderContext& context = drawing.context;
        return hasGround || context.fill->kind != FILL_NONE || !context.line->IsNone() ||
               !context.effect->IsNone();
    }

    // Wide lines and effects reach beyond the letters, and envelopes bend them.
    bool IsPaintedInOutlines() const
    {
        const CRenderContext& context = drawing.context;
        return !context.line->IsWide() && context.effect->IsNone() && !context.HasMeshes();
    }

    // What the letters paint, the ground behind them and the line through them.
    void MeasureInk(POINT corner, const FONTREC& drawn)
    {
        CRenderContext& context = drawing.context;
        RECT ink = TxtGetInk(bytes, advances, drawn);
        const int32_t length = GreSumAdvances(advances);
        // The ground takes in the whole height of the cell, and with it the strikeout. The length
        // is that of the trimmed advances, so blanks beyond the line's end do not count.
        if (fillsCells && length > 0) {
            GreSelectFont(context, true, 0);
            const LETTERLINES lines = GlyphGetLines(context);
            const LETTERLINES::BAR bar =
                hasGround ? LETTERLINES::BAR{0, lines.cellHeight} : lines.strikeout;
            const int32_t bottom = GeoSaturate(int64_t{bar.top} + bar.height);
            GeoUnionRect(ink, {0, bar.top, length, bottom}, ink);
        }
        TxtAddPainted(context, drawing.bounds, ink, corner, drawn.escapement);
    }

    void DrawUnderline(POINT start)
    {
        if (drawing.parts == TEXT_GROUND) return;
        int64_t length = 0;
        for (const TEGLYPH& glyph : glyphs)
            length += isVertical ? glyph.advanceY : glyph.advanceX;
        // Stops at the line's end: glyphs of 900 from 200 on, in a line that ends at 1000, get
        // 800.
        length = std::min(length, lineEnd - (isVertical ? start.y : start.x));
        if (length <= 0) return;
        // One capital sets font and height for the whole underline, so it does not jump where
        // letters of the run change their size.
        const LETTERFORM capital = TxtLetterForm(font, style.format.character.flags, 'A');
        int32_t& across = isVertical ? start.x : start.y;
        across = GeoSaturate(int64_t{across} + (isVertical ? capital.rise : -capital.rise));
        if (TxtDrawUnderline(drawing, capital.font, start, GeoSaturate(length), isVertical)) {
            AddBounds();
        }
    }

    TEXTDRAWING& drawing;
    const CTextStyle& style;
    std::span<const TEGLYPH> glyphs;
    const bool isVertical;
    // Members are initialised in the order declared here: the font reads nothing below it, but
    // fillsCells needs both font and hasGround and must stay behind them.
    const FONTREC font;
    const bool hasGround;  // behind the letters
    const bool fillsCells; // with that or with the line through the letters
    POINT pen;             // on the baseline
    int64_t lineEnd;       // up to where underlines go
    int64_t anchor;        // from where pixels are counted
    // Always as long as advances; Flush empties both.
    std::string bytes;
    std::vector<int32_t> advances;
};

} // namespace

void CTextEngineHost::DrawGlyphs(const TEGLYPHRUN& run, bool& startsParagraph)
{
    // There is a drawing only while CDrawingText::DrawLetters runs; at other times the engine's
    // calls draw nothing. The caller keeps startsParagraph from run to run, whereas the CGlyphRun
    // lasts for one call.
    if (!drawing || run.glyphs.empty()) return;
    CGlyphRun(*drawing, run, static_cast<const CTextStyle&>(*run.style)).Draw(startsParagraph);
}
