// Unknown data as pairs of a kind and a value. In the chunk form the pairs are the stream itself; a
// record holds them one after the other:
//
//   u32 tag; var-uint twice the number of pairs; for each pair a var-uint kind and its value:
//   4 bytes, or var-uint size + 4, u32 size and bytes, or the record of an object
#include "model/extension/tagged_pair_list.h"

#include "engine/value_guard.h"
#include "model/records/symbol_record.h"
#include "storage/services/hook_registry.h"
#include "storage/stream/chunk_stream.h"

#include <algorithm>

namespace
{

constexpr int32_t kNobody = -INT32_MAX; // names no object; behind a 0 readers expect a new one

// Below 0; or 0 for an object that isn't in the stream yet, or is gone: nobody would find it.
int32_t GetKnownId(CDocStream& stream, CRefObject* object)
{
    // An object that is gone counts like one that isn't in the stream.
    if (!object) return 0;
    const int32_t id = stream.FindOrAddObject(object);
    // A number above 0 means that the search itself has just added the object. It is taken out
    // again, as nothing is written for it here: 7 ends as 0, while -7, an object already there,
    // stays -7.
    if (id > 0) stream.RemoveObject(object);
    return std::min(id, 0);
}

// Tries the kinds of objects that can write themselves as a chunk; any other object makes the
// write fail.
bool WriteObjectChunk(CChunkStream& stream, CRefObject& object)
{
    if (auto* symbol = dynamic_cast<CSymbol*>(&object)) return symbol->WriteChunk(stream);
    if (auto* shape = dynamic_cast<CShape*>(&object)) return shape->WriteChunk(stream);
    auto* list = dynamic_cast<CTaggedPairList*>(&object);
    return list && list->WriteChunk(stream, nullptr);
}

// Readers look for the end of a 3D scene behind its data, so it must not be within them.
bool HoldsSceneEnd(const std::vector<uint8_t>& scene, uint32_t tag, uint32_t blockTag)
{
    const uint32_t end[] = {tag | TAG_MARKER_END, blockTag | TAG_MARKER_END};
    const auto* const bytes = reinterpret_cast<const uint8_t*>(end);
    return std::search(scene.begin(), scene.end(), bytes, bytes + sizeof end) != scene.end();
}

} // namespace

CTaggedPairList::CTaggedPairList(const CTaggedPairList& other)
    : CRefObject(other), tag(other.tag), pairs(other.pairs)
{
    // The copied handles still lead to the other list's nested lists. Each is made unique, so that
    // a change in one copy doesn't show in the other. The flag isBeingWritten isn't copied and
    // starts as false.
    for (PAIR& pair : pairs) {
        if (pair.kind == PAIR_LIST) std::get<ListRef>(pair.value).MakeUnique();
    }
}

void CTaggedPairList::SetTag(uint32_t other)
{
    tag = other;
    pairs.clear();
}

// ---- chunk form; tagged_pair_reader.cpp reads it ----

bool CTaggedPairList::WriteChunk(CChunkStream& stream, CRefObject* owner)
{
    const ValueGuard<bool> writing(isBeingWritten);
    // True when this list is reached again while it is being written, through an object that was
    // put in place of a reference. References are then no longer expanded, which ends the circle.
    const bool isInsideItself = std::exchange(isBeingWritten, true);
    const OpenObject level(stream, this);
    if (level.IsTooDeep()) return false;
    for (size_t i = 0; i < pairs.size(); ++i) {
        CRefObject* const object = isInsideItself ? nullptr : FindToExpand(stream, i);
        if (!object) {
            if (!WritePair(stream, pairs[i], owner)) return false;
            continue;
        }
        // The object brings its own tags, which take the place of those around the reference.
        if (!stream.CountRepeated(1) || !WriteObjectChunk(stream, *object)) return false;
        // Steps over the group that the object replaced. With the begin at 4, the reference at 5
        // and the matching end at 6, i becomes 6 and the loop goes on at 7.
        const uint32_t end = std::get<uint32_t>(pairs[i].value) | TAG_MARKER_END;
        ++i;
        if (i + 1 < pairs.size() && pairs[i + 1].kind == PAIR_END &&
            std::get<uint32_t>(pairs[i + 1].value) == end) {
            ++i;
        }
    }
    return true;
}

// The chunk reader tells data from groups by these bits alone: a PAIR_TAG with TAG_MARKER would
// come back as the start of a group.
bool CTaggedPairList::HasSoundTag(uint32_t kind, uint32_t tag)
{
    switch (kind) {
    case PAIR_BEGIN:
        return tag & TAG_MARKER && !(tag & TAG_MARKER_END);
    case PAIR_END:
        return tag & TAG_MARKER && tag & TAG_MARKER_END;
    case PAIR_TAG:
        return !(tag & TAG_MARKER);
    default:
        return true;
    }
}

