// Where the pixels of a line of text lie: its cell, letters, lines, alignment, clip and turn.
#include "canvas.h"
#include "drawn_letter.h"
#include "memory_end.h"
#include "selected_font.h"
#include "test_fonts.h"

#include <algorithm>
#include <array>
#include <functional>
#include <gtest/gtest.h>
#include <vector>

namespace
{

// Draw passes the box on when options are set, and without advances the font's own apply. The
// default point leaves a margin of one pixel.
struct Line {
    int x = 1, y = 1;
    uint32_t options = 0;
    RECT box{};
    std::vector<int32_t> advances{};
};

// Black text on yellow.
void Draw(HDC dc, const std::string& text, const Line& line = {})
{
    SetBkColor(dc, RGB(255, 255, 0));
    EXPECT_TRUE(ExtTextOutA(dc, line.x, line.y, line.options, line.options ? &line.box : nullptr,
                            text.data(), uint32_t(text.size()),
                            line.advances.empty() ? nullptr : line.advances.data()));
}

// Black text of the given size, each letter on the pixel next to its exact place. Blanks may be
// wider, as tabs are.
std::string DrawExactly(const std::string& text, LOGFONTA record, uint32_t options = 0,
                        int tabWidth = 0)
{
    // Measuring at a hundred times the size gives the places of the letters in hundredths of a
    // pixel, where the rounding of single advances hardly matters.
    constexpr int kFiner = 100;
    const Canvas canvas(400, 24);
    SetBkMode(canvas.dc, TRANSPARENT);
    std::vector<int32_t> advances;
    record.lfHeight *= kFiner;
    record.lfWidth *= kFiner;
    {
        const SelectedFont exact(canvas.dc, record);
        int before = 0;
        for (int count = 1; count <= int(text.size()); ++count) {
            SIZE size;
            GetTextExtentPointA(canvas.dc, text.data(), count, &size);
            // Ends are rounded, not advances, so that errors don't add up: letters of 5.6 pixels
            // end at 560, 1120 and 1680, which gives 6, 11 and 17 and thus advances of 6, 5 and 6.
            const int end = (size.cx + kFiner / 2) / kFiner;
            // A tab changes its own advance alone; before still moves to the natural end, so the
            // letters behind it keep their advances.
            const bool isTab = tabWidth != 0 && text[size_t(count) - 1] == ' ';
            advances.push_back(isTab ? tabWidth : end - before);
            before = end;
        }
    }
    record.lfHeight /= kFiner;
    record.lfWidth /= kFiner;
    const SelectedFont font(canvas.dc, record);
    ExtTextOutA(canvas.dc, 2, 2, options, nullptr, text.data(), uint32_t(text.size()),
                advances.data());
    return canvas.Picture();
}

// The widths of the empty columns between the letters, the widest first.
std::vector<int> GapsOf(const std::string& picture)
{
    // Rows are separated by line breaks, so a pixel lies width + 1 behind the one above it. This
    // needs rows of equal length.
    const size_t width = picture.find('\n');
    std::vector<int> gaps;
    int gap = 0;
    // Each column with ink adds the number of empty ones before it, so neighbours add a 0. Ink in
    // columns 2, 4 and 5 gives 2, 1 and 0; without the margin and sorted that is 1, 0 and 0.
    // Columns behind the last ink add nothing.
    for (size_t x = 0; x < width; ++x, ++gap) {
        bool isEmpty = true;
        for (size_t at = x; at < picture.size(); at += width + 1) {
            isEmpty &= picture[at] == '.';
        }
        if (isEmpty) continue;
        gaps.push_back(gap);
        gap = -1;
    }
    gaps.front() = 0; // the margin
    // Sorted like this, entry n - 1 is the narrowest of the n widest gaps, which lets the tests
    // pick an entry by the number of spaces or signs.
    std::ranges::sort(gaps, std::greater());
    return gaps;
}

// Letters rise 3 rows above the baseline or go 1 below it; see test_fonts.h.
LOGFONTA Small()
{
    // With an em of 4 a quarter is one pixel, so the pictures can be told exactly from the
    // measures.
    return FontRecord(kBoxFont, -4);
}

} // namespace

TEST(TextOutput, LettersStandOnTheBaselineOfTheirCell)
{
    const Canvas canvas(8, 7);
    const SelectedFont font(canvas.dc, Small());
    Draw(canvas.dc, "Ag");
    // The cell starts at (1, 1), is 3 + 2 columns wide and 4 + 1 rows high, so the baseline runs
    // under row 4, and g goes one row deeper.
    EXPECT_EQ(canvas.Picture(), "........\n"
                                ".yyyyy..\n"
                                ".##yyy..\n"
                                ".##y#y..\n"
                                ".##y#y..\n"
                                ".yyy#y..\n"
                                "........\n");
}

