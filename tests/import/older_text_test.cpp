// Texts of older drawings that have several lines or looks.
#include "engine/engine_start.h"
#include "import/node_converter.h"
#include "import/nodes/object_reader.h"
#include "import/older_writer.h"
#include "model/lists/symbol_list.h"
#include "platform/temporary_folder.h"
#include "platform/turkish_locale.h"
#include "text/editor/text_editor.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace
{

constexpr COLORREF kRed = RGB(255, 0, 0), kBlue = RGB(0, 0, 255);
// In old units, as are the lines within it, which count from its left top corner: a line that
// begins at 96 stands at 480 + 96 = 576.
constexpr RECT kBox{480, 960, 1440, 1200};

// Works without a document. Convert reads one object from a block of memory into a node and turns
// this into symbols in list, and the tests then measure the first symbol or look into its text
// with a CTextEditor.
class OlderTexts : public testing::Test
{
protected:
    // Runs choose a font by its place in this table. Words that name none are expected in the
    // first, Liberation Sans.
    OlderTexts() { tables.fonts = {{"Liberation Sans"}, {"Liberation Serif"}}; }

    // The first object as symbols. False: it can't be read.
    bool Convert(const std::string& bytes, uint32_t objectVersion = 0)
    {
        // Comes before reading, so that after a failure the list is empty and doesn't show the
        // symbols of the last call. Symbols and texts from earlier calls are gone from here on.
        list.RemoveAll();
        const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, bytes.size());
        // A moveable block is known by a handle, which gives a pointer to its bytes only while it
        // is locked.
        std::ranges::copy(bytes, static_cast<char*>(GlobalLock(block)));
        GlobalUnlock(block);
        std::optional<IMPNODE> node;
        {
            // The input and the reader end with these braces, before the block is freed below. The
            // node is declared outside, as it is needed longer than they are.
            CRecordInput input;
            CObjectReader reader(input);
            const bool isOpen = input.OpenMemory(block, 0, false);
            reader.SetObjectVersion(objectVersion);
            if (isOpen) node = reader.ReadObject();
        }
        GlobalFree(block);
        // One node is converted, even if the bytes hold more objects. Without a node nothing is
        // added, and the caller gets false.
        if (node) CNodeConverter(tables).ConvertAll({*node}, list);
        return node.has_value();
    }
    // Null when the list is empty and also when its first symbol has no text. Tests that expect no
    // letters rely on this, the others would crash on it.
    CDrawingText* Text() const
    {
        const auto first = list.begin();
        return first == list.end() ? nullptr
                                   : dynamic_cast<CDrawingText*>((*first).GetTextObject());
    }
    // The colour at 20 is that of words which don't choose their own: the looks below are blue
    // except where a run says red. Tests for words on a path pass type 29 in place of 25.
    static OlderBytes Object(uint32_t type = 25)
    {
        return OlderObject(type, kBox).Long(20, kBlue).Long(56, kRed);
    }

    // Made first and destroyed last, so the symbols in list go while the engine is still there.
    const CGreStartCounter engine;
    OLDERTABLES tables;
    CSymbolList list;
};

constexpr RECT kLine{0, 0, 960, 80}, kSecond{0, 100, 960, 180};

TEST_F(OlderTexts, KeepTheLooksOfTheirWords)
{
    constexpr int kSpace = 48;
    const std::string spacing = OlderBytes().Word(kSpace).Word(0).bytes; // until the next font
    // In the table below, the spacing written ahead of "plain " has no effect on these words. The
    // one behind Font counts for "bold".
    OlderRuns first = OlderRuns().Add(16, spacing).Words("plain ").Font(1, 3, -240);
    first.Add(16, spacing).Color(kRed).Words("bold\n").EndParagraph();
    const OlderRuns second = OlderRuns().Add(8).Add(9).Words("second");
    ASSERT_TRUE(
        Convert(OlderDrawing().AddTextBlock(Object(), {{kLine, first}, {kSecond, second}}).bytes));
    ASSERT_TRUE(Text());
    // The line feed within a run has turned into a dot. \x12 ends a paragraph; as two of them
    // follow each other, paragraph 1 is empty and "second" is paragraph 2.
    EXPECT_EQ(Text()->GetText(), "plain bold.\x12\x12second");
    const struct {
        // A paragraph and a position, then the same for the end: 0, 6 to 0, 11 is "bold" with the
        // dot behind it.
        TEXTSELECTION place;
        // 12700 is the 240 of Font in new units, 240 * 25400 / 480. In the same way 8466 is 160,
        // the height of words without a font of their own.
        int32_t height;
        const char* face;
        int weight;
        COLORREF color;
        int tracking;
    } looks[] = {{{0, 0, 0, 6}, 8466, "Liberation Sans", 400, kBlue, 0},
                 {{0, 6, 0, 11}, 12700, "Liberation Serif", 700, kRed, kSpace},
                 {{2, 0, 2, 6}, 8466, "Liberation Sans", 400, kBlue, 0}};
    CTextEditor editor(*Text());
    for (const auto& look : looks) {
        SCOPED_TRACE(look.place.anchorPosition);
        ASSERT_TRUE(editor.SetSelectionPosition(look.place));
        const SELECTEDFORMAT found = editor.GetFormat();
        EXPECT_EQ(found.fontFields, 0u);
        EXPECT_EQ(found.format.GetFont().height, look.height);
        EXPECT_STREQ(found.format.GetFont().face, look.face);
        EXPECT_EQ(found.format.GetFont().weight, look.weight);
        EXPECT_EQ(ColorToColorRef(found.format.styles.fill->GetColor1()), look.color);
        EXPECT_EQ(found.format.character.tracking, tables.ToUnits(look.tracking));
        EXPECT_FALSE(found.format.background.fill);
    }
}

