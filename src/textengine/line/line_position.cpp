/*
 * Turns places along a line into text positions and back, and works out the boxes that highlights
 * and carets cover. Hit test and offset both walk the line with CLineCells, and both heed initial
 * letters, small letters over others and a shown hyphen. Places count along the line until
 * TePointOnLine or InBlock brings them into the block's frame. Several of these functions select a
 * measuring style and leave it selected.
 */
#include "textengine/line/line_position.h"

#include "textengine/arithmetic.h"
#include "textengine/content/cell_measure.h"
#include "textengine/content/character_codes.h"
#include "textengine/engine_instance.h"
#include "textengine/line/annotation.h"
#include "textengine/line/line_box.h"
#include "textengine/line/line_cells.h"
#include "textengine/line/line_record.h"

#include <algorithm>

namespace
{

// A caret may stand behind the hyphen that the line shows.
int64_t HyphenWidth(TEINSTANCE& te, const TELINE& line, const CLineCells& cells)
{
    // A minus in the text already has its width in X(), so only a hyphen that the line adds counts
    // here.
    if (!cells.ShowsHyphen() || TeLastLineCode(line) == TE_CH_MINUS) return 0;
    return TeSetMeasuringStyle(te, cells.Style()) ? te.measuring.hyphenWidth : 0;
}

// The position nearest to a place along the line, and where it is.
int64_t FindPosition(TEINSTANCE& te, const TELINE& line, int64_t place, int32_t& position)
{
    CLineCells cells(te, line);
    const TEINITIALBOX& letter = cells.InitialLetter();
    // With left at 0 and textX at 60, a place of 29 hits the letter, and 30 goes on to the cells
    // behind it.
    if (letter.cells > 0 && place < (int64_t(letter.left) + letter.textX) / 2) {
        position = 0;
        return letter.left;
    }
    int64_t lastX = cells.X(); // before the last cell
    int32_t last = cells.Position();
    bool isOver = false;
    for (; !cells.IsAtEnd(); cells.Step()) {
        lastX = cells.X();
        // isOver still tells of the cell before, so last stays on the first small letter of a
        // group, and a hit on the letter below answers with that position.
        if (!isOver) last = cells.Position(); // small letters are hit with the one below
        isOver = cells.IsOver();
        if (isOver) continue;
        // A cell at 100 with an advance of 40 is hit up to 119; from 120 on the next one is
        // nearer.
        if (2 * (place - lastX) < cells.Advance()) {
            position = last;
            return lastX;
        }
    }
    position = cells.Position();
    if (line.lastInParagraph) return cells.X();
    if (TeLineEndsWithHyphen(line)) return cells.X() + HyphenWidth(te, line, cells);
    position = last; // behind it the next line begins
    return lastX;
}

// The end of a paragraph, or a line break, shows as a blank behind the letters.
int64_t EndOfBreak(TEINSTANCE& te, const TELINE& line)
{
    const int64_t end = TeLineOffsetOf(te, line, line.endCell);
    // Selected only after the offset is known, since HyphenWidth may select another style on the
    // way.
    TeSetMeasuringStyle(te, TeCharInfoAt(*line.node, line.endCell).style);
    return end + te.measuring.format.wordSpace;
}

} // namespace

POINT TePointOnLine(const TELINE& line, int32_t x)
{
    if (line.mode.IsVertical()) return {TeSaturate(int64_t(line.x) - line.shift), x};
    return {x, TeSaturate(int64_t(line.y) + line.shift)};
}

TELINEHIT TeHitTestLine(TEINSTANCE& te, const TELINE& line, POINT point)
{
    const bool isVertical = line.mode.IsVertical();
    TELINEHIT hit;
    hit.x = TeSaturate(FindPosition(te, line, isVertical ? point.y : point.x, hit.position));
    const POINT place = TePointOnLine(line, hit.x);
    const double dx = double(point.x) - place.x, dy = double(point.y) - place.y;
    hit.distance = dx * dx + dy * dy;
    return hit;
}

int32_t TeLineOffsetOf(TEINSTANCE& te, const TELINE& line, int32_t position)
{
    CLineCells cells(te, line);
    // Positions within the initial letter are not part of the walk and get its left edge.
    if (position < cells.Position()) {
        const TEINITIALBOX& letter = cells.InitialLetter();
        return letter.cells > 0 ? letter.left : TeSaturate(cells.X());
    }
    while (!cells.IsAtEnd() && cells.Position() < position)
        cells.Step();
    return TeSaturate(
        cells.X() + (cells.IsAtEnd() ? HyphenWidth(te, line, cells) : TeOffsetInAnnotation(cells)));
}

void TeHighlightLineRange(TEINSTANCE& te, const TELINE& line, int32_t from, int32_t to,
                          const TEHIGHLIGHT& highlight)
{
    if (te.hostFlags != 0) return;
    const auto show = [&](TELINEBOX box) {
        // The two places may come in either order: 80 and 20 cut a box from 50 to 200 down to 50
        // to 80.
        box.start = std::max<int64_t>(box.start, std::min(from, to));
        box.end = std::min<int64_t>(box.end, std::max(from, to));
        if (box.start < box.end) highlight(box.InBlock(*line.block), *line.block);
    };
    TELINEBOX words = TeLineBox(line);
    if (line.lastInParagraph || TeLastLineCode(line) < TE_CH_SPACE)
        words.end = EndOfBreak(te, line);
    show(TeInitialLetterBox(te, line));
    show(words);
}

void TeHighlightCaret(TEINSTANCE& te, const TECARET& caret, const TEHIGHLIGHT& highlight)
{
    const TELINE& line = *caret.line;
    if (te.hostFlags != 0) return;
    TELINEBOX box = caret.offset == 0 ? TeInitialLetterBox(te, line) : TELINEBOX();
    if (box.start == box.end) {
        TeSetMeasuringStyle(te, TeCharInfoAt(*caret.node, caret.offset).style);
        const int64_t baseline = int64_t(TeLineBaseline(line)) + line.shift;
        box.top = baseline + te.measuring.top;
        box.bottom = baseline + te.measuring.bottom;
    }
    box.start = box.end = caret.x;
    highlight(box.InBlock(*line.block), *line.block);
}
