// Figures that are given by a box: rectangles, rounded boxes and ellipses by their rows, arcs and
// Bezier curves by the points of a polyline.
#pragma once

#include "platform/platform.h"

#include <algorithm>
#include <span>
#include <vector>

// Without a pen, round figures up to this size are the same on all sides. Larger ones lie exactly
// under the same figure with a pen.
inline constexpr int kLargestDot = 16;

// Pixels of a row from left on; right lies outside.
struct RowSpan {
    int left, right;

    bool IsEmpty() const { return left >= right; }
};

constexpr RowSpan MeetRows(const RowSpan& a, const RowSpan& b)
{
    return {std::max(a.left, b.left), std::min(a.right, b.right)};
}

// A box whose corners are cut by an ellipse of the given full size: with 0 a rectangle, with the
// box's own size an ellipse.
class BoxFigure
{
public:
    BoxFigure(const RECT& box, int cornerWidth, int cornerHeight);

    const RECT& Box() const { return box; }
    RowSpan Row(int y) const; // empty outside the box

    // How far along the outline, clockwise from the top left, a pixel of it lies.
    int64_t OutlinePosition(int x, int y) const;

private:
    int CornerInset(int64_t row) const;

    RECT box;
    int64_t width, height;                       // of the box
    int64_t cornerWidth, cornerHeight;           // of the ellipse
    int64_t turnX = 0, turnY = 0;                // where the outline of a corner gets steep
    mutable int64_t lastRow = -2, lastInset = 0; // next to which the next one mostly lies
};

// The ellipse within a box from one ray to the other, counter-clockwise on the screen. Equal rays
// give all of it. Appends the corners of a line through the pixels that the whole outline has.
void ArcPoints(const RECT& box, POINT startRay, POINT endRay, std::vector<POINT>& points);
// The middle of the ellipse, rounded as its points are.
POINT ArcCenter(const RECT& box);

// Three more control points for every segment after the first point. Appends the curve's points.
void BezierPoints(std::span<const POINT> controls, std::vector<POINT>& points);