uint32_t CTaggedPairList::GetKindBehind(uint32_t kind, uint32_t number, uint32_t openGroups)
{
    switch (kind) {
    case PAIR_BEGIN:
        if (!TagHasValue(number)) return PAIR_ANY;
        return number & TAG_MARKER_ID ? PAIR_ID : PAIR_VALUE;
    case PAIR_VALUE:
        // Two open groups are the block itself and one group directly in it. Only there may the
        // data of a scene follow the value without a length.
        return openGroups == 2 && number == HOOK_SCENE3D_CREATE_CHUNK ? PAIR_PLAIN_DATA : PAIR_ANY;
    case PAIR_TAG:
        return PAIR_DATA;
    default:
        return PAIR_ANY;
    }
}

// Walks the pairs as a reader would, with the number of open groups and the kind that is due next.
// It is asked before a write, since pairs from a record can come in any order.
bool CTaggedPairList::IsBlock(uint32_t blockTag) const
{
    uint32_t openGroups = 0, lastBegin = 0, due = PAIR_ANY;
    for (const PAIR& pair : pairs) {
        const uint32_t kind = pair.kind == PAIR_REFERENCE ? PAIR_ID : pair.kind;
        const auto* const value = std::get_if<uint32_t>(&pair.value);
        const uint32_t number = value ? *value : 0;
        const bool belongsToLast =
            kind == PAIR_ID || kind == PAIR_VALUE || kind == PAIR_DATA || kind == PAIR_PLAIN_DATA;
        // Dependent kinds must come exactly when due, and others only when nothing is due. Behind
        // a PAIR_TAG only PAIR_DATA passes; a PAIR_DATA without its tag fails, as PAIR_ANY is due
        // then.
        if ((belongsToLast ? kind : PAIR_ANY) != due || !HasSoundTag(kind, number)) return false;
        if (openGroups == 0 && (kind != PAIR_BEGIN || number != blockTag)) return false;
        due = GetKindBehind(kind, number, openGroups);
        if (kind == PAIR_BEGIN) {
            lastBegin = number;
            ++openGroups;
        } else if (kind == PAIR_END && --openGroups == 0) {
            // The end that closes the outermost group must fit the block's tag and be the last
            // pair, or the rest would stand outside the block.
            return number == (blockTag | TAG_MARKER_END) && &pair == &pairs.back();
        } else if (kind == PAIR_LIST) {
            const CTaggedPairList& list = *std::get<ListRef>(pair.value);
            if (!list.IsBlock(list.tag)) return false;
        } else if (kind == PAIR_PLAIN_DATA) {
            if (HoldsSceneEnd(std::get<Bytes>(pair.value), lastBegin, blockTag)) return false;
        }
    }
    // The list is empty, or a group is still open at its end.
    return false;
}

// The object to which the pair's group refers, when the stream doesn't have it yet.
CRefObject* CTaggedPairList::FindToExpand(CChunkStream& stream, size_t index) const
{
    if (pairs[index].kind != PAIR_BEGIN || index + 1 == pairs.size()) return nullptr;
    const auto* const reference = std::get_if<CWeakRef>(&pairs[index + 1].value);
    CRefObject* const object = reference ? reference->Get() : nullptr;
    // Only 0 calls for the object itself; below 0 the stream has it, and the reference is enough.
    return object && GetKnownId(stream, object) == 0 ? object : nullptr;
}

bool CTaggedPairList::WritePair(CChunkStream& stream, const PAIR& pair, CRefObject* owner)
{
    switch (pair.kind) {
    case PAIR_ID: {
        const bool isShared = std::get<uint32_t>(pair.value) != 0;
        const int32_t id = isShared ? stream.FindOrAddObject(owner ? owner : this) : 0;
        // A new object gives its number, such as 7. One that is already there gives -7, which is
        // written as 0, because readers take a number below 0 for a reference without data.
        return stream.WriteValue(std::max(id, 0));
    }
    case PAIR_REFERENCE: {
        const int32_t id = GetKnownId(stream, std::get<CWeakRef>(pair.value).Get());
        return stream.WriteValue(id < 0 ? id : kNobody);
    }
    case PAIR_DATA:
    case PAIR_PLAIN_DATA: {
        const Bytes& bytes = std::get<Bytes>(pair.value);
        const auto size = uint32_t(bytes.size());
        return (pair.kind == PAIR_PLAIN_DATA || stream.WriteValue(size)) &&
               stream.Write(bytes.data(), size);
    }
    case PAIR_SHAPE:
        return std::get<CShapeRef>(pair.value)->WriteChunk(stream);
    case PAIR_SYMBOL:
        return std::get<CSymbolRef>(pair.value)->WriteChunk(stream);
    case PAIR_LIST:
        return std::get<ListRef>(pair.value)->WriteChunk(stream, nullptr);
    default:
        return stream.WriteValue(std::get<uint32_t>(pair.value));
    }
}

