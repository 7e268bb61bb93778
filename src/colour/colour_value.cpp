// Colours from one model into another, in whole percents and bytes: the same numbers on every
// machine, because they go into files and onto printers.
#include "colour/colour_value.h"

#include "colour/engine_settings.h"
#include "colour/spot_palettes.h"

#include <algorithm>
#include <cstring>

namespace
{

using RGBPARTS = COLORVALUE::RGBPARTS;
using CMYKPARTS = COLORVALUE::CMYKPARTS;
using HLSPARTS = COLORVALUE::HLSPARTS;

// Converts colours between RGB bytes, ink percentages and hue with lightness and saturation, and
// looks spot colours up in the palette libraries. RGB is the hub: ColorGetRGB brings a colour of
// any mode there, and ColorConvertMode and ColorGetCMYK go on from it, except that ColorGetCMYK
// takes a spot colour's inks straight from its palette. ColorFromColorRef and ColorConvertMode
// clear all parts before they write new ones, so that spare bytes stay 0. Inks made from RGB also
// depend on GreSettings.
constexpr uint32_t kPaletteRgb = 0x02000000; // flag of a COLORREF

constexpr uint8_t ByteToInk(int value)
{
    return uint8_t(((255 - value) * 100 + 127) / 255);
}

// Callers pass ink and black added together, which can exceed 100 percent; without the limit the
// difference would turn negative and wrap in the byte. 50 percent gives 128, and ByteToInk turns
// that into 50 again.
constexpr uint8_t InkToByte(int percent)
{
    return uint8_t(((100 - std::min(percent, 100)) * 255 + 50) / 100);
}

RGBPARTS CMYKToRGB(const CMYKPARTS& ink)
{
    return {InkToByte(ink.c + ink.k), InkToByte(ink.m + ink.k), InkToByte(ink.y + ink.k), 0};
}

HLSPARTS RGBToHLS(const RGBPARTS& rgb)
{
    const int r = rgb.r, g = rgb.g, b = rgb.b;
    const int high = std::max({r, g, b}), low = std::min({r, g, b});
    const int d = high - low, s = high + low;
    const int lightness = (s * 100 + 127) / 510;
    // Greys leave here, so neither divisor below can be 0: the sum is 0 only for black and 510
    // only for white.
    if (d == 0) return {0, uint8_t(lightness), 0, {}};

    const int saturation = (d / 2 + d * 100) / (lightness <= 50 ? s : 510 - s);
    // The hue is counted in parts of d, with 6 * d for the full circle; adding that for red keeps
    // the value positive where blue exceeds green. Pure blue has d = 255 and the sector 1020, so
    // its hue is (127 + 367200) / 1530 = 240.
    const int sector = high == r ? g - b + 6 * d : high == g ? b - r + 2 * d : r - g + 4 * d;
    const int hue = (d / 2 + sector * 360) / (6 * d) % 360;
    return {uint32_t(hue), uint8_t(lightness), uint8_t(saturation), {}};
}

// One channel's curve around the circle: it climbs for 60 degrees, stays high up to 180, falls
// until 240 and then stays low. HLSToRGB reads all three channels from it, each shifted by 120
// degrees. Hue 30 between 0 and 255 gives 7680 / 60 = 128.
uint8_t HueToByte(uint32_t hue, int low, int high)
{
    if (hue < 60) return uint8_t(low + ((high - low) * int(hue) + 30) / 60);
    if (hue < 180) return uint8_t(high);
    if (hue < 240) return uint8_t(low + ((high - low) * int(240 - hue) + 30) / 60);
    return uint8_t(low);
}

RGBPARTS HLSToRGB(const HLSPARTS& hls)
{
    const int lightness = hls.lightness, saturation = hls.saturation;
    if (saturation == 0) {
        const uint8_t grey = uint8_t((lightness * 255 + 50) / 100);
        return {grey, grey, grey, 0};
    }
    const int highPercent = lightness <= 50
                                ? ((saturation + 100) * lightness + 50) / 100
                                : saturation + lightness - (saturation * lightness + 50) / 100;
    const int high = (highPercent * 255 + 50) / 100;
    // Lightness is the mean of the highest and lowest channel, so the lowest is twice the
    // lightness less the highest. Lightness 75 at saturation 100 gives 383 - 255 = 128.
    const int low = (lightness * 510 + 50) / 100 - high;
    return {HueToByte((hls.hue + 120) % 360, low, high), HueToByte(hls.hue, low, high),
            HueToByte((hls.hue + 240) % 360, low, high), 0};
}

// A colour of a palette library, as four bytes in the model asked for. An index that the palette
// doesn't have is never handed on: it may come from a damaged file.
uint32_t GetSpotColor(const COLORVALUE& color, SPOTMODEL model)
{
    int32_t palette = SpotPalIndexFromGREId(color.GetMode());
    // Compared in 64 bits, so that an index above the range of int32_t can't pass as a negative
    // number. Palette -1 belongs to no library, and SpotPalGetColor then leaves its preset black
    // in the value.
    if (int64_t(color.spot.index) >= SpotPalGetColorCount(palette)) palette = -1;
    uint32_t value;
    SpotPalGetColor(palette, model, int32_t(color.spot.index), value);
    return value;
}

int GetTint(const COLORVALUE& color)
{
    // The tint is a whole byte and may hold up to 255; beyond 100 the share of white in SpotToRGB
    // would be negative.
    return std::min<int>(color.spot.tint, 100);
}

RGBPARTS SpotToRGB(const COLORVALUE& color)
{
    const uint32_t full = GetSpotColor(color, SPOTMODEL_RGB);
    const int white = 100 - GetTint(color);
    // Moves each channel towards 255 by the missing tint: 55 at a tint of 25 becomes 55 + 75 * 200
    // / 100 = 205.
    const auto blend = [white](int value) { return uint8_t(value + white * (255 - value) / 100); };
    return {blend(full & 0xFF), blend(full >> 8 & 0xFF), blend(full >> 16 & 0xFF), 0};
}

CMYKPARTS SpotToCMYK(const COLORVALUE& color)
{
    const uint32_t full = GetSpotColor(color, SPOTMODEL_CMYK);
    const int tint = GetTint(color);
    const auto scale = [tint](int ink) { return uint8_t(ink * tint / 100); };
    return {scale(full & 0xFF), scale(full >> 8 & 0xFF), scale(full >> 16 & 0xFF),
            scale(full >> 24)};
}

void ClearParts(COLORVALUE& color)
{
    std::memset(color.bytes, 0, sizeof color.bytes);
}

} // namespace

