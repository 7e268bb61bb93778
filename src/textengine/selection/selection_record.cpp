/*
 * Stores the instance's selection, puts the two ends of a selection in text order, and describes a
 * caret by its place and the text around it. Ordering works on a copy, and the result no longer
 * tells in which direction the user selected. A position copies the numbers it needs from the
 * caret's line and keeps no pointer to that line.
 */
#include "textengine/selection/selection_record.h"

#include "textengine/arithmetic.h"
#include "textengine/content/cell_measure.h"
#include "textengine/engine_instance.h"
#include "textengine/linked_objects.h"

#include <algorithm>
#include <tuple>
#include <utility>

namespace
{

// The paragraph number decides before the offset, so (2, 7) comes before (3, 0).
auto PlaceInText(const TECARET& caret)
{
    return std::tuple(caret.nodeNumber, caret.offset, caret.atLineEnd);
}

void Normalize(TECARET& caret)
{
    // The node's present number replaces the caret's copy of it; a caret without a node keeps its
    // own, raised to 0 if negative.
    if (caret.node) caret.nodeNumber = caret.node->nodeNumber;
    caret.nodeNumber = std::max(caret.nodeNumber, 0);
    caret.offset = std::max(caret.offset, 0);
}

} // namespace

TESELECTION& TeStoreSelection(TEINSTANCE& te, const TESELECTION& selection)
{
    return te.selection = selection;
}

bool TeIsCollapsed(const TESELECTION& selection)
{
    const TECARET &anchor = selection.anchor, &caret = selection.caret;
    return anchor.block == caret.block && anchor.node == caret.node &&
           anchor.offset == caret.offset;
}

TESELECTION TeNormalized(const TESELECTION& selection)
{
    TESELECTION ordered = selection;
    Normalize(ordered.anchor);
    Normalize(ordered.caret);
    if (PlaceInText(ordered.caret) < PlaceInText(ordered.anchor)) {
        std::swap(ordered.anchor, ordered.caret);
    }
    return ordered;
}

TEPOSITION TePositionOf(TEINSTANCE& te, const TECARET& caret)
{
    // The caret needs a node, while its block and its line may be null.
    TENODE& node = *caret.node;
    TEPOSITION position;
    position.chain = TeListFirst(&node);
    position.nodeNumber = node.nodeNumber;
    position.offset = caret.offset;
    position.atLineEnd = caret.atLineEnd;

    const TEBLOCK* block = caret.block ? caret.block : TeFindBlockOfContent(te, node);
    if (block) position.hostValue = (caret.block ? block : TeListLast(block))->hostValue;
    const TECHARINFO before = TeCharInfoAt(node, caret.offset);
    position.charBefore = before.code;
    position.charKind = before.kind;
    position.charWidth = before.width;
    position.style = before.style ? before.style : block ? block->defaultStyle : nullptr;
    if (position.style) position.fontSize = TeStyleFormat(te, position.style).fontSize;
    position.spaceWidth = TeNearestSpaceWidth(node, caret.offset);
    if (const TELINE* line = caret.line) {
        position.x = caret.x;
        position.goalX = caret.goalX;
        // Summed in 64 bits, so that nothing overflows before TeSaturate narrows the result.
        position.lineY = TeSaturate(line->mode.IsVertical() ? int64_t(line->x) - line->shift
                                                            : int64_t(line->y) + line->shift);
        position.lineWidth = line->lineWidth;
        position.letterSpacing = line->letterSpacing;
    }
    return position;
}
