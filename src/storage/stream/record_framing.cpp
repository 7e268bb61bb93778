// Records, their lengths, and the way of the body's bytes between a class that reads or writes and
// the encoder.
//
// A length comes before its record's body, and is known only after it. So four bytes are kept free:
// while they still wait in the body buffer, a short record gets a short length and its bytes move
// up; a long record gets its length in all four, wherever they lie by then.
#include "storage/stream/format_versions.h"
#include "storage/stream/record_medium.h"
#include "storage/stream/record_stream.h"
#include "storage/stream/run_length_body.h"

#include <algorithm>
#include <cstring>
#include <new>

namespace
{

constexpr uint32_t kBodyWaits = 8192; // written bytes that wait for the encoder, at most
constexpr uint32_t kReadAhead = 4096; // decoded bytes that wait for a reader, at most
constexpr uint32_t kLengthLimit = 1u << 30;
constexpr uint32_t kFramesAroundSymbols = RECORDFRAME_CONTENT | RECORDFRAME_PART |
                                          RECORDFRAME_STYLES | RECORDFRAME_SYMBOL |
                                          RECORDFRAME_SYMBOL_PART;
constexpr uint32_t kFramesWithoutLength = RECORDFRAME_VALUE | RECORDFRAME_PART |
                                          RECORDFRAME_SYMBOL | RECORDFRAME_SHAPE | RECORDFRAME_TEXT;
constexpr uint8_t kFreeLength[] = {0xC0, 0, 0, 0};

// The form of four bytes, which holds any length.
void PackLong(uint32_t value, uint8_t* bytes)
{
    bytes[0] = uint8_t(0xC0 | value >> 24);
    bytes[1] = uint8_t(value >> 16);
    bytes[2] = uint8_t(value >> 8);
    bytes[3] = uint8_t(value);
}

// The shortest form of a number: one, two or four bytes, most significant first.
uint32_t PackVarUInt(uint32_t value, uint8_t* bytes)
{
    if (value < 0x80) {
        bytes[0] = uint8_t(value);
        return 1;
    }
    if (value < 0x4000) {
        bytes[0] = uint8_t(0x80 | value >> 8);
        bytes[1] = uint8_t(value);
        return 2;
    }
    PackLong(value, bytes);
    return 4;
}

// For a record that still waits in the buffer. Answers how many bytes it gets shorter: only lengths
// up to 1024 take fewer, though two bytes would hold more.
uint32_t SettleLength(uint8_t* place, uint32_t length)
{
    if (length > 1024) {
        PackLong(length, place);
        return 0;
    }
    const uint32_t size = PackVarUInt(length, place);
    std::memmove(place + size, place + sizeof kFreeLength, length);
    return sizeof kFreeLength - size;
}

} // namespace

// ---- numbers ----

// Nearly all are lengths of one byte.
bool CRecordStream::ReadVarUInt(uint32_t& value, uint32_t* size)
{
    if (state != State::Reading || bodyNext >= readEnd || body[bodyNext] >= 0x80) {
        return ReadLongVarUInt(value, size);
    }
    value = body[bodyNext++];
    if (size) *size = 1;
    return true;
}

bool CRecordStream::ReadLongVarUInt(uint32_t& value, uint32_t* size)
{
    uint8_t bytes[4];
    if (Read(bytes, 1)) {
        const uint32_t count = bytes[0] < 0x80 ? 1 : bytes[0] < 0xC0 ? 2 : 4;
        if (size) *size = count;
        if (count == 1 || Read(bytes + 1, count - 1)) {
            value = count == 1 ? bytes[0] : bytes[0] & 0x3F;
            for (uint32_t i = 1; i < count; ++i)
                value = value << 8 | bytes[i];
            return true;
        }
    }
    SetStatus(DOCSTATUS_READ_FAILED);
    return false;
}

