// Strokes of letters whose font has hints for rows only, as DejaVu Sans Condensed and Liberation 2.
// Fonts with hints for columns do the same by themselves.
#include "drawn_letter.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <vector>

namespace
{

// The widths of the strokes in a row, from left to right.
std::vector<int> StrokesOf(const std::string& row)
{
    std::vector<int> strokes;
    // Starting as if a gap came before the row lets ink in the first pixel open a stroke: "##.#"
    // gives 2 and 1. A row without ink gives an empty list, so callers that take [0] need ink in
    // their row.
    char last = '.';
    for (const char pixel : row) {
        if (pixel == '#' && last != '#') strokes.push_back(0);
        if (pixel == '#') ++strokes.back();
        last = pixel;
    }
    return strokes;
}

constexpr const char* kFaces[] = {"Liberation Sans", "Liberation Serif", "DejaVu Sans Condensed"};

} // namespace

TEST(StemFitting, UprightStrokesAreEquallyWide)
{
    for (const char* const face : kFaces) {
        for (int em = 10; em <= 32; ++em) {
            const bool isSmall = em <= 24; // the strokes of larger letters may differ a little
            // A width of 0 asks for the natural shape, the other value stretches the letter: an em
            // of 10 gets an average width of 6, one of 24 gets 14. Above 24 both values are 0.
            for (const int stretched : {0, isSmall ? em * 3 / 5 : 0}) {
                SCOPED_TRACE(testing::Message() << face << em << ' ' << stretched);
                LOGFONTA record = FontRecord(face, -em);
                record.lfWidth = stretched;
                // These letters have an upright stem at their left. Small letters and capitals are
                // compared among themselves, as the stems of capitals may be wider.
                for (const std::string letters : {"lhnmrik", "HPRKF"}) {
                    std::vector<int> widths;
                    for (const char letter : letters) {
                        const std::vector<std::string> rows = DrawLetter(letter, record);
                        // Going up em / 8 rows from the lowest one, 1 at an em of 10 and 4 at 32,
                        // avoids the serifs at the foot, which would count as part of the stem.
                        // The first stroke in that row is the left stem.
                        widths.push_back(StrokesOf(rows[rows.size() - 1 - size_t(em) / 8])[0]);
                    }
                    EXPECT_EQ(std::ranges::count(widths, widths[0]), letters.size())
                        << testing::PrintToString(widths);
                }
            }
        }
    }
}

TEST(StemFitting, SmallLettersKeepTheirTipsTailsAndGaps)
{
    for (const char* const face : kFaces) {
        for (int em = 11; em <= 17; ++em) {
            SCOPED_TRACE(face + std::to_string(em));
            const LOGFONTA record = FontRecord(face, -em);
            // A V that lost its pointed tip between two pixels would be a row shorter than H.
            EXPECT_EQ(DrawLetter('V', record).size(), DrawLetter('H', record).size());
            EXPECT_EQ(DrawLetter('v', record).size(), DrawLetter('x', record).size());
            const std::vector<std::string> comma = DrawLetter(',', record);
            // The tail points to the left, so the ink of the lowest row must end before that of
            // the top row.
            EXPECT_LT(comma.back().rfind('#'), comma[0].rfind('#'));
            EXPECT_EQ(StrokesOf(DrawLetter('n', record).back()).size(), 2);
            EXPECT_EQ(StrokesOf(DrawLetter('m', record).back()).size(), 3);
        }
    }
}

TEST(StemFitting, LettersAreNoWiderThanTheirPlace)
{
    const struct {
        char letter;
        const char* face;
        int em, weight;
        size_t width;
    } cases[] = {{'m', "Liberation Serif", 13, 400, 9},  {'m', "Liberation Serif", 13, 700, 10},
                 {'m', "Liberation Serif", 16, 700, 12}, {'m', "Liberation Sans", 15, 700, 10},
                 {'a', "Liberation Sans", 13, 400, 6},   {'a', "Liberation Sans", 18, 400, 9}};
    for (const auto& c : cases) {
        LOGFONTA record = FontRecord(c.face, -c.em);
        record.lfWeight = c.weight;
        EXPECT_EQ(DrawLetter(c.letter, record)[0].size(), c.width)
            << c.letter << ' ' << c.face << c.em << ' ' << c.weight;
    }
}

TEST(StemFitting, TheWaistOfAnEightLiesInItsMiddle)
{
    for (const char* const face : kFaces) {
        for (int em = 14; em <= 16; ++em) {
            const std::vector<std::string> eight = DrawLetter('8', FontRecord(face, -em));
            // The top row of an 8 is a single stroke too, so the search begins one row below it.
            const auto waist = std::find_if(eight.begin() + 1, eight.end(), [](const auto& row) {
                return StrokesOf(row).size() == 1;
            });
            ASSERT_NE(waist, eight.end());
            // The free columns left and right of the waist must be equal in number: ink from 2 to
            // 4 in a width of 7 gives 2 + 4 + 1 = 7.
            EXPECT_EQ(waist->find('#') + waist->rfind('#') + 1, waist->size()) << face << em;
        }
    }
}

