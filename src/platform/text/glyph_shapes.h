// A glyph's form as its font file gives it: the outline in lines and quadratic curves, or the runs
// of pixels that it covers.
#pragma once

#include "platform/device/coordinate_mapping.h"
#include "platform/text/font_faces.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <numbers>
#include <optional>
#include <string_view>

// How far a turned glyph's origin lies within its pixel, in quarters to the right and down.
struct GlyphShift {
    uint8_t x = 0, y = 0;

    bool operator==(const GlyphShift&) const = default;
};

// How a font draws the glyphs of its face.
struct GlyphStyle {
    FontFace* face = nullptr;
    int em = 1;               // pixels
    double widthScale = 1;    // against the natural width
    double turn = 0;          // counter-clockwise, in radians
    bool isThickened = false; // bold, where the face has no style of its own for it
    bool isSheared = false;   // likewise italic
    // Of the single letter:
    char32_t code = 0;
    bool standsUp = false; // turned back in its cell, for lines that run down
    GlyphShift shift = {};

    bool IsBold() const { return isThickened || ::IsBold(face->weight); }
    // The em across.
    int Columns() const { return int(std::floor(em * widthScale + 0.5)); }

    // To the left; nothing where it is turned by a part of one.
    std::optional<int> QuarterTurns() const
    {
        const double quarters = turn * 2 / std::numbers::pi;
        if (std::abs(quarters - std::round(quarters)) > 1e-6) return std::nullopt;
        return int(std::round(quarters)) & 3;
    }
};

// Points in 1/64 font unit, y upwards, without size, width and turn.
struct GlyphSegment {
    FT_Vector control, end;
    bool isLine; // to `end`; else a quadratic curve
};
struct GlyphContour {
    FT_Vector start;
    std::vector<GlyphSegment> segments; // the closing straight line is left out
};
inline constexpr int kOutlineUnits = 64;

// How many columns are free before and behind the pixels of a small letter in each row about the
// baseline, as its hints want it to stand.
struct LetterSides {
    static constexpr int kRows = 32, kAbove = 24; // of them above the baseline
    static constexpr int kZero = 32;              // letters may reach into each other
    static constexpr int kEmpty = 127;            // rows without pixels
    std::array<uint8_t, kRows> before, behind;
};

// The pixels about the glyph's origin on the baseline: row 0 is the first one below it.
struct GlyphImage {
    RECT box{0, 0, 0, 0}; // all pixels lie in it
    // Strips of 64 columns from left to right, each a word for every row of the box with the
    // leftmost pixel in the lowest bit.
    std::vector<uint64_t> strips;
    // Large letters are polygons instead, to be filled by winding.
    std::vector<POINT> points;
    std::vector<int> counts;
    int left = 0, right = 0; // of small letters, along their line
    int advance = 0;         // with hints
    LetterSides sides{};
    GlyphShift shift{};
    const GlyphImage* next = nullptr; // the same letter with another shift
};
inline constexpr int kLargestImageEm = 256;
inline constexpr int kWidestImageEm = 4096; // for fonts stretched beyond reason

// Callers hold FontLock. Blank and damaged glyphs have no contours and cover no pixels.
std::vector<GlyphContour> ReadGlyphOutline(const GlyphStyle& style, uint32_t glyph);
GlyphImage MakeGlyphImage(const GlyphStyle& style, uint32_t glyph);

// A fraction of a pixel goes to the nearest one, halves up; never beyond the device's limits.
inline int RoundToPixel(double value)
{
    return int(std::clamp(std::floor(value + 0.5), double(-kDeviceLimit), double(kDeviceLimit)));
}

// One pixel in the middle of those of a row, or two where their number is even.
inline uint64_t MiddleOf(uint64_t row)
{
    const int ends = std::countr_zero(row) + int(std::bit_width(row)) - 1;
    return uint64_t{1} << ends / 2 | uint64_t{1} << (ends + 1) / 2;
}

inline bool IsOneOf(char32_t letter, std::u32string_view letters)
{
    return letters.find(letter) != letters.npos;
}
