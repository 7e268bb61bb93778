/*
 * Checks FontCapitalOf, FontIsCapital and FontIsLetter against small tables of bytes, each read
 * under a charset number. Pairs of a small letter and its capital have to agree in all three
 * functions, while bytes without a second case have to come back unchanged. The bytes above 0x7F
 * matter here, since the same byte changes its meaning with the charset.
 */
#include "engine/text/letter_case.h"

#include <gtest/gtest.h>
#include <string_view>

TEST(LetterCase, GoesByTheCharacterSet)
{
    // Under 162 'i' goes to 0xDD and 0xFD goes to 'I', so the plain ASCII pair doesn't hold there.
    const struct {
        uint8_t charSet, small, capital;
    } cases[] = {
        {0, 'a', 'A'},     {0, 0xE9, 0xC9},   {161, 0xDC, 0xA2}, {161, 0xF2, 0xD3},
        {162, 'i', 0xDD},  {162, 0xFD, 'I'},  {162, 0xFE, 0xDE}, {186, 0xBF, 0xAF},
        {204, 0xB8, 0xA8}, {204, 0xF7, 0xD7}, {204, 0xFF, 0xDF}, {238, 0x9F, 0x8F},
        {238, 0xB9, 0xA5}, {161, 0xE0, 0xDB}, {163, 0xF5, 0xD5},
    };
    for (const auto& [charSet, small, capital] : cases) {
        SCOPED_TRACE(testing::Message() << int(charSet) << " " << int(small));
        EXPECT_EQ(FontCapitalOf(small, charSet), capital);
        // A capital maps to itself, so applying the function twice changes nothing more.
        EXPECT_EQ(FontCapitalOf(capital, charSet), capital);
        EXPECT_TRUE(FontIsCapital(capital, charSet));
        EXPECT_FALSE(FontIsCapital(small, charSet));
        EXPECT_TRUE(FontIsLetter(small, charSet) && FontIsLetter(capital, charSet));
    }
    EXPECT_TRUE(FontIsLetter(0xBB, 222)); // Thai
    for (const uint8_t charSet : {0, 161, 177, 204, 238})
        EXPECT_FALSE(FontIsLetter(0xBB, charSet)) << int(charSet); // a quotation mark
    EXPECT_FALSE(FontIsCapital('1', 204));
    EXPECT_FALSE(FontIsCapital(0xDF, 0)); // a small letter alone

    for (const uint8_t accent : {0xCC, 0xD2, 0xDE, 0xEC, 0xF2}) { // follow Vietnamese letters
        EXPECT_EQ(FontCapitalOf(accent, 163), accent);
        EXPECT_TRUE(FontIsCapital(accent, 163)) << "all are of one size";
    }

    const struct {
        uint8_t charSet;
        std::string_view letters;
    } caseless[] = {
        {2, "Aa\xC5\xE5"},     // signs, such as a sum
        {163, "\xFE"},         // the Vietnamese currency
        {177, "\xC0\xE0"},     // Hebrew
        {178, "\xC7\xE1"},     // Arabic
        {186, "\x8E\x9E\xFF"}, // Baltic accents
        {222, "\xA1\xC1\xE1"}, // Thai
        {238, "\xFF"},         // a dot above
    };
    for (const auto& [charSet, letters] : caseless) {
        for (const char byte : letters) {
            // Where char is signed, 0xC5 arrives as -59; the cast brings back 197 for the
            // comparison and the trace.
            const auto letter = uint8_t(byte);
            SCOPED_TRACE(testing::Message() << int(charSet) << " " << int(letter));
            EXPECT_EQ(FontCapitalOf(letter, charSet), letter);
            EXPECT_FALSE(FontIsCapital(letter, charSet)); // all are of one size
        }
    }
}
