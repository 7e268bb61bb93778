// Unknown data out of the chunk form, one tag after the other. A tag without TAG_MARKER brings a
// length and so many bytes; others begin and end groups, which may hold objects that are known.
#include "model/extension/tagged_pair_list.h"
#include "model/records/chunk_items.h"
#include "model/records/symbol_chunk.h"
#include "storage/services/hook_registry.h"

namespace
{

// What contents of embedded objects do in their own way.
enum CONTENTTAG : uint32_t {
    CONTENT_FIXED = 0xC0001150,  // an id and 104 bytes
    CONTENT_TOGGLE = 0xC0001F01, // begins a group, and ends it
    CONTENT_DATA = 0x80000346,   // looks like a marker, but brings data
    CONTENT_VALUE = 0xC000103C,  // brings a value and data when kContentValue follows
    CONTENT_OUTER = 0xC0000094   // has no id when CONTENT_VALUE follows
};
constexpr uint32_t kContentValue = 0x0000103C;
constexpr uint32_t kFixedSize = 104;

struct MISSTATEDSIZE {
    uint32_t tag, stored, real;
};
constexpr MISSTATEDSIZE kMisstatedSizes[] = {{0x1000, 20, 38}, {0x1070, 0, 28}};

} // namespace

class CTaggedPairReader
{
public:
    CTaggedPairReader(CTaggedPairList& list, CChunkStream& stream, CRefObject* owner,
                      bool isContent)
        : list(list), stream(stream), owner(owner ? owner : &list), isContent(isContent)
    {
    }

    bool Read();

private:
    using List = CTaggedPairList;

    bool PeekIs(uint32_t value) const;
    bool IsData(uint32_t tag) const;
    bool IsEnd(uint32_t tag) const;
    bool HasId(uint32_t tag) const;
    bool HasValue(uint32_t tag) const;

    bool ReadId();
    bool ReadFixed();
    bool ReadData(uint32_t tag);
    bool ReadItem(uint32_t tag);
    template <class Object, class Reader> bool ReadObject(uint32_t kind, Reader read);
    bool ReadReference(uint32_t tag);
    bool ReadList(uint32_t tag);
    bool ReadMarker(uint32_t tag);
    bool ReadScene(uint32_t tag);
    template <class Value> void Add(uint32_t kind, Value value)
    {
        list.pairs.push_back({kind, std::move(value)});
    }

    CTaggedPairList& list;
    CChunkStream& stream;
    CRefObject* const owner;
    const bool isContent;
    int openMarkers = 0;
};

// ---- the form of a tag ----

bool CTaggedPairReader::PeekIs(uint32_t value) const
{
    uint32_t next = 0;
    return ChunkPeek(stream, next) && next == value;
}

bool CTaggedPairReader::IsData(uint32_t tag) const
{
    if (!(tag & TAG_MARKER)) return true;
    return isContent && (tag == CONTENT_DATA || (tag == CONTENT_VALUE && PeekIs(kContentValue)));
}

bool CTaggedPairReader::IsEnd(uint32_t tag) const
{
    return tag & TAG_MARKER_END && !(isContent && tag == CONTENT_TOGGLE);
}

bool CTaggedPairReader::HasId(uint32_t tag) const
{
    if (IsEnd(tag) || !(tag & TAG_MARKER_ID)) return false;
    return !(isContent && tag == CONTENT_OUTER && PeekIs(CONTENT_VALUE));
}

bool CTaggedPairReader::HasValue(uint32_t tag) const
{
    return TagHasValue(tag) && !(isContent && tag == CONTENT_OUTER);
}

// ---- a whole list, whose tag has been read ----

bool CTaggedPairReader::Read()
{
    uint32_t tag = list.tag;
    int32_t id = 0;
    if (isContent && tag == CONTENT_FIXED && ChunkPeek(stream, id) && id >= 0) return ReadFixed();
    if (IsData(tag)) return ReadData(tag);
    if (HasId(tag)) {
        Add(List::PAIR_BEGIN, tag);
        if (!ReadId() || !stream.ReadValue(tag)) return false;
    }
    for (;;) {
        if (tag == (list.tag | TAG_MARKER_END) && openMarkers <= 1) {
            Add(List::PAIR_END, tag);
            return true;
        }
        if (!ReadItem(tag) || !stream.ReadValue(tag)) return false;
    }
}

bool CTaggedPairReader::ReadId()
{
    int32_t id = 0;
    if (!stream.ReadValue(id)) return false;
    if (id < 0) {
        Add(List::PAIR_REFERENCE, CWeakRef(stream.GetObject(id)));
        return true;
    }
    Add(List::PAIR_ID, uint32_t(id));
    if (id > 0) stream.AddObject(id, owner);
    return true;
}

