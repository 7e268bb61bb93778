/*
 * Runs editing commands on chains of paragraphs without any layout and compares the text, the
 * styles and the command that would undo each step. A fixture supplies the instance and builds
 * chains from strings, in which '/' parts the paragraphs. Fixed tables cover the single commands,
 * and a long random run checks that styles move along with their characters. The remaining tests
 * cover splicing, spaces of adjustable width, soft hyphens and the change of case.
 */
#include "textengine/content/cell_edit.h"
#include "textengine/content/cell_measure.h"
#include "textengine/content/character_codes.h"
#include "textengine/content/content_command.h"
#include "textengine/content/node_edit.h"
#include "textengine/content/text_chain.h"

#include <gtest/gtest.h>

#include <random>

namespace
{

struct NodeEdit : testing::Test {
    // Has to be declared before te, which is initialized with it; members are set up in this order
    // and destroyed in reverse.
    CUnitHost host;
    TEINSTANCE te{host};

    TENODE& Chain(const char* text) { return MakeChain(te, text, &host.plain); }
};

} // namespace

TEST_F(NodeEdit, CommandsChangeTheTextAtTheCaret)
{
    const struct {
        const char* text; // with the caret
        uint16_t code;
        const char* result;
        int32_t move;
        uint16_t undo;
    } cases[] = {
        {"ab|c", 'x', "abxc", 1, TE_CMD_BACKSPACE},
        {"ab|c", TE_CMD_BACKSPACE, "ac", -1, 'b'},
        {"ab|c", TE_CMD_DELETE, "ab", 0, 'c'},
        {"ab|c", TE_CMD_PARAGRAPH, "ab/c", 0, TE_CMD_BACKSPACE},
        {"ab/|c", TE_CMD_BACKSPACE, "abc", 0, TE_CMD_PARAGRAPH},
        {"ab|/c/d", TE_CMD_DELETE, "abc/d", 0, TE_CMD_PARAGRAPH},
        {"|ab", TE_CMD_BACKSPACE, "ab", 0, 0}, // nothing to join
        {"ab|", TE_CMD_DELETE, "ab", 0, 0},
        {"a|b", TE_CMD_LEFT, "ab", -1, TE_CMD_RIGHT},
        {"a|b", TE_CMD_DOWN, "ab", TE_END, TE_CMD_UP},
    };
    for (const auto& test : cases) {
        std::string text = test.text;
        const size_t caret = text.find('|');
        // Without the mark, the caret's index in the string counts each '/' as one character, just
        // as the loop below does.
        text.erase(caret, 1);
        TENODE& first = Chain(text.c_str());
        TENODE* node = &first;
        int32_t position = int32_t(caret);
        // Turns the index into a node and an offset. For "ab/|c" the index 3 is past the first
        // node's length 2, so 3 - (2 + 1) = 0 is left, the start of "c". An index equal to the
        // length stays at the end of its paragraph.
        for (; position > node->Length(); node = node->next)
            position -= node->Length() + 1;

        TEEDITCMD command;
        command.code = test.code;
        const TECOMMANDRESULT result = TeExecuteContentCommand(te, node, position, command);
        EXPECT_EQ(ChainText(&first), test.result) << test.text;
        EXPECT_EQ(result.move, test.move) << test.text;
        // The result is the code that takes the step back: a deleted 'b' is typed again. It is 0
        // where nothing changed, and exactly then the command counts as done.
        EXPECT_EQ(command.result, test.undo) << test.text;
        EXPECT_EQ(command.done, test.undo == 0) << test.text;
    }
}

// Against a text in a string, whose styles are its letters' cases.
TEST_F(NodeEdit, StylesStayWithTheirLetters)
{
    UNITSTYLE capitals;
    // The fixed seed makes a failing step come up again at the same place.
    std::mt19937 random(5);
    TENODE& first = Chain("");
    std::string text;
    for (int step = 0; step < 3000; ++step) {
        size_t caret = random() % (text.size() + 1);
        TENODE* node = &first;
        int32_t position = int32_t(caret);
        for (; position > node->Length(); node = node->next)
            position -= node->Length() + 1;
        TEEDITCMD command;
        const bool isCapital = random() % 2;
        // Four of eight draws type a letter and one a paragraph, against three that delete, so the
        // text tends to grow.
        switch (random() % 8) {
        case 0:
            command.code = TE_CMD_PARAGRAPH;
            text.insert(caret, "/");
            break;
        case 1:
        case 2:
            command.code = TE_CMD_BACKSPACE;
            // At the very start or end there is nothing to delete. The string stays as it is, and
            // the engine has to do the same. Erasing a '/' joins two paragraphs in both.
            if (caret > 0) text.erase(caret - 1, 1);
            break;
        case 3:
            command.code = TE_CMD_DELETE;
            if (caret < text.size()) text.erase(caret, 1);
            break;
        default:
            command.code = isCapital ? 'A' : 'a';
            command.style = isCapital ? static_cast<TESTYLE*>(&capitals) : &host.plain;
            text.insert(caret, 1, char(command.code));
        }
        TeExecuteContentCommand(te, node, position, command);
        ASSERT_EQ(ChainText(&first), text);
        for (const TENODE* checked = &first; checked; checked = checked->next) {
            for (int32_t i = 0; i < checked->Length(); ++i) {
                // A lookup gives the style of the character before a position, so the cell at
                // index i is asked for with i + 1.
                const bool looksCapital = TeNodeRunValue(*checked, i + 1) == &capitals;
                ASSERT_EQ(looksCapital, checked->cells[size_t(i)].code == 'A');
            }
        }
    }
}

