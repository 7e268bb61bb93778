// Rows of frames in the colours of a device.
#pragma once

#include "raster/pixel_reader.h"

struct DEVICEINFO;

class CRowDither
{
public:
    CRowDither(const DEVICEINFO& info, const CRaster& frame);

    // 24 where the device shows all colours, or finds its own; else places in the default colours.
    uint32_t GetBitsPerPixel() const { return bitsPerPixel; }
    void Convert(std::span<const BGR> colors, POINT place, uint8_t* to) const;

private:
    uint32_t GetLight(const BGR& color) const;
    uint8_t Pick(const BGR& color, int32_t x, int32_t y) const;

    const uint32_t bitsPerPixel;
    const bool isGrey, hasInks; // the frame
};
