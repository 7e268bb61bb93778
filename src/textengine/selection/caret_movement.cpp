/*
 * Carries out one movement command, either selecting what it leads to or collapsing the selection
 * at an edge. TeMoveSelection hands a normalized copy to Move, whose helpers mostly write just
 * paragraph and offset. TeResolveCaret then finds line, block and x for both ends, and the copy
 * replaces the caller's selection only on success. Steps up and down a line resolve their caret
 * inside the helper, because a second pass would lose the goal they aim at.
 */
#include "textengine/selection/caret_movement.h"

#include "textengine/content/cell_measure.h"
#include "textengine/content/node_lines.h"
#include "textengine/layout/text_block.h"
#include "textengine/line/line_record.h"
#include "textengine/selection/caret_resolution.h"
#include "textengine/selection/selection_record.h"

#include <algorithm>

namespace
{

// Leaves line, block and x as they were, so these are stale until TeResolveCaret has run.
void Set(TECARET& caret, TENODE& node, int32_t offset, bool atLineEnd = false)
{
    caret.node = &node;
    caret.nodeNumber = node.nodeNumber;
    caret.offset = offset;
    caret.atLineEnd = atLineEnd;
}

void Collapse(TESELECTION& selection, const TECARET& caret)
{
    const TECARET place = caret;
    selection = {place, place};
}

// ---- words ----
struct WORDKIND {
    int32_t (*start)(TEINSTANCE&, const TENODE&, int32_t);
    int32_t (*end)(TEINSTANCE&, const TENODE&, int32_t);
};
constexpr WORDKIND kWords{TeWordStart, TeWordEnd}, kLetters{TeLetterStart, TeLetterEnd};

// Searches backwards for an offset that a word reaches from the left, which shows when the start
// found for it lies before it. If kind.start answers 4 for an anchor at 5, then 4 and 3 for
// themselves and 0 for 2, the search goes 4, 3, 2 and selects 0 to 2.
bool SelectPreviousWord(TEINSTANCE& te, TESELECTION& selection, const WORDKIND& kind)
{
    TENODE* node = selection.anchor.node;
    int32_t offset =
        kind.start(te, *node, selection.anchor.offset); // the present word doesn't count
    for (;;) {
        while (offset > 0 && kind.start(te, *node, offset) == offset)
            --offset;
        if (offset > 0) break;
        // Offset 0 means that this paragraph has no further word. An empty one has length 0 and is
        // passed over the same way.
        node = node->prev;
        if (!node) return false;
        offset = node->Length();
    }
    Set(selection.anchor, *node, kind.start(te, *node, offset));
    Set(selection.caret, *node, offset);
    return true;
}

bool SelectNextWord(TEINSTANCE& te, TESELECTION& selection, const WORDKIND& kind)
{
    TENODE* node = selection.caret.node;
    int32_t offset = selection.caret.offset;
    // No word can start before 0, so offset 0 is tested as 1: when the start of 1 is 0, the word
    // that opens the paragraph counts as the present one and is skipped.
    const bool isInWord = kind.start(te, *node, std::max(offset, 1)) < std::max(offset, 1);
    if (isInWord) offset = kind.end(te, *node, offset);
    for (;;) {
        while (offset < node->Length() && kind.end(te, *node, offset) == offset)
            ++offset;
        if (offset < node->Length()) break;
        node = node->next;
        if (!node) return false;
        offset = 0;
    }
    Set(selection.anchor, *node, offset);
    Set(selection.caret, *node, kind.end(te, *node, offset));
    return true;
}

// ---- lines ----
void GoToLineStart(TECARET& caret, const TELINE& line)
{
    Set(caret, *line.node, line.firstCell);
}

// Before the blank that it ends with, else behind its last letter.
void GoToLineEnd(TECARET& caret, const TELINE& line)
{
    // With an endCell of 20 and a blank before it, the caret goes to 19. Without the blank it goes
    // to 20, which is also where the next line begins, so atLineEnd is set to keep it on this one.
    const bool isBefore =
        !line.lastInParagraph && line.endCell > line.firstCell && TeEndsBlank(line);
    Set(caret, *line.node, line.endCell - isBefore, !isBefore);
}

bool SelectLines(TESELECTION& selection, const TELINE* first, const TELINE* last)
{
    if (!first || !last) return false;
    GoToLineStart(selection.anchor, *first);
    GoToLineEnd(selection.caret, *last);
    return true;
}

// The end that has a line; the second one when neither has.
TECARET& WithLine(TECARET& wanted, TECARET& other)
{
    return wanted.line ? wanted : other;
}

bool GoUpOrDown(TEINSTANCE& te, TESELECTION& selection, TECARET caret, int32_t direction)
{
    if (!caret.line) return false;
    // TE_START or TE_END in place of an offset asks TeResolveCaret for the line above or below,
    // which needs caret.line. The caret is a copy, so a failed step leaves the selection alone.
    caret.offset = direction;
    if (!TeResolveCaret(te, caret, false)) return false;
    Collapse(selection, caret);
    return true;
}

// ---- paragraphs and blocks ----
bool SelectNode(TESELECTION& selection, TENODE* node)
{
    if (!node) return false;
    Set(selection.anchor, *node, 0);
    Set(selection.caret, *node, node->Length());
    return true;
}

// The block of a caret, or that of the text laid out last before it.
const TEBLOCK* BlockOf(const TECARET& caret, bool atEnd)
{
    if (caret.block) return caret.block;
    const TENODE* node = TePrevLaidOutNode(caret.node);
    if (!node) return nullptr;
    // The lines of a paragraph may lie in different blocks; atEnd picks that of the last line
    // rather than the first.
    return atEnd ? TeNodeLastLine(*node)->block : node->firstLine->block;
}

bool SelectBlock(TESELECTION& selection, const TEBLOCK* block)
{
    return block && SelectLines(selection, block->firstLine, block->lastLine);
}

bool Move(TEINSTANCE& te, TESELECTION& selection, int command)
{
    // Both need a paragraph, and the anchor must not lie behind the caret: backward word and line
    // steps start from the one, forward ones from the other.
    TECARET &start = selection.anchor, &end = selection.caret;
    switch (command) {
    case TE_GO_PREVIOUS_WORD:
    case TE_GO_PREVIOUS_LETTERS:
        return SelectPreviousWord(te, selection,
                                  command == TE_GO_PREVIOUS_WORD ? kWords : kLetters);
    case TE_GO_NEXT_WORD:
    case TE_GO_NEXT_LETTERS:
        return SelectNextWord(te, selection, command == TE_GO_NEXT_WORD ? kWords : kLetters);
    case TE_GO_WORD_START:
        Set(start, *start.node, TeWordStart(te, *start.node, start.offset));
        Collapse(selection, start);
        return true;
    case TE_GO_WORD_END:
        Set(end, *end.node, TeWordEnd(te, *end.node, end.offset));
        Collapse(selection, end);
        return true;

    case TE_GO_LINE_UP:
        return GoUpOrDown(te, selection, WithLine(start, end), TE_START);
    case TE_GO_LINE_DOWN:
        return GoUpOrDown(te, selection, WithLine(end, start), TE_END);
    case TE_GO_PREVIOUS_LINE: {
        const TELINE* line = start.line ? TePrevLine(*start.line) : nullptr;
        return SelectLines(selection, line, line);
    }
    case TE_GO_NEXT_LINE: {
        const TELINE* line = WithLine(end, start).line;
        line = line ? TeNextLine(*line) : nullptr;
        return SelectLines(selection, line, line);
    }
    case TE_GO_LINE_START:
        if (!start.line) return false;
        GoToLineStart(start, *start.line);
        Collapse(selection, start);
        return true;
    case TE_GO_LINE_END: {
        const TELINE* line = WithLine(end, start).line;
        if (!line) return false;
        GoToLineEnd(end, *line);
        Collapse(selection, end);
        return true;
    }

    case TE_GO_PREVIOUS_NODE:
        return SelectNode(selection, start.node->prev);
    case TE_GO_NEXT_NODE:
        return SelectNode(selection, start.node->next);
    case TE_GO_NODE_START:
        Set(start, *start.node, 0);
        Collapse(selection, start);
        return true;
    case TE_GO_NODE_END:
        Set(end, *end.node, end.node->Length());
        Collapse(selection, end);
        return true;
    case TE_GO_FIRST_NODE:
        return SelectNode(selection, TeListFirst(start.node));
    case TE_GO_LAST_NODE:
        return SelectNode(selection, TeListLast(start.node));

    case TE_GO_PREVIOUS_BLOCK:
        // A start that isn't laid out has no block. The one with the last text laid out before it
        // is then already the previous block, so its prev isn't taken.
        return SelectBlock(selection, start.block ? start.block->prev : BlockOf(start, true));
    case TE_GO_NEXT_BLOCK: {
        const TEBLOCK* block = BlockOf(end, true);
        return block && SelectBlock(selection, block->next);
    }
    case TE_GO_BLOCK_START:
        if (!SelectBlock(selection, BlockOf(start, false))) return false;
        Collapse(selection, start);
        return true;
    case TE_GO_BLOCK_END:
        if (!SelectBlock(selection, BlockOf(end, true))) return false;
        Collapse(selection, end);
        return true;
    default:
        return false;
    }
}

} // namespace

bool TeMoveSelection(TEINSTANCE& te, TESELECTION& selection, int command)
{
    TESELECTION moved = TeNormalized(selection);
    // Move and its helpers follow both node pointers unchecked.
    if (!moved.anchor.node || !moved.caret.node || !Move(te, moved, command)) return false;
    if (command != TE_GO_LINE_UP && command != TE_GO_LINE_DOWN) { // which found their line and goal
        // The results don't matter: a place that isn't laid out is still a valid one and just has
        // no line or block.
        TeResolveCaret(te, moved.anchor, true);
        TeResolveCaret(te, moved.caret, false);
    }
    selection = moved;
    return true;
}
