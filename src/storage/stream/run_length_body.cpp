// The run-length form of a body: blocks that begin with a byte c.
//   01..7F  c bytes follow as they are
//   81..FF  one byte follows, which stands for c - 80 equal ones
#include "storage/stream/run_length_body.h"

#include "storage/stream/record_medium.h"
#include "storage/stream/record_stream.h"

#include <algorithm>
#include <cstring>
#include <new>

namespace
{

// Turns the body of a record stream into literal and run blocks and back. RleEncode feeds written
// bytes to CRunLengthEncoder, whose step tells what the waiting bytes may still become, and passes
// finished blocks to WriteRaw. Lengths of open records go through Place, so that their spot on the
// medium is known before their value. Since undecided bytes stay in the encoder, RleFlush has to
// follow the last RleEncode. RleDecode keeps unused input in encoded between calls.
constexpr uint32_t kLongestBlock = 127;
constexpr uint8_t kRunBit = 0x80;

} // namespace

void CRunLengthEncoder::Encode(const uint8_t* bytes, size_t size, Output& out)
{
    for (size_t at = 0; at < size; ++at) {
        if (step == Step::Literal) { // takes all bytes at once up to the next pair
            // count is at most 127 in this step, so the room can't fall below zero. A byte left
            // for Add equals the last one or is the 128th.
            const size_t end = at + std::min<size_t>(size - at, kLongestBlock - count);
            const size_t start = at;
            while (at < end && bytes[at] != last)
                last = bytes[at++];
            std::memcpy(waiting + count, bytes + start, at - start);
            count += uint32_t(at - start);
            if (at == size) return;
        }
        Add(bytes[at], out);
    }
}

void CRunLengthEncoder::Add(uint8_t byte, Output& out)
{
    const bool isEqual = byte == last;
    last = byte;
    waiting[count++] = byte;
    switch (step) {
    case Step::Empty:
        step = Step::OneByte;
        return;
    case Step::OneByte:
        step = isEqual ? Step::Pair : Step::Literal;
        return;
    case Step::Pair:
        step = isEqual ? Step::Run : Step::Literal;
        return;
    case Step::Run:
        // count includes the new byte: 128 times 41 gives FF 41 and leaves one 41 waiting.
        if (isEqual && count <= kLongestBlock) return;
        WriteRun(out, count - 1);
        step = Step::OneByte;
        return;
    case Step::Literal:
        if (isEqual) {
            step = Step::LiteralPair;
            return;
        }
        break;
    case Step::LiteralPair:
        if (isEqual) {
            // The last three bytes stay as the start of a run: 01 02 03 03 03 writes the block 02
            // 01 02. Placed bytes aren't split, as the pair begins behind them.
            WriteLiterals(out, count - 3);
            step = Step::Run;
            return;
        }
        break;
    case Step::Placed:
        break;
    }
    while (count > kLongestBlock)
        WriteLiterals(out, kLongestBlock);
    step = count == 1 ? Step::OneByte : Step::Literal;
}

void CRunLengthEncoder::Flush(Output& out)
{
    if (step == Step::Run) WriteRun(out, count);
    // A mere pair goes out as literals. A literal pair may wait with 128 bytes, which takes two
    // blocks.
    while (count > 0)
        WriteLiterals(out, std::min(count, kLongestBlock));
    step = Step::Empty;
}

size_t CRunLengthEncoder::Place(const uint8_t* bytes, size_t size, Output& out)
{
    // A run can't hold bytes that may change, and placed ones must share a block with those before
    // them: 122 waiting and 4 new stay together, 123 are flushed first.
    if (step == Step::Run || count + size >= kLongestBlock) Flush(out);
    // The block's length byte lies ahead of the waiting ones, so behind 3 of them the distance is
    // 4.
    const size_t distance = 1 + count;
    std::memcpy(waiting + count, bytes, size);
    count += uint32_t(size);
    step = Step::Placed;
    return distance;
}

void CRunLengthEncoder::Overwrite(size_t distance, const uint8_t* bytes, size_t size)
{
    // Works only while the bytes still wait. The length byte that distance counts isn't in
    // waiting, hence minus 1.
    std::memcpy(waiting + distance - 1, bytes, size);
}

void CRunLengthEncoder::WriteRun(Output& out, uint32_t length)
{
    out.push_back(uint8_t(kRunBit | length));
    out.push_back(waiting[0]);
    Drop(length);
}

void CRunLengthEncoder::WriteLiterals(Output& out, uint32_t length)
{
    out.push_back(uint8_t(length));
    out.insert(out.end(), waiting, waiting + length);
    Drop(length);
}

void CRunLengthEncoder::Drop(uint32_t length)
{
    count -= length;
    std::memmove(waiting, waiting + length, count);
}

// The lengths of records that are still open are placed, so that they can be settled later.
bool CRecordStream::RleEncode(uint32_t& size)
try {
    const uint64_t start = bodyStart + bodyNext;
    const uint8_t* const bytes = &body[bodyNext];
    runLengthOut.clear();
    uint32_t done = 0;
    for (Record& record : records) {
        if (!record.hasLength || record.placedAt != 0) continue;
        if (record.position >= start + size) break;
        const auto at = uint32_t(record.position - start);
        runLength->Encode(bytes + done, at - done, runLengthOut);
        const size_t distance = runLength->Place(bytes + at, kLengthSize, runLengthOut);
        // The output's size is read after Place, which may have flushed into it.
        record.placedAt = medium->GetPosition() + runLengthOut.size() + distance;
        done = at + kLengthSize;
    }
    // A length that crosses the end is taken whole: with size 100 and a length at 98, size becomes
    // 102.
    size = std::max(size, done);
    runLength->Encode(bytes + done, size - done, runLengthOut);
    return WriteRaw(runLengthOut.data(), runLengthOut.size());
} catch (const std::bad_alloc&) {
    SetNoMemory();
    return false;
}

bool CRecordStream::RleFlush()
{
    runLengthOut.clear();
    runLength->Flush(runLengthOut);
    return WriteRaw(runLengthOut.data(), runLengthOut.size());
}

// Stops while a longest block would still fit.
uint32_t CRecordStream::RleDecode(uint8_t* out, uint32_t size)
{
    uint32_t count = 0;
    const auto hasMore = [this] {
        if (encoded.empty()) encoded = TakeRaw(kPiece);
        return !encoded.empty();
    };
    // Needs room for 128 bytes, so a smaller size yields 0. When the input ends inside a block,
    // the bytes decoded so far still count.
    while (size - count > kLongestBlock && hasMore()) {
        const uint8_t control = encoded[0];
        encoded = encoded.subspan(1);
        uint32_t length = control & ~kRunBit;
        if (control & kRunBit) {
            if (!hasMore()) break;
            std::memset(out + count, encoded[0], length);
            encoded = encoded.subspan(1);
            count += length;
            continue;
        }
        while (length > 0 && hasMore()) {
            const auto part = uint32_t(std::min<size_t>(length, encoded.size()));
            std::memcpy(out + count, encoded.data(), part);
            encoded = encoded.subspan(part);
            count += part;
            length -= part;
        }
    }
    return count;
}
