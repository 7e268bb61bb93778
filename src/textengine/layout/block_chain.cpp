/*
 * Joins blocks into chains that show one text, cuts such chains apart and moves text in and out of
 * them. The blocks of a chain hold the same content pointer and are numbered from 0, so a change
 * to either runs through the list from its first block. Lines refer to nodes, so they are dropped
 * when text or blocks are moved away. Nodes and blocks that need new lines are flagged, and the
 * layout is left to the caller.
 */
#include "textengine/layout/block_chain.h"

#include "textengine/content/cell_edit.h"
#include "textengine/content/content_node.h"
#include "textengine/engine_instance.h"
#include "textengine/layout/reflow.h"
#include "textengine/layout/text_block.h"
#include "textengine/line/line_record.h"

void TeSetChainContent(TEBLOCK& block, TENODE* content)
{
    for (TEBLOCK* shown = TeListFirst(&block); shown; shown = shown->next)
        shown->content = content;
}

void TeAppendToBlock(TEBLOCK& block, TENODE& chain)
{
    for (TENODE* node = &chain; node; node = node->next)
        node->flags |= TE_NODE_CHANGED;
    if (block.content) {
        // The first node stays the same, so the content pointers of the chain remain right. Only
        // an empty chain needs them set.
        TeAppendChain(*block.content, chain);
    } else {
        TeSetChainContent(block, &chain);
    }
}

TENODE* TeDetachFromBlocks(TEINSTANCE& te, TEBLOCK& block)
{
    // The caller takes over the returned nodes, or null if there was no text;
    // TeReleaseBlockContent frees them at once.
    TENODE* content = block.content;
    if (content) TeForgetChain(te, *content);
    for (TEBLOCK* shown = TeListFirst(&block); shown; shown = shown->next)
        TeDropBlockLines(te, *shown, true);
    TeSetChainContent(block, nullptr);
    return content;
}

void TeReleaseBlockContent(TEINSTANCE& te, TEBLOCK& block)
{
    TeFreeChain(te, TeDetachFromBlocks(te, block));
}

void TeRenumberChain(TEBLOCK& block)
{
    // After the middle one of three blocks is taken out, the numbers 0 and 2 become 0 and 1.
    int32_t index = 0;
    for (TEBLOCK* linked = TeListFirst(&block); linked; linked = linked->next)
        linked->chainIndex = index++;
}

bool TeChainHasBlock(const TEBLOCK& block, const TEBLOCK& other)
{
    return TeListFirst(&block) == TeListFirst(&other);
}

void TeTakeOutOfChain(TEINSTANCE& te, TEBLOCK& block)
{
    // Noted before the block is unlinked, since its links are needed to reach the rest of the
    // chain.
    TEBLOCK* neighbour = block.prev ? block.prev : block.next;
    TeMarkBlockNodes(block);
    TeDropBlockLines(te, block, true);
    TeUnlinkObject(block);
    // Clears just this block's pointer; the text stays with the blocks that remain linked.
    block.content = nullptr;
    block.chainIndex = 0;
    if (neighbour) TeRenumberChain(*neighbour);
}

TESTATUS TeLinkChains(TEINSTANCE& te, TEBLOCK& first, TEBLOCK& second)
{
    // The second block must be the first of a different chain; joining a chain to itself would
    // close the list into a ring.
    if (second.prev || TeChainHasBlock(first, second)) return TE_ERR_LINK;
    const TESTATUS status = TeSetChainMode(second, first.mode);
    if (status != TE_OK) return status;
    TeMarkBlockNodes(first);
    // The text of the second chain moves behind that of all blocks of the first.
    for (TEBLOCK* block = &second; block; block = block->next) {
        TeMarkBlockNodes(*block);
        TeDropBlockLines(te, *block, true);
        block->crowd = first.crowd;
    }
    // Saved because TeSetChainContent below overwrites the pointer in the second chain's blocks
    // too.
    TENODE* content = second.content;
    TeInsertListAfter(first, second);
    TeRenumberChain(first);
    TeSetChainContent(first, first.content);
    if (content) TeAppendToBlock(first, *content);
    return TE_OK;
}

void TeCutChain(TEINSTANCE& te, TEBLOCK& second)
{
    // The text is cut where the first line from this block onwards begins. If there is no such
    // line, the whole text stays with the first part.
    const TEBLOCK* shown = second.firstLine ? &second : TeNextBlockWithLines(second);
    TENODE* content = nullptr; // of the second part
    if (shown) {
        const TELINE& line = *shown->firstLine;
        // A line may begin inside a node: with firstCell 12, cells 0 to 11 stay and the rest
        // becomes a node of its own.
        content = line.firstCell > 0 ? &TeSplitNode(te, *line.node, line.firstCell) : line.node;
        if (content->prev) {
            TeSplitChain(te, *second.content, *content);
        } else {
            // The cut falls at the very start of the text, so the first part is left empty.
            TeSetChainContent(second, nullptr);
        }
    }
    TEBLOCK& first = *second.prev;
    for (TEBLOCK* block = &second; block; block = block->next)
        TeDropBlockLines(te, *block, true);
    first.next = second.prev = nullptr;
    // Must follow the unlinking, or the first part would get this content as well.
    TeSetChainContent(second, content);
    TeRenumberChain(second);
    for (TENODE* node = content; node; node = node->next)
        node->flags |= TE_NODE_CHANGED;
}

TESTATUS TeSetChainMode(TEBLOCK& block, TEMODE mode)
{
    const bool isKnown = mode == TE_HORIZONTAL || mode == TE_VERTICAL;
    for (TEBLOCK* linked = TeListFirst(&block); linked; linked = linked->next) {
        if (linked->mode == mode) continue;
        // Whether the mode is known doesn't change during the loop, so an unknown one is refused
        // before any block is altered. If all blocks already have it, the call succeeds.
        if (!isKnown) return TE_ERR_ARG;
        linked->mode = mode;
        linked->flags |= TE_BLOCK_LAYOUT;
    }
    return TE_OK;
}
