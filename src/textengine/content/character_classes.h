// What kinds of characters there are. Codes of 256 and above are double-byte characters: they are
// parts of words and have no case.
#pragma once

#include <cstdint>

enum : uint16_t { // class bits
    TE_CC_ASCII = 0x0001,
    TE_CC_BLANK = 0x0002,
    TE_CC_PUNCT = 0x0004,
    TE_CC_DIGIT = 0x0008,
    TE_CC_LETTER = 0x0010,
    TE_CC_GRAVE = 0x0020,
    TE_CC_SYMBOL = 0x0040,
    TE_CC_LOWER = 0x0080,
    TE_CC_UPPER = 0x0100,
    TE_CC_OPEN = 0x0400,  // no line ends behind it
    TE_CC_CLOSE = 0x0800, // no line begins with it
    TE_CC_BRACKET = 0x1000,
    TE_CC_JOIN = 0x2000,
    TE_CC_CODE16 = 0x4000,
    TE_CC_WORD = TE_CC_LETTER | TE_CC_DIGIT | TE_CC_JOIN,
    TE_CC_VISIBLE = 0x407C,
};

uint16_t TeCharClass(uint16_t code); // 0 for double-byte codes
bool TeIsWordChar(uint16_t code);

// The system's letters, in its code page; of a double-byte code the low byte counts.
bool TeIsCharAlpha(uint16_t code);
bool TeIsCharLower(uint16_t code);
bool TeIsCharUpper(uint16_t code);
uint16_t TeCharLower(uint16_t code);
uint16_t TeCharUpper(uint16_t code);
uint16_t TeToggleCase(uint16_t code);
