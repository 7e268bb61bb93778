// What the records of an older drawing say for all objects that follow.
#pragma once

#include "colour/colour_value.h"
#include "geometry/geometry_types.h"
#include "geometry/points/rounding.h"

#include <array>
#include <string>
#include <vector>

constexpr COLORVALUE ImpToColor(COLORREF color) // whatever palette it names
{
    return ColorRGB(uint8_t(color), uint8_t(color >> 8), uint8_t(color >> 16));
}

struct OLDERFONT {
    std::string face;
    uint8_t charSet = 0;
    bool isOutlined = false; // known to have outlines
};

struct OLDERGRADIENT {
    uint8_t kind = 0; // linear, radial, else rectangular
    uint8_t centreX = 0, centreY = 0;
    uint16_t angle = 0;
};

struct OLDERTABLES {
    static constexpr size_t kFirstPattern = 32; // those before are built in

    double scale = kUnitsPerInch / 480.0; // document units in one of the drawing
    bool isMetric = false;                // one of the drawing divides a centimetre, not an inch
    std::array<OLDERGRADIENT, 64> gradients{};
    std::array<std::array<uint8_t, 8>, 32> patterns{}; // one byte a row
    std::vector<OLDERFONT> fonts;

    int32_t ToUnits(double length) const { return GeoTruncate(length * scale); }
    POINT ToUnits(POINT point) const { return {ToUnits(point.x), ToUnits(point.y)}; }
    RECT ToUnits(const RECT& box) const
    {
        return {ToUnits(box.left), ToUnits(box.top), ToUnits(box.right), ToUnits(box.bottom)};
    }
};
