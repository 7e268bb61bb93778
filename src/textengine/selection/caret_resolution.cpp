/*
 * Brings a caret's place in the layout, its block, line and x, in agreement with its paragraph and
 * offset. TeResolveCaret does the work: it either steps to a neighbouring line, or carries the
 * offset into the text, finds the line and places the caret there. Placing resets goalX to x, so
 * code that wants to keep an older goal saves it first and puts it back afterwards.
 */
#include "textengine/selection/caret_resolution.h"

#include "textengine/arithmetic.h"
#include "textengine/content/character_classes.h"
#include "textengine/content/content_node.h"
#include "textengine/content/node_lines.h"
#include "textengine/engine_instance.h"
#include "textengine/line/line_position.h"
#include "textengine/line/line_record.h"

#include <algorithm>

namespace
{

// The line that shows a position; null when it isn't laid out.
TELINE* FindLine(TECARET& caret)
{
    TELINE* line = caret.node->firstLine;
    for (; line && line->node == caret.node; line = TeNextLine(*line)) {
        // An offset where two lines meet fits both. With line ends at 10 and 20, offset 10 is
        // shown on the second line, unless atLineEnd is set and the first one doesn't end with a
        // blank.
        const bool isShownHere = caret.atLineEnd && caret.offset == line->endCell;
        if (isShownHere && !line->lastInParagraph && !TeEndsBlank(*line)) return line;
        // A paragraph's last line takes its own end too, as no further line could show it.
        if (caret.offset >= line->endCell && !line->lastInParagraph) continue;
        caret.atLineEnd = false;
        return line;
    }
    caret.atLineEnd = false;
    return nullptr;
}

void ClearPlace(TECARET& caret, bool isAnchor)
{
    caret.block = nullptr;
    caret.line = nullptr;
    caret.blockNumber = caret.lineNumber = caret.x = caret.goalX = isAnchor ? TE_START : TE_END;
    caret.atLineEnd = false;
}

// Goes on in the next or previous paragraph when the offset has left this one. False at the ends
// of the text.
bool StayInText(TECARET& caret)
{
    TENODE* other = caret.offset < 0                      ? caret.node->prev
                    : caret.offset > caret.node->Length() ? caret.node->next
                                                          : caret.node;
    if (other == caret.node) return true;
    caret.atLineEnd = false;
    if (!other) {
        caret.offset = std::clamp(caret.offset, 0, caret.node->Length());
        return false;
    }
    // Crosses one paragraph at most, however far the offset overshot: -3 and -1 both lead to the
    // end of the previous one.
    caret.offset = caret.offset < 0 ? other->Length() : 0;
    caret.node = other;
    return true;
}

// To the line above or below, where the caret aims at. At the text's ends it stays on its line.
bool GoToLine(TEINSTANCE& te, TECARET& caret)
{
    TELINE* next = caret.offset == TE_START ? TePrevLine(*caret.line) : TeNextLine(*caret.line);
    TELINE& line = next ? *next : *caret.line;
    // Kept apart from x, so that a goal of 500 survives a line that ends at 120 and is aimed at
    // again on the next.
    const int32_t goal = caret.goalX;
    const TELINEHIT hit = TeHitTestLine(te, line, TePointOnLine(line, goal));
    TePlaceOnLine(caret, line, hit.position, hit.x);
    caret.goalX = goal;
    return next != nullptr;
}

} // namespace

bool TeEndsSoftly(const TELINE& line)
{
    return !line.lastInParagraph && TeLineEndsWithHyphen(line);
}

bool TeEndsBlank(const TELINE& line)
{
    // Can hold for a paragraph's last line too; callers that need a line break test
    // lastInParagraph themselves.
    return TeCharClass(TeLastLineCode(line)) & TE_CC_BLANK;
}

void TePlaceOnLine(TECARET& caret, TELINE& line, int32_t offset, int32_t x)
{
    caret.block = line.block;
    caret.blockNumber = line.block->chainIndex;
    caret.node = line.node;
    caret.nodeNumber = line.node->nodeNumber;
    caret.line = &line;
    caret.lineNumber = line.lineNumber;
    caret.offset = offset;
    caret.atLineEnd = offset == line.endCell && TeEndsSoftly(line);
    caret.x = caret.goalX = x;
}

