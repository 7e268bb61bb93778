// Draws a text letter by letter along its path. The engine has measured the letters.
#include "engine/render_context.h"
#include "text/draw/underline.h"
#include "text/host/font_metrics_cache.h"
#include "text/object/drawing_text.h"
#include "text/path/path_letters.h"
#include "textengine/content/character_codes.h"

#include <algorithm>

namespace
{

// Place and baseline stay at their defaults here; PlaceOnPath fills them once all the letters are
// known.
PATHLETTER MakeLetter(CTextEngineHost& host, const TENODE& node, int32_t position,
                      CTextStyle* style, uint16_t code, int32_t advance)
{
    // Codes below the space, a tab among them, are raised to a space, so that no control code
    // reaches the font.
    code = std::max<uint16_t>(TeDisplayCode(code), TE_CH_SPACE);
    // Without this, PathTextPlace would take the missing width for its own least advance, whatever
    // the font.
    if (code == TE_CH_SPACE && advance == 0) advance = host.GetCharWidth(style, TE_CH_SPACE);
    return {&node, position, style, {code, advance, 0}, {}};
}

// Whether a blank is seen: under it or through it runs a line, or something lies behind it.
bool ShowsBlanks(const TEXTFORMAT& format)
{
    return format.GetFont().flags & (FONT_UNDERLINE | FONT_STRIKEOUT | TXT_LINE_CODE) ||
           format.background.fill;
}

// From one letter to the next, along the first one's baseline.
int32_t GetRoom(const PATHLETTER& letter, const PATHLETTER& next)
{
    // The way to the next letter is projected on (a, b), the direction of this baseline, and
    // divided by its squared length, as a skewed baseline is longer than 1. With a = 1, b = 0.6
    // and a way of (80, 60) that is 116 / 1.36, rounded to 85.
    const AFFINEMATRIX &from = letter.place, &to = next.place;
    const double along = (to.tx - from.tx) * from.a + (to.ty - from.ty) * from.b;
    return GeoRound(along / (from.a * from.a + from.b * from.b));
}

} // namespace

// Paragraphs follow one another, with a space between them. Tabs and breaks are spaces, too: only
// where a file has linked such a text does it end with its last line.
std::vector<PATHLETTER> CDrawingText::CollectPathLetters() const
{
    std::vector<PATHLETTER> letters;
    const TEBLOCK& block = *frame->block;
    const TELINE* const first = block.firstLine;
    const TELINE* const last = block.next ? block.lastLine : nullptr;
    for (const TENODE* node = first ? first->node : nullptr; node; node = node->next) {
        const bool isLast = last && last->node == node;
        const int32_t end = isLast ? std::min(last->endCell, node->Length()) : node->Length();
        size_t run = 0;
        CTextStyle* style = nullptr;
        for (int32_t i = node == first->node ? first->firstCell : 0; i < end; ++i) {
            // Runs are taken in order of position, so the index only moves forward: with runs at 0
            // and 5, cell 4 has the first style and cell 5 the second.
            while (run + 1 < node->runs.size() && node->runs[run + 1].position <= i)
                ++run;
            TESTYLE* const value = node->runs[run].value;
            style = static_cast<CTextStyle*>(value ? value : block.defaultStyle);
            const TECELL& cell = node->cells[size_t(i)];
            if (cell.code == TE_CH_MARKER) continue;
            if (!TeIsMarkCode(cell.code)) {
                // The measured width of a tab is dropped, and MakeLetter gives it that of a space.
                const int32_t width = cell.code == TE_CH_TAB ? 0 : cell.width;
                letters.push_back(MakeLetter(*host, *node, i + 1, style, cell.code, width));
            } else if (!letters.empty()) {
                // A fixed space has its width as it is, other marks in thousandths of the font
                // height: 250 at a height of 400 adds 100. The product is taken in 64 bits, as it
                // may not fit into 32.
                const int64_t width =
                    cell.code == TE_CH_FIXEDSPACE
                        ? cell.width
                        : int64_t{cell.width} * style->format.GetFont().height / 1000;
                // A mark is no letter of its own: it widens the one before, whose position moves
                // behind the mark. At the very start of the text it is dropped.
                PATHLETTER& before = letters.back();
                before.position = i + 1;
                before.glyph.advanceX = GeoSaturate(before.glyph.advanceX + width);
            }
        }
        if (isLast) break;
        // A paragraph without cells to go through has set no style, and so adds no space.
        if (style && node->next) {
            letters.push_back(MakeLetter(*host, *node->next, 0, style, TE_CH_SPACE, 0));
        }
    }
    return letters;
}

