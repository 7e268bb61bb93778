// Outlines are read at 1000 units to the em and kept in that size. Their native form is
//
//   u32 size of the contour with its curves, u32 type, start point
//   u16 1 lines or 2 quadratic curves, u16 number of points, points; repeated to the end
//
// in 16.16 numbers, y upward from the baseline. Between the control points of curves the outline
// passes through their middles.
#include "engine/text/glyph_outline.h"

#include "colour/device_guards.h"
#include "engine/device/dc_state.h"
#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/text/glyph_cache.h"
#include "engine/text/text_measure.h"
#include "geometry/curves/bezier_flattening.h"
#include "geometry/points/polygon_list.h"
#include "geometry/points/rounding.h"

#include <cstdlib>
#include <cstring>

namespace
{

constexpr int32_t kEm = 1000;

// Keeps each coordinate as one 32-bit number, where POINTFX splits it into a fraction and a whole
// part, so that middles and thirds are plain arithmetic. It is copied straight out of the
// outline's bytes, so its layout must stay that of POINTFX.
struct FIXEDPOINT {
    int32_t x, y;
};
static_assert(sizeof(FIXEDPOINT) == sizeof(POINTFX));

struct CONTOURHEADER {
    uint32_t size, type;
    FIXEDPOINT start;
};
struct CURVEHEADER {
    uint16_t type, count;
};

POINT ToPoint(FIXEDPOINT point)
{
    return {FixedToInt(point.x), FixedToInt(point.y)};
}

// The sum is made in 64 bits because two 32-bit coordinates can overflow. The shift rounds down,
// also below zero.
FIXEDPOINT Middle(FIXEDPOINT a, FIXEDPOINT b)
{
    return {int32_t((int64_t(a.x) + b.x) >> 1), int32_t((int64_t(a.y) + b.y) >> 1)};
}

// The control point of a cubic next to an end of the quadratic curve.
FIXEDPOINT RaiseControl(FIXEDPOINT control, FIXEDPOINT end)
{
    // A quadratic curve equals the cubic whose controls lie two thirds of the way from each end to
    // the quadratic control: for an end at 0 and a control at 30, that is 20.
    return {int32_t((2 * int64_t(control.x) + end.x) / 3),
            int32_t((2 * int64_t(control.y) + end.y) / 3)};
}

// Copies the record out, since the bytes needn't be aligned for it, and moves the span past it.
// The caller must have made sure that enough bytes are left.
template <class Record> Record Take(std::span<const uint8_t>& bytes)
{
    Record record;
    std::memcpy(&record, bytes.data(), sizeof record);
    bytes = bytes.subspan(sizeof record);
    return record;
}

// Builds one contour in whole units. The unrounded end of the last segment is kept beside it, so
// that the controls of the next curve are worked out from exact numbers. With Beziers the contour
// holds its start and then three points for each segment, lines included.
class CContourWriter
{
public:
    CContourWriter(FIXEDPOINT start, bool asBeziers) : asBeziers(asBeziers), last(start)
    {
        contour.points.push_back(ToPoint(start));
    }

    void LineTo(FIXEDPOINT end)
    {
        LineTo(ToPoint(end));
        last = end;
    }
    void CurveTo(FIXEDPOINT control, FIXEDPOINT end)
    {
        const POINT segment[] = {contour.points.back(), ToPoint(RaiseControl(control, last)),
                                 ToPoint(RaiseControl(control, end)), ToPoint(end)};
        if (asBeziers) {
            // The first point of the segment is the contour's last already, so only the other
            // three are added.
            contour.points.insert(contour.points.end(), segment + 1, std::end(segment));
        } else {
            GeoFlattenBezier(contour, segment, 3, false, false, 1);
        }
        last = end;
    }
    // Leads the contour back to its start and turns y over, to count down from the top of the
    // cell: with the baseline at 800, a point 700 above it comes to 100. The points are moved out,
    // so the writer is spent afterwards.
    POINTBUF Close(int32_t baseline)
    {
        LineTo(contour.points.front());
        for (POINT& point : contour.points)
            point.y = GeoSaturate(int64_t(baseline) - point.y);
        return std::move(contour);
    }

private:
    void LineTo(POINT end)
    {
        // A line becomes a cubic whose controls are its own two ends, which keeps the count at
        // three points a segment.
        if (asBeziers) contour.points.insert(contour.points.end(), {contour.points.back(), end});
        contour.points.push_back(end);
    }

