// Lays one paragraph out into lines, through as many blocks of the chain as it takes.
#pragma once

#include "textengine/engine_types.h"
#include "textengine/layout/line_flow.h"

struct TEINSTANCE;

// `previous` is the last line of the paragraph before, null at the start of a text. Its block is
// open for layout, and so is the block that the call leaves in `block`.
void TeLayoutParagraph(TEINSTANCE& te, TENODE& node, TELINE* previous, TEBLOCK*& block,
                       TEFLOWSTATE& state);

// The baseline that a paragraph gets behind another one, whose last line this is, if nothing is in
// its way.
int32_t TeParagraphTop(TEINSTANCE& te, const TELINE& previous, const TENODE& node);
