// Sizes are asked of the device when it draws the text itself, else of the engine's own context.
#include "engine/text/text_measure.h"

#include "engine/device/dc_state.h"
#include "engine/device/output_device.h"
#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/text/text_output.h"
#include "engine/value_guard.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/rounding.h"
#include "geometry/transforms/affine_matrix.h"

#include <algorithm>
#include <new>

namespace
{

// Larger fonts are measured at this size.
constexpr int32_t kLargestMeasured = 1000;

// Answers the size that kLargestMeasured stands for.
int32_t LimitFontSize(FONTREC& font)
{
    // Shrinks both sides in proportion, so that the larger becomes 1000: a height of 4000 and a
    // width of 1500 become 1000 and 375, and the answer is 4000. Smaller fonts stay as they are
    // and answer 1000, with which ScaleMeasure changes nothing.
    const int32_t largest = std::max(font.width, font.height);
    if (largest <= kLargestMeasured) return kLargestMeasured;
    // A side that was set must not shrink to 0, since a width of 0 asks for the natural width.
    for (int32_t* side : {&font.width, &font.height}) {
        if (*side == 0) continue; // the natural width
        *side = std::max(int32_t(int64_t(*side) * kLargestMeasured / largest), 1);
    }
    return largest;
}

int32_t ScaleMeasure(int32_t measure, int32_t size)
{
    // Undoes LimitFontSize for a length: 250 measured for a font of 4000 gives 1000.
    return GeoSaturate(int64_t(measure) * size / kLargestMeasured);
}

// The members that are lengths and grow with the font. Weight, flags, characters and aspects must
// not be scaled.
constexpr int32_t GRETEXTMETRIC::* kMeasures[] = {
    &GRETEXTMETRIC::height,          &GRETEXTMETRIC::ascent,          &GRETEXTMETRIC::descent,
    &GRETEXTMETRIC::internalLeading, &GRETEXTMETRIC::externalLeading, &GRETEXTMETRIC::averageWidth,
    &GRETEXTMETRIC::maximumWidth,    &GRETEXTMETRIC::overhang};

} // namespace

// ---- lines and letters ----

void GreNextTextLine(std::span<const char> text, bool doubleByte, size_t& length, size_t& next)
{
    // Answers false beyond the end of the text, so the tests below can look ahead without
    // checking.
    const auto is = [text](size_t at, char byte) { return at < text.size() && text[at] == byte; };
    std::span<const char> rest = text;
    // Goes on by whole letters, so that the second byte of a pair is never taken for the start of
    // a line end.
    for (; !rest.empty(); GreTakeLetter(rest, doubleByte)) {
        length = text.size() - rest.size();
        if (rest[0] == '\0') {
            // What follows the NUL is passed over, so the caller finds nothing left.
            next = text.size();
            return;
        }
        const bool isWide = is(length, '\r') && is(length + 2, '\n');
        if (is(length, '\r') && (is(length + 1, '\n') || is(length + 1, '\r') || isWide)) {
            // CR CR LF is one end of three bytes. In CR LF LF the end is the first two, and the
            // last LF begins the next line.
            next = length + (isWide && !is(length + 1, '\n') ? 3 : 2);
            return;
        }
    }
    length = next = text.size();
}

uint32_t GreTakeLetter(std::span<const char>& text, bool doubleByte)
{
    const uint8_t lead = uint8_t(text[0]);
    // A lead byte at the end of the text or before a NUL is taken as a letter by itself, so the
    // NUL is still found as the end. Each call takes at least one byte, on which the loops over a
    // text rely.
    const bool isPair = doubleByte && text.size() > 1 && text[1] != '\0' && IsDBCSLeadByte(lead);
    const uint32_t letter = isPair ? uint32_t(lead) << 8 | uint8_t(text[1]) : lead;
    text = text.subspan(isPair ? 2 : 1);
    return letter;
}

LINEARMATRIX GreGetTextMapping(const COORDMAP& map, ANGLE10 angle)
{
    LINEARMATRIX mapping = map.GetModelToDevice();
    if (angle != 0) XformLinearRotate(mapping, GeoAngleToRadians(ANGLE10(-angle)));
    return mapping;
}

// ---- device contexts ----

GRETEXTMETRIC GreConvertMetrics(const TEXTMETRICA& source)
{
    GRETEXTMETRIC metrics;
    metrics.height = source.tmHeight;
    metrics.ascent = source.tmAscent;
    metrics.descent = source.tmDescent;
    metrics.internalLeading = source.tmInternalLeading;
    metrics.externalLeading = source.tmExternalLeading;
    metrics.averageWidth = source.tmAveCharWidth;
    metrics.maximumWidth = source.tmMaxCharWidth;
    metrics.weight = source.tmWeight;
    // One byte holds both: the low four bits are flags, moved up to where METRIC_PITCH_BIT begins,
    // and the high four are the family.
    metrics.flags = (source.tmPitchAndFamily & 0x0Fu) * METRIC_PITCH_BIT;
    if (source.tmItalic) metrics.flags |= METRIC_ITALIC;
    if (source.tmUnderlined) metrics.flags |= METRIC_UNDERLINED;
    if (source.tmStruckOut) metrics.flags |= METRIC_STRUCK_OUT;
    metrics.family = source.tmPitchAndFamily >> 4;
    metrics.firstCharacter = source.tmFirstChar;
    metrics.lastCharacter = source.tmLastChar;
    metrics.defaultCharacter = source.tmDefaultChar;
    metrics.breakCharacter = source.tmBreakChar;
    metrics.charSet = source.tmCharSet;
    metrics.overhang = source.tmOverhang;
    metrics.digitizedAspectX = source.tmDigitizedAspectX;
    metrics.digitizedAspectY = source.tmDigitizedAspectY;
    return metrics;
}

