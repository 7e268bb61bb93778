// Advances of characters in the measuring style.
#pragma once

#include "textengine/engine_types.h"

struct TEINSTANCE;

int32_t TeCharWidth(TEINSTANCE& te, uint16_t code); // tracking included, unless it has no width
int32_t TeHangWidth(TEINSTANCE& te, uint16_t code); // without tracking; 0 for double-byte codes
int32_t TeEmToUnits(int32_t fontSize, int32_t thousandths);

// The advance of a cell of a finished line. Letters move apart by the line's letter spacing, unless
// a space follows.
int64_t TeSpacedWidth(const TECELL& cell, const TECELL& next, int32_t fontSize,
                      int32_t letterSpacing);
