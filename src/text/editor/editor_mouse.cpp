// Selecting with the mouse, and the caret that shows where a dragged object would land.
#include "text/editor/text_editor.h"

#include <algorithm>

namespace
{

POINT InFrame(const TEXTFRAMEREC& frame, POINT point)
{
    return {GeoSaturate(int64_t{point.x} - frame.rect.left),
            GeoSaturate(int64_t{point.y} - frame.rect.top)};
}

void DrawNothing(const TERECT&, const TEBLOCK&) {}

} // namespace

const TEXTFRAMEREC& CTextEditor::GetFrameAt(POINT point) const
{
    const TEXTFRAMEREC* const linked = host->FrameRecordAtPoint(point);
    return linked ? *linked : *text->frame;
}

bool CTextEditor::FindPosition(POINT point, TEPOSITION& found)
{
    if (text->IsOnPath()) {
        found = FindOnPath(point);
        return true;
    }
    TEPOSITION anchor, caret;
    TeGetSelectionPoints(Engine(), selection, anchor, caret);
    const TEXTFRAMEREC& frame = GetFrameAt(point);
    TESELECTION* hit = nullptr;
    const bool isFound = TeSelectAtPoint(Engine(), frame.block, InFrame(frame, point),
                                         TE_SELECT_CARET, hit) == TE_OK;
    found = GetCaret();
    TeMakeSelection(Engine(), &anchor, &caret, selection);
    return isFound;
}

bool CTextEditor::OnMouseDown(POINT point)
{
    if (!HasCaret()) return false;
    const HighlightPause pause(*this);
    pendingStyle.reset();
    if (text->IsOnPath()) {
        const TEPOSITION place = FindOnPath(point);
        isMouseDown = TeMakeSelection(Engine(), &place, &place, selection) == TE_OK;
        return isMouseDown;
    }
    const TEXTFRAMEREC& frame = GetFrameAt(point);
    TESELECTION* begun = nullptr;
    isMouseDown =
        TeSelectBegin(Engine(), frame.block, InFrame(frame, point), DrawNothing, begun) == TE_OK;
    return isMouseDown;
}

bool CTextEditor::OnMouseMove(POINT point)
{
    if (!isMouseDown || !HasCaret()) return false;
    const HighlightPause pause(*this);
    if (text->IsOnPath()) {
        TEPOSITION anchor, caret;
        TeGetSelectionPoints(Engine(), selection, anchor, caret);
        caret = FindOnPath(point);
        return TeMakeSelection(Engine(), &anchor, &caret, selection) == TE_OK;
    }
    const TEXTFRAMEREC& frame = GetFrameAt(point);
    TESELECTION* moved = nullptr;
    return TeSelectMove(Engine(), frame.block, InFrame(frame, point), DrawNothing, moved) == TE_OK;
}

bool CTextEditor::OnMouseUp(POINT point)
{
    const bool isDone = OnMouseMove(point);
    isMouseDown = false;
    if (isDone) {
        NotifyOfCaret();
        OfferSelectedRuns();
    }
    return isDone;
}

// ---- drop caret ----

bool CTextEditor::OnDragEnter(POINT point)
{
    OnDragLeave();
    return OnDragOver(point);
}

bool CTextEditor::OnDragOver(POINT point)
{
    if (dropPoint == point) return true;
    if (!HasCaret()) return false;
    dropPoint = point;
    TEPOSITION place;
    if (!FindPosition(point, place)) return false;
    InvertDropCaret();
    dropCaret = {place.nodeNumber, place.offset, place.nodeNumber, place.offset};
    InvertDropCaret();
    return true;
}

bool CTextEditor::OnDragLeave()
{
    InvertDropCaret();
    dropCaret.reset();
    dropPoint.reset();
    return true;
}

void CTextEditor::InvertDropCaret()
{
    TEPOSITION anchor, caret, drop;
    if (!context || !dropCaret || !HasCaret() ||
        !FindPosition(dropCaret->caretParagraph, dropCaret->caretPosition, drop)) {
        return;
    }
    TeGetSelectionPoints(Engine(), selection, anchor, caret);
    TeMakeSelection(Engine(), &drop, &drop, selection);
    InvertSelection();
    TeMakeSelection(Engine(), &anchor, &caret, selection);
}