void FontCheckMeasured(bool known)
{
    // If no fonts are listed at all it returns, and the callers put in small sizes of their own.
    if (!known && !GreGetFontList().entries.empty()) throw std::bad_alloc();
}

void GreSelectFont(CDCState& state, const FONTREC& font)
{
    state.SelectFont(FontRecToLogFont(font));
}

SIZE GreGetTextExtent(CDCState& state, const FONTREC& font, std::span<const char> text)
{
    GreSelectFont(state, font);
    SIZE extent;
    const bool known =
        GetTextExtentPointA(state.GetDC(), text.data(), int(text.size()), &extent) != 0;
    FontCheckMeasured(known);
    // After a failed call the extent can't be relied on, so a size of one unit takes its place.
    return known ? extent : SIZE{1, 1};
}

bool GreGetTextMetrics(CDCState& state, const FONTREC& font, GRETEXTMETRIC& metrics)
{
    // Only the last font measured is remembered. When it is asked for again, the font is not
    // selected, so callers can't count on finding it on the context.
    if (state.lastMeasured && state.lastMeasured->font == font) {
        metrics = state.lastMeasured->metrics;
        return true;
    }
    GreSelectFont(state, font);
    TEXTMETRICA source{};
    const bool known = GetTextMetricsA(state.GetDC(), &source) != 0;
    FontCheckMeasured(known);
    // The ascent and descent of 1 add up to the height of 2, so the measures agree with each
    // other.
    if (!known) {
        source = {};
        source.tmHeight = 2;
        source.tmAscent = source.tmDescent = 1;
        source.tmAveCharWidth = source.tmMaxCharWidth = 1;
        source.tmDigitizedAspectX = source.tmDigitizedAspectY = 1;
    }
    metrics = GreConvertMetrics(source);
    // Made-up measures aren't remembered, so the next call asks the system again.
    if (known) state.lastMeasured = {font, metrics};
    return known;
}

// ---- the render context ----

SIZE GreMeasureText(CRenderContext& context, std::span<const char> text)
{
    SIZE extent{0, 0};
    if (!context.GetDevice()) return extent;
    // A view that turns, mirrors or slants has no pixels along the line to count.
    ANGLE10 angle;
    const bool isUpright =
        XformClassifyEx(context.GetModelToDevice(), angle) <= XFORM_SCALE_TRANSLATION;
    // The flags are changed for GreSelectFont and the mapping below, and the guard keeps that
    // within this call.
    const ValueGuard flags(context.outputFlags);
    if (!isUpright) context.outputFlags |= OUTPUT_DEVICE_SPACE;
    if (GreSelectFont(context, false, 0) == TEXT_NOTHING) return extent;

    // LimitFontSize changes the font in place. The guard comes after GreSelectFont, so what it
    // keeps is the font as that call left it.
    const ValueGuard font(context.realisedFont);
    const int32_t size = LimitFontSize(context.realisedFont);
    const bool doubleByte = TxtIsDbcsCharset(context.realisedFont.charSet);
    for (size_t length, next; !text.empty(); text = text.subspan(next)) {
        GreNextTextLine(text, doubleByte, length, next);
        // An empty line adds nothing, not even its height; the loop still steps past its end.
        if (length == 0) continue;
        const std::span<const char> line = text.first(length);
        const SIZE measured = context.textRoute == TEXT_BY_DEVICE
                                  ? context.GetDevice()->GetTextExtent(line)
                                  : GreGetTextExtent(*GreMeasureState, context.realisedFont, line);
        POINT corner{ScaleMeasure(measured.cx, size), ScaleMeasure(measured.cy, size)};
        // A size has no position, so it is mapped as a vector, without the shift of the view.
        if (context.IsInputInModelSpace()) CoordMapDeviceToModelVectors(context, {&corner, 1});
        // The largest width and the largest height are kept, and heights are not added up: lines
        // of 100 by 20 and 80 by 20 give 100 by 20.
        extent = {std::max(extent.cx, corner.x), std::max(extent.cy, corner.y)};
    }
    return extent;
}

// Metrics are the same at every zoom: the font is measured in model units.
bool GreGetTextMetrics(CRenderContext& context, GRETEXTMETRIC& metrics, bool select)
{
    if (!context.GetDevice()) return false;
    // A caller that passes false must have selected the font already, as the route by which it is
    // measured is read from the context below.
    if (select) {
        const ValueGuard flags(context.outputFlags, context.outputFlags | OUTPUT_DEVICE_SPACE);
        GreSelectFont(context, false, 0);
    }
    const ValueGuard font(context.realisedFont);
    // The requested size takes the place of the one in pixels until the guard ends.
    context.realisedFont.width = context.requestedFont.width;
    context.realisedFont.height = context.requestedFont.height;
    const int32_t size = LimitFontSize(context.realisedFont);
    const bool known = context.textRoute == TEXT_BY_DEVICE
                           ? context.GetDevice()->GetTextMetrics(metrics)
                           : GreGetTextMetrics(*GreMeasureState, context.realisedFont, metrics);
    // All the lengths go back to the full size with the same factor, so ascent and height keep
    // their proportion.
    for (int32_t GRETEXTMETRIC::* measure : kMeasures)
        metrics.*measure = ScaleMeasure(metrics.*measure, size);
    return known;
}
