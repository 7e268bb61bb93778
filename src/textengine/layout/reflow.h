// Lays out what changed, and nothing else.
#pragma once

#include "textengine/engine_types.h"

struct TEINSTANCE;

// After a change: lays out the chain of a block from its first changed node, or only marks the
// block while reflow is off. The damage list gets the blocks that look different.
void TeLayoutChain(TEINSTANCE& te, TEBLOCK& block);
// Lays out the changed nodes from one node on. Who knows the last one that changed names it, and
// then the rest of a long text costs nothing.
void TeReflow(TEINSTANCE& te, TEBLOCK& block, TENODE* start, const TENODE* lastChanged = nullptr);
void TeMarkBlockNodes(TEBLOCK& block);    // the nodes it shows must be laid out
void TeLayoutDirtyBlocks(TEINSTANCE& te); // all with TE_BLOCK_LAYOUT
