// Lines of auto-width blocks are laid out at the left and find their place when the block knows
// its width.
#pragma once

#include "textengine/engine_types.h"

TELINE* TeRealignLine(TELINE& line, int32_t blockWidth); // answers the next line
