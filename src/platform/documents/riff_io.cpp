// RIFF files on disk and in memory. A chunk is
//
//   0  id, 4 letters          RIFF and LIST chunks: their data begins with
//   4  u32 size of the data   a type word of 4 letters, then come chunks
//   8  data, padded to an even length
//
// Callers read, write and seek between these calls, so every step works from positions.
#include "platform/documents/buffered_file.h"
#include "platform/system/handle_table.h"

#include <algorithm>
#include <cstring>

namespace
{

// Reads and writes nested chunks through a handle to a disk file or a block of memory, which share
// one interface that takes explicit offsets. The current position lives in the file object; what
// is known of an entered chunk lives in the caller's MMCKINFO. Descending fills that record from a
// header and enters the chunk, while creating writes a header and marks the record. Ascending
// moves past a chunk that was found, or pads a marked one and fills in its size. As that size
// comes from the position, nested chunks must be left from the inside out.
constexpr uint32_t kHeaderSize = 8;
constexpr uint32_t kTypeSize = 4;
constexpr uint32_t kBeingWritten = 0x10000000;     // MMCKINFO::dwFlags: ascending sets the size
constexpr int64_t kLastOffset = UINT32_MAX;        // offsets and sizes of chunks have 32 bits
constexpr int64_t kFarthest = INT64_MAX / 2;       // no seek leads to where sums could overflow
constexpr int64_t kLargeBlock = 1024 * 1024;       // from here on memory grows by an eighth
const HMMIO kDeleted = reinterpret_cast<HMMIO>(1); // never a handle

class RiffFile : public HandleObject
{
public:
    static constexpr HandleKind kKind = HandleKind::RiffFile;
    RiffFile() : HandleObject(kKind) {}

    virtual bool Read(int64_t at, void* data, uint32_t size, uint32_t& done) = 0;
    virtual bool Write(int64_t at, const void* data, uint32_t size) = 0;
    virtual int64_t Size() const = 0;
    virtual void GetBuffer(MMIOINFO& info) const = 0;
    virtual bool Flush() { return true; }
    virtual bool Close() { return true; }

    // Read and Write of the classes below don't move it; the mmio calls do so once the transfer
    // has succeeded.
    int64_t position = 0;
};

class RiffDiskFile final : public RiffFile
{
public:
    explicit RiffDiskFile(FileHandle&& file) : file(std::move(file)) {}

    bool Read(int64_t at, void* data, uint32_t size, uint32_t& done) override
    {
        return file.Read(at, data, size, done);
    }
    bool Write(int64_t at, const void* data, uint32_t size) override
    {
        return file.Write(at, data, size);
    }
    int64_t Size() const override { return file.Size(); }
    void GetBuffer(MMIOINFO& info) const override { info = {}; }
    bool Flush() override { return file.Flush(); }
    bool Close() override { return file.Close(); }

private:
    BufferedFile file;
};

// A file over the caller's buffer, which stays the caller's when the file is closed.
class RiffMemoryFile final : public RiffFile
{
public:
    // A file that is being created starts with no content but may fill the whole buffer; one that
    // is opened has the whole buffer as its content.
    RiffMemoryFile(const MMIOINFO& info, bool empty)
        : buffer(info.pchBuffer), capacity(info.cchBuffer), step(info.adwInfo[0]),
          length(empty ? 0 : info.cchBuffer)
    {
    }

    bool Read(int64_t at, void* data, uint32_t size, uint32_t& done) override
    {
        // Beyond the end the difference is negative and becomes 0, which counts as a successful
        // read of nothing.
        done = uint32_t(std::clamp<int64_t>(length - at, 0, size));
        if (done > 0) memcpy(data, buffer + at, done);
        return true;
    }

    bool Write(int64_t at, const void* data, uint32_t size) override
    {
        if (size == 0) return true;
        if (at + size > capacity && !Grow(at + size)) return false;
        // After a seek beyond the end the gap is cleared. With 10 bytes there, writing 4 at 16
        // clears 10 to 15 and makes the length 20. It comes after Grow, which may change the
        // buffer.
        if (at > length) memset(buffer + length, 0, size_t(at - length));
        memcpy(buffer + at, data, size);
        length = std::max(length, at + size);
        return true;
    }

    int64_t Size() const override { return length; }

    // Growing can move the block, so callers must fetch the address here instead of keeping the
    // one they passed in. The size given is the capacity, not the length of the content.
    void GetBuffer(MMIOINFO& info) const override
    {
        info = {FOURCC_MEM, buffer, capacity, {step, 0, 0}};
    }

private:
    // By whole steps; large blocks by several at once, or long lists would be copied too often.
    bool Grow(int64_t needed)
    {
        // Only a block of global memory with a step can grow; for other buffers a write beyond the
        // capacity fails.
        HGLOBAL block = step > 0 ? GlobalHandle(buffer) : nullptr;
        if (!block) return false;
        if (capacity >= kLargeBlock) needed = std::max(needed, capacity + capacity / 8);
        // Rounds up to whole steps: with a step of 100 and a capacity of 1000, a need of 1001 to
        // 1100 adds one step and 1101 adds two.
        const int64_t steps = (needed - capacity - 1) / step + 1;
        if (!GlobalReAlloc(block, size_t(capacity + steps * step), GMEM_MOVEABLE)) return false;
        capacity += steps * step;
        buffer = static_cast<uint8_t*>(GlobalLock(block)); // asks for the address,
        GlobalUnlock(block);                               // which the owner's lock holds
        return true;
    }