bool CRecordStream::WriteVarUInt(uint32_t value, uint32_t* size)
{
    uint8_t bytes[4];
    const uint32_t count = PackVarUInt(value, bytes);
    if (size) *size = count;
    if (Write(bytes, count)) return true;
    SetStatus(DOCSTATUS_WRITE_FAILED);
    return false;
}

// ---- records ----

// The newest formats leave out lengths that their readers know or don't need.
bool CRecordStream::IsLengthSuppressed(uint32_t framing) const
{
    return (formatVersion == FORMAT_PAGES && framing & kFramesWithoutLength) ||
           (formatVersion >= FORMAT_RECORDS_5 && framing & RECORDFRAME_VALUE);
}

bool CRecordStream::BeginWriteRecord(uint32_t& record, uint32_t framing)
try {
    Record begun{.hasLength = !IsLengthSuppressed(framing), .position = GetBodyPosition()};
    bool isWritten = state == State::Writing;
    if (begun.hasLength && encoding == Encoding::Deflate) {
        index.push_back(0);
        begun.slot = uint32_t(index.size());
        isWritten = isWritten && begun.slot < kLengthLimit && WriteVarUInt(begun.slot);
        begun.position = GetBodyPosition();
    } else if (begun.hasLength) {
        isWritten = isWritten && Write(kFreeLength, kLengthSize);
    }
    if (!isWritten) {
        SetStatus(DOCSTATUS_WRITE_FAILED);
        return false;
    }
    records.push_back(begun);
    record = uint32_t(records.size() - 1);
    return true;
} catch (const std::bad_alloc&) {
    SetNoMemory();
    return false;
}

bool CRecordStream::EndWriteRecord(uint32_t record)
{
    if (state != State::Writing || record >= records.size()) return false;
    const Record& ended = records[record];
    uint64_t length = bodyStart + bodyEnd - ended.position;
    bool isWritten = true;
    if (ended.slot != 0) {
        isWritten = length <= UINT32_MAX;
        index[ended.slot - 1] = uint32_t(length);
    } else if (ended.hasLength) {
        length -= kLengthSize;
        if (length >= kLengthLimit) {
            isWritten = false;
        } else if (ended.position < bodyStart + bodyNext) {
            isWritten = OverwriteLength(ended, uint32_t(length));
        } else {
            bodyEnd -= SettleLength(&body[ended.position - bodyStart], uint32_t(length));
        }
    }
    records.erase(records.begin() + record, records.end());
    if (!isWritten) SetStatus(DOCSTATUS_WRITE_FAILED);
    return isWritten;
}

// A length that has left the buffer, or some of its bytes.
bool CRecordStream::OverwriteLength(const Record& record, uint32_t length)
{
    uint8_t bytes[kLengthSize];
    PackLong(length, bytes);
    // Where the first byte lies on the medium, and how many of the four have gone there.
    uint64_t at = record.placedAt;
    uint32_t gone = kLengthSize;
    if (at == 0) {
        at = record.position;
        gone = uint32_t(std::min<uint64_t>(bodyStart + bodyNext - at, kLengthSize));
    } else if (at >= medium->GetPosition()) {
        runLength->Overwrite(at - medium->GetPosition(), bytes, kLengthSize);
        return true;
    }
    std::memcpy(&body[bodyNext], bytes + gone, kLengthSize - gone);
    if (medium->Overwrite(at, bytes, gone)) return true;
    SetStatusFromScode(medium->GetFailure(), DOCSTATUS_WRITE_FAILED);
    return false;
}

