// Which way a face looks.
#pragma once

#include "scene3d/geometry/vectors.h"

#include <cstddef>

// Rises from the side on which the points go round counter-clockwise; its length means nothing. It
// is that of the first two points and the next one off their line, and 0 when there is none.
template <class GetPoint> VEC3F S3dFaceNormal(size_t count, GetPoint getPoint)
{
    const VEC3F first = count > 0 ? getPoint(0) : VEC3F{};
    VEC3F along;
    for (size_t i = 1; i < count; ++i) {
        const VEC3F step = S3dVecSubtract(first, getPoint(i));
        if (along == kS3dZero) {
            along = step;
            continue;
        }
        const VEC3F normal = S3dVecCross(along, step);
        if (normal != kS3dZero) return normal;
    }
    return {};
}
