// Colours of scenes are vectors of red, green and blue from 0 to 1.
#pragma once

#include "colour/colour_value.h"
#include "geometry/points/rounding.h"
#include "scene3d/geometry/vectors.h"

#include <array>

constexpr uint8_t S3dToByte(float component)
{
    return uint8_t(GeoTruncate(component * 255.0));
}
constexpr COLORVALUE S3dToColorValue(const VEC3F& colour)
{
    return ColorRGB(S3dToByte(colour.x), S3dToByte(colour.y), S3dToByte(colour.z));
}

inline constexpr auto kS3dOfBytes = [] { // divided once: pixels that are lit ask for nine of them
    std::array<float, 256> components{};
    for (size_t i = 0; i < components.size(); ++i)
        components[i] = float(double(i) / 255.0);
    return components;
}();
constexpr VEC3F S3dFromBytes(const COLORVALUE::RGBPARTS& parts)
{
    return {kS3dOfBytes[parts.r], kS3dOfBytes[parts.g], kS3dOfBytes[parts.b]};
}
inline VEC3F S3dFromColorValue(const COLORVALUE& color)
{
    return S3dFromBytes(ColorGetRGB(color));
}
