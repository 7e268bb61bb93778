// Only what an edit changed is laid out and painted again. Whatever was edited, the lines must be
// those of the same text laid out as a whole, and what looks different must be in the damage:
// through linked frames, around a hole, in styles of several sizes, behind tabs of all kinds.
#include "textengine/edited_text.h"
#include "textengine/stored_text.h"

#include "textengine/arithmetic.h"

#include <algorithm>
#include <random>

namespace
{

constexpr uint16_t kObject = 14; // stands for the paragraph's object, which gives it its width

// Styles of letters and formats of paragraphs, in all pairs.
class CFormattedHost : public CUnitHost
{
public:
    // Five kinds of letters times eight kinds of paragraphs. A pair is found from a style's place
    // in the table, so nothing needs to be stored in the style itself.
    static constexpr size_t kLetters = 5, kParagraphs = 8;

    CFormattedHost()
    {
        for (size_t letters = 0; letters < kLetters; ++letters) {
            for (size_t paragraph = 0; paragraph < kParagraphs; ++paragraph)
                Make(styles[letters][paragraph], letters, paragraph);
        }
    }

    // Takes any number, also one straight from the random generator: 13 gives letters 13 % 5 = 3
    // and paragraph 13 / 5 % 8 = 2.
    TESTYLE* GetStyle(size_t number)
    {
        return &styles[number % kLetters][number / kLetters % kParagraphs];
    }

    TESTYLE* WithParagraphOf(TESTYLE* style, TESTYLE* other) override
    {
        // Keeps the letters of the one and takes the paragraph of the other. Both must be styles
        // of this host, because Find counts from the start of its table.
        return &styles[Find(style).first][Find(other).second];
    }

    static void ChangeLeader(TESTYLE* style)
    {
        // Changes the style in place, for every text that uses it and for all later rounds with
        // this host. Engines that have laid it out must be told.
        uint16_t& leader = static_cast<UNITSTYLE*>(style)->tabs[0].leader;
        leader = leader == '.' ? ' ' : '.';
    }

    std::pair<size_t, size_t> Find(const TESTYLE* style) const
    {
        // The table lies in memory row after row, eight paragraphs to each kind of letters: index
        // 26 is letters 3, paragraph 2.
        const auto index = size_t(static_cast<const UNITSTYLE*>(style) - &styles[0][0]);
        return {index / kParagraphs, index % kParagraphs};
    }

private:
    static void Make(UNITSTYLE& style, size_t letters, size_t paragraph)
    {
        TESTYLEFORMAT& format = style.format;
        format.fontBox[2] = 2; // the last letter
        if (letters == 1) {
            style.charWidth = 2;
            format.fontSize = 2000;
            format.lineHeight = 2400;
        }
        // A letter without any width, so that two places in a line can have the same x.
        if (letters == 2) style.otherWidths['i'] = 0;
        if (letters == 3) { // no ink
            format.fontSize = 400;
            format.lineHeight = 500;
            format.fontBox = {0, 0, 2, 0};
        }
        if (letters == 4) {
            style.initial.advance = 5;
            style.initial.drop = 1000;
            style.initial.box = {0, 700, 4, -200};
        }
        constexpr uint16_t kAlignments[kParagraphs] = {
            TE_ALIGN_LEFT,    TE_ALIGN_RIGHT,
            TE_ALIGN_JUSTIFY, TE_ALIGN_JUSTIFY | TE_ALIGN_LAST_LINE,
            TE_ALIGN_CENTRE,  TE_ALIGN_LEFT,
            TE_ALIGN_LEFT,    TE_ALIGN_RIGHT};
        format.alignment = kAlignments[paragraph];
        // The object is 0 to 3 wide, so in some paragraphs it takes no room.
        style.otherWidths[kObject] = int32_t(paragraph) % 4;
        // The second number of the second tab runs from 0 to 3 with the paragraph, so the same
        // text meets each of these values.
        style.tabs = {{6, 0, '.'}, {12, int32_t(paragraph) % 4, '.'}, {18, 3, ' '}, {24, 1, ' '}};
        if (paragraph == 6) style.tabs = {{7, 2, '_'}, {20, 1, '.'}};
        if (paragraph == 1) format.gapBefore = 1000; // heights tell no line from another
        if (paragraph == 2) format.gapAfter = 500;
        if (paragraph == 5) format.leftIndent = format.rightIndent = 7; // no room beside a hole
        if (paragraph == 2 || paragraph == 5) {
            format.firstLineIndent = 2;
            format.firstLineCount = 1;
        }
    }

