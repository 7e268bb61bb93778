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
            shape.groupStart = std::exchange(isFirst, false);
            shape.points = std::move(contour.points);
            XformTransformVectors(turn, shape.points);
            for (POINT& point : shape.points)
                point = GeoPointSum(point, pen);
        }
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
        const StyleGuard fill(context.fill, ground.get());
        const StyleGuard<CLineStyle> noLine(context.line, GreNoLine);
        const StyleGuard<CEffectStyle> noEffect(context.effect, GreNoEffect);
        SHAPELIST cell = ShapeListInitSingle(GreGetCellFigure(GetPart({0, lines.cellHeight})));
        return context.DrawShapes(cell);
    }
    bool DrawLine(bool isUnderline)
    {
        return GreDrawTextBar(context, GetPart(isUnderline ? lines.underline : lines.strikeout));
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
        const int64_t top = int64_t{corner.y} + bar.top;
        const RECT part{corner.x, GeoSaturate(top), GeoSaturate(int64_t{corner.x} + width),
                        GeoSaturate(top + bar.height)};
        return GreGetTextCell(part, turn);
    }

    CRenderContext& context;
    const LETTERLINES lines;
    const int32_t width;
    const POINT corner;
    const AFFINEMATRIX turn;
};

bool DrawLetterOutlines(CRenderContext& context, COutlineWalk walk)
{
    RECT bounds = context.bounds;
    bool drawn = true;
    SHAPELIST letter;
    for (; drawn && !walk.IsDone(); letter.shapes.clear()) {
        TEXTCELL cell = walk.TakeLetter(letter);
        if (!letter.shapes.empty()) {
            drawn = context.DrawShapes(letter);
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

// From the ground to the lines, or back, where what is drawn first lies on top.
bool GreDrawTextOutlines(CRenderContext& context, POINT position, std::span<const char> text,
                         const int32_t* advances, const CFillStyle* background, bool unrotated)
{
    enum PART { GROUND, LETTERS, UNDERLINE, STRIKEOUT };
    const uint16_t flags = context.requestedFont.flags;
    std::vector<PART> parts;
    if (background && background->kind == FILL_SOLID && !context.IsRecordingPath())
        parts.push_back(GROUND);
    parts.push_back(LETTERS);
    if (flags & FONT_UNDERLINE) parts.push_back(UNDERLINE);
    if (flags & FONT_STRIKEOUT) parts.push_back(STRIKEOUT);
    if (context.DrawsFrontFirst()) std::ranges::reverse(parts);

    const COutlineWalk letters(context, position, text, advances, true, unrotated);
    if (parts.size() == 1) return DrawLetterOutlines(context, letters);
    COutlineCell cell(context, position, text, advances, unrotated);
    RECT bounds = context.bounds;
    const bool drawn = std::ranges::all_of(parts, [&](PART part) {
        const bool drawn = part == GROUND    ? cell.DrawGround(*background)
                           : part == LETTERS ? DrawLetterOutlines(context, letters)
                                             : cell.DrawLine(part == UNDERLINE);
        GeoUnionRect(RECT(bounds), context.bounds, bounds);
        return drawn;
    });
    context.bounds = bounds;
    return drawn;
}

bool GreTextToShapes(CRenderContext& context, SHAPELIST& out, POINT origin,
                     std::span<const char> text, const int32_t* advances, bool asBeziers,
                     bool unrotated)
{
    if (text.empty() || GreSelectFont(context, true, 0) == TEXT_NOTHING) return true;
    for (CTextLineWalk lines(context, origin, text, advances); lines.Next();) {
        const size_t before = out.shapes.size();
        COutlineWalk walk(context, lines.pen, lines.line, lines.advances, asBeziers, unrotated);
        while (!walk.IsDone())
            walk.TakeLetter(out);
        for (size_t i = before; i < out.shapes.size(); ++i)
            CoordMapModelToPage(context, out.shapes[i].points);
    }
    return true;
}
