// Where the next line goes: in a rectangle, in one that grows with its text, or in a region, whose
// holes may put several places on one baseline.
#pragma once

#include "textengine/engine_types.h"

struct TEINSTANCE;

struct TEFLOWSTATE { // of one block's layout
    int32_t lastBaseline = TE_START + 1;
    int32_t baselineAbove = TE_START; // of the line above that one
    int32_t nextX = TE_START;         // of the next place on that baseline
    int32_t continueX = TE_START;     // where the search for the line's place begins

    bool IsBehindHole() const { return continueX != TE_START && continueX != TE_END; }
};

int32_t TeLowestBaseline(const TEBLOCK& block);

// Behind a hole, letters that are higher than those before it have their baseline further down, off
// the line above.
int32_t TeKeepOffLineAbove(const TEFLOWSTATE& state, int32_t baseline, const TELINESLOT& letters);

void TeBeginBlockLayout(TEINSTANCE& te, TEBLOCK& block, TEFLOWSTATE& state);
// The slot comes with the baseline of the line before, or with the one that the line should have,
// and with the extents of the line. False when the block has no room for it. To try again is to
// look for another place for the same line, which has become taller.
bool TeNextLineSlot(TEINSTANCE& te, const TEBLOCK& block, TELINESLOT& slot, TEBREAKKIND lastKind,
                    bool tryAgain, TEFLOWSTATE& state);
void TeEndBlockLayout(TEINSTANCE& te, TEBLOCK& block); // sizes that follow the text, and the fit

// A place of at least this width in a region, at or below a point. It is looked for in steps of a
// line height.
struct TEROOM {
    int64_t x = 0, y = 0;
    int64_t width = 0, height = 0; // wanted, then found; width 0: there is none
};
TEROOM TeRegionLineSlot(const TEREGION& region, TEROOM wanted, int64_t step);
