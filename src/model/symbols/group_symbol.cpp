// A group applies its styles and hands the draw mask on to its children: so its styles reach them,
// or take the place of theirs. In both file forms the children follow the styles; the clip
// rectangle stands before them in records.
#include "model/symbols/group_symbol.h"

#include "engine/value_guard.h"
#include "geometry/points/rectangles.h"
#include "geometry/transforms/value_records.h"
#include "model/conversion/bitmap_renderer.h"
#include "model/paths/compound_shape.h"
#include "model/records/object_record.h"
#include "model/records/style_list_record.h"
#include "model/records/styles_chunk.h"
#include "model/records/symbol_chunk.h"
#include "model/records/symbol_record.h"
#include "model/symbols/clip_rectangle.h"
#include "storage/stream/format_versions.h"

bool SymHoldsText(const CSymbol& symbol)
{
    const auto holdsText = [](const CSymbolList& members) {
        return std::any_of(members.begin(), members.end(), SymHoldsText);
    };
    if (symbol.GetType() == SYMTYPE_GROUP) {
        return holdsText(static_cast<const CGroupSymbol&>(symbol).children);
    }
    CShape* const shape = symbol.GetShape();
    const CCompoundShape* const path = shape ? shape->AsCompound() : nullptr;
    return path ? holdsText(path->members) : symbol.GetType() == SYMTYPE_TEXT;
}

CGroupSymbol::CGroupSymbol(uint32_t type) : CStyledSymbol(type) {}

CGroupSymbol::CGroupSymbol(const CSymbolList& list) : CStyledSymbol(SYMTYPE_GROUP), children(list)
{
}

CGroupSymbol::CGroupSymbol(const CGroupSymbol& other)
    : CStyledSymbol(other), children(other.children)
{
    for (auto* node = children.GetHead(); node; node = node->next) {
        if (node->symbol && SymHoldsText(*node->symbol)) {
            children.Replace(node, node->symbol->CloneSymbol().Get());
        }
    }
}

void CGroupSymbol::CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask)
{
    children.CalcBounds(context, out, mode, drawMask);
}

// Members look the same alone and in a group that only moves them and has no styles for them. So
// groups within groups are measured once, not once more for each group around.
bool CGroupSymbol::UniteMembers(RECT& out, int mode)
{
    if (type != SYMTYPE_GROUP || !SymMovesOnly(transform) || styles.fill || styles.font ||
        styleMask & STYLEMASK_PASSED_ON) {
        return false;
    }
    out = kEmptyRect;
    for (CSymbol& member : children) {
        const bool isDrawn = mode == BOUNDS_DRAWING;
        GeoUnionRect(out, isDrawn ? member.GetBounds() : member.GetGeometryBounds(), out);
    }
    if (!GeoRectIsEmpty(out)) XformTransformRect(transform, out);
    return true;
}

RECT CGroupSymbol::FindTileBounds()
{
    if (!(stateFlags & STATE_DRAWING_STORED)) return GetBounds();
    RECT bounds = drawingBounds;
    if (!SymHoldsText(*this)) return bounds;
    const ValueGuard stored(drawingBounds);
    const ValueGuard state(stateFlags);
    GeoUnionRect(bounds, GetBounds(), bounds);
    return bounds;
}

// Words keep the bounds that a file told, unless they had lines of another width from the tile.
void CGroupSymbol::RecolorTileLine(const CLineStyle& line)
{
    const uint8_t state = stateFlags;
    const bool passedOnWidth = styleMask & STYLEMASK_PASSES_LINE_WIDTH;
    SetLineStyle(&line, STYLEMASK_PASSES_LINE_COLOR);
    if (!passedOnWidth && SymHoldsText(*this)) stateFlags = state;
}

bool CGroupSymbol::DrawGeometry(CRenderContext& context, uint32_t drawMask)
{
    return children.Draw(context, drawMask);
}

bool CGroupSymbol::IsEqual(const CSymbol& other) const
{
    if (!CSymbol::IsEqual(other)) return false;
    const auto& group = static_cast<const CGroupSymbol&>(other);
    if (children.GetCount() != group.children.GetCount() ||
        !styles.IsEqualButEffect(group.styles) || GetContentFlags() != group.GetContentFlags()) {
        return false;
    }
    const auto* otherNode = group.children.GetHead();
    for (const auto* node = children.GetHead(); node; node = node->next) {
        const CSymbol *a = node->symbol.Get(), *b = otherNode->symbol.Get();
        if (a && b ? !a->IsEqual(*b) : a != b) return false;
        otherNode = otherNode->next;
    }
    return true;
}

