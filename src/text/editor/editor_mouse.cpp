// Selecting with the mouse, and the caret that shows where a dragged object would land.
#include "geometry/transforms/affine_matrix.h"
#include "text/editor/text_editor.h"

#include <algorithm>

namespace
{

void DrawNothing(const TERECT&, const TEBLOCK&) {}

} // namespace

// The last of the linked frames that holds the point, as its lines lie; else that of the text.
CTextEditor::PLACEINBLOCK CTextEditor::FindBlock(POINT point) const
{
    const auto placeIn = [point](const CDrawingText& member) {
        POINT place = point;
        XformTransformPoints(XformInvert(member.GetTurn()), {&place, 1});
        return place;
    };
    const auto holdsPoint = [&](const CDrawingText* member) {
        const POINT place = placeIn(*member);
        return GeoRectsTouch(member->frame->rect, RECT{place.x, place.y, place.x, place.y});
    };
    const auto found = std::find_if(host->members.rbegin(), host->members.rend(), holdsPoint);
    const CDrawingText& member = found == host->members.rend() ? *text : **found;
    const POINT place = placeIn(member);
    const RECT& frame = member.frame->rect;
    return {
        member.frame->block,
        {GeoSaturate(int64_t{place.x} - frame.left), GeoSaturate(int64_t{place.y} - frame.top)}};
}

bool CTextEditor::FindPosition(POINT point, TEPOSITION& found)
{
    if (text->IsOnPath()) {
        found = FindOnPath(point);
        return true;
    }
    TEPOSITION anchor, caret;
    TeGetSelectionPoints(Engine(), selection, anchor, caret);
    const PLACEINBLOCK at = FindBlock(point);
    TESELECTION* hit = nullptr;
    const bool isFound =
        TeSelectAtPoint(Engine(), at.block, at.place, TE_SELECT_CARET, hit) == TE_OK;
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
    const PLACEINBLOCK at = FindBlock(point);
    TESELECTION* begun = nullptr;
    isMouseDown = TeSelectBegin(Engine(), at.block, at.place, DrawNothing, begun) == TE_OK;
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
    const PLACEINBLOCK at = FindBlock(point);
    TESELECTION* moved = nullptr;
    return TeSelectMove(Engine(), at.block, at.place, DrawNothing, moved) == TE_OK;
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