TEST(TextOutput, EveryDepthShowsTheSameLetters)
{
    for (const uint32_t bits : {1, 4, 8, 16, 24, 32}) {
        SCOPED_TRACE(bits);
        const Canvas canvas(5, 5, bits);
        const SelectedFont font(canvas.dc, Small());
        SetBkMode(canvas.dc, TRANSPARENT);
        Draw(canvas.dc, "Ag", {.x = 0, .y = 0});
        EXPECT_EQ(canvas.Picture(), ".....\n"
                                    "##...\n"
                                    "##.#.\n"
                                    "##.#.\n"
                                    "...#.\n");
    }
}

TEST(TextOutput, AlignmentMovesTheCell)
{
    // The point is (4, 4) and the cell of A is 3 wide. Right alignment starts it at column 1,
    // centring at 4 - 3 / 2 = 3. With TA_BOTTOM the cell ends above row 4, so the baseline lies a
    // row higher than in the other cases.
    const struct {
        int align;
        const char* picture;
    } kCases[] = {
        {TA_LEFT | TA_BASELINE, "........\n"
                                "....##..\n"
                                "....##..\n"
                                "....##..\n"
                                "........\n"
                                "........\n"},
        {TA_RIGHT | TA_BASELINE, "........\n"
                                 ".##.....\n"
                                 ".##.....\n"
                                 ".##.....\n"
                                 "........\n"
                                 "........\n"},
        {TA_CENTER | TA_BOTTOM, "...##...\n"
                                "...##...\n"
                                "...##...\n"
                                "........\n"
                                "........\n"
                                "........\n"},
    };
    for (const auto& test : kCases) {
        SCOPED_TRACE(test.align);
        const Canvas canvas(8, 6);
        const SelectedFont font(canvas.dc, Small());
        SetBkMode(canvas.dc, TRANSPARENT);
        SetTextAlign(canvas.dc, test.align);
        Draw(canvas.dc, "A", {.x = 4, .y = 4});
        EXPECT_EQ(canvas.Picture(), test.picture);
    }
}

TEST(TextOutput, GivenAdvancesPlaceTheLetters)
{
    const Canvas canvas(10, 5);
    const SelectedFont font(canvas.dc, Small());
    // The natural advances are 2 and 3. The given ones put A at column 4 and widen the background
    // to 4 + 5 columns.
    Draw(canvas.dc, "gA", {.x = 0, .y = 0, .advances = {4, 5}});
    EXPECT_EQ(canvas.Picture(), "yyyyyyyyy.\n"
                                "yyyy##yyy.\n"
                                "#yyy##yyy.\n"
                                "#yyy##yyy.\n"
                                "#yyyyyyyy.\n");
}

TEST(TextOutput, EvenWordsHoldTogether)
{
    for (const auto& [face, smallest] :
         {std::pair("Liberation Sans", 8), {"Liberation Serif", 10}}) {
        for (const int weight : {400, 700}) {
            for (int em = smallest; em < 16; ++em) {
                SCOPED_TRACE(face + std::to_string(weight) + " " + std::to_string(em));
                LOGFONTA record = FontRecord(face, -em);
                record.lfWeight = weight;
                const std::vector<int> gaps = GapsOf(DrawExactly(
                    "received in the middle among some lines after Monday", record, ETO_EVEN));
                // The comparison is strict, so a gap inside a word that is as wide as the
                // narrowest space fails.
                EXPECT_GT(gaps[7], gaps[8]); // the eight between words are the widest
            }
        }
    }
}

TEST(TextOutput, EvenWordsDontReadAsOthers)
{
    // The ink of all rows is laid into one, then the first free column behind the first ink is
    // taken. The column of the line breaks never has ink, so an end is found even at the right
    // edge.
    const auto findFirstEnd = [](const std::string& picture) {
        const size_t width = picture.find('\n') + 1;
        std::vector<bool> hasInk(width);
        for (size_t at = 0; at < picture.size(); ++at) {
            if (picture[at] == '#') hasInk[at % width] = true;
        }
        return std::find(std::ranges::find(hasInk, true), hasInk.end(), false) - hasInk.begin();
    };
    for (const auto& [text, smallest] :
         {std::pair("clocks", 12), {"rice and", 9}, {"once more", 12}}) {
        for (int em = smallest; em < 14; ++em) {
            SCOPED_TRACE(text + std::to_string(em));
            const LOGFONTA record = FontRecord("Liberation Serif", -em);
            const std::string picture = DrawExactly(text, record, ETO_EVEN);
            // Both pictures begin at the same point, so the columns can be compared. A c that
            // joins the l would end later, and the word would read as "docks".
            EXPECT_EQ(findFirstEnd(picture), findFirstEnd(DrawExactly({text[0]}, record)));
        }
    }
}

