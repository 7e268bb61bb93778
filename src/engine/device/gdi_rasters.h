// How images reach a device context.
#pragma once

#include "geometry/geometry_types.h"

class CDCState;
class CRenderContext;
struct CRaster;

struct IMAGEPLACE {
    CDCState& state;
    PIXELBOX box;
    PIXELBOX part; // of the image, counted from its top
    uint32_t rop;
    CRenderContext* context = nullptr; // the one that is drawing, if any
};

struct DIBHEAD;

// Rows come bottom row first.
void GreStretchDib(const IMAGEPLACE& place, const DIBHEAD& head, const void* bits);
// One bit per pixel: 0 shows the first colour, 1 what lies below.
void GreStretchTransparentDib(const IMAGEPLACE& place, const DIBHEAD& head, const void* bits);
// Where the mask is black the image shows, where it is white what lies below.
void GreStretchMaskedDib(const IMAGEPLACE& place, const DIBHEAD& head, const void* bits,
                         const DIBHEAD& maskHead, const void* maskBits);