TEST_F(OlderTexts, KeepTheirLines)
{
    const OlderRuns empty = OlderRuns().EndParagraph(), words = OlderRuns().Words("words");
    const OlderRuns both = OlderRuns().EndParagraph().Words("words");
    // An entry that has nothing but the end of a paragraph becomes an empty line. Where words
    // follow that end in the same entry there is none, so the last block has two lines and no gap.
    const struct {
        std::vector<OlderEntry> entries;
        const char* text;
    } blocks[] = {{{{kLine, words}, {kLine, empty}, {kLine, words}}, "words\x12\x12words"},
                  {{{kLine, empty}, {kLine, empty}, {kLine, words}}, "\x12\x12words"},
                  {{{kLine, both}, {kLine, both}}, "words\x12words"}};
    for (const auto& block : blocks) {
        ASSERT_TRUE(Convert(OlderDrawing().AddTextBlock(Object(), block.entries).bytes));
        EXPECT_EQ(Text()->GetText(), block.text);
    }
    // One text with four kinds of line breaks. The two characters of a pair count as one break,
    // whichever comes first, and two breaks in a row leave an empty line.
    for (const std::string lines :
         {"a\nb\n\nc", "a\r\nb\r\n\r\nc", "a\rb\r\rc", "a\n\rb\n\r\n\rc"}) {
        OlderDrawing source;
        // Word 37 counts bytes with the line breaks among them, so it differs between the four.
        source.Add(7, OlderObject(5, kBox).Word(37, int(lines.size())).Word(39, 80));
        ASSERT_TRUE(Convert(source.Add(8, lines).bytes));
        // The literal is in pieces because b and c are hexadecimal digits: written together, \x12
        // would take them into its own number.
        EXPECT_EQ(Text()->GetText(), "a\x12"
                                     "b\x12\x12"
                                     "c")
            << lines;
    }
    SetCodePage(932); // where an accented letter may be the first half of another
    OlderDrawing source;
    // In code page 932 0xE9 begins a character of two bytes. If it were taken as one here, the
    // line feed would be swallowed as the second half and the two lines would become one.
    source.Add(7, OlderObject(5, kBox).Word(37, 6).Word(39, 80)).Add(8, "caf\xE9\nb");
    EXPECT_TRUE(Convert(source.bytes));
    EXPECT_EQ(Text()->GetText(), "caf\xE9\x12"
                                 "b");
    // Set back for the tests that follow. The checks since the change are EXPECT, since an ASSERT
    // that fails would return before this line.
    SetCodePage(1252);
}

