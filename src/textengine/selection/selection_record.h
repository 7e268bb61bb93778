// The selection of the instance, and positions that outlive a layout.
#pragma once

#include "textengine/engine_types.h"

struct TEINSTANCE;

TESELECTION& TeStoreSelection(TEINSTANCE& te, const TESELECTION& selection);
bool TeIsCollapsed(const TESELECTION& selection);
TESELECTION TeNormalized(const TESELECTION& selection); // the anchor comes first in the text
TEPOSITION TePositionOf(TEINSTANCE& te, const TECARET& caret);
