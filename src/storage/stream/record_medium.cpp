// Files and storage streams go through a buffer of their own; memory is read and written where it
// lies.
#include "storage/stream/record_medium.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace
{

// What a plain file and a stream of a compound file have in common.
class BufferedMedium : public CRecordMedium
{
public:
    // The span points into buffer, so the next read overwrites what it shows.
    std::span<const uint8_t> Peek() override;
    void Advance(size_t size) override { next += size; }
    bool Seek(uint64_t target) override;

    bool Write(const void* bytes, size_t size) override;
    bool Overwrite(uint64_t target, const void* bytes, size_t size) override;
    // While reading, filled is 0 only when next is 0 too, so the Flush tried then has nothing to
    // write.
    bool Close() override { return filled > 0 || Flush(); } // read bytes are no written ones

    uint64_t GetPosition() const override { return position + next; }

protected:
    // All three answer a storage result and go on where the last call ended.
    virtual int32_t ReadBytes(void* bytes, uint32_t size, uint32_t& done) = 0;
    virtual int32_t WriteBytes(const void* bytes, uint32_t size) = 0;
    virtual int32_t MoveTo(uint64_t target) = 0;

private:
    static constexpr size_t kBufferSize = 65536;

    // A later success leaves failure as it is, so GetFailure still tells of an earlier failed call
    // after others have worked.
    bool Succeeds(int32_t result)
    {
        if (result != STG_OK) failure = result;
        return result == STG_OK;
    }
    bool Flush();

    const std::unique_ptr<uint8_t[]> buffer =
        std::make_unique_for_overwrite<uint8_t[]>(kBufferSize);
    // While reading, the medium itself already stands at position + filled; while writing, it
    // stands at position, because the waiting bytes have not reached it. Each change to next or
    // filled has to keep this true.
    uint64_t position = 0; // of the buffer's first byte
    size_t next = 0;       // bytes taken from the buffer, or waiting in it to be written
    size_t filled = 0;     // while reading
};

// Reads only when all buffered bytes have been taken; otherwise it shows the rest of the same
// buffer again. A read of 0 bytes leaves next and filled equal, which gives the empty span that
// marks the end. A failed read looks the same to the caller, but sets failure.
std::span<const uint8_t> BufferedMedium::Peek()
{
    if (next == filled) {
        position += filled;
        next = filled = 0;
        uint32_t done = 0;
        if (!Succeeds(ReadBytes(buffer.get(), kBufferSize, done))) return {};
        filled = done;
    }
    return {buffer.get() + next, filled - next};
}

// Drops whatever the buffer holds without writing it, so it serves reading only; Overwrite moves a
// written medium through MoveTo instead.
bool BufferedMedium::Seek(uint64_t target)
{
    position = target;
    next = filled = 0;
    return Succeeds(MoveTo(target));
}

bool BufferedMedium::Write(const void* bytes, size_t size)
{
    // With 65000 bytes waiting, 1000 more exceed the 536 free ones, so the buffer is emptied first
    // and the new bytes start at its beginning.
    if (size > kBufferSize - next && !Flush()) return false;
    if (size < kBufferSize) {
        std::memcpy(buffer.get() + next, bytes, size);
        next += size;
        return true;
    }
    // Pieces of a whole buffer or more skip the copy. Nothing is waiting by now: a size of at
    // least kBufferSize has forced the Flush above unless next was 0, so the bytes keep their
    // order.
    for (const auto* from = static_cast<const uint8_t*>(bytes); size > 0;) {
        // WriteBytes takes a 32-bit size, so a larger piece goes out in parts of at most 1 GiB:
        // 2.5 GiB make two full parts and a half one.
        const auto part = uint32_t(std::min<size_t>(size, 1u << 30));
        if (!Succeeds(WriteBytes(from, part))) return false;
        from += part;
        size -= part;
        position += part;
    }
    return true;
}

// The range must have been written before; nothing here checks it. With position 65536, a target
// of 65540 is patched at offset 4 of the buffer. A target of 12 has already gone out: the buffer
// is flushed, the bytes are written at 12, and the medium returns to its end. Flushing first also
// covers a range that begins in written bytes and ends in waiting ones.
bool BufferedMedium::Overwrite(uint64_t target, const void* bytes, size_t size)
{
    if (target >= position) {
        std::memcpy(buffer.get() + (target - position), bytes, size);
        return true;
    }
    // Flush has moved position on, so this returns to the new end, where the next WriteBytes must
    // continue.
    return Flush() && Succeeds(MoveTo(target)) && Succeeds(WriteBytes(bytes, uint32_t(size))) &&
           Succeeds(MoveTo(position));
}

bool BufferedMedium::Flush()
{
    // On failure next stays as it is, so the bytes still count as waiting and GetPosition doesn't
    // change.
    if (next > 0 && !Succeeds(WriteBytes(buffer.get(), uint32_t(next)))) return false;
    position += next;
    next = 0;
    return true;
}

class FileMedium final : public BufferedMedium
{
public:
    // Closes the handle only. Bytes still waiting in the buffer reach the file through Close, not
    // through here.
    ~FileMedium() override
    {
        if (file != INVALID_HANDLE_VALUE) CloseHandle(file);
    }
    bool Open(const char* path, bool forWriting)
    {
        // Writing empties an existing file at once and lets others read it meanwhile; reading lets
        // others read and write.
        file = forWriting ? CreateFileA(path, GENERIC_WRITE, FILE_SHARE_READ, nullptr,
                                        CREATE_ALWAYS, FILE_ATTRIBUTE_NORMAL, nullptr)
                          : CreateFileA(path, GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE,
                                        nullptr, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, nullptr);
        return file != INVALID_HANDLE_VALUE;
    }

    uint64_t GetSize() override { return uint64_t(std::max<int64_t>(GetFileSize(file), 0)); }
    bool Close() override
    {
        // The last bytes must go out while the handle is still open. The exchange below then keeps
        // the destructor from closing it a second time.
        const bool isWhole = BufferedMedium::Close();
        const bool isClosed = CloseHandle(std::exchange(file, INVALID_HANDLE_VALUE));
        // Replaces the reason of a failed flush when closing fails as well.
        if (!isClosed) failure = RecordMediumLastError();
        return isWhole && isClosed;
    }

private:
    int32_t ReadBytes(void* bytes, uint32_t size, uint32_t& done) override
    {
        return ReadFile(file, bytes, size, &done, nullptr) ? STG_OK : RecordMediumLastError();
    }
    int32_t WriteBytes(const void* bytes, uint32_t size) override
    {
        uint32_t done;
        return WriteFile(file, bytes, size, &done, nullptr) ? STG_OK : RecordMediumLastError();
    }
    int32_t MoveTo(uint64_t target) override
    {
        return SetFilePointer(file, int64_t(target), FILE_BEGIN) >= 0 ? STG_OK
                                                                      : RecordMediumLastError();
    }

    HANDLE file = INVALID_HANDLE_VALUE;
};

struct ReleaseStream {
    void operator()(IStream* stream) const { stream->Release(); }
};
using StreamHandle = std::unique_ptr<IStream, ReleaseStream>;

class StorageMedium final : public BufferedMedium
{
public:
    // Takes over the caller's reference; the handle releases it when the medium is destroyed.
    explicit StorageMedium(StreamHandle&& stream) : stream(std::move(stream)) {}

    uint64_t GetSize() override { return uint64_t(stream->Size()); }

private:
    int32_t ReadBytes(void* bytes, uint32_t size, uint32_t& done) override
    {
        return stream->Read(bytes, size, &done);
    }
    int32_t WriteBytes(const void* bytes, uint32_t size) override
    {
        return stream->Write(bytes, size, nullptr);
    }
    int32_t MoveTo(uint64_t target) override
    {
        return stream->Seek(int64_t(target), FILE_BEGIN, nullptr);
    }

    const StreamHandle stream;
};

// The block grows by half its size and is cut to what it holds when it is handed over.
class MemoryMedium final : public CRecordMedium
{
public:
    // A given block counts as full, room being equal to size, and stays locked while the medium
    // holds it. Its size is what GlobalSize tells, which may be more than was once asked for.
    explicit MemoryMedium(HGLOBAL given) : block(given), size(given ? GlobalSize(given) : 0)
    {
        room = size;
        if (block) bytes = static_cast<uint8_t*>(GlobalLock(block));
    }
    ~MemoryMedium() override
    {
        if (block) GlobalFree(block);
    }

    std::span<const uint8_t> Peek() override { return {bytes + position, size - position}; }
    void Advance(size_t count) override { position += count; }
    bool Seek(uint64_t target) override
    {
        // A target behind the end stops at the end and answers false, so position never exceeds
        // size and the span of Peek can't get a negative length.
        position = size_t(std::min<uint64_t>(target, size));
        return position == target;
    }
    uint64_t GetSize() override { return size; }

    bool Write(const void* from, size_t count) override
    {
        // size never exceeds room, so the subtraction can't wrap around.
        if (count > room - size && !Reserve(size + count)) return false;
        // Appends at size, wherever position stood, and then moves position to the new end.
        std::memcpy(bytes + size, from, count);
        size += count;
        position = size;
        return true;
    }
    bool Overwrite(uint64_t target, const void* from, size_t count) override
    {
        std::memcpy(bytes + target, from, count);
        return true;
    }

    uint64_t GetPosition() const override { return position; }
    HGLOBAL DetachBlock() override;

private:
    bool Reserve(size_t wanted);

    HGLOBAL block;
    uint8_t* bytes = nullptr;
    size_t size, room, position = 0;
};

bool MemoryMedium::Reserve(size_t wanted)
{
    // The first small write gets 4096 bytes. With a room of 4096, a need of 5000 gives 6144, and a
    // need of 10000 gives just that. Growing by half keeps many small writes from reallocating
    // each time.
    const size_t newRoom = std::max({wanted, room + room / 2, size_t{4096}});
    if (!block) block = GlobalAlloc(GMEM_MOVEABLE, 0);
    if (!block || !GlobalReAlloc(block, newRoom, 0)) {
        failure = MEDIUM_NO_MEMORY;
        return false;
    }
    // The block may have moved, so its address is fetched again. Every GlobalLock after the first
    // is paired with an unlock, which keeps the lock count at one, as the single GlobalUnlock in
    // DetachBlock expects.
    const bool isFirst = !bytes;
    bytes = static_cast<uint8_t*>(GlobalLock(block));
    if (!isFirst) GlobalUnlock(block);
    room = newRoom;
    return true;
}

HGLOBAL MemoryMedium::DetachBlock()
{
    if (!block) return nullptr;
    GlobalUnlock(block);
    if (room > size) GlobalReAlloc(block, size, 0);
    // With block null the destructor frees nothing, as the block is now the caller's. The result
    // is null when none was given and nothing made Reserve allocate one.
    return std::exchange(block, nullptr);
}

// Counts the bytes written and keeps none of them, so a caller can learn a size without storing
// anything.
class NoMedium final : public CRecordMedium
{
public:
    std::span<const uint8_t> Peek() override { return {}; }
    void Advance(size_t) override {}
    bool Seek(uint64_t) override { return false; }
    uint64_t GetSize() override { return position; }
    bool Write(const void*, size_t size) override
    {
        position += size;
        return true;
    }
    bool Overwrite(uint64_t, const void*, size_t) override { return true; }
    uint64_t GetPosition() const override { return position; }

private:
    uint64_t position = 0;
};

} // namespace

// Call it directly after the failed call, before another one can change the last error. Codes
// without a case of their own become STG_FAILED.
int32_t RecordMediumLastError()
{
    switch (GetLastError()) {
    case ERROR_DISK_FULL:
        return STG_DISK_FULL;
    case ERROR_WRITE_PROTECT:
        return STG_READ_ONLY_DISK;
    case ERROR_NOT_READY:
        return STG_NOT_READY;
    default:
        return STG_FAILED;
    }
}

std::unique_ptr<CRecordMedium> RecordMediumInFile(const char* path, bool forWriting)
{
    auto medium = std::make_unique<FileMedium>();
    // The medium destroyed here has no handle, so its destructor makes no CloseHandle call that
    // might replace the error the caller is about to read.
    if (!medium->Open(path, forWriting)) return nullptr;
    return medium;
}

std::unique_ptr<CRecordMedium> RecordMediumInStream(IStream* stream)
{
    return std::make_unique<StorageMedium>(StreamHandle(stream));
}

std::unique_ptr<CRecordMedium> RecordMediumInMemory(HGLOBAL block)
{
    return std::make_unique<MemoryMedium>(block);
}

std::unique_ptr<CRecordMedium> RecordMediumNowhere()
{
    return std::make_unique<NoMedium>();
}
