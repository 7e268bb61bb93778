// The life of an editor, its selection, and how changes reach the text and the screen.
#include "text/editor/text_editor.h"

#include "engine/measuring_context.h"
#include "engine/render_context.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/mesh_list.h"
#include "model/symbols/envelope_fit.h"
#include "model/symbols/symbol.h"
#include "text/host/font_metrics_cache.h"
#include "text/path/path_letters.h"
#include "textengine/text_engine.h"

#include <algorithm>

namespace
{

// Keeps the text engine's selection over a drawing text, shows it by inverting what is on the
// context, and sends changes of the text through one path. The methods that need a selection begin
// with HasCaret, which makes a label rich and finds or remakes the selection. Typed codes become
// commands in TypeText or Type, get their style in Apply and reach the engine in Change, which has
// owners measured again and passes areas to repaint. As a second inversion removes the first,
// selection and lines may change only while the highlight is off, through HighlightPause or
// between HideSelection and ShowSelection.
RECT PlaceInFrame(const TERECT& piece, const RECT& frame)
{
    // Summed in 64 bits, since a piece far out in a frame near the end of the 32-bit range would
    // overflow before GeoSaturate could limit it.
    const int64_t left = int64_t{frame.left} + piece.x, top = int64_t{frame.top} + piece.y;
    return {GeoSaturate(left), GeoSaturate(top), GeoSaturate(left + piece.width),
            GeoSaturate(top + piece.height)};
}

// TypeText asks this both when it counts the paragraphs to come and when it makes the commands, so
// the two must agree on what ends one.
bool EndsParagraph(uint16_t code)
{
    return code == TE_CH_PARAGRAPH || TeNormalizeChar(code) == TE_CMD_PARAGRAPH;
}

// One symbol with a mesh in its transform is enough; Change then paints whole boxes, because a
// line's rectangle doesn't tell where the mesh puts it.
bool IsBent(const CDrawingText* text)
{
    return std::ranges::any_of(text->GetSymbols(), [](const CSymbol* symbol) {
        return !MeshListIsEmpty(symbol->GetTransform().meshes);
    });
}

void MeasureAgain(const CDrawingText& text)
{
    if (text.owner) text.owner->Changed();
}

} // namespace

CTextEditor::CTextEditor(CDrawingText& edited, CRenderContext* context, const POINT* click)
    : text(&edited), context(context)
{
    // HasCaret puts a new selection at the end of the text; this moves it to the start.
    if (HasCaret()) SetSelectionPosition({});
    if (click) {
        // With linked frames the start of the text may stand in another one, so the caret first
        // goes to the first line of this frame. A frame that shows no line leaves it where it is.
        if (const TELINE* const line = text->frame->block->firstLine) { // not in another frame
            const int32_t paragraph = line->node->nodeNumber, position = line->firstCell;
            SetSelectionPosition({paragraph, position, paragraph, position});
        }
        OnMouseDown(*click);
        OnMouseUp(*click);
    }
    ShowSelection();
}

CTextEditor::~CTextEditor()
{
    // Comes first, as the highlight can be inverted away only while the text is still rich and has
    // its selection.
    HideSelection();
    // The label is the copy that HasCaret kept, or null where the text was rich from the
    // beginning.
    if (text->ConvertToLabel(label.Get())) {
        MeasureAgain(*text);
    } else if (text->host) {
        text->host->DropUnusedStyles();
    }
}

// ---- what is selected ----

// Others may have set the text meanwhile, or moved it to an engine of its own. Where a linked frame
// has gone, the text is laid out in the others first.
bool CTextEditor::HasCaret()
{
    if (!text->host) { // labels have their underlines elsewhere
        // Copied before the conversion changes the text; the destructor needs it to go back to a
        // label.
        label.Assign(new CDrawingText(*text));
        text->ConvertToRich();
        MeasureAgain(*text);
    }
    TEINSTANCE& engine = text->Engine();
    // The old selection counts only if the text still has the same host and both ends still have a
    // node. Otherwise a new one is made below, at the end of the text.
    if (host.Get() == text->host.Get() && selection && selection->anchor.node &&
        selection->caret.node) {
        return true;
    }
    // Cleared without inverting, because the selection that was drawn can no longer be asked for
    // its place.
    isHighlighted = false;
    host = text->host;
    TEBLOCK* const first = host->members.front()->frame->block;
    if (!first->content) { // not even an empty paragraph
        TEDAMAGES none;
        TeAppendContent(engine, first, {{}, {{0, host->AddStyle(text->format)}}}, none);
        text->PlaceFrameless(); // with room for it
    }
    TEPOSITION end;
    end.chain = first->content;
    end.nodeNumber = TeListLast(first->content)->nodeNumber;
    // Beyond the length of any paragraph, so this asks for the place behind the last letter.
    end.offset = INT32_MAX;
    return TeMakeSelection(engine, &end, &end, selection) == TE_OK;
}

