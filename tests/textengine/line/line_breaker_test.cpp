/*
 * Breaks single paragraphs into lines and checks where they end, how wide they are, where they
 * start and how high they stand. A CParagraph takes a text and, if wanted, a style that it goes on
 * pointing to, so tests can change the style and break the same paragraph again. Lines gives the
 * result as one string, in which '|' ends a line and '~' is a hyphen that the breaker added; Break
 * gives the lines with their measures, and the widths chosen for blanks and tabs are then found in
 * the node's cells. Letters are one unit wide unless a style says otherwise.
 */
#include "textengine/line/paragraph.h"

#include <gtest/gtest.h>

#include <random>

TEST(LineBreaker, EndsLinesWhereTheyReadBest)
{
    // A word too wide for a line is cut so that its hyphen still fits: "well-" needs 5 units, so
    // in 4 it becomes "wel~" and "l-". Each line takes at least one letter, even where the hyphen
    // then stands out, as for "abc" in a width of 1.
    const struct {
        const char* text;
        int32_t width;
        const char* lines;
    } cases[] = {
        {"", 10, "|"},
        {"one two three", 20, "one two three|"},
        {"one two three", 7, "one two |three|"},
        {"one two    three", 7, "one two    |three|"}, // spaces at the end take no room
        {"one two", 6, "one |two|"},
        {"  one two", 5, "  one |two|"},
        {"abcdefgh", 5, "abcd~|efgh|"}, // wider than a line, the hyphen counted
        {"an abcdefgh", 5, "an |abcd~|efgh|"},
        {"abc", 1, "a~|b~|c|"},
        {"well-known fact", 8, "well-|known |fact|"},
        {"a well-known fact", 8, "a well-|known |fact|"},
        {"well-known", 4, "wel~|l-|kno~|wn|"},
        {"one\ntwo", 20, "one\n|two|"},
        {"one\n", 20, "one\n||"}, // a line for the caret
        {"one\vtwo", 20, "one\v|two|"},
        {"one\x13", 20, "one\x13|"},
        {"one\x19two", 4, "one\x19|two|"}, // behind a fill
        {"a\x19two\x19three", 6, "a\x19two\x19|three|"},
        {"one two\x19three", 8, "one |two\x19three|"}, // unless there is a blank
        {"\x19one", 2, "\x19o~|ne|"},                  // or nothing else
    };
    for (const auto& test : cases) {
        EXPECT_EQ(CParagraph(test.text).Lines(test.width), test.lines)
            << test.text << " in " << test.width;
    }
}

// Every line takes all the words that fit.
TEST(LineBreaker, FillsLinesWithWords)
{
    std::mt19937 random(7);
    for (int round = 0; round < 300; ++round) {
        // At least 10 wide, and words have at most 10 letters, so no word has to be cut.
        const size_t width = 10 + random() % 60;
        std::string text, expected, line;
        for (int word = 0; word < 200; ++word) {
            const std::string letters(1 + random() % 10, char('a' + random() % 26));
            // The line's size counts the blank before the new word, but not the one to come behind
            // it, which may stand in the margin. In a width of 10, "aaaa " takes a word of 5
            // letters and not one of 6.
            if (!line.empty() && line.size() + letters.size() > width) {
                expected += line + '|';
                line.clear();
            }
            line += letters + ' ';
            text += letters + ' ';
        }
        EXPECT_EQ(CParagraph(text).Lines(int32_t(width)), expected + line + '|') << width;
    }
}

TEST(LineBreaker, HyphenatesWhereTheWordAllows)
{
    // A soft hyphen that is not used does not show in the lines, and one that is used shows as
    // '~'. One literal is split because the letters d, e and f behind \x1B would be read as more
    // hex digits.
    const struct {
        const char* text;
        int32_t width;
        const char* lines;
    } cases[] = {
        {"an abcdefgh", 9, "an abcd~|efgh|"},
        {"an abc", 5, "an |abc|"},               // too short a word
        {"an abcde", 7, "an ab~|cde|"},          // two letters stay on each side
        {"an ab-cdefgh", 9, "an ab-|cdefgh|"},   // its own hyphen alone
        {"an abcdefg\x1Bh", 9, "an |abcdefgh|"}, // a soft hyphen puts the service aside
        {"an abc\x1B"
         "defgh",
         9, "an abc~|defgh|"},
        {"abcdefghij", 4, "ab~|cd~|efg~|hij|"}, // not three lines in a row
    };
    for (const auto& test : cases) {
        CParagraph paragraph(test.text);
        // Has to be set before the lines are asked for.
        paragraph.host.hyphenates = true;
        EXPECT_EQ(paragraph.Lines(test.width), test.lines) << test.text;
    }
}

