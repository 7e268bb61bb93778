#include "textengine/edited_text.h"

TEST(Selection, FollowsAPoint)
{
    // At width 20 each paragraph fits on one line, so y 900 falls into the first line and y 2100
    // into the second, which starts at 1200.
    CEditedText text("one two/three", 20);
    const struct {
        POINT point;
        TESELECTUNIT unit;
        const char* selected;
    } cases[] = {
        {{5, 900}, TE_SELECT_CARET, "one t|wo/three"},
        {{5, 900}, TE_SELECT_WORD, "one [two]/three"},
        {{5, 900}, TE_SELECT_LINE, "[one two]/three"},
        {{5, 2100}, TE_SELECT_NODE, "one two/[three]"},
        {{5, 900}, TE_SELECT_ALL, "[one two/three]"},
        {{100000, 900}, TE_SELECT_CARET, "one two|/three"},
        {{INT32_MIN, INT32_MIN}, TE_SELECT_CARET, "|one two/three"},
        {{0, INT32_MAX}, TE_SELECT_CARET, "one two/three|"}, // far below the last line: its end
    };
    for (const auto& test : cases) {
        EXPECT_EQ(TeSelectAtPoint(*text.te, text.block, test.point, test.unit, text.selection),
                  TE_OK);
        EXPECT_EQ(text.Selected(), test.selected);
    }
}

// Every highlight is inverted, and what was inverted twice is gone.
TEST(Selection, HighlightFollowsTheMouse)
{
    // The drag crosses both a line break within a paragraph and the paragraph's end.
    CEditedText text("one two three four/five six", 10);
    std::vector<std::vector<bool>> screen(4, std::vector<bool>(40));
    const TEHIGHLIGHT invert = [&](const TERECT& piece, TEBLOCK&) {
        // The range is half open, so a caret's piece of width 0 inverts nothing here.
        for (int32_t x = piece.x; x < piece.x + piece.width; ++x) {
            // Pieces start 200 below the top of their line, so the division finds the row: 1400 /
            // 1200 is row 1.
            const size_t line = size_t(piece.y) / 1200;
            screen[line][size_t(x)] = !screen[line][size_t(x)];
        }
    };
    ASSERT_EQ(TeSelectBegin(*text.te, text.block, {2, 2100}, invert, text.selection), TE_OK);
    // The points pass the anchor in both directions and go below the last line, so the highlight
    // has to grow, shrink and change sides.
    for (const POINT point :
         {POINT{5, 2100}, {3, 900}, {1, 2100}, {4, 4500}, {0, 900}, {6, 3300}}) {
        ASSERT_EQ(TeSelectMove(*text.te, text.block, point, invert, text.selection), TE_OK);
        auto expected = screen;
        // Hiding inverts the whole selection once more. The screen is blank afterwards only if the
        // moves so far have left exactly the selection lit.
        TeHideSelection(*text.te, text.selection, invert);
        EXPECT_EQ(screen, std::vector(4, std::vector<bool>(40))) << point.x << ' ' << point.y;
        // The lit picture is put back because the next move inverts only the difference from this
        // one.
        screen = expected;
    }
    EXPECT_EQ(TeSelectEnd(*text.te, text.block, text.selection), TE_OK);
    // The drag ended away from its anchor, so the selection is a range and there is no caret to
    // toggle.
    EXPECT_EQ(TeToggleCaret(*text.te, text.selection, invert), TE_UNCHANGED);
}

// Where a line ends with a hyphen, one place has two carets. Nothing lies between them.
TEST(Selection, IsEmptyBetweenTheCaretsOfOnePlace)
{
    // The first line is "well-", so offset 5 is both its end, at x 5, and the start of the next
    // line, at x 0. Only atLineEnd tells the two apart.
    CEditedText text("well-known facts", 6);
    std::vector<TERECT> pieces;
    const TEHIGHLIGHT take = [&](const TERECT& piece, TEBLOCK&) { pieces.push_back(piece); };
    TEPOSITION before, behind;
    before.chain = behind.chain = text.block->content;
    before.offset = behind.offset = 5;
    before.atLineEnd = true;
    EXPECT_EQ(TeMakeSelection(*text.te, &behind, &before, text.selection), TE_OK);
    EXPECT_EQ(TeShowSelection(*text.te, text.selection, take), TE_OK);
    EXPECT_EQ(TeMakeSelection(*text.te, &before, &behind, text.selection), TE_OK);
    EXPECT_EQ(TeShowSelection(*text.te, text.selection, take), TE_OK);
    // The piece stands where the second position given is, as that one is the caret: first at the
    // line's end, then at the next line's start.
    EXPECT_EQ(pieces, (std::vector<TERECT>{{5, 200, 0, 1000}, {0, 1400, 0, 1000}}));

    // From the second line's start to the first line's end and on: only what is new is inverted.
    pieces.clear();
    TeSelectBegin(*text.te, text.block, {0, 2100}, take, text.selection);
    // Only the steps to and from x 3 cross letters. Each inverts the two places from 3 to 5, the
    // second time to clear them; the steps between the two carets of offset 5 add no width.
    for (const POINT point : {POINT{9, 900}, {3, 900}, {9, 900}, {0, 2100}})
        TeSelectMove(*text.te, text.block, point, take, text.selection);
    std::erase_if(pieces, [](const TERECT& piece) { return piece.width == 0; });
    EXPECT_EQ(pieces, (std::vector<TERECT>{{3, 200, 2, 1000}, {3, 200, 2, 1000}}));
}

