// Shape symbols leave drawing, measuring and comparing to their shapes. In records a byte of flags
// behind the styles tells whether a shape follows; the clip rectangle stands between. A shape that
// is read doesn't change the symbol: its stored bounds stay valid.
#include "model/symbols/shape_symbol.h"

#include "geometry/transforms/value_records.h"
#include "model/records/object_record.h"
#include "model/records/style_list_record.h"
#include "model/records/styles_chunk.h"
#include "model/records/symbol_chunk.h"
#include "model/records/symbol_record.h"
#include "model/symbols/clip_rectangle.h"
#include "model/symbols/group_symbol.h"
#include "styles/arrowheads/arrowhead_figures.h"
#include "styles/arrowheads/arrowheads.h"

namespace
{

// Both classes forward to one outline that may be missing, and each method settles that case
// itself: nothing is drawn, the bounds are empty, and writing still succeeds. Edits go through
// SetShape, which reports the change, while the readers fill the shape member directly. The
// clipping class shares the chunk items through ReadItem, but spells out its records itself
// because its rectangle comes before the shape.
constexpr uint8_t kHasShape = 1;

bool HasRoundHead(const CLineEndStyle* lineEnd)
{
    // The kind must be checked before the cast, which is unchecked. One round end is enough.
    if (!lineEnd || lineEnd->kind != LINEEND_ARROWHEADS) return false;
    const auto& heads = static_cast<const CArrowheads&>(*lineEnd);
    return ArrowheadIsRound(heads.start.type) || ArrowheadIsRound(heads.end.type);
}

} // namespace

CShapeSymbol::CShapeSymbol(CShape* shape) : CStyledSymbol(SYMTYPE_SHAPE), shape(shape) {}

void CShapeSymbol::SetShape(CShape* other)
{
    // Changed comes after the assignment, so whatever reacts to it meets the new outline. Null
    // takes the outline away.
    shape.Assign(other);
    Changed();
}

void CShapeSymbol::CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask)
{
    // Set first, so that a symbol without a shape answers an empty rectangle and not what the
    // caller had in it.
    out = kEmptyRect;
    if (shape) shape->GetBounds(context, out, mode, drawMask);
}

bool CShapeSymbol::DrawGeometry(CRenderContext& context, uint32_t drawMask)
{
    // Having nothing to draw counts as success; false comes only from the shape's own Render.
    return !shape || shape->Render(context, drawMask);
}

bool CShapeSymbol::IsEqual(const CSymbol& other) const
{
    // This has to stay first: the cast below holds only if the base comparison has turned away
    // symbols of other classes.
    if (!CSymbol::IsEqual(other)) return false;
    const auto& symbol = static_cast<const CShapeSymbol&>(other);
    if (!styles.IsEqualButEffect(symbol.styles)) return false;
    return shape && symbol.shape ? shape->IsEqual(*symbol.shape) : !shape && !symbol.shape;
}

// As it was drawn, if nothing stretches it: then pens and arrowheads would keep their size. Round
// heads were circles once, however wide.
bool CShapeSymbol::KeepsStoredBounds() const
{
    return SymMovesOnly(transform) && !HasRoundHead(styles.lineEnd.get()) && !SymHoldsText(*this);
}

uint32_t CShapeSymbol::GetContentFlags() const
{
    return shape ? shape->GetContentFlags() : 0;
}

uint32_t CShapeSymbol::GetDrawWeight() const
{
    return 1 + (shape ? shape->GetDrawWeight() : 0) + styles.GetDrawWeight();
}

void CShapeSymbol::SetLineEndStyle(const CLineEndStyle* lineEnd, uint32_t mask)
{
    // The stored line end stays as it was, even if null was passed to clear it. Only the group's
    // bits change: word 0x03040000 with mask 0x04000000 becomes 0x07000000.
    if (shape && shape->IsClosed()) {
        styleMask = SymMergeStyleMask(styleMask, mask, STYLEMASK_LINE_END);
    } else {
        CStyledSymbol::SetLineEndStyle(lineEnd, mask);
    }
}

void CShapeSymbol::SetFillStyle(const CFillStyle* fill, uint32_t mask)
{
    // The reverse of the line ends: here the open outline refuses. Without a shape both setters
    // store the style.
    if (shape && !shape->IsClosed()) {
        styleMask = SymMergeStyleMask(styleMask, mask, STYLEMASK_FILL);
    } else {
        CStyledSymbol::SetFillStyle(fill, mask);
    }
}

