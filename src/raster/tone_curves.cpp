// Eleven points of a power curve, and straight lines between them.
#include "raster/tone_curves.h"

#include <algorithm>
#include <cmath>
#include <vector>

CToneCurves::CToneCurves(double red, double green, double blue)
    : red(MakeCurve(red)), green(MakeCurve(green)), blue(MakeCurve(blue))
{
}

// Computes eleven points of the curve with shownOf and fills the values between them in whole
// numbers scaled by 256. With a gamma of 131072 the exponent is 0.5: value 26 becomes 81, the
// slope is 81 * 256 / 26 = 797, and value 13 becomes (13 * 797 + 128) / 256 = 40.
CToneCurves::CURVE CToneCurves::MakeCurve(double gamma)
{
    constexpr int kSteps = 10;
    // A gamma of 0 would divide by zero, so it counts as plain.
    const double exponent = gamma == 0 ? 1 : kPlain / gamma;
    const auto valueOf = [](int point) { return (point * 255 + kSteps / 2) / kSteps; };
    const auto shownOf = [&](int point) {
        return int(std::floor(255 * std::pow(valueOf(point) / 255.0, exponent) + 0.5));
    };
    CURVE curve;
    for (int point = 0; point < kSteps; ++point) {
        const int from = valueOf(point), to = valueOf(point + 1), shown = shownOf(point);
        const int slope = (shownOf(point + 1) - shown) * 256 / (to - from);
        // Both ends are included: neighbouring stretches write their shared point twice with the
        // same value, and the last one reaches 255.
        for (int value = from; value <= to; ++value)
            curve[size_t(value)] =
                uint8_t(std::clamp(shown + ((value - from) * slope + 128) / 256, 0, 255));
    }
    return curve;
}

void CToneCurves::Apply(std::span<uint8_t> row, size_t bytesPerPixel) const
{
    const CURVE* const colors[] = {&blue, &green, &red};
    const CURVE* const inks[] = {&red, &green, &blue, &green}; // which take light away
    for (size_t i = 0; i < row.size(); ++i) {
        if (bytesPerPixel == 4) {
            // Ink is the complement of light, so it is turned into light, looked up and turned
            // back.
            row[i] = uint8_t(255 - (*inks[i % 4])[255 - row[i]]);
        } else {
            row[i] = (bytesPerPixel == 3 ? *colors[i % 3] : green)[row[i]];
        }
    }
}

void CToneCurves::SetPalette(HPALETTE palette, std::span<const PALETTEENTRY> entries,
                             bool animate) const
{
    std::vector<PALETTEENTRY> shown(entries.begin(), entries.end());
    if (shown.empty()) {
        // GetPaletteEntries needs room before it can fill it; the resize then cuts the list to the
        // number it answered.
        shown.assign(256, {});
        shown.resize(GetPaletteEntries(palette, 0, uint32_t(shown.size()), shown.data()));
    }
    for (PALETTEENTRY& entry : shown)
        entry = {red[entry.peRed], green[entry.peGreen], blue[entry.peBlue], entry.peFlags};
    (animate ? AnimatePalette : SetPaletteEntries)(palette, 0, uint32_t(shown.size()),
                                                   shown.data());
}
