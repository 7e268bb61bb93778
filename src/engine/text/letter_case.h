// Letters and their capitals as the character set of a font has them.
#pragma once

#include <cstdint>

bool FontIsLetter(uint8_t character, uint8_t charSet);
bool FontIsCapital(uint8_t letter, uint8_t charSet);
uint8_t FontCapitalOf(uint8_t letter, uint8_t charSet); // the letter itself where there is none
