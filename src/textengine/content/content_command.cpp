/*
 * Carries out one edit command and, for caret steps, splits and joins, puts the opposite command
 * into command.result. Caret steps only return a move; splits and joins set node and position
 * themselves and return a move of 0. What remains, such as a deletion inside a paragraph, goes to
 * TeApplyCellEdit.
 */
#include "textengine/content/content_command.h"

#include "textengine/content/cell_edit.h"
#include "textengine/content/character_codes.h"

namespace
{

// The caret goes on in the second one, or stays when a deletion forwards is taken back.
TECOMMANDRESULT SplitParagraph(TEINSTANCE& te, TENODE*& node, int32_t& position, TEEDITCMD& command)
{
    TENODE& second = TeSplitNode(te, *node, position);
    // Backspace joins from the start of the second paragraph, delete from the end of the first, so
    // the choice must fit where the caret is left.
    command.result = command.recorded ? TE_CMD_DELETE : TE_CMD_BACKSPACE;
    if (!command.recorded) {
        node = &second;
        position = 0;
    }
    return {0, true};
}

// With the paragraph before it. False when there is none.
bool JoinParagraph(TEINSTANCE& te, TENODE* second, TENODE*& node, int32_t& position,
                   TEEDITCMD& command)
{
    TENODE* joined = second ? TeJoinWithPrevious(te, *second, false, position) : nullptr;
    if (!joined) {
        command.done = true;
        return false;
    }
    node = joined;
    command.result = TE_CMD_PARAGRAPH;
    return true;
}

} // namespace

TECOMMANDRESULT TeExecuteContentCommand(TEINSTANCE& te, TENODE*& node, int32_t& position,
                                        TEEDITCMD& command)
{
    switch (command.code) {
    case TE_CMD_LEFT:
        command.result = TE_CMD_RIGHT;
        return {-1, false};
    case TE_CMD_RIGHT:
        command.result = TE_CMD_LEFT;
        return {1, false};
    case TE_CMD_UP:
        command.result = TE_CMD_DOWN;
        return {TE_START, false};
    case TE_CMD_DOWN:
        command.result = TE_CMD_UP;
        return {TE_END, false};
    case TE_CMD_PARAGRAPH:
        return SplitParagraph(te, node, position, command);
    case TE_CMD_BACKSPACE:
        // The node goes in twice: by value as the paragraph to join, by reference to be replaced
        // by the joined one.
        if (position == 0) return {0, JoinParagraph(te, node, node, position, command)};
        break;
    case TE_CMD_DELETE:
        if (position == node->Length()) {
            const bool isJoined = JoinParagraph(te, node->next, node, position, command);
            // SplitParagraph reads this mark: when it is set, the caret stays in the first
            // paragraph.
            command.recorded |= isJoined;
            return {0, isJoined};
        }
        break;
    }
    const int32_t move = TeApplyCellEdit(te, *node, position, command);
    node->flags |= TE_NODE_CHANGED;
    return {move, true};
}