bool CRecordStream::BeginReadRecord(uint32_t& record, uint32_t framing, uint32_t* length)
try {
    const bool hasLength = !IsLengthSuppressed(framing);
    uint64_t end = GetReadEnd();
    uint32_t stored = 0;
    if (hasLength) {
        bool isRead = ReadVarUInt(stored);
        if (isRead && encoding == Encoding::Deflate) {
            isRead = stored >= 1 && stored <= index.size();
            if (isRead) stored = index[stored - 1];
        }
        if (!isRead) {
            SetStatus(DOCSTATUS_RECORD_ERROR);
            return false;
        }
        end = std::min(end, bodyStart + bodyNext + stored);
    }
    records.push_back({.hasLength = hasLength,
                       .mayHoldSymbols = (framing & kFramesAroundSymbols) != 0,
                       .end = end});
    LimitReading();
    record = uint32_t(records.size() - 1);
    if (length) *length = stored;
    return true;
} catch (const std::bad_alloc&) {
    SetNoMemory();
    return false;
}

bool CRecordStream::EndReadRecord(uint32_t record)
{
    if (state != State::Reading || record >= records.size()) return false;
    const Record& ended = records[record];
    const uint64_t rest = ended.hasLength ? ended.end - (bodyStart + bodyNext) : 0;
    if (rest > 0 && ended.mayHoldSymbols) SetDamaged(); // it would be lost
    records.erase(records.begin() + record, records.end());
    LimitReading();
    return rest == 0 || SkipBytes(rest);
}

bool CRecordStream::IsAtRecordEnd(uint32_t* remaining) const
{
    if (remaining) *remaining = 0;
    if (state != State::Reading || records.empty() || !records.back().hasLength) return false;
    return GetBodyPosition() >= records.back().end;
}

uint64_t CRecordStream::GetBodyPosition() const
{
    return bodyStart + (state == State::Writing ? bodyEnd : bodyNext);
}

uint64_t CRecordStream::GetReadEnd() const
{
    return records.empty() ? UINT64_MAX : records.back().end;
}

void CRecordStream::LimitReading()
{
    readEnd = uint32_t(std::min<uint64_t>(bodyEnd, GetReadEnd() - bodyStart));
}

bool CRecordStream::GetPosition(uint32_t* position)
{
    if (position) *position = uint32_t(GetBodyPosition());
    return true;
}

// ---- reading ----

bool CRecordStream::Read(void* data, uint32_t size)
{
    if (state != State::Reading) return false;
    if (size > readEnd - bodyNext) return ReadOn(static_cast<uint8_t*>(data), size);
    std::copy_n(&body[bodyNext], size, static_cast<uint8_t*>(data)); // null is fine for no bytes
    bodyNext += size;
    return true;
}

// Much at once is decoded where the caller wants it.
bool CRecordStream::ReadOn(uint8_t* out, uint32_t size)
{
    if (size > GetReadEnd() - GetBodyPosition()) return false;
    for (;;) {
        const uint32_t part = std::min(size, bodyEnd - bodyNext);
        std::copy_n(&body[bodyNext], part, out);
        bodyNext += part;
        out += part;
        size -= part;
        if (size == 0) return true;
        if (size < kReadAhead) {
            if (!Refill()) return false;
            continue;
        }
        const uint32_t decoded = Decode(out, size);
        bodyStart += bodyEnd + decoded;
        bodyNext = bodyEnd = readEnd = 0;
        out += decoded;
        size -= decoded;
        if (decoded == 0 || isBroken) return false;
    }
}

bool CRecordStream::Refill()
{
    bodyStart += bodyEnd;
    bodyNext = 0;
    bodyEnd = Decode(body.get(), kReadAhead);
    LimitReading();
    return bodyEnd > 0 && !isBroken;
}

bool CRecordStream::Skip(uint32_t size)
{
    return state == State::Reading && size <= GetReadEnd() - GetBodyPosition() && SkipBytes(size);
}

bool CRecordStream::SkipBytes(uint64_t size)
{
    for (;;) {
        const auto part = uint32_t(std::min<uint64_t>(size, bodyEnd - bodyNext));
        bodyNext += part;
        size -= part;
        if (size == 0) return true;
        if (!Refill()) return false;
    }
}

