// Where the lines of a dimension run. Slopes are those of lines that are neither upright nor level.
#pragma once

#include "geometry/geometry_types.h"

double DimSlope(POINT a, POINT b);
POINT DimIntersectLines(POINT a, double slopeA, POINT b, double slopeB);
// The point, moved by a distance in the direction of two others.
POINT DimPointToward(POINT point, int32_t distance, POINT from, POINT to);

// Where a line from a point ends that crosses a dimension line, both told by one coordinate.
int32_t DimPointBeyond(int32_t point, int32_t line, int32_t extension);

// The ends of a line through a point that runs beside two others, and how far lines reach that come
// from these and cross it.
struct DIMFEET {
    POINT first, second;
    POINT firstBeyond, secondBeyond;
};
DIMFEET DimAlignedFeet(POINT a, POINT b, POINT through, int32_t extension);
