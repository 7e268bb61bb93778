// Pixel memory of every depth, and the way from a colour to a pixel and back. Row 0 is the top.
#pragma once

#include "platform/platform.h"

#include <cstddef>
#include <cstring>
#include <memory>
#include <vector>

class Surface
{
public:
    // Zeroed; rows padded to 4 bytes. Bits: 1, 4, 8, 16 (5-5-5), 24 or 32 in one plane; bitmaps of
    // 4 planes are kept as 4-bit pixels. Throws std::bad_alloc.
    Surface(int width, int height, int planes, int bits, bool bottomUp = false);
    Surface(const Surface& other);
    Surface(Surface&&) noexcept = default;
    Surface& operator=(Surface&&) noexcept = default;

    int width = 0, height = 0;
    int planes = 1; // as the bitmap was made; pixels lie in one plane here
    int bits = 32;  // per stored pixel
    uint8_t* top = nullptr;
    ptrdiff_t stride = 0; // negative when the bottom row comes first in memory
    // Colours of the pixel values up to 8 bits. A one-bit bitmap that is no DIB has none: 0 is
    // black and 1 is white there.
    std::vector<RGBQUAD> colors;

    uint8_t* Row(int y) { return top + y * stride; }
    const uint8_t* Row(int y) const { return top + y * stride; }
    uint8_t* Memory() { return memory.get(); } // the lowest address
    size_t MemorySize() const { return size_t(height) * size_t(stride < 0 ? -stride : stride); }

    uint32_t GetPixel(int x, int y) const; // (x, y) must lie inside
    void SetPixel(int x, int y, uint32_t pixel);

    uint32_t PixelOf(COLORREF color) const; // as drawing colours are shown
    COLORREF ColorOf(uint32_t pixel) const; // high byte 0

private:
    std::unique_ptr<uint8_t[]> memory;
};
