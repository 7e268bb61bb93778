// From a point in a block to a position in its text.
#pragma once

#include "textengine/engine_types.h"

struct TEINSTANCE;

bool TeHitTest(TEINSTANCE& te, TEBLOCK& block, POINT point, TECARET& caret, double& distance);
