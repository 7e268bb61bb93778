// Plain arithmetic. Colours are good for steps of 1/255, so finer ones are made coarser first.
#include "model/blends/blend_values.h"

#include "geometry/points/fixed_angles.h"

namespace
{

constexpr uint32_t kFinestColorStep = 255;

double BlendDouble(double a, double b, BLENDSTEP step)
{
    // Equal values are returned untouched, since the weighted sum could bring in a rounding error.
    return a == b ? b : ((step.divisor - step.index) * a + step.index * b) / step.divisor;
}

// Half the divisor is added so that the division rounds to the nearest: 10 to 20 at step 1 of 4 is
// (30 + 20 + 2) / 4 = 13. The sum is 64 bits wide because the products can outgrow 32.
uint32_t BlendUnsigned(uint32_t a, uint32_t b, BLENDSTEP step)
{
    const uint64_t sum =
        uint64_t{step.divisor - step.index} * a + uint64_t{step.index} * b + step.divisor / 2;
    return a == b ? a : uint32_t(sum / step.divisor);
}

COLORVALUE::CMYKPARTS BlendInks(const COLORVALUE& a, const COLORVALUE& b, BLENDSTEP step)
{
    const COLORVALUE::CMYKPARTS from = ColorGetCMYK(a), to = ColorGetCMYK(b);
    return {BlendByte(from.c, to.c, step), BlendByte(from.m, to.m, step),
            BlendByte(from.y, to.y, step), BlendByte(from.k, to.k, step)};
}

} // namespace

// The index must not exceed the divisor, whose unsigned difference would wrap. Halves round away
// from 0 on both sides, so mirrored input gives mirrored results: halfway from 0 to 5 is 3, and
// from 0 to -5 it is -3.
int32_t BlendInt(int32_t a, int32_t b, BLENDSTEP step)
{
    if (a == b) return b;
    const int64_t sum = int64_t{step.divisor - step.index} * a + int64_t{step.index} * b;
    const int64_t half = step.divisor / 2;
    return int32_t((sum + (sum > 0 ? half : -half)) / int64_t{step.divisor});
}

uint8_t BlendByte(uint8_t a, uint8_t b, BLENDSTEP step)
{
    return uint8_t(BlendUnsigned(a, b, step));
}

// The numbers are blended as they stand, not the shorter way round: halfway between 350 and 10 is
// 180.
ANGLE10 BlendAngle(ANGLE10 a, ANGLE10 b, BLENDSTEP step)
{
    return GeoAngleNormalize(ANGLE10(BlendInt(a, b, step)));
}

POINT BlendPoint(POINT a, POINT b, BLENDSTEP step)
{
    return {BlendInt(a.x, b.x, step), BlendInt(a.y, b.y, step)};
}

AFFINEMATRIX BlendMatrix(const AFFINEMATRIX& a, const AFFINEMATRIX& b, BLENDSTEP step)
{
    return {BlendDouble(a.a, b.a, step),   BlendDouble(a.b, b.b, step),
            BlendDouble(a.c, b.c, step),   BlendDouble(a.d, b.d, step),
            BlendDouble(a.tx, b.tx, step), BlendDouble(a.ty, b.ty, step)};
}

COLORVALUE BlendColor(const COLORVALUE& a, const COLORVALUE& b, BLENDSTEP step)
{
    if (ColorIsEqual(a, b)) return a;
    // Both halve together, so the ratio nearly holds: 501 of 1000 becomes 250 of 500, then 125 of
    // 250.
    while (step.divisor > kFinestColorStep) {
        step.divisor >>= 1;
        step.index >>= 1;
    }
    // Colours of different modes meet in RGB.
    const uint8_t mode = a.GetMode() == b.GetMode() ? a.GetMode() : uint8_t(COLOR_RGB);
    COLORVALUE color;
    color.modeByte = mode;
    color.reserved1 = BlendByte(a.reserved1, b.reserved1, step);
    if (mode == COLOR_HLS) {
        color.hls.hue = BlendUnsigned(a.hls.hue, b.hls.hue, step);
        color.hls.lightness = BlendByte(a.hls.lightness, b.hls.lightness, step);
        color.hls.saturation = BlendByte(a.hls.saturation, b.hls.saturation, step);
    } else if (mode >= COLOR_FIRST_SPOT && a.spot.index == b.spot.index) {
        color.spot.index = a.spot.index;
        color.spot.tint = BlendByte(a.spot.tint, b.spot.tint, step);
    } else if (mode != COLOR_RGB) {
        // Two different spot colours come here too, so the mode set above has to be replaced.
        color.modeByte = COLOR_CMYK;
        color.cmyk = BlendInks(a, b, step);
    } else {
        const COLORVALUE::RGBPARTS from = ColorGetRGB(a), to = ColorGetRGB(b);
        color.rgb = {BlendByte(from.r, to.r, step), BlendByte(from.g, to.g, step),
                     BlendByte(from.b, to.b, step), 0};
    }
    return color;
}