// Like b for lo. Serifs may touch, which takes one row.
TEST(TextOutput, EvenLettersDontTouchAlongTheirSides)
{
    for (const auto& [text, smallest] : {std::pair("clocks", 8),
                                         {"rice and", 8},
                                         {"once more", 10},
                                         {"house", 10},
                                         {"last week", 10},
                                         {"longer sticks", 10}}) {
        for (int em = smallest; em < 16; ++em) {
            SCOPED_TRACE(text + std::to_string(em));
            const LOGFONTA record = FontRecord("Liberation Serif", -em);
            const std::string first = DrawExactly({text[0]}, record);
            const std::string all = DrawExactly(text, record, ETO_EVEN);
            int rows = 0; // in which the second letter touches the first
            for (size_t at = 1; at < first.size(); ++at) {
                // This counts pixels right of the first letter's ink that are empty when it is
                // drawn alone and filled in the whole text. The line break before the first pixel
                // of a row isn't ink, so rows don't mix.
                rows += first[at - 1] == '#' && first[at] != '#' && all[at] == '#';
            }
            EXPECT_LE(rows, 1) << all;
        }
    }
}

// A t that joins the o makes a b of it. The word before needs all the room it gets.
TEST(TextOutput, EvenWordsDontJoinTo)
{
    const auto countPairs = [](const std::string& picture) {
        int pairs = 0; // of pixels side by side
        for (size_t at = 1; at < picture.size(); ++at) {
            pairs += picture[at - 1] == '#' && picture[at] == '#';
        }
        return pairs;
    };
    for (const std::string text : {"Links ", "want "}) {
        for (int em = 9; em < 16; ++em) {
            SCOPED_TRACE(text + std::to_string(em));
            const LOGFONTA record = FontRecord("Liberation Sans", -em);
            // Letters that touch make new pairs where they meet, so the pairs that "to" adds to
            // the word must be just those of t and o drawn alone. The blank stays in the shorter
            // text, so that both texts begin alike.
            EXPECT_EQ(countPairs(DrawExactly(text + "to", record, ETO_EVEN)) -
                          countPairs(DrawExactly(text, record, ETO_EVEN)),
                      countPairs(DrawExactly("t", record)) + countPairs(DrawExactly("o", record)));
        }
    }
}

TEST(TextOutput, EvenWordsKeepTheirSignsApart)
{
    for (const std::string text : {"don\x92t do", "\x93no\x94 do"}) {
        for (int em = 12; em < 16; ++em) {
            SCOPED_TRACE(text + std::to_string(em));
            const LOGFONTA record = FontRecord("Liberation Sans", -em);
            const std::vector<int> gaps = GapsOf(DrawExactly(text, record, ETO_EVEN));
            const auto isOpen = [](int gap) { return gap > 0; };
            const size_t letters = text.size() - 1; // without the blank
            // "don't do" has 7 signs without the blank and thus 6 gaps between them, the one of
            // the blank included; all 6 must be at least a column wide.
            EXPECT_GE(size_t(std::ranges::count_if(gaps, isOpen)), letters - 1);
        }
    }
}

// A word's space would be twice as wide.
TEST(TextOutput, EvenSignsStandBesideTheirWords)
{
    for (const std::string text :
         {"budgets.", "valve.", "Hamburg.", "Name:", "time,", "order;", "children?", "ducks!",
          "(clear)", "\"word\"", "baker's", "well-known"}) {
        for (const char* const face : {"Liberation Sans", "Liberation Serif", "DejaVu Sans"}) {
            for (int em = 9; em < 17; ++em) {
                SCOPED_TRACE(text + face + std::to_string(em));
                const int widest = em < 13 ? 2 : 3;
                EXPECT_LE(GapsOf(DrawExactly(text, FontRecord(face, -em), ETO_EVEN))[0], widest);
            }
        }
    }
}

TEST(TextOutput, EvenWordsKeepClearGaps)
{
    for (const std::string text :
         {"sign at the desk", "left in the till", "Sort code", "Postcode and town", "half an hour",
          "Return to sender", "I can help with", "weeks and months", "Family (two)"}) {
        for (const int weight : {400, 700}) {
            for (int em = 9; em < 17; ++em) {
                SCOPED_TRACE(text + std::to_string(weight) + " " + std::to_string(em));
                LOGFONTA record = FontRecord("Liberation Sans", -em);
                record.lfWeight = weight;
                const std::vector<int> gaps = GapsOf(DrawExactly(text, record, ETO_EVEN));
                const auto blanks = size_t(std::ranges::count(text, ' '));
                // With spaces as the widest gaps this is the narrowest of them. It must have 3
                // columns, and 4 from an em of 12 on, or 13 when bold.
                EXPECT_GE(gaps[blanks - 1], em < (weight == 400 ? 12 : 13) ? 3 : 4);
            }
        }
    }
}

