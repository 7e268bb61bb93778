// The one colour type of the house, tagged with its colour model: RGB bytes, ink percentages, hue
// with lightness and saturation, or a spot colour of a palette library.
#pragma once

#include "platform/platform.h"

#include <cstdint>

class CChunkStream;
class CDocStream;

enum COLORMODE : uint8_t {
    COLOR_RGB = 0,
    COLOR_CMYK = 1,
    COLOR_HLS = 2,
    COLOR_FIRST_SPOT = 3 // 3 to 63: the engine id of a spot palette
};

struct COLORVALUE {
    static constexpr uint8_t kModeMask = 0x3F;
    static constexpr uint8_t kCarriedBit = 0x40;      // kept by every operation
    static constexpr uint8_t kPaletteRelative = 0x80; // its COLORREF asks for the nearest entry

    struct RGBPARTS {
        uint8_t r, g, b, spare;
    };
    struct CMYKPARTS {
        uint8_t c, m, y, k; // percent
    };
    struct HLSPARTS {
        uint32_t hue;                            // degrees
        uint8_t lightness, saturation, spare[2]; // percent
    };
    struct SPOTPARTS {
        uint32_t index;
        uint8_t tint, spare[3]; // percent
    };

    uint8_t modeByte = COLOR_RGB;
    uint8_t reserved1 = 0;
    uint16_t reserved2 = 0;
    union { // spare bytes are 0, so that colours compare byte for byte
        uint8_t bytes[8] = {};
        RGBPARTS rgb;
        CMYKPARTS cmyk;
        HLSPARTS hls;
        SPOTPARTS spot;
    };

    uint8_t GetMode() const { return modeByte & kModeMask; }
};
static_assert(sizeof(COLORVALUE) == 12);

constexpr COLORVALUE ColorRGB(uint8_t r, uint8_t g, uint8_t b)
{
    COLORVALUE color;
    color.bytes[0] = r;
    color.bytes[1] = g;
    color.bytes[2] = b;
    return color;
}

inline constexpr COLORVALUE GreBlack = ColorRGB(0, 0, 0);
inline constexpr COLORVALUE GreWhite = ColorRGB(255, 255, 255);
inline constexpr COLORVALUE GreRed = ColorRGB(255, 0, 0);
inline constexpr COLORVALUE GreGreen = ColorRGB(0, 255, 0);
inline constexpr COLORVALUE GreBlue = ColorRGB(0, 0, 255);
inline constexpr COLORVALUE GreDarkGrey = ColorRGB(64, 64, 64);
inline constexpr COLORVALUE GreGrey = ColorRGB(128, 128, 128);
inline constexpr COLORVALUE GreLightGrey = ColorRGB(192, 192, 192);

void ColorFromColorRef(COLORVALUE& color, COLORREF value);
COLORREF ColorToColorRef(const COLORVALUE& color);
bool ColorIsEqual(const COLORVALUE& a, const COLORVALUE& b);

// The components in another model, whatever the colour's own is.
COLORVALUE::RGBPARTS ColorGetRGB(const COLORVALUE& color);
COLORVALUE::CMYKPARTS ColorGetCMYK(const COLORVALUE& color);
COLORVALUE::HLSPARTS ColorGetHLS(const COLORVALUE& color);
COLORVALUE ColorGetInMode(const COLORVALUE& color, uint8_t mode);
bool ColorConvertMode(COLORVALUE& color, uint8_t mode); // false for spot modes
bool ColorSetSpotIndex(COLORVALUE& color, int32_t index);
// `generateBlack` applies the settings for undercolour removal and black generation.
COLORVALUE::CMYKPARTS ColorRGBToCMYK(uint8_t r, uint8_t g, uint8_t b, bool generateBlack = false);

uint32_t ColorGetStreamSize(const COLORVALUE& color);
bool ColorRead(COLORVALUE& color, CChunkStream& stream);
bool ColorWrite(const COLORVALUE& color, CChunkStream& stream);
bool ColorReadRecord(COLORVALUE& color, CDocStream& stream);
bool ColorWriteRecord(const COLORVALUE& color, CDocStream& stream);
