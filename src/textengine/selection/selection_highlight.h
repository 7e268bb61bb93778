// Inverts the pieces of a selection; inverting twice removes them.
#pragma once

#include "textengine/text_host.h"

struct TEINSTANCE;

void TeInvertSelection(TEINSTANCE& te, const TESELECTION& selection, const TEHIGHLIGHT& highlight);
void TeUpdateHighlight(TEINSTANCE& te, const TESELECTION& old, const TESELECTION& now,
                       const TEHIGHLIGHT& highlight);