TEST(LineBreaker, BreaksEndlessWordsLineByLine)
{
    // Ten letters and a hyphen fill 11 units, which makes 30000 lines. Going through the rest of
    // the word for each of them would take billions of steps.
    const auto lines = CParagraph(std::string(300000, 'x')).Break(11);
    ASSERT_EQ(lines.size(), 30000u);
    EXPECT_EQ(lines[0].text, "xxxxxxxxxx");
    EXPECT_EQ(CParagraph(std::string(5000, 'x') + " y").Break(6000).size(), 1u);
}

TEST(LineBreaker, BreaksBetweenCharactersWhereTheStyleDoes)
{
    UNITSTYLE style;
    style.format.breaksAnywhere = true;
    EXPECT_EQ(CParagraph("abcdefg", &style).Lines(3), "abc|def|g|");
    // An opening bracket must not end a line, so "ab" stops at 2 of 3 units. A closing one must
    // not begin a line, so "(c" leaves the "d" to go with it.
    EXPECT_EQ(CParagraph("ab(cd)ef", &style).Lines(3), "ab|(c|d)e|f|"); // brackets hold on
}

TEST(LineBreaker, KeepsTheNewestEndsOfEndlessLines)
{
    std::string text;
    for (int i = 0; i < 1000; ++i)
        text += "a ";
    CParagraph paragraph(text);
    const auto lines = paragraph.Break(TE_UNBOUNDED);
    ASSERT_EQ(lines.size(), 1u);
    // 1000 letters and 999 blanks; the last blank is not counted.
    EXPECT_EQ(lines[0].slot.lineWidth, 1999);
}

TEST(LineBreaker, PlacesLinesByTheirAlignment)
{
    // "one two " is 7 wide without its last blank, which leaves 3 of the 10 units: 1.5 on each
    // side if centred, rounded to 2, or 3 before the text if it stands on the right. A fill takes
    // the free room itself, so its line starts at 0 and is 10 wide.
    const struct {
        uint16_t alignment;
        const char* text;
        int32_t x, width;
    } cases[] = {
        {TE_ALIGN_LEFT, "one two three", 0, 7},
        {TE_ALIGN_CENTRE, "one two three", 2, 7}, // a half goes right
        {TE_ALIGN_RIGHT, "one two three", 3, 7},
        {TE_ALIGN_JUSTIFY, "one two three", 0, 10},
        {TE_ALIGN_LEFT, "one two\x13 three", 2, 7}, // a break that centres its line
        {TE_ALIGN_LEFT, "one\x19two three", 0, 10}, // a fill
    };
    for (const auto& test : cases) {
        UNITSTYLE style;
        style.format.alignment = test.alignment;
        const auto line = CParagraph(test.text, &style).Break(10)[0];
        EXPECT_EQ(line.slot.x, test.x) << test.text << test.alignment;
        EXPECT_EQ(line.slot.lineWidth, test.width) << test.text << test.alignment;
    }
}

TEST(LineBreaker, JustifiesAllLinesButTheLast)
{
    UNITSTYLE style;
    style.charWidth = 10;
    // With the three values equal, blanks cannot be narrowed to get one more word onto a line.
    // They still grow beyond 10 when the line is justified.
    style.format.minWordSpace = style.format.wordSpace = style.format.maxWordSpace = 10;
    style.format.alignment = TE_ALIGN_JUSTIFY;
    CParagraph paragraph("ab cd ef ghijk lm no", &style);
    auto lines = paragraph.Break(125);
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_EQ(lines[0].text, "ab cd ef ");
    EXPECT_EQ(lines[0].slot.lineWidth, 125);
    // The six letters take 60 of the 125 units.
    EXPECT_EQ(paragraph.node.cells[2].width, 33); // 65 for two, one half rounded up
    EXPECT_EQ(paragraph.node.cells[8].width, 10); // the last one stands in the margin
    EXPECT_EQ(lines[1].slot.lineWidth, 110);

    style.format.alignment |= TE_ALIGN_LAST_LINE;
    // The paragraph points to the style, so breaking it again is enough for the new alignment to
    // count.
    EXPECT_EQ(paragraph.Break(125)[1].slot.lineWidth, 125);

    // Without spaces the letters move apart.
    CParagraph word("abcde fghij", &style);
    lines = word.Break(90);
    EXPECT_EQ(lines[0].text, "abcde ");
    // The word takes 50 of 90 units, and the 40 left are shared by the four gaps between its five
    // letters.
    EXPECT_EQ(lines[0].result.letterSpacing, 10);
}

