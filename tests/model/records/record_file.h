// Record files in memory: what a test writes into one, and what is read out of it.
#pragma once

#include "storage/stream/record_stream.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

using Bytes = std::vector<uint8_t>;

inline Bytes WriteRecordFile(uint16_t version, const std::function<bool(CRecordStream&)>& write)
{
    CRecordStream stream(RECORD_MEMORY | RECORD_RAW_BODY, {}, version);
    std::string path;
    HGLOBAL block = nullptr;
    EXPECT_EQ(stream.Create(path), 0);
    EXPECT_TRUE(write(stream));
    EXPECT_TRUE(stream.Close(true, &block));
    const auto* bytes = static_cast<const uint8_t*>(GlobalLock(block));
    const Bytes file(bytes, bytes + GlobalSize(block));
    GlobalUnlock(block);
    GlobalFree(block);
    return file;
}

// A stream that stands at the first record.
class RecordFile
{
public:
    explicit RecordFile(const Bytes& bytes) : stream(RECORD_MEMORY)
    {
        const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, bytes.size());
        std::copy(bytes.begin(), bytes.end(), static_cast<uint8_t*>(GlobalLock(block)));
        GlobalUnlock(block);
        std::string path;
        EXPECT_EQ(stream.Open(path, block), 0);
    }
    ~RecordFile() { stream.Close(false); }

    CRecordStream stream;
};