    UNITSTYLE styles[kLetters][kParagraphs];
};

struct LOOK { // of one line
    std::string letters;
    TERECT rect;

    bool operator==(const LOOK&) const = default;
};
using LOOKS = std::vector<LOOK>;

// Three linked frames with an engine of their own. Edits fill damage, Paint gathers it as one area
// for each frame, and GetLines draws the lines to see how they look. A copy shares only the host,
// so both use the same styles.
struct LINKEDFRAMES {
    CFormattedHost& host;
    TEINSTANCEPTR te;
    TEBLOCK* blocks[3]{};
    TERECT painted[3]; // since the last look at the lines
    TEDAMAGES damage;

    explicit LINKEDFRAMES(CFormattedHost& host) : host(host), te(TeCreate(host))
    {
        // Each frame has another width, so a line that moves into the next frame is broken at
        // another place.
        constexpr int32_t kSizes[][2] = {{40, 8000}, {25, 6000}, {30, 9000}};
        TeSetInsertStyle(*te, host.GetStyle(0));
        for (int i = 0; i < 3; ++i)
            EXPECT_EQ(TeCreateBlock(*te, nullptr, blocks[i], kSizes[i][0], kSizes[i][1]), TE_OK);
        TeLinkBlocks(*te, blocks[0], blocks[1], damage);
        TeLinkBlocks(*te, blocks[1], blocks[2], damage);
    }

    // The same text in the same frames, laid out as a whole.
    explicit LINKEDFRAMES(const LINKEDFRAMES& edited) : LINKEDFRAMES(edited.host)
    {
        // The shape is written straight into the blocks while they are empty. The text then comes
        // in as one piece, so no earlier edit can influence its lines.
        for (int i = 0; i < 3; ++i) {
            const TEBLOCK& like = *edited.blocks[i];
            blocks[i]->mode = like.mode;
            blocks[i]->width = like.width;
            blocks[i]->height = like.height;
            blocks[i]->frameKind = like.frameKind;
            blocks[i]->region = like.region;
            blocks[i]->fitMode = like.fitMode;
        }
        TENODE* copy;
        EXPECT_EQ(TeCopyContent(*te, edited.blocks[0]->content, copy), TE_OK);
        EXPECT_EQ(TeAppendContentChain(*te, blocks[0], copy, damage), TE_OK);
    }

    // Each bit switches one thing on, and bit 256 chooses which frame grows. The fit mode comes
    // from the bits above the lowest three: 34 sets bit 2 and gives 34 / 8 % 6 = 4.
    void Shape(uint32_t kind)
    {
        if (kind & 2048) {
            // Width and height change places in all three frames, and the region is made for the
            // turned shape, so this has to come before it.
            for (TEBLOCK* block : blocks)
                TeSetBlockSize(*te, block, damage, block->height, block->width);
            TeSetBlockMode(*te, blocks[0], TE_VERTICAL);
        }
        if (kind & 1) TeSetBlockRegion(*te, blocks[0], RegionWithHole(kind & 2048), damage);
        if (kind & 2) TeSetBlockFitMode(*te, blocks[1], int32_t(kind / 8 % 6));
        TEBLOCK* const growing = blocks[kind & 256 ? 1 : 2];
        if (kind & 4) TeSetHeightFollowsText(*te, growing, damage);
        if (kind & 512) TeSetWidthFollowsText(*te, growing, damage);
    }

    void Paint() // as the last call told
    {
        for (const TEDAMAGE& damaged : damage) {
            // The place in the array is also the frame's number, so damage must name one of these
            // three blocks.
            TERECT& area = painted[std::ranges::find(blocks, damaged.block) - blocks];
            area = TeRectUnion(area, damaged.damageRect);
        }
        // Emptied so that the same damage isn't counted again for the next edit, after painted has
        // been reset.
        damage = {};
    }

