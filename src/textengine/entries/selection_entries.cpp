// Selections, carets and what is done to the selected text.
#include "textengine/content/cell_edit.h"
#include "textengine/content/content_node.h"
#include "textengine/content/node_edit.h"
#include "textengine/content/run_array.h"
#include "textengine/content/word_replacement.h"
#include "textengine/entries/entry_guard.h"
#include "textengine/layout/block_chain.h"
#include "textengine/layout/reflow.h"
#include "textengine/selection/caret_movement.h"
#include "textengine/selection/caret_resolution.h"
#include "textengine/selection/edit_commands.h"
#include "textengine/selection/hit_test.h"
#include "textengine/selection/mouse_selection.h"
#include "textengine/selection/selection_edit.h"
#include "textengine/selection/selection_highlight.h"
#include "textengine/selection/selection_record.h"
#include "textengine/text_engine.h"

#include <algorithm>

namespace
{

// On success the selection is the instance's. Blocks without a text have none to find.
template <class BODY>
TESTATUS Selecting(TEINSTANCE& te, TEBLOCK* block, TESELECTION*& selection, const BODY& body)
{
    // Cleared first, so that a refused block or a failed body leaves null. On success the pointer
    // leads to the instance's own selection, which a later selecting call overwrites; the caller
    // must not free it.
    selection = nullptr;
    return TeOnBlock(te, block, [&](TEBLOCK& shown) {
        const TESTATUS status = body(shown);
        if (status == TE_OK && shown.content) selection = &te.selection;
        return status;
    });
}

// Both ends need a node; a default selection or one with a single end doesn't count.
bool IsSelection(const TESELECTION* selection)
{
    return selection && selection->anchor.node && selection->caret.node;
}

// For calls that read or draw a selection: it leaves the damage list alone, and a body that
// returns normally counts as TE_OK.
template <class BODY> TESTATUS OnSelection(const TESELECTION* selection, const BODY& body)
{
    if (!IsSelection(selection)) return TE_ERR_KIND;
    return TeGuarded([&] {
        body();
        return TE_OK;
    });
}

template <class BODY> TESTATUS ChangingSelected(TEINSTANCE& te, TESELECTION* selection,
                                                TEDAMAGES& damage, const BODY& body)
{
    return TeChanging(te, damage, [&] {
        // Checked inside the change, so even a refused selection gives the caller a newly started
        // damage list instead of the one from an earlier call.
        if (!IsSelection(selection)) return TE_ERR_KIND;
        body(*selection);
        return TE_OK;
    });
}

} // namespace

// ---- with the mouse ----
TESTATUS TeSelectBegin(TEINSTANCE& te, TEBLOCK* block, POINT point, const TEHIGHLIGHT& highlight,
                       TESELECTION*& selection)
{
    return Selecting(te, block, selection, [&](TEBLOCK& shown) {
        TECARET anchor;
        double distance;
        // A point that hits nothing leaves the caller with a null selection.
        if (!TeHitTest(te, shown, point, anchor, distance)) return TE_ERR_NOTFOUND;
        // The coordinate along the line is kept: y for vertical text, x for horizontal. For a hit
        // at (30, 70) that is 70 in a vertical block and 30 in a horizontal one.
        anchor.goalX = shown.mode.IsVertical() ? point.y : point.x;
        return TeSelectFrom(te, anchor, point, highlight);
    });
}

TESTATUS TeSelectExtend(TEINSTANCE& te, TEBLOCK* block, const TEPOSITION& anchor, POINT point,
                        const TEHIGHLIGHT& highlight, TESELECTION*& selection)
{
    return Selecting(te, block, selection, [&](TEBLOCK&) {
        // The fixed end comes from a stored position, not from a hit test; the block serves to
        // check that it belongs to the instance and has text.
        return TeSelectFrom(te, TeCaretAt(te, &anchor, true), point, highlight);
    });
}

TESTATUS TeSelectMove(TEINSTANCE& te, TEBLOCK* block, POINT point, const TEHIGHLIGHT& highlight,
                      TESELECTION*& selection)
{
    return Selecting(te, block, selection, [&](TEBLOCK& shown) {
        // A block without lines offers nothing to hit, so the move is ignored and still succeeds.
        return shown.firstLine ? TeSelectUpTo(te, shown, point, highlight) : TE_OK;
    });
}

