// Points, directions and colours of 3D scenes. They are stored in single precision; sums of
// products are made in double precision.
#pragma once

#include <algorithm>
#include <cmath>

struct VEC3F {
    float x = 0, y = 0, z = 0;

    constexpr bool operator==(const VEC3F&) const = default;
};

inline constexpr VEC3F kS3dZero{0, 0, 0};
inline constexpr VEC3F kS3dOne{1, 1, 1};

constexpr VEC3F S3dVecSet(double x, double y, double z)
{
    return {float(x), float(y), float(z)};
}
constexpr VEC3F S3dVecAdd(const VEC3F& a, const VEC3F& b)
{
    return {a.x + b.x, a.y + b.y, a.z + b.z};
}
constexpr VEC3F S3dVecSubtract(const VEC3F& a, const VEC3F& b)
{
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
constexpr VEC3F S3dVecScale(double s, const VEC3F& v)
{
    return S3dVecSet(s * v.x, s * v.y, s * v.z);
}
constexpr VEC3F S3dVecMultiply(const VEC3F& a, const VEC3F& b) // colours, by component
{
    return {a.x * b.x, a.y * b.y, a.z * b.z};
}
constexpr VEC3F S3dVecLerp(const VEC3F& a, const VEC3F& b, double t)
{
    return S3dVecSet(a.x + (double(b.x) - a.x) * t, a.y + (double(b.y) - a.y) * t,
                     a.z + (double(b.z) - a.z) * t);
}
constexpr VEC3F S3dVecMin(const VEC3F& a, const VEC3F& b)
{
    return {std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)};
}
constexpr VEC3F S3dVecMax(const VEC3F& a, const VEC3F& b)
{
    return {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)};
}
constexpr double S3dVecDot(const VEC3F& a, const VEC3F& b)
{
    return double(a.x) * b.x + double(a.y) * b.y + double(a.z) * b.z;
}
constexpr VEC3F S3dVecCross(const VEC3F& a, const VEC3F& b) // right-handed
{
    return S3dVecSet(double(a.y) * b.z - double(b.y) * a.z, double(a.z) * b.x - double(b.z) * a.x,
                     double(a.x) * b.y - double(b.x) * a.y);
}

// Answers the former length. A vector without length stays as it is.
inline double S3dVecNormalize(VEC3F& v)
{
    const double length = std::sqrt(S3dVecDot(v, v));
    if (length > 0) v = S3dVecSet(v.x / length, v.y / length, v.z / length);
    return length;
}

// Makes the largest component 1 or -1 and answers the factor; 0 for the zero vector, which stays.
inline double S3dVecScaleToUnitMax(VEC3F& v)
{
    const double largest =
        std::max({std::fabs(double(v.x)), std::fabs(double(v.y)), std::fabs(double(v.z))});
    if (!(largest > 0)) return 0;
    v = S3dVecSet(v.x / largest, v.y / largest, v.z / largest);
    return 1 / largest;
}