    LOOKS GetLines(int number)
    {
        LOOKS looks;
        std::vector<TELINEINFO> lines;
        bool overflow;
        EXPECT_EQ(TeGetLineArray(*te, blocks[number], lines, overflow), TE_OK);
        for (const TELINEINFO& line : lines) {
            // Each line is drawn alone, so the runs recorded now belong to it and to no other.
            host.drawn.clear();
            EXPECT_EQ(TeDrawLines(*te, blocks[number], line.line, line.line), TE_OK);
            LOOK& look = looks.emplace_back();
            for (const DRAWNRUN& run : host.drawn) {
                const auto [letters, paragraph] = host.Find(run.run.style);
                // Written by every run, so the last one's stays. A line that draws no run keeps an
                // empty rectangle and empty letters.
                look.rect = run.run.inkRect;
                look.letters += "(" + std::to_string(letters) + ' ' + std::to_string(run.run.x) +
                                ' ' + std::to_string(run.run.y) + ' ' + run.text;
                for (const TEGLYPH& glyph : run.glyphs)
                    look.letters += ' ' + std::to_string(glyph.advanceX + glyph.advanceY);
                look.letters += ')';
            }
        }
        return looks;
    }
};

// Comparing these strings instead of the looks themselves makes a failure show the numbers and
// letters of every line.
std::string Print(const LOOKS& looks)
{
    std::string text;
    for (const auto& [letters, rect] : looks) {
        for (const int32_t value : {rect.x, rect.y, rect.width, rect.height})
            text += std::to_string(value) + ' ';
        text += letters + '\n';
    }
    return text;
}

TETEXTREC MakeText(CFormattedHost& host, std::mt19937& random)
{
    TETEXTREC text{"", {{0, host.GetStyle(random())}}};
    // The length may be 0, so empty texts are tried as well.
    for (uint32_t length = random() % 300; length > 0; --length) {
        // Spaces and tabs stand in the list more than once, and \x0e is kObject.
        text.bytes += "abc de-fg.hi\x12j\n \t\t\x07\x0e\x19 k"[random() % 24];
    }
    for (int i = 0; i < 3; ++i) {
        // Each run begins at least one place after the one before, which keeps the positions
        // rising. Some may lie behind the end of the text.
        const int32_t next = text.runs.back().position + 1 + int32_t(random() % 60);
        text.runs.push_back({next, host.GetStyle(random())});
    }
    return text;
}

void Edit(LINKEDFRAMES& edited, std::mt19937& random)
{
    CFormattedHost& host = edited.host;
    TEINSTANCE& te = *edited.te;
    TEPOSITION anchor, caret;
    anchor.chain = caret.chain = edited.blocks[0]->content;
    const int32_t last = TeListLast(anchor.chain)->nodeNumber;
    // Anchor and caret are the same place in about two thirds of the edits. Otherwise the caret
    // may also land in a paragraph before the anchor, which makes a range that runs backwards.
    anchor.nodeNumber = caret.nodeNumber = int32_t(random() % uint32_t(last + 1));
    // Up to 29 in whatever paragraph was drawn, so it may be more than that paragraph has. Making
    // the selection must still succeed.
    anchor.offset = caret.offset = int32_t(random() % 30);
    if (random() % 3 == 0) caret.nodeNumber = int32_t(random() % uint32_t(last + 1));
    TESELECTION* selection;
    ASSERT_EQ(TeMakeSelection(te, &anchor, &caret, selection), TE_OK);
    // The cases 0 to 3 each come once in ten times, and the other six numbers type and delete.
    switch (random() % 10) {
    case 0:
        TeSetSelectionValue(te, selection, host.GetStyle(random()), edited.damage);
        break;
    case 1: {
        TENODE* copy;
        TeCopySelection(te, selection, copy);
        // The copy goes in at a new place without a range, so nothing is replaced by it. Pasting
        // leaves the copy with the caller, who destroys it.
        caret.nodeNumber = int32_t(random() % uint32_t(last + 1));
        ASSERT_EQ(TeMakeSelection(te, &caret, &caret, selection), TE_OK);
        TePasteContent(te, selection, copy, edited.damage);
        TeDestroyObject(te, copy);
        break;
    }
    case 2:
        TeReplaceWords(
            te, selection,
            [](const std::u16string&, std::u16string& other) {
                // Every word becomes this one, whatever its length, which shifts the breaks of all
                // lines that it touches.
                other = u"other";
                return 0;
            },
            edited.damage);
        break;
    case 3:
        TeChangeSelectionCase(te, selection, 4, edited.damage);
        break;
    default:
        std::vector<TEEDITCMD> commands(1 + random() % 4);
        for (TEEDITCMD& command : commands) {
            // Spaces and the deleting commands are listed twice to make them likelier, since they
            // change where lines can break.
            constexpr uint16_t kCodes[] = {'a',
                                           'b',
                                           'c',
                                           ' ',
                                           ' ',
                                           '-',
                                           '.',
                                           TE_CH_TAB,
                                           TE_CH_INDENTHERE,
                                           kObject,
                                           TE_CH_FILL,
                                           TE_CMD_PARAGRAPH,
                                           TE_CMD_BACKSPACE,
                                           TE_CMD_BACKSPACE,
                                           TE_CMD_DELETE,
                                           TE_CMD_DELETE};
            command.code = kCodes[random() % std::size(kCodes)];
            if (random() % 6 == 0) command.style = host.GetStyle(random());
        }
        TeApplyEdit(te, selection, commands, edited.damage);
    }
    edited.Paint();
}

// Edits pile up while reflow is off, then one further change hits a block whose lines may be out
// of date. Reflow must be on again at the end, because the caller compares the lines next.
void EditWithoutReflow(LINKEDFRAMES& edited, std::mt19937& random)
{
    TEINSTANCE& te = *edited.te;
    TEBLOCK* const block = edited.blocks[random() % 3];
    TeDisableReflow(te);
    for (uint32_t edits = random() % 3; edits > 0; --edits)
        Edit(edited, random);
    switch (random() % 4) {
    case 0:
        TeReflowBlock(te, block, edited.damage);
        // The damage of the first call is gathered before the second one gets the list.
        edited.Paint();
        TeSetBlockHeight(te, block, block->height + 1300, edited.damage);
        break;
    case 1:
        // A block with a region keeps its size.
        if (!block->region)
            TeSetBlockSize(te, block, edited.damage, block->width + 3,
                           block->height - block->height / 5);
        break;
    case 2:
        // This call takes no damage list, so what it changes has to be told when reflow is enabled
        // again.
        TeSetBlockFitMode(te, block, int32_t(random() % 6));
        break;
    default: {
        TESTYLE* const style = edited.host.GetStyle(random());
        // Only the leader changes and no width, so the change is announced as one of colours and
        // must still lead to new painting.
        edited.host.ChangeLeader(style);
        TeStyleChanged(te, style, TE_STYLE_COLOURS, edited.damage);
    }
    }
    edited.Paint();
    TeEnableReflow(te, edited.damage);
    edited.Paint();
}

// The first line that others don't have, and that nobody was told to paint.
std::string FindUnpainted(const LOOKS& lines, const LOOKS& others, const TERECT& painted)
{
    for (const LOOK& line : lines) {
        const bool hasInk = line.rect.width > 0 && line.rect.height > 0;
        // A line without ink can't be missed on the page, and one that looks the same in both
        // lists needs no painting.
        if (!hasInk || std::ranges::find(others, line) != others.end()) continue;
        // The union stays equal to the painted area only if the line lies wholly inside it. With 0
        // to 10 painted, a line from 2 to 5 adds nothing, while one from 8 to 13 widens the area
        // and is reported.
        if (TeRectUnion(painted, line.rect) != painted) return Print({line});
    }
    return {};
}

} // namespace

