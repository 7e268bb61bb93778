// Letters along a polyline: each gets a matrix that puts its own baseline on the path.
#pragma once

#include "geometry/geometry_types.h"

enum TEXTPATHMODE : uint32_t {
    TEXTPATH_FROM_START = 0, // the text begins at the start of the path, or at a chosen point
    TEXTPATH_TO_END = 1,     // it ends at the path's end, or at the point
    TEXTPATH_CENTRED = 2,    // its middle stands in that of the path, or at the point
    TEXTPATH_SPREAD = 3,     // along the whole path, with equal gaps between the letters
    TEXTPATH_ALIGNMENT = 3,

    TEXTPATH_MOVED = 0,    // letters stay level
    TEXTPATH_TURNED = 16,  // they turn with the path
    TEXTPATH_SKEWED = 32,  // they stay upright, and their baselines climb
    TEXTPATH_LEANING = 48, // they stay level, and lean
    TEXTPATH_PLACEMENT = 48
};

constexpr POINT kNoPathStart{INT32_MAX, INT32_MAX};

// The path has two points at least, and no point follows itself. Text that is longer than the path
// goes straight on.
std::vector<AFFINEMATRIX> PathTextPlace(std::span<const POINT> path, uint32_t mode, POINT start,
                                        std::span<const int32_t> advances);
