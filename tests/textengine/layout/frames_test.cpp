/*
 * Checks where lines land in frames: spread or moved to fill a height, in frames that grow with
 * their text, around holes, beside large first letters and from one frame to the next. Most tests
 * fill a small text by hand, have it laid out through Layout or an engine call, and compare the
 * shown lines and baselines with worked-out ones. Letters are one unit wide, and plain lines have
 * baselines at 1000 and then every 1200, so the numbers can be followed by counting. Regions are
 * drawn as pictures, whose rows and columns RegionOf scales. Styles and runs that a test changes
 * directly are unknown to the engine until a flag or a call such as TeStyleChanged reports them.
 */
#include "textengine/layout/damage_list.h"
#include "textengine/layout/flowing_text.h"
#include "textengine/layout/line_flow.h"
#include "textengine/region/region_operations.h"
#include "textengine/region/region_picture.h"
#include "textengine/text_engine.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>

using BASELINES = std::vector<int32_t>;

namespace
{

// These are the places where lines are seen, shift included, as the fit modes are judged by them.
BASELINES ShownBaselines(const TEBLOCK& block)
{
    BASELINES baselines;
    for (const SHOWNLINE& line : CFlowingText::ShownLines(block))
        baselines.push_back(line.y);
    return baselines;
}

} // namespace

TEST(Frames, FitLinesToTheirHeight)
{
    // Four lines end at 4600 in a height of 7000, which leaves 2400. At the bottom all lines move
    // by that much; spread, the one gap between paragraphs takes it all. An unknown mode such as
    // 77 acts like none.
    const struct {
        int32_t mode;
        BASELINES baselines;
    } cases[] = {
        {TE_FIT_NONE, {1000, 2200, 3400, 4600}},
        {TE_FIT_BOTTOM, {3400, 4600, 5800, 7000}},
        {TE_FIT_CENTRE, {2100, 3300, 4500, 5700}},      // (2400 - 1000 + 800) / 2
        {TE_FIT_SPREAD, {1000, 2200, 3400, 7000}},      // only the paragraphs move apart
        {TE_FIT_SPREAD_FULL, {1000, 2200, 3400, 4600}}, // for texts that go on in another block
        {77, {1000, 2200, 3400, 4600}},
    };
    CFlowingText text({"aa bb cc", "dd"});
    TEBLOCK& block = text.AddBlock(3, 7000);
    text.Layout();
    TEDAMAGES damage;
    for (const auto& test : cases) {
        // Setting the mode reports no damage itself. With reflow held back, the change is carried
        // out by TeEnableReflow, which does report it.
        TeDisableReflow(text.te);
        EXPECT_EQ(TeSetBlockFitMode(text.te, &block, test.mode), TE_OK);
        EXPECT_EQ(TeEnableReflow(text.te, damage), TE_OK);
        EXPECT_EQ(ShownBaselines(block), test.baselines) << test.mode;
        EXPECT_EQ(damage.size(), 1u);
    }

    // The text moves with the frame's bottom, up again when nothing is left free.
    TeSetBlockFitMode(text.te, &block, TE_FIT_BOTTOM);
    // 9000 leaves room above the text, 4600 is just its own depth, and 5000 moves it down by 400,
    // so that the last baseline is the height each time.
    for (const int32_t height : {9000, 4600, 5000}) {
        EXPECT_EQ(TeSetBlockHeight(text.te, &block, height, damage), TE_OK);
        EXPECT_EQ(ShownBaselines(block).back(), height);
        EXPECT_EQ(TeTextBounds(block), damage[0].textBounds);
    }
}

