// The fonts used last stay at the front of short lists: those that lines are measured in, and the
// faces of all sizes, whose letters tell what they paint.
#include "text/host/font_metrics_cache.h"

#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "engine/text/glyph_outline.h"
#include "engine/text/text_measure.h"
#include "engine/text/text_output.h"
#include "geometry/points/polygon_list.h"
#include "geometry/points/rectangles.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <list>
#include <optional>
#include <unordered_map>
#include <utility>

namespace
{

// Queries that keep their results look up the entry of a font by its record, move it to the front
// of its list, and measure only what the entry lacks. One list holds fonts at their own size, for
// metrics and extents; the other holds faces brought to one height, for ink. All measuring goes
// through one shared context, so each step that measures sets its font there first. Texts measured
// as a whole go straight to the context and leave nothing behind.
constexpr size_t kMostFonts = 10, kMostFaces = 100;
// A width of zero can be a real answer, so a negative one marks what is still to be measured.
constexpr SIZE kNotMeasured{-1, -1};
constexpr int32_t kInkSize = 1000; // at which letters of all sizes are measured

class CFontMetricsCache
{
public:
    CFontMetricsCache() : screen("display", nullptr, nullptr, nullptr)
    {
        screen.outputFlags |= OUTPUT_DEVICE_SPACE; // a font's size is its size in pixels
    }

    GRETEXTMETRIC GetMetrics(const FONTREC& font) { return GetMetrics(FindFont(font)); }

    SIZE GetExtent(uint16_t code, const FONTREC& font) { return GetExtent(FindFont(font), code); }

    std::vector<int32_t> GetAdvances(std::span<const char> text, const FONTREC& font)
    {
        // The reference holds through the loop, since measuring letters looks up no other font and
        // so drops no entry.
        ENTRY& entry = FindFont(font);
        const bool hasPairs = TxtIsDbcsCharset(GetMetrics(entry).charSet);
        std::vector<int32_t> advances(text.size());
        for (size_t i = 0; i < text.size(); ++i) {
            const uint16_t code = TxtNextCode(text.subspan(i), hasPairs);
            // For a letter of two bytes, i moves on to the second one, which gets the width, while
            // the first keeps zero. A pair 16 wide gives 0, 16, so the sum over the bytes is still
            // the width of the text.
            i += TxtCodeSize(code) - 1;
            advances[i] = GetExtent(entry, code).cx;
        }
        return advances;
    }

    // The font comes by value because it is turned into the key of its face: without width or
    // escapement, at one height and with few flags. Size and width are then applied to the kept
    // ink. The advances must have an entry for each byte of the text, laid out as GetAdvances does
    // it.
    RECT GetInk(std::span<const char> text, std::span<const int32_t> advances, FONTREC font)
    {
        if (font.height <= 0) return kEmptyRect;
        const double size = double(font.height) / kInkSize;
        const int32_t width = std::exchange(font.width, 0);
        font.height = kInkSize;
        font.escapement = 0;
        const bool isUnderlined = (font.flags & FONT_UNDERLINE) != 0;
        font.flags &= FONT_ITALIC | FONT_VERTICAL;
        ENTRY& entry = Find(faces, kMostFaces, font);
        const GRETEXTMETRIC metrics = GetMetrics(entry);
        const bool hasPairs = TxtIsDbcsCharset(metrics.charSet);
        const bool isNatural = width == 0 || metrics.averageWidth == 0;
        // A font without a width of its own scales alike both ways. Otherwise the width is set
        // against the average at the common height: 12 against an average of 400 gives 0.03,
        // whatever the height. An average of zero never gets to the division.
        const double across = isNatural ? size : std::abs(double(width) / metrics.averageWidth);
        double left = INT32_MAX, right = INT32_MIN, x = 0;
        int32_t top = INT32_MAX, bottom = INT32_MIN;
        for (size_t i = 0; i < text.size(); ++i) {
            const uint16_t code = TxtNextCode(text.subspan(i), hasPairs);
            i += TxtCodeSize(code) - 1;
            std::optional<RECT>& ink = entry.GetLetter(code).ink;
            // A blank keeps its empty rectangle, so it is measured only once, too.
            if (!ink) ink = MeasureInk(code, font);
            if (!GeoRectIsEmpty(*ink)) {
                // Left and right take in x, which is in the final size, so they are scaled here.
                // Top and bottom stay at the common height until the end.
                left = std::min(left, x + ink->left * across);
                right = std::max(right, x + ink->right * across);
                top = std::min(top, ink->top);
                bottom = std::max(bottom, ink->bottom);
            }
            // By now i stands on the last byte of the letter, where its advance is. Blanks, too,
            // move x on.
            x += advances[i];
        }
        // The line runs below blanks as well, so it reaches from the start to the end of all
        // advances, and a text of blanks alone still paints something.
        if (isUnderlined && x > 0) {
            if (!entry.underline) entry.underline = MeasureUnderline(font);
            left = std::min(left, 0.0);
            right = std::max(right, x);
            top = std::min(top, entry.underline->top);
            bottom = std::max(bottom, entry.underline->top + entry.underline->height);
        }
        // Nothing has moved the starting limits, so nothing is painted.
        if (right < left) return kEmptyRect;
        // At a font height of 20, a top of 200 becomes 4.
        return {GeoRound(left), GeoRound(top * size), GeoRound(right), GeoRound(bottom * size)};
    }