TEST(TextOutput, EvenWordsStayWhileOthersFollow)
{
    const std::string text = "received in the middle of a line after Monday";
    for (const auto& [face, weight] : {std::pair("Liberation Sans", 400),
                                       {"Liberation Sans", 700},
                                       {"Liberation Serif", 400},
                                       {"Liberation Serif", 700},
                                       {"DejaVu Sans", 400}}) {
        for (int em = 8; em < 16; ++em) {
            SCOPED_TRACE(face + std::to_string(weight) + " " + std::to_string(em));
            LOGFONTA record = FontRecord(face, -em);
            record.lfWeight = weight;
            const std::string all = DrawExactly(text, record, ETO_EVEN);
            // Each round takes one more word with the blank behind it: "received " ends at 9.
            // After the last blank find returns npos, which becomes 0 by adding 1 and ends the
            // loop.
            for (size_t end = 0; (end = text.find(' ', end) + 1) != 0;) {
                const std::string start = DrawExactly(text.substr(0, end), record, ETO_EVEN);
                bool isSame = true;
                for (size_t at = 0; at < all.size(); ++at) {
                    // The test goes one way: ink of the beginning must be in the whole line, while
                    // the whole line may have more. The canvas size is the same, so equal indices
                    // are equal pixels.
                    isSame &= start[at] != '#' || all[at] == '#';
                }
                EXPECT_TRUE(isSame) << text.substr(0, end);
            }
        }
    }
}

TEST(TextOutput, EvenTextsMoveOnlyWhatMay)
{
    // Where moves is false, the option must leave the picture as it is to the pixel; where it is
    // true, some pixel must change. Escapement counts tenths of a degree, so 3550 is a turn of 355
    // degrees.
    const struct {
        const char *name, *text, *face;
        bool moves;
        int escapement = 0, em = 11, width = 0;
    } kCases[] = {
        {"words", "received in the middle", "Liberation Sans", true},
        {"stretched", "We measure the width of windows", "Liberation Sans", true, 0, 10, 7},
        {"behind others", " to", "Liberation Sans", true, 0, 12},
        {"digits", "98 134050 1275 100", "Liberation Sans", false},
        {"leaders", ". . . . . . . . . . . . . . .", "Liberation Sans", false},
        {"columns", "received in the middle", "Liberation Mono", false},
        {"turned", "received in the middle", "Liberation Sans", false, 3550},
        {"large", "received in the middle", "Liberation Sans", false, 0, 33},
    };
    for (const auto& test : kCases) {
        SCOPED_TRACE(test.name);
        LOGFONTA record = FontRecord(test.face, -test.em);
        record.lfEscapement = test.escapement;
        record.lfWidth = test.width;
        const std::string exact = DrawExactly(test.text, record);
        EXPECT_EQ(DrawExactly(test.text, record, ETO_EVEN) != exact, test.moves);
    }
}

TEST(TextOutput, EvenColumnsKeepTheirEdges)
{
    for (const char* const row : {"Price 1", "Colour 2", "yellow 3", "small 4", "received 5"}) {
        for (int em = 8; em < 16; ++em) {
            SCOPED_TRACE(row + std::to_string(em));
            const LOGFONTA record = FontRecord("Liberation Sans", -em);
            const auto findGap = [&](uint32_t options) {
                // The blank is 60 pixels wide, so the widest gap is the one between the columns.
                // It stays equal when the last letter of the word and the digit keep their places.
                return GapsOf(DrawExactly(row, record, options, 60))[0];
            };
            EXPECT_EQ(findGap(ETO_EVEN), findGap(0));
        }
    }
}

TEST(TextOutput, UnderscoresMakeUpLines)
{
    for (const char* const face : {"Liberation Sans", "Liberation Serif", "Liberation Mono"}) {
        for (int em = 7; em < 18; ++em) {
            SCOPED_TRACE(face + std::to_string(em));
            EXPECT_EQ(GapsOf(DrawExactly("____________", FontRecord(face, -em)))[0], 0);
        }
    }
}

TEST(TextOutput, LinesRunOverTheWholeWidth)
{
    const Canvas canvas(7, 6);
    LOGFONTA record = Small();
    record.lfUnderline = record.lfStrikeOut = 1;
    const SelectedFont font(canvas.dc, record);
    SetBkMode(canvas.dc, TRANSPARENT);
    // The two blanks have no ink but an advance of 1 each, so both lines cover 3 + 1 + 1 = 5
    // columns.
    Draw(canvas.dc, "A  ", {.x = 1, .y = 0});
    EXPECT_EQ(canvas.Picture(), ".......\n"
                                ".##....\n"
                                ".#####.\n"
                                ".##....\n"
                                ".#####.\n"
                                ".......\n");
}

