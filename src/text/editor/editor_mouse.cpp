// Selecting with the mouse, and the caret that shows where a dragged object would land.
#include "text/editor/text_editor.h"

#include <algorithm>

namespace
{

POINT InFrame(const CDrawingText& member, POINT point)
{
    const RECT& frame = member.frame->rect;
    return {GeoSaturate(int64_t{point.x} - frame.left), GeoSaturate(int64_t{point.y} - frame.top)};
}

void DrawNothing(const TERECT&, const TEBLOCK&) {}

} // namespace

// The last one of the linked frames that holds the point.
CDrawingText& CTextEditor::FindMember(POINT point)
{
    CDrawingText* found = text.Get();
    for (CDrawingText* member : host->members) {
        const RECT& frame = member->frame->rect;
        if (point.x >= frame.left && point.x <= frame.right && point.y >= frame.top &&
            point.y <= frame.bottom) {
            found = member;
        }
    }
    return *found;
}

bool CTextEditor::FindPosition(POINT point, TEPOSITION& found)
{
    if (text->IsOnPath()) {
        found = FindOnPath(point);
        return true;
    }
    TEPOSITION anchor, caret;
    TeGetSelectionPoints(Engine(), selection, anchor, caret);
    const CDrawingText& member = FindMember(point);
    TESELECTION* hit = nullptr;
    const bool isFound = TeSelectAtPoint(Engine(), member.frame->block, InFrame(member, point),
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
    const CDrawingText& member = FindMember(point);
    TESELECTION* begun = nullptr;
    isMouseDown = TeSelectBegin(Engine(), member.frame->block, InFrame(member, point), DrawNothing,
                                begun) == TE_OK;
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
    const CDrawingText& member = FindMember(point);
    TESELECTION* moved = nullptr;
    return TeSelectMove(Engine(), member.frame->block, InFrame(member, point), DrawNothing,
                        moved) == TE_OK;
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