TEST_F(OlderTexts, StandWhereTheirBlockWantsThem)
{
    const OlderRuns words = OlderRuns().Words("words of a line that is broken");
    const double scale = tables.scale;
    for (const uint32_t alignment : {0u, 1u, 2u}) {
        SCOPED_TRACE(alignment);
        const OlderDrawing label =
            OlderDrawing().AddTextBlock(Object(), {{kLine, words, alignment}});
        ASSERT_TRUE(Convert(label.bytes));
        ASSERT_TRUE(Text());
        EXPECT_EQ(Text()->frame, nullptr);
        const RECT box = (*list.begin()).GetBounds();
        const double left = box.left - 480 * scale, right = 1440 * scale - box.right;
        // Left alignment (0) leaves no room on the left and right alignment (2) none on the right.
        // In the middle (1) both rooms are the same, whatever the width of the letters.
        EXPECT_NEAR(alignment == 2 ? right : left, alignment == 1 ? right : 0, 300);
        EXPECT_NEAR(box.top, 960 * scale, 3000);
    }
    // One that fills its box has more lines, and room below them where that doesn't show.
    for (const uint32_t alignment : {8u, 4u, 0u}) {
        // With 0x80 the frame ends at 960 + 1200 = 2160, just where the entry does. Without it,
        // the frame goes on to 2560, 400 units farther down.
        for (const uint32_t flags : {0x80u, 0u}) {
            const OlderBytes object = Object().Byte(1, flags);
            const OlderEntry entry{{0, 0, 480, 1200}, words};
            ASSERT_TRUE(Convert(
                OlderDrawing().AddTextBlock(object, {entry}, LINES_FRAMED, alignment).bytes));
            const RECT box = (*list.begin()).GetBounds();
            EXPECT_NEAR(box.left, 480 * scale, 60);
            EXPECT_NEAR(box.right, 960 * scale, 60);
            EXPECT_NEAR(box.top, 960 * scale, 60);
            EXPECT_NEAR(box.bottom, (flags ? 2160 : 2560) * scale, 60);
        }
    }
    // Looks at the text of the last round. The words have 30 letters, and the end of them must lie
    // below the bottom of the first line, which shows that they were broken.
    CTextEditor editor(*Text());
    editor.SetSelectionPosition({0, 0, 0, 0});
    const RECT start = editor.GetSelectionBox();
    editor.SetSelectionPosition({0, 30, 0, 30});
    EXPECT_GT(editor.GetSelectionBox().top, start.bottom);

    // Along three sides of nothing: the path is all there is.
    const OlderBytes object = Object(29).Word(46, 4);
    OlderDrawing path;
    path.AddTextBlock(object, {{kLine, words}});
    // Four points, as word 46 says, each with x before y, and straight down from 0 to 6000. Words
    // along it must be more than five times as high as wide.
    path.Add(6,
             OlderBytes().Word(0).Word(0).Word(0).Word(2000).Word(0).Word(4000).Word(0).Word(6000));
    ASSERT_TRUE(Convert(path.bytes));
    EXPECT_TRUE(Text()->IsOnPath());
    const SIZE size = GeoRectExtent((*list.begin()).GetBounds());
    // A text that ignored the path would be wider than high.
    EXPECT_GT(size.cy, 5 * size.cx);
}

// However many lines there are.
TEST_F(OlderTexts, RunDownFromTheirCornerWhereTheyAreVertical)
{
    constexpr RECT kFrame{0, 0, 480, 960};
    const OlderRuns words = OlderRuns().Words("words"), more = OlderRuns().Words("more words");
    // The 0x20 at 42 makes the text vertical. kLine is then as long downwards as it is wide, 960.
    const OlderBytes object = Object().Word(42, 0x20);
    for (const uint32_t alignment : {0u, 1u, 2u}) {
        const OlderEntry line{kLine, words, alignment}, second{kSecond, more, alignment};
        // The alignment stands in the entry here. The last of the blocks below has it in the block
        // itself, moved by two bits to 0, 4 or 8, and must look the same.
        const OlderEntry framed{kFrame, words, alignment};
        const struct {
            OlderDrawing drawing;
            // In old units. Free lines have their right edge at the left of kBox, 480, whether
            // there is one or three of them. Those in kFrame begin at its right side, 480 + 480 =
            // 960.
            int right;
        } blocks[] = {
            {OlderDrawing().AddTextBlock(object, {line}), 480},
            {OlderDrawing().AddTextBlock(object, {line, second, line}), 480},
            {OlderDrawing().AddTextBlock(object, {framed}, LINES_FRAMED), 960},
            {OlderDrawing().AddTextBlock(object, {framed}, LINES_NEITHER), 960},
            {OlderDrawing().AddTextBlock(object, {{kFrame, words}}, LINES_NEITHER, alignment << 2),
             960}};
        for (const auto& block : blocks) {
            SCOPED_TRACE(testing::Message() << alignment << " " << &block - blocks);
            ASSERT_TRUE(Convert(block.drawing.bytes));
            const RECT box = (*list.begin()).GetBounds();
            // The room goes from the top of kBox at 960 to 960 + 960 = 1920. Alignment 0 leaves
            // none above the words, 2 none below, and 1 the same on both sides.
            const double above = box.top - 960 * tables.scale,
                         below = 1920 * tables.scale - box.bottom;
            EXPECT_NEAR(box.right, block.right * tables.scale, 1000);
            EXPECT_NEAR(alignment == 0 ? above : alignment == 1 ? above - below : below, 0, 1000);
        }
    }
}

TEST_F(OlderTexts, AreAsLargeAsSettingsSayInEveryLocale)
{
    // Turkish writes decimals with a comma, so reading "1.5" by the rules of the locale would stop
    // at the point and give 1. Its upper and lower case of the letter i differ from those of
    // English too.
    const TurkishLocale locale;
    ASSERT_TRUE(locale.isSet);
    const TemporaryFolder folder;
    WriteWholeFile(folder.Path("settings"), R"(
[HKEY_LOCAL_MACHINE\Software\Vantorelle\Tavoline\7.1\Qvx Font Adjust]
)"
                                            "\xB7Sans = \"1.5, 0.3\"\n");
    setenv("QVX_SETTINGS", folder.Path("settings").c_str(), 1);
    // The first font has no entry in the settings and serves as the measure. The second begins
    // with a byte outside ASCII, which must be found in the settings as it stands.
    tables.fonts = {{"Sans"}, {"\xB7Sans"}};
    int32_t heights[2];
    for (const uint32_t font : {0u, 1u}) {
        const OlderRuns runs = OlderRuns().Font(font, 0, -240).Words("words");
        ASSERT_TRUE(Convert(OlderDrawing().AddTextBlock(Object(), {{kLine, runs}}).bytes));
        heights[font] = CTextEditor(*Text()).GetFormat().format.GetFont().height;
    }
    // The environment belongs to the whole process, so the setting would otherwise reach the tests
    // that follow.
    unsetenv("QVX_SETTINGS");
    // The factor 1.5 in whole numbers: a height of 12700 would become 19050.
    EXPECT_EQ(heights[1], heights[0] * 3 / 2);
}

