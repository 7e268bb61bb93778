// Only what an edit changed is laid out again. Whatever was edited, the lines must be those of the
// same text laid out as a whole: through linked frames, around a hole, in styles of several sizes.
#include "textengine/edited_text.h"
#include "textengine/stored_text.h"

#include <random>

namespace
{

struct LINKEDFRAMES {
    TEINSTANCEPTR te;
    TEBLOCK* blocks[3]{};
    TEDAMAGES damage;

    LINKEDFRAMES(CUnitHost& host, uint32_t kind, const TETEXTREC& text) : te(TeCreate(host))
    {
        constexpr int32_t kSizes[][2] = {{40, 8000}, {25, 6000}, {30, 9000}};
        TeSetInsertStyle(*te, &host.plain);
        for (int i = 0; i < 3; ++i) {
            EXPECT_EQ(TeCreateBlock(*te, nullptr, blocks[i], kSizes[i][0], kSizes[i][1]), TE_OK);
        }
        TeLinkBlocks(*te, blocks[0], blocks[1], damage);
        TeLinkBlocks(*te, blocks[1], blocks[2], damage);
        if (kind & 2048) TeSetBlockMode(*te, blocks[0], TE_VERTICAL);
        if (kind & 1) TeSetBlockRegion(*te, blocks[0], RegionWithHole(), damage);
        if (kind & 2) TeSetBlockFitMode(*te, blocks[1], int32_t(kind / 8 % 6));
        TEBLOCK* const growing = blocks[kind & 256 ? 1 : 2];
        if (kind & 4) TeSetHeightFollowsText(*te, growing, damage);
        if (kind & 512) TeSetWidthFollowsText(*te, growing, damage);
        EXPECT_EQ(TeAppendContent(*te, blocks[0], text, damage), TE_OK);
        EXPECT_EQ(TeReflowBlock(*te, blocks[0], damage), TE_OK);
    }

    std::string Lines() const // with all that is seen of them
    {
        std::string text;
        for (const TEBLOCK* block : blocks) {
            if (block->firstLine) { // else it keeps the size that it had
                text += std::to_string(block->width) + "x" + std::to_string(block->height) + '\n';
            }
            for (const TELINE* line = block->firstLine; line; line = line->next) {
                for (const int32_t value : {line->x, line->y + line->shift, line->lineWidth,
                                            line->letterSpacing, line->inkRect.width}) {
                    text += std::to_string(value) + ' ';
                }
                text += LineText(*line) + '\n';
            }
            text += "--\n";
        }
        return text;
    }
};

} // namespace

TEST(EditedLayout, IsThatOfANewText)
{
    CUnitHost host;
    UNITSTYLE large, justified;
    large.charWidth = 2;
    large.format.fontSize = 2000;
    large.format.lineHeight = 2400;
    large.format.gapBefore = 1000; // closer than lines: heights tell no line from another
    large.format.alignment = TE_ALIGN_RIGHT;
    justified.format.alignment = TE_ALIGN_JUSTIFY;
    justified.format.firstLineIndent = 2;
    justified.format.firstLineCount = 1;
    justified.format.gapAfter = 500;
    TESTYLE* const styles[] = {&host.plain, &large, &justified};

    std::mt19937 random(1);
    for (int round = 0; round < 400; ++round) {
        const uint32_t kind = random();
        TETEXTREC text{"", {{0, styles[random() % 3]}}};
        for (uint32_t length = random() % 300; length > 0; --length) {
            text.bytes += "abc de-fg hi\x12j\n "[random() % 16];
        }
        for (int i = 0; i < 3; ++i) {
            const int32_t next = text.runs.back().position + 1 + int32_t(random() % 60);
            text.runs.push_back({next, styles[random() % 3]});
        }
        LINKEDFRAMES edited(host, kind, text);
        for (int edit = 0; edit < 20; ++edit) {
            TEPOSITION anchor, caret;
            anchor.chain = caret.chain = edited.blocks[0]->content;
            const int32_t last = TeListLast(anchor.chain)->nodeNumber;
            anchor.nodeNumber = caret.nodeNumber = int32_t(random() % uint32_t(last + 1));
            anchor.offset = caret.offset = int32_t(random() % 30);
            if (random() % 3 == 0) caret.nodeNumber = int32_t(random() % uint32_t(last + 1));
            TESELECTION* selection;
            ASSERT_EQ(TeMakeSelection(*edited.te, &anchor, &caret, selection), TE_OK);
            if (random() % 5 == 0) {
                TeSetSelectionValue(*edited.te, selection, styles[random() % 3], edited.damage);
            } else {
                std::vector<TEEDITCMD> commands(1 + random() % 4);
                for (TEEDITCMD& command : commands) {
                    constexpr uint16_t kCodes[] = {
                        'a',          'b', 'c', ' ', ' ', '-', TE_CMD_PARAGRAPH, TE_CMD_BACKSPACE,
                        TE_CMD_DELETE};
                    command.code = kCodes[random() % std::size(kCodes)];
                    if (random() % 6 == 0) command.style = styles[random() % 3];
                }
                TeApplyEdit(*edited.te, selection, commands, edited.damage);
            }
            TETEXTREC now;
            ASSERT_EQ(TeGetContentText(*edited.te, edited.blocks[0]->content, now), TE_OK);
            now.bytes.pop_back(); // the last paragraph's end would begin another
            ASSERT_EQ(edited.Lines(), LINKEDFRAMES(host, kind, now).Lines())
                << round << ' ' << edit;
        }
    }
}
