// Spot colours come from palette libraries beside the library itself. They are found and loaded
// when the first spot colour asks, and their palettes are numbered through.
#pragma once

#include <cstdint>

// How a palette library packs a colour into 32 bits, first component lowest.
enum SPOTMODEL : uint32_t {
    SPOTMODEL_CMYK = 3, // percent
    SPOTMODEL_RGB = 4   // bytes
};

int32_t SpotPalCount();                           // without the palettes of the special library
int32_t SpotPalIndexFromGREId(uint32_t engineId); // -1: no library has such a palette

// A palette that nobody serves has no name, no colours and the engine id 0.
const char* SpotPalGetName(int32_t palette);
uint32_t SpotPalGetGREId(int32_t palette);
int32_t SpotPalGetColorCount(int32_t palette);
const char* SpotPalGetColorName(int32_t palette, uint32_t selector, int32_t color);
// Answers the library's status; without a library 0, and `value` is black.
int32_t SpotPalGetColor(int32_t palette, uint32_t model, int32_t color, uint32_t& value);

void SpotPalUnloadAll(); // the next question looks for the libraries anew
