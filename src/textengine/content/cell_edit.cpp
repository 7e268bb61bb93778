/*
 * Changes the text of nodes, which is kept in two lists: cells, one for each character plus a
 * closing one that Length() leaves out, and runs, which tell from which position a style holds.
 * Both have to change together, and the order counts: insertions hand the run functions the length
 * before the cells go in, deletions the length after they are out. TeApplyCellEdit takes single
 * characters: it picks a helper by the command's code, leaves in the command what takes the edit
 * back, and has the cells around measured again. Splitting, copying and joining carry both lists
 * between nodes.
 */
#include "textengine/content/cell_edit.h"

#include "textengine/arithmetic.h"
#include "textengine/content/cell_measure.h"
#include "textengine/content/character_classes.h"
#include "textengine/content/character_codes.h"
#include "textengine/content/content_node.h"
#include "textengine/content/node_lines.h"
#include "textengine/content/run_array.h"
#include "textengine/engine_instance.h"

#include <algorithm>

namespace
{

// The letter that stands for the paragraph's object gets another width with it.
void TakeParagraphOf(TEINSTANCE& te, TENODE& node, TESTYLE* first)
{
    if (!first) return;
    for (TERUN& run : node.runs) {
        TESTYLE* const old = run.value;
        if (old) run.value = te.host.WithParagraphOf(old, first);
        // Only a run that did get another style asks for a new measurement.
        if (run.value != old) node.flags |= TE_NODE_MEASURE;
    }
    // Runs that differed in nothing but the paragraph may have the same style now.
    TeRunsNormalize(node.runs, node.Length());
}

// Takes one character out. A soft hyphen that a line shows goes first, as it stands behind it.
int32_t DeleteCell(TENODE& node, int32_t cell, TEEDITCMD& command, int32_t move)
{
    TECELL& deleted = node.cells[size_t(cell)];
    constexpr uint16_t kShownHyphen = TE_CELL_SOFTHYPHEN | TE_CELL_LINEEND;
    // The character itself stays, only its hyphen goes, so the caret doesn't move.
    if ((deleted.flags & kShownHyphen) == kShownHyphen) {
        deleted.flags &= ~TE_CELL_SOFTHYPHEN;
        command.result = TE_CH_SOFTHYPHEN;
        return 0;
    }
    command.result = deleted.code;
    if (TeIsMarkCode(deleted.code)) command.value = uint32_t(deleted.width);
    // Has to be read before the cell is gone. The style at a position is that of the character
    // before it, so the one of cell 4 is found at 5.
    command.style = TeNodeRunValue(node, cell + 1);
    TeDeleteCells(node, cell, cell + 1);
    TeRunsDeleteRange(node.runs, node.Length(), cell, cell + 1);
    return move;
}

int32_t InsertCell(TENODE& node, int32_t position, const TECELL& cell, TESTYLE* style)
{
    if (style) {
        const TERUN run{0, style};
        TeRunsInsert(node.runs, node.Length(), {&run, 1}, 1, position);
    } else {
        // At the start of the node the shift begins at 1, which leaves the first run at 0.
        TeRunsShift(node.runs, std::max(position, 1), 1);
    }
    TeInsertCells(node, {&cell, 1}, position);
    return 1;
}

// A space of adjustable width grows and shrinks instead of standing beside another one.
int32_t AdjustSpace(TENODE& node, int32_t position, TEEDITCMD& command)
{
    const int32_t value = int32_t(command.value);
    int32_t cell = position;
    // At the end of the text this reads the closing cell. A space behind the caret is preferred to
    // one before it.
    if (node.cells[size_t(cell)].code != command.code) --cell;
    if (cell < 0 || node.cells[size_t(cell)].code != command.code) {
        return InsertCell(node, position, {command.code, 0, value}, command.style);
    }
    TECELL& space = node.cells[size_t(cell)];
    space.width = TeSaturate(int64_t(space.width) + value);
    if (space.width != 0) return 0;
    TeDeleteCells(node, cell, cell + 1);
    TeRunsDeleteRange(node.runs, node.Length(), cell, cell + 1);
    // 0 for a space behind the caret, -1 for one before it: with the caret at 5, a width of 30 in
    // cell 4 and a value of -30, cell 4 goes and the caret moves to 4.
    return cell - position;
}

} // namespace

// ---- whole nodes ----
TENODE& TeSplitNode(TEINSTANCE& te, TENODE& node, int32_t position)
{
    position = std::clamp(position, 0, node.Length());
    TENODE& tail = TeNewNode(te, nullptr, nullptr, -1);
    tail.cells.assign(node.cells.begin() + position, node.cells.end());
    tail.runs = TeRunsExtract(node.runs, position, node.Length());
    tail.nodeId = node.nodeId;
    tail.flags = node.flags |= TE_NODE_CHANGED;
    TeInsertListAfter(node, tail);

    // Only now, as the tail was copied from these cells. The closing cell isn't in the range, so
    // both nodes have one.
    TeDeleteCells(node, position, node.Length());
    node.cells.shrink_to_fit(); // many short lines may be cut off a long one
    TeRunsNormalize(node.runs, position);
    return tail;
}