TEST(Selection, IsDeletedCopiedAndPasted)
{
    // Where the range spans paragraphs, what remains of the first and the last is joined: cutting
    // "bc/de" leaves "af". Pasting at the caret has to divide them again.
    const struct {
        int32_t place[4];
        const char *copied, *left;
    } cases[] = {
        {{0, 1, 0, 2}, "b", "a|c/def/ghi"}, {{0, 1, 1, 2}, "bc/de", "a|f/ghi"},
        {{0, 0, 1, 3}, "abc/def", "|/ghi"}, {{2, 1, 0, 2}, "c/def/g", "ab|hi"}, // backwards
        {{0, 0, 2, 3}, "abc/def/ghi", "|"},
    };
    for (const auto& test : cases) {
        CEditedText text("abc/def/ghi");
        text.Select(test.place[0], test.place[1], test.place[2], test.place[3]);
        TENODE* cut;
        EXPECT_EQ(TeCutSelection(*text.te, text.selection, cut, text.damage), TE_OK);
        EXPECT_EQ(ChainText(cut), test.copied);
        EXPECT_EQ(text.Selected(), test.left);
        EXPECT_EQ(TePasteContent(*text.te, text.selection, cut, text.damage), TE_OK);
        EXPECT_EQ(text.Text(), "abc/def/ghi");
        EXPECT_EQ(text.Lines(), "abc|def|ghi|");
        // Pasting doesn't use up the cut chain. It is still an object of its own, and the caller
        // destroys it.
        EXPECT_EQ(TeDestroyObject(*text.te, cut), TE_OK);
    }
}

TEST(Selection, HandsOutItsWords)
{
    CEditedText text("one a two3/four five six", 30);
    std::string words;
    const TEWORDCALLBACK replace = [&](const std::u16string& word, std::u16string& replacement) {
        // The single letter "a" and the digit behind "two" are never handed out, and "six" isn't
        // reached because "five" stops the walk.
        words.append(word.begin(), word.end()).append(" ");
        replacement = word == u"two" ? u"twenty" : u"4";
        // The replacement is filled in for "one" as well, but the result 1 makes the engine ignore
        // it.
        return word == u"one" ? 1 : word == u"five" ? 2 : 0; // keep, take and stop, take
    };
    text.Select(0, 0, 1, 13);
    // The callback's 2 comes back as the status, after the replacement for "five" has been made.
    EXPECT_EQ(TeReplaceWords(*text.te, text.selection, replace, text.damage), TESTATUS(2));
    EXPECT_EQ(words, "one two four five ");
    EXPECT_EQ(text.Text(), "one a twenty3/4 4 six");
    EXPECT_EQ(text.Lines(), "one a twenty3|4 4 six|");
    // This walk goes through the whole chain from its first node. It finds "twenty" and "six",
    // passes over the digits put in before, and nothing stops it.
    EXPECT_EQ(TeReplaceWordsInChain(*text.te, text.block->content, replace, text.damage), TE_OK);
    EXPECT_EQ(text.Lines(), "one a 43|4 4 4|");
}

