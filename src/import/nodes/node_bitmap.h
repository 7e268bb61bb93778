// The images of older drawings and of devices: rows with the top one first, and colours that begin
// with red.
#pragma once

#include "raster/raster.h"

struct NODEBITMAP {
    uint32_t width = 0, height = 0;
    uint32_t bitsPerPixel = 0, planes = 0, bytesPerRow = 0;
    std::vector<uint8_t> rows; // of all planes; what is missing is 0
    std::vector<COLORVALUE> colors;
};

// The two colours are those of one-bit images without a table. No image when it has no supported
// depth or would take more than 256 MB.
CRaster ImpMakeImage(const NODEBITMAP& bitmap, COLORREF zeros, COLORREF ones);