void ColorFromColorRef(COLORVALUE& color, COLORREF value)
{
    const bool paletteRelative = (value & 0xFF000000) == kPaletteRgb;
    // The carried bit survives; the old mode and the old palette flag don't.
    color.modeByte = (color.modeByte & COLORVALUE::kCarriedBit) | COLOR_RGB |
                     (paletteRelative ? COLORVALUE::kPaletteRelative : 0);
    ClearParts(color);
    color.rgb = {uint8_t(value), uint8_t(value >> 8), uint8_t(value >> 16), 0};
}

COLORREF ColorToColorRef(const COLORVALUE& color)
{
    const RGBPARTS rgb = ColorGetRGB(color);
    const uint32_t flag = color.modeByte & COLORVALUE::kPaletteRelative ? kPaletteRgb : 0;
    return rgb.r | uint32_t(rgb.g) << 8 | uint32_t(rgb.b) << 16 | flag;
}

// Colours are equal only within one mode: black in RGB and black in inks differ. The carried bit
// and the palette flag don't count.
bool ColorIsEqual(const COLORVALUE& a, const COLORVALUE& b)
{
    if (a.GetMode() != b.GetMode() || a.reserved1 != b.reserved1 || a.reserved2 != b.reserved2) {
        return false;
    }
    const size_t compared = a.GetMode() <= COLOR_CMYK ? 4 : 8;
    return std::memcmp(a.bytes, b.bytes, compared) == 0;
}

