#include "textengine/selection/edit_commands.h"

#include "textengine/content/character_codes.h"
#include "textengine/content/content_command.h"
#include "textengine/content/run_array.h"
#include "textengine/engine_instance.h"
#include "textengine/layout/damage_list.h"
#include "textengine/selection/caret_resolution.h"
#include "textengine/selection/selection_edit.h"
#include "textengine/selection/selection_record.h"

#include <algorithm>
#include <utility>

namespace
{

class CEditor
{
public:
    CEditor(TEINSTANCE& te, TESELECTION& selection)
        : te(te), selection(selection), start(selection.anchor)
    {
    }

    void Delete()
    {
        hasJoined = selection.anchor.node != selection.caret.node;
        firstChanged = &TeDeleteSelected(te, selection);
    }

    // Characters wait for the next step of the caret or the list's end to be laid out.
    void LayOut()
    {
        if (firstChanged) TeLayOutEdit(te, selection, *firstChanged, *selection.anchor.node);
        firstChanged = nullptr;
    }

    void Type(TEEDITCMD& command)
    {
        TENODE* const before = selection.anchor.node;
        TENODE* node = before;
        int32_t position = selection.anchor.offset;
        const bool isFirst = !firstChanged || firstChanged == node;
        // When two paragraphs are joined, the second goes.
        const TENODE* const second = command.code == TE_CMD_BACKSPACE ? node : node->next;
        const bool startsInSecond = start.node == second;
        // In place of several paragraphs it belongs to what is left of the last one.
        if (command.style && std::exchange(hasJoined, false) && node->Length() > 0) {
            command.style = te.host.WithParagraphOf(command.style, TeNodeFirstRunValue(*node));
        }
        const TECOMMANDRESULT result = TeExecuteContentCommand(te, node, position, command);
        if (startsInSecond && command.result == TE_CMD_PARAGRAPH) {
            start.node = node;
            start.offset += position;
        }
        if (result.changed && isFirst) {
            firstChanged = command.code == TE_CMD_PARAGRAPH ? before : node;
        }
        selection.anchor.node = node;
        selection.anchor.offset = std::clamp(position + result.move, 0, node->Length());
        selection.anchor.atLineEnd = false;
        selection.caret = selection.anchor;
    }

    // False: where it began there is no text any more.
    bool Move(TEEDITCMD& command)
    {
        LayOut();
        if (command.recorded) { // goes back to there
            const TECARET place = TeCaretAt(te, &command.position, true);
            if (place.node) selection.anchor = selection.caret = place;
            return place.node;
        }
        command.position = TePositionOf(te, selection.anchor);
        command.recorded = true;
        TENODE* node = selection.anchor.node;
        int32_t position = selection.anchor.offset;
        const TECOMMANDRESULT step = TeExecuteContentCommand(te, node, position, command);
        selection.caret = selection.anchor;
        const TECARET before = selection.anchor;
        const bool isDone = TeStepSelection(te, selection, step.move, true);
        const TECARET& now = selection.anchor; // at the text's ends it may move, and fail
        command.done = !isDone && now.node == before.node && now.offset == before.offset;
        return true;
    }

    // From the line where the edit began to that where it ended, when they are in one block.
    void TellLines()
    {
        start.offset = std::clamp(start.offset, 0, start.node->Length());
        TeResolveCaret(te, start, true);
        const TESELECTION lines = TeNormalized({start, selection.anchor});
        const TELINE *first = lines.anchor.line, *last = lines.caret.line;
        if (first && last && first->block == last->block) TeSetDamageExtra(te, *first, *last);
    }

private:
    TEINSTANCE& te;
    TESELECTION& selection;
    TECARET start;
    TENODE* firstChanged = nullptr;
    bool hasJoined = false; // paragraphs, when the selection went
};

} // namespace

TESTATUS TeApplyEdit(TEINSTANCE& te, TESELECTION& selection, std::span<TEEDITCMD> commands)
{
    if (commands.empty()) return TE_OK;
    selection = TeNormalized(selection);
    CEditor editor(te, selection);
    if (!TeIsCollapsed(selection)) {
        const uint16_t code = commands[0].code;
        if (TeIsTextCommand(code)) {
            editor.Delete();
        } else if (code == TE_CMD_RIGHT || code == TE_CMD_DOWN) {
            selection.anchor = selection.caret;
        }
    }
    TESTATUS status = TE_OK;
    for (TEEDITCMD& command : commands) {
        if (command.done) continue;
        if (TeIsTextCommand(command.code)) {
            editor.Type(command);
        } else if (!editor.Move(command)) {
            status = TE_ERR_NOTFOUND;
            break;
        }
    }
    editor.LayOut();
    editor.TellLines();
    return status;
}
