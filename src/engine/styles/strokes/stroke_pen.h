// The pen of a wide line: a circle, or an ellipse that may be turned. A point of its rim is named
// by its angle, in tenths of a degree as everywhere; on an ellipse that is the parameter angle.
#pragma once

#include "geometry/points/fixed_angles.h"

#include <algorithm>

// Where a piece of the centre line goes: on the page, and as a pen sees it that isn't turned.
struct STROKEDIRECTION {
    DPOINT vector, seen;
    int32_t angle; // of `seen`, 0 to 3599
    double length;
};

struct STROKEEDGES {
    DPOINT left, right; // seen from the centre line
};

class CStrokePen
{
public:
    // Sizes are rounded up to even ones. Those of round pens may be kept, for outlines that cover
    // the pixels whose middle lies inside.
    CStrokePen(SIZE size, ANGLE10 angle, bool keepsWidth);

    bool IsRound() const { return halfWidth == halfHeight; }
    int32_t GetWidth() const { return width; }
    double GetRadius() const { return radius; }

    // An odd width lies around the middle of a pixel, an even one around the edge before it.
    double GetMiddle() const { return width % 2 == 0 ? -0.5 : 0; }
    // Where a line ends, between its last pixel and the first one of a line that goes on there.
    DPOINT GetPixelEdge(DPOINT end, const STROKEDIRECTION& along) const;

    DPOINT GetRimPoint(int32_t angle) const; // from the centre
    DPOINT GetExtent() const;                // how far across and down they lie at most
    STROKEDIRECTION Look(DPOINT from, DPOINT to) const;

    // Where the rim runs along a direction, on its left and on its right.
    int32_t GetLeftRim(const STROKEDIRECTION& along) const;
    int32_t GetRightRim(const STROKEDIRECTION& along) const;
    DPOINT FindRightRim(DPOINT along) const; // the point itself, of a pen that isn't round

    // The edges of a straight line on pixels. They lie opposite each other, so mirrored lines are
    // mirrored.
    STROKEEDGES FindEdges(const STROKEDIRECTION& along) const;

private:
    DPOINT Turn(DPOINT vector) const; // as the pen sees it

    const int32_t halfWidth, halfHeight;
    const int32_t width; // the larger one
    const double radius;
    const ANGLE10 turn; // 0 to 3599
    const double cosine, sine;
};
