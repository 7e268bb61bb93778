// Advances of characters in the measuring style.
#pragma once

#include <cstdint>

struct TEINSTANCE;

int32_t TeCharWidth(TEINSTANCE& te, uint16_t code); // tracking included, unless it has no width
int32_t TeHangWidth(TEINSTANCE& te, uint16_t code); // without tracking; 0 for double-byte codes
int32_t TeEmToUnits(int32_t fontSize, int32_t thousandths);