// Reads the selection without a check, so HasCaret must have succeeded before.
bool CTextEditor::IsCaret() const
{
    return selection->anchor.node == selection->caret.node &&
           selection->anchor.offset == selection->caret.offset;
}

TEPOSITION CTextEditor::GetCaret()
{
    TEPOSITION anchor, caret;
    TeGetSelectionPoints(Engine(), selection, anchor, caret);
    return caret;
}

TEXTSELECTION CTextEditor::GetSelectionPosition()
{
    // FindPosition refuses paragraph -1, so this answer can be handed to SetSelectionPosition and
    // is turned down there.
    if (!HasCaret()) return {-1, 0, -1, 0};
    const TECARET &anchor = selection->anchor, &caret = selection->caret;
    return {anchor.node->nodeNumber, anchor.offset, caret.node->nodeNumber, caret.offset};
}

bool CTextEditor::FindPosition(int32_t paragraph, int32_t position, TEPOSITION& found)
{
    found.chain = GetContent();
    found.nodeNumber = paragraph;
    found.offset = position;
    const TENODE* const node = paragraph >= 0 ? TeListNth(found.chain, paragraph) : nullptr;
    // The place behind the last letter is valid: a paragraph of length 5 takes positions 0 to 5,
    // and 6 is refused.
    return node && position >= 0 && position <= node->Length();
}

bool CTextEditor::SetSelectionPosition(const TEXTSELECTION& place)
{
    if (!HasCaret()) return false;
    TEPOSITION anchor, caret;
    // Both ends are checked before anything changes, so a refused place leaves the selection and
    // the waiting style as they were.
    if (!FindPosition(place.anchorParagraph, place.anchorPosition, anchor) ||
        !FindPosition(place.caretParagraph, place.caretPosition, caret)) {
        return false;
    }
    const HighlightPause pause(*this);
    // The style was waiting for letters at the old caret.
    pendingStyle.reset();
    return TeMakeSelection(Engine(), &anchor, &caret, selection) == TE_OK;
}

bool CTextEditor::SelectParagraph(int32_t number, bool thenToItsEnd)
{
    if (!HasCaret() || number < 0) return false;
    const HighlightPause pause(*this);
    if (TeSelectNode(Engine(), GetContent(), number, selection) != TE_OK) return false;
    pendingStyle.reset();
    if (thenToItsEnd) Go({TE_GO_NODE_END});
    return true;
}

int32_t CTextEditor::GetParagraphCount()
{
    // Nodes are numbered from 0, so a last node 2 means three paragraphs.
    return HasCaret() ? TeListLast(GetContent())->nodeNumber + 1 : 0;
}

CDrawingText* CTextEditor::FindMember(const TEBLOCK& block)
{
    const auto member = std::ranges::find(
        host->members, &block, [](const CDrawingText* shown) { return shown->frame->block; });
    // Null when no member of the host shows the block; callers skip such a piece or fall back to
    // the text itself.
    return member == host->members.end() ? nullptr : *member;
}

CDrawingText& CTextEditor::GetCaretMember()
{
    CDrawingText* const member =
        HasCaret() && selection->caret.block ? FindMember(*selection->caret.block) : nullptr;
    return member ? *member : *text;
}

RECT CTextEditor::GetSelectionBox()
{
    if (!HasCaret()) return kEmptyRect;
    // Letters on a path don't stand in the engine's lines, so the outline along the path gives the
    // box.
    if (text->IsOnPath()) return GeoPointsBounds(GetPathHighlight());
    RECT box = kEmptyRect;
    TeShowSelection(Engine(), selection, [&](const TERECT& piece, const TEBLOCK& block) {
        const CDrawingText* const member = FindMember(block);
        if (!member) return;
        RECT shown = PlaceInFrame(piece, member->frame->rect);
        // Turned before the union, as linked frames may each have a turn of their own. The
        // transform of the symbol is left out here, while InvertPiece adds it for drawing.
        XformTransformRect(member->GetTurn(), shown);
        GeoUnionRect(box, shown, box);
    });
    return box;
}

// ---- the highlight ----

