// The chunk form of what all symbols have in common.
//
//   0xC0000050, i32 id   0 not shared, above 0 the first one, below 0 one that was read before
//     tag of the kind    what is between the kind's tags is there for an id of 0 or above only
//       base part        0x80000052: properties, transform, bounds, attached symbols
//       items of the kind
//     tag of the kind + 1
//   0xC0000051
#include "model/records/symbol_chunk.h"

#include "model/lists/symbol_list.h"
#include "model/records/chunk_items.h"
#include "model/records/typed_value.h"
#include "model/records/written_objects.h"

namespace
{

// Stores symbols as nested groups: a block with an id, in it the group of the kind, and in that
// the base part beside the kind's own items. The object functions handle the id, the nesting level
// and the tags; the symbol functions wrap the callbacks they hand on, so that the base part is
// handled along with the kind's items. The base part may hold a list of attached symbols, which
// are whole blocks again, so reading and writing recurse. An object's id is made known before its
// body is read, since symbols inside may refer to it.
enum BASETAG : uint32_t {
    TAG_PROPERTY_SET = PROPSET_BEGIN,
    TAG_ORIGIN = 80,          // i32 x, i32 y, u32 style mask, u16 attached flag
    TAG_GEOMETRY_BOUNDS = 81, // an older version wrote it
    TAG_DRAWING_BOUNDS = 82
};
// 4 + 4 + 4 + 2 bytes. ChunkReadFixed passes over a shorter value and skips the surplus of a
// longer one: the last 2 bytes of 16.
constexpr uint32_t kOriginSize = 14;

// The symbols of a list between the tags of its group.

bool ReadBlocks(CChunkStream& stream, uint32_t groupTag, CSymbolList& list,
                bool (*readSymbol)(CChunkStream&, CSymbolRef&))
{
    return ChunkReadGroup(stream, groupTag, [&](uint32_t tag) {
        CSymbolRef symbol;
        if (tag != SYMCHUNK_SYMBOL) return ChunkSkipUnknown(stream, tag);
        const bool isRead = readSymbol(stream, symbol);
        // Done before the result is returned, so that what was read of a symbol is kept even if
        // reading fails here. Null with success adds nothing.
        if (symbol) list.AddTail(symbol.Get());
        return isRead;
    });
}

bool WriteBlocks(CChunkStream& stream, uint32_t groupTag, const CSymbolList& list)
{
    return ChunkWriteGroup(stream, groupTag, [&] {
        const CWrittenObjects written;
        for (CSymbol& symbol : list) {
            // A failure leaves the group without its end tag, and each caller up the chain fails
            // as well.
            if (!symbol.WriteChunk(stream) || !written.GoOn()) return false;
        }
        return true;
    });
}

} // namespace

// ---- the block around each kind ----

bool SymReadObjectBlock(CChunkStream& stream, CRefObject& object, uint32_t blockTag, uint32_t kind,
                        FunctionRef<bool(uint32_t tag)> item, uint32_t endTag)
{
    int32_t id = 0;
    if (!stream.ReadValue(id)) return false;
    // Has to come before the body, where an attached symbol may name this very id. An id of 0 is
    // not shared and isn't added.
    if (id > 0) stream.AddObject(id, &object);
    bool hasBody = false;
    return ChunkReadGroup(stream, blockTag, [&](uint32_t tag) {
        if (tag != kind) return ChunkSkipUnknown(stream, tag);
        // The exchange gives false for the first body and true from then on, so a second one is
        // skipped instead of being read over the first.
        if (std::exchange(hasBody, true)) return stream.SkipTag(tag);
        // The given endTag closes the kind's group only; the block around it ends with blockTag
        // and the end bit.
        return ChunkReadGroup(stream, kind, item, endTag);
    });
}

bool SymWriteObjectBlock(CChunkStream& stream, CRefObject& object, uint32_t blockTag, uint32_t kind,
                         FunctionRef<bool()> body, uint32_t endTag)
{
    const int32_t id = stream.GetIdToWrite(&object);
    // A reference to an object that was written before opens no level, as nothing is nested in it.
    // The level stays open until the function returns, and so covers the body.
    const OpenObject level(stream, id < 0 ? nullptr : &object);
    // Depth is checked before the first tag, so an object that lies too deep leaves no
    // half-written block. For a negative id the kind's tags are still written, with nothing
    // between them.
    return !level.IsTooDeep() && stream.WriteValue(blockTag) && stream.WriteValue(id) &&
           ChunkWriteGroup(
               stream, kind, [&] { return id < 0 || body(); }, endTag) &&
           stream.WriteValue(blockTag + 1);
}

bool SymReadSymbolBlock(CChunkStream& stream, CSymbol& symbol, uint32_t kind,
                        FunctionRef<bool(uint32_t tag)> item, uint32_t endTag)
{
    const auto readItem = [&](uint32_t tag) {
        // The qualified call reads the base part alone; a call through the kind's own ReadChunk
        // would lead back here.
        return tag == SYMCHUNK_BASE ? symbol.CSymbol::ReadChunk(stream) : item(tag);
    };
    return SymReadObjectBlock(stream, symbol, SYMCHUNK_SYMBOL, kind, readItem, endTag);
}

