/*
 * Finds where the lines of a dimension meet and end. DimAlignedFeet brings the other functions
 * together: level and upright pairs of points just lend their coordinates, while slanted ones need
 * a slope, crossings and a lengthening along a direction. Taking the two special cases out first
 * keeps every slope there finite and other than zero.
 */
#include "model/annotations/dimension_geometry.h"

#include "geometry/points/fixed_angles.h"
#include "geometry/points/point_algebra.h"
#include "geometry/points/rounding.h"

#include <cmath>

double DimSlope(POINT a, POINT b)
{
    return (double(b.y) - a.y) / (double(b.x) - a.x);
}

POINT DimIntersectLines(POINT a, double slopeA, POINT b, double slopeB)
{
    // Each line is y = height + slope * x; equal slopes would divide by zero. Slope 1 through (0,
    // 0) and -1 through (4, 0) have heights 0 and 4 and meet at (2, 2).
    const double heightA = a.y - a.x * slopeA, heightB = b.y - b.x * slopeB;
    return {GeoTruncate((heightA - heightB) / (slopeB - slopeA)),
            GeoTruncate((slopeB * heightA - slopeA * heightB) / (slopeB - slopeA))};
}

POINT DimPointToward(POINT point, int32_t distance, POINT from, POINT to)
{
    constexpr double kFlat = 8; // there, the sine has few steps
    const double dx = double(to.x) - from.x, dy = double(to.y) - from.y;
    if (dx == 0 && dy == 0) return point;
    const ANGLE10 angle = GeoDirection(from, to);
    double x, y;
    // The second coordinate follows from the ratio of the differences, which keeps the point on
    // the line. Neither branch divides by zero: the first needs dx to be larger, and in the second
    // dy = 0 would mean that both are zero.
    if (std::abs(dx) > kFlat * std::abs(dy)) {
        x = double(GeoCos(angle)) * distance / kFixedOne;
        y = x * dy / dx;
    } else {
        y = double(GeoSin(angle)) * distance / kFixedOne;
        x = y * dx / dy;
    }
    return {GeoSaturate(int64_t{point.x} + GeoTruncate(x)),
            GeoSaturate(int64_t{point.y} + GeoTruncate(y))};
}

int32_t DimPointBeyond(int32_t point, int32_t line, int32_t extension)
{
    // The line is crossed away from the point: from 100 over 40 with an extension of 10 to 30,
    // from 40 over 100 to 110. On the line itself, the way goes up in value.
    return GeoSaturate(line < point ? int64_t{line} - extension : int64_t{line} + extension);
}

DIMFEET DimAlignedFeet(POINT a, POINT b, POINT through, int32_t extension)
{
    if (a.x == b.x) {
        const int32_t beyond = DimPointBeyond(a.x, through.x, extension);
        return {{through.x, a.y}, {through.x, b.y}, {beyond, a.y}, {beyond, b.y}};
    }
    if (a.y == b.y) {
        const int32_t beyond = DimPointBeyond(a.y, through.y, extension);
        return {{a.x, through.y}, {b.x, through.y}, {a.x, beyond}, {b.x, beyond}};
    }
    const double slope = DimSlope(a, b);
    // The slope -1 / slope is that of the perpendicular. Its sign is opposite, so the two slopes
    // can't be equal.
    const POINT first = DimIntersectLines(a, -1 / slope, through, slope);
    const POINT second = DimIntersectLines(b, -1 / slope, through, slope);
    // If a point is its own foot, there is no direction and the end beyond is the foot itself.
    return {first, second, DimPointToward(first, extension, a, first),
            DimPointToward(second, extension, b, second)};
}
