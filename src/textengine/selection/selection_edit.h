// Deletes, copies and restyles what is selected. These calls change the text and its marks, and lay
// it out.
#pragma once

#include "textengine/engine_types.h"

#include <functional>

struct TEINSTANCE;

// The selection collapses to its start. Doesn't lay out: answers the paragraph that has changed.
TENODE& TeDeleteSelected(TEINSTANCE& te, TESELECTION& selection);
// What is selected as a chain of its own.
TENODE& TeCopySelected(TEINSTANCE& te, const TESELECTION& selection);
// In place of what is selected; the caret stands behind it.
void TeInsertChain(TEINSTANCE& te, TESELECTION& selection, const TENODE& chain);

// Calls change(node, from, to) for every paragraph selected.
void TeChangeSelected(TEINSTANCE& te, TESELECTION& selection,
                      const std::function<void(TENODE& node, int32_t from, int32_t to)>& change);

// Lays out the paragraphs from one to another, and finds the selection's lines anew.
void TeLayOutEdit(TEINSTANCE& te, TESELECTION& selection, TENODE& first, const TENODE& last);
