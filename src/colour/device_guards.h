// Device contexts and regions that go with their owner.
#pragma once

#include "platform/platform.h"

#include <memory>
#include <type_traits>

struct DCDeleter {
    void operator()(HDC dc) const { DeleteDC(dc); }
};
using UNIQUEDC = std::unique_ptr<std::remove_pointer_t<HDC>, DCDeleter>;

struct RegionDeleter {
    void operator()(HRGN region) const { DeleteObject(region); }
};
using UNIQUEREGION = std::unique_ptr<std::remove_pointer_t<HRGN>, RegionDeleter>;