TENODE& TeCopyNodeRange(TEINSTANCE& te, const TENODE& node, int32_t from, int32_t to)
{
    from = std::clamp(from, 0, node.Length());
    to = std::clamp(to, 0, node.Length());
    if (from > to) std::swap(from, to);
    TENODE& copy = TeNewNode(te, nullptr, nullptr, 0);
    copy.cells.assign(node.cells.begin() + from, node.cells.begin() + to);
    // The range ends before the closing cell at the latest, so the copy needs its own.
    copy.cells.emplace_back();
    copy.runs = TeRunsExtract(node.runs, from, to);
    copy.nodeId = node.nodeId;
    return copy;
}

TENODE* TeJoinWithPrevious(TEINSTANCE& te, TENODE& node, bool checkIds, int32_t& joinPosition)
{
    TENODE* previous = node.prev;
    if (!previous || (checkIds && previous->nodeId != node.nodeId)) return nullptr;

    joinPosition = previous->Length();
    // Text behind an empty node keeps its own paragraph format; of two empty nodes the first one's
    // holds.
    const bool hasFormatToGive = joinPosition > 0 || node.Length() == 0;
    if (hasFormatToGive) TakeParagraphOf(te, node, TeNodeFirstRunValue(*previous));
    TeRunsInsert(previous->runs, joinPosition, node.runs, node.Length(), joinPosition);
    TeInsertCells(*previous, std::span(node.cells).first(size_t(node.Length())), joinPosition);
    // A measurement that the moved text still waits for goes along with it.
    previous->flags |= TE_NODE_CHANGED | (node.flags & TE_NODE_MEASURE);

    TeUnlinkNode(te, node);
    TeFreeNode(te, node);
    return previous;
}

void TeUnifyParaFormat(TEINSTANCE& te, TENODE& node)
{
    TakeParagraphOf(te, node, TeNodeFirstRunValue(node));
}

// ---- cells ----
void TeDeleteCells(TENODE& node, int32_t from, int32_t to)
{
    node.cells.erase(node.cells.begin() + from, node.cells.begin() + to);
}

void TeInsertCells(TENODE& node, std::span<const TECELL> cells, int32_t position)
{
    node.cells.insert(node.cells.begin() + position, cells.begin(), cells.end());
}

int32_t TeApplyCellEdit(TEINSTANCE& te, TENODE& node, int32_t position, TEEDITCMD& command)
{
    position = std::clamp(position, 0, node.Length());
    int32_t move = 0;
    switch (command.code) {
    case TE_CMD_BACKSPACE:
        if (position > 0) move = DeleteCell(node, position - 1, command, -1);
        break;
    case TE_CMD_DELETE:
        if (position < node.Length()) {
            // Tells the insertion that takes this back to leave the caret before the character.
            command.recorded = true;
            DeleteCell(node, position, command, 0);
        }
        break;
    case TE_CH_FIXEDSPACE:
    case TE_CH_EMSPACE:
        move = AdjustSpace(node, position, command);
        command.result = command.code;
        // The opposite amount takes the change back: 30 becomes -30. In 64 bits even the lowest
        // value can be negated.
        command.value = uint32_t(-int64_t(int32_t(command.value)));
        break;
    case TE_CH_SOFTHYPHEN: {
        const int32_t cell = command.recorded ? position : position - 1; // where it was deleted
        if (cell >= 0 && cell < node.Length()) node.cells[size_t(cell)].flags |= TE_CELL_SOFTHYPHEN;
        break;
    }
    case 0: // would end the text
        break;
    default:
        move = InsertCell(node, position, {command.code, 0, 0}, command.style);
        command.result = command.recorded ? TE_CMD_DELETE : TE_CMD_BACKSPACE;
    }
    TeRemeasureAround(te, node, position + std::max(move, 0));
    return command.recorded ? std::min(move, 0) : move; // before what a deletion forwards took
}

// Codes outside 32 to 255 stay as they are, but still count for whether a word goes on. Widths
// aren't measured again here, which leaves that to the caller.
void TeChangeCase(TENODE& node, int32_t from, int32_t to, int mode)
{
    from = std::clamp(from, 0, node.Length());
    to = std::clamp(to, from, node.Length());
    // A range that begins inside a word goes on with it: in mode 3 "wORLD" from its third letter
    // on becomes "wOrld".
    bool isInWord = from > 0 && TeIsCharAlpha(node.cells[size_t(from - 1)].code);
    for (; from < to; ++from) {
        uint16_t& code = node.cells[size_t(from)].code;
        const bool isLetter = TeIsCharAlpha(code);
        if (code >= 32 && code < 256) {
            code = mode == 1   ? TeCharLower(code)
                   : mode == 2 ? TeCharUpper(code)
                   : mode == 3 ? (isInWord ? TeCharLower(code) : TeCharUpper(code))
                               : TeToggleCase(code);
        }
        isInWord = isLetter;
    }
}