void CTextEditor::InvertPiece(const TERECT& piece, const TEBLOCK& block)
{
    const CDrawingText* const member = FindMember(block);
    if (!context || !member) return;
    const CSymbol* const owner = member->owner;
    // The levels nest: the box is in the frame, the turn puts it into the text, and the owner's
    // transform puts that into the drawing. A text without an owner gets the default transform.
    const TransformLevel level(*context, owner ? owner->GetTransform() : XFORMENTRY());
    const TransformLevel turned(*context, member->GetTurn());
    RECT box = PlaceInFrame(piece, member->frame->rect);
    const bool isCaret = piece.width <= 1 || piece.height <= 1;
    // When overwriting, the caret is a block a quarter as wide as it is high: 240 high gives 60
    // wide.
    if (isCaret && overwrites) box.right = GeoSaturate(int64_t{box.left} + piece.height / 4);
    if (!isCaret || overwrites) {
        context->InvertRect(box);
    } else { // a line across the text
        // In vertical lines the caret lies flat: a piece 240 wide and 1 high is drawn from left to
        // right along its top.
        const bool isFlat = piece.width > piece.height;
        const POINT ends[] = {{box.left, box.top},
                              {isFlat ? box.right : box.left, isFlat ? box.top : box.bottom}};
        context->InvertPolyline(ends, false);
    }
}

void CTextEditor::InvertSelection()
{
    if (!context || !HasCaret()) return;
    if (text->IsOnPath()) {
        const TransformLevel level(*context,
                                   text->owner ? text->owner->GetTransform() : XFORMENTRY());
        const std::vector<POINT> outline = GetPathHighlight();
        // Two points are the line of a caret and stay open; more are an outline, which is closed.
        context->InvertPolyline(outline, outline.size() > 2);
        return;
    }
    TeShowSelection(Engine(), selection, [this](const TERECT& piece, const TEBLOCK& block) {
        InvertPiece(piece, block);
    });
}

void CTextEditor::HideSelection(bool isPaintedOver)
{
    // A second call must not replace the position kept by the first, since the text may have
    // changed in between.
    if (hidden) return;
    // Where the highlight is painted over already, inverting would draw it anew instead of
    // removing it.
    if (isHighlighted && !isPaintedOver) InvertSelection();
    isHighlighted = false;
    // Kept as numbers, not nodes, so that it still means something after others have set the text
    // again.
    hidden = GetSelectionPosition();
}

void CTextEditor::ShowSelection()
{
    if (hidden && HasCaret() && *hidden != GetSelectionPosition()) {
        const int32_t last = GetParagraphCount() - 1;
        const auto stayInText = [&](int32_t& paragraph, int32_t& position) {
            // Must come before the clamp, which hides that the paragraph was too far. With three
            // paragraphs, paragraph 5 at position 4 becomes paragraph 2 at its end, not at
            // position 4.
            if (paragraph > last) position = INT32_MAX;
            paragraph = std::clamp(paragraph, 0, last);
            position = std::min(position, TeListNth(GetContent(), paragraph)->Length());
        };
        stayInText(hidden->anchorParagraph, hidden->anchorPosition);
        stayInText(hidden->caretParagraph, hidden->caretPosition);
        SetSelectionPosition(*hidden);
    }
    hidden.reset();
    // The flag keeps a repeated call from inverting the highlight away.
    if (!isHighlighted) InvertSelection();
    isHighlighted = true;
}

// ---- changes ----

std::vector<CTextEditor::SHOWNAREA> CTextEditor::GetBoxes() const
{
    std::vector<SHOWNAREA> boxes;
    GreMeasure([&](CRenderContext& measuring) {
        // The boxes follow the order of the members; Change pairs those before and after by index.
        for (CDrawingText* member : host->members) {
            RECT box = kEmptyRect;
            member->GetBounds(measuring, box, BOUNDS_DRAWING, 0);
            boxes.push_back({member, box});
        }
    });
    return boxes;
}

// Whole lines, with what stands out of them.
std::vector<CTextEditor::SHOWNAREA> CTextEditor::GetDamagedLines(TEDAMAGES damages)
{
    std::vector<SHOWNAREA> lines;
    for (const TEDAMAGE& damage : damages) {
        CDrawingText* const member = FindMember(*damage.block);
        if (!member) continue;
        const RECT& frame = member->frame->rect;
        RECT area = PlaceInFrame(damage.damageRect, frame);
        // Vertical lines run downwards, so they are extended to the bottom of the frame, others to
        // its right. With the frame's right at 900, an area ending at 500 grows to 900, and one
        // ending at 950 stays.
        if (damage.block->mode.IsVertical()) {
            area.bottom = std::max(area.bottom, frame.bottom);
        } else {
            area.right = std::max(area.right, frame.right);
        }
        lines.push_back({member, area});
    }
    return lines;
}

