/*
 * Pins down how single character codes are classed, in tables of plain numbers: which letters swap
 * their case, what counts as part of a word, where a line must not break and what control codes
 * turn into. No engine instance is needed, since the functions take nothing but a code.
 */
#include "textengine/content/character_classes.h"
#include "textengine/content/character_codes.h"

#include <gtest/gtest.h>

TEST(CharacterClasses, LettersChangeTheirCase)
{
    const struct {
        uint16_t code, toggled;
    } cases[] = {{'a', 'A'}, {'Z', 'z'}, {'1', '1'}, {233, 201}, {201, 233},
                 {223, 255}, {255, 223}, {215, 215}, {247, 247}, {300, 300}};
    // 215 and 247 lie 32 apart like the pairs around them, yet must stay as they are; so must 300,
    // which does not fit into one byte.
    for (const auto& test : cases)
        EXPECT_EQ(TeToggleCase(test.code), test.toggled) << test.code;
    EXPECT_EQ(TeCharLower(201), 233);
    EXPECT_EQ(TeCharUpper(233), 201);
}

TEST(CharacterClasses, WordsAreLettersDigitsAndDoubleBytes)
{
    for (const int code : {int('a'), int('5'), 24, 200, 256})
        EXPECT_TRUE(TeIsWordChar(uint16_t(code)));
    for (const int code : {0, 16, int(' '), int('-'), 23, 160})
        EXPECT_FALSE(TeIsWordChar(uint16_t(code)));
}

TEST(CharacterClasses, LinesKeepBracketsWithWhatTheyHold)
{
    // The lead byte of a double-byte code stands in the low half: 0x7581 is the byte 0x81 followed
    // by 0x75.
    const uint16_t openingBracket = 0x7581, closingBracket = 0x7681, fullStop = 0x4281;
    for (const uint16_t code : {uint16_t('('), openingBracket}) {
        EXPECT_TRUE(TeNoBreakAfter(code));
        EXPECT_FALSE(TeNoBreakBefore(code));
    }
    for (const uint16_t code : {uint16_t('.'), closingBracket, fullStop}) {
        EXPECT_TRUE(TeNoBreakBefore(code));
        EXPECT_FALSE(TeNoBreakAfter(code));
    }
}

TEST(CharacterCodes, ControlCodesGetTheirMeaning)
{
    const struct {
        uint16_t code, normalized, displayed;
    } cases[] = {{3, 5, 3},      {13, 5, 13},     {8, 6, ' '},    {9, 9, ' '},
                 {12, '.', 12},  {16, 16, 16},    {18, 18, 18},   {27, 27, 27},
                 {26, '.', '-'}, {' ', ' ', ' '}, {'a', 'a', 'a'}};
    // Both functions get the raw code, not each other's result: 26 is normalized to '.' but
    // displayed as '-'.
    for (const auto& test : cases) {
        EXPECT_EQ(TeNormalizeChar(test.code), test.normalized) << test.code;
        EXPECT_EQ(TeDisplayCode(test.code), test.displayed) << test.code;
    }
}
