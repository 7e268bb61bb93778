// One row of pixels as the columns at which its covered stretches begin and end in turn; an end
// lies outside its stretch. Clips, and what was painted, are kept this way.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

using PIXELROW = std::vector<int32_t>;
using PIXELROWVIEW = std::span<const int32_t>;

// Bit 2A + B tells whether a pixel stays that lies (1) or doesn't lie (0) in A and in B.
enum CLIPOPERATION : uint32_t {
    CLIP_DIFFERENCE = 0b0100,
    CLIP_EXCLUSIVE_OR = 0b0110,
    CLIP_INTERSECTION = 0b1000,
    CLIP_COPY = 0b1100, // of A
    CLIP_UNION = 0b1110
};

void RowAppendCombined(PIXELROW& out, PIXELROWVIEW a, PIXELROWVIEW b, CLIPOPERATION operation);
void RowCover(PIXELROW& row, int32_t first, int32_t end);
