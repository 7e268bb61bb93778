// Shrinks a region by a margin, or grows it.
#pragma once

#include "textengine/region/band_region.h"

// Positive distances shrink, negative ones grow: dx at the left and right, dy at the top and
// bottom. In steps, equal distances round the corners off.
void TeRegionInset(TEREGION& region, int32_t dx, int32_t dy, bool stepwise);
