// Blocks linked into chains, and the text that a chain shares. These calls change links, content
// and marks; whoever makes them lays the chains out afterwards.
#pragma once

#include "textengine/engine_types.h"

struct TEINSTANCE;

// ---- content ----
void TeSetChainContent(TEBLOCK& block, TENODE* content); // in every block of the chain
void TeAppendToBlock(TEBLOCK& block, TENODE& chain);     // behind the text it has
TENODE* TeDetachFromBlocks(TEINSTANCE& te,
                           TEBLOCK& block); // answers the text, which no block shows
void TeReleaseBlockContent(TEINSTANCE& te, TEBLOCK& block); // frees the text of the chain

// ---- links ----
void TeRenumberChain(TEBLOCK& block);
bool TeChainHasBlock(const TEBLOCK& block, const TEBLOCK& other);
void TeTakeOutOfChain(TEINSTANCE& te,
                      TEBLOCK& block); // without its text; the nodes that it showed are marked

// The blocks of the second chain come right behind the first block, and its text behind all text of
// the first. TE_ERR_LINK unless `second` begins another chain.
TESTATUS TeLinkChains(TEINSTANCE& te, TEBLOCK& first, TEBLOCK& second);
// Cuts a chain before a block, which takes the text from its first line on.
void TeCutChain(TEINSTANCE& te, TEBLOCK& second);

// TE_ERR_ARG for a pair of directions that no text has.
TESTATUS TeSetChainMode(TEBLOCK& block, TEMODE mode);