TESTATUS TeSelectEnd(TEINSTANCE& te, TEBLOCK* block, TESELECTION*& selection)
{
    return Selecting(te, block, selection, [&](TEBLOCK& shown) {
        // During the drag the selection is kept in te.mouseSelection; storing it here makes it the
        // instance's selection, to which the returned pointer leads.
        if (shown.content) TeStoreSelection(te, te.mouseSelection);
        return TE_OK;
    });
}

TESTATUS TeSelectAtPoint(TEINSTANCE& te, TEBLOCK* block, POINT point, TESELECTUNIT unit,
                         TESELECTION*& selection)
{
    return Selecting(te, block, selection, [&](TEBLOCK& shown) {
        // Calls the overload that takes a block by reference, not this function again.
        return shown.content ? TeSelectAtPoint(te, shown, point, unit) : TE_OK;
    });
}

TESTATUS TeHitTestDistance(TEINSTANCE& te, TEBLOCK* block, POINT point, double& distance)
{
    // This is the answer for a block without text, which succeeds. Being so large, it loses
    // against any ordinary distance when a host looks for the nearest block.
    distance = 1e38;
    return TeOnBlock(te, block, [&](TEBLOCK& shown) {
        TECARET caret;
        const bool isFound = !shown.content || TeHitTest(te, shown, point, caret, distance);
        return isFound ? TE_OK : TE_ERR_NOTFOUND;
    });
}

// ---- carets ----
TESTATUS TePlaceCaret(TEINSTANCE& te, TEBLOCK* block, TESTYLE* style, TESELECTION*& selection,
                      POINT point)
{
    selection = nullptr;
    return TeOnBlock(te, block, [&](TEBLOCK& shown) {
        // Text is given to a chain through its first block, so the later ones are refused.
        if (shown.prev) return TE_ERR_LINK;
        // A caret needs a node to stand in, so an empty block gets an empty one in the given
        // style. `made` stays null if there was text, and `style` is then ignored.
        TENODE* made = shown.content ? nullptr : &TeNewNode(te, style, nullptr, 0);
        if (made) {
            // The node must belong to the whole chain and have a line before the hit test below
            // can find a place in it.
            TeSetChainContent(shown, made);
            TeReflow(te, shown, made);
        }
        if (TeSelectAtPoint(te, shown, point, TE_SELECT_CARET) == TE_OK) {
            selection = &te.selection;
            return TE_OK;
        }
        // Takes back the node made above, so a failed call leaves an empty block empty. Text that
        // was there before is never released.
        if (made) TeReleaseBlockContent(te, shown);
        return TE_ERR_NOTFOUND;
    });
}

TESTATUS TePlaceCaretAtStart(TEINSTANCE& te, TEBLOCK* block, TESTYLE* style,
                             TESELECTION*& selection)
{
    // Goes by the point, so the caret lands where the hit test puts the block's origin.
    return TePlaceCaret(te, block, style, selection, {0, 0});
}

TESTATUS TeMoveCaret(TEINSTANCE& te, TESELECTION*& selection, int command)
{
    if (!IsSelection(selection)) return TE_ERR_KIND;
    return TeGuarded([&] {
        // The move is tried on a copy; if the command leads nowhere, the selection and the
        // caller's pointer stay as they were.
        TESELECTION moved = *selection;
        if (!TeMoveSelection(te, moved, command)) return TE_UNCHANGED;
        selection = &TeStoreSelection(te, moved);
        return TE_OK;
    });
}

TESTATUS TeGetSelectionPoints(TEINSTANCE& te, const TESELECTION* selection, TEPOSITION& anchor,
                              TEPOSITION& caret)
{
    // A refused selection therefore gives two empty positions, not old values.
    anchor = caret = {};
    return OnSelection(selection, [&] {
        anchor = TePositionOf(te, selection->anchor);
        caret = TePositionOf(te, selection->caret);
    });
}

TESTATUS TeMakeSelection(TEINSTANCE& te, const TEPOSITION* anchor, const TEPOSITION* caret,
                         TESELECTION*& selection)
{
    return TeGuarded([&] {
        // Both carets are worked out before anything is stored, so if memory runs out on the way
        // the former selection remains.
        selection =
            &TeStoreSelection(te, {TeCaretAt(te, anchor, true), TeCaretAt(te, caret, false)});
        return TE_OK;
    });
}

TESTATUS TeSelectNode(TEINSTANCE& te, TENODE* chain, int32_t nodeNumber, TESELECTION*& selection)
{
    TENODE* node = TeListNth(chain, nodeNumber);
    // A number that names no node in the chain changes nothing; the caller's pointer keeps its
    // value too.
    if (!node) return TE_UNCHANGED;
    return TeGuarded([&] {
        TeSelectWholeNodes(te, *node, *node);
        selection = &te.selection;
        return TE_OK;
    });
}