RGBPARTS ColorGetRGB(const COLORVALUE& color)
{
    switch (color.GetMode()) {
    case COLOR_RGB:
        return {color.rgb.r, color.rgb.g, color.rgb.b, 0};
    case COLOR_CMYK:
        return CMYKToRGB(color.cmyk);
    case COLOR_HLS:
        return HLSToRGB(color.hls);
    default:
        return SpotToRGB(color);
    }
}

CMYKPARTS ColorGetCMYK(const COLORVALUE& color)
{
    if (color.GetMode() == COLOR_CMYK) return color.cmyk;
    if (color.GetMode() >= COLOR_FIRST_SPOT) return SpotToCMYK(color);
    const RGBPARTS rgb = ColorGetRGB(color);
    return ColorRGBToCMYK(rgb.r, rgb.g, rgb.b);
}

HLSPARTS ColorGetHLS(const COLORVALUE& color)
{
    return ColorGetInMode(color, COLOR_HLS).hls;
}

// A spot mode other than the colour's own can't be reached; the copy then comes back unconverted,
// which only its mode tells.
COLORVALUE ColorGetInMode(const COLORVALUE& color, uint8_t mode)
{
    COLORVALUE converted = color;
    ColorConvertMode(converted, mode);
    return converted;
}

// A spot colour goes through its RGB here, also on its way to inks: its palette's own inks, as
// ColorGetCMYK answers them, are another colour.
bool ColorConvertMode(COLORVALUE& color, uint8_t mode)
{
    if (color.GetMode() == mode) return true;
    if (mode >= COLOR_FIRST_SPOT) return false;
    // The RGB must be taken before the parts are cleared, because both models share the same
    // bytes.
    const RGBPARTS rgb = ColorGetRGB(color);
    ClearParts(color);
    switch (mode) {
    case COLOR_RGB:
        color.rgb = rgb;
        break;
    case COLOR_CMYK:
        color.cmyk = ColorRGBToCMYK(rgb.r, rgb.g, rgb.b);
        break;
    default:
        color.hls = RGBToHLS(rgb);
        break;
    }
    color.modeByte = (color.modeByte & ~COLORVALUE::kModeMask) | mode;
    return true;
}

// The index is stored even when the answer is false. A negative one becomes a huge unsigned
// number, which GetSpotColor finds outside the palette and shows as black.
bool ColorSetSpotIndex(COLORVALUE& color, int32_t index)
{
    color.spot.index = uint32_t(index);
    return index >= 0 && index < SpotPalGetColorCount(SpotPalIndexFromGREId(color.GetMode()));
}

CMYKPARTS ColorRGBToCMYK(uint8_t r, uint8_t g, uint8_t b, bool generateBlack)
{
    // Greys are printed with black ink alone, whatever the settings say: 128 becomes 50 percent
    // black.
    if (r == g && g == b) return {0, 0, 0, ByteToInk(r)};
    CMYKPARTS ink{ByteToInk(r), ByteToInk(g), ByteToInk(b), 0};
    if (!GreSettings.enableCmykBlackOpt) return ink;

    const int black = std::min({ink.c, ink.m, ink.y});
    // With the default settings of -15 and 25, inks of 40, 60 and 80 share 40: 40 - 6 = 34 is
    // removed and 40 + 10 = 50 is generated, which leaves 6, 26, 46 and black 50. Without
    // `generateBlack` the shared 40 simply moves into black: 0, 20, 40 and 40.
    const int removed =
        generateBlack ? black + black * GreSettings.cmykUndercolorRemoval / 100 : black;
    const int generated =
        generateBlack ? black + black * GreSettings.cmykBlackGeneration / 100 : black;
    // The percentages can push values out of range: a shared 90 would generate 90 + 22 = 112.
    const auto clamp = [](int percent) { return uint8_t(std::clamp(percent, 0, 100)); };
    return {clamp(ink.c - removed), clamp(ink.m - removed), clamp(ink.y - removed),
            clamp(generated)};
}
