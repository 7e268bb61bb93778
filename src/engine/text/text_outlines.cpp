/*
 * Turns lines of text into closed shapes and draws the ground and the bars that go with them. A
 * walk takes letters off the front of the text, places their contours at a pen and moves the pen
 * on by each cell. Drawing sends these shapes to the context layer by layer and unites the bounds,
 * while conversion appends them to a list. GreDrawTextOutlines expects the font to be selected
 * already; the other two entry points select it themselves.
 */
#include "engine/text/text_outlines.h"

#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/text/glyph_outline.h"
#include "engine/text/text_bar.h"
#include "engine/text/text_lines.h"
#include "engine/text/text_measure.h"
#include "engine/text/text_output.h"
#include "engine/value_guard.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/point_algebra.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/transforms/affine_matrix.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace
{

// The letters of one line as closed shapes in model units.
class COutlineWalk
{
public:
    COutlineWalk(const CRenderContext& context, POINT pen, std::span<const char> text,
                 const int32_t* advances, bool asBeziers, bool unrotated)
        : context(context), asBeziers(asBeziers),
          doubleByte(TxtIsDbcsCharset(context.realisedFont.charSet)),
          turn(GreGetTextTurn(unrotated ? 0 : context.requestedFont.escapement)), pen(pen),
          text(text), advances(advances)
    {
    }

    bool IsDone() const { return text.empty(); }

    // Appends the next letter's contours, none for a blank, and moves the pen on. Answers the
    // letter's cell.
    TEXTCELL TakeLetter(SHAPELIST& shapes)
    {
        // GreTakeLetter cuts the letter off the front of `text`; the size before tells how many
        // bytes, and so how many advances, it used.
        const size_t before = text.size();
        const uint32_t letter = GreTakeLetter(text, doubleByte);
        SIZE cell;
        GlyphGetOutline(context, letter, asBeziers, outline, cell);
        uint32_t isFirst = true;
        for (POINTLIST& contour : outline.polygons) {
            if (contour.points.empty()) continue;
            SHAPEREC& shape = shapes.shapes.emplace_back();
            shape.kind = asBeziers ? SHAPE_BEZIER : SHAPE_POLYLINE;
            shape.degree = 3;
            shape.closed = true;
            // Empty contours are skipped above, so the mark goes to the first one with points, and
            // the rest of the letter joins its group.
            shape.groupStart = std::exchange(isFirst, false);
            shape.points = std::move(contour.points);
            // Turned about the letter's own origin first and moved to the pen afterwards; the
            // other way round, the pen's place would be turned as well.
            XformTransformVectors(turn, shape.points);
            for (POINT& point : shape.points)
                point = GeoPointSum(point, pen);
        }
        // Given advances replace the font's width. A letter of two bytes takes two of them: with 9
        // and 3, the cell is 12 wide and the pointer moves on by 2.
        if (advances) {
            const size_t bytes = before - text.size();
            cell.cx = GreSumAdvances({advances, bytes});
            advances += bytes;
        }
        const TEXTCELL corners = GreGetTextCell(pen, cell, turn);
        pen = corners[1];
        return corners;
    }

private:
    const CRenderContext& context;
    const bool asBeziers, doubleByte;
    const LINEARMATRIX turn;
    POINT pen;
    std::span<const char> text;
    const int32_t* advances; // one for each byte, or null for the font's own
    POLYLIST outline;
};

// What devices draw along with a line of letters, where these are outlines: the ground behind them,
// and the lines under and through them.
class COutlineCell
{
public:
    // The width is the sum of the advances or, without them, of the outlines' cells, as in the
    // walk. The turn is about the corner, which lets GetPart lay out each part upright first.
    COutlineCell(CRenderContext& context, POINT corner, std::span<const char> text,
                 const int32_t* advances, bool unrotated)
        : context(context), lines(GlyphGetLines(context)),
          width(advances ? GreSumAdvances({advances, text.size()}) : MeasureOutlines(text)),
          corner(corner),
          turn(GreGetTextTurn(unrotated ? 0 : context.requestedFont.escapement, corner))
    {
    }

    bool DrawGround(const CFillStyle& background)
    {
        const std::unique_ptr<CFillStyle> ground = background.Clone();
        // The clone is declared before this guard and so destroyed after it, which keeps it alive
        // while the context uses it.
        const StyleGuard fill(context.fill, ground.get());
        const StyleGuard<CLineStyle> noLine(context.line, GreNoLine);
        SHAPELIST cell = ShapeListInitSingle(GreGetCellFigure(GetPart({0, lines.cellHeight})));
        return context.DrawShapes(cell);
    }
    bool DrawLine(bool isUnderline, uint32_t part)
    {
        return GreDrawTextBar(context, GetPart(isUnderline ? lines.underline : lines.strikeout),
                              part);
    }

private:
    int32_t MeasureOutlines(std::span<const char> text) const
    {
        const bool doubleByte = TxtIsDbcsCharset(context.realisedFont.charSet);
        int64_t sum = 0;
        POLYLIST outline;
        for (SIZE cell; !text.empty(); sum += cell.cx)
            GlyphGetOutline(context, GreTakeLetter(text, doubleByte), true, outline, cell);
        return GeoSaturate(sum);
    }
    TEXTCELL GetPart(const LETTERLINES::BAR& bar) const
    {
        // With the corner at (100, 200), a width of 50 and a bar of top 18 and height 2, the part
        // is 100, 218 to 150, 220 before it is turned.
        const int64_t top = int64_t{corner.y} + bar.top;
        const RECT part{corner.x, GeoSaturate(top), GeoSaturate(int64_t{corner.x} + width),
                        GeoSaturate(top + bar.height)};
        return GreGetTextCell(part, turn);
    }

    CRenderContext& context;
    const LETTERLINES lines;
    // MeasureOutlines reads `context` while this is initialised, so `context` has to stay declared
    // above it.
    const int32_t width;
    const POINT corner;
    const AFFINEMATRIX turn;
};

// The walk is taken by value, so that each layer starts again at the first letter. Drawing stops
// at the first letter that fails.
bool DrawLetterOutlines(CRenderContext& context, COutlineWalk walk, uint32_t part)
{
    RECT bounds = context.bounds;
    bool drawn = true;
    SHAPELIST letter;
    for (; drawn && !walk.IsDone(); letter.shapes.clear()) {
        TEXTCELL cell = walk.TakeLetter(letter);
        if (!letter.shapes.empty()) {
            drawn = part == TEXT_EFFECT ? context.ApplyEffect(letter) : context.DrawShapes(letter);
            // The union is kept apart and written back at the end, so it holds whether a draw
            // replaces the context's bounds or widens them. The cast copies `bounds`, which is
            // also the output.
            GeoUnionRect(RECT(bounds), context.bounds, bounds);
        } else if (context.outputFlags & OUTPUT_BOUNDS) {
            if (context.IsInputInModelSpace()) CoordMapModelToPage(context, cell);
            GeoBoundsAddPoints(bounds, cell);
        }
    }
    context.bounds = bounds;
    return drawn;
}

} // namespace

