/*
 * Sets up and frees blocks, and answers questions about them from the lines they hold. A block
 * without lines shows nothing, so the searches along the chain pass over it.
 */
#include "textengine/layout/text_block.h"

#include "textengine/engine_instance.h"
#include "textengine/line/line_record.h"

TEBLOCK& TeNewBlock(TEINSTANCE& te, TEFRAME* hostValue, int32_t width, int32_t height)
{
    TEBLOCK& block = te.blocks.Make();
    block.hostValue = hostValue;
    block.width = width;
    block.height = height;
    block.defaultStyle = te.insertStyle;
    return block;
}

void TeFreeBlock(TEINSTANCE& te, TEBLOCK& block)
{
    // The block is freed last, because both calls before it still work on it.
    TeDropBlockLines(te, block, false);
    TeForgetBlock(te, block);
    te.blocks.Free(block);
}

TENODE* TeBlockFirstNode(const TEBLOCK& block)
{
    return block.firstLine ? block.firstLine->node : nullptr;
}

TENODE* TeBlockLastNode(const TEBLOCK& block)
{
    return block.lastLine ? block.lastLine->node : nullptr;
}

TEBLOCK* TePrevBlockWithLines(const TEBLOCK& block)
{
    TEBLOCK* other = block.prev;
    while (other && !other->firstLine)
        other = other->prev;
    return other;
}

TEBLOCK* TeNextBlockWithLines(const TEBLOCK& block)
{
    TEBLOCK* other = block.next;
    while (other && !other->firstLine)
        other = other->next;
    return other;
}

bool TeBlockOverflows(const TEBLOCK& block)
{
    // With lines, it is enough that another node follows or that the last line stops inside its
    // paragraph.
    if (block.lastLine) return block.lastLine->node->next || !block.lastLine->lastInParagraph;
    // Without lines, the first block overflows as soon as there is content, a later one only if
    // lines stand behind it.
    return (!block.prev && block.content) || TeNextBlockWithLines(block);
}

bool TeBlockShowsNode(const TEBLOCK& block, const TENODE& node)
{
    const TELINE* line = block.firstLine;
    while (line && line->node != &node)
        line = line->next;
    return line;
}
