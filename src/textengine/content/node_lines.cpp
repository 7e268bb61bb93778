/*
 * Finds, drops and marks the lines that show a node, starting from its firstLine or from a block.
 * Nodes not laid out yet have no lines, so the searches can return null.
 */
#include "textengine/content/node_lines.h"

#include "textengine/line/line_record.h"

TELINE* TeFirstLineFrom(const TENODE& node, TEBLOCK*& block)
{
    // The caller's block pointer moves along, past blocks without lines, and is null when none has
    // any.
    while (block && !block->firstLine)
        block = block->next;
    return block && block->firstLine->node == &node ? block->firstLine : nullptr;
}

TELINE* TeNodeEndLine(const TENODE& node)
{
    TELINE* line = node.firstLine;
    while (line && !line->lastInParagraph)
        line = TeNextOfNode(*line);
    return line;
}

TELINE* TeNodeLastLine(const TENODE& node)
{
    TELINE* last = node.firstLine;
    while (TELINE* next = last ? TeNextOfNode(*last) : nullptr)
        last = next;
    return last;
}

TENODE* TeLastLaidOutNode(TENODE* node)
{
    // Stops at the first node without lines, even if later ones have some.
    while (node && node->next && node->next->firstLine)
        node = node->next;
    return node;
}

TENODE* TePrevLaidOutNode(TENODE* node)
{
    while (node && !node->firstLine)
        node = node->prev;
    return node;
}

TELINE* TeChainLastLine(TENODE* node)
{
    while (node && node->prev)
        node = node->prev;
    const TENODE* last = TeLastLaidOutNode(node);
    return last ? TeNodeLastLine(*last) : nullptr;
}

TELINE* TeLineAtPosition(const TENODE& node, int32_t position)
{
    TELINE* line = node.firstLine;
    while (line && (position < line->firstCell || position > line->endCell)) {
        line = TeNextOfNode(*line);
    }
    return line;
}

void TeDropNodeLines(TEINSTANCE& te, TENODE& node, TELINE* fromLine, const TEBLOCK* block)
{
    TELINE* line = fromLine ? TeNextLine(*fromLine) : node.firstLine;
    while (line && line->node == &node) {
        TELINE& dropped = *line;
        // The next line is fetched before this one is removed.
        line = TeNextLine(dropped);
        const bool liesBefore = block && dropped.block->chainIndex < block->chainIndex;
        if (!liesBefore) TeRemoveLine(te, dropped);
    }
}

void TeMarkLinesInRange(TENODE& node, int32_t from, int32_t to)
{
    for (TELINE* line = node.firstLine; line && line->firstCell <= to; line = TeNextOfNode(*line)) {
        // For 10 to 20, a line ending at 10 is left out, but one beginning at 20 is marked.
        if (line->endCell > from) TeMarkLine(*line);
    }
}
