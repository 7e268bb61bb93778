/*
 * Changes the text and styles of nodes, keeping the three things that depend on each other in
 * step: cells, runs and measured widths. Each edit changes cells and runs first, then measures the
 * part concerned and sets TE_NODE_CHANGED. TeSpliceChain builds on TeMergeNodeText for the two
 * ends of what it puts in.
 */
#include "textengine/content/node_edit.h"

#include "textengine/content/cell_edit.h"
#include "textengine/content/cell_measure.h"
#include "textengine/content/content_node.h"
#include "textengine/content/run_array.h"

#include <algorithm>
#include <utility>

namespace
{

// TE_START and TE_END stand for the node's ends, and the two may come in either order.
std::pair<int32_t, int32_t> RangeInNode(const TENODE& node, int32_t from, int32_t to)
{
    from = std::clamp(from, 0, node.Length());
    to = std::clamp(to, 0, node.Length());
    // std::minmax returns references to the parameters; the pair of values in the return type
    // copies them in time. In a node of 10, 12 and 4 become 4 and 10.
    return std::minmax(from, to);
}

} // namespace

void TeMergeNodeText(TEINSTANCE& te, TENODE& target, const TENODE& source, int32_t& position)
{
    const int32_t length = source.Length();
    // Runs go first because they need the target's length from before the insertion.
    TeRunsInsert(target.runs, target.Length(), source.runs, length, position);
    // The closing cell of the source stays behind.
    TeInsertCells(target, std::span(source.cells).first(size_t(length)), position);
    target.flags |= TE_NODE_CHANGED;
    TeUnifyParaFormat(te, target);
    TeRemeasureRange(te, target, position, position + length);
    position += length;
}

void TeSpliceChain(TEINSTANCE& te, TENODE*& node, const TENODE& chain, int32_t& position)
{
    TENODE* before = node;
    // Putting X, Y, Z between "ab" and "cd" gives abX, Y and Zcd, with the position behind Z.
    TENODE& tail = TeSplitNode(te, *node, position);
    TeMergeNodeText(te, *before, chain, position);
    const TENODE* source = chain.next;
    for (; source->next; source = source->next) {
        TENODE& copy = TeCopyNode(te, *source, nullptr);
        copy.flags |= TE_NODE_CHANGED;
        TeInsertListAfter(*before, copy);
        before = &copy;
    }
    node = &tail;
    position = 0;
    TeMergeNodeText(te, tail, *source, position);
}

bool TeDeleteNodeRange(TEINSTANCE& te, TENODE& node, int32_t from, int32_t to)
{
    from = std::max(from, 0);
    to = std::min(to, node.Length());
    if (from < to) {
        TeDeleteCells(node, from, to);
        // The cells are already gone, so Length() is the new length that the runs are cut to.
        TeRunsDeleteRange(node.runs, node.Length(), from, to);
        TeRemeasureAround(te, node, from);
        node.flags |= TE_NODE_CHANGED;
    }
    return node.Length() == 0;
}

void TeSetNodeRunValue(TEINSTANCE& te, TENODE& node, int32_t from, int32_t to, TESTYLE* value)
{
    const auto [start, end] = RangeInNode(node, from, to);
    // An empty node goes on, since its single run holds the style for what will be typed.
    if (start == end && node.Length() > 0) return;
    TeRunsSetRange(node.runs, node.Length(), start, end, value);
    TeRemeasureRange(te, node, start, end);
    node.flags |= TE_NODE_CHANGED;
}

void TeChangeNodeCase(TEINSTANCE& te, TENODE& node, int32_t from, int32_t to, int mode)
{
    const auto [start, end] = RangeInNode(node, from, to);
    if (start == end) return;
    TeChangeCase(node, start, end, mode);
    TeRemeasureRange(te, node, start, end);
    node.flags |= TE_NODE_CHANGED;
}
