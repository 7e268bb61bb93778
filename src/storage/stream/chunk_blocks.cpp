// The data of a chunk, as a row of blocks:
//   0  u32: encoding in the top 4 bits, size of the payload below
//   4  payload: plain bytes (1), run-length encoded (2), or LZW codes of 12 (0) or 11 bits (3),
//      which are only read
//
// Some blocks of memory hold the plain data alone.
#include "storage/stream/chunk_stream.h"

#include <algorithm>
#include <cstring>
#include <span>

namespace
{

// Turns stored blocks into a plain run of bytes and back. In reading, the bytes of buffer from
// next to end are decoded and not yet handed out; when they don't suffice, ReadBlock adds another
// block behind them. It gets its bytes through ReadStored, which keeps chunkLeft and sets hasEnded
// when the chunk can give no more. In writing, Write gathers bytes in the same buffer and
// WriteBlock packs them. The last, partly filled block is written when a chunk is entered or left.
constexpr uint32_t kSizeBits = 28;
constexpr uint32_t kSizeMask = (1u << kSizeBits) - 1;
constexpr uint8_t kRunMark = 0xFE; // then a count and a byte
constexpr uint32_t kLongestRun = 255;

enum BLOCKENCODING : uint32_t {
    BLOCK_LZW12 = 0,
    BLOCK_PLAIN = 1,
    BLOCK_RUN_LENGTH = 2,
    BLOCK_LZW11 = 3
};

using Payload = std::span<const uint8_t>;
using Room = std::span<uint8_t>;
constexpr int32_t kBadBlock = -1; // the decoders' answer instead of a number of bytes

int32_t DecodeRunLength(Payload payload, Room out)
{
    size_t done = 0;
    for (size_t i = 0; i < payload.size();) {
        uint8_t byte = payload[i++];
        size_t count = 1;
        if (byte == kRunMark) {
            // A mark needs its count and its byte; a payload that ends before them is bad.
            if (payload.size() - i < 2) return kBadBlock;
            count = payload[i++];
            byte = payload[i++];
        }
        // Compares with the room that is left, so the sum can't overflow. FE 03 41 writes three
        // bytes of 41, and a count of 0 writes nothing.
        if (count > out.size() - done) return kBadBlock;
        std::memset(out.data() + done, byte, count);
        done += count;
    }
    return int32_t(done);
}

// At most twice as long as the data.
uint32_t EncodeRunLength(Payload data, uint8_t* out)
{
    const uint8_t* const begin = out;
    for (size_t i = 0; i < data.size();) {
        const uint8_t byte = data[i];
        // The count has to fit in one byte: 300 equal bytes become runs of 255 and 45.
        const size_t limit = std::min<size_t>(data.size() - i, kLongestRun);
        size_t run = 1;
        while (run < limit && data[i + run] == byte)
            ++run;
        // A pair takes two bytes as it is and three as a run, so its bytes are written singly. The
        // mark is different: even a lone FE must become FE 01 FE, or the decoder would take it for
        // the start of a run.
        if (run == 2 && byte != kRunMark) run = 1;
        if (run > 1 || byte == kRunMark) {
            *out++ = kRunMark;
            *out++ = uint8_t(run);
        }
        *out++ = byte;
        i += run;
    }
    return uint32_t(out - begin);
}

// Each code stands for a string that the output holds already: the string before, and the first
// byte of the one after it.
int32_t DecodeLzw(Payload payload, uint32_t codeBits, Room out)
{
    // A string is a place in the output, not a copy of its bytes, so the output must stay
    // unchanged while decoding goes on.
    struct STRING {
        uint32_t start, size;
    };
    constexpr uint32_t kFirstString = 256;
    const uint32_t endCode = (1u << codeBits) - 1;
    STRING strings[1 << 12];
    uint32_t nextCode = kFirstString;
    STRING previous{0, 0};
    uint32_t done = 0, bits = 0, bitCount = 0;
    for (const uint8_t byte : payload) {
        // Codes are packed from the highest bit down. With 12 bits, 04 10 42 gives 041 after the
        // second byte, with 4 bits left over, and 042 after the third. Old bits fall out at the
        // top; at most 19 are ever needed.
        bits = bits << 8 | byte;
        bitCount += 8;
        if (bitCount < codeBits) continue;
        bitCount -= codeBits;
        const uint32_t code = bits >> bitCount & endCode;

        if (previous.size > 0) {
            if (code == endCode) break;
            // Entered before the code is looked at, since the code may be this very string. Its
            // last byte is the first one written now: after 041, code 100 is {0, 2} and copies 41
            // twice, the second time from the byte just written. When nextCode reaches endCode the
            // table is full and stays as it is.
            if (nextCode < endCode) strings[nextCode++] = {previous.start, previous.size + 1};
        }
        // Catches codes that have no string yet, and an end code that comes before any data.
        if (code >= nextCode) return kBadBlock;
        const uint32_t size = code < kFirstString ? 1 : strings[code].size;
        if (size > out.size() - done) return kBadBlock;
        if (code < kFirstString) {
            out[done] = uint8_t(code);
        } else { // byte by byte: the string may reach into itself
            for (uint32_t i = 0; i < size; ++i)
                out[done + i] = out[strings[code].start + i];
        }
        previous = {done, size};
        done += size;
    }
    return int32_t(done);
}

} // namespace

