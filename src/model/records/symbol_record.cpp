// Symbols in the record form: behind the frame of all objects the base part (properties, transform,
// bounds, origin, style mask, attached symbols), then what the class stores.
#include "model/records/symbol_record.h"

#include "geometry/transforms/value_records.h"
#include "model/lists/symbol_list.h"
#include "model/records/known_object.h"
#include "model/records/object_record.h"
#include "model/records/written_objects.h"
#include "model/symbol_classes.h"
#include "model/symbols/opaque_symbols.h"
#include "storage/services/hook_registry.h"
#include "storage/stream/format_versions.h"

#include <algorithm>

namespace
{

// Reads and writes a symbol as a framed record with an id. ReadSymbol looks up negative ids among
// known symbols and gives the others to ReadNewSymbol, which creates the object, registers it and
// lets its class read on, for most classes beginning with CSymbol::ReadRecord. Attached symbols
// come back through ReadSymbols, so reading is recursive. The format version decides how the base
// part looks: one byte of these flags and then just the fields that are present, or in older files
// a row of framed parts. Reader and writer must agree on each field's condition and order.
enum BASEFLAG : uint8_t {
    BASE_GEOMETRY_STALE = 0x01, // and no rectangle follows
    BASE_DRAWING_STALE = 0x02,
    BASE_NO_ORIGIN = 0x04,
    BASE_NO_STYLE_MASK = 0x08,
    BASE_HAS_ATTACHED = 0x10,
    BASE_ATTACHED_FLAG = 0x20
};

// In this version a symbol that can't be read ends the reading, because its length isn't used to
// find the next one.
bool IsUnframed(const CDocStream& stream)
{
    return stream.GetFormatVersion() == FORMAT_PAGES;
}

// Null: nobody can make or keep such a symbol.
CSymbolRef NewSymbol(CDocStream& stream, uint8_t classByte)
{
    if (const SYMBOLCLASS* const known = SymFindRecordClass(classByte)) {
        // A class can be known and still have no way to be created; ReadNewSymbol tells this null
        // from the one for an unknown class.
        return known->create ? known->create() : nullptr;
    }
    const HOOKCODE code = MakeHookCode(classByte, HOOKOP_CREATE_SYMBOL);
    if (const auto create = HookLookupCreator<ObjectCreator>(code)) {
        return RefAs<CSymbol>(create(stream));
    }
    // Keeping the raw bytes needs a length that can be relied on, so an unknown class in an
    // unframed file gives null.
    return IsUnframed(stream) ? nullptr : MakeRef<CRawRecordSymbol>(classByte);
}

// Older files put each piece of the base part into a record, an empty one when there is nothing to
// say.

template <class Body> bool ReadPart(CDocStream& stream, Body readBody)
{
    uint32_t record = 0, length = 0;
    // With a length of 0 the body isn't called and the members keep what they had, so callers set
    // their defaults beforehand.
    return stream.BeginReadRecord(record, RECORDFRAME_SYMBOL_PART, &length) &&
           (length == 0 || readBody()) && stream.EndReadRecord(record);
}

// The frame is written even when there is nothing in it: parts have no tags and are told apart by
// their order alone.
template <class Body> bool WritePart(CDocStream& stream, bool isEmpty, Body writeBody)
{
    uint32_t record = 0;
    return stream.BeginWriteRecord(record, RECORDFRAME_SYMBOL_PART) && (isEmpty || writeBody()) &&
           stream.EndWriteRecord(record);
}

bool WriteSymbols(const CSymbolList& list, CDocStream& stream)
{
    if (!stream.WriteVarUInt(list.GetSymbolCount())) return false;
    const CWrittenObjects written;
    for (CSymbol& symbol : list) {
        // The host is asked after each symbol, and its wish to stop looks like a failed write to
        // the callers.
        if (!symbol.WriteRecord(stream) || !written.GoOn()) return false;
    }
    return true;
}

// What is behind the id of a symbol that wasn't read before; `length` counts its bytes. The symbol
// is known as soon as it is being read: those that are attached to it may refer to it.
bool ReadNewSymbol(CDocStream& stream, int32_t id, uint32_t length, CSymbolRef& symbol)
{
    uint32_t start = 0, end = 0;
    uint8_t classByte = 0;
    // Taken before the class byte, because `length` counts that byte too and is compared with end
    // - start below.
    stream.GetPosition(&start);
    if (!stream.ReadValue(classByte)) return false;
    CSymbolRef created = NewSymbol(stream, classByte);
    // The class is known but can't be made here. In a framed file the symbol is left out and
    // reading goes on with null; an unframed one falls through to the failure below.
    if (!created && SymFindRecordClass(classByte) && !IsUnframed(stream)) {
        stream.SetIncomplete();
        return true;
    }
    if (!created) {
        stream.SetStatus(DOCSTATUS_NO_MEMORY);
        return false;
    }

    const UnfinishedObject unfinished(stream, created);
    const OpenObject level(stream, created.Get());
    if (level.IsTooDeep()) return false;
    // An id of 0 isn't registered, so no later record can refer to that symbol and it may be
    // dropped if it fails.
    if (id > 0) stream.AddObject(id, created.Get());
    // The class byte is taken off the length: 10 leaves 9. The minimum keeps a length of 0 at 0,
    // where a plain subtraction would wrap around to a huge number.
    const bool isRead =
        created->ReadRecord(stream, length - std::min<uint32_t>(length, sizeof classByte));
    stream.GetPosition(&end);
    // In a framed file a failed symbol can be passed over while it stayed inside its record. With
    // a length of 40, stopping after 12 bytes is harmless for the next symbol, but 44 bytes have
    // already run into it.
    const bool isNextLost = IsUnframed(stream) ? !isRead : end - start > length;
    if (isNextLost || level.IsTooDeep()) return false;
    if (!isRead && id > 0) return false; // others refer to it
    // A plain shape without an outline is dropped even when it was read well. Other classes,
    // clipped shapes among them, are kept without one.
    if (isRead && (classByte != RECORDCLASS_SHAPE || created->GetShape())) {
        symbol = std::move(created);
    } else {
        // The symbol was registered before its body was read; left there, a later id could find a
        // symbol that is in no list.
        stream.RemoveObject(created.Get());
        stream.SetStatus(DOCSTATUS_SYMBOL_SKIPPED);
        if (!isRead) stream.SetDamaged(); // else it was written without an outline
    }
    return true;
}

bool ReadSymbol(CDocStream& stream, CSymbolRef& symbol, bool isAttached)
{
    // Cleared first, so that the caller sees null both on failure and when the symbol is left out.
    symbol.Release();
    uint32_t record = 0, length = 0;
    int32_t id = 0;
    if (!stream.BeginReadRecord(record, RECORDFRAME_SYMBOL, &length) || !stream.ReadValue(id)) {
        return false;
    }
    // The id belongs to the record's length, so its four bytes come off before the rest is handed
    // on; a length below 4 gives 0.
    const uint32_t rest = length - std::min<uint32_t>(length, sizeof id);
    return (id < 0 ? SymFindKnown(stream, id, isAttached, symbol)
                   : ReadNewSymbol(stream, id, rest, symbol)) &&
           stream.EndReadRecord(record);
}

// A count, then so many symbols. Those that had to be left out are missing from the list.
bool ReadSymbols(CSymbolList& list, CDocStream& stream, bool areAttached)
{
    uint32_t count = 0;
    if (!stream.ReadVarUInt(count)) return false;
    for (uint32_t i = 0; i < count; ++i) {
        CSymbolRef symbol;
        if (!ReadSymbol(stream, symbol, areAttached)) return false;
        if (symbol) list.AddTail(symbol.Get());
    }
    return true;
}

bool ReadAttached(std::unique_ptr<CSymbolList>& attached, CDocStream& stream)
{
    // A new list replaces an earlier one. If reading fails midway, the symbols read so far stay in
    // it.
    attached = std::make_unique<CSymbolList>();
    return ReadSymbols(*attached, stream, true);
}

} // namespace

