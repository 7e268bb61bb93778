/*
 * Changes or copies the selected text. After a change TeLayOutEdit renumbers and reflows the
 * paragraphs and resolves both ends of the selection. TeDeleteSelected leaves that step to its
 * caller, so TeInsertChain can delete and insert with a single layout.
 */
#include "textengine/selection/selection_edit.h"

#include "textengine/content/cell_edit.h"
#include "textengine/content/content_node.h"
#include "textengine/content/node_edit.h"
#include "textengine/engine_instance.h"
#include "textengine/layout/reflow.h"
#include "textengine/selection/caret_resolution.h"
#include "textengine/selection/selection_record.h"

TENODE& TeDeleteSelected(TEINSTANCE& te, TESELECTION& selection)
{
    selection = TeNormalized(selection);
    TENODE &first = *selection.anchor.node, &last = *selection.caret.node;
    const int32_t from = selection.anchor.offset;
    if (&first == &last) {
        TeDeleteNodeRange(te, first, from, selection.caret.offset);
    } else {
        TeDeleteNodeRange(te, first, from, first.Length());
        TeDeleteNodeRange(te, last, 0, selection.caret.offset);
        // The next node is read anew each time, as the one before was unlinked and freed. The loop
        // relies on the normalized order, which puts last behind first.
        while (first.next != &last) {
            TENODE& between = *first.next;
            TeUnlinkNode(te, between);
            TeFreeNode(te, between);
        }
        int32_t joinPosition;
        TeJoinWithPrevious(te, last, false, joinPosition);
    }
    selection.anchor.node = &first; // freeing nodes may have taken it from the instance's
    selection.anchor.offset = from;
    selection.anchor.atLineEnd = false;
    // The caret may still point to the paragraph that was joined away.
    selection.caret = selection.anchor;
    return first;
}

TENODE& TeCopySelected(TEINSTANCE& te, const TESELECTION& selection)
{
    TENODE* first = nullptr;
    TENODE* last = nullptr;
    TeForEachSelected(TeNormalized(selection), [&](TENODE& node, int32_t from, int32_t to) {
        TENODE& copy = TeCopyNodeRange(te, node, from, to);
        if (last) TeInsertNodeAfter(*last, copy);
        if (!first) first = &copy;
        last = &copy;
    });
    // The selection must yield at least one paragraph, or there is no copy to answer.
    return *first;
}

void TeInsertChain(TEINSTANCE& te, TESELECTION& selection, const TENODE& chain)
{
    TENODE& first = TeDeleteSelected(te, selection);
    TENODE* node = &first;
    int32_t position = selection.anchor.offset;
    // A single paragraph merges into the text around it. A longer chain is spliced in, and node
    // may then be another paragraph than first.
    if (chain.next) {
        TeSpliceChain(te, node, chain, position);
    } else {
        TeMergeNodeText(te, *node, chain, position);
    }
    selection.anchor.node = node;
    selection.anchor.offset = position;
    selection.caret = selection.anchor;
    TeLayOutEdit(te, selection, first, *node);
}

void TeChangeSelected(TEINSTANCE& te, TESELECTION& selection,
                      const std::function<void(TENODE& node, int32_t from, int32_t to)>& change)
{
    // Its ends bound the layout afterwards, so change must not free their paragraphs. The caller's
    // selection keeps its own direction.
    const TESELECTION range = TeNormalized(selection);
    TeForEachSelected(range, change);
    TeLayOutEdit(te, selection, *range.anchor.node, *range.caret.node);
}

void TeLayOutEdit(TEINSTANCE& te, TESELECTION& selection, TENODE& first, const TENODE& last)
{
    // Numbers come first, for TeResolveCaret copies them into the carets.
    TeRenumberEdited(first, last);
    // A paragraph without lines can't name its block, so it is looked up by content. When none is
    // found nothing is reflowed, but the ends are still resolved.
    TEBLOCK* block = first.firstLine ? first.firstLine->block : TeFindBlockOfContent(te, first);
    if (block) TeReflow(te, *block, &first, &last);
    TeResolveCaret(te, selection.anchor, true);
    TeResolveCaret(te, selection.caret, false);
}
