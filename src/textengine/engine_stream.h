// Texts in the engine's own form: blocks, nodes with their characters and runs, and a closing mark.
// Objects name each other by number; styles are the host's, which stores them elsewhere and gives
// them references.
#pragma once

#include "textengine/engine_types.h"

struct TEINSTANCE;

// ---- writing: everything gets its number first ----
TESTATUS TePrepareWrite(TEINSTANCE& te, TEBLOCK& block); // its text, too, when it begins the chain
TESTATUS TePrepareWrite(TEINSTANCE& te, TENODE& chain);
TESTATUS TeWriteBlock(TEINSTANCE& te, TEBLOCK& block);
TESTATUS TeWriteNodes(TEINSTANCE& te, const TENODE& chain);

// ---- reading: into te.reading, which must be there ----
TESTATUS TeReadBlockRecord(TEINSTANCE& te, TEFRAME* hostValue, TEBLOCK*& block);
TESTATUS TeReadNodes(TEINSTANCE& te, TENODE*& chain);
void TeResolveStyles(TEINSTANCE& te, TEBLOCK& block); // of its text, too
void TeResolveStyles(TEINSTANCE& te, TENODE& chain);
void TeLinkBlocksRead(TEINSTANCE& te); // as they were, and ends the reading
void TeFreeAllRead(TEINSTANCE& te);    // and ends the reading
