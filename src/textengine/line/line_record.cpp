/*
 * Keeps the line records of each block in a linked list and finds out whether a new layout made a
 * line look different. The breaker's result comes in through TeCheckLine, which turns it into the
 * block's frame, compares it with the old record and stores it. Painting is asked for separately,
 * through TeMarkLine or when lines are removed. Whoever changes the list must keep the block's
 * firstLine and lastLine and the node's firstLine in step with it. The functions at the end answer
 * questions about neighbours, places and styles.
 */
#include "textengine/line/line_record.h"

#include "textengine/content/character_codes.h"
#include "textengine/content/run_array.h"
#include "textengine/engine_instance.h"
#include "textengine/layout/damage_list.h"
#include "textengine/linked_objects.h"

#include <algorithm>
#include <bit>

namespace
{

TELINE& MakeLine(TENODE& node, TEBLOCK& block)
{
    TELINE& line = block.lines.Make();
    line.node = &node;
    line.block = &block;
    return line;
}

// Text may have been taken out since the line was laid out.
const TECELL& LastCell(const TELINE& line)
{
    // An empty line answers with its first cell. If cells 5 to 8 were laid out and the node now
    // has length 6, the index 8 becomes 6, the cell behind the text.
    const int32_t last = std::max(line.firstCell, line.endCell - 1);
    return line.node->cells[size_t(std::clamp(last, 0, line.node->Length()))];
}

// A paragraph that loses its first line begins with the next one, which may lie in the next block.
void PassOnFirstLine(const TELINE& line)
{
    if (line.node->firstLine == &line) line.node->firstLine = TeNextOfNode(line);
}

// What a line of vertical text has in the block: the breaker lays it out from left to right.
struct LINEPLACE {
    int32_t x, y, topY, bottomY;
    TERECT inkRect;
};
LINEPLACE PlaceInBlock(const TEBLOCK& block, const TELINESLOT& slot, const TERECT& ink)
{
    if (!slot.mode.IsVertical()) {
        return {slot.x, slot.y, TeSaturate(int64_t(slot.y) + slot.top),
                TeSaturate(int64_t(slot.y) + slot.bottom), ink};
    }
    // Vertical lines follow each other from right to left. In a block 1000 wide, a slot.y of 300
    // gives x 700; a top of -80 then lies at 780 and a bottom of 20 at 680, so topY is the greater
    // one.
    const int32_t x = TeSaturate(int64_t(block.width) - slot.y);
    return {x,
            slot.x,
            TeSaturate(int64_t(x) - slot.top),
            TeSaturate(int64_t(x) - slot.bottom),
            {TeSaturate(block.width - TeBottom(ink)), ink.x, ink.height, ink.width}};
}

// Lines with the same numbers may show other letters, or stand them elsewhere behind a tab.
uint64_t HashLetters(const TENODE& node, int32_t first, int32_t end)
{
    // The mask keeps code and width whole, but of the flags only those that change what is shown.
    // Other flags may differ without a new hash.
    constexpr TECELL kSeenOfCell{0xFFFF, TE_CELL_HYPHEN | TE_CELL_INITIAL | TE_CELL_OVER, -1};
    constexpr auto kSeen = std::bit_cast<uint64_t>(kSeenOfCell);
    uint64_t hash = 0;
    const auto add = [&](uint64_t value, int32_t place) {
        const uint64_t mixed = (value ^ uint64_t(place) * 0xC2B2AE3D27D4EB4F) * 0x9E3779B97F4A7C15;
        hash += mixed ^ mixed >> 32;
    };
    for (size_t run = TeRunsFind(node.runs, first + 1); run < node.runs.size(); ++run) {
        if (node.runs[run].position >= end) break;
        // Places count from the line's first cell, so text that only moved within its node keeps
        // its hash. For a line from cell 10, a run at 3 counts as 0 and one at 14 as 4; -1 - place
        // makes them -1 and -5, apart from the cells, which count from 0 up.
        const int32_t place = std::max(node.runs[run].position - first, 0);
        add(reinterpret_cast<uintptr_t>(node.runs[run].value), -1 - place);
    }
    for (int32_t i = first; i < end; ++i) {
        add(std::bit_cast<uint64_t>(node.cells[size_t(i)]) & kSeen, i - first);
    }
    // The paragraph's object stands beside its first letter; before a space letters aren't spaced.
    add(uint64_t{first == 0} << 1 | uint64_t{node.cells[size_t(end)].code == TE_CH_SPACE},
        end - first);
    return hash;
}

} // namespace

