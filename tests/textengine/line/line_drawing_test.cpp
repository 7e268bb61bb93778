/*
 * Draws laid out lines and checks the runs and glyphs that reach the host, and then the way
 * between positions in the text and places on the line. LayOut builds the lines in the paragraph's
 * block and gives the first one; the others are reached through next or lastLine. Drawing, hit
 * testing and highlighting work on such a line, so a test may also change its place or mode by
 * hand before it draws.
 */
#include "textengine/line/line_drawing.h"
#include "textengine/line/line_position.h"
#include "textengine/line/paragraph.h"

#include <gtest/gtest.h>

namespace
{

// What the host gets: each run as "x:text".
std::string Draw(CParagraph& paragraph, TELINE& line)
{
    // The host collects what is drawn, so a second drawing would be added to the first. The runs
    // stay there afterwards for a closer look.
    paragraph.host.drawn.clear();
    TeDrawLine(paragraph.te, line);
    std::string text;
    for (const DRAWNRUN& drawn : paragraph.host.drawn) {
        text += std::to_string(drawn.run.x) + ':' + drawn.text + '|';
    }
    return text;
}

} // namespace

TEST(LineDrawing, DrawsRunsWhereTheyStand)
{
    UNITSTYLE other;
    CParagraph paragraph("one two three");
    paragraph.node.runs = {{0, &paragraph.host.plain}, {4, &other}, {7, &paragraph.host.plain}};
    TELINE& line = paragraph.LayOut(20);
    // Runs are placed from the start of the line: 5 and four letters make 9, and three more make
    // 12.
    line.x = 5;
    EXPECT_EQ(Draw(paragraph, line), "5:one |9:two|12: three|");
    EXPECT_EQ(paragraph.host.drawn[1].run.style, &other);

    CParagraph word("abcdefgh");
    // The hyphen is not in the text, but is drawn with the line that it ends.
    EXPECT_EQ(Draw(word, word.LayOut(5)), "0:abcd-|");
    EXPECT_EQ(Draw(word, *word.block.lastLine), "0:efgh|");
}

TEST(LineDrawing, ContinuesLongLinesInBatches)
{
    CParagraph paragraph(std::string(450, 'x'));
    // A run holds at most 200 letters here, and each one starts where the one before it ended.
    EXPECT_EQ(Draw(paragraph, paragraph.LayOut(1000)), "0:" + std::string(200, 'x') +
                                                           "|200:" + std::string(200, 'x') +
                                                           "|400:" + std::string(50, 'x') + '|');
}

TEST(LineDrawing, FillsTabsWithLeaders)
{
    UNITSTYLE style;
    style.otherWidths['.'] = 4;
    // The tab starts at 2 and a dot is 4 wide, so the first dot stands at 4 with a blank before
    // it. Up to 16 there is room for three; up to 19 the last 3 units stay blank; up to 5 not even
    // one fits.
    const struct {
        int32_t stop;
        const char* drawn; // a tab from 2 to there
    } cases[] = {
        {16, "0:ab ...cd|"},  // leaders on multiples of 4
        {19, "0:ab ... cd|"}, // and blank room up to the stop
        {5, "0:ab cd|"},      // too short for one
        {2000000000, "0:ab cd|"},
    };
    for (const auto& test : cases) {
        style.tabs = {{test.stop, 0, '.'}};
        CParagraph paragraph("ab\tcd", &style);
        EXPECT_EQ(Draw(paragraph, paragraph.LayOut(2000000100)), test.drawn) << test.stop;
        int64_t width = 0;
        for (const TEGLYPH& glyph : paragraph.host.drawn[0].glyphs)
            width += glyph.advanceX;
        // The letters "abcd" take 4 units and the tab the stop less 2, with or without leaders.
        // Otherwise the text behind the tab would be drawn in the wrong place.
        EXPECT_EQ(width, int64_t(test.stop) + 2);
    }
    // Those of fills may stand half a width further in every other line.
    style.tabs = {{0, 1, '.'}};
    // The second line is the one drawn. In a width of 14 its dots stand at 6 and 10, which is 2
    // beyond the multiples of 4, and so end right at 14.
    for (const auto& [width, drawn] : {std::pair(5, "0:b |"), std::pair(14, "0:b ..|")}) {
        CParagraph paragraph("a\nb\x19", &style);
        EXPECT_EQ(Draw(paragraph, *paragraph.LayOut(width).next), drawn);
    }
    // A mere blank has none, though it may be as wide.
    style.otherWidths.clear();
    // "ab" has passed the stop at 1, so the tab is just a blank of one unit, which a dot of one
    // unit would fill.
    style.tabs = {{1, 0, '.'}};
    CParagraph paragraph("ab\tcd", &style);
    EXPECT_EQ(Draw(paragraph, paragraph.LayOut(20)), "0:ab cd|");
}

// Without blanks letters move apart, and nothing else does: neither tabs and marks nor spaces that
// keep their width.
TEST(LineDrawing, FillsJustifiedLinesToTheirEnd)
{
    UNITSTYLE style;
    style.format.alignment = TE_ALIGN_JUSTIFY | TE_ALIGN_LAST_LINE;
    style.tabs = {{12, 0, '.'}};
    for (const char* text :
         {"abc", "ab\tc", "ab\t", "a b\tcd", "ab\t ", "a\x07z", "a\x1Cz", "ab\n"}) {
        CParagraph paragraph(text, &style);
        TELINE& line = paragraph.LayOut(20);
        Draw(paragraph, line);
        // The start of the last visible glyph is kept and not its end, since its advance may
        // include letter spacing that nobody sees. Its own width of 1 is added below.
        int32_t last = 0, end = 0; // of what is seen
        for (const TEGLYPH& glyph : paragraph.host.drawn.at(0).glyphs) {
            if (glyph.code > ' ') last = end;
            end += glyph.advanceX;
        }
        EXPECT_NEAR(last + 1, 20, 1) << text;
    }
}

