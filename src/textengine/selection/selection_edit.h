// Deletes, copies and restyles what is selected. These calls change the text and its marks; whoever
// makes them lays it out afterwards.
#pragma once

#include "textengine/engine_types.h"

struct TEINSTANCE;

void TeDeleteSelected(TEINSTANCE& te, TESELECTION& selection); // it collapses to its start
TENODE* TeCopySelected(TEINSTANCE& te, const TESELECTION& selection);
