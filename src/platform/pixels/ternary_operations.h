// What the ternary operations of blits need. Bits 16 to 23 of their codes are a table of new bits:
// the place is 4 for the pattern's bit, 2 for the source's and 1 for the target's.
#pragma once

#include <cstdint>

// The ROP2 that does the same as a ternary operation that uses no source.
constexpr int Rop2OfTernary(uint32_t operation)
{
    const uint32_t table = operation >> 16;
    return int((table & 3) | (table >> 2 & 0xC)) + 1;
}
constexpr uint32_t TernaryOfRop2(int rop2)
{
    const auto table = uint32_t(rop2 - 1);
    return ((table & 3) * 5 | (table & 0xC) * 0x14) << 16;
}
constexpr bool UsesSource(uint32_t operation)
{
    return ((operation >> 18 ^ operation >> 16) & 0x33) != 0;
}
constexpr bool UsesPattern(uint32_t operation)
{
    return ((operation >> 20 ^ operation >> 16) & 0x0F) != 0;
}

// Whether the few pixels of an image leave all that they are painted on as it is. Pictures of
// spreadsheets end with one, stretched over everything, which other programs show as a black box.
// Larger images may be halves of icons, and those programs need both.
template <class ColorAt>
bool ChangesNothing(uint32_t operation, int width, int height, ColorAt colorAt)
{
    constexpr uint32_t kBlack = 0, kWhite = 0xFFFFFF;
    constexpr int64_t kFewPixels = 16;
    const uint32_t table = operation >> 16;
    const bool blackIsClear = (table & 0x33) == 0x22, whiteIsClear = (table & 0xCC) == 0x88;
    if ((!blackIsClear && !whiteIsClear) || int64_t{width} * height > kFewPixels) return false;
    for (int i = 0; i < width * height; ++i) {
        const uint32_t color = colorAt(i % width, i / width);
        if (!(blackIsClear && color == kBlack) && !(whiteIsClear && color == kWhite)) return false;
    }
    return true;
}