bool TeResolveCaret(TEINSTANCE& te, TECARET& caret, bool isAnchor)
{
    if (!caret.node) {
        caret = {};
        ClearPlace(caret, isAnchor);
        return false;
    }
    // These two offsets are requests, not positions, and a step needs a line to start from.
    const bool isLineStep = caret.offset == TE_START || caret.offset == TE_END;
    if (isLineStep && caret.line) return GoToLine(te, caret);

    const bool isInText = StayInText(caret);
    caret.nodeNumber = caret.node->nodeNumber;
    if (TELINE* line = FindLine(caret)) {
        // FindLine accepts the flag at a break without a blank, TePlaceOnLine only behind a
        // hyphen, so it is carried over the call.
        const bool atLineEnd = caret.atLineEnd; // also without a hyphen
        TePlaceOnLine(caret, *line, caret.offset, TeLineOffsetOf(te, *line, caret.offset));
        caret.atLineEnd = atLineEnd;
    } else {
        ClearPlace(caret, isAnchor);
    }
    // Tells whether the offset stayed in the text, not whether a line was found.
    return isInText;
}

TECARET TeCaretAt(TEINSTANCE& te, const TEPOSITION* position, bool isAnchor)
{
    TECARET caret;
    const auto isThere = [&](const auto& block) { return block->content == position->chain; };
    if (position && std::ranges::any_of(te.blocks.All(), isThere)) { // else it may be freed
        caret.node = TeListNth(position->chain, position->nodeNumber);
        caret.offset = std::max(position->offset, 0);
        caret.atLineEnd = position->atLineEnd;
        if (caret.node) caret.offset = std::min(caret.offset, caret.node->Length());
    }
    TeResolveCaret(te, caret, isAnchor);
    // A line implies that a node was found, so position isn't null here.
    if (caret.line && position->goalX != TE_START) caret.goalX = position->goalX;
    return caret;
}

bool TeStepSelection(TEINSTANCE& te, TESELECTION& selection, int32_t amount, bool isMovement)
{
    TECARET step = selection.anchor;
    const bool isAtLineStart = step.line && step.offset > 0 && step.offset == step.line->firstCell;
    const TELINE* above = isAtLineStart ? TePrevLine(*step.line) : nullptr;
    if (amount == TE_START || amount == TE_END) {
        step.offset = amount;
    } else if (isMovement && amount == -1 && above && TeEndsSoftly(*above)) {
        // Only the side changes, not the offset. With a soft end at 10, moving back from 11 stops
        // at 10 on the lower line, then at 10 on the upper one, then at 9.
        step.atLineEnd = true;
    } else if (isMovement && amount == 1 && step.atLineEnd) {
        step.atLineEnd = false;
    } else {
        step.offset += amount;
        step.atLineEnd = isMovement && amount == 1 && step.line &&
                         step.offset == step.line->endCell && TeEndsSoftly(*step.line);
    }
    const bool isDone = TeResolveCaret(te, step, false);
    selection.anchor = selection.caret = step;
    return isDone;
}

void TeRecomputeSelection(TEINSTANCE& te)
{
    for (TECARET* caret : {&te.selection.anchor, &te.selection.caret}) {
        const int32_t x = caret->x, goal = caret->goalX;
        TeResolveCaret(te, *caret, caret == &te.selection.anchor);
        // A caret that the layout left at x 120 keeps its goal of 500; one that went to 90 aims at
        // 90 from now on.
        if (caret->line && caret->x == x) caret->goalX = goal;
    }
}

bool TeCompleteSelection(TESELECTION& selection)
{
    if (!selection.anchor.line) return false;
    if (selection.caret.line) return true;
    TELINE* last = TeNodeLastLine(*TeLastLaidOutNode(selection.anchor.node));
    // Added in 64 bits and then saturated, so that a large start and width don't overflow.
    TePlaceOnLine(selection.caret, *last, last->endCell,
                  TeSaturate(int64_t(TeLineStartX(*last)) + last->lineWidth));
    return true;
}
