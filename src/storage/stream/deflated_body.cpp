// The deflated form of a body. Behind the file's header lie
//   a zlib stream: the body, where a record's length field holds the number of its slot, from 1
//   a zlib stream: the index, 4 bytes for each slot, which are the record's length
//   the trailer of 20 bytes, as it is
// Lengths in an index of their own never have to be patched into bytes that are deflated already.
#include "storage/stream/deflated_body.h"

#include "storage/services/memory_pool.h"
#include "storage/stream/record_medium.h"
#include "storage/stream/record_stream.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <new>

namespace
{

constexpr uint64_t kBodyAt = 16; // behind the header

// It goes to and from the medium as raw memory, so the layout must have no padding: 12 + 4 + 4 =
// 20 bytes.
struct TRAILER {
    char magic[12];
    uint32_t indexAt; // on the medium
    uint32_t slotCount;
};
static_assert(sizeof(TRAILER) == 20);

// zlib calls this during init. The product is taken in size_t, so that it can't wrap at 32 bits,
// and a null answer makes the init fail, which isReady then shows.
void* DeflateAlloc(void*, uint32_t items, uint32_t size)
{
    const size_t bytes = size_t{items} * size;
    void* const block = GrePoolAlloc(bytes);
    return block ? std::memset(block, 0, bytes) : nullptr;
}

void DeflateFree(void*, void* block)
{
    GrePoolFree(block);
}

} // namespace

DEFLATESTATE::DEFLATESTATE(bool isReading) : isReading(isReading)
{
    // Both functions must be set before the init, which allocates through them already.
    zlib.zalloc = DeflateAlloc;
    zlib.zfree = DeflateFree;
    isReady = (isReading ? inflateInit(&zlib) : deflateInit(&zlib, Z_DEFAULT_COMPRESSION)) == Z_OK;
}

DEFLATESTATE::~DEFLATESTATE()
{
    // The two kinds of state have different end functions, so isReading must still say what the
    // constructor started.
    isReading ? inflateEnd(&zlib) : deflateEnd(&zlib);
}

// ---- reading ----

bool CRecordStream::OpenDeflatedBody()
{
    TRAILER trailer;
    const uint64_t size = medium->GetSize();
    if (size < kBodyAt + sizeof trailer) return false;
    const uint64_t trailerAt = size - sizeof trailer;
    if (!medium->Seek(trailerAt)) return false;
    const std::span<const uint8_t> bytes = medium->Peek();
    // From trailerAt the medium must offer exactly the 20 last bytes in one piece.
    if (bytes.size() != sizeof trailer) return false;
    std::memcpy(&trailer, bytes.data(), sizeof trailer);
    if (std::memcmp(trailer.magic, kMagic, sizeof kMagic) != 0) return false;
    if (trailer.indexAt < kBodyAt || trailer.indexAt >= trailerAt) return false;

    deflated = std::make_unique<DEFLATESTATE>(true);
    if (!deflated->isReady) throw std::bad_alloc();
    // The index is read first, through the same Read as the body, because BeginReadRecord needs
    // the lengths from the first record on.
    if (!StartInflating(trailer.indexAt, trailerAt)) return false;
    // The count is only believed as far as there are entries.
    std::array<uint32_t, 1024> lengths;
    // A count of 2500 is read as 1024, 1024 and 452. A false huge count fails at the first missing
    // entry, with memory used only for those that came.
    for (uint32_t left = trailer.slotCount; left > 0;) {
        const auto part = std::min(left, uint32_t(lengths.size()));
        if (!Read(lengths.data(), part * sizeof lengths[0])) return false;
        index.insert(index.end(), lengths.begin(), lengths.begin() + part);
        left -= part;
    }
    // Back to the front; the limit keeps the body's decoder from running into the index.
    return StartInflating(kBodyAt, trailer.indexAt);
}

bool CRecordStream::StartInflating(uint64_t from, uint64_t to)
{
    if (inflateReset(&deflated->zlib) != Z_OK || !medium->Seek(from)) return false;
    // Input left over from the stream before must go, or the new one would begin with foreign
    // bytes.
    deflated->zlib.avail_in = 0;
    deflated->hasEnded = false;
    rawSeen = 0;
    rawLimit = to;
    // Positions count decoded bytes from here, so the body's first byte is at 16. With the buffer
    // marked empty, the next Read has to decode.
    bodyStart = from;
    bodyNext = bodyEnd = readEnd = 0;
    return true;
}

uint32_t CRecordStream::InflateRead(uint8_t* out, uint32_t size)
{
    z_stream& zlib = deflated->zlib;
    zlib.next_out = out;
    zlib.avail_out = size;
    while (zlib.avail_out > 0 && !deflated->hasEnded) {
        if (zlib.avail_in == 0) {
            const std::span<const uint8_t> bytes = TakeRaw(kPiece);
            // The limit, a failure of the medium or a cancel: the caller gets fewer bytes than it
            // asked for, perhaps none.
            if (bytes.empty()) break;
            zlib.next_in = const_cast<uint8_t*>(bytes.data());
            zlib.avail_in = uint32_t(bytes.size());
        }
        const int answer = inflate(&zlib, Z_NO_FLUSH);
        deflated->hasEnded = answer == Z_STREAM_END;
        if (answer != Z_OK && answer != Z_STREAM_END) {
            answer == Z_MEM_ERROR ? SetNoMemory() : SetStatus(DOCSTATUS_READ_FAILED);
            // Refill and ReadOn look at this, so they fail even if some bytes came out before the
            // error.
            isBroken = true;
            break;
        }
    }
    return size - zlib.avail_out;
}

// ---- writing ----

bool CRecordStream::StartDeflating()
{
    deflated = std::make_unique<DEFLATESTATE>(false);
    return deflated->isReady;
}

bool CRecordStream::DeflateWrite(const void* bytes, uint32_t size, bool isLast)
{
    z_stream& zlib = deflated->zlib;
    zlib.next_in = static_cast<uint8_t*>(const_cast<void*>(bytes));
    zlib.avail_in = size;
    do {
        uint8_t out[16384];
        zlib.next_out = out;
        zlib.avail_out = sizeof out;
        // Other answers pass: when the output was filled exactly, one more round may find nothing
        // to do and gets Z_BUF_ERROR, which is harmless.
        if (deflate(&zlib, isLast ? Z_FINISH : Z_NO_FLUSH) == Z_STREAM_ERROR) {
            SetStatus(DOCSTATUS_WRITE_FAILED);
            return false;
        }
        if (!WriteRaw(out, sizeof out - zlib.avail_out)) return false;
    } while (zlib.avail_out == 0);
    return true;
}

bool CRecordStream::FinishDeflatedBody()
{
    // Ends the body's zlib stream, so the medium then stands where the index begins. Bytes still
    // waiting in the body buffer must have been spilled before.
    if (!DeflateWrite(nullptr, 0, true)) return false;
    if (mediumKind == RECORD_COUNTING) return true;

    TRAILER trailer{{}, uint32_t(medium->GetPosition()), uint32_t(index.size())};
    std::memcpy(trailer.magic, kMagic, sizeof kMagic);
    // The reset starts a second, independent stream. BeginWriteRecord keeps slots below 1 << 30,
    // so four bytes for each still fit in 32 bits.
    if (medium->GetPosition() > UINT32_MAX || deflateReset(&deflated->zlib) != Z_OK ||
        !DeflateWrite(index.data(), uint32_t(index.size() * sizeof index[0]), true)) {
        SetStatus(DOCSTATUS_WRITE_FAILED);
        return false;
    }
    return WriteRaw(&trailer, sizeof trailer);
}