TEST(Selection, TellsAndTakesItsStyles)
{
    CEditedText text("abc/def");
    UNITSTYLE bold;
    // The range starts and ends within paragraphs, so runs have to be divided at offset 1 of the
    // first and offset 2 of the second.
    text.Select(0, 1, 1, 2);
    EXPECT_EQ(TeSetSelectionValue(*text.te, text.selection, &bold, text.damage), TE_OK);
    std::vector<TESTYLECHANGE> runs;
    TESELECTION* all;
    EXPECT_EQ(TeSelectAtPoint(*text.te, text.block, {}, TE_SELECT_ALL, all), TE_OK);
    EXPECT_EQ(TeGetSelectionRuns(*text.te, all, runs), TE_OK);
    std::string told;
    for (TESTYLECHANGE& run : runs) {
        told += std::to_string(run.nodeNumber) + std::to_string(run.position);
        // The run is told before its value is exchanged below; the other way round no "b" would
        // appear.
        told += run.value == &bold ? "b " : run.value ? "p " : ". ";
        if (run.value == &bold) run.value = &text.host.plain;
    }
    // Each entry is paragraph, position and style. A run without a style closes each paragraph at
    // its length, here 3.
    EXPECT_EQ(told, "00p 01b 03. 10b 12p 13. ");

    // The runs say themselves where they belong, so no selection is passed.
    EXPECT_EQ(TeSetSelectionStyle(*text.te, runs, text.damage), TE_OK);
    std::vector<TESTYLE*> styles;
    EXPECT_EQ(TeGetSelectionStyles(*text.te, all, styles), TE_OK);
    // Two paragraphs in one style give a single entry, so styles are listed once and not per run.
    EXPECT_EQ(styles, (std::vector<TESTYLE*>{&text.host.plain}));
}

TEST(Selection, FollowsItsTextToOtherLines)
{
    CEditedText text("one two three", 20);
    text.Select(0, 4, 0, 7);
    // At width 5 each word gets its own line. The selection keeps its offsets 4 to 7, so it now
    // covers x 0 to 3 of the second line.
    EXPECT_EQ(TeSetBlockSize(*text.te, text.block, text.damage, 5, 100000), TE_OK);
    std::vector<TERECT> pieces;
    EXPECT_EQ(TeShowSelection(*text.te, text.selection,
                              [&](const TERECT& piece, TEBLOCK&) { pieces.push_back(piece); }),
              TE_OK);
    EXPECT_EQ(pieces, (std::vector<TERECT>{{0, 1400, 3, 1000}}));
}

TEST(Selection, OutlivesWhatItNamed)
{
    CEditedText text("abc/def");
    TESELECTION* old = text.selection;
    EXPECT_EQ(TeShowSelection(*text.te, nullptr, {}), TE_ERR_KIND);
    TEPOSITION anchor, caret;
    text.Select(1, 1, 1, 2);
    EXPECT_EQ(TeGetSelectionPoints(*text.te, text.selection, anchor, caret), TE_OK);
    EXPECT_EQ(anchor.charBefore, 'd');
    // The position's lineY is the baseline: 1000 for the first line and 1200 more for the second.
    EXPECT_EQ(anchor.lineY, 2200);
    TEDAMAGES damage;
    // With the block its selection goes too, and the calls below answer the old pointer with
    // TE_ERR_KIND.
    EXPECT_EQ(TeDestroyBlock(*text.te, text.block, damage), TE_OK);
    EXPECT_EQ(TeShowSelection(*text.te, old, {}), TE_ERR_KIND);
    EXPECT_EQ(TeApplyEdit(*text.te, old, {}, damage), TE_ERR_KIND);
    EXPECT_EQ(TeSelectMove(*text.te, text.block, {}, {}, old), TE_ERR_KIND);
}

TEST(Selection, PutsACaretIntoAnEmptyFrame)
{
    CUnitHost host;
    const TEINSTANCEPTR te = TeCreate(host);
    TEBLOCK *first, *second;
    TEDAMAGES damage;
    ASSERT_EQ(TeCreateBlock(*te, nullptr, first, 10, 5000), TE_OK);
    ASSERT_EQ(TeCreateBlock(*te, nullptr, second, 10, 5000), TE_OK);
    ASSERT_EQ(TeLinkBlocks(*te, first, second, damage), TE_OK);
    TESELECTION* selection;
    // The second block only continues the first one's text, so a caret at the start can be placed
    // only through the first block of a chain.
    EXPECT_EQ(TePlaceCaretAtStart(*te, second, &host.plain, selection), TE_ERR_LINK);
    EXPECT_EQ(TePlaceCaretAtStart(*te, first, &host.plain, selection), TE_OK);
    EXPECT_EQ(selection->caret.offset, 0);
    // The empty content takes the style passed in, since no insert style was set on this instance.
    EXPECT_EQ(first->content->runs[0].value, &host.plain);
}