TEST(TextOutput, TheBoxFillsAndClips)
{
    const Canvas canvas(8, 6);
    const SelectedFont font(canvas.dc, Small());
    SetBkMode(canvas.dc, TRANSPARENT);
    // Right and bottom edges don't belong to the box: it covers columns 2 to 6 and rows 3 to 5. Of
    // the first A, at columns 1 and 2, one column and two rows remain. The yellow comes from
    // ETO_OPAQUE, as the mode is transparent.
    Draw(canvas.dc, "AA", {.options = ETO_OPAQUE | ETO_CLIPPED, .box = {2, 3, 7, 6}});
    const std::string clipped = "........\n"
                                "........\n"
                                "........\n"
                                "..#y##y.\n"
                                "..#y##y.\n"
                                "..yyyyy.\n";
    EXPECT_EQ(canvas.Picture(), clipped);

    // Of an A drawn at (1, 1) this region leaves the one pixel at column 1 and row 2, as it ends
    // before column 2 and row 3. The pixels from before stay, so the picture goes on with the
    // clipped one from its fourth row: 3 rows of 9 characters are 27.
    const HRGN clip = CreateRectRgn(0, 0, 2, 3);
    SelectClipRgn(canvas.dc, clip);
    Draw(canvas.dc, "A");
    SelectClipRgn(canvas.dc, nullptr);
    DeleteObject(clip);
    EXPECT_EQ(canvas.Picture(), "........\n"
                                "........\n"
                                ".#......\n" +
                                    clipped.substr(27));
}

TEST(TextOutput, TurnedTextTurnsAboutItsPoint)
{
    // The point is where the pixel in the cell's upper left corner comes to lie: lower left after
    // a quarter turn, lower right after a half. Positive angles turn against the clock.
    const struct {
        int escapement, x, y;
        const char* picture;
    } kCases[] = {
        {900, 1, 5,
         ".......\n"
         ".yyyyy.\n"
         ".yy###.\n"
         ".yyyyy.\n"
         ".y###y.\n"
         ".y###y.\n"
         ".......\n"},
        {1800, 5, 5,
         ".......\n"
         ".y#yyy.\n"
         ".y#y##.\n"
         ".y#y##.\n"
         ".yyy##.\n"
         ".yyyyy.\n"
         ".......\n"},
        {-900, 5, 1,
         ".......\n"
         ".y###y.\n"
         ".y###y.\n"
         ".yyyyy.\n"
         ".###yy.\n"
         ".yyyyy.\n"
         ".......\n"},
    };
    for (int escapement = 0; escapement < 3600; escapement += 3) { // more than are kept
        const Canvas canvas(7, 7);
        LOGFONTA record = Small();
        record.lfEscapement = escapement;
        const SelectedFont font(canvas.dc, record);
        Draw(canvas.dc, "Ag");
    }
    for (const auto& test : kCases) {
        SCOPED_TRACE(test.escapement);
        const Canvas canvas(7, 7);
        LOGFONTA record = Small();
        record.lfEscapement = test.escapement;
        const SelectedFont font(canvas.dc, record);
        Draw(canvas.dc, "Ag", {.x = test.x, .y = test.y});
        EXPECT_EQ(canvas.Picture(), test.picture);
    }
}

TEST(TextOutput, PairsStandUprightInLinesThatRunDown)
{
    // The code page would hold for later tests too, so it is put back as soon as the text is
    // drawn.
    SetCodePage(932);
    const Canvas canvas(7, 10);
    // The @ asks for the variant in which wide letters are turned for vertical lines. With the
    // line turned by -900 the pair stands upright, 1 wide and 3 high, while g lies on its side.
    LOGFONTA record = FontRecord("@Test Boxes", -4);
    record.lfEscapement = -900;
    const SelectedFont font(canvas.dc, record);
    Draw(canvas.dc, "\x82\xA2g", {.x = 6, .y = 1});
    SetCodePage(1252);
    EXPECT_EQ(canvas.Picture(), ".......\n"
                                "..yyyyy\n"
                                "..#yyyy\n"
                                "..#yyyy\n"
                                "..#yyyy\n"
                                "..yyyyy\n"
                                "..###yy\n"
                                "..yyyyy\n"
                                ".......\n"
                                ".......\n");
}

TEST(TextOutput, TheCurrentPositionMovesOn)
{
    const Canvas canvas(12, 5);
    const SelectedFont font(canvas.dc, Small());
    SetBkMode(canvas.dc, TRANSPARENT);
    SetTextAlign(canvas.dc, TA_UPDATECP);
    // With TA_UPDATECP the given point is ignored; (9, 9) would lie below the canvas. The first
    // call starts at (0, 0) and moves on by 3, so g comes to column 3 and the next A to column 5.
    Draw(canvas.dc, "A", {.x = 9, .y = 9});
    Draw(canvas.dc, "gA", {.x = 9, .y = 9});
    EXPECT_EQ(canvas.Picture(), "............\n"
                                "##...##.....\n"
                                "##.#.##.....\n"
                                "##.#.##.....\n"
                                "...#........\n");
}

