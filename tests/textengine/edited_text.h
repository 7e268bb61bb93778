// A text in one frame, used through the engine's entries as an editor would.
#pragma once

#include "textengine/content/character_codes.h"
#include "textengine/content/text_chain.h"
#include "textengine/text_engine.h"
#include "textengine/unit_host.h"

#include <gtest/gtest.h>

#include <string>

// Holds an instance, one block and its selection, so that a test can type, select and compare
// plain strings. Results are checked in the helpers, so a failing engine call is reported there.
class CEditedText
{
public:
    CUnitHost host;
    // Created with the host above, so it has to stay below it; in this order it is also destroyed
    // before the host.
    TEINSTANCEPTR te = TeCreate(host);
    TEBLOCK* block = nullptr;
    TESELECTION* selection = nullptr;
    TEDAMAGES damage;

    explicit CEditedText(const std::string& text, int32_t width = 10, int32_t height = 100000)
    {
        // The steps build on each other: the block must exist before text is appended to it and
        // the caret is set in it. EXPECT is used because ASSERT returns from the function, which a
        // constructor does not allow.
        TeSetInsertStyle(*te, &host.plain);
        EXPECT_EQ(TeCreateBlock(*te, nullptr, block, width, height), TE_OK);
        Append(text);
        EXPECT_EQ(TePlaceCaretAtStart(*te, block, &host.plain, selection), TE_OK);
    }

    void Append(const std::string& text) // paragraphs separated by '/'
    {
        TETEXTREC record{text, {{0, &host.plain}}};
        for (char& byte : record.bytes)
            byte = byte == '/' ? char(TE_CH_PARAGRAPH) : byte;
        EXPECT_EQ(TeAppendContent(*te, block, record, damage), TE_OK);
    }

    // Characters, and '<' and '>' for steps to the left and right, '^' and '_' for up and down,
    // '/' for a new paragraph, '~' for backspace, '!' for delete.
    void Type(const std::string& keys)
    {
        // All keys go to the engine in one call, as a single batch.
        std::vector<TEEDITCMD> commands;
        for (const char key : keys) {
            constexpr char kKeys[] = "<>^_/~!";
            // Runs parallel to kKeys, so a new key needs its code at the same place: '~' has index
            // 5, which is backspace.
            constexpr uint16_t kCodes[] = {TE_CMD_LEFT,  TE_CMD_RIGHT,     TE_CMD_UP,
                                           TE_CMD_DOWN,  TE_CMD_PARAGRAPH, TE_CMD_BACKSPACE,
                                           TE_CMD_DELETE};
            const size_t index = std::string(kKeys).find(key);
            // For any other key, find returns a huge index and the character itself becomes the
            // code. The cast keeps bytes above 127 from turning into codes above 255.
            commands.emplace_back().code = index < std::size(kCodes) ? kCodes[index] : uint8_t(key);
        }
        EXPECT_EQ(TeApplyEdit(*te, selection, commands, damage), TE_OK);
    }

    // Paragraphs are given by number, counted from 0, and the caret may lie before the anchor.
    void Select(int32_t firstNode, int32_t from, int32_t lastNode, int32_t to)
    {
        TEPOSITION anchor, caret;
        anchor.chain = caret.chain = block->content;
        anchor.nodeNumber = firstNode;
        anchor.offset = from;
        caret.nodeNumber = lastNode;
        caret.offset = to;
        EXPECT_EQ(TeMakeSelection(*te, &anchor, &caret, selection), TE_OK);
    }

    std::string Text() const { return ChainText(block->content); }
    std::string Lines() const { return BlockText(*block); }

    // The text with '[' and ']' around the selection, or '|' at the caret.
    std::string Selected() const
    {
        std::string text;
        // Compares node and offset, so a position that fits no node or offset leaves no mark. With
        // the anchor before 'b' and the caret before 'c', "ab/c" reads "a[b/]c"; the other way
        // round it reads "a]b/[c".
        const auto mark = [&](const TENODE* node, int32_t offset) {
            const bool isAnchor =
                selection->anchor.node == node && selection->anchor.offset == offset;
            const bool isCaret = selection->caret.node == node && selection->caret.offset == offset;
            if (isAnchor && isCaret) {
                text += '|';
            } else if (isAnchor || isCaret) {
                text += isAnchor ? '[' : ']';
            }
        };
        for (const TENODE* node = block->content; node; node = node->next) {
            for (int32_t i = 0; i < node->Length(); ++i) {
                mark(node, i);
                text += char(node->cells[size_t(i)].code);
            }
            // The offset behind the last character is not reached by the loop; for an empty
            // paragraph it is the only one.
            mark(node, node->Length());
            if (node->next) text += '/';
        }
        return text;
    }
};
