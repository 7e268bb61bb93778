// Small letters that stand over others, as a host may ask for them.
#include "textengine/edited_text.h"
#include "textengine/line/line_position.h"

#include <gtest/gtest.h>

namespace
{

// "ab" is written small over "C", and "x" over "E".
class CAnnotatedText
{
public:
    explicit CAnnotatedText(int32_t width) : text("", width)
    {
        small.charWidth = 4;
        large.charWidth = 10;
        small.format.fontSize = 400;
        large.format.fontSize = 1000;
        small.format.breaksAnywhere = large.format.breaksAnywhere = true;
        small.format.isAnnotation = true;
        // The runs make "ab" and "x" small: positions 1 and 2 stand over position 3, and 5 stands
        // over 6.
        const TETEXTREC record{"LabCDxEF",
                               {{0, &large}, {1, &small}, {3, &large}, {5, &small}, {6, &large}}};
        EXPECT_EQ(TeReplaceContentText(*text.te, text.block->content, record, text.damage), TE_OK);
    }

    UNITSTYLE small, large;
    CEditedText text;
};

} // namespace

TEST(Annotations, StandOverTheLetterBehindThem)
{
    CAnnotatedText annotated(1000);
    CEditedText& text = annotated.text;
    const TELINE& line = *text.block->firstLine;
    EXPECT_EQ(text.Lines(), "LabCDxEF|");
    EXPECT_EQ(line.lineWidth, 50) << "five letters of full size";

    // Small letters are drawn at half the size of the large ones, 1000 above the baseline, and
    // centred: "ab" is 10 wide and starts with its "C" at 10, while "x" is 5 wide over the "E"
    // from 30 to 40 and starts at 32, the half dropped.
    ASSERT_EQ(TeDrawBlock(*text.te, text.block), TE_OK);
    std::string drawn;
    for (const DRAWNRUN& run : text.host.drawn) {
        drawn += run.text + ' ' + std::to_string(run.run.fontSize) + ' ' +
                 std::to_string(run.run.x) + ',' + std::to_string(run.run.y - line.y) + "; ";
    }
    // Letters of 4 in a size of 400 are 5 wide in a size of 500.
    EXPECT_EQ(drawn, "L 1000 0,0; ab 500 10,-1000; CD 1000 10,0; x 500 32,-1000; EF 1000 30,0; ");

    std::string places, hits;
    // Places do not rise steadily: "b" is at 15, but the "C" below it is back at 10.
    for (int32_t position = 0; position <= 8; ++position)
        places += std::to_string(TeLineOffsetOf(*text.te, line, position)) + ' ';
    EXPECT_EQ(places, "0 10 15 10 20 30 30 40 50 ");
    // Where two positions share a place, the hit gives the earlier one: 12 is nearest to 10, the
    // place of both 1 and 3, and gives 1.
    for (const int32_t x : {2, 12, 18, 22, 32, 38, 48})
        hits += std::to_string(TeHitTestLine(*text.te, line, {x, line.y}).position) + ' ';
    EXPECT_EQ(hits, "0 1 4 4 5 7 8 ");
}

TEST(Annotations, LeaveTabsWhereTheyAreWhenTextIsTyped)
{
    CAnnotatedText annotated(1000);
    CEditedText& text = annotated.text;
    // Text at this stop ends there, so the width of the tab depends on the text behind it, in
    // which small letters must take no room.
    annotated.large.tabs = {{200, 1}};
    const TETEXTREC record{"\tabC D",
                           {{0, &annotated.large}, {1, &annotated.small}, {3, &annotated.large}}};
    ASSERT_EQ(TeReplaceContentText(*text.te, text.block->content, record, text.damage), TE_OK);
    const int32_t width = text.block->content->cells[0].width;
    // The typed letter is taken away again, so the tab must come back to the width it had.
    text.Type(">>>>>>x~");
    EXPECT_EQ(text.Text(), "\tabC D");
    EXPECT_EQ(text.block->content->cells[0].width, width);
}

TEST(Annotations, StayWithTheirLetterAndInTheLinesBox)
{
    for (const int32_t width : {10, 20, 30, 40}) {
        CAnnotatedText annotated(width);
        // A line that ended in 'b' would have parted the small letters from their "C".
        for (const TELINE* line = annotated.text.block->firstLine; line; line = line->next)
            EXPECT_NE(LineText(*line).back(), 'b') << width;
        EXPECT_EQ(annotated.text.Text(), "LabCDxEF");
    }
    CAnnotatedText annotated(1000);
    // 16 wide at a size of 400 becomes 20 at 500. Two of them, centred over the "C" from 10 to 20,
    // reach from -5 to 35.
    annotated.small.charWidth = 16; // both together are 40 wide over a letter of 10
    TEDAMAGES damage;
    // The cells were measured with the old width, so the engine has to be told that it changed.
    EXPECT_EQ(TeStyleChanged(*annotated.text.te, &annotated.small, TE_STYLE_WIDTHS, damage), TE_OK);
    const TERECT& ink = annotated.text.block->firstLine->inkRect;
    EXPECT_LE(ink.x, -5);
    EXPECT_GE(ink.x + ink.width, 50);
    // The small letters stand 1000 above the baseline and are 500 high.
    EXPECT_LE(ink.y, annotated.text.block->firstLine->y - 1500);
}
