#include "textengine/line/line_drawing.h"

#include "textengine/arithmetic.h"
#include "textengine/content/character_codes.h"
#include "textengine/engine_instance.h"
#include "textengine/line/annotation.h"
#include "textengine/line/glyph_metrics.h"
#include "textengine/line/line_cells.h"
#include "textengine/line/line_record.h"

#include <algorithm>
#include <array>
#include <vector>

namespace
{

constexpr int64_t kMostLeaders = 10000; // of one tab or fill; a file may put its stop miles away

// The blanks where a line was wrapped stand behind its end. Others are seen up to the edge of the
// block, when they are underlined.
int32_t LineEnd(const TELINE& line)
{
    const int32_t end = TeSaturate(int64_t(TeLineStartX(line)) + line.lineWidth);
    const int32_t edge = line.mode.IsVertical() ? line.block->height : line.block->width;
    const bool isWrapped = !line.lastInParagraph && TeLastLineCode(line) == TE_CH_SPACE;
    return isWrapped ? end : std::max(end, edge);
}

// The same for all lines that begin or end below each other, whatever their indent.
int32_t AnchorOf(const TELINE& line, uint16_t alignment)
{
    const int32_t start = TeLineStartX(line);
    switch (alignment & TE_ALIGN_KIND) {
    case TE_ALIGN_CENTRE:
        return start;
    case TE_ALIGN_RIGHT:
        return TeSaturate(int64_t(start) + line.lineWidth);
    default:
        return 0;
    }
}

// Collects glyphs of one style and hands them to the host in batches.
class CGlyphBatch
{
public:
    CGlyphBatch(TEINSTANCE& te, const TELINE& line)
        : te(te), line(line), startsParagraph(line.firstCell == 0)
    {
        run.mode = line.mode;
        run.inkRect = TeLineRect(line);
        run.lineEnd = LineEnd(line);
        run.block = line.block;
        const int64_t shift = line.shift;
        run.x = TeSaturate(run.mode.IsVertical() ? line.x - shift : line.x);
        run.y = TeSaturate(run.mode.IsVertical() ? line.y : line.y + shift);
    }

    bool SelectStyle(TESTYLE* style) // false: such text can't be drawn
    {
        if (!TeSetMeasuringStyle(te, style)) return false;
        run.style = te.measuring.style;
        run.fontSize = te.measuring.format.fontSize;
        run.anchor = AnchorOf(line, te.measuring.format.alignment);
        return true;
    }

    void Add(uint16_t code, int64_t advance)
    {
        if (count == glyphs.size()) Flush();
        const int32_t along = TeSaturate(advance);
        const bool isVertical = run.mode.IsVertical();
        glyphs[count++] = {code, isVertical ? 0 : along, isVertical ? along : 0};
        width += along;
    }

    void Flush()
    {
        if (count == 0) return;
        run.glyphs = std::span(glyphs).first(count);
        te.host.DrawGlyphs(run, startsParagraph);
        int32_t& along = run.mode.IsVertical() ? run.y : run.x;
        along = TeSaturate(along + width);
        width = 0;
        count = 0;
    }

    // Small letters in the selected style, in the middle of the one below.
    void DrawAnnotation(const CLineCells& cells)
    {
        Flush();
        const CLineCells below = TeLetterBelow(cells);
        const int32_t ownSize = run.fontSize;
        const int32_t sizeBelow = TeStyleFormat(te, below.Style()).fontSize;
        const bool isVertical = run.mode.IsVertical();
        std::vector<TEGLYPH> letters;
        for (CLineCells small = cells; small.Position() < below.Position(); small.Step()) {
            const TECELL& letter = small.Cell();
            const int32_t along = TeSaturate(TEANNOTATION(letter.width, ownSize, sizeBelow).width);
            letters.push_back(
                {TeDisplayCode(letter.code), isVertical ? 0 : along, isVertical ? along : 0});
        }
        const TEANNOTATION all(below.SmallWidthBefore(), ownSize, sizeBelow);
        const int64_t room = below.IsAtEnd() ? all.width : below.Advance();
        TEGLYPHRUN over = run;
        over.fontSize = all.fontSize;
        over.glyphs = letters;
        int32_t& along = isVertical ? over.y : over.x;
        int32_t& across = isVertical ? over.x : over.y;
        along = TeSaturate(along + (room - all.width) / 2);
        across = TeSaturate(int64_t(across) + (isVertical ? all.raise : -all.raise));
        te.host.DrawGlyphs(over, startsParagraph);
    }

