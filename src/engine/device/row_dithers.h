// Rows of frames in the colours of a device.
#pragma once

#include "raster/pixel_reader.h"

#include <functional>
#include <vector>

struct DEVICEINFO;

enum DITHERMODE : int32_t {
    DITHER_BY_DEPTH = 0, // sixteen colours also where there are two
    DITHER_DIFFUSED = 1, // what a pixel lacks goes to its neighbours
    DITHER_ORDERED = 2,
    DITHER_BY_DEVICE = -24 // it finds its own colours, unless it has only two
};

class CRowDither
{
public:
    CRowDither(const DEVICEINFO& info, HDC dc, const CRaster& frame, DITHERMODE mode);

    // 24 where the device shows all colours, or finds its own; else places in the default colours.
    uint32_t GetBitsPerPixel() const { return bitsPerPixel; }
    void Convert(std::span<const BGR> colors, POINT place, uint8_t* to);

    std::function<void(std::span<BGR>)> prepare; // changes each row before, when there is one

private:
    using PARTS = std::array<int32_t, 3>; // red, green and blue that pixels lack

    uint32_t GetLight(const BGR& color) const;
    uint8_t PickGrey(int32_t value, int32_t threshold) const;
    uint8_t Pick(const BGR& color, int32_t x, int32_t y) const;
    uint8_t Diffuse(const BGR& color, PARTS& below);

    const uint32_t bitsPerPixel;
    const bool isDiffused;
    const bool isGrey, hasInks;      // the frame
    int32_t grey = 128, light = 192; // as the device shows them
    std::vector<BGR> prepared;
    std::vector<PARTS> errors; // for the next row
    PARTS carried{};           // to the next pixel
    uint32_t random = 0xDEADBABA;
};