// An installation may have them placed by their fonts, in place of what is drawn.
TEST_F(OlderTexts, StandBesideTheirPointAsTheirAlignmentSays)
{
    const TemporaryFolder folder;
    WriteWholeFile(folder.Path("settings"), R"(
[HKEY_CURRENT_USER\Software\Vantorelle\Tavoline\7.1\Import]
LXRDeferTextPositioning = 0
)");
    // The turn without settings has to come first, as they stay in the environment once they are
    // set.
    for (const bool isMeasured : {false, true}) {
        SCOPED_TRACE(isMeasured);
        if (isMeasured) setenv("QVX_SETTINGS", folder.Path("settings").c_str(), 1);
        OlderDrawing source;
        OlderBytes object = OlderObject(5, {960, 960, 960, 960}); // ends there, above
        // Byte 51 joins both alignments: 10 is 2 for the right and 8 for the bottom. The box is a
        // single point, and the words must end there.
        source.Add(7, object.Word(37, 5).Word(39, 80).Byte(51, 10)).Add(8, "above");
        EXPECT_TRUE(Convert(source.bytes));
        const RECT box = (*list.begin()).GetBounds();
        const double below = 960 * tables.scale - box.bottom;
        EXPECT_NEAR(box.right, 960 * tables.scale, 400);
        EXPECT_NEAR(below, 0, 600);
        // Placed by what is drawn, the words end within one unit of the point. Placed by their
        // font they miss it by a little more, which proves that the setting was heeded.
        EXPECT_EQ(std::abs(below) > 1, isMeasured);
    }
    unsetenv("QVX_SETTINGS");
}

TEST_F(OlderTexts, StayAlignedWhenTheirWordsChange)
{
    const RECT box{0, 0, 480, 80}, below{0, 80, 480, 160};
    const OlderRuns runs = OlderRuns().Font(0, 0, 70).Words("42.50");
    for (const uint32_t across : {0u, 1u, 2u}) {
        for (const uint32_t down : {0u, 4u, 8u}) {
            // Byte 51 takes 0, 1 or 2 across together with 0, 4 or 8 down. The blocks below get
            // the same two values apart, the first in their entries and the second for the whole
            // block.
            const OlderBytes object = OlderObject(5, kBox).Word(39, 70).Byte(51, across | down);
            const OlderEntry line{box, runs, across}, second{below, runs, across};
            const OlderDrawing drawings[] = {
                OlderDrawing().Add(7, OlderBytes(object).Word(37, 5)).Add(8, "42.50"),
                OlderDrawing().Add(7, OlderBytes(object).Word(37, 11)).Add(8, "42.50\n42.50"),
                OlderDrawing().AddTextBlock(Object(), {line}, LINES_FREE, down),
                OlderDrawing().AddTextBlock(Object(), {line, second}, LINES_FREE, down),
                OlderDrawing().AddTextBlock(Object(), {line, second}, LINES_FRAMED, down)};
            for (const OlderDrawing& drawing : drawings) {
                ASSERT_TRUE(Convert(drawing.bytes));
                CSymbol& symbol = *list.begin();
                // Measured once for the drawing, so the second change of words is compared with
                // the import as well and not with the first change.
                const RECT old = symbol.GetBounds();
                // The first text is wider than the old one, the second has more lines than any of
                // the drawings, so the box changes in both directions.
                for (const char* words : {"1,242.50 each", "three\rlines\rof words"}) {
                    SCOPED_TRACE(testing::Message() << across << " " << down << " "
                                                    << &drawing - drawings << " " << words);
                    Text()->SetText(words);
                    // The words were changed in the text object directly, so the symbol is told of
                    // it before its bounds are asked for.
                    symbol.Changed();
                    const RECT box = symbol.GetBounds();
                    const int left = box.left - old.left, right = box.right - old.right;
                    const int top = box.top - old.top, bottom = box.bottom - old.bottom;
                    // The edge of the alignment must not move. In the middle, both edges may, but
                    // by the same length in opposite directions, so their sum stays near zero.
                    EXPECT_NEAR(across == 0 ? left : across == 1 ? left + right : right, 0, 600);
                    EXPECT_NEAR(down == 0 ? top : down == 4 ? top + bottom : bottom, 0, 600);
                }
            }
        }
    }
}

