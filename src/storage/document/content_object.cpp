// Contents kept as bytes, the properties of all others, and the list that owns them.
#include "storage/document/content_object.h"

#include "storage/stream/chunk_stream.h"
#include "storage/stream/format_versions.h"
#include "storage/stream/record_stream.h"

#include <algorithm>
#include <new>
#include <utility>

namespace
{

constexpr uint32_t kLongestPlain = 0x3FFFFFFF; // which holds no more
constexpr uint32_t kTypeSize = sizeof(FOURCC); // before the data of a list
constexpr uint32_t kPropertiesBegin = 0x80000000, kPropertiesEnd = 0x80000001;

struct FreeBlock {
    using pointer = HGLOBAL;
    void operator()(HGLOBAL block) const { GlobalFree(block); }
};
using BlockHandle = std::unique_ptr<HGLOBAL, FreeBlock>;

} // namespace

CContentObject::CContentObject(uint32_t kind) : kind(kind) {}

CContentObject::CContentObject(const CContentObject& other)
    : properties(other.properties), kind(other.kind), tag(other.tag), recordForm(other.recordForm)
{
    const std::span<const uint8_t> bytes = other.GetData();
    FillData(uint32_t(bytes.size()), [from = bytes.data()](uint8_t* out, uint32_t part) mutable {
        std::copy_n(from, part, out);
        from += part;
        return true;
    });
}

std::unique_ptr<CContentObject> CContentObject::Clone() const
{
    return std::make_unique<CContentObject>(*this);
}

// Memory grows with the bytes that really arrive, and a large block is never there twice.
template <class Read> bool CContentObject::FillData(uint32_t wanted, Read read)
{
    constexpr uint32_t kPart = 65536;
    constexpr uint64_t kFirstRoom = 1 << 20;
    data.reset();
    size = 0;
    for (uint32_t room = 0; size < wanted;) {
        if (size == room) {
            room = uint32_t(std::min<uint64_t>(wanted, std::max(uint64_t{room} * 2, kFirstRoom)));
            auto* const grown = static_cast<uint8_t*>(std::realloc(data.get(), room));
            if (!grown) throw std::bad_alloc();
            data.release();
            data.reset(grown);
        }
        const uint32_t part = std::min(kPart, room - size);
        if (!read(data.get() + size, part)) {
            data.reset();
            size = 0;
            return false;
        }
        size += part;
    }
    return true;
}

bool CContentObject::ReadRecord(CRecordStream& stream, FOURCC newTag)
{
    tag = newTag;
    recordForm = stream.GetRecordForm();
    uint32_t record, length;
    return stream.BeginReadRecord(record, RECORDFRAME_CONTENT, &length) &&
           FillData(length, [&](void* out, uint32_t part) { return stream.Read(out, part); }) &&
           stream.EndReadRecord(record);
}

// Bytes that another form would misread go on as bytes that nobody understands.
bool CContentObject::WriteRecord(CRecordStream& stream)
{
    const bool isReadable = recordForm != 0 && recordForm == stream.GetRecordForm();
    if (!stream.WriteValue(uint8_t(isReadable ? kind : CONTENT_RAW))) return false;
    if (stream.GetFormatVersion() < FORMAT_RECORDS_5) {
        return size <= kLongestPlain && stream.WriteVarUInt(size) && stream.Write(data.get(), size);
    }
    uint32_t record;
    return stream.BeginWriteRecord(record, RECORDFRAME_CONTENT) && stream.Write(data.get(), size) &&
           stream.EndWriteRecord(record);
}

// The whole list behind its type, as it stands in the file: the chunks in it are none of ours. The
// stream cuts a list that is longer than the file; here the size before its data tells of it.
bool CContentObject::ReadChunk(CChunkStream& stream, FOURCC newTag)
{
    tag = newTag;
    HMMIO file = stream.GetFile();
    uint32_t offset, length, stored;
    if (!stream.GetChunkExtent(offset, length) ||
        mmioSeek(file, int64_t{offset} - int64_t{sizeof stored}, FILE_BEGIN) < 0 ||
        mmioRead(file, &stored, sizeof stored) != sizeof stored || stored != length) {
        return false;
    }
    mmioSeek(file, kTypeSize, FILE_CURRENT);
    return FillData(length - kTypeSize, [&](void* out, uint32_t part) {
        return mmioRead(file, out, int32_t(part)) == int32_t(part);
    });
}

bool CContentObject::WriteChunk(CChunkStream& stream)
{
    constexpr uint32_t kPart = 1 << 30; // sizes are signed there
    bool isList = true;
    FOURCC id = tag;
    if (stream.Descend(isList, id) != CHUNK_ENTERED) return false;
    for (std::span<const uint8_t> left = GetData(); !left.empty();) {
        const auto part = int32_t(std::min<size_t>(left.size(), kPart));
        if (mmioWrite(stream.GetFile(), left.data(), part) != part) {
            stream.SetStatus(DOCSTATUS_WRITE_FAILED);
            return false;
        }
        left = left.subspan(size_t(part));
    }
    return true;
}

// Contents of a deflated file make no sense here. But no wrong bit gets past its checksum.
bool CContentObject::ReadAgain(CContentObject& reader)
{
    HGLOBAL written = nullptr;
    if (recordForm != 0) {
        CRecordStream copy(RECORD_MEMORY | RECORD_RAW_BODY, {}, recordForm), stream(RECORD_MEMORY);
        std::string noPath;
        uint8_t code;
        if (copy.Create(noPath) != 0 || !WriteRecord(copy) || !copy.Close(true, &written))
            return false;
        BlockHandle block(written);
        if (stream.Open(noPath, written) != 0) return false;
        block.release(); // the stream has it now
        return stream.ReadValue(code) && reader.ReadRecord(stream, tag);
    }
    CChunkStream copy(CHUNK_MEMORY | CHUNK_PLAIN_BLOCKS, {}, FORMAT_CHUNKS_2);
    if (!copy.Create() || !WriteChunk(copy) || !copy.Close(true, &written)) return false;
    const BlockHandle block(written);
    CChunkStream stream(CHUNK_MEMORY);
    bool isList = false;
    FOURCC id;
    return stream.Open(nullptr, written) && stream.Ascend(0) &&
           stream.Descend(isList, id) == CHUNK_ENTERED && reader.ReadChunk(stream, id);
}

// ---- properties of the derived classes ----

bool CContentObject::ReadPropertiesRecord(CRecordStream& stream)
{
    return properties.ReadRecord(stream);
}

bool CContentObject::WritePropertiesRecord(CRecordStream& stream) const
{
    return properties.WriteRecord(stream);
}

bool CContentObject::ReadPropertiesChunk(CChunkStream& stream)
{
    for (;;) {
        uint32_t next;
        if (!stream.ReadValue(next)) return false;
        if (next == kPropertiesEnd) return true;
        const bool isRead =
            next == PROPSET_BEGIN ? properties.ReadChunk(stream) : ChunkSkipUnknown(stream, next);
        if (!isRead) return false;
    }
}

bool CContentObject::WritePropertiesChunk(CChunkStream& stream) const
{
    return stream.WriteValue(kPropertiesBegin) && properties.WriteChunk(stream) &&
           stream.WriteValue(kPropertiesEnd);
}

// ---- the list ----

CContentObject& CContentList::Insert(std::unique_ptr<CContentObject> object)
{
    return *objects.emplace_back(std::move(object));
}

std::unique_ptr<CContentObject> CContentList::RemoveTail()
{
    if (objects.empty()) return nullptr;
    std::unique_ptr<CContentObject> last = std::move(objects.back());
    objects.pop_back();
    return last;
}