TEST(TextOutput, QuarterTurnsKeepThePixels)
{
    // The text starts at the centre of a canvas with an odd side, 241, so a quarter turn maps its
    // pixels onto pixels.
    constexpr int kMiddle = 120;
    const std::string text = "received in 1980";
    for (const int em : {8, 10, 11, 13, 20}) {
        for (const int weight : {400, 700}) {
            LOGFONTA record = FontRecord("Liberation Sans", -em);
            record.lfWeight = weight;
            const Canvas upright(2 * kMiddle + 1, 2 * kMiddle + 1);
            const auto draw = [&](const Canvas& canvas) {
                const SelectedFont font(canvas.dc, record);
                ExtTextOutA(canvas.dc, kMiddle, kMiddle, ETO_EVEN, nullptr, text.data(),
                            uint32_t(text.size()), nullptr);
            };
            draw(upright);
            for (const int quarters : {1, 2, 3}) {
                SCOPED_TRACE(testing::Message() << em << " pixels, turned " << quarters);
                const Canvas turned(upright.width, upright.height);
                record.lfEscapement = 900 * quarters;
                draw(turned);
                int differing = 0;
                for (int x = -kMiddle; x <= kMiddle; ++x) {
                    for (int y = -kMiddle; y <= kMiddle; ++y) {
                        // These are the places of (x, y) after one, two and three quarter turns.
                        // As y grows downwards, (3, 0) goes to (0, -3), (-3, 0) and (0, 3): up,
                        // left and down.
                        const POINT places[] = {{y, -x}, {-x, -y}, {-y, x}};
                        const POINT place = places[quarters - 1];
                        differing += GetPixel(upright.dc, kMiddle + x, kMiddle + y) !=
                                     GetPixel(turned.dc, kMiddle + place.x, kMiddle + place.y);
                    }
                }
                EXPECT_EQ(differing, 0);
            }
            record.lfEscapement = 0;
        }
    }
}

TEST(TextOutput, MissingStylesAreMadeFromTheRegularOne)
{
    const auto count = [](LOGFONTA record, int left, int right, int top, int bottom) {
        const Canvas canvas(120, 100);
        const SelectedFont font(canvas.dc, record);
        SetBkMode(canvas.dc, TRANSPARENT);
        Draw(canvas.dc, "A", {.x = 10, .y = 0});
        int pixels = 0;
        for (int y = top; y < bottom; ++y) {
            for (int x = left; x < right; ++x) {
                pixels += GetPixel(canvas.dc, x, y) == 0;
            }
        }
        return pixels;
    };
    LOGFONTA record = FontRecord(kBoxFont, -72); // the letter covers 36 x 54 pixels from (10, 18)
    EXPECT_EQ(count(record, 0, 120, 0, 100), 36 * 54);
    record.lfWeight = 700;
    EXPECT_EQ(count(record, 0, 120, 0, 100), 39 * 57); // thicker by em / 24
    record.lfWeight = 400;
    record.lfItalic = 1;
    // Leaning shifts whole rows, so the area stays the same but for about a pixel in each of the
    // 54 rows.
    EXPECT_NEAR(count(record, 0, 120, 0, 100), 36 * 54, 54);
    // The letter's top is 54 above the baseline, and 0.2 * 54 = 10.8 rounds to 11. The region is
    // just the top row, which must be full over its 36 columns.
    EXPECT_EQ(count(record, 10 + 11, 10 + 11 + 36, 18, 19), 36); // 0.2 of the height to the right
}

TEST(TextOutput, DigitsStandApart)
{
    const std::string digits = "98038708564127";
    for (const char* const face : {"Liberation Sans", "Liberation Serif", "DejaVu Sans"}) {
        for (const auto& [weight, smallest] : {std::pair(400, 9), {700, 12}}) {
            for (int em = smallest; em < 16; ++em) {
                SCOPED_TRACE(face + std::to_string(weight) + " " + std::to_string(em));
                LOGFONTA record = FontRecord(face, -em);
                record.lfWeight = weight;
                // 14 digits have 13 gaps between them; entry 12 is the narrowest, as long as no
                // digit has an empty column inside.
                EXPECT_GT(GapsOf(DrawExactly(digits, record))[digits.size() - 2], 0);
            }
        }
    }
}

TEST(TextOutput, DecimalPointsStandApartInOneColumn)
{
    // Its column has ink in the lowest row only.
    const auto findPoint = [](const std::string& picture) {
        const size_t width = picture.find('\n') + 1;
        // The last line break before the last ink leads to the lowest row with ink. The loop takes
        // the ink of that row from left to right and goes down its column from the top until it
        // meets ink; when this is the foot itself, the column is the point's.
        size_t foot = picture.rfind('\n', picture.rfind('#'));
        while ((foot = picture.find('#', foot + 1)) != std::string::npos) {
            size_t top = foot % width;
            while (picture[top] != '#') {
                top += width;
            }
            if (top == foot) break;
        }
        return foot % width;
    };
    for (const char* const face : {"Liberation Sans", "Liberation Serif"}) {
        for (int em = 9; em < 16; ++em) {
            SCOPED_TRACE(face + std::to_string(em));
            const LOGFONTA record = FontRecord(face, -em);
            for (const char* const price : {"8.50", "48.50", "960.35", "4836.08"}) {
                const std::string picture = DrawExactly(price, record, ETO_EVEN);
                // "48.50" becomes "00.00". The digits of these fonts are equally wide, so the
                // place of the point must not depend on which digits stand beside it.
                std::string zeros = price;
                std::ranges::replace_if(zeros, [](char c) { return c != '.'; }, '0');
                EXPECT_GT(GapsOf(picture)[zeros.size() - 2], 0) << picture;
                EXPECT_EQ(findPoint(picture), findPoint(DrawExactly(zeros, record, ETO_EVEN)));
            }
            const std::vector<int> beside = GapsOf(DrawExactly("0.0", record, ETO_EVEN));
            // The gaps left and right of the point come sorted, so this keeps them within one
            // pixel of each other.
            EXPECT_LE(beside[0], beside[1] + 1);
        }
    }
}