// ---- reading ----

bool CChunkStream::Read(void* data, uint32_t size)
{
    constexpr uint32_t kCallsBetweenQuestions = 1024;
    if (state != State::Reading || isCancelled) return false;
    // The first call asks, then every 1024th. A yes is kept, and later calls fail without asking.
    if (readCalls++ % kCallsBetweenQuestions == 0) isCancelled = AskCancelled();
    return !isCancelled && ReadOn(static_cast<uint8_t*>(data), size);
}

bool CChunkStream::Skip(uint32_t size)
{
    SetStatus(DOCSTATUS_SKIPPED);
    // With no destination the blocks are still read and decoded, because only that tells how many
    // bytes they hold.
    return state == State::Reading && ReadOn(nullptr, size);
}

bool CChunkStream::ReadOn(uint8_t* out, uint32_t size)
{
    for (;;) {
        const uint32_t part = std::min(size, end - next);
        if (out) out = std::copy_n(&buffer[next], part, out);
        next += part;
        position += part;
        size -= part;
        if (size == 0) return true;
        // ReadBlock appends at end, so the used-up buffer is emptied first to give it the whole
        // room. If 10 bytes are wanted and 4 wait, those 4 are taken before the next block is
        // read; they stay taken if it fails.
        next = end = 0;
        if (!ReadBlock()) return false;
    }
}

const uint8_t* CChunkStream::Peek(uint32_t size)
{
    if (state != State::Reading) return nullptr;
    const uint32_t waiting = end - next;
    if (size > waiting) {
        // Only one more block is fetched, so larger requests are refused before anything moves.
        if (waiting > kBlockRoom || size > kBlockRoom + waiting) return nullptr;
        // The waiting bytes go to the front to make room behind them, and the two ranges may
        // overlap. Pointers from earlier calls are no longer good after this.
        std::memmove(&buffer[0], &buffer[next], waiting);
        next = 0;
        end = waiting;
        if (!ReadBlock() || size > end) return nullptr;
    }
    return &buffer[next];
}

const uint8_t* CChunkStream::ReadInPlace(uint32_t size)
{
    // Only the low 16 bits count: 0x10004 asks for 4 bytes.
    size &= 0xFFFF;
    const uint8_t* const bytes = Peek(size);
    if (bytes) {
        next += size;
        position += size;
    }
    return bytes;
}

bool CChunkStream::GetPosition(uint32_t* readBytes)
{
    if (readBytes) *readBytes = position;
    return true;
}

void CChunkStream::AcceptBareData(uint32_t first)
{
    uint32_t header = 0;
    const int32_t done = mmioRead(file, &header, sizeof header);
    // Goes back by what was really read. This bypasses chunkLeft, so the data is still whole for
    // ReadBlock; it has to happen before the first block is read.
    if (done > 0) mmioSeek(file, -done, SEEK_CUR);
    isBare = header == first;
}