TELINE& TeNewLineAfter(TENODE& node, TEBLOCK& block, TELINE* previous)
{
    // The two functions call each other, but not in a circle: this one passes on a first line,
    // which has no prev, and the other comes back only with a line that has one.
    if (!previous && block.firstLine) return TeNewLineBefore(node, block, *block.firstLine);
    TELINE& line = MakeLine(node, block);
    if (previous) {
        TeInsertListAfter(*previous, line);
    } else {
        block.firstLine = &line;
    }
    if (!line.next) block.lastLine = &line;
    return line;
}

TELINE& TeNewLineBefore(TENODE& node, TEBLOCK& block, TELINE& next)
{
    if (next.prev) return TeNewLineAfter(node, block, next.prev);
    TELINE& line = MakeLine(node, block);
    TeInsertListAfter(line, next);
    // lastLine needs no change, since next still stands behind the new line.
    block.firstLine = &line;
    return line;
}

void TeRemoveLine(TEINSTANCE& te, TELINE& line)
{
    TEBLOCK& block = *line.block;
    // Must run before the line is unlinked, because the node's next line is found through its
    // links. The rectangle too is read from the record, so Free comes last.
    PassOnFirstLine(line);
    if (block.firstLine == &line) block.firstLine = line.next;
    if (block.lastLine == &line) block.lastLine = line.prev;
    TeUnlinkObject(line);
    TeAddBlockDamage(block, TeLineRect(line));
    block.hasTextBounds = false;
    TeForgetLine(te, line);
    block.lines.Free(line);
}

void TeDropBlockLines(TEINSTANCE& te, TEBLOCK& block, bool addDamage)
{
    // The links stay whole until the loop is done. A node with several lines here passes its
    // firstLine from one to the next, until it reaches a later block or becomes null.
    for (TELINE* line = block.firstLine; line; line = line->next) {
        if (addDamage) TeAddBlockDamage(block, TeLineRect(*line));
        PassOnFirstLine(*line);
        TeForgetLine(te, *line);
    }
    block.firstLine = block.lastLine = nullptr;
    block.hasTextBounds = false;
    block.lines.Clear();
}

bool TeCheckLine(TELINE& line, TELINESLOT& slot, const TELINERESULT& result, int32_t firstCell,
                 int32_t lineNumber)
{
    const TEBLOCK& block = *line.block;
    const LINEPLACE place = PlaceInBlock(block, slot, result.inkRect);
    const bool isLast = result.kind == TE_BREAK_END;
    const uint64_t lettersHash = HashLetters(*line.node, firstCell, firstCell + result.count);
    // The cell numbers are not compared: when text before the line grows by two cells, a line from
    // 10 to 20 becomes 12 to 22 and still looks the same. They are stored below in either case.
    const bool isSame = line.x == place.x && line.y == place.y &&
                        line.lineWidth == slot.lineWidth && line.slotWidth == slot.width &&
                        line.lettersHash == lettersHash && line.lineNumber == lineNumber &&
                        line.letterSpacing == result.letterSpacing &&
                        line.inkRect == place.inkRect && line.lastInParagraph == isLast &&
                        line.mode == slot.mode && line.tallestStyle == slot.tallestStyle &&
                        line.topY == place.topY && line.bottomY == place.bottomY;

    line.firstCell = firstCell;
    line.endCell = firstCell + result.count;
    line.ownWidth = slot.lineWidth;
    // The shift goes back to 0 only for a line that changed; the others keep theirs. The old ink
    // rectangle is overwritten here, so a caller that needs it must take it before the call.
    if (!isSame) {
        line.x = place.x;
        line.y = place.y;
        line.shift = 0;
        line.lineWidth = slot.lineWidth;
        line.slotWidth = slot.width;
        line.lineNumber = lineNumber;
        line.letterSpacing = result.letterSpacing;
        line.lettersHash = lettersHash;
        line.inkRect = place.inkRect;
        line.lastInParagraph = isLast;
        line.mode = slot.mode;
        line.tallestStyle = slot.tallestStyle;
        line.topY = place.topY;
        line.bottomY = place.bottomY;
    }
    // In vertical text either automatic size keeps the alignment in the record, in horizontal text
    // only the automatic width.
    const uint32_t autoWidth =
        slot.mode.IsVertical() ? TE_FRAME_AUTO_WIDTH | TE_FRAME_AUTO_HEIGHT : TE_FRAME_AUTO_WIDTH;
    line.storedAlignment = block.frameKind & autoWidth ? slot.alignment : TE_NO_ALIGNMENT;
    slot.lastWidth = slot.lineWidth;
    return !isSame;
}

