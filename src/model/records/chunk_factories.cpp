// Symbols and outlines out of the chunk form. The first words of a block tell what it holds before
// the object reads it:
//
//   id    i32  below 0: the object is known, and the block is empty
//   kind  u32
//   code  u32  of the creator, for a kind with kCreatorBits
#include "model/chunks/chunk_items.h"
#include "model/records/known_object.h"
#include "model/records/symbol_chunk.h"
#include "model/symbols/group_symbol.h"
#include "model/symbols/opaque_symbols.h"
#include "model/symbols/shape_symbol.h"
#include "storage/services/hook_registry.h"

namespace
{

struct BLOCKHEAD {
    int32_t id;
    uint32_t kind;
    uint32_t code;
};

// What a host's module makes for its own kinds, or null.
template <class Class> CRefHandle<Class> CreateByCode(CChunkStream& stream, uint32_t code)
{
    const auto create = HookLookupCreator<ObjectCreator>(code);
    if (!create) return {};
    const CRefHandle<CRefObject> created(create(stream));
    return dynamic_cast<Class*>(created.Get());
}

CShapeRef NewShape(CChunkStream& stream, const BLOCKHEAD& head)
{
    switch (head.kind) {
    case CHUNKKIND_ELLIPSE:
        return SymNewShape(GEOM_ELLIPSE);
    case CHUNKKIND_LINE:
        return SymNewShape(GEOM_LINE);
    case CHUNKKIND_POLYGON:
        return SymNewShape(GEOM_POLYGON);
    case CHUNKKIND_COMPOUND:
        return SymNewShape(GEOM_COMPOUND);
    case CHUNKKIND_POLYCURVE:
        return SymNewShape(GEOM_POLYCURVE);
    case CHUNKKIND_RECT:
        return SymNewShape(GEOM_RECT);
    default:
        break;
    }
    if ((head.kind & kCreatorBits) == kCreatorBits) {
        if (CShapeRef created = CreateByCode<CShape>(stream, head.code)) return created;
    }
    return SymNewShape(GEOM_EXTENSION, SYMCHUNK_SHAPE);
}

// Null: nobody can hold what the block contains.
CSymbolRef NewSymbol(CChunkStream& stream, const BLOCKHEAD& head)
{
    switch (head.kind) {
    case CHUNKKIND_GROUP:
        return new CGroupSymbol;
    case CHUNKKIND_CLIP_GROUP:
        return new CClipGroupSymbol;
    case CHUNKKIND_SHAPE:
        return new CShapeSymbol;
    case CHUNKKIND_CLIP_SHAPE:
        return new CClipShapeSymbol;
    case CHUNKKIND_PICTURE: // these have no class yet
    case CHUNKKIND_EMBEDDED:
    case CHUNKKIND_TEXT:
    case CHUNKKIND_TEXT_G:
    case CHUNKKIND_DIMENSION_1:
    case CHUNKKIND_DIMENSION_2:
    case CHUNKKIND_DIMENSION_3:
        stream.SetIncomplete();
        return {};
    default:
        break;
    }
    if ((head.kind & kCreatorBits) == kCreatorBits) {
        if (CSymbolRef created = CreateByCode<CSymbol>(stream, head.code)) return created;
        if (head.code == HOOK_SCENE3D_CREATE_CHUNK) stream.SetIncomplete(); // no class yet
    }
    return new CExtDataSymbol(SYMCHUNK_SYMBOL);
}

// The rest of a block whose tag has been read. Success with null: nothing has the id that it names,
// or nobody can hold what it contains.
template <class Class, class New> bool ReadBlock(CChunkStream& stream, uint32_t tag,
                                                 CRefHandle<Class>& object, bool mayBeOpen,
                                                 New newObject)
{
    object.Release();
    BLOCKHEAD head;
    if (!ChunkPeek(stream, head)) return false;
    if (head.id < 0) {
        return SymFindKnown(stream, head.id, mayBeOpen, object) && stream.SkipTag(tag);
    }
    CRefHandle<Class> created = newObject(stream, head);
    if (!created) return stream.SkipTag(tag);
    const OpenObject level(stream, created.Get());
    if (level.IsTooDeep() || !created->ReadChunk(stream)) {
        stream.RemoveObject(created.Get()); // it may have its id already
        return false;
    }
    object = std::move(created);
    return true;
}

} // namespace

bool SymReadSymbolChunk(CChunkStream& stream, CSymbolRef& symbol)
{
    return ReadBlock(stream, SYMCHUNK_SYMBOL, symbol, false, NewSymbol);
}

bool SymReadAttachedChunk(CChunkStream& stream, CSymbolRef& symbol)
{
    return ReadBlock(stream, SYMCHUNK_SYMBOL, symbol, true, NewSymbol);
}

bool SymReadShapeChunk(CChunkStream& stream, CShapeRef& shape)
{
    return ReadBlock(stream, SYMCHUNK_SHAPE, shape, false, NewShape);
}
