// How images reach a device context.
#pragma once

#include "geometry/geometry_types.h"

#include <array>

class CDCState;
class CRenderContext;
struct CRaster;

struct IMAGEPLACE { // right and bottom belong to both rectangles
    CDCState& state;
    RECT box;
    RECT part; // of the image, counted from its top
    uint32_t rop;
    CRenderContext* context = nullptr; // the one that is drawing, if any
};

// The head and the colours of an image, as the layer's calls take them.
struct DIBHEAD {
    explicit DIBHEAD(const CRaster& image);
    // The transparency plane as an image: what shows is black, the rest white.
    static DIBHEAD OfMask(const CRaster& image);

    const BITMAPINFO& GetInfo() const { return reinterpret_cast<const BITMAPINFO&>(header); }

    BITMAPINFOHEADER header{};
    std::array<RGBQUAD, 256> colors{};
};

// Rows come bottom row first.
bool GreStretchDib(const IMAGEPLACE& place, const DIBHEAD& head, const void* bits);
// One bit per pixel: 0 shows the first colour, 1 what lies below.
bool GreStretchTransparentDib(const IMAGEPLACE& place, const DIBHEAD& head, const void* bits);
// Where the mask is black the image shows, where it is white what lies below.
bool GreStretchMaskedDib(const IMAGEPLACE& place, const DIBHEAD& head, const void* bits,
                         const DIBHEAD& maskHead, const void* maskBits);
