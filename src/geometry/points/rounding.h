// From doubles and wide integers to 32 bits. Coordinates saturate and never wrap, and a number
// that is none (from a damaged file) becomes the smallest one. The four roundings of the house
// differ on purpose: half away from zero here, floor(x + 0.5) in GeoMulDivRound, truncation in
// fits and meshes, 0.5001 in arcs through three points.
#pragma once

#include <cstdint>

constexpr int32_t GeoSaturate(int64_t value)
{
    return value > INT32_MAX ? INT32_MAX : value < INT32_MIN ? INT32_MIN : int32_t(value);
}

// Toward zero.
constexpr int32_t GeoTruncate(double value)
{
    if (value >= 2147483647.0) return INT32_MAX;
    return value > -2147483648.0 ? int32_t(value) : INT32_MIN; // NaN fails the comparison
}

// Half away from zero.
constexpr int32_t GeoRound(double value)
{
    return GeoTruncate(value < 0 ? value - 0.5 : value + 0.5);
}
