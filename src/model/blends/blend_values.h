// The values of one step of a blend, between those of its start and its end.
#pragma once

#include "colour/colour_value.h"
#include "geometry/geometry_types.h"

// Where a step lies: index / divisor of the way. Of n steps, number i is i / (n + 1).
struct BLENDSTEP {
    uint32_t index = 0, divisor = 1;
};

int32_t BlendInt(int32_t a, int32_t b, BLENDSTEP step);   // rounded half away from zero
uint8_t BlendByte(uint8_t a, uint8_t b, BLENDSTEP step);  // rounded half up
ANGLE10 BlendAngle(ANGLE10 a, ANGLE10 b, BLENDSTEP step); // not always the shorter way round
POINT BlendPoint(POINT a, POINT b, BLENDSTEP step);
AFFINEMATRIX BlendMatrix(const AFFINEMATRIX& a, const AFFINEMATRIX& b, BLENDSTEP step);

// Two colours of one model stay in it; spot colours do so only when they differ in nothing but
// their tint. All others go through RGB.
COLORVALUE BlendColor(const COLORVALUE& a, const COLORVALUE& b, BLENDSTEP step);
