// Greys and inks come out finer than colours: their thresholds repeat after sixteen pixels only.
// Black and white dots grow from two middles in each square, as printers show them best.
#include "engine/device/row_dithers.h"

#include "engine/device/device_info.h"
#include "raster/dithering.h"

#include <algorithm>
#include <utility>

namespace
{

constexpr uint8_t kFineThresholds[16][16] = {
    {2, 236, 60, 220, 16, 232, 56, 216, 3, 233, 57, 217, 13, 229, 53, 213},
    {130, 66, 188, 124, 144, 80, 184, 120, 131, 67, 185, 121, 141, 77, 181, 117},
    {34, 194, 18, 252, 48, 208, 32, 248, 35, 195, 19, 249, 45, 205, 29, 245},
    {162, 98, 146, 82, 176, 112, 160, 96, 163, 99, 147, 83, 173, 109, 157, 93},
    {10, 226, 50, 210, 6, 240, 64, 224, 11, 227, 51, 211, 7, 237, 61, 221},
    {138, 74, 178, 114, 134, 70, 192, 128, 139, 75, 179, 115, 135, 71, 189, 125},
    {42, 202, 26, 242, 38, 198, 22, 255, 43, 203, 27, 243, 39, 199, 23, 253},
    {170, 106, 154, 90, 166, 102, 150, 86, 171, 107, 155, 91, 167, 103, 151, 87},
    {4, 234, 58, 218, 14, 230, 54, 214, 1, 235, 59, 219, 15, 231, 55, 215},
    {132, 68, 186, 122, 142, 78, 182, 118, 129, 65, 187, 123, 143, 79, 183, 119},
    {36, 196, 20, 250, 46, 206, 30, 246, 33, 193, 17, 251, 47, 207, 31, 247},
    {164, 100, 148, 84, 174, 110, 158, 94, 161, 97, 145, 81, 175, 111, 159, 95},
    {12, 228, 52, 212, 8, 238, 62, 222, 9, 225, 49, 209, 5, 239, 63, 223},
    {140, 76, 180, 116, 136, 72, 190, 126, 137, 73, 177, 113, 133, 69, 191, 127},
    {44, 204, 28, 244, 40, 200, 24, 254, 41, 201, 25, 241, 37, 197, 21, 255},
    {172, 108, 156, 92, 168, 104, 152, 88, 169, 105, 153, 89, 165, 101, 149, 85}};

// Entries go from 0 to 254 and are compared with a plain greater-than: light 0 exceeds none of
// them and 255 exceeds all, so pure black and white get no stray dots.
constexpr uint8_t kDotThresholds[8][8] = {
    {112, 96, 104, 120, 143, 159, 151, 135},  {72, 0, 8, 32, 183, 254, 247, 223},
    {80, 16, 24, 40, 175, 239, 231, 215},     {88, 48, 56, 64, 167, 207, 199, 191},
    {139, 155, 147, 131, 116, 100, 108, 124}, {179, 254, 243, 219, 76, 0, 12, 36},
    {171, 235, 227, 211, 84, 20, 28, 44},     {163, 203, 195, 187, 92, 52, 60, 68}};

constexpr uint8_t kBlack = 0, kMiddleGrey = 7, kLightGrey = 8, kWhite = 15; // of 4 bits

uint8_t FullColor(uint32_t parts) // 1 red, 2 green, 4 blue
{
    // No parts must give 0 and not 8, since 8 is the light grey. Red with blue is 1 + 4 = 5 and so
    // 13.
    return uint8_t(parts ? parts + 8 : kBlack);
}

// One threshold serves all three parts, so a grey comes out black or white and never coloured. Red
// 200, green 100 and blue 50 against 66 give 1 + 2 = 3, index 11; against 130 only red is left,
// index 9.
uint8_t PickInks(const BGR& color, uint32_t threshold)
{
    return FullColor(uint32_t(color.r > threshold) + 2 * uint32_t(color.g > threshold) +
                     4 * uint32_t(color.b > threshold));
}

uint32_t FindDepth(const DEVICEINFO& info, DITHERMODE mode)
{
    const int64_t depth = int64_t(info.bitsPixel) * info.planes;
    const bool hasTwoColors = info.numColors < 3 && depth <= 1;
    if (hasTwoColors && mode != DITHER_BY_DEPTH) return 1;
    // Has to come before the test of the depth: Diffuse gives full colours only, so 4 bits do on
    // deeper devices too.
    if (mode == DITHER_DIFFUSED) return 4;
    if (mode == DITHER_BY_DEVICE || depth > 8) return 24;
    return depth > 4 ? 8 : 4;
}

int32_t FindGrey(HDC dc, uint8_t level)
{
    const BGR shown = ToBgr(GetNearestColor(dc, RGB(level, level, level)));
    return (shown.r + shown.g + shown.b) / 3;
}

} // namespace

CRowDither::CRowDither(const DEVICEINFO& info, HDC dc, const CRaster& frame, DITHERMODE mode)
    : bitsPerPixel(FindDepth(info, mode)), isDiffused(mode == DITHER_DIFFUSED),
      isGrey(frame.bitsPerPixel == 8 && frame.palette.empty()), hasInks(frame.bitsPerPixel == 32)
{
    // Only PickGrey uses the two greys, and only with 4 bits. Other depths, and devices with a
    // palette, keep 128 and 192.
    if (bitsPerPixel != 4 || info.caps & DEVCAPS_PALETTE) return;
    grey = FindGrey(dc, 128);
    light = FindGrey(dc, 192);
}