TEST(TextOutput, BoldLettersAreHeavier)
{
    for (const char* const face : {"Liberation Sans", "Liberation Serif", "Liberation Mono"}) {
        for (int em = 9; em < 16; ++em) {
            SCOPED_TRACE(face + std::to_string(em));
            LOGFONTA record = FontRecord(face, -em);
            const auto countInk = [&] {
                return std::ranges::count(DrawExactly("Small headings for tables", record), '#');
            };
            const auto regular = countInk();
            record.lfWeight = 700;
            EXPECT_GT(double(countInk()), 1.1 * double(regular));
        }
    }
}

TEST(TextOutput, BoldSlashesLean)
{
    for (int em = 9; em < 16; ++em) {
        SCOPED_TRACE(em);
        LOGFONTA record = FontRecord("Liberation Sans", -em);
        record.lfWeight = 700;
        const std::string picture = DrawExactly("/", record);
        const size_t width = picture.find('\n') + 1, lastRow = picture.rfind('#') / width * width;
        // The first ink in the picture is the top of the slash, and it must lie further right than
        // its foot.
        EXPECT_GT(picture.find('#') % width, picture.find('#', lastRow) % width);
    }
}

TEST(TextOutput, SmallBoldLettersDontReadAsOthers)
{
    for (const char* const face : {"Liberation Sans", "Liberation Sans Narrow"}) {
        for (int em = 9; em < 12; ++em) {
            SCOPED_TRACE(face + std::to_string(em));
            LOGFONTA record = FontRecord(face, -em);
            record.lfWeight = 700;
            for (const char sign : {'(', ')', '[', ']', '\\'}) {
                const std::vector<std::string> rows = DrawLetter(sign, record);
                const auto alike = std::ranges::count(rows, rows.front());
                EXPECT_LT(size_t(alike), rows.size()) << sign << " is a bar";
            }
        }
    }
    for (const char* const face : {"Liberation Sans", "Liberation Mono"}) {
        SCOPED_TRACE(face);
        LOGFONTA record = FontRecord(face, -9);
        record.lfWeight = 700;
        EXPECT_GT(DrawLetter('4', record).back().find('#'), 1u) << "like a 0";
        for (const char letter : {'A', '\xC4'}) {
            for (const std::string& row : DrawLetter(letter, record)) {
                EXPECT_EQ(row, std::string(row.rbegin(), row.rend())) << "like an R";
            }
        }
    }
}

TEST(TextOutput, SmallZerosAreOpen)
{
    for (const char* const face : {"Liberation Mono", "DejaVu Sans Mono"}) {
        for (const int weight : {400, 700}) {
            for (int em = 10; em < 15; ++em) {
                SCOPED_TRACE(face + std::to_string(weight) + " " + std::to_string(em));
                LOGFONTA record = FontRecord(face, -em);
                record.lfWeight = weight;
                const std::vector<std::string> rows = DrawLetter('0', record);
                // Two rows at the top and two at the bottom are left out, as the ring closes
                // there.
                for (size_t y = 2; y < rows.size() - 2; ++y) {
                    // An odd width has one middle column, an even one has two: for 5 this starts
                    // at column 2, for 6 it takes columns 2 and 3. The second pixel counts for
                    // even widths alone.
                    const std::string middle = rows[y].substr((rows[y].size() - 1) / 2, 2);
                    EXPECT_EQ(middle[0], '.') << rows[y];
                    EXPECT_TRUE(rows[y].size() % 2 != 0 || middle[1] == '.') << rows[y];
                }
            }
        }
    }
}

TEST(TextOutput, LettersOfHeadlinesAreAsWideAsTheirRoom)
{
    const auto measure = [](char letter, int em) {
        // The canvas is a single row high; drawing the text em times, each time a row higher,
        // brings the rows of its cell there one after another. The transparent mode keeps the ink
        // of earlier passes.
        const Canvas canvas(em, 1);
        LOGFONTA record = FontRecord("Liberation Sans", -em);
        record.lfWeight = 700;
        const SelectedFont font(canvas.dc, record);
        SetBkMode(canvas.dc, TRANSPARENT);
        for (int y = 0; y > -em; --y) { // all rows in one
            Draw(canvas.dc, {letter}, {.x = 0, .y = y});
        }
        const std::string row = canvas.Picture();
        return double(row.rfind('#') + 1 - row.find('#'));
    };
    for (const char letter : {'A', '%', 'E', 'n'}) {
        for (int em = 18; em < 256; em += 7) {
            SCOPED_TRACE(letter + std::to_string(em));
            // At an em of 1000 hints and rounding hardly matter, so that width, scaled down, is
            // the measure: for an em of 25 it is divided by 40.
            EXPECT_NEAR(measure(letter, em), measure(letter, 1000) * em / 1000, 3.5);
        }
    }
}

