// From the nodes of a text to the lines that show them, through all blocks of the chain.
#pragma once

#include "textengine/engine_types.h"

struct TEINSTANCE;

TELINE* TeFirstLineFrom(const TENODE& node, TEBLOCK*& block); // from this block on
TELINE* TeNodeEndLine(const TENODE& node);                    // the one that ends the paragraph
TELINE* TeNodeLastLine(const TENODE& node);                   // the last one laid out
TENODE* TeLastLaidOutNode(TENODE* node);
TENODE* TePrevLaidOutNode(TENODE* node); // this node counts
TELINE* TeChainLastLine(TENODE* node);
TELINE* TeLineAtPosition(const TENODE& node, int32_t position);

// Frees the lines behind `fromLine` (null: all), except those that lie before `block`.
void TeDropNodeLines(TEINSTANCE& te, TENODE& node, TELINE* fromLine, const TEBLOCK* block);
void TeMarkLinesInRange(TENODE& node, int32_t from, int32_t to); // to be painted again
