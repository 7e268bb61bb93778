// Formats of what is selected. Its runs get changed copies of their styles, so that others which
// share a style keep it.
#include "text/editor/text_editor.h"
#include "text/format/whole_text_format.h"
#include "textengine/text_engine.h"

#include <unordered_map>

// The style the next typed letter would have. For a selection the start is moved on by one, so
// that the style is that of the first selected letter: from offset 3 it asks at 4. This happens in
// a copy, and the selection stays.
TESTYLE* CTextEditor::GetTypingStyle()
{
    TESELECTION range = TeNormalized(*selection);
    TECARET& start = range.anchor;
    if (!IsCaret() && start.offset < start.node->Length()) ++start.offset;
    TEPOSITION before, end;
    TeGetSelectionPoints(Engine(), &range, before, end);
    return before.style;
}

// A format chosen at the caret comes first, then the style in the text, then the format of the
// text object. The reference points into one of these, so it must not be kept across a change.
const TEXTFORMAT& CTextEditor::GetTypingFormat()
{
    if (pendingStyle) return pendingStyle->format;
    const auto* const style = static_cast<const CTextStyle*>(GetTypingStyle());
    return style ? style->format : text->format;
}

TEXTFORMAT& CTextEditor::ChangeTypingFormat()
{
    // The first call copies the current format, and later ones change that same copy until it's
    // dropped, as Move does.
    if (!pendingStyle) pendingStyle = std::make_unique<CTextStyle>(GetTypingFormat());
    return pendingStyle->format;
}

// An entry without a style ends the one before it.
std::vector<TESTYLECHANGE> CTextEditor::GetSelectedRuns(bool wholeParagraphs)
{
    // A copy is widened, so the user's selection stays as it is.
    TESELECTION range = TeNormalized(*selection);
    if (wholeParagraphs) {
        range.anchor.offset = 0;
        range.caret.offset = range.caret.node->Length();
    }
    std::vector<TESTYLECHANGE> runs;
    TeGetSelectionRuns(Engine(), &range, runs);
    return runs;
}

bool CTextEditor::Restyle(bool wholeParagraphs, FunctionRef<void(TEXTFORMAT&)> change)
{
    if (!HasCaret()) return false;
    std::vector<TESTYLECHANGE> runs = GetSelectedRuns(wholeParagraphs);
    // Runs that shared a style share its copy, too, and `change` runs once for each: runs with the
    // styles A, B and A need two new ones.
    std::unordered_map<const TESTYLE*, CTextStyle*> copies;
    for (TESTYLECHANGE& run : runs) {
        if (!run.value) continue;
        CTextStyle*& copy = copies[run.value];
        if (!copy) {
            copy = host->AddStyle(static_cast<const CTextStyle&>(*run.value).format);
            change(copy->format);
        }
        run.value = copy;
    }
    return Change([&](TEDAMAGES& damage) { return TeSetSelectionStyle(Engine(), runs, damage); });
}

// Changes the formats of the linked text objects themselves, which apply where the text has no
// style, as in GetTypingFormat.
void CTextEditor::ChangeDefaults(FunctionRef<void(TEXTFORMAT&)> change)
{
    for (CDrawingText* member : host->members)
        change(member->format);
}

bool CTextEditor::ApplyParaFormat(const PARAFORMATREC& record, uint32_t fields)
{
    if (!HasCaret()) return false;
    fields = text->GetFittingFields(record, fields);
    const auto change = [&](TEXTFORMAT& changed) {
        TxtCopyFields(changed.paragraph, record, fields);
    };
    if (text->IsPlacedFree() && fields & PARAFIELD_ALIGNMENT) { // its lines are aligned alike
        Change([&](TEDAMAGES&) {
            text->ApplyParaFormat(record, PARAFIELD_ALIGNMENT);
            return TE_OK;
        });
    }
    ChangeDefaults(change);
    // The pending format is a copy from before this change and would bring the old paragraph
    // format back with the next letter.
    if (pendingStyle) change(pendingStyle->format);
    return Restyle(true, change);
}