void TeMarkLine(TELINE& line)
{
    TERECT rect = TeLineRect(line);
    TeAddBlockDamage(*line.block, rect);
    // The damage takes the ink as it is, but a line without ink goes into the changed extent with
    // a width of 1.
    rect.width = std::max(rect.width, 1);
    line.block->changedExtent = TeRectUnion(line.block->changedExtent, rect);
}

void TeSetLineShift(TELINE& line, int32_t shift)
{
    if (line.shift == shift) return;
    line.shift = shift;
    line.block->hasTextBounds = false;
    TeMarkLine(line);
}

TERECT TeLineRect(const TELINE& line)
{
    TERECT rect = line.inkRect;
    if (line.mode.IsVertical()) {
        rect.x = TeSaturate(int64_t(rect.x) - line.shift);
    } else {
        rect.y = TeSaturate(int64_t(rect.y) + line.shift);
    }
    return rect;
}

bool TeLineEndsWithHyphen(const TELINE& line)
{
    const TECELL& last = LastCell(line);
    return (last.flags & TE_CELL_HYPHEN) || last.code == TE_CH_MINUS;
}

uint16_t TeLastLineCode(const TELINE& line)
{
    return LastCell(line).code;
}

TELINE* TePrevLine(const TELINE& line)
{
    if (line.prev) return line.prev;
    return line.block->prev ? line.block->prev->lastLine : nullptr;
}

TELINE* TeNextLine(const TELINE& line)
{
    if (line.next) return line.next;
    // Blocks without lines are skipped, so null means that no line follows in the whole chain.
    const TEBLOCK* block = line.block->next;
    while (block && !block->firstLine)
        block = block->next;
    return block ? block->firstLine : nullptr;
}

TELINE* TeNextOfNode(const TELINE& line)
{
    TELINE* const next = TeNextLine(line);
    return next && next->node == line.node ? next : nullptr;
}

int32_t TeLineBaseline(const TELINE& line)
{
    // Undoes PlaceInBlock: with a width of 1000, an x of 700 gives 300 again.
    return line.mode.IsVertical() ? TeSaturate(int64_t(line.block->width) - line.x) : line.y;
}

int32_t TeLineStartX(const TELINE& line)
{
    return line.mode.IsVertical() ? line.y : line.x;
}

TERECT TeLinesRect(const TELINE& first, const TELINE& last)
{
    const TEBLOCK& block = *first.block;
    TERECT rect = TeLineRect(last);
    // Follows the list of one block only, so both lines should belong to it, with first not behind
    // last.
    for (const TELINE* line = &first; line && line != &last; line = line->next) {
        rect = TeRectUnion(rect, TeLineRect(*line));
    }
    int32_t& start = block.mode.IsVertical() ? rect.y : rect.x;
    int32_t& length = block.mode.IsVertical() ? rect.height : rect.width;
    // Ink from 50 with a length of 900 grows to 0 and 1000 in a block of 1000. Ink that juts out
    // before 0 or is longer keeps its own measure.
    start = std::min(start, 0);
    length = std::max(length, block.mode.IsVertical() ? block.height : block.width);
    return rect;
}

TESTYLE* TeLineStartStyle(const TELINE& line)
{
    return TeNodeRunValue(*line.node, line.firstCell + 1);
}

bool TeLineUsesStyle(const TELINE& line, const TESTYLE* style)
{
    std::vector<TESTYLE*> set;
    TeAddLineStyles(line, set);
    return std::ranges::find(set, style) != set.end();
}

void TeAddLineStyles(const TELINE& line, std::vector<TESTYLE*>& set)
{
    // Adds to what the set already holds, so one set can gather the styles of several lines.
    TeAddRangeToStyleSet(set, *line.node, line.firstCell, line.endCell);
}
