// Points as text: a failed comparison then shows both outlines.
#pragma once

#include "geometry/geometry_types.h"

#include <string>

// Joins the points as x,y pairs with single blanks, so 1,2 and 3,4 give "1,2 3,4" and no points
// give an empty text; RectText sends two corners through it.
inline std::string PointText(std::span<const POINT> points)
{
    std::string text;
    for (const POINT& point : points) {
        if (!text.empty()) text += ' ';
        text += std::to_string(point.x) + ',' + std::to_string(point.y);
    }
    return text;
}

template <class Rect> std::string RectText(const Rect& box)
{
    const POINT corners[] = {{box.left, box.top}, {box.right, box.bottom}};
    return PointText(corners);
}
