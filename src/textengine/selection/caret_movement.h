// Selects the next or previous word, line, paragraph or block, or goes to the ends of the present
// one. Editors build their keys from pairs of these.
#pragma once

#include "textengine/engine_types.h"

struct TEINSTANCE;

// False when there is nothing in that direction; the selection stays as it was.
bool TeMoveSelection(TEINSTANCE& te, TESELECTION& selection, int command);
