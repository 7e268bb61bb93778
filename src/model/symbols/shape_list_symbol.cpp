// Lists of outlines. Their part of a record, behind that of all symbols:
//
//   styles       line and fill
//   parameters   6 u32; two entries, each behind a byte that tells whether it is there; 92 bytes;
//                2 u32; 4 doubles; u32, u32 outlinesOnly, u32
//   master       a symbol
//   children     a list of symbols
#include "model/symbols/shape_list_symbol.h"

#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "geometry/points/rectangles.h"
#include "model/records/object_record.h"
#include "model/records/style_list_record.h"
#include "model/records/symbol_record.h"
#include "model/symbols/group_symbol.h"
#include "model/symbols/kept_styles.h"
#include "model/symbols/shape_symbol.h"
#include "storage/stream/document_stream.h"
#include "storage/stream/format_versions.h"

// WriteRecord uses the master without a test, so there is one from the start.
CShapeListSymbol::CShapeListSymbol() : CSymbol(SYMTYPE_DATA), master(new CShapeSymbol) {}

// A copy shares the master, but not the children.
CSymbolRef CShapeListSymbol::CloneSymbol() const
{
    const auto copy = MakeRef<CShapeListSymbol>(*this);
    for (auto* node = copy->children.GetHead(); node; node = node->next)
        copy->children.MakeUnique(node);
    return copy;
}

// Where only outlines show, the group makes all members wear its styles, and hides the others. Else
// they wear their own, whatever the groups around hand down.
CSymbolRef CShapeListSymbol::ToGroup() const
{
    const auto group = MakeRef<CGroupSymbol>();
    group->ChangeProperties() = GetProperties();
    for (const CSymbol& child : children) {
        const CSymbolRef copy = child.CloneSymbol();
        group->children.AddTail(copy.Get());
        // Without the override bits a member takes what the group passes on; with them it keeps
        // its own styles.
        copy->SetStyleMask(outlinesOnly ? 0 : copy->GetStyleMask() | STYLEMASK_OVERRIDES);
        if (!outlinesOnly) continue;
        // In this mode DrawGeometry renders the outlines directly, past the transforms of their
        // symbols. The group would apply those, so they are reset to give the same picture.
        copy->SetTransform({});
        // Drawing passes over children without an outline, but a group would show them. Hidden,
        // they stay in the list.
        if (!copy->GetShape()) copy->SetVisible(false);
    }
    // The list's own override bits carry over. The bit that passes styles on to the members is
    // added just where they gave up their own.
    const uint32_t mask =
        (styleMask & STYLEMASK_OVERRIDES) | (outlinesOnly ? STYLEMASK_PASSED_ON : 0u);
    // The line overrides whatever the mask says, so that a group around can't replace the
    // hairline.
    group->SetLineStyle(outlinesOnly ? GreBlackHairline : styles.line.get(),
                        mask | STYLEMASK_OVERRIDES);
    group->SetLineEndStyle(nullptr, mask);
    group->SetFillStyle(styles.fill.get(), mask);
    group->SetEffectStyle(nullptr, mask);
    group->SetTransform(transform);
    return group;
}

// ---- drawing and measuring ----

void CShapeListSymbol::CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask)
{
    // The draw mask isn't handed down here, just as DrawGeometry draws these children with 0.
    if (!outlinesOnly) return children.CalcBounds(context, out, mode, 0);
    // Outlines are measured with the line they are drawn with, as its width may count in their
    // bounds.
    const StyleGuard<CLineStyle> hairline(context.line, GreBlackHairline);
    out = kEmptyRect;
    for (const CSymbol& child : children) {
        CShape* const shape = child.GetShape();
        // Children without an outline aren't drawn in this mode, so they don't count. If none has
        // one, the result stays empty.
        if (!shape) continue;
        RECT box = kEmptyRect;
        shape->GetBounds(context, box, mode, drawMask);
        if (!GeoRectIsEmpty(box)) GeoUnionRect(out, box, out);
    }
}

bool CShapeListSymbol::DrawGeometry(CRenderContext& context, uint32_t drawMask)
{
    // Has to stand before the kept styles: they take what the context holds at that moment, and
    // the hairline must be among it. At the end they go first, and then the former line comes
    // back.
    const StyleGuard<CLineStyle> hairline(context.line, GreBlackHairline);
    const KeptStyles kept(context);
    for (CSymbol& child : children) {
        if (!outlinesOnly) {
            child.Draw(context, 0);
        } else if (CShape* const shape = child.GetShape()) {
            if (!shape->Render(context, drawMask)) return false;
        }
    }
    return true;
}

