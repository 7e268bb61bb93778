#include "textengine/layout/reflow.h"

#include "textengine/content/cell_measure.h"
#include "textengine/content/node_lines.h"
#include "textengine/engine_instance.h"
#include "textengine/layout/damage_list.h"
#include "textengine/layout/paragraph_layout.h"
#include "textengine/layout/text_block.h"
#include "textengine/line/line_record.h"

namespace
{

// Where more cells are hidden, no text is laid out tighter to show them all.
constexpr int64_t kMostGained = 1000;

// The block whose lines are laid out at the moment.
struct OPENBLOCK {
    TEINSTANCE& te;
    TEBLOCK* block = nullptr;
    TEFLOWSTATE state{};

    void Open(TEBLOCK& next)
    {
        if (block == &next) return;
        Close();
        TeBeginBlockLayout(te, next, state);
        block = &next;
    }
    void Close()
    {
        if (block) TeEndBlockLayout(te, *block);
        block = nullptr;
    }
};

// Whether a paragraph stands right behind the one before it, which ends with the line `previous`.
// Its first lines may have made room, and then a later one stands there.
bool IsInPlace(TEINSTANCE& te, const TENODE& node, const TELINE* previous)
{
    if (!previous) return !node.firstLine;
    const TELINE* line = previous->next;
    if (!line || line->node != &node || line->lineNumber != 0) return false;
    // A first line that is higher than its first letter has moved down by the difference.
    const int64_t growth = int64_t(TeStyleFormat(te, line->tallestStyle).lineHeight) -
                           TeStyleFormat(te, node.runs[0].value).lineHeight;
    return TeLineBaseline(*line) == TeParagraphTop(te, *previous, node) + growth;
}

void ReflowNodes(TEINSTANCE& te, TEBLOCK& block, TENODE* start, const TENODE* lastChanged = nullptr)
{
    TeSetOrientation(te, block);
    OPENBLOCK open{te};
    bool mayBeLast = false;
    for (TENODE* node = start; node; node = node->next) {
        if (mayBeLast && !(node->flags & (TE_NODE_MEASURE | TE_NODE_CHANGED))) break;
        mayBeLast |= node == lastChanged;
        if (node->flags & TE_NODE_MEASURE) TeRemeasureNode(te, *node);
        if (!(node->flags & TE_NODE_CHANGED)) continue;
        node->flags &= ~TE_NODE_CHANGED;
        TELINE* previous = node->prev ? TeNodeEndLine(*node->prev) : nullptr;
        if (node->prev && !previous) { // the chain was full before
            TeDropNodeLines(te, *node, nullptr, nullptr);
        } else {
            open.Open(previous ? *previous->block : *TeListFirst(&block));
            TeLayoutParagraph(te, *node, previous, open.block, open.state);
        }
        if (node->next && !IsInPlace(te, *node->next, TeNodeEndLine(*node))) {
            node->next->flags |= TE_NODE_CHANGED;
        }
    }
    open.Close();
}

void ReflowAll(TEINSTANCE& te, TEBLOCK& first, TECROWD crowd)
{
    for (TEBLOCK* block = &first; block; block = block->next) {
        block->crowd = crowd;
        block->heedsCrowd = false;
    }
    for (TENODE* node = first.content; node; node = node->next)
        node->flags |= TE_NODE_CHANGED;
    ReflowNodes(te, first, first.content);
}

// The cells that the blocks don't show, ends of paragraphs included. Counts no further than needed.
int64_t CountHiddenCells(const TEBLOCK& first)
{
    const TEBLOCK* last = TeListLast(&first);
    if (!last->firstLine) last = TePrevBlockWithLines(*last);
    const TELINE* line = last ? last->lastLine : nullptr;
    int64_t hidden = line && !line->lastInParagraph ? 1 + line->node->Length() - line->endCell : 0;
    const TENODE* node = line ? line->node->next : first.content;
    for (; node && hidden <= kMostGained; node = node->next)
        hidden += 1 + node->Length();
    return hidden;
}

// Whether another way to lay out the text may show more of it, or show it nicer.
bool MayFitOtherwise(const TEBLOCK& first)
{
    const int64_t hidden = CountHiddenCells(first);
    if (first.crowd != TE_CROWD_NONE && hidden == 0) return true;
    if (hidden == 0 || (first.crowd == TE_CROWD_TORN && hidden > kMostGained)) return false;
    const TEBLOCK* block = &first;
    while (block && !block->heedsCrowd)
        block = block->next;
    return block;
}

void MarkShownNodes(const TEBLOCK& block)
{
    const TENODE* const end = TeBlockLastNode(block)->next;
    for (TENODE* node = TeBlockFirstNode(block); node != end; node = node->next)
        node->flags |= TE_NODE_CHANGED;
}

} // namespace

void TeReflow(TEINSTANCE& te, TEBLOCK& block, TENODE* start, const TENODE* lastChanged)
{
    if (!te.reflowEnabled) {
        block.flags |= TE_BLOCK_LAYOUT;
        return;
    }
    ReflowNodes(te, block, start, lastChanged);
    TEBLOCK& first = *TeListFirst(&block);
    if (MayFitOtherwise(first)) {
        for (const TECROWD crowd : {TE_CROWD_NONE, TE_CROWD_TORN, TE_CROWD_FULL, TE_CROWD_TORN}) {
            ReflowAll(te, first, crowd);
            if (CountHiddenCells(first) == 0) break;
        }
    }
    TeListDamagedBlocks(te, block);
}

void TeMarkBlockNodes(TEBLOCK& block)
{
    const TEBLOCK* const before = TePrevBlockWithLines(block);
    if (before) MarkShownNodes(*before); // words that are torn there may be whole in this block
    if (block.firstLine) {
        MarkShownNodes(block);
    } else if (!before) { // the text that may flow into it
        const TEBLOCK* const behind = TeNextBlockWithLines(block);
        TENODE* const first = behind ? TeBlockFirstNode(*behind) : block.content;
        if (first) first->flags |= TE_NODE_CHANGED;
    }
}

void TeLayoutChain(TEINSTANCE& te, TEBLOCK& block)
{
    if (!te.reflowEnabled) {
        block.flags |= TE_BLOCK_LAYOUT;
        return;
    }
    for (TEBLOCK* shown = &block; shown; shown = shown->next) {
        if (!(shown->flags & TE_BLOCK_LAYOUT)) continue;
        shown->flags &= ~TE_BLOCK_LAYOUT;
        TeMarkBlockNodes(*shown);
    }
    TeReflow(te, block, block.content); // a block that left may have shown what comes first
}

void TeLayoutDirtyBlocks(TEINSTANCE& te)
{
    for (const auto& block : te.blocks.All()) {
        if (block->flags & TE_BLOCK_LAYOUT) TeLayoutChain(te, *TeListFirst(block.get()));
    }
}
