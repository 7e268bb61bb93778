// Symbols and outlines out of the chunk form. The first words of a block tell what it holds before
// the object reads it:
//
//   id    i32  below 0: the object is known, and the block is empty
//   kind  u32
//   code  u32  of the creator, for a kind with kCreatorBits
#include "model/extension/extension_shape.h"
#include "model/records/chunk_items.h"
#include "model/records/known_object.h"
#include "model/records/symbol_chunk.h"
#include "model/symbol_classes.h"
#include "model/symbols/group_symbol.h"
#include "model/symbols/opaque_symbols.h"
#include "storage/services/hook_registry.h"

namespace
{

struct BLOCKHEAD {
    int32_t id;
    uint32_t kind;
    uint32_t code;

    bool NamesCreator() const { return (kind & kCreatorBits) == kCreatorBits; }
    // Kinds of other makers name their creators. Any other that nobody knows has a wrong bit, and
    // behind one that seems to have a creator a tag follows.
    bool IsDamaged() const { return !NamesCreator() || code & TAG_MARKER; }
};

// What a host's module makes for its own kinds, or null.
template <class Class> CRefHandle<Class> CreateByCode(CChunkStream& stream, uint32_t code)
{
    const auto create = HookLookupCreator<ObjectCreator>(code);
    if (!create) return {};
    return RefAs<Class>(create(stream));
}

CShapeRef NewShape(CChunkStream& stream, const BLOCKHEAD& head)
{
    if (const SHAPECLASS* const known = SymFindChunkShape(head.kind)) return known->create();
    if (head.NamesCreator()) {
        if (CShapeRef created = CreateByCode<CShape>(stream, head.code)) return created;
    }
    if (head.IsDamaged()) stream.SetDamaged();
    return MakeRef<CExtDataShape>(SYMCHUNK_SHAPE);
}

// Null: nobody can hold what the block contains.
CSymbolRef NewSymbol(CChunkStream& stream, const BLOCKHEAD& head)
{
    if (head.kind == CHUNKKIND_EMBEDDED) { // a host may bring a class of its own
        if (CSymbolRef created = CreateByCode<CSymbol>(stream, HOOK_EMBEDDED_CREATE_CHUNK)) {
            return created;
        }
    }
    if (const SYMBOLCLASS* const known = SymFindChunkClass(head.kind)) {
        CSymbolRef created = known->create ? known->create() : nullptr;
        if (!created) stream.SetIncomplete();
        return created;
    }
    if (head.NamesCreator()) {
        if (CSymbolRef created = CreateByCode<CSymbol>(stream, head.code)) return created;
    }
    if (head.IsDamaged()) stream.SetDamaged();
    return MakeRef<CExtDataSymbol>(SYMCHUNK_SYMBOL);
}

bool HoldsSymbols(const CRefObject& object)
{
    const auto* const group = dynamic_cast<const CGroupSymbol*>(&object);
    return group && group->children.GetCount() > 0;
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
    const UnfinishedObject unfinished(stream, created);
    const OpenObject level(stream, created.Get());
    if (level.IsTooDeep() || !created->ReadChunk(stream)) {
        stream.RemoveObject(created.Get());                      // it may have its id already
        if (HoldsSymbols(*created)) object = std::move(created); // all before the fault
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
