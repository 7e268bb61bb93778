// What the bytes of texts mean, for rooms that need more than the calls of platform.h.
#pragma once

#include <cstdint>

int CodePage(); // the system's

// Fonts of Greek, Russian and some other character sets have a code page of their own, without
// letters of two bytes.
bool HasOwnCodePage(uint8_t characterSet);

// The Unicode value of a byte, or of lead x 256 + trail, in a font of the character set. What its
// own code page lacks means the same as in the system's; 0 where that has no such character either.
uint32_t UnicodeOfCharacter(uint32_t character, uint8_t characterSet);

// The sign that the font Symbol has for a byte; 0 for none.
uint32_t UnicodeOfSymbol(uint32_t character);
