// A region that goes with its owner.
#pragma once

#include "platform/platform.h"

#include <memory>
#include <type_traits>

struct RegionDeleter {
    void operator()(HRGN region) const { DeleteObject(region); }
};
using UNIQUEREGION = std::unique_ptr<std::remove_pointer_t<HRGN>, RegionDeleter>;
