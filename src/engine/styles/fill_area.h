// The rectangle over which fills like tiles and hatches lay out what they repeat.
#pragma once

#include "geometry/geometry_types.h"

class CRenderContext;

struct FILLAREA {
    RECT box;
    bool isOnPage; // else in the model space of the context
};
// The area that a pattern is laid out in, for shapes on the device. On the page the pattern stays
// as it is when its object is turned or scaled; it lies there, too, where nobody knows the way back
// through the meshes.
FILLAREA StyleFindFillArea(const CRenderContext& context, const SHAPELIST& shapes,
                           bool isInModelSpace);
