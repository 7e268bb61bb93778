// Moves the lines of a block to its middle or bottom, or spreads them over its height.
#pragma once

struct TEBLOCK;
struct TEINSTANCE;

void TeFitBlock(TEINSTANCE& te, TEBLOCK& block);