TEST_F(OlderTexts, StandOnOneLineHoweverTheyAreAligned)
{
    const OlderRuns words = OlderRuns().Words("words");
    std::vector<int32_t> tops;
    for (const uint32_t alignment : {0u, 1u, 2u}) {
        OlderDrawing label;
        const OlderBytes object = OlderObject(5, kBox).Word(37, 5).Word(39, 80);
        label.Add(7, OlderBytes(object).Byte(51, alignment)).Add(8, "words");
        const OlderDrawing line =
            OlderDrawing().AddTextBlock(Object(), {{kLine, words, alignment}});
        for (const OlderDrawing& source : {label, line}) {
            ASSERT_TRUE(Convert(source.bytes));
            tops.push_back((*list.begin()).GetBounds().top);
        }
    }
    // Label and line take turns in tops, so two places back is the same kind of text with the
    // alignment before. The two kinds aren't compared with each other, and within a kind the tops
    // must be equal to the unit.
    for (size_t i = 2; i < tops.size(); ++i)
        EXPECT_EQ(tops[i], tops[i - 2]) << i;
}

// Also those that are wider than their box.
TEST_F(OlderTexts, HaveLinesThatAreAlignedInDifferentWays)
{
    const OlderRuns words = OlderRuns().Words("a line of words");
    const OlderRuns empty = OlderRuns().EndParagraph();
    constexpr int kIndent = 96; // of all lines but the first, which is the only one
    for (const int32_t width : {960, 240}) {
        const RECT line{0, 0, width, 600};
        for (const OLDERLINES lines : {LINES_FREE, LINES_NEITHER}) {
            SCOPED_TRACE(testing::Message() << width << " " << lines);
            // An empty entry without any width comes first, then one line each to the right, in
            // the middle and to the left. The empty one must not decide how the rest is aligned.
            const std::vector<OlderEntry> entries{{{0, 0, 0, 600}, empty},
                                                  {line, words, 2},
                                                  {line, words, 1},
                                                  {line, words, 0, kIndent}};
            ASSERT_TRUE(Convert(OlderDrawing().AddTextBlock(Object(), entries, lines, 4).bytes));
            CTextEditor editor(*Text());
            const auto getLine = [&](int32_t number) {
                editor.SetSelectionPosition({number, 0, number, 15});
                // The paragraphs all report the alignment of the text as a whole, so the lines
                // that differ have to get their place by other means.
                EXPECT_EQ(editor.GetFormat().format.paragraph.alignment, Text()->GetAlignment());
                return editor.GetSelectionBox();
            };
            const double left = -width * tables.scale; // from the right, as the first words
            // Zero is the right edge of the entries here and -width their left one. The line in
            // the middle has its two edges at the same distance from -width / 2, so they add up to
            // -width.
            EXPECT_NEAR(getLine(1).right, 0, 300);
            EXPECT_NEAR(getLine(2).left + getLine(2).right, left, 300);
            EXPECT_NEAR(getLine(3).left, left, 100);
            const double right = (480 + width) * tables.scale;
            // The line to the left begins at the left edge and runs past the right one where it is
            // wider than the box, and the symbol reaches as far as it does.
            EXPECT_NEAR((*list.begin()).GetBounds().right, right + getLine(3).right, 300);
            Text()->SetText("New words of a host\rlook like the first");
            (*list.begin()).Changed();
            // New words know nothing of the three alignments. They take that of the first line
            // with words, to the right, and end at the edge of the box.
            EXPECT_NEAR((*list.begin()).GetBounds().right, right, 300);
        }
    }
}

TEST_F(OlderTexts, KeepTheirAlignmentInFramesThatBeginWithAnEmptyLine)
{
    const std::vector<OlderEntry> entries{{kLine, OlderRuns().EndParagraph()},
                                          {kSecond, OlderRuns().Words("words"), 2}};
    ASSERT_TRUE(Convert(OlderDrawing().AddTextBlock(Object(), entries, LINES_FRAMED).bytes));
    Text()->SetText("New words");
    // The empty first entry names no alignment, the one with the words names 2. The new words have
    // to follow the latter.
    EXPECT_EQ(CTextEditor(*Text()).GetFormat().format.paragraph.alignment, TEXTALIGN_RIGHT);
}

TEST_F(OlderTexts, MayHaveNoRoomBetweenTheirIndents)
{
    tables.scale = kUnitsPerInch;
    const OlderRuns words = OlderRuns().Words("words");
    // The two words are as far apart as 16 bits allow, 65535 units. At an inch for each, this is
    // 65535 * 25400 = 1,664,589,000, and the room between the indents comes out negative. Reading
    // must still succeed.
    const OlderBytes object = Object().Word(2, INT16_MAX).Word(6, INT16_MIN);
    const std::vector<OlderEntry> entries{{kLine, words, 2}, {kLine, words}};
    EXPECT_TRUE(Convert(OlderDrawing().AddTextBlock(object, entries, LINES_NEITHER).bytes));
}

