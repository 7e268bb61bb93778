// Text helpers: decimal digits, printing, path names, and characters of two bytes.
#include "platform/platform.h"

#include <gtest/gtest.h>

#include <cfloat>
#include <cmath>
#include <string>

namespace
{

// Sets the code page for the whole process while an object of this type lives. The destructor also
// runs when an ASSERT leaves the test early, so later tests find 1252 again. It sets that number
// and not the previous one, so objects must not be nested.
struct JapaneseTexts {
    JapaneseTexts() { SetCodePage(932); }
    ~JapaneseTexts() { SetCodePage(1252); }
};

} // namespace

TEST(Characters, DigitsRoundExactTiesUp)
{
    // The point says where the decimal point stands in relation to the digits: 9.5 to one digit is
    // "1" with 2, which reads as 10. Requests for 0 and 99 digits are held to 1 and 18.
    const struct {
        double value;
        int digits;
        const char* text;
        int point;
    } cases[] = {
        {0.5, 1, "5", 0},
        {2.5, 1, "3", 1},                     // a tie
        {0.125, 2, "13", 0},                  // a tie
        {2.675, 3, "267", 1},                 // really 2.674999999999999822...
        {2.345, 3, "235", 1},                 // really 2.345000000000000195...
        {8.17388, 16, "8173880000000000", 1}, // ...000478, with one digit more a false tie
        {9.5, 1, "1", 2},                     // a tie that carries through all digits
        {99.5, 2, "10", 3},
        {999999.5, 6, "100000", 7},
        {1.000003814697265625, 18, "100000381469726563", 1}, // nineteen digits, a tie
        {0.1, 18, "100000000000000006", 0},
        {1e22, 5, "10000", 23},
        {DBL_MAX, 4, "1798", 309},
        {DBL_TRUE_MIN, 3, "494", -323},
        {0, 4, "0000", 0},
        {INFINITY, 2, "00", 0},
        {3, 0, "3", 1},
        {3, 99, "300000000000000000", 1},
    };
    for (const auto& test : cases) {
        // Rounding goes by magnitude, so -2.5 also gives "3" and only the sign differs. Negative
        // zero is not below 0 and must report no sign.
        for (const double value : {test.value, -test.value}) {
            // The odd starting values would show up if the call left either one unset.
            int point = 99, sign = 99;
            EXPECT_STREQ(_ecvt(value, test.digits, &point, &sign), test.text) << value;
            EXPECT_EQ(point, test.point) << value;
            EXPECT_EQ(sign, value < 0) << value;
        }
    }
}

TEST(Characters, FieldsArePrintedWithinBounds)
{
    char text[1025];
    // Zero padding counts the sign as part of the width: -42 in five places is "-0042".
    EXPECT_EQ(wsprintfA(text, "%d %5i|%-5u|%05ld %x %04lX", -7, 42, 42, -42, 255, 0xABC), 28);
    EXPECT_STREQ(text, "-7    42|42   |-0042 ff 0ABC");
    wsprintfA(text, "%c%s|%6s|%-6s|%.2s|%.3d|100%%", 'A', "bc", "de", "fg", "hij", 5);
    EXPECT_STREQ(text, "Abc|    de|fg    |hi|005|100%");

    // The call may fill 1024 bytes including the closing zero, so this byte just behind them must
    // keep its 'x' through the long text, the huge width and the long format.
    text[1024] = 'x';
    const std::string longText(3000, 'y');
    EXPECT_LE(wsprintfA(text, "%s%d", longText.c_str(), 12345), 1024);
    EXPECT_LE(wsprintfA(text, "%999999999999d%d", 1, 2), 1024);
    EXPECT_LE(wsprintfA(text, longText.c_str()), 1024);
    EXPECT_EQ(text[1024], 'x');
    // A percent sign at the very end has nothing to introduce and is dropped.
    EXPECT_EQ(wsprintfA(text, "50%"), 2);
}

TEST(Characters, StepsGoByTheCodePage)
{
    const char text[] = "a\x83\x5C\xB1\x83"; // a letter, a pair, a single one, a lead byte alone
    EXPECT_EQ(CharNextA(text + 1), text + 2);
    EXPECT_EQ(IsDBCSLeadByte(0x83), 0);

    const JapaneseTexts japanese;
    std::string steps;
    for (const char* at = text; *at; at = CharNextA(at)) {
        steps += std::to_string(CharNextA(at) - at);
    }
    // The steps are the letter, the pair, the single byte and the lone lead byte. The last must
    // count 1, since a step of 2 would jump over the closing zero.
    EXPECT_EQ(steps, "1211");
    EXPECT_EQ(CharNextA(text + 5), text + 5);
    std::string leads;
    for (int byte = 0; byte < 256; ++byte) {
        // Notes each byte whose answer differs from that of the byte before it; byte 0 is compared
        // with 255. The list reads as two ranges of lead bytes, 129 to 159 and 224 to 252.
        if (!IsDBCSLeadByte(uint8_t(byte)) != !IsDBCSLeadByte(uint8_t(byte - 1))) {
            leads += std::to_string(byte) + ' ';
        }
    }
    EXPECT_EQ(leads, "129 160 224 253 ");
}

