// Transforms in space. Points are row vectors: rows 0 to 2 are the images of the axes, row 3 moves.
#pragma once

#include "scene3d/geometry/vectors.h"

#include <span>

struct MATRIX4X3D {
    double m[12] = {1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0};
};

constexpr VEC3F S3dXformPoint(const VEC3F& p, const MATRIX4X3D& matrix)
{
    const double* const m = matrix.m;
    return S3dVecSet(p.x * m[0] + p.y * m[3] + p.z * m[6] + m[9],
                     p.x * m[1] + p.y * m[4] + p.z * m[7] + m[10],
                     p.x * m[2] + p.y * m[5] + p.z * m[8] + m[11]);
}
void S3dXformPoints(std::span<const VEC3F> points, const MATRIX4X3D& matrix, VEC3F* out);

// A normal stays at a right angle to its face when the inverse of the face's matrix turns it from
// the other side. Its length changes.
constexpr VEC3F S3dXformNormal(const VEC3F& n, const MATRIX4X3D& inverse)
{
    const double* const m = inverse.m;
    return S3dVecSet(n.x * m[0] + n.y * m[1] + n.z * m[2], n.x * m[3] + n.y * m[4] + n.z * m[5],
                     n.x * m[6] + n.y * m[7] + n.z * m[8]);
}

MATRIX4X3D S3dMatMultiply(const MATRIX4X3D& first, const MATRIX4X3D& then);
double S3dMatDeterminant(const MATRIX4X3D& matrix);  // of the linear part
MATRIX4X3D S3dMatAdjugate(const MATRIX4X3D& matrix); // divided by the determinant: the inverse
bool S3dMatInvert(MATRIX4X3D& matrix);               // false: it has no inverse and stays as it is
MATRIX4X3D S3dMatFromColumns(const VEC3F& a, const VEC3F& b, const VEC3F& c);

// `before`: the scaling acts before the matrix, and the translation stays; else after it.
void S3dMatScale(MATRIX4X3D& matrix, double sx, double sy, double sz, bool before);
// These act after the matrix. Angles are radians; quarter turns are exact.
void S3dMatRotateY(MATRIX4X3D& matrix, double angle);
void S3dMatRotateZ(MATRIX4X3D& matrix, double angle);
void S3dMatRotateAboutAxis(MATRIX4X3D& matrix, const VEC3F& point, const VEC3F& axis, double angle);
