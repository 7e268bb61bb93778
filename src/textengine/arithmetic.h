// Lengths come from files: they are added in 64 bits and saturate. Where the engine rounds, it
// adds one half with or without the sign of the value; the two differ below zero.
#pragma once

#include "textengine/engine_types.h"

#include <algorithm>
#include <cstdint>

constexpr int32_t TeSaturate(int64_t value)
{
    return int32_t(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX));
}

constexpr int32_t TeTruncate(double value) // toward zero
{
    value = value > -2147483648.0 ? value : -2147483648.0; // NaN fails the comparison
    value = value < 2147483647.0 ? value : 2147483647.0;
    return int32_t(value);
}

constexpr int32_t TeRound(double value) // half away from zero
{
    return TeTruncate(value + (value < 0 ? -0.5 : 0.5));
}

// ---- rectangles; one without width or height doesn't count in a union ----
constexpr int64_t TeRight(const TERECT& rect)
{
    return int64_t(rect.x) + rect.width;
}
constexpr int64_t TeBottom(const TERECT& rect)
{
    return int64_t(rect.y) + rect.height;
}

constexpr TERECT TeRectUnion(const TERECT& a, const TERECT& b)
{
    if (a.width == 0 || a.height == 0) return b;
    if (b.width == 0 || b.height == 0) return a;
    const int32_t x = std::min(a.x, b.x), y = std::min(a.y, b.y);
    return {x, y, TeSaturate(std::max(TeRight(a), TeRight(b)) - x),
            TeSaturate(std::max(TeBottom(a), TeBottom(b)) - y)};
}

constexpr bool TeRectsMeet(const TERECT& a, const TERECT& b) // touching edges count
{
    return a.x <= TeRight(b) && b.x <= TeRight(a) && a.y <= TeBottom(b) && b.y <= TeBottom(a);
}
