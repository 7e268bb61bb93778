// The life of blocks, their chains, and the text that they share.
#include "textengine/content/cell_edit.h"
#include "textengine/content/content_node.h"
#include "textengine/content/node_edit.h"
#include "textengine/content/node_lines.h"
#include "textengine/entries/entry_guard.h"
#include "textengine/layout/block_chain.h"
#include "textengine/layout/damage_list.h"
#include "textengine/layout/frame_size.h"
#include "textengine/layout/reflow.h"
#include "textengine/layout/text_block.h"
#include "textengine/text_engine.h"

#include <algorithm>

namespace
{

// The host value comes from the caller and not from the source. Text, chain links and fit mode are
// not taken over, so a caller that wants them has to add them afterwards.
TEBLOCK& MakeLike(TEINSTANCE& te, const TEBLOCK& source, TEFRAME* hostValue)
{
    TEBLOCK& block = TeNewBlock(te, hostValue, source.width, source.height);
    block.mode = source.mode;
    block.frameKind = source.frameKind;
    block.region = source.region;
    return block;
}

// Copies what the lines of a block show, paragraph by paragraph.
TENODE* CopyShownText(TEINSTANCE& te, const TEBLOCK& block)
{
    TENODE* first = nullptr;
    TENODE* last = nullptr;
    for (const TELINE* line = block.firstLine; line; line = line->next) {
        const int32_t start = line->firstCell;
        // Lines of one paragraph are merged into one range: start stays at the first line's
        // firstCell, while line moves on to the last one, whose endCell closes the range. Two
        // lines with cells 0 to 10 and 10 to 25 give one copy of 0 to 25, not two paragraphs.
        while (line->next && line->next->node == line->node)
            line = line->next;
        TENODE& copy = TeCopyNodeRange(te, *line->node, start, line->endCell);
        if (last) {
            TeInsertNodeAfter(*last, copy);
        } else {
            first = &copy;
        }
        last = &copy;
    }
    // Numbering waits until the copied chain is complete. A block without lines yields null and
    // has nothing to number.
    if (first) TeRenumberNodes(*first);
    return first;
}

// Copies all that the blocks before this one don't show.
TENODE* CopyRestOfText(TEINSTANCE& te, const TEBLOCK& block)
{
    // Blocks without lines say nothing about where the shown text ends, so the walk goes back to
    // the nearest one that has a last line.
    const TEBLOCK* before = block.prev;
    while (before && !before->lastLine)
        before = before->prev;
    // These start values hold when no earlier block has lines: the copy then begins with the first
    // cell of the content.
    const TENODE* node = block.content;
    int32_t start = 0;
    if (before) {
        const TELINE& last = *before->lastLine;
        // The copy goes on right behind the last shown cell. If that line ends at cell 25 inside
        // its paragraph, the copy starts in the same node at 25; if it ends the paragraph, the
        // copy starts at cell 0 of the next node.
        node = last.lastInParagraph ? last.node->next : last.node;
        start = last.lastInParagraph ? 0 : last.endCell;
    }
    // Null is reached in two ways: the block has no content, or the earlier blocks show the text
    // up to the end of its last paragraph.
    if (!node) return nullptr;
    TENODE& copy = TeCopyNodeRange(te, *node, start, node->Length());
    // Only the first paragraph can be cut by the block border, so the nodes after it are copied
    // whole.
    if (TENODE* const rest = TeCopyChain(te, node->next)) TeInsertNodeAfter(copy, *rest);
    TeRenumberNodes(copy);
    return &copy;
}

// Deletes what the lines of a block show, and paragraphs that are empty then.
void DeleteShownText(TEINSTANCE& te, TEBLOCK& block)
{
    struct RANGE {
        TENODE* node;
        int32_t from, to;
        bool isWhole;
    };
    // The ranges are collected before anything is deleted, so that the walk over the lines reads
    // nodes and cell numbers while they still describe the text.
    std::vector<RANGE> ranges;
    for (const TELINE* line = block.firstLine; line; line = line->next) {
        if (ranges.empty() || ranges.back().node != line->node) {
            ranges.push_back({line->node, line->firstCell, 0, false});
        }
        ranges.back().to = line->endCell;
        ranges.back().isWhole = ranges.back().from == 0 && line->lastInParagraph;
    }
    for (const RANGE& range : ranges) {
        if (range.isWhole) {
            TeUnlinkNode(te, *range.node);
            TeFreeNode(te, *range.node);
        } else {
            TeDeleteNodeRange(te, *range.node, range.from, range.to);
        }
    }
    // Removed paragraphs can leave gaps in the node numbers, so the remaining chain is numbered
    // anew if there is any.
    if (block.content) TeRenumberNodes(*block.content);
}

// Expects that the caller has already dealt with the text. The neighbour is picked while the links
// still exist, and the block is freed only after it has left the chain. A block that stood alone
// leaves nothing to lay out.
void RemoveBlock(TEINSTANCE& te, TEBLOCK& block)
{
    TEBLOCK* neighbour = block.prev ? block.prev : block.next;
    TeTakeOutOfChain(te, block);
    TeFreeBlock(te, block);
    if (neighbour) TeLayoutChain(te, *TeListFirst(neighbour));
}

// The flag has to be set before the call, so that the layout finds the block marked. Layout starts
// at the given block and not at the first of its chain.
void MarkAndLayout(TEINSTANCE& te, TEBLOCK& block)
{
    block.flags |= TE_BLOCK_LAYOUT;
    TeLayoutChain(te, block);
}

// All blocks of a chain lose their text, and look different.
TENODE* TakeText(TEINSTANCE& te, TEBLOCK& chain)
{
    TENODE* content = TeDetachFromBlocks(te, chain);
    // The loop begins at the first block of the chain, whichever one was passed in, because the
    // text was common to all of them.
    for (TEBLOCK* block = TeListFirst(&chain); block; block = block->next)
        TeAddDamage(te, *block);
    return content;
}

// The whole text of a node, shown or not.
void FreeText(TEINSTANCE& te, TENODE& node)
{
    // Blocks must let go of the text before its nodes are freed, or they would keep pointers to
    // freed memory.
    if (TEBLOCK* block = TeFindBlockOfContent(te, node)) TakeText(te, *block);
    TeFreeChain(te, TeListFirst(&node));
}

} // namespace

