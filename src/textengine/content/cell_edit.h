// Characters typed into a node and taken out of it, and nodes that are split, copied and joined.
#pragma once

#include "textengine/engine_types.h"

#include <span>

struct TEINSTANCE;

// Whoever splits and joins nodes numbers them afterwards.
// What stands behind the position moves into a new node, which is answered.
TENODE& TeSplitNode(TEINSTANCE& te, TENODE& node, int32_t position);
TENODE& TeCopyNodeRange(TEINSTANCE& te, const TENODE& node, int32_t from, int32_t to);
// Answers the node before, which has taken the text, or null when the two don't belong together.
// The text takes the paragraph format of that before it, if there is any.
TENODE* TeJoinWithPrevious(TEINSTANCE& te, TENODE& node, bool checkIds, int32_t& joinPosition);
void TeUnifyParaFormat(TEINSTANCE& te, TENODE& node);

void TeDeleteCells(TENODE& node, int32_t from, int32_t to); // the runs stay as they are
void TeInsertCells(TENODE& node, std::span<const TECELL> cells, int32_t position);

// Carries out one typed character or deletion and answers how far the caret moves.
int32_t TeApplyCellEdit(TEINSTANCE& te, TENODE& node, int32_t position, TEEDITCMD& command);
void TeChangeCase(TENODE& node, int32_t from, int32_t to, int mode);