// ---- the highlight ----
TESTATUS TeShowSelection(TEINSTANCE& te, const TESELECTION* selection, const TEHIGHLIGHT& highlight)
{
    // Showing is an inversion, so a second call with the same selection and highlight takes it
    // away again. Calls have to come in pairs, with no change to the text or selection in between.
    return OnSelection(selection, [&] { TeInvertSelection(te, *selection, highlight); });
}

TESTATUS TeHideSelection(TEINSTANCE& te, const TESELECTION* selection, const TEHIGHLIGHT& highlight)
{
    // Inverting again is what hides it.
    return TeShowSelection(te, selection, highlight);
}

TESTATUS TeToggleCaret(TEINSTANCE& te, const TESELECTION* selection, const TEHIGHLIGHT& highlight)
{
    // A selection that spans text has no caret to blink. A null one passes this test and is
    // refused by TeShowSelection.
    if (selection && !TeIsCollapsed(*selection)) return TE_UNCHANGED;
    return TeShowSelection(te, selection, highlight);
}

// ---- editing ----
TESTATUS TeApplyEdit(TEINSTANCE& te, TESELECTION* selection, std::span<TEEDITCMD> commands,
                     TEDAMAGES& damage)
{
    return TeChanging(te, damage, [&] {
        // Returns the commands' own status, which ChangingSelected would replace by TE_OK.
        return IsSelection(selection) ? TeApplyEdit(te, *selection, commands) : TE_ERR_KIND;
    });
}

TESTATUS TeSetSelectionValue(TEINSTANCE& te, TESELECTION* selection, TESTYLE* value,
                             TEDAMAGES& damage)
{
    return ChangingSelected(te, selection, damage, [&](TESELECTION& edited) {
        // The callback gets one node at a time with the selected part of it, so a selection over
        // several nodes sets the value piece by piece.
        TeChangeSelected(te, edited, [&](TENODE& node, int32_t from, int32_t to) {
            TeSetNodeRunValue(te, node, from, to, value);
        });
    });
}

TESTATUS TeChangeSelectionCase(TEINSTANCE& te, TESELECTION* selection, int mode, TEDAMAGES& damage)
{
    return ChangingSelected(te, selection, damage, [&](TESELECTION& edited) {
        TeChangeSelected(te, edited, [&](TENODE& node, int32_t from, int32_t to) {
            TeChangeNodeCase(te, node, from, to, mode);
        });
    });
}

TESTATUS TeRemoveSelection(TEINSTANCE& te, TESELECTION* selection, TEDAMAGES& damage)
{
    return ChangingSelected(te, selection, damage, [&](TESELECTION& edited) {
        // The deletion leaves one node to lay out again, hence the same node as first and last.
        TENODE& changed = TeDeleteSelected(te, edited);
        TeLayOutEdit(te, edited, changed, changed);
    });
}

TESTATUS TeCopySelection(TEINSTANCE& te, const TESELECTION* selection, TENODE*& chain)
{
    // Null tells the caller that nothing was copied if the call fails.
    chain = nullptr;
    return OnSelection(selection, [&] { chain = &TeCopySelected(te, *selection); });
}

TESTATUS TeCutSelection(TEINSTANCE& te, TESELECTION* selection, TENODE*& chain, TEDAMAGES& damage)
{
    // The copy comes first, so text is removed only once it exists elsewhere. A failed copy leaves
    // text and damage list alone; if the removal fails, `chain` still holds the copy.
    const TESTATUS status = TeCopySelection(te, selection, chain);
    return status == TE_OK ? TeRemoveSelection(te, selection, damage) : status;
}

TESTATUS TePasteContent(TEINSTANCE& te, TESELECTION* selection, TENODE* chain, TEDAMAGES& damage)
{
    return ChangingSelected(te, selection, damage, [&](TESELECTION& edited) {
        if (!chain) return;
        // A selection may have been made backwards; once normalized, its anchor is the earlier
        // end, where the new text goes in.
        const TECARET start = TeNormalized(edited).anchor;
        TESTYLE* value = TeNodeRunValue(*start.node, start.offset);
        for (TENODE* node = chain; node; node = node->next) {
            // Nodes that bring no style take the one found at the insertion point, as a single run
            // from offset 0. Those with a first value keep their runs. The caller's own nodes are
            // changed here.
            if (!TeNodeFirstRunValue(*node)) node->runs = {{0, value}};
        }
        TeInsertChain(te, edited, *chain);
    });
}

