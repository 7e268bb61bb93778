// Texts reach a device as letters that it draws itself, or as outlines that are filled and stroked
// like any other shape. Both stand in the same places.
#include "engine/text/text_output.h"

#include "colour/engine_settings.h"
#include "engine/device/device_clipper.h"
#include "engine/device/output_device.h"
#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/text/glyph_outline.h"
#include "engine/text/text_bar.h"
#include "engine/text/text_measure.h"
#include "engine/value_guard.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/point_algebra.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/transforms/affine_matrix.h"

#include <algorithm>
#include <array>
#include <numeric>
#include <utility>

namespace
{

using BOXCORNERS = std::array<POINT, 4>;

LINEARMATRIX TurnBy(uint16_t escapement)
{
    LINEARMATRIX turn;
    if (escapement) XformLinearRotate(turn, GeoAngleToRadians(ANGLE10(escapement % 3600)));
    return turn;
}

int32_t SumOf(std::span<const int32_t> advances)
{
    return GeoSaturate(std::accumulate(advances.begin(), advances.end(), int64_t(0)));
}

BOXCORNERS TurnedBox(POINT origin, SIZE size, const LINEARMATRIX& turn)
{
    std::array<POINT, 2> sides{{{size.cx, 0}, {0, size.cy}}};
    XformTransformVectors(turn, sides);
    const POINT end = GeoPointSum(origin, sides[0]);
    return {origin, end, GeoPointSum(end, sides[1]), GeoPointSum(origin, sides[1])};
}

// The letters of one line as closed shapes in model units.
class COutlineWalk
{
public:
    COutlineWalk(const CRenderContext& context, POINT pen, std::span<const char> text,
                 const int32_t* advances, bool asBeziers, bool unrotated)
        : context(context), asBeziers(asBeziers),
          doubleByte(TxtIsDbcsCharset(context.realisedFont.charSet)),
          turn(TurnBy(unrotated ? 0 : context.requestedFont.escapement)), pen(pen), text(text),
          advances(advances)
    {
    }

    bool IsDone() const { return text.empty(); }

    // Appends the next letter's contours, none for a blank, and moves the pen on. Answers the
    // letter's cell.
    BOXCORNERS TakeLetter(SHAPELIST& shapes)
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
            cell.cx = SumOf({advances, bytes});
            advances += bytes;
        }
        const BOXCORNERS corners = TurnedBox(pen, cell, turn);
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

// The lines of a text, each one line height below the one before. The height is measured when there
// is a second line.
class CLineWalk
{
public:
    CLineWalk(CRenderContext& context, POINT position, std::span<const char> text,
              const int32_t* advances)
        : pen(position), advances(advances), context(context), rest(text),
          doubleByte(TxtIsDbcsCharset(context.requestedFont.charSet))
    {
    }

    bool Next() // lines without letters are passed over
    {
        while (!rest.empty()) {
            if (next > 0) MoveDown();
            size_t length;
            GreNextTextLine(rest, doubleByte, length, next);
            line = rest.first(length);
            rest = rest.subspan(next);
            if (length > 0) return true;
        }
        return false;
    }

    std::span<const char> line;
    POINT pen;
    const int32_t* advances;

private:
    void MoveDown()
    {
        if (lineHeight < 0) {
            GRETEXTMETRIC metrics;
            GreGetTextMetrics(context, metrics, false);
            lineHeight = int64_t(metrics.height) + metrics.externalLeading;
        }
        pen.y = GeoSaturate(pen.y + lineHeight);
        if (advances) advances += next;
    }

