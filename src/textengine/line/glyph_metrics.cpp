/*
 * Supplies advances, kerning and size presets for setting letters. Codes below 256 are measured
 * once and kept in a table in te.measuring, while wider codes ask the host at each call. The table
 * holds widths without tracking, so TeCharWidth and TeHangWidth can share it.
 */
#include "textengine/line/glyph_metrics.h"

#include "textengine/arithmetic.h"
#include "textengine/content/character_codes.h"
#include "textengine/engine_instance.h"

#include <algorithm>
#include <iterator>

namespace
{

int32_t MeasureByte(TEINSTANCE& te, uint16_t code)
{
    switch (code) {
    case 0:
        return 0;
    case TE_CH_HYPHEN:
    case TE_CH_SOFTHYPHEN:
        return te.measuring.hyphenWidth;
    case TE_CH_FIGURESPACE:
        // A figure space is as wide as a zero, so it can stand in for a digit in columns.
        return te.host.GetCharWidth(te.measuring.style, '0');
    case TE_CH_SPACE_167:
        return 167;
    case TE_CH_SPACE_500:
        return 500;
    case TE_CH_SPACE_1000:
        return 1000;
    default:
        return te.host.GetCharWidth(te.measuring.style, code);
    }
}

int32_t ByteWidth(TEINSTANCE& te, uint16_t code)
{
    int32_t& width = te.measuring.widths[code];
    // TE_START marks an entry that is not measured yet; 0 can't, as it is a valid width.
    if (width == TE_START) width = MeasureByte(te, code);
    return width;
}

} // namespace

int32_t TeCharWidth(TEINSTANCE& te, uint16_t code)
{
    const int64_t tracking = te.measuring.format.tracking;
    if (code >= 256) {
        return TeSaturate(te.host.GetCharWidth(te.measuring.style, code) + tracking);
    }
    const int32_t width = ByteWidth(te, code);
    // Tracking must not give room to a code that has no width of its own.
    return width == 0 ? 0 : TeSaturate(width + tracking);
}

int32_t TeHangWidth(TEINSTANCE& te, uint16_t code)
{
    return code < 256 ? ByteWidth(te, code) : 0;
}

int32_t TeEmToUnits(int32_t fontSize, int32_t thousandths)
{
    // The size counts in whole thousands: 12500 and 500 thousandths give 12 * 500 = 6000.
    return TeTruncate(double(fontSize / 1000) * thousandths + 0.5);
}

int32_t TeKernPair(TEINSTANCE& te, uint16_t first, uint16_t second, double scale)
{
    return TeRound(te.host.GetKerning(te.measuring.style, first, second) * scale);
}

TEPRESET TeGetPreset(uint16_t code)
{
    constexpr TEPRESET kPresets[] = {
        {0xF700, -160, 5000, 5000}, {0xF800, 160, 5000, 5000}, {0xF900, -160, 7000, 7000},
        {0xFA00, 160, 7000, 7000},  {0xFB00, 0, 7000, 7000},   {0xFC00, -230, 5000, 5000},
        {0xFD00, 350, 5000, 5000},  {0xFE00, 350, 5000, 5000}, {0xFF00, 270, 6500, 6500},
    };
    const auto* const preset = std::ranges::find(kPresets, code, &TEPRESET::code);
    // A code that isn't listed gets the neutral defaults, so callers need no check.
    return preset == std::end(kPresets) ? TEPRESET{} : *preset;
}
