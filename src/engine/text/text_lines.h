// The lines of a text, and the turned cells in which they and their letters stand.
#pragma once

#include "geometry/geometry_types.h"

#include <array>
#include <cstddef>
#include <span>

class CRenderContext;

using TEXTCELL = std::array<POINT, 4>; // from the top left corner on, with the clock

LINEARMATRIX GreGetTextTurn(uint16_t escapement);
TEXTCELL GreGetTextCell(POINT corner, SIZE size, const LINEARMATRIX& turn);
// The same of a text that turns as a whole.
AFFINEMATRIX GreGetTextTurn(uint16_t escapement, POINT centre);
TEXTCELL GreGetTextCell(const RECT& part, const AFFINEMATRIX& turn);
int32_t GreSumAdvances(std::span<const int32_t> advances);

// The lines of a text, each one line height below the one before. The height is measured when there
// is a second line.
class CTextLineWalk
{
public:
    CTextLineWalk(CRenderContext& context, POINT position, std::span<const char> text,
                  const int32_t* advances);
    bool Next(); // lines without letters are passed over

    std::span<const char> line;
    POINT pen;
    const int32_t* advances;

private:
    void MoveDown();

    CRenderContext& context;
    std::span<const char> rest;
    const bool doubleByte;
    size_t next = 0; // bytes of the line before, with its end
    int64_t lineHeight = -1;
};
