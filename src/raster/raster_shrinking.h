// Images that are shown smaller than they are, without losing rows and columns.
#pragma once

#include "raster/raster.h"

// What `piece` shows while the part of the image fills the box around it, in 24 bits: each pixel is
// the mean of those that it covers. Clear ones count as black; the opacity tells how many they are.
CRaster RasterShrink(const CRaster& raster, const PIXELBOX& part, const PIXELBOX& box,
                     const PIXELBOX& piece);