// Fonts reach into the lines above and below, further than these stand apart.
TEST(Selection, CoversEachPlaceBetweenItsLinesOnce)
{
    for (const int32_t lineHeight : {1200, 900, 400}) {
        CEditedText text("one two three", 6);
        // The box is 1000 + 400 = 1400 high, more than any of the line heights tried.
        text.host.plain.format.fontBox = {0, 1000, 0, -400};
        text.host.plain.format.lineHeight = lineHeight;
        // The text was laid out with the former format, so the engine has to be told before the
        // new one counts.
        EXPECT_EQ(TeStyleChanged(*text.te, &text.host.plain, TE_STYLE_LAYOUT, text.damage), TE_OK);
        std::vector<TERECT> pieces;
        text.Select(0, 0, 0, 13);
        TeShowSelection(*text.te, text.selection,
                        [&](const TERECT& piece, TEBLOCK&) { pieces.push_back(piece); });
        ASSERT_EQ(pieces.size(), 3u);
        // Pieces must meet exactly: an overlap would be inverted twice and go dark, a gap would
        // stay unlit.
        EXPECT_EQ(pieces[0].y + pieces[0].height, pieces[1].y) << lineHeight;
        EXPECT_EQ(pieces[1].y + pieces[1].height, pieces[2].y) << lineHeight;
        EXPECT_GE(pieces[1].y, 1000) << lineHeight; // the first baseline
    }
}

// Paragraphs that end are lit behind their last letter, and empty ones at all; a large first letter
// beside the lines that it hangs beside. Carets are as high as what is typed there.
TEST(Selection, ShowsEndsAndLettersOfAllSizes)
{
    CEditedText text("one/\n/Once upon a time/xy", 8);
    UNITSTYLE initial, large;
    initial.initial.advance = 4;
    initial.initial.drop = 1200;
    large.format.fontSize = 2000;
    // Each call moves the selection, so all restyling is done before the cases select their own
    // places.
    const auto restyle = [&](int32_t node, int32_t from, int32_t to, UNITSTYLE& style) {
        text.Select(node, from, node, to);
        TeSetSelectionValue(*text.te, text.selection, &style, text.damage);
    };
    restyle(2, 0, 1, initial);
    restyle(3, 1, 2, large);
    ASSERT_EQ(text.Lines(), "one|\n||Once |upon |a time|xy|");
    const struct {
        int32_t place[4];
        std::vector<TERECT> pieces;
    } cases[] = {
        {{0, 3, 1, 0}, {{3, 200, 1, 1000}}},
        {{1, 0, 2, 0}, {{0, 1400, 1, 1000}, {0, 2600, 1, 1000}}},
        {{2, 0, 2, 1}, {{0, 3800, 4, 2200}}},
        {{2, 0, 2, 0}, {{0, 3800, 0, 2200}}},
        {{2, 1, 2, 1}, {{4, 3800, 0, 1000}}},
        {{3, 1, 3, 1}, {{1, 7400, 0, 1000}}},
        {{3, 2, 3, 2}, {{2, 6600, 0, 2000}}},
    };
    for (const auto& [place, expected] : cases) {
        std::vector<TERECT> pieces;
        text.Select(place[0], place[1], place[2], place[3]);
        TeShowSelection(*text.te, text.selection,
                        [&](const TERECT& piece, TEBLOCK&) { pieces.push_back(piece); });
        EXPECT_EQ(pieces, expected) << place[0] << ' ' << place[1];
    }
}

// The first letter hangs down to the next paragraph, whose words begin behind a wider one.
TEST(Selection, ShowsLargeFirstLettersBelowEachOther)
{
    CEditedText text("Quite/Many", 9);
    UNITSTYLE initials[2];
    for (const int32_t i : {0, 1}) {
        initials[i].initial.advance = 3 + i;
        initials[i].initial.drop = 1200;
        text.Select(i, 0, i, 1);
        TeSetSelectionValue(*text.te, text.selection, &initials[i], text.damage);
    }
    std::vector<TERECT> pieces;
    text.Select(0, 0, 1, 1);
    TeShowSelection(*text.te, text.selection,
                    [&](const TERECT& piece, TEBLOCK&) { pieces.push_back(piece); });
    // The first initial is lit only down to 1400, where the second begins, so no place is inverted
    // twice. The next piece is 5 wide: four letters and the paragraph's end.
    EXPECT_EQ(pieces,
              (std::vector<TERECT>{{0, 200, 3, 1200}, {3, 200, 5, 1000}, {0, 1400, 4, 2000}}));
    // Both initials reach this point, but it lies in the second paragraph's line and nearer to the
    // front of its letter, so the caret goes before "M".
    TeSelectAtPoint(*text.te, text.block, {1, 1900}, TE_SELECT_CARET, text.selection);
    EXPECT_EQ(text.Selected(), "Quite/|Many");
}
