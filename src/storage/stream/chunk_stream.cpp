// Opening, making and closing a chunk file, and the way through its chunks. The first chunk is
// "itpd": a u32 whose low half is the version.
#include "storage/stream/chunk_stream.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <utility>

namespace
{

// Opens or makes a RIFF file, on disk or in a block of memory, and moves through its chunks. The
// vector chunks is the stack of those entered, with the form at the bottom: Descend adds to it and
// LeaveChunks takes away. Open leaves the stream inside the version chunk, while Create has
// already left it and stands in the form. Descend also resets the buffer state that the block
// functions read from, and Close leaves all chunks before it lets go of the file.
constexpr MMCKINFO kForm{FOURCC_RIFF, 0, MakeFourCC('Q', 'V', 'X', ' '), 0, 0};
constexpr MMCKINFO kVersionChunk{MakeFourCC('i', 't', 'p', 'd'), 0, 0, 0, 0};
constexpr uint32_t kVersionMark = 0x80000000; // written beside the version
constexpr uint32_t kNewestMajor = 5;
constexpr uint32_t kLongestVersion = 0xFF;  // four bytes, and what a later version may add
constexpr uint32_t kFirstBlockSize = 32768; // of memory that is written, and its steps
constexpr uint32_t kBlockStep = 4096;

} // namespace

CChunkStream::CChunkStream(uint32_t flags, const STREAMOPTIONS& options, uint16_t version)
    : CDocStream(options), flags(flags)
{
    formatVersion = version;
}

CChunkStream::~CChunkStream()
{
    // A stream that nobody closed is given up: a block of memory that was being written is freed.
    if (file) Close(false);
}

bool CChunkStream::Open(const char* path, HGLOBAL given)
try {
    if (!OpenFile(path, given)) return false;
    // Set before the buffers are allocated. If that throws, Close must see that the stream was
    // reading, because the given block is then only unlocked and not freed.
    state = State::Reading;
    buffer = std::make_unique_for_overwrite<uint8_t[]>(kBufferRoom);
    encoded = std::make_unique_for_overwrite<uint8_t[]>(kBufferRoom);
    if (ReadVersion()) return true;
    Close(false);
    return false;
} catch (const std::bad_alloc&) {
    SetNoMemory();
    Close(false);
    return false;
}

bool CChunkStream::OpenFile(const char* path, HGLOBAL given)
{
    if (flags & CHUNK_MEMORY) {
        auto* const bytes = static_cast<uint8_t*>(GlobalLock(given));
        if (!bytes) {
            SetNoMemory();
            return false;
        }
        // The block stays locked until Close, since the file works on its address.
        block = given;
        MMIOINFO info{FOURCC_MEM, bytes, int64_t(GlobalSize(given)), {}};
        file = mmioOpenA(nullptr, &info, MMIO_READWRITE);
        // Without a file Close does nothing, so the lock is undone here. The block remains the
        // caller's.
        if (!file) GlobalUnlock(std::exchange(block, nullptr));
    } else {
        file = mmioOpenA(path ? path : "", nullptr, MMIO_READ);
    }
    if (!file) SetStatus(DOCSTATUS_READ_FAILED);
    return file != nullptr;
}

bool CChunkStream::ReadVersion()
{
    MMCKINFO form = kForm, version = kVersionChunk;
    if (mmioDescend(file, &form, nullptr, MMIO_FINDRIFF) != 0) return false;
    // Put on the stack at once, so that a failure further down still leaves the form through
    // Close.
    chunks.push_back(form);
    if (mmioDescend(file, &version, &form, MMIO_FINDCHUNK) != 0) return false;
    chunks.push_back(version);

    uint32_t stored;
    if (version.cksize < sizeof stored) return false;
    if (version.cksize > kLongestVersion) SetDamaged(); // it hides the chunks that follow
    if (mmioRead(file, &stored, sizeof stored) != sizeof stored) {
        SetStatus(DOCSTATUS_READ_FAILED);
        return false;
    }
    // The high half is dropped, and with it the mark. 0x80000501 is version 0x0501: major 5 is
    // accepted, and the 1 in the low byte is reported as a minor version, but reading goes on.
    // Major 6 is refused.
    formatVersion = uint16_t(stored);
    if (formatVersion >> 8 > kNewestMajor) {
        SetStatus(DOCSTATUS_NEWER_VERSION);
        return false;
    }
    if ((formatVersion & 0xFF) != 0) SetStatus(DOCSTATUS_MINOR_VERSION);
    return true;
}

