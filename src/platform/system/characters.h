// The code page of all texts, for rooms that need more than the calls of platform.h.
#pragma once

#include <cstdint>

int CodePage();

// The Unicode value of a byte, or of lead x 256 + trail; 0 when the code page has no such
// character.
uint32_t UnicodeOfCharacter(uint32_t character);