uint32_t CGroupSymbol::GetDrawCost() const
{
    uint32_t cost = 0;
    for (const CSymbol& child : children)
        cost += child.GetDrawCost();
    return cost;
}

bool CGroupSymbol::ReadItem(CChunkStream& stream, uint32_t tag)
{
    switch (tag) {
    case kStylesTag:
        return SymReadStylesChunk(stream, STYLE_ALL, styles);
    case SYMCHUNK_LIST:
        return children.ReadChunk(stream);
    default:
        return ChunkSkipUnknown(stream, tag);
    }
}

bool CGroupSymbol::ReadChunk(CChunkStream& stream)
{
    return SymReadSymbolBlock(stream, *this, CHUNKKIND_GROUP,
                              [&](uint32_t tag) { return ReadItem(stream, tag); });
}

// Older files hold the pieces of annotations, which follow what turns and stretches the group.
bool CGroupSymbol::VariesWithPlace(uint16_t formatVersion)
{
    return formatVersion < FORMAT_RECORDS_5 && children.HoldsAnnotations();
}

bool CGroupSymbol::WriteChunk(CChunkStream& stream)
{
    return SymWriteSymbolBlock(stream, *this, CHUNKKIND_GROUP, [&] {
        return SymWriteStylesChunk(stream, styles) && children.WriteChunk(stream);
    });
}

bool CGroupSymbol::ReadRecord(CDocStream& stream, uint32_t remaining)
{
    return CSymbol::ReadRecord(stream, remaining) &&
           SymReadStylesRecord(stream, STYLE_ALL, styles) && children.ReadRecord(stream);
}

bool CGroupSymbol::WriteRecord(CDocStream& stream)
{
    if (stream.GetFormatVersion() == FORMAT_PAGES && SymIsOutputAsImage(*this)) {
        const CSymbolRef rendered =
            SymRenderAsPicture(*this, kScreenResolution, true, kOutputImageBits);
        if (rendered) return rendered->WriteRecord(stream);
    }
    return SymWriteObjectRecord(stream, *this, RECORDFRAME_SYMBOL, RECORDCLASS_GROUP, [&] {
        return CSymbol::WriteRecord(stream) && SymWriteStylesRecord(stream, styles) &&
               children.WriteRecord(stream);
    });
}

// ---- groups with a clip rectangle ----

void CClipGroupSymbol::CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask)
{
    CGroupSymbol::CalcBounds(context, out, mode, drawMask);
    SymClipBounds(context, clip, out);
}

bool CClipGroupSymbol::DrawGeometry(CRenderContext& context, uint32_t drawMask)
{
    const ClipLevel level(context, clip);
    return CGroupSymbol::DrawGeometry(context, drawMask);
}

bool CClipGroupSymbol::ReadChunk(CChunkStream& stream)
{
    return SymReadSymbolBlock(stream, *this, CHUNKKIND_CLIP_GROUP, [&](uint32_t tag) {
        return tag == RECVALUE_RECT ? RecReadTypedValue(stream, clip) : ReadItem(stream, tag);
    });
}

bool CClipGroupSymbol::WriteChunk(CChunkStream& stream)
{
    return SymWriteSymbolBlock(stream, *this, CHUNKKIND_CLIP_GROUP, [&] {
        return SymWriteStylesChunk(stream, styles) && children.WriteChunk(stream) &&
               SymWriteClipChunk(stream, clip);
    });
}

bool CClipGroupSymbol::ReadRecord(CDocStream& stream, uint32_t remaining)
{
    return CSymbol::ReadRecord(stream, remaining) &&
           SymReadStylesRecord(stream, STYLE_ALL, styles) && GeoRectRead(clip, stream) &&
           children.ReadRecord(stream);
}

bool CClipGroupSymbol::WriteRecord(CDocStream& stream)
{
    return SymWriteObjectRecord(stream, *this, RECORDFRAME_SYMBOL, RECORDCLASS_CLIP_GROUP, [&] {
        return CSymbol::WriteRecord(stream) && SymWriteStylesRecord(stream, styles) &&
               GeoRectWrite(clip, stream) && children.WriteRecord(stream);
    });
}
