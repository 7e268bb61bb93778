// Device contexts, regions, bitmaps and palettes that go with their owner, and the end of memory.
#pragma once

#include "platform/platform.h"

#include <memory>
#include <new>
#include <type_traits>

struct DCDeleter {
    void operator()(HDC dc) const { DeleteDC(dc); }
};
using UNIQUEDC = std::unique_ptr<std::remove_pointer_t<HDC>, DCDeleter>;

struct ObjectDeleter {
    void operator()(HGDIOBJ object) const { DeleteObject(object); }
};
using UNIQUEREGION = std::unique_ptr<std::remove_pointer_t<HRGN>, ObjectDeleter>;
using UNIQUEBITMAP = std::unique_ptr<std::remove_pointer_t<HBITMAP>, ObjectDeleter>;
using UNIQUEPALETTE = std::unique_ptr<std::remove_pointer_t<HPALETTE>, ObjectDeleter>;

// For pictures that are kept: where memory ends in a call of the layer, only this is missing.
class MemoryWatch
{
public:
    MemoryWatch() { SetLastError(0); }
    MemoryWatch(const MemoryWatch&) = delete;
    MemoryWatch& operator=(const MemoryWatch&) = delete;
    ~MemoryWatch()
    {
        if (!HasEnded()) SetLastError(previous);
    }

    void Check() const
    {
        if (HasEnded()) throw std::bad_alloc();
    }

private:
    static bool HasEnded() { return GetLastError() == ERROR_NOT_ENOUGH_MEMORY; }

    const uint32_t previous = GetLastError();
};
