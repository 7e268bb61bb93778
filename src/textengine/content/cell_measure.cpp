/*
 * Gives cells their widths and finds the bounds of words. Measuring goes run by run:
 * TeRemeasureRange sets up the style of a run, and MeasureCell then relies on it, so the style has
 * to come first. One that can't be set up leaves TE_NODE_MEASURE on the node. The word functions
 * share two walks, Start and End, and differ in the test for what is a part. Positions lie between
 * cells: 3 has cell 2 before it and cell 3 behind it.
 */
#include "textengine/content/cell_measure.h"

#include "textengine/content/character_classes.h"
#include "textengine/content/character_codes.h"
#include "textengine/content/run_array.h"
#include "textengine/engine_instance.h"
#include "textengine/line/glyph_metrics.h"

#include <algorithm>

namespace
{

bool IsBlank(const TENODE& node, int32_t position)
{
    return TeCharClass(node.cells[size_t(position)].code) & TE_CC_BLANK;
}

// Letters, and what else counts as a part of words.
using ISPART = bool (*)(uint16_t code);

bool IsPart(TEINSTANCE& te, const TENODE& node, int32_t position, ISPART isPart)
{
    const uint16_t code = node.cells[size_t(position)].code;
    if (isPart(code)) return true;
    // A code that the test turns down may still be a letter in its style, which the host knows. It
    // is asked with one byte, hence the limit.
    TESTYLE* const style = code < 0x100 ? TeNodeRunValue(node, position + 1) : nullptr;
    return style && te.host.IsLetter(style, uint8_t(code));
}

// An apostrophe between two letters belongs to their word; a quotation mark beside one doesn't.
bool IsInWord(TEINSTANCE& te, const TENODE& node, int32_t position, ISPART isPart)
{
    if (IsPart(te, node, position, isPart)) return true;
    constexpr uint16_t kCurvedApostrophe = 0x92;
    const uint16_t code = node.cells[size_t(position)].code;
    // Both neighbours have to be letters, whatever test the caller passed. Behind the last
    // character the closing cell can still be read.
    return (code == '\'' || code == kCurvedApostrophe) && position > 0 &&
           IsPart(te, node, position - 1, TeIsCharAlpha) &&
           IsPart(te, node, position + 1, TeIsCharAlpha);
}

// The first and the last place of the word at a position.
int32_t Start(TEINSTANCE& te, const TENODE& node, int32_t position, ISPART isPart)
{
    position = std::clamp(position, 0, node.Length());
    // Looks at the cell before the position, End at the one behind it. In "ab cd" position 2 thus
    // gives 0 and 2, position 3 gives 3 and 5.
    while (position > 0 && IsInWord(te, node, position - 1, isPart))
        --position;
    return position;
}

int32_t End(TEINSTANCE& te, const TENODE& node, int32_t position, ISPART isPart)
{
    position = std::clamp(position, 0, node.Length());
    while (position < node.Length() && IsInWord(te, node, position, isPart))
        ++position;
    return position;
}

int32_t MeasureCell(TEINSTANCE& te, const TECELL& cell)
{
    switch (cell.code) {
    case TE_CH_INDENTHERE:
    case TE_CH_TAB:
    case TE_CH_LINEBREAK:
    case TE_CH_FRAMEBREAK:
    case TE_CH_BREAK_CENTRE:
    case TE_CH_BREAK_LEFT:
    case TE_CH_BREAK_RIGHT:
    case TE_CH_BREAK_JUSTIFY:
        return 0;
    case TE_CH_FIXEDSPACE:
    case TE_CH_EMSPACE:
    case TE_CH_FILL:
        // The width of these is content of the text and not of the style, so it has to outlast
        // measuring.
        return cell.width;
    case TE_CH_SPACE:
        return te.measuring.format.wordSpace;
    default:
        return TeCharWidth(te, cell.code);
    }
}

} // namespace

