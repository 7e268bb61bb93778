// Draws images that are too large to be handed over whole. Their rows are brought to size one by
// one and leave in bands.
#pragma once

#include "engine/device/gdi_rasters.h"

bool BandBufDrawFrame(const IMAGEPLACE& place, const CRaster& image); // false: stopped
