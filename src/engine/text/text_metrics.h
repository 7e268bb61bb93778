// What a font's letters measure.
#pragma once

#include <cstdint>

// Each flag is a bit of its own, so that a font's traits are or-ed into one word: an italic
// TrueType font has 0x21.
enum TEXTMETRICFLAG : uint32_t {
    METRIC_ITALIC = 0x1,
    METRIC_UNDERLINED = 0x2,
    METRIC_STRUCK_OUT = 0x4,
    METRIC_PITCH_BIT = 0x8,
    METRIC_VECTOR = 0x10,
    METRIC_TRUETYPE = 0x20,
    METRIC_DEVICE = 0x40,
    METRIC_MANAGED = 0x80
};
// Every member starts at zero, so a record that has not been filled claims no size and no flags.
struct GRETEXTMETRIC {
    int32_t height = 0, ascent = 0, descent = 0, internalLeading = 0, externalLeading = 0;
    int32_t averageWidth = 0, maximumWidth = 0, weight = 0;
    uint32_t flags = 0; // TEXTMETRICFLAG
    uint8_t family = 0;
    uint8_t firstCharacter = 0, lastCharacter = 0, defaultCharacter = 0, breakCharacter = 0;
    uint8_t charSet = 0;
    int32_t overhang = 0, digitizedAspectX = 0, digitizedAspectY = 0;
    uint32_t trueTypeFlags = 0, emSize = 0, cellHeight = 0, fontAverageWidth = 0;
};