uint32_t CRowDither::GetLight(const BGR& color) const
{
    if (isGrey) return color.g;
    if (!hasInks) return uint32_t(30 * color.r + 59 * color.g + 11 * color.b) / 100;
    const auto [least, most] = std::minmax({color.r, color.g, color.b});
    return uint32_t(least + most) / 2;
}

uint8_t CRowDither::PickGrey(int32_t value, int32_t threshold) const
{
    const auto isEnd = [](int32_t level) { return level == 0 || level == 255; };
    // Greys that coincide, or that the device shows as black or white, leave nothing to mix
    // between.
    if (grey == light || isEnd(grey) || isEnd(light)) return value >= threshold ? kWhite : kBlack;
    const bool isAboveGrey = grey + (light - grey) * threshold / 256 < value;
    // With greys of 128 and 192 this begins at 223. There 230 turns light grey from a threshold of
    // 156 on, and white below. Counting from 256 keeps 255 white everywhere: the largest threshold
    // gives 192 + 63 = 255, which isn't above it.
    if (value >= (light + 255) / 2)
        return light + ((256 - light) * threshold >> 8) > value ? kLightGrey : kWhite;
    // Here, from 160 to 222, a value of 200 is white below a threshold of 16 and light grey from
    // there on; 180 is light grey below 208 and then middle grey.
    if (value >= (grey + light) / 2) {
        if (light + ((256 - grey) * threshold >> 8) < value) return kWhite;
        return isAboveGrey ? kLightGrey : kMiddleGrey;
    }
    if (value < grey / 2) return (grey * threshold >> 8) < value ? kMiddleGrey : kBlack;
    if (isAboveGrey) return kLightGrey;
    return (grey * threshold >> 8) > value ? kBlack : kMiddleGrey;
}

uint8_t CRowDither::Pick(const BGR& color, int32_t x, int32_t y) const
{
    // The mask also works left of zero and above it: -1 gives 7, where % would give -1 and miss
    // the table.
    if (bitsPerPixel == 1) return GetLight(color) > kDotThresholds[y & 7][x & 7];
    const COLORREF value = RGB(color.r, color.g, color.b);
    if (bitsPerPixel == 8) return DibDitherColorIndex(value, y, x); // the square lies on its side
    const uint8_t fine = kFineThresholds[y & 15][x & 15];
    if (isGrey) return PickGrey(color.g, fine);
    return hasInks ? PickInks(color, fine) : DibDither4ColorIndex(value, x, y);
}

// A full colour or none. The rest goes on to the right or down, as chance has it: fixed shares
// would show as worms.
uint8_t CRowDither::Diffuse(const BGR& color, PARTS& below)
{
    const bool isBlackOrWhite = bitsPerPixel == 1 || isGrey;
    const auto gray = int32_t(GetLight(color));
    const PARTS wanted =
        isBlackOrWhite ? PARTS{gray, gray, gray} : PARTS{color.r, color.g, color.b};
    uint32_t parts = 0;
    for (size_t i = 0; i < wanted.size(); ++i) {
        carried[i] += wanted[i] + below[i];
        if (carried[i] < 128) continue;
        // May go below zero: a first 100 stays dark and carries 100, the next makes 200, is lit
        // and carries -55, which darkens what follows.
        carried[i] -= 255;
        parts |= 1u << i;
    }
    // Bit 17 decides, and whenever it is set, 39 is mixed in at the bottom to keep the sequence
    // going. It runs on from row to row, and begins alike in each object.
    const bool goesRight = random >> 17 & 1;
    random = random << 1 ^ (goesRight ? 39 : 0);
    // The rest moves whole, one way or the other. Below is emptied even when it goes right, or the
    // next row would add the old errors again.
    below = goesRight ? PARTS{} : std::exchange(carried, {});
    return bitsPerPixel == 1 ? parts != 0 : FullColor(parts);
}

void CRowDither::Convert(std::span<const BGR> colors, POINT place, uint8_t* to)
{
    if (prepare) {
        prepared.assign(colors.begin(), colors.end());
        prepare(prepared);
        colors = prepared;
    }
    if (bitsPerPixel == 24) {
        std::memcpy(to, colors.data(), colors.size_bytes());
        return;
    }
    carried = {};
    // New entries are zero and old ones hold what the row before left, so diffused rows have to
    // come in their order.
    if (isDiffused) errors.resize(colors.size());
    const uint32_t perByte = 8 / bitsPerPixel;
    for (size_t i = 0; i < colors.size(); ++i) {
        // The leftmost pixel takes the highest bits: with 4 bits, pixel 0 is shifted by 4 and
        // pixel 1 by 0; with 1 bit, pixel 9 is shifted by 6.
        const uint32_t shift = uint32_t(perByte - 1 - i % perByte) * bitsPerPixel;
        const uint8_t pixel = isDiffused ? Diffuse(colors[i], errors[i])
                                         : Pick(colors[i], place.x + int32_t(i), place.y);
        // Cleared at its first pixel, so the buffer may hold anything before, and spare bits at
        // the row's end are 0.
        if (i % perByte == 0) to[i / perByte] = 0;
        to[i / perByte] |= uint8_t(pixel << shift);
    }
}