    void DrawInitialLetter(const TEINITIALBOX& letter)
    {
        const TEGLYPH glyph{letter.code, letter.advance, letter.advance}; // to the right or down
        TEGLYPHRUN single = run;
        single.initialLetter = true;
        int32_t& along = run.mode.IsVertical() ? single.y : single.x;
        along = TeSaturate(int64_t(along) - letter.advance);
        if (run.mode.IsVertical()) {
            single.x = TeSaturate(int64_t(run.block->width) - letter.baseline);
        } else {
            single.y = letter.baseline;
        }
        single.glyphs = {&glyph, 1};
        te.host.DrawGlyphs(single, startsParagraph);
    }

    // A marker alone with the hyphen of a broken word.
    bool IsBareMarker() const
    {
        return startsParagraph && count == 2 && glyphs[0].code == TE_CH_MARKER;
    }

private:
    TEINSTANCE& te;
    const TELINE& line;
    TEGLYPHRUN run;
    bool startsParagraph;
    std::array<TEGLYPH, 200> glyphs;
    size_t count = 0;
    int64_t width = 0; // of these glyphs
};

// The room before the first leader of a span. A pattern may also make them wider.
int64_t StartLeaders(int32_t pattern, int64_t start, int64_t span, int64_t& width, bool isOddLine)
{
    switch (pattern) {
    case 0: // on multiples of their width, so that those of all lines stand below each other
    case 1: // in every other line shifted by half
        return (start % width == 0 ? 0 : width - start % width) +
               (pattern == 1 && isOddLine ? width / 2 : 0);
    case 2: // from the left
        return 0;
    case 4: // spread over the span
        if (width < span) width += span % width / (span / width);
        return 0;
    default: // up to the right
        return span % width;
    }
}

// A tab or fill shows the leader of its stop, or is blank.
void DrawSpan(TEINSTANCE& te, CGlyphBatch& batch, const CLineCells& cells, bool isOddLine)
{
    const int64_t start = cells.X(), span = cells.Cell().width;
    const bool isTab = cells.Cell().code == TE_CH_TAB;
    TESTYLE* style = te.measuring.style;
    const TETAB tab =
        isTab ? te.host.GetNextTab(style, TeSaturate(start)) : te.host.GetFirstTab(style);
    int64_t width = tab.leader > TE_CH_SPACE ? TeCharWidth(te, tab.leader) : 0;
    const int64_t least = std::max<int64_t>(width, te.measuring.format.wordSpace);
    if (width <= 0 || span <= least || span / width > kMostLeaders) { // a blank has no leader
        batch.Add(TE_CH_SPACE, span);
        return;
    }
    const int64_t leadIn =
        std::min(StartLeaders(isTab ? 0 : tab.kind, start, span, width, isOddLine), span);
    int64_t left = span - leadIn;
    if (leadIn > 0) batch.Add(TE_CH_SPACE, leadIn);
    for (; left >= width; left -= width)
        batch.Add(TeDisplayCode(tab.leader), width);
    if (left > 0) batch.Add(TE_CH_SPACE, left);
}

} // namespace

void TeDrawLine(TEINSTANCE& te, TELINE& line)
{
    CLineCells cells(te, line);
    CGlyphBatch batch(te, line);
    const bool hasInitial = cells.InitialLetter().cells > 0;
    TESTYLE* style = hasInitial ? line.node->runs[0].value : cells.Style();
    if (!batch.SelectStyle(style)) return;
    if (hasInitial) batch.DrawInitialLetter(cells.InitialLetter());

    bool wasOver = false;
    for (; !cells.IsAtEnd(); cells.Step()) {
        if (cells.Style() != style) {
            batch.Flush();
            style = cells.Style();
            batch.SelectStyle(style);
        }
        const uint16_t code = cells.Cell().code;
        const bool isFirstOver = cells.IsOver() && !wasOver;
        wasOver = cells.IsOver();
        if (wasOver) {
            if (isFirstOver) batch.DrawAnnotation(cells);
        } else if (code == TE_CH_TAB || code == TE_CH_FILL) {
            DrawSpan(te, batch, cells, line.lineNumber % 2 != 0);
        } else {
            batch.Add(TeDisplayCode(code), cells.Advance());
        }
    }
    if (cells.ShowsHyphen()) {
        batch.Add(TE_CH_MINUS, 0);
        if (batch.IsBareMarker()) return;
    }
    batch.Flush();
}
