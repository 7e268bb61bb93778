// Colours for displays that have few: the palette that the engine draws with, and patterns of its
// colours that look like all others. A pattern depends on the pixel of the device alone, so that
// pictures drawn in parts fit together.
#pragma once

#include "raster/raster.h"

constexpr uint32_t kEngineColors = 236;

HPALETTE DibCreateEnginePalette(uint32_t count); // null below 236; entries beyond them are black
HPALETTE DibCreateHalftonePalette();             // half of it greys, to be animated
// What the pixels of dithered images mean: of 1 and 4 bits, and the engine's palette of 8 bits.
std::span<const COLORVALUE> DibGetDefaultColors(uint32_t bitsPerPixel);
COLORREF DibPaletteIndexToColorRef(uint32_t index); // of the engine's palette, or black

// What the share of a colour, in 64ths, has to exceed in this pixel.
uint32_t DibThresholdAt(int32_t x, int32_t y);
// The default colour that a pixel of the device shows.
uint8_t DibDitherColorIndex(COLORREF color, int32_t x, int32_t y); // of 8 bits
uint8_t DibDither4ColorIndex(COLORREF color, int32_t x, int32_t y);
bool DibDitherMono(COLORREF color, int32_t x, int32_t y);

HBRUSH DibCreateColorBrush(COLORREF color); // the caller's

// A part of an image in another size and depth: 1, 4, 8 or 24 bits in the default colours. Each
// pixel shows one of the part, or the average of all that it stands for. `place` is where the
// device shows the first one. No image when the part reaches out of this one.
CRaster DibConvertRows(const CRaster& image, const PIXELBOX& part, SIZE size, uint32_t bitsPerPixel,
                       POINT place, bool average = false);