TEST(LineDrawing, FindsPositionsAndTheirPlaces)
{
    UNITSTYLE style;
    style.charWidth = 10;
    style.format.minWordSpace = style.format.wordSpace = style.format.maxWordSpace = 10;
    CParagraph paragraph("ab cd ef abcdefgh", &style);
    paragraph.LayOut(60);
    const TELINE& first = *paragraph.block.firstLine; // "ab cd "
    const TELINE& broken = *first.next->next;         // "abcde-"
    ASSERT_EQ(LineText(broken), "abcde");
    // From the middle of a letter on, the hit goes to its far side: 14 gives the position at 10,
    // and 15 the one at 20. Position 14 ends the broken line and also starts the next one, so its
    // place depends on the line that is asked: here it is 60, behind the hyphen.
    const struct {
        const TELINE& line;
        int32_t x;
        int32_t position, placeX;
    } cases[] = {
        {first, -100, 0, 0},
        {first, 14, 1, 10},
        {first, 15, 2, 20},
        {first, 1000, 5, 50},   // before the last space: behind it stands the next line
        {broken, 1000, 14, 60}, // behind the hyphen
        {*paragraph.block.lastLine, 1000, 17, 30},
    };
    for (const auto& test : cases) {
        // The point is 3 units off the baseline, which gives the 9 in the squared distance: from
        // 14 to 10 it is 16 + 9.
        const TELINEHIT hit = TeHitTestLine(paragraph.te, test.line, {test.x, test.line.y + 3});
        EXPECT_EQ(hit.position, test.position) << test.x;
        EXPECT_EQ(hit.x, test.placeX) << test.x;
        EXPECT_EQ(hit.distance, double(test.x - test.placeX) * (test.x - test.placeX) + 9);
        EXPECT_EQ(TeLineOffsetOf(paragraph.te, test.line, test.position), test.placeX);
    }
}

TEST(LineDrawing, HighlightsThePartOfARangeOnTheLine)
{
    CParagraph paragraph("one two ");
    TELINE& line = paragraph.LayOut(20);
    const auto highlight = [&](int32_t from, int32_t to) {
        // Stays like this if no piece is reported, which tells that case from an empty piece.
        TERECT rect{-1, 0, 0, 0};
        TeHighlightLineRange(paragraph.te, line, from, to,
                             [&](const TERECT& piece, TEBLOCK&) { rect = piece; });
        return rect;
    };
    EXPECT_EQ(highlight(TE_START, TE_END), (TERECT{0, 200, 9, 1000})); // the end as a blank
    // The ends may come in either order.
    EXPECT_EQ(highlight(5, 3), (TERECT{3, 200, 2, 1000}));
    // The text ends at 8, so this range has no part in the line.
    EXPECT_EQ(highlight(9, 12), (TERECT{-1, 0, 0, 0}));
    EXPECT_EQ(highlight(TE_END, TE_END), (TERECT{-1, 0, 0, 0}));
}

TEST(LineDrawing, StandsALargeLetterBeforeTheText)
{
    UNITSTYLE style, behind;
    style.initial.advance = 5;
    style.initial.drop = 1000;
    CParagraph paragraph("Once upon", &style);
    paragraph.node.runs.push_back({1, &behind});
    TELINE& line = paragraph.LayOut(20);
    // A drawing that fails must leave the line as it was, or the next one would lack the large
    // letter.
    paragraph.host.hasMemory = false;
    EXPECT_THROW(Draw(paragraph, line), std::bad_alloc);
    paragraph.host.hasMemory = true; // it is still there
    EXPECT_EQ(Draw(paragraph, line), "0:O|5:nce upon|");
    EXPECT_TRUE(paragraph.host.drawn[0].run.initialLetter);
    EXPECT_EQ(paragraph.host.drawn[0].run.style, &style);
    EXPECT_EQ(paragraph.host.drawn[1].run.style, &behind);
    // The baseline of the line at 1000 and the drop of 1000.
    EXPECT_EQ(paragraph.host.drawn[0].run.y, 2000);
    EXPECT_EQ(TeLineOffsetOf(paragraph.te, line, 0), 0);
    EXPECT_EQ(TeLineOffsetOf(paragraph.te, line, 1), 5);
    EXPECT_EQ(TeHitTestLine(paragraph.te, line, {-1, 1000}).position, 0);

    // The drop now goes against x, from 7000 to 6000, and the advance of 5 runs along y: the text
    // starts at 5 and the letter before it at 0.
    line.mode = {2, 3}; // downwards, and the next lines stand on the left
    line.x = 7000;
    line.y = 5;
    paragraph.block.width = 20'000;
    Draw(paragraph, line);
    EXPECT_EQ(paragraph.host.drawn[0].run.x, 6000);
    EXPECT_EQ(paragraph.host.drawn[0].run.y, 0);
    EXPECT_EQ(paragraph.host.drawn[0].glyphs[0].advanceY, 5);
}
