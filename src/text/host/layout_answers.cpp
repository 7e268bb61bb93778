// The sizes of fonts and paragraphs, as the text engine asks for them. Heights of letters go out in
// thousandths of the font's height.
#include "engine/text/letter_case.h"
#include "geometry/points/rounding.h"
#include "text/draw/letter_forms.h"
#include "text/host/engine_host.h"
#include "text/host/font_metrics_cache.h"
#include "text/object/drawing_text.h"
#include "textengine/content/character_codes.h"

namespace
{

// Each answer is worked out afresh from the style that the engine passes, with measurements from
// the font cache. Every style that gets here must be a CTextStyle, for the cast checks nothing;
// only IsDoubleByte takes null. Two answers also depend on the host: alignment comes from its
// first frame, so there must be one, and the orientation set last decides the boxes of fonts and
// initial letters.
const CTextStyle& StyleOf(TESTYLE* style)
{
    return *static_cast<CTextStyle*>(style);
}

int32_t InThousandths(int64_t value, const GRETEXTMETRIC& metrics)
{
    // An ascent of 15 in a height of 20 gives 750. The product has 64 bits, so it can't overflow
    // before the division, and a font without height gives zero.
    return metrics.height > 0 ? GeoSaturate(value * 1000 / metrics.height) : 0;
}

uint16_t MapAlignment(int32_t kind)
{
    switch (kind) {
    case 0:
        return TE_ALIGN_CENTRE;
    case 2:
    case 4:
        return TE_ALIGN_RIGHT;
    case PARAALIGN_JUSTIFIED:
        return TE_ALIGN_JUSTIFY;
    case PARAALIGN_ALL_JUSTIFIED:
        return TE_ALIGN_JUSTIFY | TE_ALIGN_LAST_LINE;
    default:
        return TE_ALIGN_LEFT;
    }
}

// Lines that nothing holds are aligned alike, and have no width to fill.
uint16_t AlignmentIn(const CDrawingText& text, const PARAFORMATREC& paragraph)
{
    // In a frame each paragraph has its own alignment; without one, or on a path, that of the
    // whole text object counts.
    if (!text.IsFrameless() && !text.IsOnPath()) return MapAlignment(paragraph.alignment);
    const uint16_t alignment = MapAlignment(int32_t(text.GetAlignment()));
    const bool isJustified = (alignment & TE_ALIGN_KIND) == TE_ALIGN_JUSTIFY;
    // Justified becomes plain left. The whole value is replaced, so the flag for the last line
    // goes with it.
    return uint16_t((isJustified ? uint16_t{TE_ALIGN_LEFT} : alignment) | TE_ALIGN_FREE);
}

int32_t TrackingOfKind(int32_t kind, int32_t fontHeight)
{
    // At a height of 36 the kinds 1, 2, 4 and 5 give 3, 2, -2 and -3. Any other kind adds nothing,
    // and small fonts round to zero.
    switch (kind) {
    case 1:
        return fontHeight / 12;
    case 2:
        return fontHeight / 18;
    case 4:
        return fontHeight / -18;
    case 5:
        return fontHeight / -12;
    default:
        return 0;
    }
}

int32_t LineHeightOf(const TEXTFORMAT& format, const GRETEXTMETRIC& metrics)
{
    // Zero means that the font decides: a height of 20 with an external leading of 3 gives 23.
    return format.paragraph.lineHeight != 0
               ? format.paragraph.lineHeight
               : GeoSaturate(int64_t{metrics.height} + metrics.externalLeading);
}

TETAB TabOf(const TABSTOP& stop)
{
    return {stop.position, stop.kind, uint16_t(stop.leader)};
}

} // namespace

TESTYLEFORMAT CTextEngineHost::GetStyleFormat(TESTYLE* style)
{
    const TEXTFORMAT& format = StyleOf(style).format;
    const PARAFORMATREC& paragraph = format.paragraph;
    const FONTREC& font = format.GetFont();
    const GRETEXTMETRIC metrics = TxtGetFontMetrics(font);

    TESTYLEFORMAT answer;
    answer.fontSize = font.height;
    answer.ascent = InThousandths(metrics.ascent, metrics);
    answer.lineHeight = LineHeightOf(format, metrics);
    // A gap of zero is answered with a whole line height, while the step below works with the
    // stored gaps.
    answer.gapBefore = paragraph.gapBefore != 0 ? paragraph.gapBefore : answer.lineHeight;
    answer.gapAfter = paragraph.gapAfter;
    const int32_t step = GeoSaturate(int64_t{paragraph.gapBefore} + paragraph.gapAfter);
    // The step is never zero: gaps of 12 and 6 give 18, but none at all, or two that cancel out,
    // give 1.
    answer.paragraphStep = step != 0 ? step : 1;
    // Zero stands for the font's own blank.
    answer.wordSpace = format.character.wordSpace != 0 ? format.character.wordSpace
                                                       : TxtGetCharExtent(' ', font).cx;
    // With equal limits the answer names one width for blanks and no range.
    answer.minWordSpace = answer.maxWordSpace = answer.wordSpace;
    // Both kinds of tracking add up: 2 units and kind 1 at a height of 36 give 5.
    answer.tracking = GeoSaturate(int64_t{format.character.tracking} +
                                  TrackingOfKind(format.character.trackingKind, font.height));
    answer.alignment = AlignmentIn(*members.front(), paragraph);
    answer.leftIndent = paragraph.leftIndent;
    answer.rightIndent = paragraph.rightIndent;
    answer.firstLineIndent = paragraph.firstLinesIndent;
    answer.firstLineCount = GeoSaturate(paragraph.firstLines);
    answer.breaksAnywhere = TxtIsFontDbcs(font);
    if (mode.IsVertical()) answer.fontBox = {-378, 0, 963, 3000};
    return answer;
}

