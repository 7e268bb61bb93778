// What changed on the page: blocks collect rectangles, and the list tells them to the host.
#pragma once

#include "textengine/arithmetic.h"

struct TEINSTANCE;

inline void TeAddBlockDamage(TEBLOCK& block, const TERECT& rect)
{
    block.damageRect = TeRectUnion(block.damageRect, rect);
    block.flags |= TE_BLOCK_DAMAGED;
}

TERECT TeTextBounds(const TEBLOCK& block);        // of the lines as shown, each at least 1 wide
void TeAddDamage(TEINSTANCE& te, TEBLOCK& block); // an entry; the block's rectangles start anew
void TeListDamagedBlocks(TEINSTANCE& te, TEBLOCK& chain); // entries for all with TE_BLOCK_DAMAGED
// Tells in a block's entry which of its lines an edit touched, counted from 1.
void TeSetDamageExtra(TEINSTANCE& te, const TEBLOCK& block, int32_t firstLine, int32_t lastLine);