TEST(EditedLayout, IsThatOfANewText)
{
    CFormattedHost host;
    std::mt19937 random(3);
    for (int round = 0; round < 400; ++round) {
        LINKEDFRAMES edited(host);
        edited.Shape(random());
        ASSERT_EQ(
            TeAppendContent(*edited.te, edited.blocks[0], MakeText(host, random), edited.damage),
            TE_OK);
        for (int edit = 0; edit < 20; ++edit) {
            SCOPED_TRACE(std::to_string(round) + ' ' + std::to_string(edit));
            // The looks are taken before the edit and the painted areas emptied, so that they hold
            // just what this edit tells.
            LOOKS before[3];
            for (int i = 0; i < 3; ++i) {
                before[i] = edited.GetLines(i);
                edited.painted[i] = {};
            }
            if (random() % 6 == 0) {
                EditWithoutReflow(edited, random);
            } else {
                Edit(edited, random);
            }
            // Whatever was split, joined or pasted, the paragraphs must be numbered from 0 without
            // gaps, in the order of the chain.
            int32_t number = 0;
            for (const TENODE* node = edited.blocks[0]->content; node; node = node->next)
                ASSERT_EQ(node->nodeNumber, number++);
            // This constructor doesn't copy the lines; it lays the same text out anew in frames of
            // the same shape.
            LINKEDFRAMES fresh(edited);
            for (int i = 0; i < 3; ++i) {
                const LOOKS now = edited.GetLines(i);
                ASSERT_EQ(Print(now), Print(fresh.GetLines(i)));
                // Asked in both directions: a line that is new must be painted, and the place of
                // one that is gone must be painted over.
                ASSERT_EQ(FindUnpainted(now, before[i], edited.painted[i]), "");
                ASSERT_EQ(FindUnpainted(before[i], now, edited.painted[i]), "");
                TERECT bounds, freshBounds;
                TeGetTextBounds(*edited.te, edited.blocks[i], bounds);
                TeGetTextBounds(*fresh.te, fresh.blocks[i], freshBounds);
                ASSERT_EQ(bounds, freshBounds);
            }
        }
    }
}
