// Symbols and pages as images, for files and metafiles that can't hold them as they are.
#pragma once

#include "geometry/points/function_ref.h"
#include "model/symbols/symbol.h"
#include "raster/raster.h"

inline constexpr int32_t kMostResolution = 600; // dots per inch

// What `draw` shows; no image when it fails. With a mask all that nothing was drawn on is
// transparent: that takes a second drawing.
CRaster SymRenderPixels(SIZE size, bool hasMask, FunctionRef<bool(CRenderContext& context)> draw);
// The image of what lies within bounds in document units. There is none below 32 or above 600 dots
// per inch, or without a pixel; a very large one becomes coarser. A smooth one merges four pixels
// into each.
CRaster SymRenderImage(const RECT& bounds, int32_t dotsPerInch, bool hasMask,
                       FunctionRef<bool(CRenderContext& context)> draw, bool isSmooth = false);

// A new picture over the bounds of what it shows, or null. It takes the symbol's name and its named
// properties. Below 24 bits it has more than asked for where its colours need them, up to 8.
CSymbolRef SymRenderAsPicture(CSymbol& symbol, int32_t dotsPerInch, bool hasMask,
                              uint32_t bitsPerPixel);

// Whether its maker wants it stored as an image in files of version 0x510, and how deep that is.
bool SymIsOutputAsImage(const CSymbol& symbol);
inline constexpr uint32_t kOutputImageBits = 8;
