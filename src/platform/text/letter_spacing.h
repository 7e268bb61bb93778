// Where the letters of a line stand, and how those of small fonts come to stand evenly.
#pragma once

#include "platform/text/fonts.h"

#include <array>
#include <span>

struct PlacedLetter {
    FontLetter* letter;
    uint32_t character;              // in Unicode
    int start;                       // pixels from the line's beginning
    std::array<uint8_t, 3> before{}; // see SpaceEvenly
};

// Letters stand on whole pixels, and their hints make small ones a little wider or narrower than
// their advances say: some would touch, and others stand apart. Moves them by up to a pixel, so
// that words hold together and the widest gaps are those between them. The first letter and the
// last one stay, so do digits, which may stand under others, and texts that are spaced on purpose.
void SpaceEvenly(RealizedFont& font, std::span<PlacedLetter> letters, int width);
