// Blocks linked into chains, and the text that a chain shares. These calls change links, content
// and marks; whoever makes them lays the chains out afterwards.
#pragma once

#include "textengine/engine_types.h"

struct TEINSTANCE;

void TeSetChainContent(TEBLOCK& block, TENODE* content); // in every block of the chain
void TeRenumberChain(TEBLOCK& block);
bool TeChainHasBlock(const TEBLOCK& block, const TEBLOCK& other);
void TeReleaseBlockContent(TEINSTANCE& te, TEBLOCK& block);          // frees the text of the chain
void TeAppendToBlock(TEINSTANCE& te, TEBLOCK& block, TENODE& chain); // behind the text it has
