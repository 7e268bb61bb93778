// The stored forms:
//
//   colour   0x101C: base colour, filter colour, double factor
//   Phong    that of the colour material; 0x1040: diffuse colour, specular colour, double gloss
//
// A colour is u8 red, green, blue, spare.
#include "scene3d/model/materials.h"

#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/styles/solid_fill.h"
#include "scene3d/model/node_archive.h"
#include "scene3d/render/render_state.h"

namespace
{

// Two colours of 4 bytes and a double of 8 make 16 in both kinds of block, so one size serves both
// materials.
constexpr uint32_t kBlockSize = 16;

} // namespace

void CS3dMaterial::ApplyToRenderContext(const VEC3F& colour, S3DRENDERSTATE& state) const
{
    CSolidFill fill(S3dToColorValue(colour));
    state.context.SetLineStyle(GreNoLine, true);
    state.context.SetFillStyle(&fill, true);
}

VEC3F CS3dColorMaterial::Shade(const VEC3F&, const VEC3F&, const VEC3F&, const S3DLIGHTS&) const
{
    return GetBaseColour();
}

// How strong a light is doesn't matter, as long as it reaches the point.
VEC3F CS3dPhongMaterial::Shade(const VEC3F& point, const VEC3F& normal, const VEC3F& eye,
                               const S3DLIGHTS& lights) const
{
    constexpr double leastLight = 0.0001;
    // The square of the gloss sets how wide a highlight is. With the default gloss of 0.5 it is
    // 0.25: at r = 1 the divisor is -0.75 + 1 = 0.25 and the light counts fully, 0.25 / 0.25 = 1;
    // at r = 0.5 the divisor is 0.8125 and only about 0.15 is left.
    const double exponent = gloss * gloss;
    VEC3F n = normal, toEye = S3dVecSubtract(eye, point), diffuseLight, specularLight;
    S3dVecNormalize(n);
    S3dVecNormalize(toEye);
    for (const CRefHandle<CS3dDirectionalLight>& light : lights) {
        VEC3F toLight;
        // A NaN fails the comparison as well, so the negated form skips such a light before it can
        // spoil the sums.
        if (!(light->Illuminate(point, toLight) > leastLight)) continue;
        const double cosine = S3dVecDot(toLight, n);
        if (cosine > 0) {
            diffuseLight = S3dVecAdd(diffuseLight, S3dVecScale(cosine, light->GetColour()));
        }
        const double r = 2 * cosine * S3dVecDot(n, toEye) - S3dVecDot(toLight, toEye); // reflected
        const double divisor = (exponent - 1) * r * r + 1;
        // With a gloss of 0 and r = 1 the divisor is 0 and the division would be 0 / 0. An r of 0
        // or less means that the reflection points away from the eye.
        if (r > 0 && divisor > 0) {
            specularLight =
                S3dVecAdd(specularLight, S3dVecScale(r * exponent / divisor, light->GetColour()));
        }
    }
    // The base colour is added once, outside the loop, so a point that no light reaches still has
    // it.
    return S3dVecAdd(GetBaseColour(),
                     S3dVecAdd(S3dVecMultiply(diffuseLight, GetDiffuseColour()),
                               S3dVecMultiply(specularLight, GetSpecularColour())));
}

bool CS3dColorMaterial::Read(CS3dArchive& archive)
{
    return archive.ReadBegin() && archive.stream.ReadValue(base) &&
           archive.stream.ReadValue(filter) && archive.stream.ReadValue(factor);
}

bool CS3dColorMaterial::Write(CS3dArchive& archive)
{
    return archive.WriteBegin(S3DKIND_COLOR_MATERIAL, kBlockSize) &&
           archive.stream.WriteValue(base) && archive.stream.WriteValue(filter) &&
           archive.stream.WriteValue(factor);
}

// The block of the colour material comes first, then a second one with its own head; Write must
// keep the same order.
bool CS3dPhongMaterial::Read(CS3dArchive& archive)
{
    return CS3dColorMaterial::Read(archive) && archive.ReadBegin() &&
           archive.stream.ReadValue(diffuse) && archive.stream.ReadValue(specular) &&
           archive.stream.ReadValue(gloss);
}

bool CS3dPhongMaterial::Write(CS3dArchive& archive)
{
    return CS3dColorMaterial::Write(archive) &&
           archive.WriteBegin(S3DKIND_PHONG_MATERIAL, kBlockSize) &&
           archive.stream.WriteValue(diffuse) && archive.stream.WriteValue(specular) &&
           archive.stream.WriteValue(gloss);
}
