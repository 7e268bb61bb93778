/*
 * Types into a text by strings of keys, moves its caret by commands, and compares the text, its
 * selection and its lines with what is expected. Selected() writes the text with '/' between
 * paragraphs, '|' for the caret and brackets around a selected range. The larger tests do random
 * edits with fixed seeds. They check them against a plain string, or take them back with the
 * commands that the edit itself answered.
 */
#include "textengine/edited_text.h"
#include "textengine/selection/caret_movement.h"

#include <algorithm>
#include <random>

TEST(Caret, TypesAndMoves)
{
    // The keys '<', '>', '^' and '_' move the caret left, right, up and down, '~' deletes before
    // it and '!' behind it, and '/' begins a paragraph. Everything else is typed as it is.
    const struct {
        const char *text, *keys, *result;
    } cases[] = {
        {"", "abc", "abc|"},
        {"one two", ">>>x", "onex| two"},
        {"one", "ab<c", "ac|bone"}, // typed between the first two
        {"one/two", "____>>>", "one/two|"},
        {"ab/cd", ">>>~", "ab|cd"},
        {"ab", ">/", "a/|b"},
        {"ab/cd", ">>!", "ab|cd"},
        {"one two three", "_>", "one two t|hree"}, // the second line, one further
    };
    for (const auto& test : cases) {
        CEditedText text(test.text, 8);
        text.Type(test.keys);
        EXPECT_EQ(text.Selected(), test.result) << test.text << " with " << test.keys;
    }
}

TEST(Caret, StandsOnBothSidesOfASoftLineEnd)
{
    CEditedText text("well-known", 6); // "well-", "known"
    text.Type(">>>>>");
    // Offset 5 is the end of "well-" as well as the start of "known". The fifth step stops at the
    // end, x 5. The sixth keeps the offset and only changes the side, to x 0 on the next line.
    EXPECT_EQ(text.selection->caret.offset, 5);
    EXPECT_TRUE(text.selection->caret.atLineEnd);
    EXPECT_EQ(text.selection->caret.x, 5);
    text.Type(">");
    EXPECT_EQ(text.selection->caret.offset, 5);
    EXPECT_FALSE(text.selection->caret.atLineEnd);
    EXPECT_EQ(text.selection->caret.x, 0);
    text.Type("<");
    EXPECT_TRUE(text.selection->caret.atLineEnd);
    text.Type("<");
    EXPECT_EQ(text.selection->caret.offset, 4);
}

// Though a step to the right ends on the next line.
TEST(Caret, GoesToTheEndOfALineWithoutAHyphen)
{
    CEditedText text("", 3);
    // Set before anything is typed, so that the word is broken after three letters without a
    // hyphen.
    text.host.plain.format.breaksAnywhere = true;
    text.Type("abcdef^>");
    ASSERT_EQ(text.Lines(), "abc|def|");
    const auto expectCaretAt = [&](int32_t offset, int32_t x, int32_t line) {
        EXPECT_EQ(text.selection->caret.offset, offset);
        EXPECT_EQ(text.selection->caret.x, x);
        EXPECT_EQ(text.selection->caret.lineNumber, line);
    };
    expectCaretAt(3, 0, 1);
    text.Type("<");
    for (int press = 0; press < 2; ++press) {
        EXPECT_EQ(TeMoveCaret(*text.te, text.selection, TE_GO_LINE_END), TE_OK);
        expectCaretAt(3, 3, 0);
    }
    text.Type(">");
    expectCaretAt(3, 0, 1);
}

TEST(Caret, KeepsItsGoalWhileItGoesUpAndDown)
{
    CEditedText text("long line/ab/long line", 20);
    // Six steps right, then down to a line of only two letters. The caret stops behind "ab", but
    // the goal of 6 is kept and found again in the third paragraph.
    text.Type(">>>>>>_");
    EXPECT_EQ(text.Selected(), "long line/ab|/long line");
    text.Type("_");
    EXPECT_EQ(text.Selected(), "long line/ab/long l|ine");
    text.Type("^^");
    EXPECT_EQ(text.Selected(), "long l|ine/ab/long line");
}