// Adds the next block's data to those that wait. After a failure the chunk has no more.
bool CChunkStream::ReadBlock()
{
    if (isBare) {
        const uint32_t size = std::min(chunkLeft, kBlockRoom);
        if (hasEnded || size == 0 || !ReadStored(&buffer[end], size)) return false;
        end += size;
        return true;
    }
    uint32_t header;
    if (hasEnded || !ReadStored(&header, sizeof header)) return false;
    const uint32_t encoding = header >> kSizeBits;
    const uint32_t size = header & kSizeMask;
    // Starts behind the waiting bytes, which Peek relies on: decoding must not touch them.
    const Room room{&buffer[end], kBufferRoom - end};
    int32_t decoded = kBadBlock;
    if (size > chunkLeft) {
        // The file was cut short, or the size is no size.
    } else if (encoding == BLOCK_PLAIN) {
        // Plain bytes go straight into the buffer. Packed ones pass through encoded, so their size
        // is held against that buffer's room instead.
        if (size <= room.size()) {
            if (!ReadStored(room.data(), size)) return false;
            decoded = int32_t(size);
        }
    } else if (encoding <= BLOCK_LZW11 && size <= kBufferRoom) {
        if (!ReadStored(encoded.get(), size)) return false;
        const Payload payload{encoded.get(), size};
        decoded = encoding == BLOCK_RUN_LENGTH
                      ? DecodeRunLength(payload, room)
                      : DecodeLzw(payload, encoding == BLOCK_LZW12 ? 12 : 11, room);
    }
    if (decoded == kBadBlock) {
        SetStatus(DOCSTATUS_BAD_BLOCK);
        hasEnded = true;
        return false;
    }
    end += uint32_t(decoded);
    return true;
}

bool CChunkStream::ReadStored(void* data, uint32_t size)
{
    // A request beyond the chunk isn't tried and counts as its end. Only a negative answer is
    // reported as a failed read; a short one just ends the chunk.
    const int32_t done = size <= chunkLeft ? mmioRead(file, data, int32_t(size)) : 0;
    if (done < 0) SetStatus(DOCSTATUS_READ_FAILED);
    hasEnded = done != int32_t(size);
    chunkLeft -= hasEnded ? chunkLeft : size;
    if (!hasEnded) ReportProgress(size);
    return !hasEnded;
}

// ---- writing ----

bool CChunkStream::Write(const void* data, uint32_t size)
{
    if (state != State::Writing) return false;
    for (const auto* bytes = static_cast<const uint8_t*>(data); size > 0;) {
        const uint32_t part = std::min(size, kBlockRoom - end);
        std::copy_n(bytes, part, &buffer[end]);
        end += part;
        bytes += part;
        size -= part;
        // A full block leaves at once, so there is always room for at least one byte when the next
        // call begins.
        if (end == kBlockRoom && !WriteBlock()) return false;
    }
    return true;
}

bool CChunkStream::WriteBlock()
{
    const uint32_t wanted = flags >> kSizeBits;
    // The LZW encodings can't be written, so a stream that asks for one gets plain blocks.
    const uint32_t encoding = wanted == BLOCK_LZW12 || wanted == BLOCK_LZW11 ? BLOCK_PLAIN : wanted;
    // Empties the buffer whether or not the writing succeeds. The payload still points at the old
    // bytes, which stay until the next Write.
    Payload payload{buffer.get(), std::exchange(end, 0)};
    if (encoding == BLOCK_RUN_LENGTH) {
        payload = {encoded.get(), EncodeRunLength(payload, encoded.get())};
    } else if (encoding != BLOCK_PLAIN) {
        SetStatus(DOCSTATUS_BAD_BLOCK);
        return false;
    }
    const auto size = int32_t(payload.size());
    // 100 bytes of run-length data have the header 0x20000064.
    const uint32_t header = encoding << kSizeBits | uint32_t(size);
    if (mmioWrite(file, &header, sizeof header) == sizeof header &&
        mmioWrite(file, payload.data(), size) == size) {
        return true;
    }
    SetStatus(DOCSTATUS_READ_FAILED);
    return false;
}
