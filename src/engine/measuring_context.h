// The render context that measures where no other is at hand: the library's own, or one of the
// screen while that is busy.
#pragma once

#include "geometry/points/function_ref.h"

class CRenderContext;

// Who starts the library lends its context, and takes it back with null.
void GreLendMeasuringContext(CRenderContext* context);

void GreMeasure(FunctionRef<void(CRenderContext& context)> measure);