// From the ground to the lines, or back, where what is drawn first lies on top. Shadows may fall on
// the letters before their own.
bool GreDrawTextOutlines(CRenderContext& context, POINT position, std::span<const char> text,
                         const int32_t* advances, const CFillStyle* background, bool unrotated,
                         uint32_t parts)
{
    enum FIGURE { GROUND, LETTERS, UNDERLINE, STRIKEOUT };
    struct LAYER {
        uint32_t part;
        FIGURE figure;
    };
    const uint16_t flags = context.requestedFont.flags;
    const bool isRecording = context.IsRecordingPath();
    std::vector<LAYER> layers;
    if (parts & TEXT_GROUND && background && background->kind == FILL_SOLID && !isRecording)
        layers.push_back({TEXT_GROUND, GROUND});
    if (context.effect->IsNone() || isRecording) parts &= ~TEXT_EFFECT;
    const auto addLetters = [&](uint32_t part) {
        part &= parts;
        if (part == 0) return;
        layers.push_back({part, LETTERS});
        if (flags & FONT_UNDERLINE) layers.push_back({part, UNDERLINE});
        if (flags & FONT_STRIKEOUT) layers.push_back({part, STRIKEOUT});
    };
    if (context.outputFlags & OUTPUT_ON) {
        addLetters(TEXT_EFFECT);
        addLetters(TEXT_LETTERS);
    } else { // alone, shadows would be measured on whole pixels
        // One layer of 2 | 4 = 6: the guard below leaves the effect on for it, and as 6 is not
        // TEXT_EFFECT alone, the letters go through DrawShapes.
        addLetters(TEXT_EFFECT | TEXT_LETTERS);
    }
    if (context.DrawsFrontFirst()) std::ranges::reverse(layers);

    const COutlineWalk letters(context, position, text, advances, true, unrotated);
    if (layers.size() == 1 && context.effect->IsNone() && layers[0].figure == LETTERS)
        return DrawLetterOutlines(context, letters, TEXT_LETTERS);
    COutlineCell cell(context, position, text, advances, unrotated);
    RECT bounds = context.bounds;
    const bool drawn = std::ranges::all_of(layers, [&](const LAYER& layer) {
        // Layers without TEXT_EFFECT are drawn with the effect off; otherwise the letters proper
        // would bring it a second time.
        const StyleGuard effect(context.effect,
                                layer.part & TEXT_EFFECT ? context.effect.Get() : GreNoEffect);
        const bool drawn = layer.figure == GROUND ? cell.DrawGround(*background)
                           : layer.figure == LETTERS
                               ? DrawLetterOutlines(context, letters, layer.part)
                               : cell.DrawLine(layer.figure == UNDERLINE, layer.part);
        GeoUnionRect(RECT(bounds), context.bounds, bounds);
        return drawn;
    });
    context.bounds = bounds;
    return drawn;
}

