// Sizes, indents and tab stops come from files. Whatever they are, a text is laid out, drawn, hit
// and edited without end or overflow.
#include "textengine/edited_text.h"

#include <random>

// Each round sets up two linked blocks and two styles with some extreme numbers, then lays out,
// draws, selects and types. No position is compared with an expected one: the calls have to come
// back, and the asserted ones with TE_OK.
TEST(ExtremeStyles, LeaveTheEngineWhole)
{
    // With a fixed seed, a round that fails comes back in the next run.
    std::mt19937 random(2);
    const auto any = [&](int32_t plain) {
        const int32_t values[] = {0, -1, -1000, 1, 40, INT32_MAX, INT32_MIN, 2000000000};
        // Five times in six the plain number stays; otherwise one of the eight above takes its
        // place. Of the 17 numbers set in the loop below, about three are drawn this way, so
        // extremes meet ordinary values.
        return random() % 6 ? plain : values[random() % std::size(values)];
    };
    for (int round = 0; round < 2000; ++round) {
        CUnitHost host;
        UNITSTYLE styles[2];
        for (UNITSTYLE& style : styles) {
            TESTYLEFORMAT& format = style.format;
            for (int32_t* value :
                 {&format.fontSize, &format.ascent, &format.lineHeight, &format.gapBefore,
                  &format.gapAfter, &format.paragraphStep, &format.minWordSpace, &format.wordSpace,
                  &format.maxWordSpace, &format.tracking, &format.minLetterSpacing,
                  &format.maxLetterSpacing, &format.leftIndent, &format.rightIndent,
                  &format.firstLineIndent, &format.firstLineCount, &style.charWidth}) {
                *value = any(*value);
            }
            format.alignment = uint16_t(random() % 4 | (random() % 4 ? 0 : 0x310));
            // The stops may come out of order, such as 40 before 30, or lie below zero.
            style.tabs = {{any(10), int32_t(random() % 5), '.'}, {any(30), 0, 'x'}};
            style.initial.advance = random() % 4 ? 0 : any(5);
            style.initial.drop = any(1200);
            style.initial.horizontalFactor = any(1000);
        }
        // Locals are destroyed in reverse order, so te goes before the styles and the host that it
        // was given.
        const TEINSTANCEPTR te = TeCreate(host);
        TeSetInsertStyle(*te, &styles[0]);
        TEBLOCK *first, *second;
        TEDAMAGES damage;
        ASSERT_EQ(TeCreateBlock(*te, nullptr, first, 20, 5000), TE_OK);
        ASSERT_EQ(TeCreateBlock(*te, nullptr, second, 30, 9000), TE_OK);
        ASSERT_EQ(TeLinkBlocks(*te, first, second, damage), TE_OK);
        // The second style begins at 15, behind the f of "four", so that a word changes its style
        // in the middle.
        const TETEXTREC text{"one\ttwo three-four \x19 five\x12six \asevenseven eight\tnine\x12ten",
                             {{0, &styles[0]}, {15, &styles[1]}}};
        ASSERT_EQ(TeAppendContent(*te, first, text, damage), TE_OK);
        if (random() % 3 == 0) {
            ASSERT_EQ(TeSetHeightFollowsText(*te, second, damage), TE_OK);
            ASSERT_EQ(TeSetWidthFollowsText(*te, second, damage), TE_OK);
        }
        const TEMODE mode = random() % 3 ? TE_HORIZONTAL : TE_VERTICAL;
        ASSERT_EQ(TeSetBlockMode(*te, first, mode), TE_OK);
        TeSetBlockFitMode(*te, first, int32_t(random() % 6));
        ASSERT_EQ(TeReflowBlock(*te, first, damage), TE_OK);
        for (TEBLOCK* block : {first, second}) {
            ASSERT_EQ(TeDrawBlock(*te, block), TE_OK);
            TESELECTION* selection = nullptr;
            // A point far outside may select nothing, which is no failure here; the other block
            // still gets its turn.
            if (TeSelectAtPoint(*te, block, {any(5), any(2000)}, TE_SELECT_WORD, selection) !=
                TE_OK) {
                continue;
            }
            TeShowSelection(*te, selection, [](const TERECT&, TEBLOCK&) {});
            std::vector<TEEDITCMD> commands(2);
            // Moving down before typing makes the place of the edit depend on the layout. The
            // second block is then drawn with the first one's edit in the text.
            commands[0].code = TE_CMD_DOWN;
            commands[1].code = 'x';
            ASSERT_EQ(TeApplyEdit(*te, selection, commands, damage), TE_OK);
        }
    }
}
