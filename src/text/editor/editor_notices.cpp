// What an editor tells a host that listens.
#include "engine/device/output_device.h"
#include "engine/render_context.h"
#include "model/symbols/symbol.h"
#include "text/editor/text_editor.h"
#include "text/format/whole_text_format.h"

#include <algorithm>
#include <deque>
#include <unordered_map>

namespace
{

bool LooksAlike(const TEXTFORMAT& a, const TEXTFORMAT& b)
{
    const CFillStyle* const behind = a.background.fill.get();
    const CFillStyle* const other = b.background.fill.get();
    // Two missing fills are alike, a missing one differs from any other, and two fills are
    // compared by content.
    return (behind && other ? behind->IsEqual(*other) : behind == other) &&
           TxtDifferingFields(a.GetFont(), b.GetFont()) == 0 &&
           TxtDifferingFields(a.paragraph, b.paragraph) == 0;
}

} // namespace

void CTextEditor::Notify(EDITNOTICEKIND kind, CDrawingText* member, CDrawingText* previous)
{
    if (!notify) return;
    // The host gets a copy made for this call, not the format that the text or the editor holds.
    TEXTFORMAT format(GetTypingFormat());
    notify({kind, format, member, previous});
}

// Whoever is told may change the text at once.
void CTextEditor::NotifyOfCaret()
{
    if (!notify || !HasCaret()) return;
    if (!toldFormat || !LooksAlike(*toldFormat, GetTypingFormat())) {
        // Stored before the notice goes out, so that a host which calls back in from it isn't told
        // the same again.
        toldFormat.emplace(GetTypingFormat());
        Notify(NOTICE_FORMAT);
    }
    if (text->HasOverflow()) Notify(NOTICE_OVERFLOW);
    // Asked anew because the notices above may have ended the editing or left a selection.
    if (!HasCaret() || !IsCaret() || !selection->caret.block) return;
    CDrawingText* const member = &GetCaretMember();
    CDrawingText* const previous = std::exchange(toldMember, member);
    if (member != previous) {
        // The frame told last may have been removed since. Its pointer is just compared with the
        // members and is handed on only if it's still among them.
        const bool isThere = std::ranges::find(host->members, previous) != host->members.end();
        Notify(NOTICE_FRAME, member, isThere ? previous : nullptr);
    }
    if (!IsCaretInSight()) Notify(NOTICE_OUT_OF_SIGHT);
}

bool CTextEditor::IsCaretInSight()
{
    // Without a device nothing is shown that the caret could leave, so no notice is due.
    if (!context || !context->GetDevice()) return true;
    const CSymbol* const owner = GetCaretMember().owner;
    // The transform of the owner holds while the box is converted, so that it lands on the device
    // where the text does.
    const TransformLevel level(*context, owner ? owner->GetTransform() : XFORMENTRY());
    RECT caret = GetSelectionBox();
    CoordMapModelToDeviceRect(*context, caret);
    const RECT shown = GeoRectOf(context->GetDevice()->GetClipBox());
    // The whole caret must lie within the clip box. Touching an edge still counts as in sight.
    return caret.left >= shown.left && caret.top >= shown.top && caret.right <= shown.right &&
           caret.bottom <= shown.bottom;
}

// The host may change their formats, unless it changes the text itself. Paragraphs change as a
// whole.
void CTextEditor::OfferSelectedRuns()
{
    if (!notify || !HasCaret() || IsCaret()) return;
    std::vector<TESTYLECHANGE> runs = GetSelectedRuns(false);
    std::deque<TEXTFORMAT> formats;
    for (const TESTYLECHANGE& run : runs) {
        // Entries without a style are ends and aren't offered. So formats and answers have one
        // entry for each run that has a style, and `offered` counts along with those below.
        if (run.value) formats.emplace_back(static_cast<const CTextStyle&>(*run.value).format);
    }
    std::vector<uint32_t> answers;
    for (TEXTFORMAT& format : formats) {
        const bool isLast = &format == &formats.back();
        answers.push_back(notify({isLast ? NOTICE_LAST_RUN : NOTICE_RUN, format}));
    }
    // All questions are asked before anything is applied. If the runs read now differ from those
    // offered, the answers no longer fit and are dropped.
    if (!HasCaret() || GetSelectedRuns(false) != runs) return;

    std::unordered_map<int32_t, PARAFORMATREC> paragraphs; // by their numbers
    bool isChanged = false;
    size_t offered = 0;
    for (TESTYLECHANGE& run : runs) {
        if (!run.value) continue;
        TEXTFORMAT& changed = formats[offered];
        const uint32_t answer = answers[offered++];
        // Keeping outweighs the other bits of an answer. The counter has already moved on, so
        // later runs still meet their own answers.
        if (answer & ANSWER_KEEP) continue;
        // Of several runs in one paragraph the last with this answer decides.
        if (answer & ANSWER_PARAGRAPH) paragraphs[run.nodeNumber] = changed.paragraph;
        if (answer & ANSWER_LETTERS) {
            // Puts back the paragraph part, so that changes to it go through the second pass
            // alone, which covers whole paragraphs.
            changed.paragraph = static_cast<const CTextStyle&>(*run.value).format.paragraph;
            run.value = host->AddStyle(changed);
            isChanged = true;
        }
    }
    // Holds `runs` by reference: the first call applies the letters, the second the paragraph
    // formats read in between.
    const auto apply = [&](TEDAMAGES& damage) {
        return TeSetSelectionStyle(Engine(), runs, damage);
    };
    if (isChanged) Change(apply);
    if (paragraphs.empty() || !HasCaret()) return;
    // Read again, as the first change has given runs new styles. Writing from the old list would
    // undo it.
    runs = GetSelectedRuns(true);
    for (TESTYLECHANGE& run : runs) {
        const auto paragraph = paragraphs.find(run.nodeNumber);
        if (!run.value || paragraph == paragraphs.end()) continue;
        CTextStyle* const style = host->AddStyle(static_cast<const CTextStyle&>(*run.value).format);
        TxtCopyFields(style->format.paragraph, paragraph->second,
                      text->GetFittingFields(paragraph->second, PARAFIELD_ALL));
        run.value = style;
    }
    Change(apply);
}
