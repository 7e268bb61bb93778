// What the library asks of ExtTextOutA beside the options that hosts know.
#pragma once

#include <cstdint>

enum : uint32_t {
    // Small letters may move by a pixel, so that words don't look torn. Metafiles have them where
    // they belong.
    ETO_EVEN = 0x10000,
    // The position and the advances are in quarters of a pixel, where turned letters may stand. The
    // context isn't scaled, and has pixels.
    ETO_QUARTERS = 0x20000
};