TEST(Frames, SpreadLinesWithinLimits)
{
    CFlowingText text({"aa bb cc"});
    TEBLOCK& block = text.AddBlock(3, 3700);
    block.fitMode = TE_FIT_SPREAD;
    text.Layout();
    // The 300 left over are shared by the two gaps within the single paragraph, 150 each, as there
    // is no gap between paragraphs to take them.
    EXPECT_EQ(ShownBaselines(block), (BASELINES{1000, 2350, 3700}));

    // Gaps of two heights grow by one factor; what limits them is shared all the same.
    UNITSTYLE high;
    high.format.lineHeight = high.format.gapBefore = high.format.paragraphStep = 20000;
    // The high style begins at letter 6, so only the third line, "cc", has it.
    text.nodes[0]->runs = {{0, &text.host.plain}, {6, &high}};
    text.nodes[0]->flags |= TE_NODE_MEASURE;
    TEDAMAGES damage;
    TeSetBlockSize(text.te, &block, damage, 3, 1000 + 3 * 21200);
    // The gaps of 1200 and 20000 make 21200, and three times that is available, so each is
    // tripled: 1000 + 3600 = 4600, and 4600 + 60000 = 64600.
    EXPECT_EQ(ShownBaselines(block), (BASELINES{1000, 4600, 64600}));
    high.format.lineHeight = high.format.gapBefore = 100000; // wider than the widest gap
    TeStyleChanged(text.te, &high, TE_STYLE_WIDTHS, damage);
    TeSetBlockSize(text.te, &block, damage, 3, 1000 + 2 * 101200);
    // Here 1200 and 100000 are doubled: 1000 + 2400 = 3400, and 3400 + 200000 = 203400.
    EXPECT_EQ(ShownBaselines(block), (BASELINES{1000, 3400, 203400}));
}

TEST(Frames, FollowTheirText)
{
    // A third line needs 3400, so the fixed height of 3000 cuts off "four". A frame that follows
    // in width takes the 13 letters of the longest paragraph without a break.
    const struct {
        uint32_t kind;
        SIZE size;
        const char* lines;
    } cases[] = {
        {TE_FRAME_FIXED, {8, 3000}, "one two |three|"},
        {TE_FRAME_AUTO_HEIGHT, {8, 3400}, "one two |three|four|"},
        {TE_FRAME_AUTO_WIDTH, {13, 3000}, "one two three|four|"},
        {TE_FRAME_AUTO_HEIGHT | TE_FRAME_AUTO_WIDTH, {13, 2200}, "one two three|four|"},
    };
    for (const auto& test : cases) {
        CFlowingText text({"one two three", "four"});
        text.host.plain.format.alignment = TE_ALIGN_RIGHT;
        TEBLOCK& block = text.AddBlock(8, 3000);
        text.Layout();
        TEDAMAGES damage;
        if (test.kind & TE_FRAME_AUTO_HEIGHT) TeSetHeightFollowsText(text.te, &block, damage);
        if (test.kind & TE_FRAME_AUTO_WIDTH) TeSetWidthFollowsText(text.te, &block, damage);
        EXPECT_EQ(text.Lines(), test.lines);
        EXPECT_EQ(block.width, test.size.cx) << test.kind;
        EXPECT_EQ(block.height, test.size.cy) << test.kind;
        // Lines set to the right end at the frame's edge, so they have to be placed by the width
        // that the text has given the frame, not by the old 8.
        for (const TELINE* line = block.firstLine; line; line = line->next)
            EXPECT_EQ(line->x + line->lineWidth, block.width) << LineText(*line);
        int32_t depth, length;
        EXPECT_EQ(TeGetLayoutDepth(text.te, &block, depth), TE_OK);
        EXPECT_EQ(TeGetLineLength(text.te, &block, length), TE_OK);
        // TE_END stands for no limit in the direction in which the frame follows its text.
        EXPECT_EQ(depth, test.kind & TE_FRAME_AUTO_HEIGHT ? TE_END : 3000);
        EXPECT_EQ(length, test.kind & TE_FRAME_AUTO_WIDTH ? TE_END : 8);

        // Only what doesn't follow the text can be set.
        EXPECT_EQ(TeSetBlockSize(text.te, &block, damage, -1, 5), TE_ERR_ARG);
        // The call succeeds even where a size follows the text; that part is passed over. With 20
        // units the long paragraph fits one line, so a height that follows shrinks from 3400 to
        // 2200.
        EXPECT_EQ(TeSetBlockSize(text.te, &block, damage, 20, 5000), TE_OK);
        EXPECT_EQ(block.width, test.kind & TE_FRAME_AUTO_WIDTH ? 13 : 20);
        EXPECT_EQ(block.height, test.kind & TE_FRAME_AUTO_HEIGHT ? 2200 : 5000);
    }
}

