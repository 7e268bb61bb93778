// Arrowheads on the page. They keep their shape there, whatever stretches and bends their line.
#pragma once

#include "geometry/geometry_types.h"

class CRenderContext;

// How large a head is on the page, for each unit of its size at this end of a line.
double ArrowheadGetScale(const CRenderContext& context, ANGLE10 direction);

struct ARROWPLACE {
    POINT point;
    ANGLE10 direction; // outward
};
// An end of a line on the page. A bent line runs there as it does between both ends of the head.
ARROWPLACE ArrowheadFindPlace(const CRenderContext& context, POINT end, ANGLE10 direction,
                              double headLength);
