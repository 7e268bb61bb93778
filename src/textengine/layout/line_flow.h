// Where the next line goes: in a rectangle, in one that grows with its text, or in a region, whose
// holes may put several places on one baseline.
#pragma once

#include "textengine/engine_types.h"

struct TEINSTANCE;

struct TEFLOWSTATE { // of one block's layout
    const TEREGION* region = nullptr; // that of the block
    int32_t previousTop = 0;
    int32_t previousBaseline = TE_START;
    int32_t lastBaseline = TE_START + 1;
    int32_t continueX = 0;
    int32_t lastRight = TE_START;
};

void TeBeginBlockLayout(TEINSTANCE& te, TEBLOCK& block, const TELINE* previous, TEFLOWSTATE& state);
bool TeNextLineSlot(TEINSTANCE& te, const TEBLOCK& block, TELINESLOT& slot, TEBREAKKIND lastKind,
                    bool retry, TEFLOWSTATE& state);
void TeEndBlockLayout(TEINSTANCE& te, TEBLOCK& block, TEFLOWSTATE& state);
