// Device-independent bitmaps as other programs and the layer know them: header, colours, rows.
#pragma once

#include "raster/raster.h"

struct DIBHEAD {
    explicit DIBHEAD(const CRaster& image);
    // The transparency plane as an image: what shows is black, the rest white.
    static DIBHEAD OfMask(const CRaster& image);

    const BITMAPINFO& GetInfo() const { return reinterpret_cast<const BITMAPINFO&>(header); }

    BITMAPINFOHEADER header{};
    std::array<RGBQUAD, 256> colors{};
};

// No image when the bytes hold none, or not all of one. 16 and 32 bits become 24.
CRaster RasterFromPackedDib(std::span<const uint8_t> dib);
// Run lengths, and pixels of 16 and 32 bits, as plain ones of 24.
CRaster RasterUnpack(const CRaster& raster);
std::vector<uint8_t> RasterToPackedDib(const CRaster& raster, bool headOnly = false);
