// Flat outlines as polygons, sorted into those around and the holes in them.
#pragma once

#include "geometry/geometry_types.h"

struct S3DCONTOUR { // without the first point again at the end
    std::vector<POINT> points;
    std::vector<bool> areCorners; // and not on a curve
    bool isClosed;
};
struct S3DCONTOURSET {
    S3DCONTOUR outer;
    std::vector<S3DCONTOUR> holes;
};

// The members of a group of the outline, a letter or a path, are holes in one another by turns.
// Members of one point and none are left out.
std::vector<S3DCONTOURSET> S3dFindContours(const SHAPELIST& outline, int32_t tolerance);
