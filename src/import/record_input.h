// Older drawings as a row of records, in a file or in a block of memory.
//
//   u8   length of the body; 255: u16 follows with it, in version 1 (and before the version) u32,
//        of which the low half counts
//   u8   type; 0 and 254 end the drawing
//        body
//
// The first record tells the version, 1 or 2. From version 2 on, bodies are packed, except those of
// types 96 to 160: 255 is followed by a count and the byte that stands there so many times.
#pragma once

#include "geometry/geometry_types.h"
#include "storage/services/hook_registry.h"

#include <string>
#include <vector>

enum : uint8_t { RECORD_VERSION = 255, RECORD_END = 254 };

// What a record holds. Behind its end everything is 0.
class RecordBody
{
public:
    uint8_t Byte(size_t at) const { return at < bytes.size() ? bytes[at] : 0; }
    uint16_t Word(size_t at) const { return uint16_t(Byte(at) | Byte(at + 1) << 8); }
    int16_t Short(size_t at) const { return int16_t(Word(at)); }
    uint32_t Long(size_t at) const { return uint32_t{Word(at)} | uint32_t{Word(at + 2)} << 16; }
    POINT Point(size_t at) const { return {Short(at), Short(at + 2)}; }
    RECT Rect(size_t at) const { return {Short(at), Short(at + 2), Short(at + 4), Short(at + 6)}; }
    std::string Text() const; // up to the first NUL

    std::vector<uint8_t> bytes;
};

class CRecordInput
{
public:
    CRecordInput() = default;
    CRecordInput(const CRecordInput&) = delete;
    CRecordInput& operator=(const CRecordInput&) = delete;
    ~CRecordInput();

    // False when there is no drawing of a known version.
    bool OpenFile(const char* path);
    // No more than so many bytes (0: all). With a head, nine bytes stand in front, and the size of
    // the rest from the second on.
    bool OpenMemory(HGLOBAL block, uint32_t mostBytes, bool hasHead);

    uint32_t GetFormatVersion() const { return formatVersion; }
    // Its type, again and again until it is read or passed over. Each new one is told to the host,
    // who may end the drawing there.
    uint8_t NextRecord();
    bool IsStopped() const { return isStopped; }
    uint32_t GetLength() const { return length; } // of the next record's body
    // False when the drawing ends inside the record; what is missing is 0.
    bool ReadBody(RecordBody& body);
    void SkipRecord();
    // Whether it ended inside a record, or in zeros with more behind them.
    bool IsDamaged() const { return isDamaged; }

private:
    bool ReadVersion();
    bool HasOnlyZerosLeft();
    int TakeByte(); // -1: there is none
    bool Refill();
    bool IsPacked() const { return formatVersion >= 2 && (type < 96 || type > 160); }

    CancelHook* const mustStop = HookLookup<CancelHook>(HOOK_LOAD_CANCEL);
    NumberHook* const tellProgress = HookLookup<NumberHook>(HOOK_LOAD_PROGRESS);
    HANDLE file = INVALID_HANDLE_VALUE;
    HGLOBAL memory = nullptr;
    std::vector<uint8_t> buffer;    // of a file
    std::span<const uint8_t> ahead; // in the buffer or in the memory
    size_t untold = 0;              // bytes that the host hasn't heard of, with those ahead
    uint32_t formatVersion = 0;
    uint32_t length = 0;
    uint8_t type = 0; // 0: no record has begun
    bool isStopped = false;
    bool isDamaged = false;
};