int32_t CTextEngineHost::GetCharWidth(TESTYLE* style, uint16_t code)
{
    const CTextStyle& run = StyleOf(style);
    // Markers and codes of objects are settled before any font is asked, or they would get the
    // width of whatever letter the font has there.
    if (code == TE_CH_MARKER || (code == TXT_CH_OBJECT_BESIDE && run.HasObject())) return 0;
    if (code == TXT_CH_OBJECT) return run.HasObjectInText() ? run.GetObjectAdvance() : 0;
    // The width is measured with the code and font of the letter's form, not straight with those
    // of the style.
    const LETTERFORM letter = TxtLetterForm(run.format.GetFont(), run.format.character.flags, code);
    return TxtGetCharExtent(letter.code, letter.font).cx;
}

bool CTextEngineHost::IsDoubleByte(TESTYLE* style)
{
    // Text without a style counts as one byte for each letter.
    return style && TxtIsFontDbcs(StyleOf(style).format.GetFont());
}

bool CTextEngineHost::IsLetter(TESTYLE* style, uint8_t code)
{
    return FontIsLetter(code, StyleOf(style).format.GetFont().charSet);
}

// A letter in a font of its own hangs down so many lines that it is no higher than they are.
bool CTextEngineHost::GetInitialLetter(TESTYLE* style, uint16_t code, TEINITIALLETTER& letter)
{
    const TEXTFORMAT& format = StyleOf(style).format;
    // Only a style with a separate character font has an initial letter; otherwise the answer is
    // left untouched.
    if (!format.character.font) return false;
    const FONTREC& font = *format.character.font;
    const GRETEXTMETRIC metrics = TxtGetFontMetrics(font);
    const SIZE extent = TxtGetCharExtent(code, font);
    // Lines are measured in the font of the style's format, the letter in its own.
    const int64_t lineHeight = LineHeightOf(format, TxtGetFontMetrics(format.GetFont()));
    const int64_t height = int64_t{metrics.ascent} - metrics.internalLeading;
    // The division rounds up. An ascent of 50 less an internal leading of 8 is 42, which takes 3
    // lines of 20.
    const int64_t lines = lineHeight > 0 && height > 0 ? (height + lineHeight - 1) / lineHeight : 0;

    letter = {};
    // The first line is already there, so 3 lines of 20 drop the letter by 40.
    letter.drop = GeoSaturate((lines - 1) * lineHeight);
    letter.advance = extent.cx;
    if (mode.IsVertical()) {
        // In vertical text the box lies evenly about the middle of the letter: with a width of 20
        // and a height of 40 it goes from -250 to 250.
        const int32_t half = extent.cx / 2;
        letter.box = {InThousandths(-int64_t{half}, metrics),
                      InThousandths(metrics.internalLeading, metrics), InThousandths(half, metrics),
                      1000};
    } else {
        // Here heights count upwards from the base line, so the descent is negative: 32 above and
        // 8 below in a height of 40 give 800 and -200.
        letter.box = {0, InThousandths(metrics.ascent, metrics), InThousandths(extent.cx, metrics),
                      InThousandths(-int64_t{metrics.descent}, metrics)};
    }
    return true;
}

TETAB CTextEngineHost::GetNextTab(TESTYLE* style, int32_t x)
{
    const std::vector<TABSTOP>& tabs = StyleOf(style).format.paragraph.tabs;
    for (const TABSTOP& stop : tabs) {
        // A stop exactly at x is passed over. The first match is the nearest one only if the stops
        // are stored in ascending order.
        if (stop.position > x) return TabOf(stop);
    }
    // Beyond all stops the last one is given again: with stops at 100 and 200, an x of 100 and one
    // of 250 both get 200.
    return tabs.empty() ? TETAB{} : TabOf(tabs.back());
}

TETAB CTextEngineHost::GetFirstTab(TESTYLE* style)
{
    const std::vector<TABSTOP>& tabs = StyleOf(style).format.paragraph.tabs;
    // A paragraph without stops gets a default TETAB, as in GetNextTab.
    return tabs.empty() ? TETAB{} : TabOf(tabs.front());
}
