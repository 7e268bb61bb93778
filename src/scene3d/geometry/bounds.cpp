/*
 * Grows and moves boxes that are kept as a smallest and a largest corner. Filling and joining them
 * come down to S3dBoundsAddPoint, which can start from an empty box because the first point
 * replaces both of its reversed extremes.
 */
#include "scene3d/geometry/bounds.h"

void S3dBoundsAddPoint(S3DBOUNDS& box, const VEC3F& point)
{
    box.minimum = S3dVecMin(box.minimum, point);
    box.maximum = S3dVecMax(box.maximum, point);
}

void S3dBoundsFromPoints(S3DBOUNDS& box, std::span<const VEC3F> points)
{
    // The middle outlives the reset, as the points don't tell it.
    const VEC3F middle = box.middle;
    box = {};
    box.middle = middle;
    for (const VEC3F& point : points)
        S3dBoundsAddPoint(box, point);
}

void S3dBoundsUnion(S3DBOUNDS& box, const S3DBOUNDS& other)
{
    // The other box must not be empty: its corners at kFar and -kFar would stretch this one over
    // everything.
    S3dBoundsAddPoint(box, other.minimum);
    S3dBoundsAddPoint(box, other.maximum);
}

void S3dBoundsTransform(S3DBOUNDS& box, const MATRIX4X3D& matrix)
{
    const float low[3] = {box.minimum.x, box.minimum.y, box.minimum.z};
    const float high[3] = {box.maximum.x, box.maximum.y, box.maximum.z};
    double newLow[3], newHigh[3];
    for (int column = 0; column < 3; ++column) {
        newLow[column] = newHigh[column] = matrix.m[9 + column];
        for (int row = 0; row < 3; ++row) {
            const double factor = matrix.m[row * 3 + column];
            // A negative factor swaps the ends: 1 and 3 times -2 give -2 and -6, so the low side
            // takes -6.
            const float a = float(factor * low[row]), b = float(factor * high[row]);
            newLow[column] += std::min(a, b);
            newHigh[column] += std::max(a, b);
        }
    }
    box.minimum = S3dVecSet(newLow[0], newLow[1], newLow[2]);
    box.middle = {};
    box.maximum = S3dVecSet(newHigh[0], newHigh[1], newHigh[2]);
}

std::array<VEC3F, 8> S3dBoundsCorners(const S3DBOUNDS& box)
{
    const VEC3F &low = box.minimum, &high = box.maximum;
    // A corner and the one four places on differ in z only.
    return {{{low.x, low.y, high.z},
             {high.x, low.y, high.z},
             {high.x, high.y, high.z},
             {low.x, high.y, high.z},
             {low.x, low.y, low.z},
             {high.x, low.y, low.z},
             {high.x, high.y, low.z},
             {low.x, high.y, low.z}}};
}
