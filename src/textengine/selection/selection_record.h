// The selection of the instance, and positions that outlive a layout.
#pragma once

#include "textengine/engine_types.h"

struct TEINSTANCE;

TESELECTION& TeStoreSelection(TEINSTANCE& te, const TESELECTION& selection);
bool TeIsCollapsed(const TESELECTION& selection);
TESELECTION TeNormalized(const TESELECTION& selection); // the anchor comes first in the text
TEPOSITION TePositionOf(TEINSTANCE& te, const TECARET& caret);

// Calls visit(node, from, to) for every paragraph that a normalized selection takes in.
template <class VISIT> void TeForEachSelected(const TESELECTION& selection, const VISIT& visit)
{
    for (TENODE* node = selection.anchor.node; node; node = node->next) {
        const bool isLast = node == selection.caret.node;
        visit(*node, node == selection.anchor.node ? selection.anchor.offset : 0,
              isLast ? selection.caret.offset : node->Length());
        if (isLast) return;
    }
}
