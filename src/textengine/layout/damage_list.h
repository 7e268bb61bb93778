// What changed on the page: blocks collect rectangles, and the list tells them to the host.
#pragma once

#include "textengine/arithmetic.h"

struct TEINSTANCE;

inline void TeAddBlockDamage(TEBLOCK& block, const TERECT& rect)
{
    block.damageRect = TeRectUnion(block.damageRect, rect);
    block.flags |= TE_BLOCK_DAMAGED;
}

const TERECT& TeTextBounds(TEBLOCK& block); // of the lines as shown, each at least 1 wide
// A line has left one place (or none, when it is empty) for another. Only when it lay at an edge of
// the text bounds, and doesn't any more, must all lines be asked again.
void TeMoveInBounds(TEBLOCK& block, const TERECT& before, const TERECT& now);
void TeAddDamage(TEINSTANCE& te, TEBLOCK& block); // an entry; the block's rectangles start anew
void TeListDamagedBlocks(TEINSTANCE& te, TEBLOCK& chain); // entries for all with TE_BLOCK_DAMAGED
// Tells in a block's entry which of its lines an edit touched.
void TeSetDamageExtra(TEINSTANCE& te, const TELINE& first, const TELINE& last);