uint32_t CRecordStream::Decode(uint8_t* out, uint32_t size)
{
    if (encoding == Encoding::RunLength) return RleDecode(out, size);
    if (encoding == Encoding::Deflate) return InflateRead(out, size);
    const std::span<const uint8_t> bytes = TakeRaw(size);
    std::copy(bytes.begin(), bytes.end(), out);
    return uint32_t(bytes.size());
}

// The medium's next bytes where they lie. The host hears of each 1024 of them and may stop there.
std::span<const uint8_t> CRecordStream::TakeRaw(size_t wanted)
{
    std::span<const uint8_t> bytes = medium->Peek();
    if (bytes.empty() && medium->GetFailure() != STG_OK) {
        SetStatusFromScode(medium->GetFailure(), DOCSTATUS_READ_FAILED);
        isBroken = true;
    }
    if (rawLimit != 0) {
        bytes =
            bytes.first(size_t(std::min<uint64_t>(bytes.size(), rawLimit - medium->GetPosition())));
    }
    wanted = std::min(wanted, bytes.size());
    while (rawSeen < wanted && !isBroken) {
        const size_t piece = std::min<size_t>(kPiece, bytes.size() - rawSeen);
        ReportProgress(uint32_t(piece));
        if (AskCancelled()) {
            SetStatus(DOCSTATUS_CANCELLED);
            isBroken = true;
        } else {
            rawSeen += piece;
        }
    }
    bytes = bytes.first(std::min(wanted, rawSeen));
    rawSeen -= bytes.size();
    medium->Advance(bytes.size());
    return bytes;
}

// ---- writing ----

bool CRecordStream::Write(const void* data, uint32_t size)
{
    if (state != State::Writing) return false;
    if (size > kBodyWaits - (bodyEnd - bodyNext)) {
        return WriteOn(static_cast<const uint8_t*>(data), size);
    }
    std::copy_n(static_cast<const uint8_t*>(data), size, &body[bodyEnd]);
    bodyEnd += size;
    return true;
}

// Much at once goes past the buffer: no record around it is short any more. The run-length encoder
// is the exception, because it must learn which of the bytes are lengths.
bool CRecordStream::WriteOn(const uint8_t* bytes, uint32_t size)
{
    if (size >= kBodyWaits && encoding != Encoding::RunLength) {
        if (!SpillBody(bodyEnd - bodyNext) || !Encode(bytes, size)) return false;
        bodyStart += uint64_t{bodyEnd} + size;
        bodyNext = bodyEnd = 0;
        return true;
    }
    while (size > 0) {
        if (bodyEnd - bodyNext == kBodyWaits && !SpillBody(kPiece)) return false;
        const uint32_t part = std::min(size, kBodyWaits - (bodyEnd - bodyNext));
        std::copy_n(bytes, part, &body[bodyEnd]);
        bodyEnd += part;
        bytes += part;
        size -= part;
    }
    return true;
}

// Gives the first waiting bytes to the encoder. There is always room for 8192 behind the others.
bool CRecordStream::SpillBody(uint32_t size)
{
    if (encoding == Encoding::RunLength) {
        if (!RleEncode(size)) return false;
    } else if (!Encode(&body[bodyNext], size)) {
        return false;
    }
    bodyNext += size;
    if (bodyNext > kBodyRoom - kBodyWaits) {
        std::memmove(&body[0], &body[bodyNext], bodyEnd - bodyNext);
        bodyStart += bodyNext;
        bodyEnd -= bodyNext;
        bodyNext = 0;
    }
    return true;
}

bool CRecordStream::Encode(const uint8_t* bytes, uint32_t size)
{
    return encoding == Encoding::Deflate ? DeflateWrite(bytes, size, false) : WriteRaw(bytes, size);
}

bool CRecordStream::WriteRaw(const void* bytes, size_t size)
try {
    if (size == 0 || medium->Write(bytes, size)) return true;
    SetStatusFromScode(medium->GetFailure(), DOCSTATUS_WRITE_FAILED);
    return false;
} catch (const std::bad_alloc&) {
    SetNoMemory();
    return false;
}