TEST(Characters, LettersHaveTheCaseOfTheCodePage)
{
    // Dotted letters and such; a small letter without a capital; signs among the letters.
    char text[] = "aZ1\xE4\xC9\x9A\x9F\xDF\xF7\xD7";
    EXPECT_STREQ(CharUpperA(text), "AZ1\xC4\xC9\x8A\x9F\xDF\xF7\xD7");
    // This starts from the capitals made in place above, so 0x9F, which stayed as it was there,
    // now turns into 0xFF.
    EXPECT_STREQ(CharLowerA(text), "az1\xE4\xE9\x9A\xFF\xDF\xF7\xD7");
    int capitals = 0, small = 0, letters = 0, words = 0;
    for (int byte = 0; byte < 256; ++byte) {
        capitals += IsCharUpperA(uint8_t(byte));
        small += IsCharLowerA(uint8_t(byte));
        letters += IsCharAlphaA(uint8_t(byte));
        words += IsCharAlphaNumericA(uint8_t(byte));
    }
    // Besides A to Z there are 30 from 0xC0 to 0xDE, leaving out the sign 0xD7, and 4 between 0x80
    // and 0x9F. The small letters have 5 more without a capital in this code page, such as 0xDF.
    EXPECT_EQ(capitals, 26 + 30 + 4);
    EXPECT_EQ(small, 26 + 30 + 4 + 5);
    EXPECT_EQ(letters, capitals + small);
    EXPECT_EQ(words, letters + 10);

    const JapaneseTexts japanese;
    char pairs[] = "a\x83\x61\xE4"; // a pair whose second byte is a letter, and a lead byte alone
    // The 0x61 belongs to the pair and must not become 0x41. The lone 0xE4 stays too, although it
    // is a small letter under 1252.
    EXPECT_STREQ(CharUpperA(pairs), "A\x83\x61\xE4");
}

TEST(Characters, PathsAreSplit)
{
    const struct {
        const char *path, *parts;
    } cases[] = {
        {"C:\\a.b\\c.tar.gz", "C:|\\a.b\\|c.tar|.gz"},
        {"/usr/lib/x", "|/usr/lib/|x|"},
        {"a/b\\.profile", "|a/b\\||.profile"},
        {"name.", "||name|."},
        {"9:x", "||9:x|"},
        {"folder.d/", "|folder.d/||"},
        {"", "|||"},
        {"x\\\x83\x5C.dat", "|x\\|\x83\x5C|.dat"}, // the pair's second byte is no separator
    };
    const JapaneseTexts japanese;
    for (const auto& test : cases) {
        char drive[20], folder[20], name[20], extension[20];
        _splitpath(test.path, drive, folder, name, extension);
        EXPECT_EQ(std::string(drive) + '|' + folder + '|' + name + '|' + extension, test.parts);
        // A caller may pass null for parts it does not want.
        _splitpath(test.path, nullptr, nullptr, name, nullptr);
    }
}

TEST(Characters, TextsAreComparedAndCopied)
{
    EXPECT_EQ(_stricmp("Arial", "aRIAL"), 0);
    EXPECT_LT(_stricmp("Arial", "Arial Black"), 0);
    EXPECT_GT(_stricmp("b", "A"), 0);
    // This comparison folds the case of plain letters only, so these two differ although
    // CharUpperA turns one into the other.
    EXPECT_NE(_stricmp("\xC4", "\xE4"), 0);
    EXPECT_NE(lstrcmpA("a", "A"), 0);
    char text[8] = "1234567";
    // The size of 4 includes the closing zero: three letters are copied and what follows stays.
    // With a size of 0 below, nothing is written, not even the zero.
    EXPECT_EQ(lstrcpynA(text, "abcdef", 4), text);
    EXPECT_STREQ(text, "abc");
    EXPECT_EQ(text[4], '5');
    lstrcpynA(text, "xyz", 0);
    EXPECT_STREQ(text, "abc");
}