    SIZE Measure(std::span<const char> text, const FONTREC& font)
    {
        screen.SetFontRecord(font);
        return GreMeasureText(screen, text);
    }

private:
    // Entries of the list of fonts fill the extent, those of the list of faces the ink.
    struct LETTER {
        SIZE extent = kNotMeasured;
        std::optional<RECT> ink;
    };
    struct ENTRY {
        ENTRY(const FONTREC& font, bool hasPairs) : font(font), hasPairs(hasPairs) {}

        LETTER& GetLetter(uint16_t code)
        {
            // Codes of one byte have fixed places; a pair gets its place when it is first asked
            // for.
            return code < letters.size() ? letters[code] : pairs[code];
        }

        FONTREC font;
        bool hasPairs; // in the code page, which tells what each byte stands for
        std::optional<GRETEXTMETRIC> metrics;
        std::optional<LETTERLINES::BAR> underline;
        std::array<LETTER, 256> letters;
        std::unordered_map<uint16_t, LETTER> pairs;
    };

    GRETEXTMETRIC GetMetrics(ENTRY& entry)
    {
        if (!entry.metrics) {
            screen.SetFontRecord(entry.font);
            GRETEXTMETRIC metrics;
            // A failed reading isn't kept, so the next call asks again.
            if (!GreGetTextMetrics(screen, metrics)) return metrics;
            entry.metrics = metrics;
        }
        return *entry.metrics;
    }

    SIZE GetExtent(ENTRY& entry, uint16_t code)
    {
        SIZE& extent = entry.GetLetter(code).extent;
        if (extent.cx == kNotMeasured.cx) {
            // The bytes go back into the order of the text: 0x4182 becomes 0x82, 0x41. A code up
            // to 255 passes only the first.
            const char bytes[] = {char(code), char(code >> 8)};
            extent = Measure(std::span(bytes).first(code > 0xFF ? 2 : 1), entry.font);
        }
        return extent;
    }

    LETTERLINES::BAR MeasureUnderline(const FONTREC& font)
    {
        screen.SetFontRecord(font);
        GreSelectFont(screen, true, 0);
        return GlyphGetLines(screen).underline;
    }

    RECT MeasureInk(uint16_t code, const FONTREC& font)
    {
        screen.SetFontRecord(font);
        GreSelectFont(screen, true, 0);
        // An outline is asked for with the first byte of two in the high half.
        const uint32_t character = code > 0xFF ? uint32_t(code & 0xFF) << 8 | code >> 8 : code;
        POLYLIST outline;
        SIZE cell;
        GlyphGetOutline(screen, character, false, outline, cell);
        RECT ink = kEmptyRect;
        for (const POINTLIST& contour : outline.polygons)
            GeoBoundsAddPoints(ink, contour.points);
        return ink;
    }

    ENTRY& FindFont(const FONTREC& font) { return Find(fonts, kMostFonts, font); }

    // The returned entry stays valid until enough other fonts have been looked up to push it off
    // the end. Entries made under another setting of the code page no longer match and drift to
    // the end.
    static ENTRY& Find(std::list<ENTRY>& entries, size_t most, const FONTREC& font)
    {
        const bool hasPairs = GetSystemMetrics(SM_DBCSENABLED) != 0; // hosts may change it
        const auto found = std::ranges::find_if(entries, [&](const ENTRY& entry) {
            return entry.font == font && entry.hasPairs == hasPairs;
        });
        if (found != entries.end()) {
            // Splicing relinks the entry without copying it, so what it has measured and its
            // address stay.
            entries.splice(entries.begin(), entries, found);
        } else {
            // The entry that has gone unused the longest makes room first, so the list never
            // outgrows its limit.
            if (entries.size() == most) entries.pop_back();
            entries.emplace_front(font, hasPairs);
        }
        return entries.front();
    }

    // Members are made in this order and destroyed in reverse, so this one is there before the
    // context and outlives it.
    const CGreStartCounter engine;
    CDCRenderContext screen;
    std::list<ENTRY> fonts, faces;
};

CFontMetricsCache& GetCache()
{
    static CFontMetricsCache cache;
    return cache;
}

} // namespace

void TxtOpenFontMetrics()
{
    // The first call builds the cache. Static objects are destroyed in reverse order, so those
    // completed later go before it.
    GetCache();
}

GRETEXTMETRIC TxtGetFontMetrics(const FONTREC& font)
{
    return GetCache().GetMetrics(font);
}

SIZE TxtGetCharExtent(uint16_t code, const FONTREC& font)
{
    return GetCache().GetExtent(code, font);
}

std::vector<int32_t> TxtGetAdvances(std::span<const char> text, const FONTREC& font)
{
    return GetCache().GetAdvances(text, font);
}

SIZE TxtGetTextExtent(std::span<const char> text, const FONTREC& font)
{
    return GetCache().Measure(text, font);
}

RECT TxtGetInk(std::span<const char> text, std::span<const int32_t> advances, const FONTREC& font)
{
    return GetCache().GetInk(text, advances, font);
}

bool TxtIsFontDbcs(const FONTREC& font)
{
    // The character set is the one that the metrics report, not the one in the record.
    return TxtIsDbcsCharset(TxtGetFontMetrics(font).charSet);
}