bool CTextEditor::ApplyCharFormat(const CHARFORMATREC& record, uint32_t fields)
{
    if (!HasCaret()) return false;
    const bool isRefused = text->Refuses(record, fields);
    // The font is changed apart from the other fields because it goes to whole paragraphs, the
    // others just to what is selected.
    const auto change = [&](TEXTFORMAT& changed) {
        TxtCopyFields(changed.character, record, fields & ~uint32_t{CHARFIELD_FONT});
    };
    const auto changeFont = [&](TEXTFORMAT& changed) {
        TxtCopyFields(changed.character, record, fields & CHARFIELD_FONT);
        // Drops the font object instead of leaving the refused one in the format.
        if (isRefused) changed.character.font.reset();
    };
    ChangeDefaults(change);
    ChangeDefaults(changeFont);
    if (isRefused) Notify(NOTICE_FONT_REFUSED);
    // The host has been told of the refusal and may have ended the editing.
    if (!HasCaret()) return false;
    if (IsCaret()) {
        change(ChangeTypingFormat());
        changeFont(ChangeTypingFormat());
        return !isRefused;
    }
    const bool isDone =
        Restyle(false, change) && (!(fields & CHARFIELD_FONT) || Restyle(true, changeFont));
    // A refused font gives false although the other fields have been applied.
    return isDone && !isRefused;
}

bool CTextEditor::ApplyFont(const FONTREC& font, uint32_t fields)
{
    if (!HasCaret()) return false;
    const auto change = [&](TEXTFORMAT& changed) { TxtCopyFields(changed, font, fields); };
    ChangeDefaults(change);
    // Only with a selection are the runs enough. At a caret the font waits in the typing format
    // for the next letter.
    if (!IsCaret()) return Restyle(false, change);
    change(ChangeTypingFormat());
    // An empty paragraph is as high as the letters that will stand there.
    return selection->caret.node->Length() > 0 || Restyle(false, change);
}

SELECTEDFORMAT CTextEditor::GetFormat()
{
    SELECTEDFORMAT selected;
    if (!HasCaret()) return selected;
    const CTextStyle* first = nullptr;
    if (!IsCaret()) {
        for (const TESTYLECHANGE& run : GetSelectedRuns(false)) {
            const auto* const style = static_cast<const CTextStyle*>(run.value);
            if (!style) continue;
            if (!first) first = style;
            // Comparing with the first run is enough, since if two runs differ, at least one of
            // them differs from the first. Sizes of 10, 12 and 10 mark the size as mixed, while
            // the format returned has 10.
            selected.paraFields |=
                TxtDifferingFields(first->format.paragraph, style->format.paragraph);
            selected.fontFields |=
                TxtDifferingFields(first->format.GetFont(), style->format.GetFont());
        }
    }
    // At a caret, or if no run has a style, the typing format is reported.
    selected.format = TEXTFORMAT(first ? first->format : GetTypingFormat());
    return selected;
}

// Paragraphs count from 1, and 0 or -1 means the one with the caret. Lower numbers and those past
// the end give false and leave the record alone.
bool CTextEditor::GetParaFormatAt(PARAFORMATREC& record, int32_t number)
{
    constexpr uint32_t kObjectFlags = 15;
    if (!HasCaret()) return false;
    const TENODE* const node =
        number > 0 ? TeListNth(GetContent(), number - 1) : selection->caret.node;
    if (number < -1 || !node) return false;
    // The first run speaks for the whole paragraph, since ApplyParaFormat changes whole
    // paragraphs. The node must have at least one run.
    const auto* const style = static_cast<const CTextStyle*>(node->runs.front().value);
    record = style ? style->format.paragraph : text->format.paragraph;
    record.objectFlags = kObjectFlags;
    return true;
}
