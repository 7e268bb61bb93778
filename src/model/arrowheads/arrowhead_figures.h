// The built-in arrowheads. The line's end lies at the origin and the line runs along the negative x
// axis; a box of 200 by 200 is what is scaled to the head's size.
#pragma once

#include "geometry/geometry_types.h"

class CLineStyle;
class CRenderContext;

inline constexpr RECT kArrowheadBox{-100, -100, 100, 100};

// The figures that are arrows, whose line goes on behind their tip.
constexpr bool ArrowheadIsArrow(uint32_t type)
{
    return type >= 1 && type <= 6;
}

// The matrix that places the head is alone on the context's stack. A pen keeps its own width.
bool ArrowheadDraw(CRenderContext& context, uint32_t type, const CLineStyle& line,
                   bool usesLineStyle);
bool ArrowheadDrawOutline(CRenderContext& context, std::span<const POINT> outline, bool isClosed);
