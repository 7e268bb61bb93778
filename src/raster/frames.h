// What images in the form of frames can do besides: change their type, and be put together from
// others, row after row.
#pragma once

#include "raster/raster.h"

// Makes a frame of another type, in the same size and resolution. Mapped frames show the nearest
// colours of the default palette.
CRaster RasterConvertFrame(const CRaster& frame, uint32_t type);
// Rows of another frame, as bytes, take the place of those from `first` on.
void RasterCopyRows(CRaster& frame, const CRaster& source, int32_t first);
// Does so at half the size: each pixel is the mean of four.
void RasterHalveRows(CRaster& frame, const CRaster& source, int32_t first);
