// A document stream in memory that shows every byte. Numbers of variable length take four bytes
// here, and nested records only check that they are closed.
#pragma once

#include "storage/stream/document_stream.h"

#include <cstring>
#include <utility>
#include <vector>

// Keeps a document stream in a byte vector, so a test can write a record, look at its bytes and
// read it back. Writing appends at the end, while reading moves its own position on from the
// start. Both kinds of record share one depth counter, and the number given out on opening has to
// match on closing.
class MemoryStream final : public CDocStream
{
public:
    explicit MemoryStream(std::vector<uint8_t> bytes = {}, uint16_t version = 0)
        : CDocStream(STREAMOPTIONS{}), bytes(std::move(bytes))
    {
        formatVersion = version;
    }

    bool Read(void* data, uint32_t size) override
    {
        // Comparing with what is left cannot overflow as position + size might. A read that is too
        // long changes neither the data nor the position.
        if (size > bytes.size() - position) return false;
        std::memcpy(data, bytes.data() + position, size);
        position += size;
        return true;
    }
    bool Write(const void* data, uint32_t size) override
    {
        const auto* from = static_cast<const uint8_t*>(data);
        bytes.insert(bytes.end(), from, from + size);
        return true;
    }
    bool ReadVarUInt(uint32_t& value, uint32_t* = nullptr) override { return ReadValue(value); }
    bool WriteVarUInt(uint32_t value, uint32_t* = nullptr) override { return WriteValue(value); }
    bool BeginWriteRecord(uint32_t& record, uint32_t) override { return Begin(record); }
    // Records close in reverse order: of 0 and 1, closing 0 first leaves a depth of 1 and returns
    // false.
    bool EndWriteRecord(uint32_t record) override { return --depth == record; }
    bool BeginReadRecord(uint32_t& record, uint32_t, uint32_t* = nullptr) override
    {
        return Begin(record);
    }
    bool EndReadRecord(uint32_t record) override { return --depth == record; }

    std::vector<uint8_t> bytes;
    size_t position = 0;
    uint32_t depth = 0; // of open records

private:
    bool Begin(uint32_t& record)
    {
        record = depth++;
        return true;
    }
};