// ---- one symbol ----

bool SymCreateFromRecord(CDocStream& stream, CSymbolRef& symbol)
{
    return ReadSymbol(stream, symbol, false);
}

// ---- the part of all symbols ----

bool CStyledObject::ReadPropertiesRecord(CDocStream& stream)
{
    return ChangeProperties().ReadRecord(stream);
}

bool CStyledObject::WritePropertiesRecord(CDocStream& stream)
{
    return properties.WriteRecord(stream);
}

bool CSymbol::ReadRecord(CDocStream& stream, uint32_t)
{
    SetState(STATE_READ, true);
    if (!ReadPropertiesRecord(stream) || !XformEntryReadRecord(transform, stream)) return false;
    if (stream.GetFormatVersion() < FORMAT_RECORDS_5) return ReadFramedParts(stream);

    uint8_t flags = 0;
    if (!stream.ReadValue(flags)) return false;
    // The second argument says that the bounds are valid, hence the negation: a set bit in the
    // file means stale.
    MarkStale(STATE_GEOMETRY_STALE, !(flags & BASE_GEOMETRY_STALE));
    MarkStale(STATE_DRAWING_STALE, !(flags & BASE_DRAWING_STALE));
    SetState(STATE_ATTACHED, flags & BASE_ATTACHED_FLAG);
    // Fields follow in this fixed order, each only if its flag allows it. With flags 0x0E, which
    // is 0x02 + 0x04 + 0x08, just the geometry rectangle is read and the other members keep their
    // values.
    return (flags & BASE_GEOMETRY_STALE || GeoRectRead(geometryBounds, stream)) &&
           (flags & BASE_DRAWING_STALE || GeoRectRead(drawingBounds, stream)) &&
           (flags & BASE_NO_ORIGIN || GeoPointRead(origin, stream)) &&
           (flags & BASE_NO_STYLE_MASK || stream.ReadValue(styleMask)) &&
           (!(flags & BASE_HAS_ATTACHED) || ReadAttached(attached, stream));
}

