#include "engine/text/letter_case.h"

#include <gtest/gtest.h>

TEST(LetterCase, GoesByTheCharacterSet)
{
    const struct {
        uint8_t charSet, small, capital;
    } cases[] = {
        {0, 'a', 'A'},     {0, 0xE9, 0xC9},   {161, 0xDC, 0xA2}, {161, 0xF2, 0xD3},
        {162, 'i', 0xDD},  {162, 0xFD, 'I'},  {162, 0xFE, 0xDE}, {186, 0xBF, 0xAF},
        {204, 0xB8, 0xA8}, {204, 0xF7, 0xD7}, {204, 0xFF, 0xDF}, {238, 0x9F, 0x8F},
        {238, 0xB9, 0xA5}, {161, 0xE0, 0xDB},
    };
    for (const auto& [charSet, small, capital] : cases) {
        SCOPED_TRACE(testing::Message() << int(charSet) << " " << int(small));
        EXPECT_EQ(FontCapitalOf(small, charSet), capital);
        EXPECT_EQ(FontCapitalOf(capital, charSet), capital);
        EXPECT_TRUE(FontIsCapital(capital, charSet));
        EXPECT_FALSE(FontIsCapital(small, charSet));
    }
    EXPECT_FALSE(FontIsCapital('1', 204));
    EXPECT_FALSE(FontIsCapital(0xDF, 0));      // a small letter alone
    EXPECT_EQ(FontCapitalOf(0xE5, 2), 0xE5);   // a sum, and no sign in its place
    EXPECT_EQ(FontCapitalOf(0xE0, 177), 0xE0); // Hebrew has small letters only in foreign words
}