TEST(Caret, GoesBackWhereAMovementBegan)
{
    CEditedText text("abc");
    std::vector<TEEDITCMD> commands(2);
    // There is nothing to the left, yet the command is marked as done and the next one is still
    // carried out.
    commands[0].code = TE_CMD_LEFT; // at the start of the text
    commands[1].code = TE_CMD_RIGHT;
    EXPECT_EQ(TeApplyEdit(*text.te, text.selection, commands, text.damage), TE_OK);
    EXPECT_TRUE(commands[0].done);
    EXPECT_EQ(text.Selected(), "a|bc");
    text.Type(">>");
    // The same list given a second time takes the caret back to 0, where its movement began,
    // although two more steps have brought it to 3.
    EXPECT_EQ(TeApplyEdit(*text.te, text.selection, commands, text.damage), TE_OK);
    EXPECT_EQ(text.Selected(), "|abc");

    text.Type(">/d");
    // The old list remembers its movement, so a fresh command is needed for a new beginning.
    commands.assign(1, {});
    commands[0].code = TE_CMD_LEFT;
    EXPECT_EQ(TeApplyEdit(*text.te, text.selection, commands, text.damage), TE_OK);
    // Joins the second paragraph to the first. The place to go back to was in the second one, so
    // it can't be found, and the caret stays.
    text.Type("~"); // the paragraph where it began
    EXPECT_EQ(text.Selected(), "a|dbc");
    EXPECT_EQ(TeApplyEdit(*text.te, text.selection, commands, text.damage), TE_ERR_NOTFOUND);
    EXPECT_EQ(TeDeleteContent(*text.te, text.block->content, text.damage), TE_OK);
    // A new text at the old place doesn't count as the one where the movement began.
    text.Append("new");
    text.Select(0, 1, 0, 1);
    EXPECT_EQ(TeApplyEdit(*text.te, text.selection, commands, text.damage), TE_ERR_NOTFOUND);
    EXPECT_EQ(text.Selected(), "n|ew");
}

TEST(Caret, TellsTheLinesOfAnEdit)
{
    CEditedText text("one two three", 9); // "one two ", "three"
    text.Select(0, 2, 0, 2);
    text.Type("xxxx/x");
    ASSERT_EQ(text.Lines(), "onxxxx|xe two |three|");
    ASSERT_EQ(text.damage.size(), 1u);
    // The typed paragraph mark makes three lines out of two. The lines of the damage are the first
    // two, and drawing from first to last draws just these.
    const TELINE *first = text.damage[0].firstLine, *last = text.damage[0].lastLine;
    EXPECT_EQ(first, text.block->firstLine);
    EXPECT_EQ(last, first->next);
    EXPECT_EQ(text.damage[0].linesRect.height, 2200);
    TeDrawLines(*text.te, text.block, first, last);
    ASSERT_EQ(text.host.drawn.size(), 2u);
    EXPECT_EQ(text.host.drawn[1].text, "xe two ");
}

TEST(Caret, MovesByWordsLinesAndParagraphs)
{
    // The commands of a case run one after another from inside "two". Those that go to a neighbour
    // select it as a whole, those that go to a start or an end leave a bare caret. With a width of
    // 7 the second paragraph takes two lines, "three " and "4x".
    const struct {
        std::vector<int> commands;
        const char* result;
    } cases[] = {
        {{TE_GO_PREVIOUS_WORD}, "[one] two/three 4x/five"},
        {{TE_GO_WORD_START}, "one |two/three 4x/five"},
        {{TE_GO_WORD_END}, "one two|/three 4x/five"},
        {{TE_GO_NEXT_WORD}, "one two/[three] 4x/five"},
        {{TE_GO_NEXT_WORD, TE_GO_NEXT_WORD}, "one two/three [4x]/five"},
        {{TE_GO_NEXT_WORD, TE_GO_NEXT_LETTERS}, "one two/three 4[x]/five"},
        {{TE_GO_LINE_START}, "|one two/three 4x/five"},
        {{TE_GO_LINE_END}, "one two|/three 4x/five"},
        {{TE_GO_NEXT_LINE}, "one two/[three] 4x/five"}, // without the space at its end
        {{TE_GO_LINE_DOWN, TE_GO_LINE_DOWN, TE_GO_LINE_DOWN}, "one two/three 4x/five|"},
        {{TE_GO_NEXT_NODE}, "one two/[three 4x]/five"},
        {{TE_GO_FIRST_NODE, TE_GO_NODE_START}, "|one two/three 4x/five"},
        {{TE_GO_LAST_NODE, TE_GO_NODE_END}, "one two/three 4x/five|"},
        {{TE_GO_BLOCK_END}, "one two/three 4x/five|"},
        {{TE_GO_BLOCK_START}, "|one two/three 4x/five"},
    };
    for (const auto& test : cases) {
        CEditedText text("one two/three 4x/five", 7);
        text.Select(0, 5, 0, 5); // in the second word
        for (const int command : test.commands) {
            EXPECT_EQ(TeMoveCaret(*text.te, text.selection, command), TE_OK);
        }
        EXPECT_EQ(text.Selected(), test.result);
    }
    // At the start of a text of one line in one block none of these has anywhere to go, and 22 and
    // -1 are answered the same way.
    CEditedText text("one two");
    for (int command :
         std::vector<int>{TE_GO_PREVIOUS_WORD, TE_GO_PREVIOUS_LINE, TE_GO_PREVIOUS_NODE,
                          TE_GO_NEXT_BLOCK, TE_GO_LINE_UP, 22, -1}) {
        EXPECT_EQ(TeMoveCaret(*text.te, text.selection, command), TE_UNCHANGED) << command;
    }
    EXPECT_EQ(text.Selected(), "|one two");
}

