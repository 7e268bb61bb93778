// The bytes of a block of global memory, as programs hand them on.
#pragma once

#include "platform/platform.h"

#include <algorithm>
#include <string>
#include <string_view>

class MemoryBlock
{
public:
    explicit MemoryBlock(HGLOBAL block) : block(block) {} // to be freed
    explicit MemoryBlock(std::string_view bytes) : block(GlobalAlloc(GMEM_MOVEABLE, bytes.size()))
    {
        std::ranges::copy(bytes, static_cast<char*>(GlobalLock(block)));
        GlobalUnlock(block);
    }
    MemoryBlock(const MemoryBlock&) = delete;
    MemoryBlock& operator=(const MemoryBlock&) = delete;
    ~MemoryBlock() { GlobalFree(block); }

    std::string GetBytes() const
    {
        const std::string bytes(static_cast<const char*>(GlobalLock(block)), GlobalSize(block));
        GlobalUnlock(block);
        return bytes;
    }

    const HGLOBAL block;
};
