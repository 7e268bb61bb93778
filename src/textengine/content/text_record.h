// Texts as bytes with runs.
#pragma once

#include "textengine/engine_types.h"

struct TEINSTANCE;

TETEXTREC TeChainText(const TENODE* chain); // every node ends with the byte 18
TENODE& TeBuildChain(TEINSTANCE& te, const TETEXTREC& text);
// Fills the nodes of a chain anew, adds some or frees those left over, and answers the first.
TENODE& TeRefillChain(TEINSTANCE& te, TENODE* chain, const TETEXTREC& text);