bool CTaggedPairReader::ReadFixed()
{
    std::vector<uint8_t> bytes;
    uint32_t end = 0;
    Add(List::PAIR_BEGIN, list.tag);
    if (!ReadId() || !stream.ReadBytes(kFixedSize, bytes) || !stream.ReadValue(end)) {
        return false;
    }
    Add(List::PAIR_PLAIN_DATA, std::move(bytes));
    Add(List::PAIR_END, end);
    return end == (list.tag | TAG_MARKER_END);
}

bool CTaggedPairReader::ReadData(uint32_t tag)
{
    Add(List::PAIR_TAG, tag);
    uint32_t size = 0;
    if (tag == CONTENT_VALUE) {
        uint32_t value = 0;
        if (!stream.ReadValue(value)) return false;
        Add(List::PAIR_VALUE, value);
    }
    if (!stream.ReadValue(size)) return false;
    if (!isContent) size += stream.PeekOverhang(tag, size);
    for (const MISSTATEDSIZE& known : kMisstatedSizes) {
        if (isContent && tag == known.tag && size == known.stored) size = known.real;
    }
    std::vector<uint8_t> bytes;
    if (!stream.ReadBytes(size, bytes)) return false;
    Add(List::PAIR_DATA, std::move(bytes));
    return true;
}

// ---- what a group holds ----

bool CTaggedPairReader::ReadItem(uint32_t tag)
{
    if (IsData(tag)) return ReadData(tag);
    if (IsEnd(tag)) {
        Add(List::PAIR_END, tag);
        --openMarkers;
        return true;
    }
    if (tag == SYMCHUNK_SYMBOL) return ReadObject<CSymbol>(List::PAIR_SYMBOL, SymReadSymbolChunk);
    if (tag == SYMCHUNK_SHAPE) return ReadObject<CShape>(List::PAIR_SHAPE, SymReadShapeChunk);
    if (!HasId(tag)) return ReadMarker(tag);
    int32_t id = 0;
    if (!ChunkPeek(stream, id)) return false;
    return id < 0 ? ReadReference(tag) : ReadList(tag);
}

// An object that can't be read is left out, and what follows it may still be sound; but a content
// is useless without it.
template <class Object, class Reader> bool CTaggedPairReader::ReadObject(uint32_t kind, Reader read)
{
    CRefHandle<Object> object;
    if (!read(stream, object)) return !isContent && !stream.IsOvergrown();
    if (object) Add(kind, std::move(object));
    return true;
}

bool CTaggedPairReader::ReadReference(uint32_t tag)
{
    Add(List::PAIR_BEGIN, tag);
    if (!ReadId()) return false;
    if (tag != CONTENT_TOGGLE || !isContent || !PeekIs(tag)) return true;
    Add(List::PAIR_END, tag);
    return stream.ReadValue(tag);
}

bool CTaggedPairReader::ReadList(uint32_t tag)
{
    const CTaggedPairList::ListRef nested(new CTaggedPairList(tag));
    const OpenObject level(stream, nested.Get());
    if (level.IsTooDeep()) return false;
    if (CTaggedPairReader(*nested, stream, nullptr, isContent).Read()) {
        Add(List::PAIR_LIST, nested);
        return true;
    }
    stream.RemoveObject(nested.Get()); // it may have its id already
    return !isContent && !level.IsTooDeep();
}

bool CTaggedPairReader::ReadMarker(uint32_t tag)
{
    Add(List::PAIR_BEGIN, tag);
    ++openMarkers;
    uint32_t value = 0;
    if (!HasValue(tag)) return true;
    if (!stream.ReadValue(value)) return false;
    Add(List::PAIR_VALUE, value);
    const bool isScene = !isContent && openMarkers == 1 && value == HOOK_SCENE3D_CREATE_CHUNK;
    return !isScene || ReadScene(tag);
}

// The data of a 3D scene tell wrong lengths; only the end of the block can be relied on.
bool CTaggedPairReader::ReadScene(uint32_t tag)
{
    const uint32_t end[] = {tag | TAG_MARKER_END, list.tag | TAG_MARKER_END};
    std::vector<uint8_t> bytes;
    for (;;) {
        const uint8_t* const next = stream.Peek(sizeof end);
        if (!next) return false;
        if (std::memcmp(next, end, sizeof end) == 0) break;
        bytes.push_back(*next);
        stream.Skip(1);
    }
    Add(List::PAIR_PLAIN_DATA, std::move(bytes));
    return true;
}

// ---- the list's two readers ----

bool CTaggedPairList::ReadChunk(CChunkStream& stream, CRefObject* owner)
{
    pairs.clear();
    return CTaggedPairReader(*this, stream, owner, false).Read();
}

bool CTaggedPairList::ReadContentChunk(CChunkStream& stream, CRefObject* owner)
{
    pairs.clear();
    return CTaggedPairReader(*this, stream, owner, true).Read();
}