// ---- styles ----

void CShapeListSymbol::SetLineStyle(const CLineStyle* line, uint32_t mask)
{
    StoreStyle(styles.line, line, mask, STYLEMASK_LINE);
}

void CShapeListSymbol::SetFillStyle(const CFillStyle* fill, uint32_t mask)
{
    StoreStyle(styles.fill, fill, mask, STYLEMASK_FILL);
}

// ---- file forms ----

bool CShapeListSymbol::WriteChunk(CChunkStream& stream)
{
    // A list has no chunk form of its own. What is written comes back as a group, without the
    // parameters that only the record holds.
    return ToGroup()->WriteChunk(stream);
}

bool CShapeListSymbol::ReadEntry(CDocStream& stream, std::optional<ENTRY>& entry)
{
    // The three bytes behind the kind are read to get past them, and their values are dropped;
    // WriteEntry puts zeros there.
    uint8_t isThere = 0, reserved[3];
    if (!stream.ReadValue(isThere)) return false;
    // An absent entry is this one byte and nothing more; the optional is left as it was, which is
    // empty in a new symbol.
    if (!isThere) return true;
    ENTRY& read = entry.emplace();
    return stream.ReadValue(read.kind) && stream.ReadValue(reserved) &&
           stream.ReadValue(read.value) && stream.ReadValue(read.data);
}

bool CShapeListSymbol::WriteEntry(CDocStream& stream, const std::optional<ENTRY>& entry)
{
    constexpr uint8_t kReserved[3] = {};
    return stream.WriteValue(uint8_t(entry.has_value())) &&
           (!entry || (stream.WriteValue(entry->kind) && stream.WriteValue(kReserved) &&
                       stream.WriteValue(entry->value) && stream.WriteValue(entry->data)));
}

bool CShapeListSymbol::ReadRecord(CDocStream& stream, uint32_t remaining)
{
    // Read into a local, so that a failure or a missing outline leaves the present master alone.
    CSymbolRef readMaster;
    // The fields have no tags, so this chain and the one in WriteRecord must name them in the same
    // order. The first failure ends it, since everything behind would be read from the wrong
    // position.
    if (!(CSymbol::ReadRecord(stream, remaining) &&
          SymReadStylesRecord(stream, STYLE_LINE | STYLE_FILL, styles) &&
          stream.ReadValue(params) && ReadEntry(stream, entries[0]) &&
          ReadEntry(stream, entries[1]) && stream.ReadValue(block72) && stream.ReadValue(block20) &&
          stream.ReadValue(value1) && stream.ReadValue(value2) && stream.ReadValue(scaleX) &&
          stream.ReadValue(scaleY) && stream.ReadValue(offsetX) && stream.ReadValue(offsetY) &&
          stream.ReadValue(value3) && stream.ReadValue(outlinesOnly) && stream.ReadValue(value4) &&
          SymCreateFromRecord(stream, readMaster))) {
        return false;
    }
    // Nothing may come back even though the reading went well. The master from the constructor
    // then stays, and a later save still has one to write.
    if (readMaster) master = std::move(readMaster); // one without an outline doesn't come back
    return children.ReadRecord(stream);
}

bool CShapeListSymbol::WriteRecord(CDocStream& stream)
{
    // Older versions get the list as a group, by the same way as the chunk form; its parameters,
    // entries and master aren't part of that.
    if (stream.GetFormatVersion() < FORMAT_RECORDS_5) return ToGroup()->WriteRecord(stream);
    // Master and children go last and in this order, as ReadRecord takes them after the plain
    // fields.
    return SymWriteObjectRecord(stream, *this, RECORDFRAME_SYMBOL, RECORDCLASS_SHAPE_LIST, [&] {
        return CSymbol::WriteRecord(stream) && SymWriteStylesRecord(stream, styles) &&
               stream.WriteValue(params) && WriteEntry(stream, entries[0]) &&
               WriteEntry(stream, entries[1]) && stream.WriteValue(block72) &&
               stream.WriteValue(block20) && stream.WriteValue(value1) &&
               stream.WriteValue(value2) && stream.WriteValue(scaleX) &&
               stream.WriteValue(scaleY) && stream.WriteValue(offsetX) &&
               stream.WriteValue(offsetY) && stream.WriteValue(value3) &&
               stream.WriteValue(outlinesOnly) && stream.WriteValue(value4) &&
               master->WriteRecord(stream) && children.WriteRecord(stream);
    });
}