// Against a string. However a text was typed, its lines are those of a new one.
TEST(Caret, LeavesTheTextThatWasTyped)
{
    std::mt19937 random(11);
    CEditedText text("", 12);
    std::string expected;
    for (int step = 0; step < 1000; ++step) {
        size_t caret = random() % (expected.size() + 1);
        // Without a '/' before the caret, rfind answers npos, and adding 1 wraps it to 0, the
        // start of the text. In "ab/cd" with the caret at 4, the paragraph starts at 3, its number
        // is 1 and the offset is 1.
        const size_t lineStart = expected.substr(0, caret).rfind('/') + 1;
        const auto node = std::count(expected.begin(), expected.begin() + ptrdiff_t(caret), '/');
        const int32_t offset = int32_t(caret - lineStart);
        text.Select(int32_t(node), offset, int32_t(node), offset);
        std::string keys;
        // The limit is drawn anew each time round, so there are one to five keys, with short
        // strings more likely.
        for (unsigned i = 0; i < 1 + random() % 5; ++i) {
            const char key = "abc-e  ~~~!!!/"[random() % 14];
            keys += key;
            if (key == '~') {
                if (caret > 0) expected.erase(--caret, 1);
            } else if (key == '!') {
                // Erasing at the very end is allowed and removes nothing, just as the key does
                // nothing there.
                expected.erase(caret, 1);
            } else {
                expected.insert(caret++, 1, key);
            }
        }
        text.Type(keys);
        ASSERT_EQ(text.Text(), expected);
        ASSERT_EQ(text.Selected(), std::string(expected).insert(caret, "|"));
        ASSERT_EQ(text.Lines(), CEditedText(expected, 12).Lines()) << step;
    }
}

TEST(Caret, TypesShortLinesWithoutTheRoomOfTheLongOneBehindThem)
{
    // Each '/' splits the long paragraph. If the short part in front kept the room for a thousand
    // cells, twenty of them would hold 20000, far above the limit.
    constexpr size_t kLength = 1000;
    CEditedText text(std::string(kLength, 'x'));
    for (int i = 0; i < 20; ++i)
        text.Type("ab/");
    size_t room = 0;
    for (const TENODE* node = text.block->content; node; node = node->next)
        room += node->cells.capacity();
    EXPECT_LT(room, 3 * kLength);
}

// The commands that a list answers with give the text back, and the caret, whether frames show them
// or not.
TEST(Caret, TakesBackWhatWasTyped)
{
    std::mt19937 random(3);
    for (int round = 0; round < 1000; ++round) {
        // Every other round has a frame of height 2400 in place of 100000, so that edits also
        // happen in text that no frame shows.
        CEditedText text("one two-three/four/five six", 8, round % 2 ? 100000 : 2400);
        const auto node = int32_t(random() % 3), offset = int32_t(random() % 9);
        text.Select(node, offset, node, offset);
        // Read after the selection was made, because an offset of up to 8 may lie behind the end
        // of a short paragraph and the caret then stands elsewhere.
        const std::string before = text.Selected();
        std::vector<TEEDITCMD> commands(1 + random() % 8), undo;
        std::string keys;
        for (TEEDITCMD& command : commands) {
            constexpr uint16_t kCodes[] = {'a',         ' ',          TE_CMD_BACKSPACE,
                                           TE_CMD_LEFT, TE_CMD_RIGHT, TE_CMD_DELETE,
                                           TE_CMD_UP,   TE_CMD_DOWN,  TE_CMD_PARAGRAPH};
            command.code = kCodes[random() % std::size(kCodes)];
            keys += std::to_string(command.code) + ' ';
        }
        SCOPED_TRACE(before + ": " + keys);
        ASSERT_EQ(TeApplyEdit(*text.te, text.selection, commands, text.damage), TE_OK);
        // Taken back from the last to the first, since each answer fits only the text as its own
        // command left it. A command marked as done has nothing to take back.
        for (size_t i = commands.size(); i-- > 0;) {
            if (commands[i].done) continue;
            undo.push_back(commands[i]);
            undo.back().code = commands[i].result;
        }
        ASSERT_EQ(TeApplyEdit(*text.te, text.selection, undo, text.damage), TE_OK);
        ASSERT_EQ(text.Selected(), before);
    }
}