TEST_F(NodeEdit, SplicesChainsIntoParagraphs)
{
    TENODE& first = Chain("ab");
    TENODE* node = &first;
    int32_t position = 1;
    // Node and position are moved along to the end of what was put in: "z" now heads the last
    // paragraph, and the position 1 is right behind it.
    TeSpliceChain(te, node, Chain("x/y/z"), position);
    EXPECT_EQ(ChainText(&first), "ax/y/zb");
    EXPECT_EQ(NodeText(*node), "zb");
    EXPECT_EQ(position, 1);

    position = 2;
    TeMergeNodeText(te, first, Chain("cd"), position);
    EXPECT_EQ(NodeText(first), "axcd");
    EXPECT_EQ(position, 4);
    // A range that reaches past both ends is cut down to the text. The node itself remains, only
    // empty.
    EXPECT_TRUE(TeDeleteNodeRange(te, first, -5, 99));
    EXPECT_EQ(first.Length(), 0);
}

TEST_F(NodeEdit, SpacesOfAdjustableWidthAddUp)
{
    TENODE* node = &Chain("ab");
    int32_t position = 1;
    TEEDITCMD command;
    // Uses one command again and again, so code and value are set anew each time; executing it
    // overwrites them with what would undo the step.
    const auto type = [&](int32_t value) {
        command.code = TE_CH_EMSPACE;
        command.value = uint32_t(value);
        position += TeExecuteContentCommand(te, node, position, command).move;
        return node->Length();
    };
    EXPECT_EQ(type(300), 3);
    // No new cell appears: next to an adjustable space the value is added to its width, 300 - 100
    // = 200.
    EXPECT_EQ(type(-100), 3);
    EXPECT_EQ(node->cells[1].width, 200);
    EXPECT_EQ(int32_t(command.value), 100); // takes the last one back
    // The width reaches 200 - 200 = 0, so the cell goes, and the position is back where it began.
    EXPECT_EQ(type(-200), 2);
    EXPECT_EQ(position, 1);
}

TEST_F(NodeEdit, SoftHyphensStandBehindTheirLetter)
{
    // The literal is split because "\x1Bcd" would be read as one long hexadecimal number. The code
    // 0x1B takes no cell; it sets a flag on the 'b' before it.
    TENODE* node = &Chain("ab\x1B"
                          "cd");
    EXPECT_EQ(NodeText(*node), "abcd");
    EXPECT_TRUE(node->cells[1].flags & TE_CELL_SOFTHYPHEN);
    node->cells[1].flags |= TE_CELL_LINEEND; // where a deletion finds it
    for (const uint16_t code : {TE_CMD_BACKSPACE, TE_CMD_DELETE}) {
        // Either command meets the hyphen before the letter that carries it: backspace from behind
        // the 'b', delete from in front of it. Only the flag goes, so all four cells remain.
        int32_t position = code == TE_CMD_BACKSPACE ? 2 : 1;
        TEEDITCMD command;
        command.code = code;
        EXPECT_EQ(TeExecuteContentCommand(te, node, position, command).move, 0);
        EXPECT_FALSE(node->cells[1].flags & TE_CELL_SOFTHYPHEN);
        EXPECT_EQ(node->Length(), 4);
        command.code = command.result; // takes it back
        EXPECT_EQ(TeExecuteContentCommand(te, node, position, command).move, 0);
        EXPECT_TRUE(node->cells[1].flags & TE_CELL_SOFTHYPHEN);
    }
}

TEST_F(NodeEdit, ChangesTheCaseOfWords)
{
    const char* const results[] = {"it's a one-way trip", "IT'S A ONE-WAY TRIP",
                                   "It'S A One-Way Trip", "iT'S a oNE-WAY TRIP"};
    for (int mode = 1; mode <= 4; ++mode) {
        // A fresh chain for each mode, so that none works on the result of the one before. Mode 3
        // starts a new word behind an apostrophe or a hyphen, hence "It'S" and "One-Way".
        TENODE& node = Chain("It's A One-way trip");
        TeChangeNodeCase(te, node, TE_START, TE_END, mode);
        EXPECT_EQ(NodeText(node), results[mode - 1]);
    }
}
