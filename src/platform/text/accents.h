// The accents of small letters. In the two rows that they have, dots would run together, and
// strokes stand upright or fill what is open: so these letters are drawn as the one below the
// accent, and a picture of the accent above it.
#pragma once

#include "platform/text/glyph_shapes.h"

#include <string_view>

struct AccentedLetter {
    char32_t plain; // without the accent
    // For letters of an odd and an even number of columns, and for bold ones. There are slashes
    // between the rows, of which the last one is free but for rings on capital letters.
    std::string_view odd, even, bold;
};

// Nothing for other letters, and where the font's own accent has room enough.
std::optional<AccentedLetter> FindAccentedLetter(const GlyphStyle& style);

// To the pixels of the plain letter.
void AddAccent(const AccentedLetter& letter, bool isBold, GlyphImage& image);