    CRenderContext& context;
    std::span<const char> rest;
    const bool doubleByte;
    size_t next = 0; // bytes of the line before, with its end
    int64_t lineHeight = -1;
};

// Rounding the sums keeps errors from adding up along the line.
std::vector<int32_t> MapAdvances(std::span<const int32_t> advances, const LINEARMATRIX& mapping)
{
    std::vector<int32_t> mapped;
    mapped.reserve(advances.size());
    int64_t sum = 0, before = 0;
    for (const int32_t advance : advances) {
        sum += advance;
        const int32_t end = GeoRound(double(sum) * mapping.a);
        mapped.push_back(GeoSaturate(end - std::exchange(before, end)));
    }
    return mapped;
}

// ---- who draws the text ----

// In device pixels, as outlines. These may need another face than the device has.
RECT MeasureText(CRenderContext& context, POINT position, std::span<const char> text,
                 const int32_t* advances, bool unrotated)
{
    const ValueGuard realised(context.realisedFont), searched(context.searchedFont);
    const ValueGuard fontClass(context.fontClass);
    const ValueGuard route(context.textRoute);
    const ValueGuard flags(context.outputFlags, (context.outputFlags & ~OUTPUT_ON) | OUTPUT_BOUNDS);
    GreDrawText(context, position, text, advances, nullptr, unrotated);
    const RECT box = context.GetBoundsInDevice();
    context.bounds = kEmptyRect;
    return box;
}

// In device pixels. Lines under letters, and what lies behind these, fill their cells.
RECT MeasureCells(CRenderContext& context, POINT position, std::span<const char> text,
                  const int32_t* advances)
{
    RECT cells = kEmptyRect;
    for (CLineWalk lines(context, position, text, advances); lines.Next();) {
        SIZE size = GreMeasureText(context, lines.line);
        if (lines.advances) size.cx = SumOf({lines.advances, lines.line.size()});
        BOXCORNERS cell = TurnedBox(lines.pen, size, TurnBy(context.requestedFont.escapement));
        if (context.IsInputInModelSpace()) CoordMapModelToDevice(context, cell);
        GeoBoundsAddPoints(cells, cell);
    }
    return cells;
}

// Only outlines can be cut. Letters that stay inside look as they do without a clip.
bool IsCut(CRenderContext& context, POINT position, std::span<const char> text,
           const int32_t* advances, const CFillStyle* background, bool unrotated)
{
    constexpr int32_t kMargin = 2; // between letters and their outlines
    if (!context.GetClipper()) return false;
    if ((context.outputFlags & (OUTPUT_ON | OUTPUT_BOUNDS)) != OUTPUT_ON) return true;
    RECT box = MeasureText(context, position, text, advances, unrotated);
    if (background || context.requestedFont.flags & (FONT_UNDERLINE | FONT_STRIKEOUT))
        GeoUnionRect(box, MeasureCells(context, position, text, advances), box);
    return !context.GetClipper()->ShowsWhole(GeoPixelsUnder(box), kMargin);
}

// `angle` becomes that of a view that only turns.
bool NeedsOutlines(const CRenderContext& context, ANGLE10& angle)
{
    if (context.IsRecordingPath() || context.HasMeshes()) return true;
    const uint32_t view = XformClassifyEx(context.GetModelToDevice(), angle);
    if (view != XFORMEX_ROTATION) angle = 0;
    return view > XFORMEX_ROTATION || !context.effect->IsNone() ||
           context.GetDevice()->CanDrawNatively(context.fill.Get(), context.line.Get(), true) !=
               NATIVE_BOTH;
}

// Printers cut letters at the edge of their page whole.
bool CrossesPageEdge(CRenderContext& context, POINT position, std::span<const char> text,
                     const int32_t* advances)
{
    const DEVICEINFO& info = context.GetDevice()->info;
    const RECT page{0, 0, info.horzRes, info.vertRes};
    const RECT box = MeasureText(context, position, text, advances, false);
    RECT all, common;
    GeoUnionRect(box, page, all);
    return !(all == page) && GeoIntersectRect(box, page, common);
}

// Printers may show letters in their own pure colours only.
bool HasMixedColor(const CFillStyle& fill)
{
    if (!fill.IsPlain()) return false;
    const COLORREF color = ColorToColorRef(fill.GetColor1());
    const auto isPure = [color](int shift) {
        const uint32_t part = color >> shift & 0xFF;
        return part == 0 || part == 0xFF;
    };
    return color >> 24 != 0 || !isPure(0) || !isPure(8) || !isPure(16);
}

bool FailsOnPrinter(CRenderContext& context, POINT position, std::span<const char> text,
                    const int32_t* advances)
{
    const bool isPrinting = context.kind == RC_DC &&
                            context.GetDevice()->info.kind == DEVKIND_PRINTER &&
                            context.requestedFont.technology != FONTTECH_RASTER &&
                            (context.outputFlags & (OUTPUT_ON | OUTPUT_BOUNDS)) == OUTPUT_ON;
    if (!isPrinting) return false;
    return (GreSettings.pclBorderTextAsCurves &&
            CrossesPageEdge(context, position, text, advances)) ||
           (GreSettings.printColorTextAsCurves && HasMixedColor(*context.fill));
}

// In a view that turns the text by the angle.
bool DrawDeviceText(CRenderContext& context, POINT position, std::span<const char> text,
                    const int32_t* advances, const CFillStyle* background, ANGLE10 angle)
{
    std::vector<int32_t> mapped;
    if (context.IsInputInModelSpace()) {
        CoordMapModelToDevicePoint(context, position);
        if (advances) {
            mapped = MapAdvances({advances, text.size()}, GreGetTextMapping(context, angle));
            advances = mapped.data();
        }
    }
    if (context.outputFlags & OUTPUT_BOUNDS) {
        SIZE extent = context.GetDevice()->GetTextExtent(text);
        if (advances) extent.cx = SumOf({advances, text.size()});
        BOXCORNERS cell = TurnedBox(position, extent, TurnBy(context.realisedFont.escapement));
        XformInverseTransformPoints(context.GetPageToDevice(), cell);
        GeoBoundsAddPoints(context.bounds, cell);
    }
    if (context.outputFlags & OUTPUT_ON) {
        context.HandStylesToDevice(*context.fill, *context.line);
        context.GetDevice()->TextOut(position, text, advances, background);
    }
    return true;
}

// What devices draw along with a line of letters, where these are outlines: the ground behind them,
// and the lines under and through them.
class COutlineCell
{
public:
    COutlineCell(CRenderContext& context, POINT corner, std::span<const char> text,
                 const int32_t* advances, bool unrotated)
        : context(context), lines(GlyphGetLines(context)),
          width(advances ? SumOf({advances, text.size()}) : MeasureOutlines(text)), corner(corner)
    {
        const uint16_t angle = unrotated ? 0 : context.requestedFont.escapement % 3600;
        if (angle != 0)
            XformRotateAbout(turn, GeoToDouble(corner), GeoAngleToRadians(ANGLE10(angle)));
    }

