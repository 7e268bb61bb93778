// Sums and differences of points, which saturate, the lines between them, and places on these,
// truncated toward zero.
#pragma once

#include "geometry/geometry_types.h"
#include "geometry/points/rounding.h"

constexpr POINT GeoPointSum(POINT a, POINT b)
{
    return {GeoSaturate(int64_t(a.x) + b.x), GeoSaturate(int64_t(a.y) + b.y)};
}
constexpr POINT GeoPointDifference(POINT a, POINT b)
{
    return {GeoSaturate(int64_t(a.x) - b.x), GeoSaturate(int64_t(a.y) - b.y)};
}

constexpr bool GeoIsSlanted(POINT from, POINT to) // neither level nor upright
{
    return from.x != to.x && from.y != to.y;
}

constexpr int32_t GeoMiddle(int32_t a, int32_t b)
{
    return int32_t((int64_t(a) + b) / 2);
}
constexpr DPOINT GeoToDouble(POINT point)
{
    return {double(point.x), double(point.y)};
}

constexpr POINT GeoMiddle(POINT a, POINT b)
{
    return {GeoMiddle(a.x, b.x), GeoMiddle(a.y, b.y)};
}
constexpr POINT GeoThirdOfWay(POINT from, POINT to)
{
    return {int32_t((2 * int64_t(from.x) + to.x) / 3), int32_t((2 * int64_t(from.y) + to.y) / 3)};
}
