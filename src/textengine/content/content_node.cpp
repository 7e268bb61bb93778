/*
 * Makes, copies, links, numbers and frees the nodes of a text, which form doubly linked chains and
 * live in te.nodes. The nodeNumber tells a node's place in its chain, while each new node or copy
 * gets a nodeId of its own. TeNewNode and TeCopyNode do not renumber what follows, so a chain
 * changed through them may need TeRenumberNodes or TeRenumberEdited. Lines are dropped while the
 * links are still whole.
 */
#include "textengine/content/content_node.h"

#include "textengine/content/character_codes.h"
#include "textengine/content/node_lines.h"
#include "textengine/content/run_array.h"
#include "textengine/engine_instance.h"

namespace
{

uint32_t NextNodeId(TEINSTANCE& te)
{
    // 0 means not yet started; the first id is then the tick count plus 1.
    if (te.nodeSerial == 0) te.nodeSerial = GetTickCount();
    return ++te.nodeSerial;
}

void NumberFrom(TENODE& node, int32_t number)
{
    for (TENODE* next = &node; next; next = next->next)
        next->nodeNumber = number++;
}

} // namespace

TENODE& TeNewNode(TEINSTANCE& te, TESTYLE* style, TENODE* previous, int32_t nodeNumber)
{
    TENODE& node = te.nodes.Make();
    // Even a node without text has one run at 0, because the run functions read runs[0] unasked.
    node.runs = {{0, style}};
    node.flags = TE_NODE_MEASURE;
    node.nodeId = NextNodeId(te);
    node.nodeNumber = nodeNumber;
    if (previous) TeInsertListAfter(*previous, node);
    return node;
}

TENODE& TeCopyNode(TEINSTANCE& te, const TENODE& node, TENODE* previousCopy)
{
    TENODE& copy = TeNewNode(te, nullptr, previousCopy, node.nodeNumber);
    copy.cells = node.cells;
    copy.runs = node.runs;
    return copy;
}

TENODE* TeCopyChain(TEINSTANCE& te, const TENODE* first)
{
    if (!first) return nullptr;
    TENODE& firstCopy = TeCopyNode(te, *first, nullptr);
    TENODE* copy = &firstCopy;
    while ((first = first->next))
        copy = &TeCopyNode(te, *first, copy);
    return &firstCopy;
}

void TeFreeNode(TEINSTANCE& te, TENODE& node)
{
    // The host is told of the first run's style only, and before the node is gone.
    if (TESTYLE* style = TeNodeFirstRunValue(node)) te.host.OnNodeFreed(style);
    TeForgetNode(te, node);
    te.nodes.Free(node);
}

void TeFreeChain(TEINSTANCE& te, TENODE* first)
{
    if (first) TeForgetChain(te, *first);
    while (first) {
        TENODE& node = *first;
        first = first->next;
        TeFreeNode(te, node);
    }
}

uint64_t TeNodeStreamSize(const TENODE& node)
{
    // One run and three letters make 76 + 8 + 3 * 4 = 96 bytes; a character that holds a value
    // takes 8 instead of 4.
    uint64_t size = 76 + 8 * node.runs.size();
    for (const TECELL& cell : node.cells) {
        if (cell.code == 0) break;
        size += TeIsMarkCode(cell.code) ? 8 : 4;
    }
    return size;
}

void TeAppendChain(TENODE& first, TENODE& second)
{
    TeInsertNodeAfter(*TeListLast(&first), second);
}

void TeInsertNodeAfter(TENODE& node, TENODE& newNode)
{
    TeInsertListAfter(node, newNode);
    NumberFrom(newNode, node.nodeNumber + 1);
}

void TeUnlinkNode(TEINSTANCE& te, TENODE& node)
{
    TeDropNodeLines(te, node, nullptr, nullptr);
    TENODE* next = node.next;
    // A block's content is taken to be the first node of a chain, so a node further on needs no
    // search.
    if (!node.prev) {
        for (const auto& block : te.blocks.All()) {
            if (block->content == &node) block->content = next;
        }
    }
    TeUnlinkObject(node);
}

TESTATUS TeSplitChain(TEINSTANCE& te, TENODE& first, TENODE& node)
{
    if (!TeChainContains(&first, node)) return TE_ERR_NOTFOUND;
    for (TENODE* moved = &node; moved; moved = moved->next) {
        TeDropNodeLines(te, *moved, nullptr, nullptr);
    }
    if (node.prev) node.prev->next = nullptr;
    node.prev = nullptr;
    // The part that was cut off counts from 0 again; the numbers in front of it still fit.
    NumberFrom(node, 0);
    return TE_OK;
}

TENODE* TeRemoveEmptyNodes(TEINSTANCE& te, TENODE& node)
{
    TENODE* first = nullptr;
    for (TENODE* next = TeListFirst(&node); next;) {
        // The node passed in may be freed as well, so a caller must go on with the returned one,
        // which is null when no node had text.
        TENODE& checked = *next;
        next = checked.next;
        if (checked.Length() > 0) {
            if (!first) first = &checked;
        } else {
            TeUnlinkNode(te, checked);
            TeFreeNode(te, checked);
        }
    }
    if (first) NumberFrom(*first, 0);
    return first;
}

void TeRenumberNodes(TENODE& node)
{
    NumberFrom(*TeListFirst(&node), 0);
}

void TeRenumberEdited(TENODE& first, const TENODE& last)
{
    int32_t number = first.prev ? first.prev->nodeNumber + 1 : 0;
    bool isBehind = false;
    // Behind `last` it stops at the first number that already fits. If a node is put in after 1 in
    // the chain 0, 1, 2, 3, it gets 2 and the old 2 and 3 become 3 and 4.
    for (TENODE* node = &first; node && !(isBehind && node->nodeNumber == number);
         node = node->next) {
        isBehind |= node == &last;
        node->nodeNumber = number++;
    }
}

bool TeChainContains(const TENODE* first, const TENODE& node)
{
    while (first && first != &node)
        first = first->next;
    return first != nullptr;
}

TENODE* TeEarlierNode(TENODE* a, TENODE* b)
{
    // Numbers decide, so both nodes must be in one chain that is numbered correctly; a null yields
    // the other node.
    return a && (!b || a->nodeNumber <= b->nodeNumber) ? a : b;
}

int64_t TeChainTextLength(const TENODE* first)
{
    int64_t length = 0;
    for (; first; first = first->next)
        length += first->Length();
    return length;
}
