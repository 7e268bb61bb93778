// Unknown contents in both file forms.
//
//   record      u8 kind, i32 id, then a record of the bytes or of the tags. Without records that
//               tell their length, in version 0x510, the bytes stand behind their number
//   chunk       the bytes as they came; or u32 code, i32 id, the tags
#include "model/contents/data_block.h"

#include "model/records/symbol_record.h"
#include "storage/stream/chunk_stream.h"
#include "storage/stream/format_versions.h"

#include <algorithm>

// Carries contents through load and save unchanged, either as raw bytes or as a list of tags. Both
// take the record kind and the chunk code from the one code they were made with. Where its low
// word is HOOKOP_CREATE_PICTURE the code came from a record, and chunk files get the same high
// word with HOOKOP_CREATE_CHUNK instead; other codes go out as they are. For bytes from a chunk
// file, SetExtent has to come before ReadChunk.
HOOKCODE CUnknownContent::GetChunkCode() const
{
    const bool isFromRecord = (code & 0xFFFF) == HOOKOP_CREATE_PICTURE;
    return isFromRecord ? MakeHookCode(code >> 16, HOOKOP_CREATE_CHUNK) : code;
}

// ---- bytes ----

bool CDataBlock::ReadChunk(CChunkStream& stream)
{
    constexpr uint32_t kPortion = 1 << 16;

    bytes.clear();
    // A failed seek leaves the block empty but lets the load go on.
    if (mmioSeek(stream.GetFile(), fileOffset, SEEK_SET) < 0) return true;
    while (bytes.size() < fileSize) {
        const size_t done = bytes.size();
        // Growing by portions keeps a false size from claiming much more memory than the file has
        // data: 150000 bytes arrive as 65536, 65536 and 18928.
        const uint32_t portion = std::min(fileSize - uint32_t(done), kPortion);
        bytes.resize(done + portion);
        const int32_t arrived = mmioRead(stream.GetFile(), &bytes[done], int32_t(portion));
        if (arrived < 0) return false;
        bytes.resize(done + uint32_t(arrived));
        // A short read ends the data without an error; what arrived is kept.
        if (uint32_t(arrived) < portion) break;
    }
    return true;
}

bool CDataBlock::WriteChunk(CChunkStream& stream)
{
    const auto size = int32_t(bytes.size());
    // Bytes from a chunk file already hold all of their chunk, so a code and id in front would
    // double them.
    if ((code & 0xFFFF) != HOOKOP_CREATE_PICTURE) {
        return size == 0 || mmioWrite(stream.GetFile(), bytes.data(), size) == size;
    }
    const int32_t id = stream.GetIdToWrite(this);
    return stream.WriteValue(GetChunkCode()) && stream.WriteValue(id) &&
           (id < 0 || stream.Write(bytes.data(), uint32_t(size)));
}

bool CDataBlock::ReadRecord(CDocStream& stream)
{
    uint32_t record = 0, size = 0;
    if (stream.GetFormatVersion() == FORMAT_PAGES) {
        return stream.ReadVarUInt(size) && stream.ReadBytes(size, bytes);
    }
    return stream.BeginReadRecord(record, RECORDFRAME_PART, &size) &&
           stream.ReadBytes(size, bytes) && stream.EndReadRecord(record);
}

bool CDataBlock::WriteRecord(CDocStream& stream)
{
    const auto size = uint32_t(bytes.size());
    const auto writeBytes = [&] { return stream.Write(bytes.data(), size); };
    return WriteFront(stream, GetRecordKind(), [&] {
        return stream.GetFormatVersion() == FORMAT_PAGES
                   ? stream.WriteVarUInt(size) && writeBytes()
                   : stream.WriteFramed(RECORDFRAME_PART, writeBytes);
    });
}

// ---- tags ----

bool CTaggedDataBlock::ReadChunk(CChunkStream& stream)
{
    int32_t id = 0;
    uint32_t tag = 0;
    if (!stream.ReadValue(id)) return false;
    // Entered before the tags are read, so that the id is known while they load.
    if (id > 0) stream.AddObject(id, this);
    if (!stream.ReadValue(tag)) return false;
    data.SetTag(tag);
    return data.ReadContentChunk(stream, this);
}

bool CTaggedDataBlock::WriteChunk(CChunkStream& stream)
{
    return stream.WriteValue(GetChunkCode()) && stream.WriteValue(stream.GetIdToWrite(this)) &&
           data.WriteChunk(stream, this);
}

bool CTaggedDataBlock::ReadRecord(CDocStream& stream)
{
    return stream.ReadFramed(RECORDFRAME_PART, [&] { return data.ReadRecord(stream); });
}

bool CTaggedDataBlock::WriteRecord(CDocStream& stream)
{
    return WriteFront(stream, GetRecordKind(), [&] {
        return stream.WriteFramed(RECORDFRAME_PART, [&] { return data.WriteRecord(stream); });
    });
}
