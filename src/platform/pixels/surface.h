// Pixel memory of every depth, and the way from a colour to a pixel and back. Row 0 is the top.
#pragma once

#include "platform/platform.h"

#include <cstddef>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <span>
#include <vector>

class Surface
{
public:
    // Zeroed; rows padded to 4 bytes. Bits: 1, 4, 8, 16 (5-5-5), 24 or 32 in one plane; bitmaps of
    // 4 planes are kept as 4-bit pixels. Throws std::bad_alloc, also for unsound sizes.
    Surface(int width, int height, int planes, int bits, bool bottomUp = false);
    Surface(const Surface& other);
    // Pixels that someone else owns: device-independent bitmaps are read where they lie.
    Surface(int width, int height, int bits, const uint8_t* top, ptrdiff_t stride);
    Surface(Surface&&) noexcept = default;
    Surface& operator=(Surface&&) noexcept = default;

    int width = 0, height = 0;
    int planes = 1; // as the bitmap was made; pixels lie in one plane here
    int bits = 32;  // per stored pixel
    uint8_t* top = nullptr;
    ptrdiff_t stride = 0; // negative when the bottom row comes first in memory
    // Others wrote into it too: only then may the fourth byte of 32-bit pixels be other than 0.
    bool isShared = false;
    // Colours of the pixel values up to 8 bits. A one-bit bitmap that is no DIB has none: 0 is
    // black and 1 is white there.
    std::vector<RGBQUAD> colors;

    uint8_t* Row(int y) { return top + y * stride; }
    const uint8_t* Row(int y) const { return top + y * stride; }
    uint8_t* Memory() { return memory.get(); } // the lowest address

    uint32_t GetPixel(int x, int y) const; // (x, y) must lie inside
    void SetPixel(int x, int y, uint32_t pixel);
    // Count pixels of row y from x on, all inside; colour bits only.
    void ReadPixels(int x, int y, int count, uint32_t* pixels) const;
    // The same for columns in any order, each times the step from one to the next.
    int GetStep() const { return bits < 8 ? 1 : bits / 8; }
    void ReadPlaces(std::span<const int> places, int y, uint32_t* pixels) const;
    void WritePixels(int x, int y, int count, const uint32_t* pixels);

    uint32_t PixelOf(COLORREF color) const; // as drawing colours are shown
    COLORREF ColorOf(uint32_t pixel) const; // high byte 0
    uint32_t ColorBits() const
    {
        return bits == 32 ? 0xFFFFFF : bits == 16 ? 0x7FFF : (1u << bits) - 1;
    }
    // A one-bit bitmap that is no DIB: its pixels take the colours of the context they go to.
    bool IsMonochrome() const { return bits == 1 && colors.empty(); }
    bool HasFormatOf(const Surface& other) const;

private:
    struct FreeMemory {
        void operator()(uint8_t* memory) const { std::free(memory); }
    };
    std::unique_ptr<uint8_t[], FreeMemory> memory; // calloc: large zeroed surfaces cost nothing yet
};

// Bitmaps and devices have 1, 4, 8, 16, 24 or 32 bits in one plane, or four planes of one bit.
constexpr bool IsSupportedDepth(int64_t planes, int64_t bits)
{
    if (planes == 4) return bits == 1;
    return planes == 1 && (bits == 1 || bits == 4 || (bits % 8 == 0 && bits >= 8 && bits <= 32));
}

// Bytes of a row of pixels, padded to a multiple of `padding` bytes.
constexpr int64_t RowBytes(int64_t width, int bits, int padding)
{
    return (width * bits + 8 * padding - 1) / (8 * padding) * padding;
}

// All rows together take less than 2 GB.
constexpr bool HasSoundSize(int64_t width, int64_t height, int bits)
{
    return width > 0 && height > 0 && RowBytes(width, bits, 4) <= INT32_MAX / height;
}

// The sum of squares by which the nearest colour is chosen.
constexpr int ColorDistance(COLORREF a, COLORREF b)
{
    const int red = int(a & 0xFF) - int(b & 0xFF);
    const int green = int(a >> 8 & 0xFF) - int(b >> 8 & 0xFF);
    const int blue = int(a >> 16 & 0xFF) - int(b >> 16 & 0xFF);
    return red * red + green * green + blue * blue;
}