// Also where the hyphen fills the line to its end.
TEST(LineBreaker, LeavesBlanksBehindAHyphenOnItsLine)
{
    UNITSTYLE style;
    for (const uint16_t alignment : {TE_ALIGN_LEFT, TE_ALIGN_JUSTIFY}) {
        style.format.alignment = alignment;
        // "abcd-" is exactly 5 wide, so the blanks or the line end behind it find no room and must
        // still not start a line of their own.
        for (const std::string first : {"abcd-  ", "abcd-\n"})
            EXPECT_EQ(CParagraph(first + "fgh", &style).Lines(5), first + "|fgh|") << alignment;
        EXPECT_EQ(CParagraph("abcd- ", &style).Lines(5), "abcd- |") << alignment;
    }
}

TEST(LineBreaker, LeadsTabsToTheirStops)
{
    UNITSTYLE style;
    // The second value tells how text stands at the stop: 0 starts there, 1 ends there, 2 is
    // centred on it and 3 has its decimal point there. So "ef" starts at 38 to end at 40, which
    // leaves 16 for the tab behind "cd", and "12.5" starts at 78 to have its point at 80.
    style.tabs = {{20, 0}, {40, 1}, {60, 2}, {80, 3}};
    CParagraph paragraph("ab\tcd\tef\tghi\t12.5\tx", &style);
    const auto lines = paragraph.Break(200);
    ASSERT_EQ(lines.size(), 1u);
    const struct {
        size_t cell;
        int32_t width;
    } tabs[] = {{2, 18}, {5, 16}, {8, 19}, {12, 16}, {17, 1}}; // the last stop serves on
    for (const auto& tab : tabs)
        EXPECT_EQ(paragraph.node.cells[tab.cell].width, tab.width);
}

TEST(LineBreaker, EndsTheTextBehindTabsWithItsLine)
{
    // Text that would pass the end of the line is pulled back: "cdef" centred on 24 would reach
    // 26, so it starts at 21, and the tab behind "ab" is 19 wide. If the text behind a tab does
    // not fit on the line at all, the tab may go to the next line with it, where its width is
    // counted from the start: 24 less 15 letters is 9.
    const struct {
        TETAB stop;
        const char* text;
        int32_t indent;
        const char* lines;
        int32_t tab; // its width
    } cases[] = {
        {{25, 1}, "ab\tcd", 0, "ab\tcd|", 21},
        {{26, 1}, "ab\tcd", 0, "ab\tcd|", 21},
        {{25, 1}, "ab\tcd", 9, "ab\tcd|", 12}, // stops count from the frame
        {{24, 2}, "ab\tcdef", 0, "ab\tcdef|", 19},
        {{24, 3}, "ab\t1.50", 0, "ab\t1.50|", 19},
        {{24, 3}, "ab\t1.50 for every one of them", 0, "ab\t1.50 |for every one of them|", 19},
        {{24, 1}, "a line of words\tand some others", 0, "a line of words|\tand some others|", 9},
        {{20, 0}, "ab\tcd", 9, "ab\tcd|", 9},
        {{3, 0}, "abcd\tef", 0, "abcd\tef|", 1}, // a blank where there is no room for more
        {{3, 1}, "abcd\tef", 0, "abcd\tef|", 1},
        {{3, 0}, "abcd \tef", 0, "abcd \tef|", 0},
        {{3, 0}, "abcd\t", 0, "abcd\t|", 0},
        {{3, 0}, "abcdefghijklmnopqrst\tuvwxy", 0, "abcdefghijklmnopqrst\tuvwxy|", 0},
        {{24, 1}, "abcdefghijklmnopqrst\tuvwxy", 0, "abcdefghijklmnopqrst|\tuvwxy|", 19},
    };
    for (const uint16_t alignment : {TE_ALIGN_LEFT, TE_ALIGN_JUSTIFY}) {
        for (const auto& test : cases) {
            UNITSTYLE style;
            style.tabs = {test.stop};
            style.format.firstLineIndent = test.indent;
            // The indent counts for this many lines, more than any case here has.
            style.format.firstLineCount = 9;
            style.format.alignment = alignment;
            CParagraph paragraph(test.text, &style);
            // Justified lines leave a unit free.
            EXPECT_EQ(paragraph.Lines(25 + (alignment == TE_ALIGN_JUSTIFY)), test.lines)
                << test.text << alignment;
            // Finds the first tab; the result is used unchecked, so each text in the table needs
            // one.
            const auto tab = std::ranges::find(paragraph.node.cells, TE_CH_TAB, &TECELL::code);
            EXPECT_EQ(tab->width, test.tab) << test.text << alignment;
        }
    }
}

