// Numbers as the engine's streams have them: the most significant byte first.
#pragma once

#include "textengine/text_host.h"

#include <array>
#include <cstdint>
#include <span>
#include <vector>

class CBytesToWrite
{
public:
    void Add16(uint32_t value)
    {
        bytes.push_back(uint8_t(value >> 8));
        bytes.push_back(uint8_t(value));
    }
    void Add32(uint32_t value)
    {
        Add16(value >> 16);
        Add16(value);
    }
    void AddRect(const TERECT& rect)
    {
        for (const int32_t value : {rect.x, rect.y, rect.width, rect.height})
            Add32(uint32_t(value));
    }
    void AddZeros(size_t count) { bytes.insert(bytes.end(), count, 0); }

    bool Send(CTextHost& host) const
    {
        return host.WriteBytes(bytes.data(), bytes.size()) == bytes.size();
    }

private:
    std::vector<uint8_t> bytes;
};

// Takes numbers out of bytes that are there; whoever reads asks for a whole record first.
class CBytesRead
{
public:
    explicit CBytesRead(const uint8_t* at) : at(at) {}

    uint16_t Take16()
    {
        at += 2;
        return uint16_t(at[-2] << 8 | at[-1]);
    }
    uint32_t Take32()
    {
        const uint32_t high = Take16();
        return high << 16 | Take16();
    }
    int32_t TakeInt() { return int32_t(Take32()); }
    TERECT TakeRect()
    {
        const int32_t x = TakeInt(), y = TakeInt(), width = TakeInt();
        return {x, y, width, TakeInt()};
    }
    void Skip(size_t count) { at += count; }

private:
    const uint8_t* at;
};

inline bool ReadRecord(CTextHost& host, std::span<uint8_t> record) // false when it is cut short
{
    return host.ReadBytes(record.data(), record.size()) == record.size();
}

// Calls take(bytes) for each of `count` entries of one size. A count from a file makes no room for
// more than the bytes that come.
template <class TAKE> bool ReadEntries(CTextHost& host, size_t count, size_t size, const TAKE& take)
{
    std::vector<uint8_t> entries;
    while (count > 0) {
        const size_t now = count < 4096 ? count : 4096;
        entries.resize(now * size);
        if (!ReadRecord(host, entries)) return false;
        for (size_t i = 0; i < now; ++i)
            take(CBytesRead(entries.data() + i * size));
        count -= now;
    }
    return true;
}
