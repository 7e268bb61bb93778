// Runs of pixels along a scan line, and what is left of two scan lines laid over each other.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

struct SPAN { // the last pixel belongs to it
    int32_t first, last;
};
using SPANLIST = std::vector<SPAN>; // in order, and at least one pixel apart

enum CLIPOPERATION : uint32_t {
    CLIP_INTERSECTION = 1,
    CLIP_UNION = 2,
    CLIP_EXCLUSIVE_OR = 3,
    CLIP_DIFFERENCE = 4 // the first without the second
};

// `out` is neither of the two.
void ClipCombineSpans(std::span<const SPAN> first, std::span<const SPAN> second,
                      CLIPOPERATION operation, SPANLIST& out);

// Pixels anywhere in the drawing range.
class CPixelSet
{
public:
    void Add(int32_t line, std::span<const SPAN> spans);
    void Clear();
    std::span<const SPAN> GetLine(int32_t line) const;

private:
    std::vector<SPANLIST> lines; // from the lowest coordinate on
    size_t firstUsed = SIZE_MAX;
};
