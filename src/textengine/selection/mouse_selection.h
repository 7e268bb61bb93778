// Selections that begin at a point and follow the mouse. Where a call answers TE_OK, the instance's
// selection is the new one.
#pragma once

#include "textengine/text_engine.h"

TESTATUS TeSelectFrom(TEINSTANCE& te, const TECARET& anchor, POINT point,
                      const TEHIGHLIGHT& highlight);
TESTATUS TeSelectUpTo(TEINSTANCE& te, TEBLOCK& block, POINT point, const TEHIGHLIGHT& highlight);
TESTATUS TeSelectAtPoint(TEINSTANCE& te, TEBLOCK& block, POINT point, TESELECTUNIT unit);
void TeSelectWholeNodes(TEINSTANCE& te, TENODE& first, TENODE& last);
