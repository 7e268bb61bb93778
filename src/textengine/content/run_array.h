// Which run value the characters of a node have. Positions lie between characters: the value at a
// position is that of the character before it, so that typed text looks like what it follows.
#pragma once

#include "textengine/engine_types.h"

#include <span>
#include <vector>

size_t TeRunsFind(const TERUNARRAY& runs, int32_t position);         // index of the run
TESTYLE* TeRunArrayLookup(const TERUNARRAY& runs, int32_t position); // null for an empty array

void TeRunsSetRange(TERUNARRAY& runs, int32_t length, int32_t start, int32_t end, TESTYLE* value);
void TeRunsDeleteRange(TERUNARRAY& runs, int32_t newLength, int32_t start, int32_t end);
void TeRunsInsert(TERUNARRAY& runs, int32_t length, std::span<const TERUN> inserted,
                  int32_t insertedLength, int32_t at);
void TeRunsShift(TERUNARRAY& runs, int32_t from, int32_t delta);
void TeRunsNormalize(TERUNARRAY& runs, int32_t length); // no empty run, no equal neighbours
TERUNARRAY TeRunsExtract(const TERUNARRAY& runs, int32_t start, int32_t end);

TESTYLE* TeNodeFirstRunValue(const TENODE& node);
TESTYLE* TeNodeRunValue(const TENODE& node, int32_t position);
TESTYLE* TeNodeLastRunValue(const TENODE& node);
bool TeNodeHasRunValue(const TENODE& node, const TESTYLE* value);

// ---- sets of run values, and lists of ranges; TE_START and TE_END stand for the node's ends ----
void TeAddToStyleSet(std::vector<TESTYLE*>& set, TESTYLE* value); // once
void TeAddRangeToStyleSet(std::vector<TESTYLE*>& set, const TENODE& node, int32_t from, int32_t to);
void TeAddNodeToStyleSet(std::vector<TESTYLE*>& set, const TENODE& node);
void TeAddNodeStyleChanges(std::vector<TESTYLECHANGE>& changes, TENODE& chain, const TENODE& node,
                           int32_t from, int32_t to);
