// Images of device contexts, into ours and back.
#pragma once

#include "raster/raster.h"

// One-bit bitmaps have no colours: their bits show these two.
CRaster RasterFromBitmap(HBITMAP bitmap, const COLORVALUE& zeros = GreBlack,
                         const COLORVALUE& ones = GreWhite);
// The caller's, or null. One-bit images become one-bit bitmaps, whose zeros show the text colour of
// a context and whose ones its background; others have the depth of the context.
HBITMAP RasterToBitmap(const CRaster& raster, HDC like);
