// Brightness of colours, in which monitors and printers differ.
#pragma once

#include "platform/platform.h"

#include <array>
#include <span>

class CToneCurves
{
public:
    static constexpr double kPlain = 65536; // leaves colours as they are; more makes them lighter

    CToneCurves(double red, double green, double blue);

    // Pixels of 1 byte are greys, of 3 bytes blue, green and red, of 4 bytes inks.
    void Apply(std::span<uint8_t> row, size_t bytesPerPixel) const;
    // Entries for the palette, or without any its own. What shows reserved ones changes at once
    // when they are animated.
    void SetPalette(HPALETTE palette, std::span<const PALETTEENTRY> entries, bool animate) const;

private:
    using CURVE = std::array<uint8_t, 256>;

    static CURVE MakeCurve(double gamma);

    const CURVE red, green, blue;
};