TEST(Frames, LetTextFlowAroundHoles)
{
    CFlowingText text({"aa bb cc dd ee ff gg hh ii jj kk ll mm nn oo", "pp", "qq"});
    // The height of 1 is a mere start: the region below brings its own size, 12 rows of 500.
    TEBLOCK& block = text.AddBlock(13, 1);
    TEDAMAGES damage;
    const PICTURE picture{
        "#############", "#############", "#############", "######..#####",
        "######..#####", "######..#####", "#############", "#############",
        "#############", "#############", "#############", "#############",
    };
    // The hole covers heights 1500 to 3000 and columns 6 and 7. The lines at 2200 and 3400 are
    // parted there, into places 6 and 5 wide, and share their baselines. A line for "qq" would
    // need 7000.
    const auto region = std::make_shared<TEREGION>(RegionOf(picture, 500, 1));
    EXPECT_EQ(TeSetBlockRegion(text.te, &block, region, damage), TE_OK);
    EXPECT_EQ(text.Lines(), "aa bb cc dd |ee ff |gg hh |ii jj |kk ll |mm nn oo|pp|");
    std::vector<POINT> places;
    for (const SHOWNLINE& line : text.ShownLines(block))
        places.push_back({line.x, line.y});
    const POINT expected[] = {{0, 1000}, {0, 2200}, {8, 2200}, {0, 3400},
                              {8, 3400}, {0, 4600}, {0, 5800}};
    EXPECT_TRUE(std::ranges::equal(places, expected,
                                   [](POINT a, POINT b) { return a.x == b.x && a.y == b.y; }));

    // Places that are too narrow for the indents are passed over.
    text.host.plain.format.leftIndent = 6;
    TeStyleChanged(text.te, &text.host.plain, TE_STYLE_LAYOUT, damage);
    EXPECT_EQ(text.Lines(), "aa bb |cc dd |ee ff |");
    // With an indent of 6, neither the left place of 6 nor the right one of 5 has room left, so
    // the second line goes below the hole, to 4600.
    EXPECT_EQ(text.ShownLines(block)[1].y, 4600);
    EXPECT_EQ(TeClearBlockRegion(text.te, &block, damage), TE_OK); // a frame without height
    EXPECT_EQ(text.Lines(), "");
}

// Where a frame gets wider, low letters would find room beside the high ones of their line.
TEST(Frames, PartLinesOnlyWhereHighLettersFindRoomAgain)
{
    // In the first case "cc" could stand low beside "AA bb" where the frame widens to 10, but the
    // high letters wouldn't fit there, so the line ends. In the second, the place from column 10
    // reaches to the top, and the line goes on in it.
    const struct {
        std::string top, bottom;
        const char* lines;
        int32_t secondX;
    } cases[] = {
        {"######....", "##########", "AA bb |cc dd ee|", 0},
        {"######....####", "##############", "AA bb |cc |dd ee|", 10},
    };
    for (const auto& test : cases) {
        CFlowingText text({"AA bb cc dd ee"});
        UNITSTYLE high;
        high.format.fontSize = high.format.lineHeight = high.format.ascent = 2000;
        high.format.fontBox = {0, 2000, 0, -200};
        text.nodes[0]->runs = {{0, &high}, {2, &text.host.plain}};
        TEBLOCK& block = text.AddBlock(14, 1);
        // Two rows of 500 are narrow, and the picture is then filled up to 14 rows with the wide
        // ones.
        PICTURE picture(2, test.top);
        picture.resize(14, test.bottom);
        const auto region = std::make_shared<TEREGION>(RegionOf(picture, 500, 1));
        TEDAMAGES damage;
        EXPECT_EQ(TeSetBlockRegion(text.te, &block, region, damage), TE_OK);
        EXPECT_EQ(text.Lines(), test.lines);
        EXPECT_EQ(text.ShownLines(block)[1].x, test.secondX);
    }
}