TEST_F(OlderTexts, BeginWhereTheirEntriesDo)
{
    constexpr int kIndent = 96;
    const OlderRuns words = OlderRuns().Words("words");
    const RECT box{0, 0, 960, 400};
    // The last two numbers of an entry are the indent of its lines and that of the first line.
    // indented has both and begins at 96; marked has the former alone, so its only line begins at
    // 0.
    const OlderEntry heading{box, words}, indented{box, words, 0, kIndent, kIndent},
        marked{box, words, 0, kIndent};
    const struct {
        std::vector<OlderEntry> entries;
        // Where the first letters of the two lines stand, in old units from the left of the box.
        // One entry must not give its indent to the other.
        int starts[2];
    } blocks[] = {{{heading, indented}, {0, kIndent}},
                  {{heading, marked}, {0, 0}},
                  {{marked, marked}, {0, 0}},
                  {{indented, indented}, {kIndent, kIndent}}};
    for (const auto& block : blocks) {
        for (const OLDERLINES lines : {LINES_FREE, LINES_FRAMED, LINES_NEITHER}) {
            SCOPED_TRACE(testing::Message() << &block - blocks << " " << lines);
            ASSERT_TRUE(Convert(OlderDrawing().AddTextBlock(Object(), block.entries, lines).bytes));
            CTextEditor editor(*Text());
            for (const int line : {0, 1}) {
                editor.SetSelectionPosition({line, 0, line, 0});
                EXPECT_NEAR(editor.GetSelectionBox().left, block.starts[line] * tables.scale, 100);
            }
        }
    }
}

TEST_F(OlderTexts, StandInTheirBoxWhereThisIsIndented)
{
    constexpr int kIndent = 96;
    // The indent is in the box itself and not in the numbers behind the words. Each kind of block
    // has to begin at 480 + 96 = 576, whatever the alignment of the block.
    const OlderEntry line{{kIndent, 0, 960, 400}, OlderRuns().Words("words")};
    for (const OLDERLINES lines : {LINES_FREE, LINES_FRAMED, LINES_NEITHER}) {
        for (const uint32_t alignment : {0u, 4u, 8u}) {
            const OlderDrawing drawing =
                OlderDrawing().AddTextBlock(Object(), {line, line}, lines, alignment);
            ASSERT_TRUE(Convert(drawing.bytes));
            EXPECT_NEAR((*list.begin()).GetBounds().left, (480 + kIndent) * tables.scale, 100)
                << lines << " " << alignment;
        }
    }
}

// Whose boxes may be as wide as their words only.
TEST_F(OlderTexts, AreAlignedInTheWidthOfTheirFrame)
{
    const RECT words{400, 0, 560, 80};
    for (const uint32_t alignment : {0u, 1u, 2u}) {
        // The box of the words begins at 400, and both indents take these 400 back. The frame
        // therefore begins at 400 - 400 = 0, the left edge of kBox, and no alignment may move it.
        const OlderEntry entry{words, OlderRuns().Font(0, 0, 20).Words("x"), alignment, -400, -400};
        ASSERT_TRUE(Convert(OlderDrawing().AddTextBlock(Object(), {entry}, LINES_FRAMED).bytes));
        EXPECT_NEAR((*list.begin()).GetBounds().left, 480 * tables.scale, 60) << alignment;
    }
}

// Letters may be wider than those of the author.
TEST_F(OlderTexts, ShowAllWordsInFramesThatAreTooSmall)
{
    const OlderEntry entry{{0, 0, 480, 600}, OlderRuns().Words("words of a line that is broken")};
    for (const uint32_t flags : {0u, 0x80u}) {
        const OlderBytes object = Object().Byte(1, flags);
        ASSERT_TRUE(Convert(OlderDrawing().AddTextBlock(object, {entry}, LINES_FRAMED).bytes));
        // Holds with both flags, also with 0x80, where StandWhereTheirBlockWantsThem expects a
        // frame without extra room as long as the words fit.
        EXPECT_FALSE(Text()->HasOverflow());
    }
    const OlderEntry column{{0, 0, 300, 960}, OlderRuns().Words("words")};
    const OlderBytes object = Object().Word(42, 0x20); // which lie side by side
    ASSERT_TRUE(Convert(OlderDrawing().AddTextBlock(object, {column, column}, LINES_FRAMED).bytes));
    EXPECT_FALSE(Text()->HasOverflow());
    // More room for columns has to come from the side: the frame may grow wider, but its height
    // stays the 960 of the entries.
    EXPECT_NEAR(GeoRectExtent((*list.begin()).GetBounds()).cy, 960 * tables.scale, 60);
}

