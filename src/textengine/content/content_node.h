// The life of content nodes and their chains. The instance owns them.
#pragma once

#include "textengine/engine_types.h"
#include "textengine/linked_objects.h"

struct TEINSTANCE;

TENODE& TeNewNode(TEINSTANCE& te, TESTYLE* style, TENODE* previous, int32_t nodeNumber);
TENODE& TeCopyNode(TEINSTANCE& te, const TENODE& node, TENODE* previousCopy);
TENODE* TeCopyChain(TEINSTANCE& te, const TENODE* first); // the copy's first node
void TeFreeNode(TEINSTANCE& te, TENODE& node);            // it must be unlinked, without lines
void TeFreeChain(TEINSTANCE& te, TENODE* first);
uint64_t TeNodeStreamSize(const TENODE& node);

void TeAppendChain(TENODE& first, TENODE& second);
void TeInsertNodeAfter(TENODE& node, TENODE& newNode);
void TeUnlinkNode(TEINSTANCE& te, TENODE& node); // without its lines; blocks name the next node
TESTATUS TeSplitChain(TEINSTANCE& te, TENODE& first, TENODE& node);
TENODE* TeRemoveEmptyNodes(TEINSTANCE& te, TENODE& node);
void TeRenumberNodes(TENODE& node);
// After an edit that reached from one node to another: those, and all behind them if they moved.
void TeRenumberEdited(TENODE& first, const TENODE& last);

bool TeChainContains(const TENODE* first, const TENODE& node);
TENODE* TeEarlierNode(TENODE* a, TENODE* b);
int64_t TeChainTextLength(const TENODE* first);