// `fontFlags` is handed over because GreDrawText has taken these bits out of the requested font
// before it calls this.
void GreDrawLetterLines(CRenderContext& context, POINT position, std::span<const char> text,
                        const int32_t* advances, uint16_t fontFlags, bool unrotated)
{
    // Selecting for outlines changes what the context holds; the guards put back the device's
    // font, in which GreDrawText draws its next line.
    const ValueGuard realised(context.realisedFont), searched(context.searchedFont);
    const ValueGuard fontClass(context.fontClass);
    const ValueGuard route(context.textRoute);
    const ValueGuard flags(context.outputFlags, context.outputFlags & ~OUTPUT_BOUNDS);
    // Has to come before the cell, whose constructor reads the bars from the selected font.
    GreSelectFont(context, true, 0);
    COutlineCell cell(context, position, text, advances, unrotated);
    if (fontFlags & FONT_UNDERLINE) cell.DrawLine(true, TEXT_LETTERS);
    if (fontFlags & FONT_STRIKEOUT) cell.DrawLine(false, TEXT_LETTERS);
}

bool GreTextToShapes(CRenderContext& context, SHAPELIST& out, POINT origin,
                     std::span<const char> text, const int32_t* advances, bool asBeziers,
                     bool unrotated)
{
    if (text.empty() || GreSelectFont(context, true, 0) == TEXT_NOTHING) return true;
    for (CTextLineWalk lines(context, origin, text, advances); lines.Next();) {
        // Marks where this line's shapes begin. With 3 shapes there and 4 added, 3 to 6 are mapped
        // below; starting at 0 would map those of earlier lines twice.
        const size_t before = out.shapes.size();
        COutlineWalk walk(context, lines.pen, lines.line, lines.advances, asBeziers, unrotated);
        while (!walk.IsDone())
            walk.TakeLetter(out);
        for (size_t i = before; i < out.shapes.size(); ++i)
            CoordMapModelToPage(context, out.shapes[i].points);
    }
    return true;
}