// Fills place and baseline of each letter. Without a usable outline it returns false and leaves
// the letters as they are.
bool CDrawingText::PlaceOnPath(std::span<PATHLETTER> letters) const
{
    const std::vector<POINT> outline = GetPathOutline();
    if (outline.empty()) return false;
    std::vector<int32_t> advances;
    int32_t ascent = 0, descent = 0; // of the tallest letters
    const CTextStyle* measured = nullptr;
    for (const PATHLETTER& letter : letters) {
        advances.push_back(letter.glyph.advanceX);
        if (letter.style == measured) continue;
        measured = letter.style;
        const GRETEXTMETRIC metrics = TxtGetFontMetrics(measured->format.GetFont());
        ascent = std::max(ascent, metrics.ascent);
        descent = std::max(descent, metrics.descent);
    }
    const TEXTPATHREC& path = frame->path;
    const std::vector<AFFINEMATRIX> places =
        PathTextPlace(outline, path.mode, path.GetStart(), advances);
    // Positive values lie below the path. Directly beside it all letters share one offset, so that
    // mixed sizes keep a common baseline. Otherwise each style goes by its own ascent: 800 with a
    // lift of 100 gives 0, with a lift of 150 gives -400.
    const auto baselineOf = [&](const CTextStyle& style) -> int64_t {
        if (path.side == TEXTPATHREC::SIDE_BASELINE) return 0;
        if (path.IsBeside() && path.distance == 0) return path.IsAbove() ? -descent : ascent;
        const int64_t own = TxtGetFontMetrics(style.format.GetFont()).ascent;
        return own - own * path.GetLift() / 100;
    };
    for (size_t i = 0; i < letters.size(); ++i) {
        letters[i].place = places[i];
        const bool isSameStyle = i > 0 && letters[i].style == letters[i - 1].style;
        letters[i].baseline =
            isSameStyle ? letters[i - 1].baseline : GeoSaturate(baselineOf(*letters[i].style));
    }
    return true;
}

bool CDrawingText::DrawOnPath(TEXTDRAWING& drawing)
{
    std::vector<PATHLETTER> letters = CollectPathLetters();
    if (!PlaceOnPath(letters)) return false;
    TEGLYPHRUN run;
    run.block = frame->block;
    // Negated in 64 bits, since the least 32-bit value has no positive counterpart.
    run.x = run.anchor = GeoSaturate(-int64_t{frame->rect.left});
    for (size_t i = 0; i < letters.size() && drawing.goesOn; ++i) {
        PATHLETTER& letter = letters[i];
        // What lies under or behind letters goes on to the next one.
        const bool isShown = ShowsBlanks(letter.style->format);
        // The advance grows up to the next letter, but never shrinks, so that underlines and
        // backgrounds have no gaps in spread text. The places are already fixed and do not move.
        if (isShown && i + 1 < letters.size() && ShowsBlanks(letters[i + 1].style->format))
            letter.glyph.advanceX =
                std::max(letter.glyph.advanceX, GetRoom(letter, letters[i + 1]));
        // Must come before the style is replaced: until then the run holds that of the letter
        // before.
        drawing.joinsRun = run.style == letter.style;
        run.style = letter.style;
        run.y = GeoSaturate(int64_t{letter.baseline} - frame->rect.top);
        run.glyphs = {&letter.glyph, 1};
        bool startsParagraph = false;
        const TransformLevel level(drawing.context, letter.place);
        const RECT before = drawing.bounds;
        host->DrawGlyphs(run, startsParagraph);
        // An unseen blank must not enlarge the bounds, so those from before it are put back.
        if (letter.glyph.code == TE_CH_SPACE && !isShown) {
            drawing.bounds = before;
        }
    }
    return true;
}
