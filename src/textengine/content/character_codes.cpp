#include "textengine/content/character_codes.h"

#include "textengine/content/character_classes.h"

#include <algorithm>
#include <iterator>

namespace
{

// Characters as the code page has them, the lead byte first.
constexpr uint16_t kOpeningCharacters[] = {
    0x8165, 0x8167, // single and double quotation marks
    0x8169, 0x816B, 0x816D, 0x816F, 0x8171, 0x8173, 0x8175, 0x8177, 0x8179, // brackets
};
constexpr uint16_t kClosingCharacters[] = {
    0x8141, 0x8142,                                                         // comma and full stop
    0x8166, 0x8168,                                                         // quotation marks
    0x816A, 0x816C, 0x816E, 0x8170, 0x8172, 0x8174, 0x8176, 0x8178, 0x817A, // brackets
};

template <size_t COUNT> bool Contains(const uint16_t (&characters)[COUNT], uint16_t code)
{
    const uint16_t leadFirst = uint16_t(code << 8 | code >> 8);
    return std::find(characters, std::end(characters), leadFirst) != std::end(characters);
}

} // namespace

uint16_t TeNormalizeChar(uint16_t code)
{
    switch (code) {
    case 3:
    case 13:
        return 5; // the end of a paragraph
    case 8:
        return 6; // backspace
    case TE_CH_TAB:
    case TE_CH_LINEBREAK:
    case 14: // the place of a paragraph's object
    case TE_CH_MARKER:
    case TE_CH_PARAGRAPH:
    case TE_CH_SOFTHYPHEN:
        return code;
    default:
        return code < 32 ? '.' : code;
    }
}

bool TeNoBreakAfter(uint16_t code)
{
    return code < 256 ? TeCharClass(code) & TE_CC_OPEN : Contains(kOpeningCharacters, code);
}

bool TeNoBreakBefore(uint16_t code)
{
    return code < 256 ? TeCharClass(code) & TE_CC_CLOSE : Contains(kClosingCharacters, code);
}
