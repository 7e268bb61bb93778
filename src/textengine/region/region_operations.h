// What two regions of the same grid have together, in common, or apart. The result may go into one
// of the two; TE_ERR_ARG, and nothing changes, when their grids differ.
#pragma once

#include "textengine/region/band_region.h"

TESTATUS TeRegionIntersect(const TEREGION& a, const TEREGION& b, TEREGION& result);
TESTATUS TeRegionUnion(const TEREGION& a, const TEREGION& b, TEREGION& result);
TESTATUS TeRegionSubtract(const TEREGION& a, const TEREGION& b, TEREGION& result); // a without b
TESTATUS TeRegionXor(const TEREGION& a, const TEREGION& b, TEREGION& result); // in one of the two
