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

// Which pixels of an image with holes are clear. Borrows it, too.
class CHoleReader
{
public:
    explicit CHoleReader(const CRaster& image)
        : image(image), clearBit(image.mask.empty()), bits(clearBit ? image.pixels : image.mask),
          rowSize(clearBit ? image.bytesPerRow : size_t(RasterRowSize(image.width, 1)))
    {
    }

    bool IsClear(POINT at) const // inside the image
    {
        const auto x = uint32_t(at.x);
        const uint8_t byte = bits[size_t(image.height - 1 - at.y) * rowSize + x / 8];
        return (byte >> (7 - x % 8) & 1) == clearBit;
    }

private:
    const CRaster& image;
    const bool clearBit; // of the mask 0, of one-bit pixels 1
    const std::vector<uint8_t>& bits;
    const size_t rowSize;
};