bool CTextEditor::Change(FunctionRef<TESTATUS(TEDAMAGES& damage)> change)
{
    if (!HasCaret()) return false;
    // Lives until the return, so the highlight is inverted back only after repaint has drawn the
    // new text beneath it.
    const HighlightPause pause(*this);
    const bool isFree = text->IsPlacedFree();
    // Texts without a frame may move as a whole, and so do those in envelopes, and frames that
    // follow their words. Turned letters stand beside their lines.
    const bool paintsBoxes = isFree || text->DoesFrameFollow() || host->HasTurnedFont() ||
                             std::ranges::any_of(host->members, IsBent);
    std::vector<SHOWNAREA> before;
    // Taken before the change, because the place the text leaves must be painted too.
    if (paintsBoxes && repaint) before = GetBoxes();
    TEDAMAGES damages;
    bool isDone = false;
    SymChangeInPlace(text->GetSymbols(), [&] {
        text->ChangeLines([&] { isDone = change(damages) == TE_OK; });
        if (isDone && isFree) text->PlaceFrameless();
    });
    if (!isDone) return false;
    // All linked frames, as letters may flow from one into the next.
    for (const CDrawingText* member : host->members)
        MeasureAgain(*member);
    if (!repaint) return true;
    std::vector<SHOWNAREA> changed = paintsBoxes ? GetBoxes() : GetDamagedLines(damages);
    // Runs only for whole boxes, as the list is empty otherwise. It relies on the change keeping
    // the number and order of the members.
    for (size_t i = 0; i < before.size(); ++i)
        GeoUnionRect(changed[i].area, before[i].area, changed[i].area);
    const int32_t reach = host->GetReach();
    for (const auto& [member, area] : changed) { // whoever paints may change the text again
        // The pointer is only compared until it is found among the members, since an earlier
        // repaint may have removed that text.
        const bool isThere = std::ranges::find(host->members, member) != host->members.end();
        if (isThere && !GeoRectIsEmpty(area)) repaint(*member, GeoWidenRect(area, reach));
    }
    return true;
}

// Letters are typed in the style that waits for them, or in that of the first one replaced.
bool CTextEditor::Apply(std::span<TEEDITCMD> commands)
{
    const auto letter = std::ranges::find_if(commands, [](const TEEDITCMD& command) {
        return command.code > TE_CMD_BACKSPACE && command.code != TE_CMD_DELETE;
    });
    if (letter != commands.end()) {
        if (pendingStyle) {
            // Only the first letter command gets the style, and the waiting one is given away
            // here, so it serves a single Apply.
            letter->style = host->AddStyle(std::move(pendingStyle));
        } else if (!IsCaret()) {
            letter->style = GetTypingStyle();
        }
    }
    return Change(
        [&](TEDAMAGES& damage) { return TeApplyEdit(Engine(), selection, commands, damage); });
}

// What is selected is all that the first deletion takes.
bool CTextEditor::Type(uint16_t code, uint32_t count)
{
    if ((code == TE_CMD_BACKSPACE || code == TE_CMD_DELETE) && !IsCaret()) {
        const bool isRemoved = Change(
            [&](TEDAMAGES& damage) { return TeRemoveSelection(Engine(), selection, damage); });
        // The selection uses up one deletion: of three backspaces, one removes it and two go on to
        // Apply.
        if (!isRemoved || count <= 1) return isRemoved;
        --count;
    }
    std::vector<TEEDITCMD> commands(count);
    for (TEEDITCMD& command : commands)
        command.code = code;
    return !commands.empty() && Apply(commands);
}

bool CTextEditor::TypeText(std::string_view characters)
{
    constexpr size_t kBatch = 1 << 14; // commands are large
    if (!HasCaret() || characters.empty()) return false;
    // Checked for the whole text before the first batch, so that too many paragraphs are refused
    // before anything is typed.
    if (!host->HasRoomFor(std::ranges::count_if(characters, EndsParagraph))) return false;
    const bool hasPairs = TxtIsFontDbcs(GetTypingFormat().GetFont());
    std::vector<TEEDITCMD> commands;
    while (!characters.empty()) {
        const uint16_t code = TxtNextCode(characters, hasPairs);
        characters.remove_prefix(TxtCodeSize(code));
        // Taken together with its carriage return, so the pair makes one paragraph and is never
        // split between batches.
        if (code == '\r' && characters.starts_with('\n')) characters.remove_prefix(1);
        commands.emplace_back().code =
            EndsParagraph(code) ? uint16_t(TE_CMD_PARAGRAPH) : TeNormalizeChar(code);
        // Sends a full batch or the last one: 40000 single letters go as 16384, 16384 and 7232. If
        // a later batch fails, the earlier ones stay in the text.
        if (commands.size() < kBatch && !characters.empty()) continue;
        if (!Apply(commands)) return false;
        commands.clear();
    }
    NotifyOfCaret();
    return true;
}
