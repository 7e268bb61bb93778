// The pixels that a turned or slanted image covers, and which of its own they show.
#pragma once

#include "geometry/geometry_types.h"

#include <array>

struct TURNEDROW { // of device pixels
    static constexpr int kFractionBits = 30;

    int32_t left, right;          // the first and the last pixel
    int64_t column, line;         // of the image, under the left pixel; both with a fraction
    int64_t columnStep, lineStep; // from one pixel to the next

    POINT SourceOf(int32_t x) const
    {
        constexpr int64_t kHalf = int64_t(1) << (kFractionBits - 1);
        const int64_t steps = int64_t(x) - left;
        return {int32_t((column + steps * columnStep + kHalf) >> kFractionBits),
                int32_t((line + steps * lineStep + kHalf) >> kFractionBits)};
    }
};

class CTurnedPlace
{
public:
    // Top left, bottom left, bottom right and top right corner of a part of the image. Rows count
    // its pixels from the origin.
    CTurnedPlace(const std::array<POINT, 4>& corners, const PIXELBOX& part, POINT origin = {0, 0});

    const PIXELBOX& GetBox() const { return box; }
    SIZE GetSize() const;         // of the image there, though never more pixels than it has
    int32_t GetBlockSize() const; // pixels that may share one of the image, in both directions
    // For rows of the box. False: no row, or corners in an order that no image has.
    bool FindRow(int32_t y, TURNEDROW& row) const;
    PIXELBOX FindSources(const PIXELBOX& visible) const; // the pixels of the image that show there

private:
    struct EDGE { // from its upper end to its lower one
        POINT top, bottom;
        POINT from, to; // of the image
    };
    struct RUN { // the edge's pixels on one row, in its own direction
        int32_t first, last;
    };

    static RUN FindRun(const EDGE& edge, int32_t y);
    static double FindShare(const EDGE& edge, POINT end);

    std::array<POINT, 4> corners;
    std::array<EDGE, 4> edges;
    PIXELBOX box;
    const PIXELBOX part;
    const POINT origin;
};
