// Text symbols hand drawing, measuring and styles on to their text objects. Both file forms hold
// the part of all symbols, then the text object, which may be one that was read before.
#include "model/symbols/text_symbol.h"

#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/value_guard.h"
#include "geometry/points/rectangles.h"
#include "geometry/transforms/affine_matrix.h"
#include "model/records/chunk_items.h"
#include "model/records/known_object.h"
#include "model/records/object_record.h"
#include "model/records/symbol_chunk.h"
#include "model/records/symbol_record.h"
#include "model/shapes/shape.h"
#include "model/symbol_makers.h"
#include "model/symbols/envelope_fit.h"
#include "storage/stream/chunk_stream.h"
#include "storage/stream/format_versions.h"

#include <algorithm>

namespace
{

// ReadRecord tests this bit alone, so other bits that are set in the byte change nothing.
constexpr uint8_t kHasText = 1;

// Only the override bits: what lies inside a text has no styles of its own.
constexpr uint32_t kLineOverrides = STYLEMASK_LINE & STYLEMASK_OVERRIDES;
constexpr uint32_t kFillOverrides = STYLEMASK_FILL & STYLEMASK_OVERRIDES;

// A text on a path counts as unframed here even if it is not frameless. Drawing, content flags and
// the oldest chunk form all depend on this answer.
bool IsFramed(const CTextObject& text)
{
    return !text.IsFrameless() && !text.IsOnPath();
}

// Compares by value: two nulls are the same, one null and one style are not.
template <class Style> bool IsSameOrMissing(const Style* a, const Style* b)
{
    return a && b ? a->IsEqual(*b) : a == b;
}

} // namespace

// ---- who makes texts ----

bool SymHasTexts()
{
    return SymMakers.makeText != nullptr;
}

// Null if nobody registered a maker; both readers below turn that into DOCSTATUS_NO_MEMORY.
CTextObjectRef SymNewText()
{
    return SymHasTexts() ? SymMakers.makeText() : CTextObjectRef();
}

// ---- the text object ----

CTextSymbol::CTextSymbol(CTextObject* text) : CSymbol(SYMTYPE_TEXT), text(text)
{
    if (text) text->JoinSymbol(*this);
}

// The copy gets a duplicate of the text, so later changes to one symbol's text leave the other
// alone. The constructor above shares the text it is given.
CTextSymbol::CTextSymbol(const CTextSymbol& other)
    : CSymbol(other), text(other.text ? other.text->Duplicate() : CTextObjectRef())
{
    if (text) text->JoinSymbol(*this);
}

CTextSymbol::~CTextSymbol()
{
    // Runs while the handle still holds the text. If this was its last symbol, LeaveSymbol goes on
    // to LeavePage, where linked frames take the words over.
    if (text) text->LeaveSymbol(*this);
}

bool CTextSymbol::SetTextObject(CTextObject* other)
{
    if (!other) return false;
    // Setting the same text again must not leave and rejoin: with a single symbol the set would be
    // empty for a moment, and LeavePage would run. The old text is left before Assign, which may
    // let go of the last reference to it.
    if (other != text.Get()) {
        if (text) text->LeaveSymbol(*this);
        text.Assign(other);
        other->JoinSymbol(*this);
    }
    Changed();
    return true;
}

// ---- drawing and measuring ----

void CTextSymbol::CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask)
{
    // Stays for a symbol without a text. Lists take empty bounds as unknown and draw such a symbol
    // anyway.
    out = kEmptyRect;
    if (text) text->GetBounds(context, out, mode, drawMask);
}

int32_t CTextSymbol::FindTipReach()
{
    return std::max(CSymbol::FindTipReach(), text ? text->GetTipReach() : 0);
}

