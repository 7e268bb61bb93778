// Fills that are a few pixels thick, such as ink drawings and headlines that are shown small. Where
// their strokes lie between the middles of pixels they would fall to dots.
#pragma once

#include "geometry/geometry_types.h"

class COutputDevice;

// For screens: adds the pixels that strokes lack, to closed shapes in device pixels. What these
// cover by themselves stays as it is, and so do the edges that they share with others. Exact: the
// shapes before they were rounded. A line that goes there and back in them joins parts, and isn't
// to show.
void GreJoinStrokes(SHAPELIST& shapes, const SHAPELIST& exact, COutputDevice& device,
                    bool isWinding);
