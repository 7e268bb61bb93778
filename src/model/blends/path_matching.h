// Gives two outlines the same structure without changing how they look: as many subpaths in both,
// and in each pair of them the same kind of segment at every point.
#pragma once

#include "model/blends/path_joiner.h"

// The outline with fewer subpaths gets points, out of which those of the other one grow.
bool BlendEqualiseSubpaths(CPathJoiner& a, CPathJoiner& b);
bool BlendMatchSubpaths(CPathJoiner& a, CPathJoiner& b); // false: some are no paths