bool CTextSymbol::DrawGeometry(CRenderContext& context, uint32_t drawMask)
{
    if (!(drawMask & DRAW_TEXT_OUTLINE)) {
        if (!text) return true;
        // Several symbols may share the text, so the one that draws makes itself the owner before
        // each layout.
        text->owner = this;
        // Letters that refuse the hairlines of a wireframe would show nothing.
        const bool isWireframe = ((drawMask | DRAW_NO_LINE) & DRAW_WIREFRAME) == DRAW_WIREFRAME;
        // The mask counts as a wireframe even if DRAW_NO_LINE is the only bit it lacks. Where the
        // context already has a line, the mask goes on unchanged.
        if (!isWireframe || !context.line->IsNone()) return text->Layout(context, drawMask);
        // The hairline takes the place of the missing line for this layout, and DRAW_NO_LINE makes
        // the letters wear the context's line instead of their own.
        const StyleGuard<CLineStyle> hairline(context.line, GreBlackHairline);
        return text->Layout(context, drawMask | DRAW_NO_LINE);
    }

    const RECT box = GetBounds(); // in page coordinates
    const bool isFramed = text && IsFramed(*text);
    CShape* const frame = isFramed ? text->GetFrameShape() : nullptr;
    if (frame) {
        const TransformLevel level(context, text->GetFrameTransform());
        frame->Render(context, drawMask);
    } else if (text && !isFramed && !HasIdentityTransform()) {
        // The box already includes the symbol's transform, which is still on the context. Under a
        // move by 100, a box at 150 would land at 250. The transform is pushed again afterwards,
        // so that the caller finds the stack as it was.
        context.PopTransform();
        context.DrawRect(box);
        context.PushTransform(transform);
    } else {
        context.DrawRect(box);
    }
    return true;
}

bool CTextSymbol::IsEqual(const CSymbol& other) const
{
    // Styles and fonts are compared by value, so symbols with separate text objects can be equal.
    if (!CSymbol::IsEqual(other) || !IsSameOrMissing(GetFillStyle(), other.GetFillStyle()) ||
        !IsSameOrMissing(GetLineStyle(), other.GetLineStyle())) {
        return false;
    }
    const FONTREC *const a = GetFontRecord(), *const b = other.GetFontRecord();
    return a && b ? *a == *b : a == b;
}

uint32_t CTextSymbol::GetContentFlags() const
{
    const bool isFramed = text && IsFramed(*text);
    return isFramed ? uint32_t{CONTENTFLAG_FRAMED} : 0;
}

// ---- styles ----

void CTextSymbol::SetLineStyle(const CLineStyle* line, uint32_t mask)
{
    // Without a text there is nowhere to keep the style, so the mask stays as it was, too. The
    // style goes to the text and thus to all symbols that share it, while the mask is this
    // symbol's own.
    if (text) {
        text->SetLineStyle(line);
        styleMask = SymMergeStyleMask(styleMask, mask, kLineOverrides);
    }
    Changed();
}

void CTextSymbol::SetFillStyle(const CFillStyle* fill, uint32_t mask)
{
    if (text) {
        text->SetFillStyle(fill);
        styleMask = SymMergeStyleMask(styleMask, mask, kFillOverrides);
    }
    Changed(); // some fills are painted into the letters' outlines
}

void CTextSymbol::SetEffectStyle(const CEffectStyle* effect, uint32_t mask)
{
    if (text) {
        text->SetEffectStyle(effect);
        styleMask = SymMergeStyleMask(styleMask, mask, STYLEMASK_EFFECT);
    }
    Changed();
}

void CTextSymbol::SetFontRecord(const FONTREC* font, uint32_t mask)
{
    if (text) {
        // A new font changes the room that the letters take in every symbol that shares the text,
        // so all of them are handed over, not just this one. GetSymbols returns a copy of the set.
        SymChangeInPlace(text->GetSymbols(), [&] { text->SetFontRecord(font); });
        styleMask = SymMergeStyleMask(styleMask, mask, STYLEMASK_FONT);
    }
    Changed();
}

// ---- chunk form ----

// Behind kTextTag.
bool CTextSymbol::ReadTextItem(CChunkStream& stream)
{
    int32_t id = 0;
    // The id is only looked at, since a new text reads it again in its own ReadChunk. A negative
    // id, such as -3, names a text that was read before; this symbol then joins it, and the item
    // is skipped.
    if (!ChunkPeek(stream, id)) return false;
    CTextObjectRef read;
    if (id < 0) {
        if (!SymFindKnown(stream, id, false, read)) return false;
        SetTextObject(read.Get());
        return stream.SkipTag(kTextTag);
    }
    read = SymNewText();
    if (!read) {
        // The item is stepped over, so the rest of the symbol can still be read. The record form
        // gives up at this point.
        stream.SetStatus(DOCSTATUS_NO_MEMORY);
        return stream.SkipTag(kTextTag);
    }
    const OpenObject level(stream, read.Get());
    if (level.IsTooDeep() || !read->ReadChunk(stream)) {
        // A text that was read only in part must not be found by a later negative id. The symbol
        // joins a text only after it was read completely.
        stream.RemoveObject(read.Get());
        return false;
    }
    SetTextObject(read.Get());
    return true;
}

