// Thumbnails on displays that lack their colours.
#pragma once

#include "raster/raster.h"

// Each pixel gets a colour that displays of this depth have. The image itself where there is no
// need, or no way.
CRaster ThumbDither(CRaster image, uint32_t displayBits);
