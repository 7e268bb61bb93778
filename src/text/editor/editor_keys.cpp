// What the keys of a window do: they type, delete, move the caret and, with Shift, select.
#include "text/editor/text_editor.h"
#include "textengine/text_engine.h"

#include <algorithm>

namespace
{

// The step of an arrow key. In vertical text lines lie side by side, from right to left.
uint16_t StepOfKey(uint32_t key, bool isVertical)
{
    constexpr uint16_t kSteps[][4] = {{TE_CMD_LEFT, TE_CMD_UP, TE_CMD_RIGHT, TE_CMD_DOWN},
                                      {TE_CMD_DOWN, TE_CMD_LEFT, TE_CMD_UP, TE_CMD_RIGHT}};
    // The key is used as an index, so the codes of the four arrows must follow each other as left,
    // up, right and down. In vertical text the left key leads to the next line and so gives
    // TE_CMD_DOWN.
    return kSteps[isVertical][key - EDITKEY_LEFT];
}

} // namespace

bool CTextEditor::OnKey(uint32_t message, uint32_t key, uint32_t repeat, uint32_t keyData,
                        uint32_t modifiers)
{
    if (!HasCaret()) return false;
    // Without key data a held Ctrl doesn't count.
    const bool hasCtrl = modifiers & EDIT_CTRL && keyData != 0;
    const bool isDone =
        message == EDIT_CHAR
            ? OnChar(uint16_t(key), repeat, hasCtrl)
            : message == EDIT_KEY_DOWN && OnKeyDown(key, repeat, modifiers & EDIT_SHIFT, hasCtrl);
    // Sent after the work is done, and not for keys that were refused.
    if (isDone) NotifyOfCaret();
    return isDone;
}

bool CTextEditor::OnKeyDown(uint32_t key, uint32_t repeat, bool hasShift, bool hasCtrl)
{
    switch (key) {
    case EDITKEY_HOME:
    case EDITKEY_END:
        Move(hasShift, [&] {
            const bool isHome = key == EDITKEY_HOME;
            // Ctrl needs two moves: first into the outermost paragraph, then to its start or end,
            // which the second Go finds.
            if (hasCtrl) Go({isHome ? TE_GO_FIRST_NODE : TE_GO_LAST_NODE});
            Go({hasCtrl ? (isHome ? TE_GO_NODE_START : TE_GO_NODE_END)
                        : (isHome ? TE_GO_LINE_START : TE_GO_LINE_END)});
        });
        return true;
    case EDITKEY_LEFT:
    case EDITKEY_UP:
    case EDITKEY_RIGHT:
    case EDITKEY_DOWN:
        Move(hasShift, [&] {
            if (!hasCtrl) {
                // The repeat count is for plain steps. With Ctrl the caret jumps once, however
                // large the count is.
                Step(StepOfKey(key, text->frame->block->mode.IsVertical()), repeat);
            } else if (key == EDITKEY_LEFT) {
                GoToPreviousWord();
            } else if (key == EDITKEY_RIGHT) {
                GoToNextWord();
            } else {
                GoByParagraph(key);
            }
        });
        return true;
    case EDITKEY_INSERT: {
        const HighlightPause pause(*this);
        overwrites = !overwrites;
        return true;
    }
    case EDITKEY_DELETE:
        // Selects as far as the next word reaches, so that the delete below takes it as a
        // selection. Where something is selected already, that alone goes.
        if (hasCtrl && IsCaret()) Move(true, [&] { GoBehindNextWord(); });
        return Type(TE_CMD_DELETE, repeat);
    default:
        return false;
    }
}

bool CTextEditor::OnChar(uint16_t code, uint32_t repeat, bool hasCtrl)
{
    const uint16_t command = TeNormalizeChar(code);
    const bool isEnd = command == TE_CMD_PARAGRAPH;
    // A text on a path takes no new paragraphs, and others no more than the host has room for.
    if (isEnd && (text->IsOnPath() || !host->HasRoomFor(repeat))) return false;
    if (command == TE_CH_TAB) { // which means something only where there are tab stops
        if (GetTypingFormat().paragraph.tabs.empty()) return false;
    }
    if (command == TE_CMD_BACKSPACE) {
        // At the start of a paragraph Ctrl changes nothing, and a plain backspace is typed.
        const bool takesWord = hasCtrl && IsCaret() && selection->caret.offset > 0;
        const int32_t paragraph = GetCaretParagraph();
        if (takesWord) {
            Move(true, [&] {
                GoToPreviousWord();
                // With nothing but spaces before the caret the jump can land in an earlier
                // paragraph. The moving end is then put at the start of this one, so that just the
                // spaces are selected.
                if (GetCaretParagraph() != paragraph) // whose end goes alone
                    SetSelectionPosition({paragraph, 0, paragraph, 0});
            });
        }
    } else if (overwrites && IsCaret()) {
        const HighlightPause pause(*this);
        const TEPOSITION start = GetCaret();
        TEPOSITION end = start; // the next paragraph isn't overwritten
        const int32_t rest = selection->caret.node->Length() - start.offset;
        // Selects the letters that typing will replace: with a repeat of 5 and 3 letters left it
        // takes 3, and all 5 are typed over them. The comparison is unsigned, so a huge repeat
        // can't turn negative.
        end.offset += int32_t(std::min(repeat, uint32_t(rest)));
        TeMakeSelection(Engine(), &start, &end, selection);
    }
    return Type(command, repeat);
}

