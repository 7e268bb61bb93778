// The stored forms; each kind writes that of its base first.
//
//   directional, positional   vector; 0x1012: u8 red, green, blue, spare
//   point                     0x1010: double 1 / range
//   spot                      direction; double cone value, without a head
//   scene                     0x1110: i16 carried along, u16 intensity, i16 x, y, z of the place,
//                             colour
#include "scene3d/model/lights.h"

#include "geometry/points/rounding.h"
#include "scene3d/model/node_archive.h"
#include "scene3d/render/scene_colour.h"

#include <cmath>
#include <numbers>

// ---- how they shine ----

void CS3dDirectionalLight::SetColour(const COLORVALUE::RGBPARTS& parts)
{
    // The bytes are kept beside the colour, so that Write stores just what was set.
    colourBytes = parts;
    colour = S3dFromBytes(parts);
}

double CS3dDirectionalLight::Illuminate(const VEC3F&, VEC3F& toLight) const
{
    toLight = unit;
    return 1;
}

// The strength doesn't fall with distance. For a point at the light itself the vector stays zero.
double CS3dPositionalLight::Illuminate(const VEC3F& point, VEC3F& toLight) const
{
    toLight = S3dVecSubtract(vector, point);
    S3dVecNormalize(toLight);
    return 1;
}

double CS3dPointLight::Illuminate(const VEC3F& point, VEC3F& toLight) const
{
    toLight = S3dVecSubtract(vector, point);
    // Normalizing answers the distance and leaves the unit vector. With an inverse range of 0.01,
    // a distance of 25 gives 0.75 and one of 100 gives 0; farther away it is negative, which
    // counts as no light.
    return 1 - S3dVecNormalize(toLight) * inverseRange;
}

double CS3dSpotLight::Illuminate(const VEC3F& point, VEC3F& toLight) const
{
    const double strength = CS3dPointLight::Illuminate(point, toLight);
    // A copy, because normalizing would change the direction that Write stores.
    VEC3F axis = direction;
    const bool hasCone = S3dVecNormalize(axis) > 0;
    // The vector points to the light and the axis away from it, hence the minus. With a cone value
    // of 0.5, a point 45 degrees off the axis (0.71) is lit and one at 75 degrees (0.26) is dark.
    // Without a direction there is no cone, and it shines as a point light.
    return hasCone && !(-S3dVecDot(toLight, axis) >= coneValue) ? 0 : strength;
}

void CS3dSpotLight::SetConeAngle(double radians)
{
    // The cosine of the angle between the axis and the edge of the cone, so that Illuminate can
    // compare it with a dot product: 1 for an angle of 0, 0 for a quarter turn.
    coneValue = std::cos(std::fmod(radians, 2 * std::numbers::pi));
}

void CS3dSceneLight::SetLight(const COLORVALUE& color, uint8_t percent)
{
    lightColor = color;
    intensity = percent;
    Update();
}

// The factor is a little below a hundredth: full white becomes 254.
void CS3dSceneLight::Update()
{
    const COLORVALUE::RGBPARTS full = ColorGetRGB(lightColor);
    // Fractions are cut off: 200 at 50 percent is a little less than 100 and becomes 99.
    const auto dim = [this](uint8_t part) {
        return uint8_t(int(part * intensity * double(0.01f)));
    };
    SetColour({dim(full.r), dim(full.g), dim(full.b), uint8_t(lightColor.reserved2)});
}

// Only noted here; the light moves when PlaceAround is called.
void CS3dSceneLight::SetPlace(int32_t x, int32_t y, int32_t z)
{
    place[0] = x;
    place[1] = y;
    place[2] = z;
}

void CS3dSceneLight::PlaceAround(int32_t extent)
{
    // The place is in hundredths of eight times the extent: for an extent of 1000, a place of 50
    // becomes 50 * 80 = 4000.
    const double percent = 8.0 * extent * 0.01;
    SetVector(S3dVecSet(place[0] * percent, place[1] * percent, place[2] * percent));
}

// ---- how they are stored ----

bool CS3dDirectionalLight::Read(CS3dArchive& archive)
{
    COLORVALUE::RGBPARTS parts;
    if (!S3dReadVectorChunk(archive, vector) || !archive.ReadBegin() ||
        !archive.stream.ReadValue(parts))
        return false;
    SetVector(vector);
    SetColour(parts);
    return true;
}

bool CS3dDirectionalLight::Write(CS3dArchive& archive)
{
    return S3dWriteVectorChunk(archive, vector) &&
           archive.WriteBegin(S3DKIND_DIRECTIONAL_LIGHT, sizeof colourBytes) &&
           archive.stream.WriteValue(colourBytes);
}

bool CS3dPointLight::Read(CS3dArchive& archive)
{
    // The part of the base must be read first, as it comes first in the stream.
    return CS3dPositionalLight::Read(archive) && archive.ReadBegin() &&
           archive.stream.ReadValue(inverseRange);
}

bool CS3dPointLight::Write(CS3dArchive& archive)
{
    return CS3dPositionalLight::Write(archive) &&
           archive.WriteBegin(S3DKIND_POINT_LIGHT, sizeof inverseRange) &&
           archive.stream.WriteValue(inverseRange);
}

bool CS3dSpotLight::Read(CS3dArchive& archive)
{
    // The cone value follows the direction directly. A ReadBegin here would take its bytes for a
    // head.
    return CS3dPointLight::Read(archive) && S3dReadVectorChunk(archive, direction) &&
           archive.stream.ReadValue(coneValue);
}

bool CS3dSpotLight::Write(CS3dArchive& archive)
{
    return CS3dPointLight::Write(archive) && S3dWriteVectorChunk(archive, direction) &&
           archive.stream.WriteValue(coneValue);
}

namespace
{

constexpr uint32_t kSceneLightFields = 5 * sizeof(int16_t);

} // namespace

// The only light whose size counts; that of its colour is known once it is read.
bool CS3dSceneLight::Read(CS3dArchive& archive)
{
    uint32_t tag = 0, size = 0;
    int16_t fields[5] = {};
    // The conditions run in the order of the stream, and the size can be compared only after the
    // colour.
    if (!CS3dPositionalLight::Read(archive) || !archive.ReadBegin(tag, size) ||
        tag != S3DKIND_SCENE_LIGHT || !archive.stream.ReadValue(fields) ||
        !ColorRead(lightColor, archive.stream) ||
        size != kSceneLightFields + ColorGetStreamSize(lightColor))
        return false;
    carried = fields[0];
    intensity = uint8_t(fields[1]);
    SetPlace(fields[2], fields[3], fields[4]);
    // Replaces the colour that the base has read by one made from the scene colour and the
    // intensity, so it must come last.
    Update();
    return true;
}

bool CS3dSceneLight::Write(CS3dArchive& archive)
{
    // Places are stored in 16 bits: only -32768 to 32767 come back unchanged.
    const int16_t fields[5] = {int16_t(carried), int16_t(intensity), int16_t(place[0]),
                               int16_t(place[1]), int16_t(place[2])};
    return CS3dPositionalLight::Write(archive) &&
           archive.WriteBegin(S3DKIND_SCENE_LIGHT,
                              kSceneLightFields + ColorGetStreamSize(lightColor)) &&
           archive.stream.WriteValue(fields) && ColorWrite(lightColor, archive.stream);
}