TESTATUS TeReplaceSelection(TEINSTANCE& te, TESELECTION* selection, const TENODE* chain,
                            TESTYLE* value, TEDAMAGES& damage)
{
    return ChangingSelected(te, selection, damage, [&](TESELECTION& edited) {
        if (!chain) return;
        // The caller's chain is const, so the runs are replaced in a copy. Unlike in
        // TePasteContent, every node gets `value`, whatever style it had.
        TENODE* copy = TeCopyChain(te, chain);
        for (TENODE* node = copy; node; node = node->next)
            node->runs = {{0, value}};
        TeInsertChain(te, edited, *copy);
        // TeInsertChain doesn't take the nodes over, so the copy has to be freed here.
        TeFreeChain(te, copy);
    });
}

TESTATUS TeReplaceWords(TEINSTANCE& te, TESELECTION* selection, const TEWORDCALLBACK& callback,
                        TEDAMAGES& damage)
{
    return TeChanging(te, damage, [&] {
        if (!IsSelection(selection)) return TE_ERR_KIND;
        // The caller's selection itself is put in order, and `edited` refers to it, so the changes
        // below reach the caller.
        TESELECTION& edited = *selection = TeNormalized(*selection);
        if (!TeCompleteSelection(edited)) return TE_ERR_NOTFOUND;
        int answer = 0;
        // A second copy keeps the original ends for the walk and the layout, while the caret
        // offset in `edited` moves.
        const TESELECTION range = edited;
        TeForEachSelected(range, [&](TENODE& node, int32_t from, int32_t to) {
            // The walk can't be broken off, so after answer 2 the remaining nodes are passed over
            // one by one.
            if (answer == 2) return;
            answer = TeReplaceNodeWords(te, node, from, to, callback);
            // Replacing words changes a node's length, and `to` comes back adjusted. If the
            // selection ended at 10 and a word of 3 cells became one of 5, the caret moves to 12.
            if (&node == range.caret.node) edited.caret.offset = to;
        });
        // Runs after a stop as well, since earlier words may already have been replaced.
        TeLayOutEdit(te, edited, *range.anchor.node, *range.caret.node);
        return TESTATUS(answer);
    });
}

TESTATUS TeReplaceWordsInChain(TEINSTANCE& te, TENODE* chain, const TEWORDCALLBACK& callback,
                               TEDAMAGES& damage)
{
    return TeChanging(te, damage, [&] {
        if (!chain) return TE_ERR_KIND;
        int answer = 0;
        for (TENODE* node = chain; node && answer != 2; node = node->next) {
            // A variable, because the call may write the new end back, as TeReplaceWords relies
            // on; here the result isn't needed.
            int32_t end = TE_END;
            answer = TeReplaceNodeWords(te, *node, 0, end, callback);
        }
        TeLayOutEdit(te, te.selection, *chain, *TeListLast(chain));
        // The status is the answer for the last node visited, so 2 tells the caller that the
        // replacing was stopped.
        return TESTATUS(answer);
    });
}

// ---- questions ----
TESTATUS TeGetSelectionStyles(TEINSTANCE&, const TESELECTION* selection,
                              std::vector<TESTYLE*>& styles)
{
    styles.clear();
    return OnSelection(selection, [&] {
        TeForEachSelected(TeNormalized(*selection), [&](TENODE& node, int32_t from, int32_t to) {
            TeAddRangeToStyleSet(styles, node, from, to);
        });
    });
}

TESTATUS TeGetSelectionRuns(TEINSTANCE&, const TESELECTION* selection,
                            std::vector<TESTYLECHANGE>& runs)
{
    runs.clear();
    return OnSelection(selection, [&] {
        const TESELECTION range = TeNormalized(*selection);
        // The start of the whole text, not of the selection, is what the style changes are worked
        // out against.
        TENODE& chain = *TeListFirst(range.anchor.node);
        TeForEachSelected(range, [&](TENODE& node, int32_t from, int32_t to) {
            TeAddNodeStyleChanges(runs, chain, node, from, to);
        });
    });
}

TESTATUS TeGetSelectionContent(TEINSTANCE&, const TESELECTION* selection, TENODE*& content)
{
    // Gives the first node of the whole text, uncopied, not the selected part. A null selection
    // gives null and still TE_OK.
    content = selection ? TeListFirst(selection->anchor.node) : nullptr;
    return TE_OK;
}
