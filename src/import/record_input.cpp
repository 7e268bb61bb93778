/*
 * Cuts the bytes of a file or a block of memory into records and unpacks their bodies. Opening
 * demands a version record first, because the version decides how later lengths and bodies are
 * read. NextRecord then reads a length and a type and keeps them until ReadBody or SkipRecord uses
 * the body up. They all draw on the span ahead, which Refill renews from a file; a block of memory
 * is there as a whole from the start.
 */
#include "import/record_input.h"

#include <algorithm>
#include <cstring>

namespace
{

constexpr size_t kBufferSize = 32767;
constexpr size_t kHeadSize = 9;
constexpr uint8_t kLongLength = 255, kRun = 255;

} // namespace

std::string RecordBody::Text() const
{
    return {bytes.begin(), std::ranges::find(bytes, 0)};
}

CRecordInput::~CRecordInput()
{
    if (file != INVALID_HANDLE_VALUE) CloseHandle(file);
    if (memory) GlobalUnlock(memory);
}

bool CRecordInput::OpenFile(const char* path)
{
    file = CreateFileA(path, GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, nullptr,
                       OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, nullptr);
    return file != INVALID_HANDLE_VALUE && ReadVersion();
}

bool CRecordInput::OpenMemory(HGLOBAL block, uint32_t mostBytes, bool hasHead)
{
    const auto* bytes = static_cast<const uint8_t*>(GlobalLock(block));
    if (!bytes) return false;
    // Kept only once the lock has succeeded, since the destructor unlocks whatever stands here.
    memory = block;
    ahead = {bytes, GlobalSize(block)};
    if (hasHead) {
        if (ahead.size() < kHeadSize) return false;
        RecordBody head;
        head.bytes.assign(ahead.begin(), ahead.begin() + kHeadSize);
        ahead = ahead.subspan(kHeadSize);
        ahead = ahead.first(std::min<size_t>(ahead.size(), head.Long(1)));
    }
    if (mostBytes != 0) ahead = ahead.first(std::min<size_t>(ahead.size(), mostBytes));
    untold = ahead.size();
    return ReadVersion();
}

bool CRecordInput::ReadVersion()
{
    RecordBody body;
    if (NextRecord() != RECORD_VERSION || length != 1 || !ReadBody(body)) return false;
    formatVersion = body.Byte(0);
    return formatVersion == 1 || formatVersion == 2;
}

bool CRecordInput::Refill()
{
    if (file == INVALID_HANDLE_VALUE) return false;
    buffer.resize(kBufferSize);
    uint32_t size = 0;
    if (!ReadFile(file, buffer.data(), uint32_t(kBufferSize), &size, nullptr)) size = 0;
    ahead = std::span(buffer).first(size);
    untold += size;
    return size > 0;
}

int CRecordInput::TakeByte()
{
    if (ahead.empty() && !Refill()) return -1;
    const uint8_t byte = ahead.front();
    ahead = ahead.subspan(1);
    return byte;
}

bool CRecordInput::HasOnlyZerosLeft()
{
    int byte = 0;
    while (byte == 0) {
        byte = TakeByte();
    }
    return byte < 0;
}

uint8_t CRecordInput::NextRecord()
{
    if (type != 0) return type;
    const int shortLength = TakeByte();
    length = uint32_t(std::max(shortLength, 0));
    // The bytes 255, 44, 1 give 44 + 256 = 300. Before version 2, two more bytes follow and are
    // dropped.
    if (length == kLongLength) {
        length = uint32_t(std::max(TakeByte(), 0));
        length |= uint32_t(std::max(TakeByte(), 0)) << 8;
        for (int unused = formatVersion == 2 ? 2 : 0; unused < 2; ++unused) {
            TakeByte();
        }
    }
    const int next = TakeByte();
    // Zeros up to the end count as padding, and so does an end without RECORD_END. A length
    // without a type, or anything but zeros behind a type of 0, is damage.
    if (next <= 0 && (shortLength > 0 || !HasOnlyZerosLeft())) isDamaged = true;
    // Only what was used since the last call is told: with 100 bytes untold and 88 still ahead,
    // 12.
    if (tellProgress) tellProgress(uint32_t(untold - ahead.size()));
    untold = ahead.size();
    isStopped = mustStop && mustStop() != 0;
    type = uint8_t(next > 0 && !isStopped ? next : int{RECORD_END});
    return type;
}

bool CRecordInput::ReadBody(RecordBody& body)
{
    std::vector<uint8_t>& bytes = body.bytes;
    bytes.clear();
    bytes.reserve(length);
    const bool isPacked = IsPacked();
    // The length counts unpacked bytes. With a length of 5, the bytes 7, 255, 3, 0, 9 become 7, 0,
    // 0, 0, 9. Plain bytes are copied up to the next 255, and a run is taken only when it stands
    // in front, byte by byte, as it may cross into the next buffer. A run that is too long is cut
    // at the length.
    while (bytes.size() < length && (!ahead.empty() || Refill())) {
        const size_t wanted = length - bytes.size();
        std::span<const uint8_t> plain = ahead.first(std::min(ahead.size(), wanted));
        const void* const run = isPacked ? std::memchr(plain.data(), kRun, plain.size()) : nullptr;
        if (run) plain = {plain.data(), static_cast<const uint8_t*>(run)};
        bytes.insert(bytes.end(), plain.begin(), plain.end());
        ahead = ahead.subspan(plain.size());
        if (!plain.empty()) continue;
        TakeByte();
        const int count = TakeByte(), value = TakeByte();
        if (value < 0) break;
        bytes.insert(bytes.end(), std::min(size_t(count), wanted), uint8_t(value));
    }
    const bool isWhole = bytes.size() == length;
    if (!isWhole) isDamaged = true;
    bytes.resize(length);
    length = 0;
    type = 0;
    return isWhole;
}

void CRecordInput::SkipRecord()
{
    if (type == 0) return;
    // A packed body takes up another number of bytes than its length says, so it has to be
    // unpacked to find its end.
    RecordBody unused;
    ReadBody(unused);
}