// ---- life ----
TESTATUS TeCreateBlock(TEINSTANCE& te, TEFRAME* hostValue, TEBLOCK*& block, int32_t width,
                       int32_t height)
{
    // The result is cleared before the arguments are checked, so a refused call leaves null and
    // not an old pointer. A width or height of 0 is accepted; only negative values are refused.
    block = nullptr;
    if (width < 0 || height < 0) return TE_ERR_ARG;
    return TeGuarded([&] {
        block = &TeNewBlock(te, hostValue, width, height);
        return TE_OK;
    });
}

// The new block gets the size, mode, frame kind and region of the source, but no text.
TESTATUS TeCloneBlockFrame(TEINSTANCE& te, TEBLOCK* source, TEFRAME* hostValue, TEBLOCK*& block)
{
    block = nullptr;
    return TeOnBlock(te, source, [&](const TEBLOCK& model) {
        block = &MakeLike(te, model, hostValue);
        return TE_OK;
    });
}

TESTATUS TeCopyBlock(TEINSTANCE& te, TEBLOCK* source, TEFRAME* hostValue, TEBLOCK*& block)
{
    block = nullptr;
    return TeOnBlock(te, source, [&](const TEBLOCK& model) {
        // A block with lines gives just the text of those lines. Without lines, a later block of a
        // chain gives nothing, as the text belongs to the blocks before it, while a first block
        // gives its whole content.
        TENODE* text = model.firstLine ? CopyShownText(te, model)
                       : model.prev    ? nullptr
                                       : TeCopyChain(te, model.content);
        block = &MakeLike(te, model, hostValue);
        // With a region, the frame kind that MakeLike took over is replaced by the fixed one.
        if (block->region) TeSetFrameKind(*block, TE_FRAME_FIXED);
        block->fitMode = model.fitMode;
        // The text is attached but not laid out here, unlike in TeCopyBlockWithContent.
        if (text) TeAppendToBlock(*block, *text);
        return TE_OK;
    });
}

// Copies the whole content chain, however much of it the lines of the source show, and lays out
// the new block at once.
TESTATUS TeCopyBlockWithContent(TEINSTANCE& te, TEBLOCK* source, TEFRAME* hostValue,
                                TEBLOCK*& block, TEDAMAGES& damage)
{
    block = nullptr;
    return TeChangingBlock(te, source, damage, [&](const TEBLOCK& model) {
        TENODE* const text = TeCopyChain(te, model.content);
        block = &MakeLike(te, model, hostValue);
        if (block->region) TeSetFrameKind(*block, TE_FRAME_FIXED);
        if (text) TeAppendToBlock(*block, *text);
        MarkAndLayout(te, *block);
        return TE_OK;
    });
}