TEST(Frames, SetNoLineOverAnotherWhereHighLettersStandBesideHoles)
{
    // Where lines of one row have different baselines, the next has to start from the lower:
    // beside 2200 stands a high one at 2600, so "ee" comes at 2600 + 1200 = 3800 and not at 3400.
    // In the first case the high letters move their line from 2200 to 3000, where the hole has
    // begun, yet it keeps its full width.
    const struct {
        const char* name;
        size_t rowsAbove;
        std::vector<std::string> paragraphs;
        std::array<int32_t, 2> high; // letters of the first one, from the first to behind the last
        const char* lines;
        BASELINES baselines;
    } cases[] = {
        {"they move their line down, over the hole",
         5,
         {"aa aa aa aa a bb bb BB bb b cc dd"},
         {20, 22},
         "aa aa aa aa a |bb bb BB bb b |cc dd|",
         {1000, 3000, 4200}},
        {"they begin behind the hole",
         0,
         {"aa aa bb cc cc DD ee"},
         {15, 17},
         "aa aa |bb |cc cc |DD |ee|",
         {1000, 1000, 2200, 2600, 3800}},
        {"they follow others there",
         0,
         {"aa aa bb cc cc d D ee"},
         {17, 18},
         "aa aa |bb |cc cc |d D |ee|",
         {1000, 1000, 2200, 2600, 3800}},
        {"there are none", 0, {"aa", "bb bb cc"}, {2, 2}, "aa|bb bb |cc|", {1000, 2200, 2200}},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        CFlowingText text(test.paragraphs);
        UNITSTYLE high;
        high.format.fontSize = high.format.lineHeight = 2000;
        // With equal bounds, as in the last case, the high run has no letters and must move
        // nothing.
        text.nodes[0]->runs = {
            {0, &text.host.plain}, {test.high[0], &high}, {test.high[1], &text.host.plain}};
        TEBLOCK& block = text.AddBlock(14, 1);
        PICTURE picture(test.rowsAbove, "##############");
        picture.resize(20, "######....####");
        const auto region = std::make_shared<TEREGION>(RegionOf(picture, 500, 1));
        TEDAMAGES damage;
        EXPECT_EQ(TeSetBlockRegion(text.te, &block, region, damage), TE_OK);
        EXPECT_EQ(text.Lines(), test.lines);
        EXPECT_EQ(ShownBaselines(block), test.baselines);
    }
}