bool CShapeSymbol::ReadItem(CChunkStream& stream, uint32_t tag)
{
    switch (tag) {
    case kStylesTag:
        return SymReadStylesChunk(stream, STYLE_ALL, styles);
    case SYMCHUNK_SHAPE:
        return SymReadShapeChunk(stream, shape); // directly: the bounds that were read stay valid
    default:
        return ChunkSkipUnknown(stream, tag);
    }
}

bool CShapeSymbol::ReadChunk(CChunkStream& stream)
{
    const auto readItem = [&](uint32_t tag) { return ReadItem(stream, tag); };
    if (!SymReadSymbolBlock(stream, *this, CHUNKKIND_SHAPE, readItem)) return false;
    // The read still succeeds, so the symbol is kept without an outline.
    if (!shape) stream.SetDamaged(); // records leave such a symbol out
    return true;
}

bool CShapeSymbol::WriteChunk(CChunkStream& stream)
{
    return SymWriteSymbolBlock(stream, *this, CHUNKKIND_SHAPE, [&] {
        // A failed write of the styles stops before the shape. A missing shape simply leaves its
        // chunk out.
        return SymWriteStylesChunk(stream, styles) && (!shape || shape->WriteChunk(stream));
    });
}

bool CShapeSymbol::ReadRecord(CDocStream& stream, uint32_t remaining)
{
    uint8_t flags = 0;
    // The order is that of the file, and the first failure ends the reading. Only the lowest bit
    // of the flags counts: 3 brings a shape, 2 doesn't.
    return CSymbol::ReadRecord(stream, remaining) &&
           SymReadStylesRecord(stream, STYLE_ALL, styles) && stream.ReadValue(flags) &&
           (!(flags & kHasShape) || SymCreateShapeFromRecord(stream, shape));
}

bool CShapeSymbol::WriteRecord(CDocStream& stream)
{
    return SymWriteObjectRecord(stream, *this, RECORDFRAME_SYMBOL, RECORDCLASS_SHAPE, [&] {
        return CSymbol::WriteRecord(stream) && SymWriteStylesRecord(stream, styles) &&
               stream.WriteValue(uint8_t(shape ? kHasShape : 0)) &&
               (!shape || shape->WriteRecord(stream));
    });
}

// ---- shapes with a clip rectangle ----

void CClipShapeSymbol::CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask)
{
    CShapeSymbol::CalcBounds(context, out, mode, drawMask);
    // Needs the shape's bounds in `out` already, as it works on them in place.
    SymClipBounds(context, clip, out);
}

bool CClipShapeSymbol::DrawGeometry(CRenderContext& context, uint32_t drawMask)
{
    if (!shape) return true;
    // The guard needs its name: a temporary would be gone before Render runs.
    const ClipLevel level(context, clip);
    return shape->Render(context, drawMask);
}

bool CClipShapeSymbol::ReadChunk(CChunkStream& stream)
{
    return SymReadSymbolBlock(stream, *this, CHUNKKIND_CLIP_SHAPE, [&](uint32_t tag) {
        // The rectangle is the one item handled here; styles, shape and unknown tags go to
        // ReadItem.
        return tag == RECVALUE_RECT ? RecReadTypedValue(stream, clip) : ReadItem(stream, tag);
    });
}

bool CClipShapeSymbol::WriteChunk(CChunkStream& stream)
{
    return SymWriteSymbolBlock(stream, *this, CHUNKKIND_CLIP_SHAPE, [&] {
        // In chunks the rectangle follows the shape, in records it precedes it.
        return SymWriteStylesChunk(stream, styles) && (!shape || shape->WriteChunk(stream)) &&
               SymWriteClipChunk(stream, clip);
    });
}

bool CClipShapeSymbol::ReadRecord(CDocStream& stream, uint32_t remaining)
{
    uint8_t flags = 0;
    // Calls CSymbol and not CShapeSymbol, which would look for the shape right behind the flags.
    // The rectangle is read even when no shape follows.
    return CSymbol::ReadRecord(stream, remaining) &&
           SymReadStylesRecord(stream, STYLE_ALL, styles) && stream.ReadValue(flags) &&
           GeoRectRead(clip, stream) &&
           (!(flags & kHasShape) || SymCreateShapeFromRecord(stream, shape));
}

bool CClipShapeSymbol::WriteRecord(CDocStream& stream)
{
    return SymWriteObjectRecord(stream, *this, RECORDFRAME_SYMBOL, RECORDCLASS_CLIP_SHAPE, [&] {
        return CSymbol::WriteRecord(stream) && SymWriteStylesRecord(stream, styles) &&
               stream.WriteValue(uint8_t(shape ? kHasShape : 0)) && GeoRectWrite(clip, stream) &&
               (!shape || shape->WriteRecord(stream));
    });
}
