// Selecting with the mouse, and the caret that shows where a dragged object would land.
#include "geometry/transforms/affine_matrix.h"
#include "model/symbols/symbol.h"
#include "text/editor/text_editor.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{

// Handed to the engine as its drawing callback while a HighlightPause is held by the caller.
void DrawNothing(const TERECT&, const TEBLOCK&) {}

AFFINEMATRIX PlaceOnPage(const CDrawingText& text)
{
    return text.owner ? AFFINEMATRIX(text.owner->GetTransform()) : AFFINEMATRIX();
}

double DistanceTo(int32_t start, int32_t end, int32_t place) // with a sign
{
    // Zero inside the range: for 10 to 50 the place 45 gives 0, 4 gives -6 and 58 gives 8.
    return double(place) - std::max(start, std::min(place, end));
}

} // namespace

// Of the linked frames the one under the point, else the nearest. Those of several pages may lie at
// one place: then it's the closest along the text to where the caret stands.
CTextEditor::PLACEINBLOCK CTextEditor::FindBlock(POINT point)
{
    const std::vector<CDrawingText*>& members = host->members;
    const auto caretAt = std::ranges::find(members, &GetCaretMember()) - members.begin();
    const AFFINEMATRIX toPage = PlaceOnPage(*text);
    PLACEINBLOCK found{};
    // Pairs compare by distance first and by steps along the chain second: of two frames that both
    // hold the point, one step from the caret beats three.
    std::pair least{HUGE_VAL, PTRDIFF_MAX};
    for (size_t i = 0; i < members.size(); ++i) {
        const AFFINEMATRIX ofLines = XformMultiply(members[i]->GetTurn(), PlaceOnPage(*members[i]));
        POINT place = point;
        // The point comes in the space of the edited text, so it goes to the page and from there
        // back into the unturned space of this frame.
        XformTransformPoints(XformMultiply(toPage, XformInvert(ofLines)), {&place, 1});
        const RECT& frame = members[i]->frame->rect;
        DPOINT way{DistanceTo(frame.left, frame.right, place.x),
                   DistanceTo(frame.top, frame.bottom, place.y)};
        // Lengths of differently scaled frames can't be compared in their own units, so the way is
        // taken to the page. It is a vector and isn't shifted.
        XformTransformDVectors(ofLines, {&way, 1});
        const std::pair away{std::hypot(way.x, way.y), std::abs(ptrdiff_t(i) - caretAt)};
        // The first frame is taken whatever its distance, so that `found` gets a block even when
        // no distance is a usable number.
        if (i > 0 && !(away < least)) continue;
        least = away;
        found = {members[i]->frame->block,
                 {GeoSaturate(int64_t{place.x} - frame.left),
                  GeoSaturate(int64_t{place.y} - frame.top)}};
    }
    // A frame without lines stands for the end of the text before it.
    for (; !found.block->firstLine && found.block->prev; found.block = found.block->prev)
        found.place = {INT32_MIN, INT32_MAX};
    return found;
}

// The engine answers a hit test by moving the selection. So the old points are saved, the new
// caret is read, and the selection is put back, after a miss too.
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
        // Set only if the press took hold, since OnMouseMove relies on it and ignores moves after
        // a failed one.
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
        // Letters on a path aren't found through blocks: the anchor is kept and the caret alone
        // follows the point.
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
    // The release counts as a last move, so the selection ends where the button went up. This must
    // come before the flag is cleared, or OnMouseMove would refuse it. The host is told last, as
    // it may change the text.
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
    // Clears what an earlier drag left, or the same point would be taken as already shown.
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
    // The same inversion shows and erases: this call removes the old mark and the second one,
    // after the place has changed, draws the new. In a new drag there's no mark yet and this one
    // does nothing.
    InvertDropCaret();
    dropCaret = {place.nodeNumber, place.offset, place.nodeNumber, place.offset};
    InvertDropCaret();
    return true;
}

bool CTextEditor::OnDragLeave()
{
    // Must come before the reset, since it needs the old place to erase the mark there.
    InvertDropCaret();
    dropCaret.reset();
    dropPoint.reset();
    return true;
}

// Borrows the selection: it's set to the drop place, inverted there and put back to its saved
// points. The place is kept as numbers and looked up each time, so if it can't be found nothing is
// inverted.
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
