// Pixels of an image as colours, whatever its depth.
#pragma once

#include "raster/raster.h"

#include <cstring>

struct BGR {
    uint8_t b, g, r;

    bool operator==(const BGR&) const = default;
};

constexpr BGR ToBgr(COLORREF color)
{
    return {uint8_t(color >> 16), uint8_t(color >> 8), uint8_t(color)};
}

// Cyan, magenta, yellow and black.
constexpr BGR InksToBgr(const uint8_t* inks)
{
    const auto without = [&](uint8_t ink) {
        const int light = 255 - ink;
        return uint8_t(light - (light * inks[3] >> 8));
    };
    return {without(inks[2]), without(inks[1]), without(inks[0])};
}

// Borrows the image, which has pixels.
class CPixelReader
{
public:
    explicit CPixelReader(const CRaster& image);

    BGR Read(POINT at) const { return Read(image.Row(at.y), at.x); } // inside the image
    BGR Read(const uint8_t* row, int32_t x) const
    {
        if (bits == 24) {
            BGR color;
            std::memcpy(&color, row + 3 * size_t(x), sizeof color);
            return color;
        }
        return bits == 8 ? colors[row[x]] : ReadOther(row, x);
    }

private:
    BGR ReadOther(const uint8_t* row, int32_t x) const;

    const CRaster& image;
    const uint32_t bits;
    std::array<BGR, 256> colors{}; // of places in the palette
};
