// Advances of characters in the measuring style.
#pragma once

#include "textengine/content/character_codes.h"
#include "textengine/engine_types.h"

struct TEINSTANCE;

int32_t TeCharWidth(TEINSTANCE& te, uint16_t code); // tracking included, unless it has no width
int32_t TeHangWidth(TEINSTANCE& te, uint16_t code); // without tracking; 0 for double-byte codes
int32_t TeEmToUnits(int32_t fontSize, int32_t thousandths);
int32_t TeKernPair(TEINSTANCE& te, uint16_t first, uint16_t second, double scale = 1);

// How a letter of another size stands on the line. Lines are set in preset 0, which changes
// nothing.
struct TEPRESET {
    uint16_t code = 0;
    int32_t baselineOffset = 0; // upwards, in thousandths of the font size
    int32_t horizontalScale = 10000, verticalScale = 10000;
};
TEPRESET TeGetPreset(uint16_t code);

constexpr bool TeIsCountedGlyph(const TECELL& cell) // one that justifying may move from others
{
    const bool isSeen =
        cell.code > TE_CH_SPACE || cell.code == TE_CH_HYPHEN || cell.code == TE_CH_SOFTHYPHEN;
    return isSeen && !(cell.flags & TE_CELL_OVER);
}

// Whether the letter spacing of a line is added to a cell: to letters, unless a space follows.
constexpr bool TeIsSpaced(const TECELL& cell, const TECELL& next)
{
    return TeIsCountedGlyph(cell) && next.code != TE_CH_SPACE;
}

// The advance of a cell of a finished line.
inline int64_t TeSpacedWidth(const TECELL& cell, const TECELL& next, int32_t fontSize,
                             int32_t letterSpacing)
{
    if (cell.flags & TE_CELL_OVER) return 0;
    if (cell.code == TE_CH_EMSPACE) return TeEmToUnits(fontSize, cell.width);
    return int64_t(cell.width) + (letterSpacing != 0 && TeIsSpaced(cell, next) ? letterSpacing : 0);
}