TEST(LineBreaker, SpacesOfAllKindsHaveTheirWidths)
{
    UNITSTYLE style;
    style.format.tracking = 2;
    style.otherWidths['z'] = 0;
    CParagraph paragraph("a\x17z\x18\x1F", &style);
    // These widths are given through the cells and not by the style, so they are set before the
    // break, which must leave them alone.
    paragraph.node.cells[1].width = 30;
    paragraph.node.cells[3].width = 500; // of a font size of 1000
    const auto lines = paragraph.Break(5000);
    // The tracking of 2 is added to the "a" and to the last blank, which is 1000 wide itself. The
    // two spaces with given widths and the letter without any width get none.
    EXPECT_EQ(lines[0].slot.lineWidth, 3 + 30 + 0 + 500 + 1002);
    EXPECT_EQ(paragraph.node.cells[3].width, 500);
}

TEST(GlyphMetrics, LetterPresetsAndPairsAreNeutralUnlessAskedFor)
{
    const struct {
        uint16_t code;
        int32_t baselineOffset, scale;
    } cases[] = {{0, 0, 10000},
                 {0xF700, -160, 5000},
                 {0xFB00, 0, 7000},
                 {0xFB01, 0, 10000},
                 {0xFF00, 270, 6500}};
    for (const auto& test : cases) {
        const TEPRESET preset = TeGetPreset(test.code);
        EXPECT_EQ(preset.baselineOffset, test.baselineOffset) << test.code;
        EXPECT_EQ(preset.horizontalScale, test.scale) << test.code;
        EXPECT_EQ(preset.verticalScale, test.scale) << test.code;
    }
    CParagraph paragraph("AV");
    // Nothing here asked for kerning, so even this pair stays as it is.
    EXPECT_EQ(TeKernPair(paragraph.te, 'A', 'V'), 0);
}

TEST(LineBreaker, IndentsFirstLinesAndBesideMarks)
{
    UNITSTYLE style;
    style.format.firstLineIndent = 3;
    style.format.firstLineCount = 1;
    style.format.rightIndent = 1;
    // The indents leave 4 of 8 units for the first line, so "two" goes to the next one, which
    // starts at 0 again.
    auto lines = CParagraph("one two three", &style).Break(8);
    EXPECT_EQ(lines[0].text, "one ");
    EXPECT_EQ(lines[0].slot.x, 3);
    EXPECT_EQ(lines[1].slot.x, 0);

    // The mark stands at 3, behind "ab ". That leaves 3 of the 6 units to the lines below, so "ef
    // gh" with its 5 units needs two of them.
    lines = CParagraph("ab \acd ef gh").Break(6); // the lines below start at the mark
    ASSERT_EQ(lines.size(), 3u);
    EXPECT_EQ(lines[1].slot.x, 3);
    EXPECT_EQ(lines[1].text, "ef ");
}

TEST(LineBreaker, TakesHeightFromTheStylesOnTheLine)
{
    UNITSTYLE tall;
    tall.format.fontSize = 3000;
    tall.format.lineHeight = 3600;
    CParagraph paragraph("one TWO three");
    paragraph.node.runs = {{0, &paragraph.host.plain}, {4, &tall}, {7, &paragraph.host.plain}};
    auto lines = paragraph.Break(20);
    EXPECT_EQ(lines[0].slot.step, 3600);
    EXPECT_EQ(lines[0].slot.tallestStyle, &tall);
    // Counted from the baseline, so what is above it is negative.
    EXPECT_EQ(lines[0].slot.top, -2400);
    // The heights gathered for a word must be dropped again if the word does not stay on the line,
    // or the first line would be 3600 high as well.
    lines = paragraph.Break(5); // the tall word was seen, and left to the next line
    EXPECT_EQ(lines[0].slot.step, 1200);
    EXPECT_EQ(lines[1].slot.step, 3600);
    EXPECT_EQ(lines[2].slot.step, 1200);
}

TEST(LineBreaker, SetsALargeFirstLetterBesideItsLines)
{
    UNITSTYLE style;
    style.initial.advance = 5;
    style.initial.drop = 1000;
    auto lines = CParagraph("Once upon a time there was", &style).Break(14);
    ASSERT_EQ(lines.size(), 3u);
    EXPECT_EQ(lines[0].text, "Once upon "); // 9 wide without its first letter, 8 and a space fit
    EXPECT_EQ(lines[0].slot.x, 5);
    EXPECT_EQ(lines[1].slot.x, 5); // whose baseline is the letter's
    EXPECT_EQ(lines[2].slot.x, 0);

    style.format.firstLineCount = 1;
    // The letter starts at the indent and is 5 wide, so text beside it starts at the indent plus
    // 5: at 8 for 3 and at -2 for -7. The second line has no indent of its own and starts behind
    // the letter too, but never before 0.
    for (const auto& [indent, first, second] : {std::tuple(3, 8, 8), std::tuple(-7, -2, 0)}) {
        style.format.firstLineIndent = indent;
        lines = CParagraph("Once upon a time there was", &style).Break(17);
        EXPECT_EQ(lines[0].slot.x, first);
        EXPECT_EQ(lines[1].slot.x, second) << "not over the letter";
    }
}
