// Device contexts, regions, bitmaps and palettes that go with their owner.
#pragma once

#include "platform/platform.h"

#include <memory>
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