TESTATUS TeRebuildBlock(TEINSTANCE& te, TEBLOCK*& block, TEDAMAGES& damage)
{
    TEBLOCK* copy;
    TESTATUS status =
        TeIsInstanceBlock(te, block) ? TeCopyBlock(te, block, block->hostValue, copy) : TE_ERR_KIND;
    // The copy has to exist before the old block is destroyed, since that deletes the shown text
    // as well. The caller's pointer changes only when both steps have succeeded.
    if (status == TE_OK) status = TeDestroyBlock(te, block, damage);
    if (status == TE_OK) block = copy;
    return status;
}

TESTATUS TeDestroyBlock(TEINSTANCE& te, TEBLOCK* block, TEDAMAGES& damage)
{
    return TeChangingBlock(te, block, damage, [&](TEBLOCK& old) {
        // A block that stands alone takes its whole content with it. In a chain only the text on
        // its own lines is deleted, and the other blocks keep the rest. Either must happen before
        // RemoveBlock, which frees the block and its place in the chain.
        if (!old.prev && !old.next) {
            TeReleaseBlockContent(te, old);
        } else {
            DeleteShownText(te, old);
        }
        RemoveBlock(te, old);
        return TE_OK;
    });
}

TESTATUS TeRemoveBlock(TEINSTANCE& te, TEBLOCK* block, TEDAMAGES& damage)
{
    return TeChangingBlock(te, block, damage, [&](TEBLOCK& old) {
        // In a chain the text stays with the remaining blocks. A single block with content is
        // refused, because its text would be left without a block.
        if (!old.prev && !old.next && old.content) return TE_ERR_LINK;
        RemoveBlock(te, old);
        return TE_OK;
    });
}

TESTATUS TeDestroyObject(TEINSTANCE& te, TEOBJECT* object)
{
    return TeGuarded([&] {
        TEBLOCK* block = static_cast<TEBLOCK*>(object);
        if (TeIsInstanceBlock(te, block)) {
            // A linked block must be taken out of its chain first; this call does no layout for
            // neighbours and reports no damage.
            if (block->next || block->prev) return TE_ERR_STATE;
            TeReleaseBlockContent(te, *block);
            TeFreeBlock(te, *block);
            return TE_OK;
        }
        // A null object also ends up here and gives TE_ERR_KIND.
        if (!object || object->kind != TE_KIND_NODE) return TE_ERR_KIND;
        FreeText(te, static_cast<TENODE&>(*object));
        return TE_OK;
    });
}

// ---- chains ----
TESTATUS TeLinkBlocks(TEINSTANCE& te, TEBLOCK* first, TEBLOCK* second, TEDAMAGES& damage)
{
    return TeChangingBlock(te, first, damage, [&](TEBLOCK& earlier) {
        // TeChangingBlock is handed only the first block, so the second needs its own check.
        if (!TeIsInstanceBlock(te, second)) return TE_ERR_KIND;
        const TESTATUS status = TeLinkChains(te, earlier, *second);
        if (status == TE_OK) MarkAndLayout(te, earlier);
        return status;
    });
}

TESTATUS TeLinkBlocksJoin(TEINSTANCE& te, TEBLOCK* first, TEBLOCK* second, TEDAMAGES& damage)
{
    return TeChangingBlock(te, first, damage, [&](TEBLOCK& earlier) {
        if (!TeIsInstanceBlock(te, second)) return TE_ERR_KIND;
        // Remembered before linking, since afterwards second->content need not be the start of
        // this text any more.
        TENODE* joined = second->content;
        const TESTATUS status = TeLinkChains(te, earlier, *second);
        if (status != TE_OK) return status;
        int32_t position;
        // A predecessor exists only if the first chain brought text of its own. Then the first
        // paragraph of the second text is merged into the last one before it; otherwise there is
        // nothing to join.
        if (joined && joined->prev) {
            TeRenumberNodes(*TeJoinWithPrevious(te, *joined, false, position));
        }
        MarkAndLayout(te, earlier);
        return TE_OK;
    });
}

TESTATUS TeUnlinkBlock(TEINSTANCE& te, TEBLOCK* block, TEDAMAGES& damage)
{
    return TeChangingBlock(te, block, damage, [&](TEBLOCK& freed) {
        TEBLOCK* neighbour = freed.prev ? freed.prev : freed.next;
        // A block outside any chain counts as success and stays as it is.
        if (!neighbour) return TE_OK;
        TeTakeOutOfChain(te, freed);
        // The layout below runs on the neighbour's chain, which the freed block has left, so its
        // damage is added by hand.
        TeAddDamage(te, freed);
        MarkAndLayout(te, *neighbour);
        return TE_OK;
    });
}

