// Glyph outlines in the form that callers read: lines and quadratic curves of 16.16 numbers.
#include "platform/text/fonts.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <new>

namespace
{

// Outlines as callers read them: each contour is a TTPOLYGONHEADER, then runs of lines or curves,
// each a type, a number of points and the points. Between the control points of a run of curves
// the curve passes through their middles.
class NativeOutline
{
public:
    NativeOutline(double scaleX, double scaleY) : scaleX(scaleX), scaleY(scaleY) {}

    // Runs stay open while neighbours are of one kind: lines gather until a curve or the end
    // follows. A curve whose end must be written closes its run, so the next curve begins another.
    void Add(const GlyphContour& contour)
    {
        // An offset and not a pointer, since appending may move the bytes.
        const size_t start = bytes.size();
        // The size is 0 until the curves are written, when the header is copied over itself.
        TTPOLYGONHEADER header{0, TT_POLYGON_TYPE, Place(contour.start)};
        Append(header);
        std::vector<POINTFX> run;
        for (size_t i = 0; i < contour.segments.size(); ++i) {
            const GlyphSegment& segment = contour.segments[i];
            // The last segment has no next one, which makes it close its run: no points are left
            // over after the loop.
            const GlyphSegment* next =
                i + 1 < contour.segments.size() ? &contour.segments[i + 1] : nullptr;
            const bool isSameKind = next && next->isLine == segment.isLine;
            // Two curves with controls c1 and c2 that meet in the middle become one run of c1, c2
            // and the last end: three points instead of four.
            const bool isEndImplied = isSameKind && !segment.isLine && IsMiddle(segment, *next);
            if (!segment.isLine) run.push_back(Place(segment.control));
            if (!isEndImplied) run.push_back(Place(segment.end));
            if (isEndImplied || (isSameKind && segment.isLine)) continue;
            Append(segment.isLine ? TT_PRIM_LINE : TT_PRIM_QSPLINE);
            // The cast settles how many bytes go out, as Append copies the whole of its argument's
            // type.
            Append(uint16_t(run.size()));
            for (const POINTFX& point : run) {
                Append(point);
            }
            run.clear();
        }
        // Counts the header itself as well as its runs.
        header.cb = uint32_t(bytes.size() - start);
        std::memcpy(bytes.data() + start, &header, sizeof header);
    }

    bool isTooLarge = false; // for 16 bits before the point
    std::vector<uint8_t> bytes;

private:
    static bool IsMiddle(const GlyphSegment& segment, const GlyphSegment& next)
    {
        // Whole-number division drops a half: for controls at 3 and 4, an end at 3 counts as the
        // middle.
        return segment.end.x == (segment.control.x + next.control.x) / 2 &&
               segment.end.y == (segment.control.y + next.control.y) / 2;
    }

    template <class T> void Append(const T& value)
    {
        const auto* first = reinterpret_cast<const uint8_t*>(&value);
        bytes.insert(bytes.end(), first, first + sizeof value);
    }

    // Rounds to the nearest 65536th. The fraction counts upwards from the whole part, also below
    // zero: -0.25 becomes -16384, which is the value -1 and the fraction 49152.
    FIXED Fixed(double value)
    {
        const double fixed = std::floor(value * 65536 + 0.5);
        // Checked before the conversion, which is undefined for numbers that don't fit. From 32768
        // on, either way, the point becomes 0 and only the flag tells, so callers must look at it
        // before they use the bytes.
        if (std::abs(fixed) > INT32_MAX) {
            isTooLarge = true;
            return {};
        }
        return {uint16_t(int32_t(fixed)), int16_t(int32_t(fixed) >> 16)};
    }

    POINTFX Place(FT_Vector point)
    {
        return {Fixed(double(point.x) * scaleX), Fixed(double(point.y) * scaleY)};
    }

    const double scaleX, scaleY;
};

// The box is rounded outwards to whole pixels: from 0.3 to 5.2 across gives a left of 0 and a
// width of 6. Control points count, so it may be larger than the curves themselves.
GLYPHMETRICS BoxOf(const std::vector<GlyphContour>& contours, double scaleX, double scaleY)
{
    GLYPHMETRICS metrics{};
    // A glyph without contours, such as a space, has an empty box; the caller still sets its
    // advance.
    if (contours.empty()) return metrics;
    FT_Vector low = contours[0].start, high = low;
    const auto include = [&](FT_Vector point) {
        low = {std::min(low.x, point.x), std::min(low.y, point.y)};
        high = {std::max(high.x, point.x), std::max(high.y, point.y)};
    };
    for (const GlyphContour& contour : contours) {
        include(contour.start);
        for (const GlyphSegment& segment : contour.segments) {
            include(segment.control);
            include(segment.end);
        }
    }
    // Heights grow upwards here, so the origin's y is the upper edge, and the lower one is
    // subtracted from it.
    const int left = int(std::floor(double(low.x) * scaleX));
    const int top = int(std::ceil(double(high.y) * scaleY));
    metrics.gmBlackBoxX = uint32_t(int(std::ceil(double(high.x) * scaleX)) - left);
    metrics.gmBlackBoxY = uint32_t(top - int(std::floor(double(low.y) * scaleY)));
    metrics.gmptGlyphOrigin = {left, top};
    return metrics;
}

bool IsIdentity(const MAT2& matrix)
{
    const auto is = [](FIXED number, int16_t value) {
        return number.value == value && number.fract == 0;
    };
    return is(matrix.eM11, 1) && is(matrix.eM12, 0) && is(matrix.eM21, 0) && is(matrix.eM22, 1);
}

} // namespace

uint32_t GetGlyphOutlineA(HDC dc, uint32_t character, uint32_t format, GLYPHMETRICS* metrics,
                          uint32_t size, void* outline, const MAT2* matrix)
try {
    const DeviceContext* context = FindContext(dc);
    if (!context || character > 0xFFFF || format != GGO_NATIVE || !metrics || !matrix ||
        !IsIdentity(*matrix)) {
        return GDI_ERROR;
    }
    const std::shared_ptr<RealizedFont> font = RealizeFont(*context);
    if (!font) return GDI_ERROR;
    const FontLetter& letter = font->Letter(character);
    // Glyph 0 is what fonts show for characters they lack.
    if (letter.glyph == 0) return GDI_ERROR;

    std::vector<GlyphContour> contours;
    // Takes outline units to pixels, in two steps because the face is read under the lock. With 16
    // pixels to an em of 2048 units, a font unit is 1/128 pixel.
    double scaleY = double(font->sizes.em) / kOutlineUnits;
    {
        std::lock_guard guard(FontLock());
        contours = ReadGlyphOutline(font->LetterStyle(letter), letter.glyph);
        scaleY /= font->FaceOf(letter).Measures().unitsPerEm;
    }
    const double scaleX = scaleY * font->sizes.widthScale;
    NativeOutline native(scaleX, scaleY);
    for (const GlyphContour& contour : contours) {
        native.Add(contour);
    }
    // Comes before the metrics are written, so this failure leaves the caller's as they were.
    if (native.isTooLarge) return GDI_ERROR;
    *metrics = BoxOf(contours, scaleX, scaleY);
    metrics->gmCellIncX = int16_t(std::min(letter.advance, INT16_MAX));
    const auto needed = uint32_t(native.bytes.size());
    // A size of 0 asks how many bytes are needed, and the metrics are filled in by then. Glyphs
    // without contours return 0, which is no error.
    if (size == 0 || needed == 0) return needed;
    if (!outline || size < needed) return GDI_ERROR;
    std::memcpy(outline, native.bytes.data(), needed);
    return needed;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return GDI_ERROR;
}