TEST_F(OlderTexts, StayBelowTheTopOfTheirBoxWhereTheyGoOnLarger)
{
    // The line begins with letters 50 high and goes on with some of 120. If its height were taken
    // from the first font, the larger letters would stick out above the box.
    const OlderRuns price = OlderRuns().Font(0, 0, 50).Words("EUR ").Font(0, 1, 120).Words("42.50");
    for (const OLDERLINES lines : {LINES_FREE, LINES_FRAMED, LINES_NEITHER}) {
        ASSERT_TRUE(Convert(OlderDrawing().AddTextBlock(Object(), {{kLine, price}}, lines).bytes));
        EXPECT_GT((*list.begin()).GetBounds().top, 960 * tables.scale - 60) << lines;
    }
}

// There the lines of each paragraph count from the one before.
TEST_F(OlderTexts, ShowAllLinesOfTheOldestFrames)
{
    // 160 is the height of words without a font, and a line takes 15 hundredths more: 160 * 115 /
    // 100 = 184. The tops of the 15 entries are thus 0, 184, 368 and so on, without any room to
    // spare.
    constexpr int32_t kLetters = 160, kLineHeight = kLetters * 115 / 100;
    std::vector<OlderEntry> entries;
    for (int32_t top = 0; entries.size() < 15; top += kLineHeight)
        entries.push_back({{0, top, 960, top + kLineHeight}, OlderRuns().Words("line")});
    const std::string bytes = OlderDrawing().AddTextBlock(Object(), entries, LINES_FRAMED).bytes;
    // The bytes stay the same, and the version given to the reader is the one difference between
    // the rounds. No line may fall out of the frame in any of them.
    for (const uint32_t version : {3u, 4u, 0u}) {
        ASSERT_TRUE(Convert(bytes, version));
        EXPECT_FALSE(Text()->HasOverflow()) << version;
    }
}

// Left of their line or in it, wherever words stand.
TEST_F(OlderTexts, HoldObjects)
{
    constexpr int kBefore = -96;
    // Nine bytes: the number of the object from byte 0 on and its place across from byte 5 on,
    // negative for left of the line.
    const auto place = [](int number, int x) {
        return OlderBytes(9).Word(0, number).Word(5, x).bytes;
    };
    // Record 13 begins a text that holds objects and tells that there is one. The object itself
    // comes after the block, behind record 20.
    const auto begin = [] { return OlderRuns().Add(13, OlderBytes().Word(1).Long(0).bytes); };
    // Asks for object 1 where there is none but 0, so the second line must stay without an object
    // and keep its words.
    const OlderRuns next = OlderRuns().Add(12, place(1, 0)).Words("no such object");
    const struct {
        OlderRuns runs;
        // \x0E is apart from "first" in the second case, because the f would be read as one more
        // digit of it.
        const char* text;
        int32_t position; // before which the object stands
        // 15 is an object to the left of the words, which leaves no letter in the text. 14 is one
        // within the line, where \x0E stands for it. In the last case the place is left of the
        // line, but there are no words to stand beside, so it becomes a letter.
        uint32_t letter;
    } cases[] = {{begin().Add(12, place(0, kBefore)).Words("mark"), "mark", 0, 15},
                 {begin().Add(12, place(0, 0)).Words("first"),
                  "\x0E"
                  "first",
                  0, 14},
                 {begin().EndParagraph().Add(12, place(0, kBefore)).Words("mark"), "mark", 0, 15},
                 {begin().Words("last").Add(12, place(0, 400)), "last\x0E", 4, 14},
                 {begin().Add(12, place(0, kBefore)), "\x0E", 0, 14}};
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.text);
        OlderDrawing source;
        source.AddTextBlock(Object(), {{kLine, expected.runs}, {kSecond, next}});
        source.Add(20, "").Add(7, OlderFigure(10, {0, 0, 96, 96}, kRed));
        ASSERT_TRUE(Convert(source.bytes));
        EXPECT_EQ(Text()->GetText(), expected.text + std::string("\x12no such object"));
        CTextEditor editor(*Text());
        editor.SetSelectionPosition({0, expected.position, 0, expected.position + 1});
        const PARAFORMATREC paragraph = editor.GetFormat().format.paragraph;
        ASSERT_TRUE(paragraph.object);
        EXPECT_EQ(paragraph.objectFlags, expected.letter);
        // The object has to keep its own size, 96 old units, and not that of the letters around
        // it.
        EXPECT_NEAR(GeoRectExtent(paragraph.object->GetBounds()).cx, 96 * tables.scale, 60);
        editor.SetSelectionPosition({1, 0, 1, 1});
        EXPECT_FALSE(editor.GetFormat().format.paragraph.object);
        if (expected.letter == 15) continue; // new words are a list as well
        // The same words once more, now as a host would set them. The object of the first
        // paragraph must not spread to the second.
        Text()->SetText(Text()->GetText());
        editor.SetSelectionPosition({1, 0, 1, 1});
        EXPECT_FALSE(editor.GetFormat().format.paragraph.object);
    }
}