    bool DrawGround(const CFillStyle& background)
    {
        const std::unique_ptr<CFillStyle> ground = background.Clone();
        const StyleGuard fill(context.fill, ground.get());
        const StyleGuard<CLineStyle> noLine(context.line, GreNoLine);
        const StyleGuard<CEffectStyle> noEffect(context.effect, GreNoEffect);
        const TransformLevel level(context, turn);
        return context.DrawRect(GetBox({0, lines.cellHeight}));
    }
    bool DrawLine(bool isUnderline)
    {
        const TransformLevel level(context, turn);
        return GreDrawTextBar(context, GetBox(isUnderline ? lines.underline : lines.strikeout));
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
    RECT GetBox(const LETTERLINES::BAR& bar) const
    {
        const int64_t top = int64_t{corner.y} + bar.top;
        return {corner.x, GeoSaturate(top), GeoSaturate(int64_t{corner.x} + width),
                GeoSaturate(top + bar.height)};
    }

    CRenderContext& context;
    const LETTERLINES lines;
    const int32_t width;
    const POINT corner;
    XFORMENTRY turn;
};

bool DrawLetterOutlines(CRenderContext& context, COutlineWalk walk)
{
    RECT bounds = context.bounds;
    bool drawn = true;
    SHAPELIST letter;
    for (; drawn && !walk.IsDone(); letter.shapes.clear()) {
        BOXCORNERS cell = walk.TakeLetter(letter);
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

// From the ground to the lines, or back, where what is drawn first lies on top.
bool DrawTextOutlines(CRenderContext& context, POINT position, std::span<const char> text,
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
    if (context.outputFlags & OUTPUT_SOFTWARE_CLIP) std::ranges::reverse(parts);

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

} // namespace

bool GreDrawText(CRenderContext& context, POINT position, std::span<const char> text,
                 const int32_t* advances, const CFillStyle* background, bool unrotated)
{
    context.bounds = kEmptyRect;
    FontSetVerticalPrefix(context.requestedFont.face, context.requestedFont.charSet,
                          context.requestedFont.flags & FONT_VERTICAL);
    if (!context.GetDevice() || !(context.outputFlags & (OUTPUT_ON | OUTPUT_BOUNDS)) ||
        text.empty())
        return true;

    ANGLE10 angle = 0;
    bool outlines = NeedsOutlines(context, angle) ||
                    IsCut(context, position, text, advances, background, unrotated) ||
                    FailsOnPrinter(context, position, text, advances);
    const TEXTROUTE route = GreSelectFont(context, outlines, angle);
    if (route == TEXT_NOTHING) return true;
    outlines |= route == TEXT_AS_OUTLINES;

    bool drawn = true;
    for (CLineWalk lines(context, position, text, advances); lines.Next();) {
        drawn = outlines ? DrawTextOutlines(context, lines.pen, lines.line, lines.advances,
                                            background, unrotated)
                         : DrawDeviceText(context, lines.pen, lines.line, lines.advances,
                                          background, angle);
    }
    return drawn;
}

bool GreTextToShapes(CRenderContext& context, SHAPELIST& out, POINT origin,
                     std::span<const char> text, const int32_t* advances, bool asBeziers,
                     bool unrotated)
{
    if (text.empty() || GreSelectFont(context, true, 0) == TEXT_NOTHING) return true;
    for (CLineWalk lines(context, origin, text, advances); lines.Next();) {
        const size_t before = out.shapes.size();
        COutlineWalk walk(context, lines.pen, lines.line, lines.advances, asBeziers, unrotated);
        while (!walk.IsDone())
            walk.TakeLetter(out);
        for (size_t i = before; i < out.shapes.size(); ++i)
            CoordMapModelToPage(context, out.shapes[i].points);
    }
    return true;
}
