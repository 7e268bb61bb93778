// Lays one paragraph out into lines, through as many blocks of the chain as it takes.
#pragma once

#include "textengine/engine_types.h"
#include "textengine/layout/line_flow.h"

struct TEINSTANCE;

// The block is open for layout, and so is the one that it is afterwards.
void TeLayoutParagraph(TEINSTANCE& te, TENODE& node, TEBLOCK*& block, TEFLOWSTATE& state);