bool CSymbol::WriteRecord(CDocStream& stream)
{
    if (!WritePropertiesRecord(stream) || !XformEntryWriteRecord(transform, stream)) return false;
    if (stream.GetFormatVersion() < FORMAT_RECORDS_5) return WriteFramedParts(stream);

    const bool isGeometrySaved = SavesBounds(STATE_GEOMETRY_STALE);
    const bool isDrawingSaved = SavesBounds(STATE_DRAWING_STALE);
    const bool hasOrigin = !(origin == POINT{0, 0});
    const uint32_t attachedCount = attached ? attached->GetSymbolCount() : 0;
    // The conditions here must stay the same as those of the writes below, or the reader takes one
    // field for another. With both bounds saved, origin 0,0, no style mask and nothing attached
    // the byte is 0x04 + 0x08 = 0x0C.
    const auto flags =
        uint8_t((isGeometrySaved ? 0 : BASE_GEOMETRY_STALE) |
                (isDrawingSaved ? 0 : BASE_DRAWING_STALE) | (hasOrigin ? 0 : BASE_NO_ORIGIN) |
                (styleMask ? 0 : BASE_NO_STYLE_MASK) | (attachedCount > 0 ? BASE_HAS_ATTACHED : 0) |
                (stateFlags & STATE_ATTACHED ? BASE_ATTACHED_FLAG : 0));
    return stream.WriteValue(flags) && (!isGeometrySaved || GeoRectWrite(geometryBounds, stream)) &&
           (!isDrawingSaved || GeoRectWrite(drawingBounds, stream)) &&
           (!hasOrigin || GeoPointWrite(origin, stream)) &&
           (styleMask == 0 || stream.WriteValue(styleMask)) &&
           (attachedCount == 0 || WriteSymbols(*attached, stream));
}

bool CSymbol::ReadFramedParts(CDocStream& stream)
{
    // The bounds are stale unless the part has content: the body, which marks them valid, isn't
    // called for an empty record.
    const auto readBounds = [&](RECT& bounds, uint32_t staleBit) {
        MarkStale(staleBit);
        return ReadPart(stream, [&] {
            MarkStale(staleBit, true);
            return GeoRectRead(bounds, stream);
        });
    };
    // This part holds the attached flag, the style mask and the origin, in another order than the
    // newer form. Only the lowest bit of the first byte counts.
    const auto readOrigin = [&] {
        uint8_t isAttached = 0;
        if (!stream.ReadValue(isAttached)) return false;
        SetState(STATE_ATTACHED, isAttached & 1);
        return stream.ReadValue(styleMask) && GeoPointRead(origin, stream);
    };
    return readBounds(geometryBounds, STATE_GEOMETRY_STALE) &&
           readBounds(drawingBounds, STATE_DRAWING_STALE) && ReadPart(stream, readOrigin) &&
           ReadPart(stream, [&] { return ReadAttached(attached, stream); });
}

bool CSymbol::WriteFramedParts(CDocStream& stream) const
{
    const bool isAttached = stateFlags & STATE_ATTACHED;
    const uint32_t attachedCount = attached ? attached->GetSymbolCount() : 0;
    const auto writeBounds = [&](const RECT& bounds, uint32_t staleBit) {
        return WritePart(stream, !SavesBounds(staleBit),
                         [&] { return GeoRectWrite(bounds, stream); });
    };
    const auto writeOrigin = [&] {
        return stream.WriteValue(uint8_t(isAttached)) && stream.WriteValue(styleMask) &&
               GeoPointWrite(origin, stream);
    };
    // All four parts are written, empty or not. The third is empty only if origin, style mask and
    // attached flag all have nothing to say, since they share it. A count of 0 also covers a null
    // list, which is then not dereferenced.
    return writeBounds(geometryBounds, STATE_GEOMETRY_STALE) &&
           writeBounds(drawingBounds, STATE_DRAWING_STALE) &&
           WritePart(stream, origin == POINT{0, 0} && styleMask == 0 && !isAttached, writeOrigin) &&
           WritePart(stream, attachedCount == 0, [&] { return WriteSymbols(*attached, stream); });
}

// ---- lists ----

bool CSymbolList::ReadRecord(CDocStream& stream)
{
    // Newer files have the bare count and symbols without a frame around the list; older ones have
    // a part, which is empty for an empty list.
    if (stream.GetFormatVersion() >= FORMAT_RECORDS_5) return ReadSymbols(*this, stream, false);
    return ReadPart(stream, [&] { return ReadSymbols(*this, stream, false); });
}

bool CSymbolList::WriteRecord(CDocStream& stream)
{
    if (stream.GetFormatVersion() >= FORMAT_RECORDS_5) return WriteSymbols(*this, stream);
    return WritePart(stream, GetSymbolCount() == 0, [&] { return WriteSymbols(*this, stream); });
}
