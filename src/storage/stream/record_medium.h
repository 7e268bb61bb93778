// Where the bytes of a record file lie: in a stream of a compound file, a plain file, a block of
// memory, or nowhere. A medium is either read or written; writing only ever adds at its end, and
// may overwrite what it wrote before.
#pragma once

#include "platform/platform.h"

#include <cstdint>
#include <memory>
#include <span>

constexpr int32_t MEDIUM_NO_MEMORY = int32_t(0x80030008); // beside the results of storages

class CRecordMedium
{
public:
    virtual ~CRecordMedium() = default;

    // The next bytes that lie in memory, valid until the next call. None at the end, and none when
    // they can't be read.
    virtual std::span<const uint8_t> Peek() = 0;
    virtual void Advance(size_t size) = 0; // past bytes that Peek has shown
    virtual bool Seek(uint64_t position) = 0;
    virtual uint64_t GetSize() = 0;

    virtual bool Write(const void* bytes, size_t size) = 0;
    virtual bool Overwrite(uint64_t position, const void* bytes, size_t size) = 0;
    virtual bool Close() { return true; } // false: the last bytes were not written

    virtual uint64_t GetPosition() const = 0;
    virtual HGLOBAL DetachBlock() { return nullptr; } // a block of memory, now the caller's

    int32_t GetFailure() const { return failure; } // STG_OK, or why a call failed

protected:
    int32_t failure = STG_OK;
};

// Null when the file can't be opened or made: GetLastError tells why.
std::unique_ptr<CRecordMedium> RecordMediumInFile(const char* path, bool forWriting);
std::unique_ptr<CRecordMedium> RecordMediumInStream(IStream* stream); // takes the reference over
std::unique_ptr<CRecordMedium> RecordMediumInMemory(HGLOBAL block);   // null: a new one
std::unique_ptr<CRecordMedium> RecordMediumNowhere();

int32_t RecordMediumLastError(); // GetLastError as the result of a storage