// ---- the caret ----

void CTextEditor::Step(uint16_t code, uint32_t count)
{
    TEDAMAGES none;
    std::vector<TEEDITCMD> steps(count);
    for (TEEDITCMD& step : steps)
        step.code = code;
    TeApplyEdit(Engine(), selection, steps, none);
}

// Results aren't looked at: a move that isn't possible doesn't keep the next ones from being
// tried.
void CTextEditor::Go(std::initializer_list<int> commands)
{
    for (const int command : commands)
        TeMoveCaret(Engine(), selection, command);
}

// While a selection grows its anchor stays.
void CTextEditor::Move(bool extends, FunctionRef<void()> move)
{
    const HighlightPause pause(*this);
    // A format chosen for the next letter belongs to the place the caret is leaving.
    pendingStyle.reset();
    TEPOSITION anchor, caret;
    TeGetSelectionPoints(Engine(), selection, anchor, caret);
    if (extends) TeMakeSelection(Engine(), &caret, &caret, selection);
    move();
    if (!extends) return;
    caret = GetCaret();
    TeMakeSelection(Engine(), &anchor, &caret, selection);
}

// From inside a word to its start; before the first word, to that of the text.
void CTextEditor::GoToPreviousWord()
{
    const TEXTSELECTION before = GetSelectionPosition();
    Go({TE_GO_WORD_START});
    // A change means that the caret was inside a word or behind it. At the start of "two" in "one
    // two" nothing moves, and the lines below go on to the start of "one".
    if (GetSelectionPosition() != before) return;
    if (TeMoveCaret(Engine(), selection, TE_GO_PREVIOUS_WORD) == TE_OK) {
        Go({TE_GO_WORD_START});
    } else {
        Go({TE_GO_FIRST_NODE, TE_GO_NODE_START});
    }
}

// Behind the last word there is only the end of the text.
void CTextEditor::GoToNextWord()
{
    Go({TE_GO_WORD_END});
    if (TeMoveCaret(Engine(), selection, TE_GO_NEXT_WORD) == TE_OK) {
        Go({TE_GO_WORD_START});
    } else {
        Go({TE_GO_LAST_NODE, TE_GO_NODE_END});
    }
}

// From inside a word only to its end.
void CTextEditor::GoBehindNextWord()
{
    const TEXTSELECTION before = GetSelectionPosition();
    const bool isBeforeWord = before.caretPosition == 0 || GetCaret().charBefore == ' ';
    if (!isBeforeWord) {
        Go({TE_GO_WORD_END});
    } else {
        if (before.caretPosition > 0) Go({TE_GO_NEXT_WORD}); // which is the one behind the caret
        Go({TE_GO_NEXT_WORD, TE_GO_WORD_START});
    }
    // At the end of a word the moves above lead nowhere. Then the next word is taken to its end,
    // together with the space before it.
    if (GetSelectionPosition() == before) Go({TE_GO_NEXT_WORD, TE_GO_WORD_END});
}

void CTextEditor::GoByParagraph(uint32_t key)
{
    const TEXTSELECTION before = GetSelectionPosition();
    if (key == EDITKEY_UP) {
        // From inside a paragraph Up goes to its start, and from there to the start of the one
        // before.
        if (before.caretPosition == 0) Go({TE_GO_PREVIOUS_NODE});
        Go({TE_GO_NODE_START});
        return;
    }
    Go({TE_GO_NEXT_NODE, TE_GO_NODE_START});
    // Without a next paragraph the moves above end at the start of this one, so the caret goes on
    // to its end.
    if (GetCaretParagraph() == before.caretParagraph) Go({TE_GO_NODE_END});
}