    const bool asBeziers;
    FIXEDPOINT last;
    POINTBUF contour;
};

// The last point is the end of the run, and those before it are controls. A, B, C give a curve by
// A to the middle of A and B, then one by B to C. Fewer than two points add nothing.
void AddCurves(CContourWriter& contour, std::span<const FIXEDPOINT> points)
{
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        const bool isLast = i + 2 == points.size();
        contour.CurveTo(points[i], isLast ? points[i + 1] : Middle(points[i], points[i + 1]));
    }
}

bool ReadOutline(uint32_t character, int32_t baseline, GLYPHCACHEENTRY& glyph)
{
    // Each pair is a fraction and a whole part, so this is the identity matrix.
    constexpr MAT2 upright{{0, 1}, {0, 0}, {0, 0}, {0, 1}};
    GLYPHMETRICS metrics;
    const auto read = [&](uint32_t size, uint8_t* bytes) {
        return int32_t(
            GetGlyphOutlineA(GreMeasureDC, character, GGO_NATIVE, &metrics, size, bytes, &upright));
    };
    // Without a buffer the call answers the size needed. GDI_ERROR becomes -1 as a signed number,
    // so one test covers both failure and a letter without an outline.
    const int32_t size = read(0, nullptr);
    if (size <= 0) return false;
    std::vector<uint8_t> native(size_t(size), 0);
    if (read(uint32_t(size), native.data()) > 0)
        GlyphParseNative(native, baseline, glyph.asBeziers, glyph.outline);
    return true;
}

// The high byte of the character is the lead byte of a pair. For 'A' it is 0, which leads nothing,
// and only the low byte is measured.
SIZE MeasureLetter(uint32_t character, uint8_t charSet)
{
    const char letter[] = {char(character >> 8), char(character)};
    const bool isPair = TxtIsDbcsCharset(charSet) && IsDBCSLeadByte(uint8_t(letter[0]));
    SIZE advance{0, 0};
    GetTextExtentPointA(GreMeasureDC, isPair ? letter : letter + 1, isPair ? 2 : 1, &advance);
    return advance;
}

// False: there is no outline, only an advance.
bool ReadGlyph(GLYPHCACHEENTRY& glyph)
{
    const MemoryWatch memory;
    // The queries below name no font of their own, so the selection has to come first.
    GreMeasureState->SelectFont(glyph.font);
    glyph.advance = MeasureLetter(glyph.character, glyph.font.lfCharSet);
    TEXTMETRICA metrics{};
    FontCheckMeasured(GetTextMetricsA(GreMeasureDC, &metrics) != 0);
    glyph.averageWidth = metrics.tmAveCharWidth;
    // The ascent is how far the baseline lies below the top of the cell, which is where the
    // outline is measured from.
    const bool isFound = !(metrics.tmPitchAndFamily & TMPF_TRUETYPE) ||
                         ReadOutline(glyph.character, metrics.tmAscent, glyph);
    memory.Check();
    return isFound;
}

// Size, width and angle are no part of it: one entry serves them all.
LOGFONTA DescribeMeasuredFont(const FONTREC& font)
{
    FONTREC measured = font;
    measured.height = kEm;
    measured.width = 0;
    measured.escapement = 0;
    // Fonts that differ only in other flags share an entry too.
    measured.flags &= FONT_ITALIC | FONT_VERTICAL;
    return FontRecToLogFont(measured);
}

int32_t ScaleHeight(const FONTREC& wanted, int64_t height)
{
    return GeoSaturate(height * wanted.height / kEm);
}

} // namespace

// Rounds the magnitude and puts the sign back: 0x18000, which is 1.5, gives 2, and -1.5 gives -2.
// In 64 bits even the lowest 32-bit number has a magnitude.
int32_t FixedToInt(int32_t fixed)
{
    constexpr int64_t half = 0x8000;
    const int64_t magnitude = (std::abs(int64_t(fixed)) + half) >> 16;
    return int32_t(fixed < 0 ? -magnitude : magnitude);
}

