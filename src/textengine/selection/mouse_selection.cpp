/*
 * Turns mouse points into stored selections. A drag begins with TeSelectFrom, which fills the
 * instance's mouse selection, its previous copy and the last point; TeSelectUpTo then moves the
 * caret end and brings the highlight from the previous copy to the new one. TeSelectAtPoint and
 * TeSelectWholeNodes select a unit at once, without these three.
 */
#include "textengine/selection/mouse_selection.h"

#include "textengine/content/cell_measure.h"
#include "textengine/engine_instance.h"
#include "textengine/linked_objects.h"
#include "textengine/selection/caret_resolution.h"
#include "textengine/selection/hit_test.h"
#include "textengine/selection/selection_highlight.h"
#include "textengine/selection/selection_record.h"

namespace
{

// The caret that a hit leaves aims at the point itself.
bool FindCaret(TEINSTANCE& te, TEBLOCK& block, POINT point, TECARET& caret)
{
    double distance;
    if (!TeHitTest(te, block, point, caret, distance)) return false;
    caret.goalX = block.mode.IsVertical() ? point.y : point.x;
    return true;
}

void SelectRange(TEINSTANCE& te, TESELECTION selection, int32_t from, int32_t to)
{
    selection.anchor.offset = from;
    selection.caret.offset = to;
    // A hit may have set this flag at a line end. The caret's flag stays as the caller left it,
    // which the line unit relies on.
    selection.anchor.atLineEnd = false;
    TeResolveCaret(te, selection.anchor, true);
    TeResolveCaret(te, selection.caret, false);
    TeStoreSelection(te, selection);
}

} // namespace

TESTATUS TeSelectFrom(TEINSTANCE& te, const TECARET& anchor, POINT point,
                      const TEHIGHLIGHT& highlight)
{
    TECARET caret = anchor;
    if (!anchor.block || !FindCaret(te, *anchor.block, point, caret)) return TE_ERR_NOTFOUND;
    te.lastMousePoint = point;
    // Both are equal at first, so the next update starts from what is highlighted here.
    te.mouseSelection = te.previousMouseSelection = {anchor, caret};
    TeInvertSelection(te, te.mouseSelection, highlight);
    TeStoreSelection(te, te.mouseSelection);
    return TE_OK;
}

TESTATUS TeSelectUpTo(TEINSTANCE& te, TEBLOCK& block, POINT point, const TEHIGHLIGHT& highlight)
{
    const TEBLOCK* from = te.mouseSelection.anchor.block;
    if (!from || from->content != block.content) return TE_ERR_LINK;
    // The same point in another block is another place, so a change of block counts as movement.
    const bool hasMoved = point.x != te.lastMousePoint.x || point.y != te.lastMousePoint.y ||
                          te.mouseSelection.caret.block != &block;
    const bool isFound = !hasMoved || FindCaret(te, block, point, te.mouseSelection.caret);
    // Stored even without a hit, for the caret is then still the last one found. As lastMousePoint
    // isn't changed in that case, the same point is tried again.
    TeStoreSelection(te, te.mouseSelection);
    if (!isFound) return TE_ERR_NOTFOUND;
    TeUpdateHighlight(te, te.previousMouseSelection, te.mouseSelection, highlight);
    // Has to follow the highlight update, which takes the old range as well.
    te.previousMouseSelection = te.mouseSelection;
    te.lastMousePoint = point;
    return TE_OK;
}

TESTATUS TeSelectAtPoint(TEINSTANCE& te, TEBLOCK& block, POINT point, TESELECTUNIT unit)
{
    if (unit == TE_SELECT_ALL) {
        TeSelectWholeNodes(te, *block.content, *TeListLast(block.content));
        return TE_OK;
    }
    TECARET hit;
    if (!FindCaret(te, block, point, hit)) return TE_ERR_NOHIT;
    const TESELECTION selection{hit, hit};
    switch (unit) {
    case TE_SELECT_WORD:
        SelectRange(te, selection, TeWordStart(te, *hit.node, hit.offset),
                    TeWordEnd(te, *hit.node, hit.offset));
        break;
    case TE_SELECT_NODE:
        TeSelectWholeNodes(te, *hit.node, *hit.node);
        break;
    case TE_SELECT_LINE: {
        TESELECTION line = selection;
        // Keeps the caret behind a hyphen on this line; without the flag the end cell would
        // resolve to the start of the next.
        line.caret.atLineEnd = TeEndsSoftly(*hit.line);
        SelectRange(te, line, hit.line->firstCell, hit.line->endCell);
        break;
    }
    default:
        TeStoreSelection(te, selection);
    }
    return TE_OK;
}

void TeSelectWholeNodes(TEINSTANCE& te, TENODE& first, TENODE& last)
{
    TESELECTION selection;
    // The paragraphs are enough, as TeResolveCaret fills in the rest; first must not come after
    // last.
    selection.anchor.node = &first;
    selection.caret.node = &last;
    SelectRange(te, selection, 0, last.Length());
}
