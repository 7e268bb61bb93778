// Text spliced, deleted, restyled. Every call marks what it changed for the next layout.
#pragma once

#include "textengine/engine_types.h"

struct TEINSTANCE;

// A copy of a chain of two or more nodes goes in at a position; node and position then tell its
// end. The nodes must be numbered afterwards.
void TeSpliceChain(TEINSTANCE& te, TENODE*& node, const TENODE& chain, int32_t& position);
void TeMergeNodeText(TEINSTANCE& te, TENODE& target, const TENODE& source, int32_t& position);
bool TeDeleteNodeRange(TEINSTANCE& te, TENODE& node, int32_t from, int32_t to); // true: it is empty
void TeSetNodeRunValue(TEINSTANCE& te, TENODE& node, int32_t from, int32_t to, TESTYLE* value);
void TeChangeNodeCase(TEINSTANCE& te, TENODE& node, int32_t from, int32_t to, int mode);
