// Bytes that come as many as a file says.
#pragma once

#include "storage/stream/document_stream.h"

#include <algorithm>
#include <vector>

// Memory grows only with the bytes that arrive.
inline bool SymReadBytes(CDocStream& stream, uint32_t size, std::vector<uint8_t>& bytes)
{
    constexpr uint32_t kPortion = 1 << 16;

    bytes.clear();
    while (bytes.size() < size) {
        const size_t done = bytes.size();
        const uint32_t portion = std::min(size - uint32_t(done), kPortion);
        bytes.resize(done + portion);
        if (!stream.Read(&bytes[done], portion)) return false;
    }
    return true;
}
