// Kind codes that only older chunk files have, and the none styles that are still written so.
#pragma once

#include <cstdint>

inline constexpr uint32_t kOldNoneKind = 1;    // fills, lines and effects without a carried word
inline constexpr uint32_t kOldStrokedKind = 3; // wide lines that always had a fill
