// Colours of scenes are vectors of red, green and blue from 0 to 1.
#pragma once

#include "colour/colour_value.h"
#include "geometry/points/rounding.h"
#include "scene3d/geometry/vectors.h"

constexpr uint8_t S3dToByte(float component)
{
    return uint8_t(GeoTruncate(component * 255.0));
}
constexpr COLORVALUE S3dToColorValue(const VEC3F& colour)
{
    return ColorRGB(S3dToByte(colour.x), S3dToByte(colour.y), S3dToByte(colour.z));
}
inline VEC3F S3dFromColorValue(const COLORVALUE& color)
{
    const COLORVALUE::RGBPARTS parts = ColorGetRGB(color);
    return S3dVecSet(parts.r / 255.0, parts.g / 255.0, parts.b / 255.0);
}
