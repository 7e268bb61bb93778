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

// Toward zero. Two selections and no branch, so that loops over points stay fast.
constexpr int32_t GeoTruncate(double value)
{
    value = value > -2147483648.0 ? value : -2147483648.0; // NaN fails the comparison
    value = value < 2147483647.0 ? value : 2147483647.0;
    return int32_t(value);
}

// Half away from zero.
constexpr int32_t GeoRound(double value)
{
    return GeoTruncate(value + (value < 0 ? -0.5 : 0.5));
}