    uint8_t* buffer;
    int64_t capacity;
    uint32_t step;
    int64_t length;
};

bool IsGroup(FOURCC id)
{
    return id == FOURCC_RIFF || id == FOURCC_LIST;
}

bool IsWanted(const MMCKINFO& found, const MMCKINFO& wanted, uint32_t how)
{
    // The first flag that is set decides. Without one, the next chunk will do, whatever it is.
    if (how & MMIO_FINDCHUNK) return found.ckid == wanted.ckid;
    if (how & MMIO_FINDRIFF) return found.ckid == FOURCC_RIFF && found.fccType == wanted.fccType;
    if (how & MMIO_FINDLIST) return found.ckid == FOURCC_LIST && found.fccType == wanted.fccType;
    return true;
}

} // namespace

HMMIO mmioOpenA(const char* path, MMIOINFO* info, uint32_t flags)
{
    if (!path) {
        const bool usable =
            info && info->fccIOProc == FOURCC_MEM && info->pchBuffer && info->cchBuffer >= 0;
        if (!usable) return nullptr;
        return HandleMakeAs<HMMIO>(
            std::make_unique<RiffMemoryFile>(*info, (flags & MMIO_CREATE) != 0));
    }
    // Nothing is opened here; the value only tells success from failure and can't be used as a
    // file.
    if (flags & MMIO_DELETE) return DeleteFileA(path) ? kDeleted : nullptr;

    const uint32_t access = flags & MMIO_READWRITE ? GENERIC_READ | GENERIC_WRITE
                            : flags & MMIO_WRITE   ? GENERIC_WRITE
                                                   : GENERIC_READ;
    const uint32_t share =
        flags & MMIO_DENYWRITE ? FILE_SHARE_READ : FILE_SHARE_READ | FILE_SHARE_WRITE;
    HANDLE file = CreateFileA(path, access, share, nullptr,
                              flags & MMIO_CREATE ? CREATE_ALWAYS : OPEN_EXISTING,
                              FILE_ATTRIBUTE_NORMAL, nullptr);
    if (file == INVALID_HANDLE_VALUE) return nullptr;
    return HandleMakeAs<HMMIO>(std::make_unique<RiffDiskFile>(FileHandle(file)));
}

uint32_t mmioClose(HMMIO handle, uint32_t)
{
    // The cast below relies on this check of the kind. Once the handle is taken the file object
    // goes, even when closing reports an error.
    if (!HandleFindAs<RiffFile>(handle)) return MMIOERR_CANNOTWRITE;
    const std::unique_ptr<HandleObject> file = HandleTake(handle);
    if (!static_cast<RiffFile&>(*file).Close()) return MMIOERR_CANNOTWRITE;
    return 0;
}

int32_t mmioRead(HMMIO handle, void* data, int32_t size)
{
    auto* file = HandleFindAs<RiffFile>(handle);
    uint32_t done;
    if (!file || !data || size < 0) return -1;
    // At the end of the file this succeeds with 0 bytes, so -1 is left for real failures.
    if (!file->Read(file->position, data, uint32_t(size), done)) return -1;
    file->position += done;
    return int32_t(done);
}

int32_t mmioWrite(HMMIO handle, const void* data, int32_t size)
{
    auto* file = HandleFindAs<RiffFile>(handle);
    if (!file || !data || size < 0) return -1;
    if (!file->Write(file->position, data, uint32_t(size))) return -1;
    file->position += size;
    return size;
}

int64_t mmioSeek(HMMIO handle, int64_t offset, int origin)
{
    auto* file = HandleFindAs<RiffFile>(handle);
    if (!file || origin < int(FILE_BEGIN) || origin > int(FILE_END)) return -1;
    const int64_t base = origin == int(FILE_BEGIN)     ? 0
                         : origin == int(FILE_CURRENT) ? file->position
                                                       : file->Size();
    int64_t position;
    if (__builtin_add_overflow(base, offset, &position)) return -1;
    if (position < 0 || position > kFarthest) return -1;
    return file->position = position;
}

uint32_t mmioFlush(HMMIO handle, uint32_t)
{
    auto* file = HandleFindAs<RiffFile>(handle);
    if (!file || !file->Flush()) return MMIOERR_CANNOTWRITE;
    return 0;
}

uint32_t mmioGetInfo(HMMIO handle, MMIOINFO* info, uint32_t)
{
    auto* file = HandleFindAs<RiffFile>(handle);
    if (!file || !info) return MMIOERR_CANNOTREAD;
    file->GetBuffer(*info);
    return 0;
}