bool SymWriteSymbolBlock(CChunkStream& stream, CSymbol& symbol, uint32_t kind,
                         FunctionRef<bool()> body, uint32_t endTag)
{
    // The base part goes first, and since this runs as the block's body, a repeated symbol gets
    // neither part.
    const auto writeBody = [&] { return symbol.CSymbol::WriteChunk(stream) && body(); };
    return SymWriteObjectBlock(stream, symbol, SYMCHUNK_SYMBOL, kind, writeBody, endTag);
}

// ---- the part of all symbols ----

bool CStyledObject::ReadPropertiesChunk(CChunkStream& stream)
{
    return ChunkReadGroup(stream, SYMCHUNK_PROPERTIES, [&](uint32_t tag) {
        // ChangeProperties is called only when a property set is there, so an empty group leaves
        // the properties alone.
        return tag == TAG_PROPERTY_SET ? ChangeProperties().ReadChunk(stream)
                                       : ChunkSkipUnknown(stream, tag);
    });
}

bool CStyledObject::WritePropertiesChunk(CChunkStream& stream)
{
    return ChunkWriteGroup(stream, SYMCHUNK_PROPERTIES,
                           [&] { return properties.WriteChunk(stream); });
}

bool CSymbol::ReadChunk(CChunkStream& stream)
{
    const auto readBounds = [&](RECT& bounds, uint32_t staleBit) {
        // The state is changed inside the body, so a value that is too short touches neither the
        // state nor the bounds.
        return ChunkReadFixed(stream, sizeof bounds, [&] {
            MarkStale(staleBit, true);
            return stream.ReadValue(bounds);
        });
    };
    const auto readOrigin = [&] {
        uint16_t isAttached = 0;
        if (!stream.ReadValue(origin) || !stream.ReadValue(styleMask) ||
            !stream.ReadValue(isAttached)) {
            return false;
        }
        // Only the lowest bit counts: 1 and 3 mean attached, 0 and 2 don't.
        SetState(STATE_ATTACHED, isAttached & 1);
        return true;
    };
    SetState(STATE_READ, true);
    SetState(STATE_ATTACHED, true); // TAG_ORIGIN is missing when it would say only that
    return ChunkReadGroup(stream, SYMCHUNK_BASE, [&](uint32_t tag) {
        switch (tag) {
        case SYMCHUNK_PROPERTIES:
            return ReadPropertiesChunk(stream);
        case RECVALUE_TRANSFORM:
            return RecReadTypedValue(stream, transform);
        case TAG_ORIGIN:
            return ChunkReadFixed(stream, kOriginSize, readOrigin);
        case TAG_GEOMETRY_BOUNDS:
            return readBounds(geometryBounds, STATE_GEOMETRY_STALE);
        case TAG_DRAWING_BOUNDS:
            return readBounds(drawingBounds, STATE_DRAWING_STALE);
        case SYMCHUNK_ATTACHED:
            // The list is in place before its symbols are read, so those that came before a
            // failure stay with the symbol. A second group of this kind replaces the first.
            attached = std::make_unique<CSymbolList>();
            return ReadBlocks(stream, SYMCHUNK_ATTACHED, *attached, SymReadAttachedChunk);
        default:
            return ChunkSkipUnknown(stream, tag);
        }
    });
}

bool CSymbol::WriteChunk(CChunkStream& stream)
{
    const bool isAttached = stateFlags & STATE_ATTACHED;
    // Left out only for origin (0, 0), style mask 0 and an attached symbol. One that isn't
    // attached needs the item even if all else is 0, because ReadChunk presumes attached.
    const bool hasOrigin = !(origin == POINT{0, 0}) || styleMask != 0 || !isAttached;
    const auto writeOrigin = [&] {
        return stream.WriteValue(origin) && stream.WriteValue(styleMask) &&
               stream.WriteValue(uint16_t(isAttached));
    };
    // An empty list is written like a missing one, so reading it back makes no list.
    const bool hasAttached = attached && attached->begin() != attached->end();
    return ChunkWriteGroup(stream, SYMCHUNK_BASE, [&] {
        return WritePropertiesChunk(stream) && RecWriteTypedValue(stream, transform) &&
               (!hasOrigin || ChunkWriteSized(stream, TAG_ORIGIN, kOriginSize, writeOrigin)) &&
               (!SavesBounds(STATE_DRAWING_STALE) ||
                ChunkWriteSized(stream, TAG_DRAWING_BOUNDS, sizeof drawingBounds,
                                [&] { return stream.WriteValue(drawingBounds); })) &&
               (!hasAttached || WriteBlocks(stream, SYMCHUNK_ATTACHED, *attached));
    });
}

// ---- lists ----

bool CSymbolList::ReadChunk(CChunkStream& stream)
{
    // The begin tag has to be read already, though WriteChunk writes it itself. Symbols are added
    // behind those that the list has.
    return ReadBlocks(stream, SYMCHUNK_LIST, *this, SymReadSymbolChunk);
}

bool CSymbolList::WriteChunk(CChunkStream& stream)
{
    return WriteBlocks(stream, SYMCHUNK_LIST, *this);
}