bool CChunkStream::Create(const char* path)
try {
    if (!CreateFile(path)) return false;
    // Here too the state comes before the allocations: Close frees a block only when the stream
    // was not reading.
    state = State::Writing;
    buffer = std::make_unique_for_overwrite<uint8_t[]>(kBufferRoom);
    encoded = std::make_unique_for_overwrite<uint8_t[]>(kBufferRoom);
    if (WriteVersion()) return true;
    SetStatus(DOCSTATUS_READ_FAILED);
    Close(false);
    return false;
} catch (const std::bad_alloc&) {
    SetNoMemory();
    Close(false);
    return false;
}

bool CChunkStream::CreateFile(const char* path)
{
    if (flags & CHUNK_MEMORY) {
        block = GlobalAlloc(GMEM_MOVEABLE | GMEM_SHARE, kFirstBlockSize);
        auto* const bytes = static_cast<uint8_t*>(GlobalLock(block));
        MMIOINFO info{FOURCC_MEM, bytes, kFirstBlockSize, {kBlockStep}};
        if (bytes) file = mmioOpenA(nullptr, &info, MMIO_CREATE | MMIO_READWRITE);
        if (!file) {
            GlobalFree(std::exchange(block, nullptr));
            SetNoMemory();
        }
    } else {
        file = mmioOpenA(path ? path : "", nullptr, MMIO_CREATE | MMIO_WRITE);
        if (!file) SetStatus(DOCSTATUS_READ_FAILED);
    }
    return file != nullptr;
}

bool CChunkStream::WriteVersion()
{
    const uint32_t stored = kVersionMark | formatVersion;
    MMCKINFO form = kForm, version = kVersionChunk;
    // The form stays open, so that all later chunks lie in it; its size is set when Close leaves
    // it. The version chunk is finished right away, and its mmioAscend writes its size.
    if (mmioCreateChunk(file, &form, MMIO_CREATERIFF) != 0) return false;
    chunks.push_back(form);
    return mmioCreateChunk(file, &version, 0) == 0 &&
           mmioWrite(file, &stored, sizeof stored) == sizeof stored &&
           mmioAscend(file, &version, 0) == 0;
}

bool CChunkStream::Close(bool keep, HGLOBAL* written)
{
    ClearObjects();
    if (!file) return false;
    const bool isReading = state == State::Reading;
    // LeaveChunks stands first so that it runs even when nothing is to be kept. It must also come
    // before the state changes, because it writes the last block only while the state is Writing.
    keep = LeaveChunks(0, true) && keep;
    state = State::Closed;
    if (mmioFlush(file, 0) != 0) {
        SetStatus(DOCSTATUS_WRITE_FAILED);
        keep = false;
    }
    // Measured while the file is still open; the clearing below needs to know where the written
    // bytes end.
    const int64_t size = mmioSeek(file, 0, FILE_END);
    if (mmioClose(std::exchange(file, nullptr), 0) != 0) {
        SetStatus(DOCSTATUS_READ_FAILED);
        keep = false;
    }

    HGLOBAL const closed = std::exchange(block, nullptr);
    if (!closed) return keep;
    if (!isReading && keep && written) { // the block has room left, and others will see it
        // This lock is only for the address and has its own unlock. The one after it undoes the
        // lock held since the block was opened or made.
        auto* const bytes = static_cast<uint8_t*>(GlobalLock(closed));
        std::memset(bytes + size, 0, GlobalSize(closed) - size_t(size));
        GlobalUnlock(closed);
        *written = closed;
    }
    GlobalUnlock(closed);
    // A block that was read goes back to its owner. A written one is either handed over through
    // written or freed here, so it is never left without an owner.
    if (!isReading && !(keep && written)) GlobalFree(closed);
    return keep;
}

// ---- chunks ----

// A chunk that says that it is longer than the one around it ends there.
bool CChunkStream::IsCut(const MMCKINFO& chunk)
{
    uint32_t stored = 0;
    const int64_t data = mmioSeek(file, 0, FILE_CURRENT);
    // The size field lies just before the data: for data at 20 it is read at 16 and compared with
    // the size that mmioDescend reported. Afterwards the file returns to where it was, since the
    // caller goes on reading from there.
    mmioSeek(file, int64_t{chunk.dwDataOffset} - int64_t{sizeof stored}, FILE_BEGIN);
    mmioRead(file, &stored, sizeof stored);
    mmioSeek(file, data, FILE_BEGIN);
    return stored != chunk.cksize;
}

