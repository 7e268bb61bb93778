// How images reach a device context. Each kind of image calls what fits its pixels.
#pragma once

#include "geometry/geometry_types.h"

class CDCState;
class CRenderContext;

struct IMAGEPLACE { // right and bottom belong to both rectangles
    CDCState& state;
    RECT box;
    RECT part; // of the image, counted from its top
    uint32_t rop;
    CRenderContext* context = nullptr; // the one that is drawing, if any
};

// The colours of 0 and 1 bits; null unless the bitmap has one bit per pixel.
bool GreStretchBitmap(const IMAGEPLACE& place, HBITMAP bitmap, const COLORREF* colors);
// Rows come bottom row first.
bool GreStretchDib(const IMAGEPLACE& place, const BITMAPINFO& info, const void* bits);
// One bit per pixel: 0 shows the first colour, 1 what lies below.
bool GreStretchTransparentDib(const IMAGEPLACE& place, const BITMAPINFO& info, const void* bits);
// The mask has one bit per pixel and a black and a white colour: black shows the image, white what
// lies below.
bool GreStretchMaskedDib(const IMAGEPLACE& place, const BITMAPINFO& info, const void* bits,
                         const BITMAPINFO& maskInfo, const void* maskBits);