TESTATUS TeSplitBlockChain(TEINSTANCE& te, TEBLOCK* first, TEBLOCK* second, TEDAMAGES& damage)
{
    return TeChangingBlock(te, first, damage, [&](TEBLOCK& earlier) {
        if (!TeIsInstanceBlock(te, second)) return TE_ERR_KIND;
        // The cut is made only between direct neighbours. Afterwards there are two chains, and
        // each needs its own layout.
        if (earlier.next != second) return TE_ERR_LINK;
        TeCutChain(te, *second);
        MarkAndLayout(te, earlier);
        MarkAndLayout(te, *second);
        return TE_OK;
    });
}

TESTATUS TeGetBlockMode(TEINSTANCE& te, TEBLOCK* block, TEMODE& mode)
{
    if (!TeIsInstanceBlock(te, block)) return TE_ERR_KIND;
    mode = block->mode;
    return TE_OK;
}

TESTATUS TeSetBlockMode(TEINSTANCE& te, TEBLOCK* block, TEMODE mode)
{
    // Callers of this function get no damage list; what is collected here is dropped on return.
    TEDAMAGES damage;
    return TeChangingBlock(te, block, damage, [&](TEBLOCK& turned) {
        const TESTATUS status = TeSetChainMode(turned, mode);
        if (status == TE_OK) TeLayoutChain(te, *TeListFirst(&turned));
        return status;
    });
}

// ---- content ----
TESTATUS TeGetBlockContent(TEINSTANCE& te, TEBLOCK* block, TENODE*& content)
{
    if (!TeIsInstanceBlock(te, block)) return TE_ERR_KIND;
    content = block->content;
    return TE_OK;
}

TESTATUS TeCopyShownText(TEINSTANCE& te, TEBLOCK* block, TENODE*& copy)
{
    copy = nullptr;
    return TeOnBlock(te, block, [&](const TEBLOCK& shown) {
        // The last block of a chain, or a single one, also yields the text that runs over its end.
        // Any other block yields only its own lines, as the next block goes on from there.
        copy = shown.next ? CopyShownText(te, shown) : CopyRestOfText(te, shown);
        return TE_OK;
    });
}

TESTATUS TeAppendContentChain(TEINSTANCE& te, TEBLOCK* block, TENODE* chain, TEDAMAGES& damage)
{
    return TeChangingBlock(te, block, damage, [&](TEBLOCK& shown) {
        if (!chain) return TE_ERR_KIND;
        TeAppendToBlock(shown, *chain);
        TeLayoutChain(te, *TeListFirst(&shown));
        return TE_OK;
    });
}

TESTATUS TeDetachContent(TEINSTANCE& te, TENODE* node, TEDAMAGES& damage)
{
    return TeChanging(te, damage, [&] {
        // Only the first node of a chain can be detached. Null, a later node and a text without a
        // block all end in TE_ERR_LINK.
        TEBLOCK* block = node && !node->prev ? TeFindBlockOfContent(te, *node) : nullptr;
        if (!block) return TE_ERR_LINK;
        // The nodes are not freed; the caller still reaches the chain through the node it passed
        // in.
        TakeText(te, *block);
        return TE_OK;
    });
}

TESTATUS TeDeleteContent(TEINSTANCE& te, TENODE* node, TEDAMAGES& damage)
{
    return TeChanging(te, damage, [&] {
        if (!node) return TE_ERR_KIND;
        // The whole chain is deleted, so a node from its middle is refused. A text that no block
        // holds is accepted.
        if (node->prev) return TE_ERR_LINK;
        FreeText(te, *node);
        return TE_OK;
    });
}

// ---- lines ----
TESTATUS TeGetTextBounds(TEINSTANCE& te, TEBLOCK* block, TERECT& bounds)
{
    if (!TeIsInstanceBlock(te, block)) return TE_ERR_KIND;
    // The bounds are computed anew on each call and also stored in the block.
    bounds = block->textBounds = TeTextBounds(*block);
    return TE_OK;
}

TESTATUS TeGetLineArray(TEINSTANCE& te, TEBLOCK* block, std::vector<TELINEINFO>& lines,
                        bool& overflow)
{
    return TeOnBlock(te, block, [&](const TEBLOCK& shown) {
        lines.clear();
        // Each entry holds a pointer to the line itself, which is of use only as long as that line
        // exists.
        for (const TELINE* line = shown.firstLine; line; line = line->next)
            lines.push_back({line, line->x, line->y, line->lineWidth});
        overflow = TeBlockOverflows(shown);
        return TE_OK;
    });
}