// ---- record form ----

bool CTaggedPairList::ReadRecord(CDocStream& stream)
{
    uint32_t record = 0, entries = 0, kind = 0;
    const OpenObject level(stream, this);
    if (level.IsTooDeep() || !stream.BeginReadRecord(record, RECORDFRAME_PART) ||
        !stream.ReadValue(tag) || !stream.ReadVarUInt(entries)) {
        return false;
    }
    pairs.clear();
    // The stored count is twice the number of pairs, so 6 stands for three.
    for (uint32_t left = entries / 2; left > 0; --left) {
        if (!stream.ReadVarUInt(kind) || !ReadPair(stream, kind)) return false;
    }
    return stream.EndReadRecord(record);
}

bool CTaggedPairList::WriteRecord(CDocStream& stream)
{
    uint32_t record = 0;
    const OpenObject level(stream, this);
    if (level.IsTooDeep() || !stream.BeginWriteRecord(record, RECORDFRAME_PART) ||
        !stream.WriteValue(tag) || !stream.WriteVarUInt(uint32_t(pairs.size() * 2))) {
        return false;
    }
    for (const PAIR& pair : pairs) {
        if (!stream.WriteVarUInt(pair.kind) || !WritePair(stream, pair)) return false;
    }
    return stream.EndWriteRecord(record);
}

bool CTaggedPairList::ReadPair(CDocStream& stream, uint32_t kind)
{
    uint32_t value = 0;
    switch (kind) {
    case PAIR_BEGIN:
    case PAIR_END:
    case PAIR_ID:
    case PAIR_TAG:
    case PAIR_VALUE:
        if (!stream.ReadValue(value)) return false;
        pairs.push_back({kind, value});
        return true;
    case PAIR_REFERENCE:
        if (!stream.ReadValue(value)) return false;
        // A weak reference, so that the list doesn't keep the object alive. The number is signed,
        // as objects already read have numbers below 0.
        pairs.push_back({kind, CWeakRef(stream.GetObject(int32_t(value)))});
        return true;
    case PAIR_DATA:
    case PAIR_PLAIN_DATA: {
        Bytes bytes;
        uint32_t blockSize = 0;
        if (!stream.ReadVarUInt(blockSize) || !stream.ReadValue(value)) return false;
        // The outer size includes the four bytes of the inner one: 10 bytes of data are stored as
        // 14 and 10. The first test keeps the subtraction from wrapping around.
        if (blockSize < sizeof value || value != blockSize - sizeof value) return false;
        if (!stream.ReadBytes(value, bytes)) return false;
        pairs.push_back({kind, std::move(bytes)});
        return true;
    }
    case PAIR_SHAPE: {
        CShapeRef shape;
        if (!SymCreateShapeFromRecord(stream, shape)) return false;
        // A shape may be read without fault and still be null. Its pair is dropped, but it has
        // used up one of the counted entries.
        if (shape) pairs.push_back({kind, std::move(shape)});
        return true;
    }
    case PAIR_SYMBOL: {
        CSymbolRef symbol;
        if (!SymCreateFromRecord(stream, symbol)) return false;
        if (symbol) pairs.push_back({kind, std::move(symbol)});
        return true;
    }
    case PAIR_LIST: {
        // Tag 0 is only a start; ReadRecord puts the stored one in its place.
        const ListRef list(new CTaggedPairList(0));
        if (!list->ReadRecord(stream)) return false;
        pairs.push_back({kind, list});
        return true;
    }
    default:
        // The length of an unknown kind can't be told, so the pairs behind it couldn't be found.
        return false;
    }
}

bool CTaggedPairList::WritePair(CDocStream& stream, const PAIR& pair)
{
    switch (pair.kind) {
    case PAIR_REFERENCE:
        // A missing object is plainly 0 here, not kNobody: the kind in front already says that a
        // reference follows.
        return stream.WriteValue(GetKnownId(stream, std::get<CWeakRef>(pair.value).Get()));
    case PAIR_DATA:
    case PAIR_PLAIN_DATA: {
        const Bytes& bytes = std::get<Bytes>(pair.value);
        const auto size = uint32_t(bytes.size());
        return stream.WriteVarUInt(uint32_t(size + sizeof size)) && stream.WriteValue(size) &&
               stream.Write(bytes.data(), size);
    }
    case PAIR_SHAPE:
        return std::get<CShapeRef>(pair.value)->WriteRecord(stream);
    case PAIR_SYMBOL:
        return std::get<CSymbolRef>(pair.value)->WriteRecord(stream);
    case PAIR_LIST:
        return std::get<ListRef>(pair.value)->WriteRecord(stream);
    default:
        return stream.WriteValue(std::get<uint32_t>(pair.value));
    }
}