void GlyphParseNative(std::span<const uint8_t> native, int32_t baseline, bool asBeziers,
                      POLYLIST& outline)
{
    std::vector<FIXEDPOINT> points;
    while (native.size() >= sizeof(CONTOURHEADER)) {
        std::span<const uint8_t> rest = native;
        const auto header = Take<CONTOURHEADER>(rest);
        // A size below that of the header would wrap around in the subtraction that follows, and
        // one beyond the data would cut too far.
        if (header.size < sizeof header || header.size > native.size()) return;
        // Curves are read from this contour's bytes alone, so a wrong count can't reach into the
        // next contour.
        rest = rest.first(header.size - sizeof header);
        native = native.subspan(header.size);

        CContourWriter contour(header.start, asBeziers);
        while (rest.size() >= sizeof(CURVEHEADER)) {
            const auto curve = Take<CURVEHEADER>(rest);
            // Take doesn't check lengths, so the count is checked here: 20 bytes hold two points,
            // and a count of 3 ends the reading. The contour begun is dropped, as it is adopted
            // only when complete.
            if (curve.count > rest.size() / sizeof(FIXEDPOINT)) return;
            points.resize(curve.count);
            for (FIXEDPOINT& point : points)
                point = Take<FIXEDPOINT>(rest);
            if (curve.type == TT_PRIM_QSPLINE) {
                AddCurves(contour, points);
            } else {
                for (const FIXEDPOINT& point : points)
                    contour.LineTo(point);
            }
        }
        GeoPolyListAdopt(outline, contour.Close(baseline));
    }
}

bool GlyphGetOutline(const CRenderContext& context, uint32_t character, bool asBeziers,
                     POLYLIST& outline, SIZE& advance)
{
    const LOGFONTA font = DescribeMeasuredFont(context.realisedFont);
    const GLYPHCACHEENTRY* glyph = GreGlyphCache->Find(character, asBeziers, font);
    GLYPHCACHEENTRY fresh{character, asBeziers, font, 0, {0, 0}, {}};
    const bool found = glyph || ReadGlyph(fresh);
    // Only a glyph that was found goes into the cache; any other is used from this call's own
    // entry and read again the next time.
    if (!glyph) glyph = found ? &GreGlyphCache->Add(std::move(fresh)) : &fresh;

    const FONTREC& wanted = context.requestedFont;
    // With a width asked for, x follows the ratio of average widths: for 200 wanted and 500
    // measured, 300 becomes 120. Otherwise x is scaled like y. An average width of 0 must not
    // become the divisor.
    const bool isNatural = wanted.width == 0 || glyph->averageWidth == 0;
    const auto scaleX = [&](int32_t x) {
        return GeoSaturate(isNatural ? int64_t(x) * wanted.height / kEm
                                     : int64_t(x) * wanted.width / glyph->averageWidth);
    };
    const auto scaleY = [&](int32_t y) { return ScaleHeight(wanted, y); };
    advance = {scaleX(glyph->advance.cx), scaleY(glyph->advance.cy)};
    // The entry serves other sizes too, so a copy is scaled and the entry stays at 1000 units.
    outline = glyph->outline;
    for (POINTLIST& contour : outline.polygons) {
        for (POINT& point : contour.points)
            point = {scaleX(point.x), scaleY(point.y)};
    }
    return found;
}

LETTERLINES GlyphGetLines(const CRenderContext& context)
{
    const MemoryWatch memory;
    GreMeasureState->SelectFont(DescribeMeasuredFont(context.realisedFont));
    TEXTMETRICA cell{};
    GetTextMetricsA(GreMeasureDC, &cell);
    TEXTLINEMETRICS lines{};
    GetTextLineMetrics(GreMeasureDC, &lines);
    memory.Check();
    const auto scale = [&](int32_t height) { return ScaleHeight(context.requestedFont, height); };
    // The tops are given upward from the baseline, so taking them from the ascent counts from the
    // top of the cell: an ascent of 900 and a top of -100 give 1000, which is 100 for a font 100
    // high.
    return {scale(cell.tmHeight),
            {scale(cell.tmAscent - lines.underlineTop), scale(lines.underlineSize)},
            {scale(cell.tmAscent - lines.strikeoutTop), scale(lines.strikeoutSize)}};
}