TEST_F(OlderTexts, StandBesideAHighObjectThatTheyBeginWith)
{
    constexpr int kWidth = 200, kHeight = 400; // of two lines, and a little more
    OlderRuns runs = OlderRuns().Add(13, OlderBytes().Word(1).Long(0).bytes);
    // Nine zeros are object 0 at place 0, so the object stands in the line and the words follow
    // it.
    runs.Add(12, std::string(9, '\0')).Words("two lines");
    const std::vector<OlderEntry> entries{{{0, 0, 600, kHeight}, runs},
                                          {{0, kHeight, 600, 600}, OlderRuns().Words("below")}};
    OlderDrawing source;
    source.AddTextBlock(Object(), entries, LINES_FRAMED);
    source.Add(20, "").Add(7, OlderFigure(10, {0, 0, kWidth, kHeight}, kRed));
    ASSERT_TRUE(Convert(source.bytes));
    CTextEditor editor(*Text());
    const auto placeOf = [&](int32_t paragraph, int32_t position) {
        editor.SetSelectionPosition({paragraph, position, paragraph, position});
        return editor.GetSelectionBox();
    };
    // Position 9 is in "lines" and 1 at "two", so the words must have been broken. The frame is
    // 600 wide and the object takes 200 of it, which leaves too little for both words.
    EXPECT_GT(placeOf(0, 9).top, placeOf(0, 1).top);
    // The second line still stands beside the object and mustn't slip below it to the left edge.
    EXPECT_GE(placeOf(0, 6).left, kWidth * tables.scale - 60);
    // The next paragraph is clear of the object: it begins at the left edge again, at about the
    // object's height from the top.
    EXPECT_EQ(placeOf(1, 0).left, 0);
    EXPECT_NEAR(placeOf(1, 0).top, kHeight * tables.scale, 3000);
}

TEST_F(OlderTexts, AreRefusedWhenTheirTableIsWrong)
{
    const OlderEntry entry{kLine, OlderRuns().Words("words")};
    const std::string good = OlderDrawing().AddTextBlock(Object(), {entry}).bytes;
    // Twenty bytes before the words, so that the drawing is cut within the text block and before
    // its letters.
    const size_t runs = good.find("words") - 20;
    EXPECT_TRUE(Convert(good));
    // The block itself is good here. A record 35 of five bytes behind it is enough to have the
    // object refused.
    EXPECT_FALSE(
        Convert(OlderDrawing().AddTextBlock(Object(), {entry}).Add(35, OlderBytes(5)).bytes));
    // No entries is not an error: the object is read, and there is just no text. The same goes for
    // an entry that merely ends a paragraph.
    EXPECT_TRUE(Convert(OlderDrawing().AddTextBlock(Object(), {}).bytes));
    EXPECT_FALSE(Text()); // there are no letters
    EXPECT_TRUE(Convert(
        OlderDrawing().AddTextBlock(Object(), {{kLine, OlderRuns().EndParagraph()}}).bytes));
    EXPECT_FALSE(Text());
    EXPECT_FALSE(Convert(good.substr(0, runs)));
}

// The seed is fixed; set QVX_FUZZ_ROUNDS to a large number to look for new faults.
TEST_F(OlderTexts, DoNoHarmWhenDamaged)
{
    OlderRuns runs;
    // Two objects are announced, and the boxes at the end of the drawing can serve as them. Both
    // entries hold the same runs, so object 0 is asked for twice.
    runs.Add(13, OlderBytes().Word(2).Long(0).bytes).Add(12, std::string(9, '\0')).Words("one");
    runs.Font(1, 3, -240).Words("two").Add(16, std::string(4, 'a')).EndParagraph().Words("three");
    OlderDrawing source;
    const std::vector<OlderEntry> entries{{kLine, runs}, {kSecond, runs, 1}};
    source.AddTextBlock(Object(29).Word(46, 2), entries, LINES_FRAMED);
    source.AddTextBlock(Object(), entries).Add(7, OlderFigure(10, {0, 0, 96, 96}, kRed));
    source.Add(7, OlderFigure(10, {0, 0, 96, 96}, kRed)).Add(6, OlderBytes(8));
    const char* const wanted = std::getenv("QVX_FUZZ_ROUNDS");
    // The standard fixes the numbers of mt19937 for a given seed, so a round that fails can be
    // repeated on another machine.
    std::mt19937 random(11);
    for (int round = wanted ? std::atoi(wanted) : 300; round > 0; --round) {
        std::string bytes = source.bytes;
        for (int i = 0; i < 4; ++i) {
            // Leaves the first three bytes alone, so that the damage falls on the records behind
            // them. A byte may be hit twice or get the value it had.
            bytes[3 + random() % (bytes.size() - 3)] = char(random());
        }
        // Asking for the bounds uses the converted text, as harm may not show before that. What
        // comes out isn't compared with anything.
        if (Convert(bytes) && Text()) (*list.begin()).GetBounds();
    }
}

} // namespace
