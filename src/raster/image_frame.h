// The pixels of an image that is too large to be handed over whole. They are asked for row by row.
#pragma once

#include "platform/platform.h"

#include <cstdint>
#include <span>

class CImageFrame
{
public:
    virtual ~CImageFrame() = default;

    // 1: greys, or places in the colour map. 3: blue, green, red. 4: cyan, magenta, yellow, black.
    virtual uint32_t GetBytesPerPixel() const = 0;
    virtual std::span<const RGBQUAD> GetColorMap() const { return {}; }
    // As many pixels of a row as there is room for, one every `step` columns; false when the row
    // can't be had.
    virtual bool SampleRow(POINT from, double step, std::span<uint8_t> pixels) const = 0;
};