CHUNKRESULT CChunkStream::Descend(bool& isList, FOURCC& id)
try {
    if (state == State::Closed) return CHUNK_FAILED;
    chunks.reserve(chunks.size() + 1); // what is entered can also be left
    MMCKINFO chunk{};
    // For a list, id is the type of the list, and MMIO_CREATELIST sets the chunk's own id.
    if (isList) chunk.fccType = id;
    if (state == State::Writing) {
        chunk.ckid = id;
        // Data that waits belongs to the surrounding chunk and must be in the file before the new
        // header, or it would end up inside the new chunk.
        const bool isWritten = end == 0 || WriteBlock();
        const uint32_t how = isList ? uint32_t{MMIO_CREATELIST} : 0;
        if (isWritten && mmioCreateChunk(file, &chunk, how) == 0) {
            chunks.push_back(chunk);
            return CHUNK_ENTERED;
        }
        SetStatus(DOCSTATUS_READ_FAILED);
        return CHUNK_FAILED;
    }

    position = next = end = chunkLeft = 0;
    // Stays so until the chunk is really entered; after a failed search Read finds no data instead
    // of reading at some other place.
    hasEnded = true;
    const MMCKINFO* const parent = chunks.empty() ? nullptr : &chunks.back();
    // A list is searched for by its type. Otherwise the next chunk is taken, whatever it is, and
    // isList and id tell the caller what it was.
    const uint32_t how = isList ? uint32_t{MMIO_FINDLIST} : 0;
    const uint32_t result = mmioDescend(file, &chunk, parent, how);
    // Added even if nothing was found, so CHUNK_MISSING also needs its Ascend.
    chunks.push_back(chunk);
    if (result != 0) return result == MMIOERR_CHUNKNOTFOUND ? CHUNK_MISSING : CHUNK_FAILED;
    isList = chunk.ckid == FOURCC_LIST;
    id = isList ? chunk.fccType : chunk.ckid;
    // mmioDescend has already passed the list's type, which its size includes: a list of 100 bytes
    // has 96 left.
    chunkLeft = chunk.cksize - (isList ? sizeof chunk.fccType : 0);
    if (IsCut(chunk)) SetDamaged();
    hasEnded = false;
    return CHUNK_ENTERED;
} catch (const std::bad_alloc&) {
    SetNoMemory();
    return CHUNK_FAILED;
}

bool CChunkStream::Ascend(int depth, bool quiet)
{
    // From 0 up, depth is the place in the stack of the chunk to stay in. Negative ones count from
    // the innermost: with three chunks, -1 becomes 1, two are kept and one is left. Going too far
    // back leaves them all.
    if (depth < 0) depth = std::max(depth + int(chunks.size()) - 1, -1);
    return LeaveChunks(size_t(depth + 1), quiet);
}

// A chunk whose size can't be set leaves no whole file, whether or not the host hears of it.
bool CChunkStream::LeaveChunks(size_t kept, bool quiet)
{
    position = 0;
    bool isWhole = true;
    while (chunks.size() > kept) {
        // Only the innermost chunk can have waiting data, as WriteBlock empties the buffer. It
        // must be written before mmioAscend, which sets the chunk's size from the place in the
        // file.
        if (state == State::Writing && end > 0 && !WriteBlock()) isWhole = false;
        // A failure doesn't stop the loop, so the stack always comes down to kept.
        if (mmioAscend(file, &chunks.back(), 0) != 0) {
            isWhole = false;
            if (!quiet) SetStatus(DOCSTATUS_READ_FAILED);
        }
        chunks.pop_back();
        hasEnded = true; // the data of this one; the parent's are chunks
        next = end = 0;
    }
    return isWhole;
}

bool CChunkStream::GetChunkExtent(uint32_t& offset, uint32_t& size) const
{
    const bool isKnown = state == State::Reading && !chunks.empty();
    // For a list, offset and size include its type, unlike chunkLeft.
    offset = isKnown ? chunks.back().dwDataOffset : 0x0FFFFFFF;
    size = isKnown ? chunks.back().cksize : 0;
    return isKnown;
}
