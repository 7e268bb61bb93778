// What the library asks of ExtTextOutA beside the options that hosts know.
#pragma once

#include <cstdint>

// Small letters may move by a pixel, so that words don't look torn. Metafiles have them where they
// belong.
enum : uint32_t { ETO_EVEN = 0x10000 };
