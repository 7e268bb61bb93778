// The lines under and through letters, where the library draws them itself.
#pragma once

#include "geometry/geometry_types.h"

class CRenderContext;

// Paints the bar with the current fill, however thin it is. `isVertical`: down along the letters.
bool GreDrawTextBar(CRenderContext& context, const RECT& bar, bool isVertical = false);