void TeRemeasureRange(TEINSTANCE& te, TENODE& node, int32_t from, int32_t to,
                      const TESTYLE* onlyStyle)
{
    from = std::clamp(from, 0, node.Length());
    to = std::clamp(to, from, node.Length());
    // The cell at a place is looked up one position further. With runs at 0 and 5, the range from
    // 3 to 8 takes cells 3 and 4 in the first run and 5 to 7 in the second.
    for (size_t run = TeRunsFind(node.runs, from + 1); from < to; ++run) {
        const int32_t end =
            run + 1 < node.runs.size() ? std::min(node.runs[run + 1].position, to) : to;
        TESTYLE* style = node.runs[run].value;
        if (onlyStyle && style != onlyStyle) {
            from = end;
            continue;
        }
        // Runs before this one have their new widths already; the cells from here on keep the old
        // ones.
        if (!TeSetMeasuringStyle(te, style)) {
            node.flags |= TE_NODE_MEASURE; // when its block is known
            return;
        }
        for (; from < end; ++from) {
            TECELL& cell = node.cells[size_t(from)];
            cell.flags &= ~TE_CELL_TRANSIENT;
            cell.width = MeasureCell(te, cell);
        }
    }
}

void TeRemeasureAround(TEINSTANCE& te, TENODE& node, int32_t position)
{
    // After a backspace at 6 took cell 5, the cells that now meet are 4 and 5, so the range begins
    // two back. It then grows to the blanks on both sides.
    int32_t from = std::clamp(position - 2, 0, node.Length());
    while (from > 0 && !IsBlank(node, from - 1))
        --from;
    int32_t to = std::clamp(position + 1, 0, node.Length());
    while (to < node.Length() && !IsBlank(node, to))
        ++to;
    TeRemeasureRange(te, node, from, to);
}

void TeRemeasureNode(TEINSTANCE& te, TENODE& node)
{
    // Cleared before measuring, as TeRemeasureRange may set the flag again, and that has to last.
    node.flags = (node.flags & ~TE_NODE_MEASURE) | TE_NODE_CHANGED;
    TeRemeasureRange(te, node, 0, node.Length());
}

int32_t TeWordStart(TEINSTANCE& te, const TENODE& node, int32_t position)
{
    return Start(te, node, position, TeIsWordChar);
}

int32_t TeWordEnd(TEINSTANCE& te, const TENODE& node, int32_t position)
{
    return End(te, node, position, TeIsWordChar);
}

int32_t TeLetterStart(TEINSTANCE& te, const TENODE& node, int32_t position)
{
    return Start(te, node, position, TeIsCharAlpha);
}

int32_t TeLetterEnd(TEINSTANCE& te, const TENODE& node, int32_t position)
{
    return End(te, node, position, TeIsCharAlpha);
}

int32_t TeNearestSpaceWidth(const TENODE& node, int32_t position)
{
    position = std::clamp(position, 0, node.Length());
    const auto isSpace = [](const TECELL& cell) { return cell.code == TE_CH_SPACE; };
    const auto at = node.cells.begin() + position;
    const auto next = std::find_if(at, node.cells.end(), isSpace);
    // The space ahead wins however near the one before is: with spaces in cells 2 and 9, position
    // 4 gets the width of cell 9. One that ends a line doesn't count, and the search doesn't go on
    // past it.
    if (next != node.cells.end() && !(next->flags & TE_CELL_LINEEND)) return next->width;
    const auto previous = std::find_if(std::make_reverse_iterator(at), node.cells.rend(), isSpace);
    if (previous != node.cells.rend() && !(previous->flags & TE_CELL_LINEEND))
        return previous->width;
    return 0;
}

TECHARINFO TeCharInfoAt(const TENODE& node, int32_t position)
{
    TECHARINFO info;
    // The character at a position is the one before it, so the start of the node answers a
    // paragraph mark. Past the end of the text the info stays as it was made.
    if (position <= 0) {
        info.code = TE_CH_PARAGRAPH;
        info.style = TeNodeFirstRunValue(node);
    } else if (position <= node.Length()) {
        const TECELL& cell = node.cells[size_t(position - 1)];
        info = {cell.code, TeNodeRunValue(node, position), cell.width,
                cell.code == TE_CH_EMSPACE ? 1 : 2};
    }
    return info;
}