// Sizes are cut to what the parent and the file really hold, and groups too short for their type
// are passed over. When nothing is found the position stays, and the chunk is left empty there, so
// that ascending from it goes nowhere.
uint32_t mmioDescend(HMMIO handle, MMCKINFO* chunk, const MMCKINFO* parent, uint32_t how)
{
    auto* file = HandleFindAs<RiffFile>(handle);
    if (!file || !chunk) return MMIOERR_CANNOTREAD;
    // The search ends at the nearest of three limits: the end of the file, the reach of 32 bits
    // and the end of the parent.
    int64_t end = std::min(file->Size(), kLastOffset);
    if (parent) end = std::min(end, int64_t{parent->dwDataOffset} + parent->cksize);

    // The search starts at the current position, not at the start of the parent. Each turn moves
    // on by 8 bytes at least, so sizes of 0 can't hold it up.
    for (int64_t at = file->position; end - at >= kHeaderSize;) {
        FOURCC words[3] = {}; // id, size, type
        uint32_t done;
        // Reads 12 bytes at once, though the third word is a type only in groups. Near the end
        // fewer may come, and words that weren't reached stay 0.
        if (!file->Read(at, words, sizeof words, done)) return MMIOERR_CANNOTREAD;
        const int64_t data = at + kHeaderSize;
        // A chunk at 100 that claims 50 bytes while the limit is 120 has its data at 108 and is
        // cut to 12.
        const auto size = uint32_t(std::min<int64_t>(words[1], end - data));
        const bool isGroup = IsGroup(words[0]);
        const MMCKINFO found = {words[0], size, isGroup ? words[2] : 0, uint32_t(data), 0};
        if (!(isGroup && size < kTypeSize) && IsWanted(found, *chunk, how)) {
            *chunk = found;
            // The position goes past the type to the first inner chunk, but dwDataOffset still
            // points at the type, since the size counts it too.
            file->position = data + (isGroup ? kTypeSize : 0);
            return 0;
        }
        // Skips the padding of odd sizes: data at 20 with 5 bytes puts the next header at 26.
        at = data + size + (size & 1);
    }
    chunk->cksize = 0;
    chunk->dwDataOffset = uint32_t(std::min(file->position, kLastOffset));
    chunk->dwFlags = 0;
    return MMIOERR_CHUNKNOTFOUND;
}

// The size given is a guess; ascending puts the true one in its place.
uint32_t mmioCreateChunk(HMMIO handle, MMCKINFO* chunk, uint32_t how)
{
    auto* file = HandleFindAs<RiffFile>(handle);
    if (!file || !chunk) return MMIOERR_CANNOTWRITE;
    // These flags override the caller's ckid; without them it is used as given, and a type is
    // written only if it names a group.
    if (how & MMIO_CREATERIFF) chunk->ckid = FOURCC_RIFF;
    if (how & MMIO_CREATELIST) chunk->ckid = FOURCC_LIST;
    const int64_t data = file->position + kHeaderSize;
    if (data > kLastOffset) return MMIOERR_CANNOTWRITE;

    const FOURCC words[] = {chunk->ckid, chunk->cksize, chunk->fccType};
    const uint32_t size = kHeaderSize + (IsGroup(chunk->ckid) ? kTypeSize : 0);
    if (!file->Write(file->position, words, size)) return MMIOERR_CANNOTWRITE;
    file->position += size;
    // For a group this is where the type word begins, so the size worked out on ascending includes
    // those 4 bytes.
    chunk->dwDataOffset = uint32_t(data);
    chunk->dwFlags = kBeingWritten;
    return 0;
}

uint32_t mmioAscend(HMMIO handle, MMCKINFO* chunk, uint32_t)
{
    auto* file = HandleFindAs<RiffFile>(handle);
    if (!file || !chunk) return MMIOERR_CANNOTSEEK;
    if (!(chunk->dwFlags & kBeingWritten)) {
        file->position = int64_t{chunk->dwDataOffset} + chunk->cksize + (chunk->cksize & 1);
        return 0;
    }

    // The position must be at the end of what was written, for everything behind it is left out of
    // the size. With data at 20 and the position at 27 the size is 7, a pad byte goes to 27, and
    // the field at 16 receives 7.
    const int64_t size = file->position - chunk->dwDataOffset;
    if (size < 0) return MMIOERR_CANNOTSEEK;
    if (size > kLastOffset) return MMIOERR_CANNOTWRITE;
    if (size & 1) {
        if (!file->Write(file->position, "", 1)) return MMIOERR_CANNOTWRITE;
        ++file->position;
    }
    const auto trueSize = uint32_t(size);
    const int64_t sizeField = int64_t{chunk->dwDataOffset} - int64_t{sizeof trueSize};
    if (!file->Write(sizeField, &trueSize, sizeof trueSize)) return MMIOERR_CANNOTWRITE;
    // With the true size set and the mark gone, ascending again only seeks to the same place.
    chunk->cksize = trueSize;
    chunk->dwFlags = 0;
    return 0;
}
