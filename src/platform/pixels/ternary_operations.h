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

// Whether an image of this one pixel leaves all that it is painted on as it is. Pictures of
// spreadsheets end with one, stretched over everything, which other programs show as a black box.
// Images of more pixels may be halves of icons, and those programs need both.
constexpr bool ChangesNothing(uint32_t operation, uint32_t color)
{
    constexpr uint32_t kBlack = 0, kWhite = 0xFFFFFF;
    const uint32_t table = operation >> 16;
    return (color == kBlack && (table & 0x33) == 0x22) ||
           (color == kWhite && (table & 0xCC) == 0x88);
}
