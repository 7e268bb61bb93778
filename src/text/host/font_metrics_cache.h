// Metrics and advances of the fonts that texts used last. The layer measures a font alike on every
// device, so one context of this room measures for all.
#pragma once

#include "engine/text/font_record.h"
#include "engine/text/text_metrics.h"
#include "geometry/geometry_types.h"

#include <span>
#include <vector>

// Static objects that are made afterwards may measure as long as they live.
void TxtOpenFontMetrics();

GRETEXTMETRIC TxtGetFontMetrics(const FONTREC& font);
// A code above 255 is a letter of two bytes, the first one in its low half.
SIZE TxtGetCharExtent(uint16_t code, const FONTREC& font);
// One for each byte; the first byte of a letter of two has none.
std::vector<int32_t> TxtGetAdvances(std::span<const char> text, const FONTREC& font);
SIZE TxtGetTextExtent(std::span<const char> text, const FONTREC& font); // of one line, not kept
// What letters of these advances paint, upright, from the corner of their first cell.
RECT TxtGetInk(std::span<const char> text, std::span<const int32_t> advances, const FONTREC& font);

// The letters of a text and the bytes that they take: two where the font has such letters.
bool TxtIsFontDbcs(const FONTREC& font);
inline uint16_t TxtNextCode(std::span<const char> text, bool hasPairs)
{
    const auto first = uint8_t(text[0]);
    return hasPairs && text.size() > 1 && IsDBCSLeadByte(first)
               ? uint16_t(first | uint8_t(text[1]) << 8)
               : first;
}
inline size_t TxtCodeSize(uint16_t code)
{
    return code > 0xFF ? 2 : 1;
}
