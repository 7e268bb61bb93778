// Fourteen figures for the ends of lines, some of them the same with and without a fill or a bar.
// The line's end lies at the origin and the line runs along the negative x axis; a box of 200 by
// 200 is what is scaled to the head's size.
#pragma once

#include "geometry/geometry_types.h"

#include <memory>

class CFillStyle;
class CLineStyle;

inline constexpr RECT kArrowheadBox{-100, -100, 100, 100};

inline constexpr POINT kArrowheadNotched[] = {{-200, -100}, {0, 0}, {-200, 100}, {-100, 0}};
inline constexpr POINT kArrowheadArrow[] = {{-200, -100}, {0, 0}, {-200, 100}};
inline constexpr POINT kArrowheadSlash[] = {{-100, -100}, {100, 100}};
inline constexpr POINT kArrowheadSquare[] = {{-100, -100}, {100, -100}, {100, 100}, {-100, 100}};
inline constexpr POINT kArrowheadTriangle[] = {{0, -100}, {100, 100}, {-100, 100}};

struct ARROWHEADFIGURE {
    std::span<const POINT> outline;
    bool isClosed, isHollow, hasBar, isCircle;
};
inline constexpr ARROWHEADFIGURE kArrowheadFigures[] = {
    {},
    {kArrowheadNotched, true, false, false, false},
    {kArrowheadArrow, true, false, false, false},
    {kArrowheadArrow, false, false, false, false},
    {kArrowheadNotched, true, false, true, false},
    {kArrowheadArrow, true, false, true, false},
    {kArrowheadArrow, false, false, true, false},
    {{}, false, false, true, false},
    {kArrowheadSlash, false, false, false, false},
    {kArrowheadSquare, true, true, false, false},
    {kArrowheadSquare, true, false, false, false},
    {{}, true, true, false, true},
    {{}, true, false, false, true},
    {kArrowheadTriangle, true, true, false, false},
    {kArrowheadTriangle, true, false, false, false},
};

// The figures that are arrows, whose line goes on behind their tip.
constexpr bool ArrowheadIsArrow(uint32_t type)
{
    return type >= 1 && type <= 6;
}

constexpr bool ArrowheadIsRound(uint32_t type)
{
    return type < std::size(kArrowheadFigures) && kArrowheadFigures[type].isCircle;
}

// What paints a figure at the end of a line; without a line it is black.
std::unique_ptr<CFillStyle> ArrowheadMakeFill(const ARROWHEADFIGURE& figure,
                                              const CLineStyle* line);