// Without the part before its stem, a t would read as a c.
TEST(TextOutput, StretchedLettersKeepTheirBars)
{
    for (int em = 10; em < 16; ++em) {
        for (const int more : {1, 2}) {
            SCOPED_TRACE(testing::Message() << em << " pixels, stretched by " << more);
            const Canvas canvas(24, 24);
            LOGFONTA record = FontRecord("Liberation Serif", -em);
            TEXTMETRICA metrics;
            {
                const SelectedFont natural(canvas.dc, record);
                GetTextMetricsA(canvas.dc, &metrics);
            }
            record.lfWidth = metrics.tmAveCharWidth + more;
            const SelectedFont stretched(canvas.dc, record);
            SetBkMode(canvas.dc, TRANSPARENT);
            Draw(canvas.dc, "t", {.x = 4});
            std::array<int, 24> heights{};
            for (int i = 0; i < 24 * 24; ++i) {
                heights[size_t(i % 24)] += GetPixel(canvas.dc, i % 24, i / 24) == 0;
            }
            // The stem is the column with the most ink, the first one if there are several.
            // Drawing at x = 4 leaves room before it, so stem - 1 stays inside the array.
            const auto stem = std::ranges::max_element(heights);
            EXPECT_GT(*(stem - 1), 0) << canvas.Picture();
        }
    }
}

TEST(TextOutput, LargeLettersMatchSmallOnes)
{
    // Above 256 pixels letters are filled as polygons; below they are FreeType's pixels.
    const auto fill = [](int em) {
        const Canvas canvas(400, 400);
        const SelectedFont font(canvas.dc, FontRecord("DejaVu Sans", -em));
        SetBkMode(canvas.dc, TRANSPARENT);
        Draw(canvas.dc, "g", {.x = 40, .y = 0});
        int pixels = 0;
        for (int y = 0; y < 400; ++y) {
            for (int x = 0; x < 400; ++x) {
                pixels += GetPixel(canvas.dc, x, y) == 0;
            }
        }
        // The share of the em's square that has ink hardly depends on the size, so both ways of
        // drawing can be compared.
        return double(pixels) / em / em;
    };
    // Two blank pictures would match as well, so the letter must be there first.
    EXPECT_GT(fill(256), 0.1);
    EXPECT_NEAR(fill(300), fill(256), 0.002);
}

TEST(TextOutput, DotsShowAtEverySize)
{
    for (int em = 4; em <= 16; ++em) {
        for (const int width : {0, em / 2, em}) {
            SCOPED_TRACE(std::to_string(em) + " x " + std::to_string(width));
            const Canvas canvas(20, 20);
            LOGFONTA record = FontRecord("Liberation Sans", -em);
            record.lfWidth = width;
            const SelectedFont font(canvas.dc, record);
            SetBkMode(canvas.dc, TRANSPARENT);
            Draw(canvas.dc, ".");
            EXPECT_NE(canvas.Picture().find('#'), std::string::npos);
        }
    }
}

TEST(TextOutput, RefusesMissingData)
{
    const Canvas canvas(2, 2);
    EXPECT_EQ(ExtTextOutA(canvas.dc, 0, 0, 0, nullptr, nullptr, 3, nullptr), 0);
    EXPECT_EQ(ExtTextOutA(canvas.dc, 0, 0, ETO_CLIPPED, nullptr, "A", 1, nullptr), 0);
    EXPECT_EQ(ExtTextOutA(nullptr, 0, 0, 0, nullptr, "A", 1, nullptr), 0);
}

#ifndef __SANITIZE_ADDRESS__
TEST(TextOutput, LettersThatHadNoMemoryComeBack)
{
    const Canvas canvas(5, 5);
    const SelectedFont font(canvas.dc, Small());
    // An A opens the face while g stays undrawn, so the tries below still have to fetch its form.
    Draw(canvas.dc, "A", {100, 0}); // out of sight: the face is open now
    endsForAMoment = true;
    int isDrawn = 0;
    for (int given = 0; !isDrawn; ++given) {
        // Each try is given one more allocation than the last, so that the call can fail at one
        // place after another until it succeeds.
        allocationsLeft = given;
        isDrawn = ExtTextOutA(canvas.dc, 0, 0, 0, nullptr, "g", 1, nullptr);
        allocationsLeft = -1;
    }
    endsForAMoment = false;
    // A try that failed must not leave g behind as a letter without form: the last call would then
    // succeed and draw nothing.
    EXPECT_NE(canvas.Picture().find('#'), std::string::npos);
}
#endif