TEST(StemFitting, ThinLettersHaveThinDiagonals)
{
    // The character set decides how bytes above 0x7F are read: 0xC8 is here the Cyrillic letter
    // that looks like a mirrored N.
    constexpr uint8_t kRussian = 204;
    for (const char* const face : kFaces) {
        for (int em = 14; em <= 17; ++em) {
            LOGFONTA record = FontRecord(face, -em);
            record.lfCharSet = kRussian;
            for (const char letter : {'N', '\xC8'}) {
                const std::vector<std::string> rows = DrawLetter(letter, record);
                // Three pixels are one for either stem and one for the diagonal. The top and
                // bottom rows are left out, as the diagonal meets a stem there.
                for (size_t y = 1; y + 1 < rows.size(); ++y) {
                    EXPECT_LE(std::ranges::count(rows[y], '#'), 3) << face << em << ": " << rows[y];
                }
            }
        }
    }
}

TEST(StemFitting, DashesKeepTheirLength)
{
    constexpr char kLongDash = '\x97';
    for (int em = 9; em <= 20; ++em) {
        SCOPED_TRACE(em);
        for (const char* const face : kFaces) {
            EXPECT_GT(StrokesOf(DrawLetter('-', FontRecord(face, -em))[0])[0], 1) << face;
        }
        for (const char* const face : {"Liberation Sans", "Liberation Serif"}) {
            EXPECT_EQ(StrokesOf(DrawLetter(kLongDash, FontRecord(face, -em))[0])[0], em) << face;
        }
    }
}

TEST(StemFitting, SmallPolishLettersKeepTheirStrokes)
{
    // With this character set 0xB3 and 0xA3 are the Polish l and L with a stroke through them. If
    // the stroke were lost, their pictures could equal those of the plain letters.
    constexpr uint8_t kEastEurope = 238;
    for (const char* const face : kFaces) {
        for (const int weight : {400, 700}) {
            for (int em = 9; em <= 17; ++em) {
                SCOPED_TRACE(face + std::to_string(weight) + " " + std::to_string(em));
                LOGFONTA record = FontRecord(face, -em);
                record.lfWeight = weight;
                record.lfCharSet = kEastEurope;
                EXPECT_NE(DrawLetter('\xB3', record), DrawLetter('l', record));
                EXPECT_NE(DrawLetter('\xA3', record), DrawLetter('L', record));
            }
        }
    }
}

TEST(StemFitting, UmlautsHaveTwoDots)
{
    for (const char* const face : {"Liberation Serif", "DejaVu Serif Condensed"}) {
        for (int em = 19; em <= 24; ++em) {
            LOGFONTA record = FontRecord(face, -em);
            record.lfWeight = 700;
            // In code page 1252 these are A, O, U, e, i, u and y with two dots. Row 0 cuts through
            // the dots, so dots that merged would count as one stroke.
            for (const char letter : {'\xC4', '\xD6', '\xDC', '\xEB', '\xEF', '\xFC', '\xFF'}) {
                EXPECT_EQ(StrokesOf(DrawLetter(letter, record)[0]).size(), 2) << face << em;
            }
        }
    }
}

TEST(StemFitting, BoldLettersWithoutRoomStayOpen)
{
    for (int em = 11; em <= 17; ++em) {
        SCOPED_TRACE(em);
        LOGFONTA record = FontRecord("Liberation Mono", -em);
        record.lfWeight = 700;
        EXPECT_GT(StrokesOf(DrawLetter('m', record).back()).size(), 1);
        if (em < 15) continue; // smaller zeros have no dot
        const std::vector<std::string> zero = DrawLetter('0', record);
        // The middle row crosses the left side, the dot and the right side. "##.#.##" has ends of
        // 2 and 2; a dot that touches the left side makes "####.##", with 4 and 2.
        const std::vector<int> ring = StrokesOf(zero[zero.size() / 2]);
        EXPECT_EQ(ring.front(), ring.back()) << "its dot touches a side";
    }
}

TEST(StemFitting, BoldLettersAreRound)
{
    for (const char* const face : {"Liberation Sans", "DejaVu Sans Condensed"}) {
        for (int em = 9; em <= 17; ++em) {
            SCOPED_TRACE(face + std::to_string(em));
            LOGFONTA record = FontRecord(face, -em);
            record.lfWeight = 700;
            const std::vector<std::string> ring = DrawLetter('o', record);
            const std::string& side = ring[ring.size() / 2];
            EXPECT_EQ(ring[0].find('#') - side.find('#'), side.rfind('#') - ring[0].rfind('#'));
            const std::vector<std::string> eight = DrawLetter('8', record);
            // Some column must have ink in this row and in the one above. When none has, x runs to
            // the width of the row and the check fails.
            for (size_t y = 1; y < eight.size(); ++y) {
                size_t x = 0;
                while (x < eight[y].size() && (eight[y][x] != '#' || eight[y - 1][x] != '#')) {
                    ++x;
                }
                EXPECT_LT(x, eight[y].size()) << "its bowls touch at corners only";
            }
        }
    }
}

// Their stems aren't rounded, but the letters begin and end with whole columns.
TEST(StemFitting, NarrowItalicsKeepTheirHints)
{
    LOGFONTA record = FontRecord("Liberation Sans Narrow", -10);
    record.lfItalic = 1;
    const std::vector<std::string> zero = DrawLetter('0', record);
    EXPECT_EQ(StrokesOf(zero[zero.size() / 2]).size(), 2);
}