// They go on to a place that is wide enough, as long as that pushes out no other word.
TEST(Frames, KeepWordsWhole)
{
    // Above, the frame has two places of 3 units; only below is it 9 wide. Keeping "open" whole
    // gives up those upper places, so with five words "too" would be pushed out and "open" is
    // torn, unless a next frame can take "too".
    const struct {
        const char* words;
        SIZE next; // frame
        const char* lines;
    } cases[] = {
        {"open now", {}, "open now|"},
        {"open now and then", {}, "open now |and then|"},
        {"open now and then too", {}, "op|en |now and |then too|"},
        {"open abc\tde\tfg\thi jkl", {}, "op|en |abc\tde\tfg\t|hi jkl|"}, // tabs keep their blanks
        {"open now and then too", {9, 1000}, "open now |and then |/too|"},
        {"our restaurant", {}, "our |re|staurant|"},  // nowhere wide enough
        {"restaurant", {10, 1000}, "re|st|aurant|/"}, // rather than leave the frame empty
        {"now and then restaurant", {10, 1000}, "now |and |then |/restaurant|"},
        {"now and then restaurant", {9, 1000}, "now |and |then |restaura|/nt|"},
    };
    for (const auto& test : cases) {
        CFlowingText text({"x"});
        TEBLOCK& pointed = text.AddBlock(9, 5500);
        // Four rows of 500 have a gap in the middle, and seven full ones follow, which makes the
        // height of 5500.
        PICTURE picture(4, "...###...");
        picture.resize(11, "#########");
        pointed.frameKind = TE_FRAME_REGION;
        pointed.region = std::make_shared<TEREGION>(RegionOf(picture, 500, 1));
        if (test.next.cx > 0) text.AddBlock(test.next.cx, test.next.cy);
        // Laying out "x" first makes each text a change to lines that exist. Coming back to "open
        // now" afterwards shows that no torn word lingers.
        EXPECT_EQ(text.Layout(), test.next.cx > 0 ? "x|/" : "x|");
        text.SetText(0, test.words);
        EXPECT_EQ(text.Layout(), test.lines) << test.words;
        text.SetText(0, "open now");
        EXPECT_EQ(text.Layout(), test.next.cx > 0 ? "open now|/" : "open now|");
    }
}

TEST(Frames, HoldLargeFirstLettersAndTheLinesBesideThem)
{
    CFlowingText text({"aa bb", "Once upon a time", "cc"});
    UNITSTYLE lettered, tall;
    lettered.initial.advance = 5;
    lettered.initial.drop = 1200;
    tall.format.fontSize = 2000;
    tall.format.lineHeight = 2400;
    // The tall run covers "upon" in the line of the large letter, which moves that line to 1000 +
    // 2400 = 3400.
    text.nodes[1]->runs = {{0, &lettered}, {5, &tall}, {9, &lettered}};
    TEBLOCK& block = text.AddBlock(14, 9999);
    EXPECT_EQ(text.Layout(), "aa bb|Once upon |a time|cc|");
    EXPECT_EQ(text.Baselines(block), (BASELINES{1000, 3400, 4600, 5800}));
    // The line beside the large letter is set in by its advance of 5.
    EXPECT_EQ(block.firstLine->next->next->x, 5);

    // One that would hang out begins the next frame, unless that pushes out the last words.
    TEDAMAGES damage;
    text.nodes[1]->runs = {{0, &lettered}};
    text.AddBlock(14, 4000);
    // At 2200 the letter would reach 1200 further down, to 3400, and out of a height of 2300, so
    // the paragraph starts in the next frame.
    TeSetBlockSize(text.te, &block, damage, 14, 2300);
    EXPECT_EQ(text.Lines(), "aa bb|/Once upon |a time|cc|");
    // Now that frame holds only two lines, and "cc" would be lost, so the letter may hang out of
    // the first.
    TeSetBlockSize(text.te, text.blocks[1], damage, 14, 3000);
    EXPECT_EQ(text.Lines(), "aa bb|Once upon |/a time|cc|");
}

TEST(Frames, KeepWordsApartAtTabsWhileThereIsRoom)
{
    // The six letters fill the width of 6 by themselves. With a second line, "ef" moves down and
    // the tabs keep some width; without one, they give it up so that no text is lost.
    for (const auto& [height, lines] : {std::pair(2200, "ab\tcd\t|ef|"), {1000, "ab\tcd\tef|"}}) {
        CFlowingText text({"ab\tcd\tef"}); // without stops
        text.AddBlock(6, height);
        EXPECT_EQ(text.Layout(), lines);
    }
}

TEST(Frames, LetUprightLinesFollowTheirShape)
{
    CFlowingText text({"aa bb cc dd ee ff gg hh ii"});
    TEBLOCK& block = text.AddBlock(5000, 12);
    block.mode = TE_VERTICAL;
    block.frameKind = TE_FRAME_REGION;
    // The upper 5 units are 5000 wide, the rest only 2500. Upright lines start at the right, where
    // they are 5 long, and get the full 12 in the left half.
    block.region = std::make_shared<TEREGION>(
        TEREGION{1, {0, 0, 5000, 12}, {{{0, 5000}, 0, 5}, {{0, 2500}, 5, 12}}});
    EXPECT_EQ(text.Layout(), "aa bb |cc dd |ee ff gg hh |ii|"); // from right to left
}