bool CTextSymbol::ReadTextChunk(CChunkStream& stream, uint32_t kind)
{
    return SymReadSymbolBlock(stream, *this, kind, [&](uint32_t tag) {
        return tag == kTextTag ? ReadTextItem(stream) : ChunkSkipUnknown(stream, tag);
    });
}

// The text is passed in because WriteChunk may store a changed copy instead of the symbol's own.
// Null writes the symbol without a text item.
bool CTextSymbol::WriteTextChunk(CChunkStream& stream, uint32_t kind, CTextObject* stored)
{
    return SymWriteSymbolBlock(stream, *this, kind,
                               [&] { return !stored || stored->WriteChunk(stream); });
}

bool CTextSymbol::ReadChunk(CChunkStream& stream)
{
    return ReadTextChunk(stream, CHUNKKIND_TEXT);
}

// The oldest files know no linked frames, and have frames in page coordinates. Texts that symbols
// share keep theirs, and the symbols their transforms.
bool CTextSymbol::WriteChunk(CChunkStream& stream)
{
    const bool isOldest = text && stream.GetFormatVersion() == FORMAT_CHUNKS_1;
    const bool isLinked = isOldest && text->IsLinked();
    // A framed text that two symbols share and that is not linked gives false here: it is written
    // as it is, once for both. Linked frames get a copy each in any case, so sharing does not hold
    // them back.
    const bool isMoved = isOldest && GetContentFlags() & CONTENTFLAG_FRAMED &&
                         (!HasIdentityTransform() || !XformIsIdentity(text->GetFrameTransform())) &&
                         (isLinked || !text->IsShared());
    if (!isLinked && !isMoved) return WriteTextChunk(stream, CHUNKKIND_TEXT, text.Get());

    // The changes go into a copy, so that saving leaves the open document as it is.
    const CTextObjectRef alone = text->CopyAlone(this);
    const ValueGuard copying(stream.copyFlag, uint32_t(isLinked));
    const ValueGuard own(transform);
    // Once the frame holds the transform, the symbol must be written without one, or it would
    // apply twice on reading. If PutFrameOnPage refuses, both stay. The guard above brings the
    // symbol's own transform back after writing.
    if (isMoved && alone->PutFrameOnPage(transform)) transform = {};
    return WriteTextChunk(stream, CHUNKKIND_TEXT, alone.Get());
}

bool CTextSymbolG::ReadChunk(CChunkStream& stream)
{
    return ReadTextChunk(stream, CHUNKKIND_TEXT_G);
}

bool CTextSymbolG::WriteChunk(CChunkStream& stream)
{
    return WriteTextChunk(stream, CHUNKKIND_TEXT_G, GetTextObject());
}

// ---- record form ----
// The part of all symbols, u8 flags (bit 0: a text follows), the text's record.

bool CTextSymbol::ReadRecord(CDocStream& stream, uint32_t remaining)
{
    uint8_t flags = 0;
    if (!CSymbol::ReadRecord(stream, remaining) || !stream.ReadValue(flags)) return false;
    if (!(flags & kHasText)) return true;
    return stream.ReadFramed(RECORDFRAME_TEXT, [&] {
        int32_t id = 0;
        if (!stream.ReadValue(id)) return false;
        CTextObjectRef read;
        if (id < 0) {
            // Here the id has been consumed already, and nothing else follows it for a known text.
            if (!SymFindKnown(stream, id, false, read)) return false;
            SetTextObject(read.Get());
            return true;
        }
        read = SymNewText();
        if (!read) {
            stream.SetStatus(DOCSTATUS_NO_MEMORY);
            return false;
        }
        const OpenObject level(stream, read.Get());
        if (level.IsTooDeep() || !read->ReadRecord(stream, id)) {
            stream.RemoveObject(read.Get());
            return false;
        }
        return SetTextObject(read.Get());
    });
}

bool CTextSymbol::WriteTextRecord(CDocStream& stream, uint8_t classByte)
{
    // The order has to match ReadRecord: common part, flags, text. The flags byte is written
    // without a text as well, because the reader expects it in either case.
    return SymWriteObjectRecord(stream, *this, RECORDFRAME_SYMBOL, classByte, [&] {
        return CSymbol::WriteRecord(stream) && stream.WriteValue(uint8_t(text ? kHasText : 0)) &&
               (!text || text->WriteRecord(stream));
    });
}

bool CTextSymbol::WriteRecord(CDocStream& stream)
{
    return WriteTextRecord(stream, RECORDCLASS_TEXT);
}

bool CTextSymbolG::WriteRecord(CDocStream& stream)
{
    return WriteTextRecord(stream, RECORDCLASS_TEXT_G);
}
