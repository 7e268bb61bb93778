// Draws images that are too large to be handed over whole. Their rows are brought to size one by
// one and leave in bands.
#pragma once

#include "engine/device/gdi_rasters.h"

// Paints a piece of the place. False: the host has stopped it.
bool BandBufDrawFrame(const IMAGEPLACE& place, const PIXELBOX& piece, const CRaster& image);