TEST(Frames, TakeWordsThatWereTornBefore)
{
    CFlowingText text({"now", "restaurant", "and then"});
    text.AddBlock(9, 3400);
    TEBLOCK& next = text.AddBlock(9, 3400);
    EXPECT_EQ(text.Layout(), "now|restaura|nt|/and then|");
    TEDAMAGES damage;
    // Only the second frame changes, but the layout has to start again in the first, where the
    // word was torn: its ten letters now fit whole in the next frame.
    TeSetBlockSize(text.te, &next, damage, 10, 3400);
    EXPECT_EQ(text.Lines(), "now|/restaurant|and then|");
}

TEST(Frames, FindRoomInRegions)
{
    const TEREGION region = RegionOf({"..####....####", "..####....####", "..############",
                                      "..............", "##############", "##############"});
    // When a height has no place left, the search goes down by the step and starts at the left
    // again. The start far above lands on 3, which is -1'000'000'001 plus whole steps of 4; a
    // negative step counts by its size, so -11 leads to 1. Without steps only one height is tried.
    const struct {
        const char* name;
        TEROOM wanted;
        int64_t step;
        TEROOM found;
    } cases[] = {
        {"first place", {TE_START, 0, 3, 5}, 4, {2, 0, 4, 5}},
        {"next to it", {6, 0, 3, 5}, 4, {10, 0, 4, 5}},
        {"behind the last", {14, 0, 3, 5}, 4, {2, 4, 4, 5}},
        {"wider", {TE_START, 0, 5, 5}, 4, {0, 40, 14, 5}}, // the row below the wide one is empty
        {"from above", {TE_START, -1'000'000'001, 3, 5}, 4, {2, 3, 4, 5}},
        {"from above, backwards", {TE_START, -11, 3, 5}, -4, {2, 1, 4, 5}},
        {"without steps", {TE_START, -11, 3, 5}, 0, {2, 0, 4, 5}},
        {"without steps behind the last", {14, 0, 3, 5}, 0, {}},
        {"into the last row", {TE_START, 50, 3, 5}, 4, {}},
        {"too high", {TE_START, 0, 3, 31}, 4, {}},
        {"far below", {TE_START, 1'000'000, 3, 5}, 1, {}},
    };
    for (const auto& test : cases) {
        // A width of 0 means that no place was found.
        const TEROOM found = TeRegionLineSlot(region, test.wanted, test.step);
        EXPECT_EQ(found.x, test.found.x) << test.name;
        EXPECT_EQ(found.y, test.found.y) << test.name;
        EXPECT_EQ(found.width, test.found.width) << test.name;
    }

    // High texts in a frame of many rows, each of which begins behind the one above.
    TEREGION slanted{10, {}, {}};
    for (int32_t row = 0; row < 10'000; ++row) {
        // Row n is free from n to 20'000, so a text over many rows gets only what the lowest of
        // them leaves.
        const TESPAN span{row, 20'000};
        TeRegionAddRows(slanted, 10 * row, 10 * row + 10, {&span, 1});
    }
    // 40'000 covers rows 0 to 3999, which leaves 16'001 units. 60'000 reaches row 5999 with only
    // 14'001, and 100'001 is higher than the whole region.
    EXPECT_EQ(TeRegionLineSlot(slanted, {TE_START, 0, 15'000, 40'000}, 1).x, 3999);
    EXPECT_EQ(TeRegionLineSlot(slanted, {TE_START, 0, 15'000, 60'000}, 1).width, 0);
    EXPECT_EQ(TeRegionLineSlot(slanted, {TE_START, 0, 10, 100'001}, 1).width, 0);
}
