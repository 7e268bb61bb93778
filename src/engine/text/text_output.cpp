// Texts reach a device as letters that it draws itself, or as outlines that are filled and stroked
// like any other shape. Both stand in the same places, but for a pixel.
#include "engine/text/text_output.h"

#include "colour/engine_settings.h"
#include "engine/device/device_clipper.h"
#include "engine/device/output_device.h"
#include "engine/render_context.h"
#include "engine/text/text_lines.h"
#include "engine/text/text_measure.h"
#include "engine/text/text_outlines.h"
#include "engine/value_guard.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "geometry/transforms/affine_matrix.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>
#include <vector>

namespace
{

// Rounding the sums from the anchor on keeps errors from adding up along the line.
std::vector<int32_t> MapAdvances(std::span<const int32_t> advances, double scale, int32_t anchor)
{
    std::vector<int32_t> mapped;
    mapped.reserve(advances.size());
    int64_t sum = -int64_t{anchor}, before = GeoRound(double(sum) * scale);
    for (const int32_t advance : advances) {
        sum += advance;
        const int32_t end = GeoRound(double(sum) * scale);
        mapped.push_back(GeoSaturate(end - std::exchange(before, end)));
    }
    return mapped;
}

struct PLACEDLINE {
    POINT position;
    std::vector<int32_t> advances; // none where the font has its own
};

// On the device, in so many steps to a pixel.
PLACEDLINE PlaceLine(const CRenderContext& context, POINT position,
                     std::span<const int32_t> advances, POINT anchor, ANGLE10 angle, int steps)
{
    AFFINEMATRIX toDevice;
    double scale = 1;
    if (context.IsInputInModelSpace()) {
        toDevice = context.GetModelToDevice();
        scale = GreGetTextMapping(context, angle).a;
    }
    XformConcat(toDevice, {double(steps), 0, 0, double(steps), 0, 0});
    scale *= steps;
    const auto move = [&position](SIZE way, uint16_t escapement) {
        position = GreGetTextCell(position, way, GreGetTextTurn(escapement))[2];
    };
    move({anchor.x, anchor.y}, context.requestedFont.escapement);
    XformTransformPoints(toDevice, {&position, 1});
    move({GeoRound(-double(anchor.x) * scale), 0}, context.realisedFont.escapement);
    return {position, MapAdvances(advances, scale, anchor.x)};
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
    for (CTextLineWalk lines(context, position, text, advances); lines.Next();) {
        SIZE size = GreMeasureText(context, lines.line);
        if (lines.advances) size.cx = GreSumAdvances({lines.advances, lines.line.size()});
        TEXTCELL cell =
            GreGetTextCell(lines.pen, size, GreGetTextTurn(context.requestedFont.escapement));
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

// Devices stretch a line before they turn it: where the view is scaled in one direction, turned
// letters would grow in the other.
bool StretchesTurnedLines(const CRenderContext& context)
{
    constexpr double kUnseen = 0.02; // of the size
    if (context.requestedFont.escapement % 1800 == 0) return false;
    const AFFINEMATRIX& view = context.GetModelToDevice();
    const double across = std::hypot(view.a, view.b), down = std::hypot(view.c, view.d);
    return std::abs(across - down) > kUnseen * std::max(across, down);
}

// `angle` becomes that of a view that only turns.
bool NeedsOutlines(const CRenderContext& context, ANGLE10& angle)
{
    if (context.IsRecordingPath() || context.HasMeshes()) return true;
    const uint32_t view = XformClassifyEx(context.GetModelToDevice(), angle);
    if (view != XFORMEX_ROTATION) angle = 0;
    return view > XFORMEX_ROTATION || StretchesTurnedLines(context) || !context.effect->IsNone() ||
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
                    const int32_t* advances, const CFillStyle* background, POINT anchor,
                    ANGLE10 angle, uint32_t parts)
{
    std::string blanks;
    if (!(parts & TEXT_GROUND)) background = nullptr;
    if (!(parts & TEXT_LETTERS)) {
        if (!background) return true;
        blanks.assign(text.size(), ' ');
        text = blanks;
    }
    const std::span given(advances, advances ? text.size() : 0);
    if (context.outputFlags & OUTPUT_BOUNDS) {
        const PLACEDLINE line = PlaceLine(context, position, given, {anchor.x, 0}, angle, 1);
        SIZE extent = context.GetDevice()->GetTextExtent(text);
        if (advances) extent.cx = GreSumAdvances(line.advances);
        TEXTCELL cell =
            GreGetTextCell(line.position, extent, GreGetTextTurn(context.realisedFont.escapement));
        XformInverseTransformPoints(context.GetPageToDevice(), cell);
        GeoBoundsAddPoints(context.bounds, cell);
    }
    if (context.outputFlags & OUTPUT_ON) {
        // Whoever plays a metafile has other pixels.
        const bool hasPixels = context.GetDevice()->info.kind != DEVKIND_METAFILE;
        if (!hasPixels) anchor.y = 0;
        // Turned letters look torn where each stands on a whole pixel. Quarter turns keep them
        // even.
        const bool isFine = hasPixels && context.realisedFont.escapement % 900 != 0;
        const PLACEDLINE line = PlaceLine(context, position, given, anchor, angle, isFine ? 4 : 1);
        uint32_t options = isFine ? ETO_QUARTERS : ETO_EVEN;
        if (anchor.y != 0) options |= ETO_BASELINE;
        context.HandStylesToDevice(*context.fill, *context.line);
        context.GetDevice()->TextOut(line.position, text, advances ? line.advances.data() : nullptr,
                                     background, options);
    }
    return true;
}

} // namespace

bool GreDrawText(CRenderContext& context, POINT position, std::span<const char> text,
                 const int32_t* advances, const CFillStyle* background, bool unrotated,
                 POINT anchor, uint32_t parts)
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
    // Some programs show the letters of a metafile in white boxes where the font has lines.
    constexpr uint16_t kLines = FONT_UNDERLINE | FONT_STRIKEOUT;
    FONTREC& font = context.requestedFont;
    const ValueGuard fontFlags(font.flags);
    const uint16_t ownLines =
        !outlines && context.GetDevice()->info.kind == DEVKIND_METAFILE ? font.flags & kLines : 0;
    font.flags &= ~ownLines;
    const TEXTROUTE route = GreSelectFont(context, outlines, angle);
    if (route == TEXT_NOTHING) return true;
    outlines |= route == TEXT_AS_OUTLINES;

    bool drawn = true;
    for (CTextLineWalk lines(context, position, text, advances); lines.Next();) {
        drawn = outlines ? GreDrawTextOutlines(context, lines.pen, lines.line, lines.advances,
                                               background, unrotated, parts)
                         : DrawDeviceText(context, lines.pen, lines.line, lines.advances,
                                          background, anchor, angle, parts);
        if (ownLines != 0 && parts & TEXT_LETTERS && context.outputFlags & OUTPUT_ON) {
            GreDrawLetterLines(context, lines.pen, lines.line, lines.advances, ownLines, unrotated);
        }
    }
    return drawn;
}
