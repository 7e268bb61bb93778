// Boxes in space, which everything drawn tells of itself.
#pragma once

#include "scene3d/geometry/matrix.h"

#include <array>
#include <limits>
#include <span>

struct S3DBOUNDS { // empty at first
    static constexpr float kFar = std::numeric_limits<float>::max();

    VEC3F minimum{kFar, kFar, kFar};
    VEC3F middle; // kept by few; else 0
    VEC3F maximum{-kFar, -kFar, -kFar};

    constexpr bool operator==(const S3DBOUNDS&) const = default;
};

void S3dBoundsAddPoint(S3DBOUNDS& box, const VEC3F& point);
void S3dBoundsFromPoints(S3DBOUNDS& box, std::span<const VEC3F> points); // none: an empty box
void S3dBoundsUnion(S3DBOUNDS& box, const S3DBOUNDS& other);
void S3dBoundsTransform(S3DBOUNDS& box, const MATRIX4X3D& matrix);

// First the four with the largest z, around the box, then those below them.
std::array<VEC3F, 8> S3dBoundsCorners(const S3DBOUNDS& box);
