// The life of blocks, and questions about their lines.
#pragma once

#include "textengine/engine_types.h"
#include "textengine/linked_objects.h"

struct TEINSTANCE;

TEBLOCK& TeNewBlock(TEINSTANCE& te, TEFRAME* hostValue, int32_t width, int32_t height);
void TeFreeBlock(TEINSTANCE& te, TEBLOCK& block); // it must be unlinked; its text stays

TENODE* TeBlockFirstNode(const TEBLOCK& block); // null without lines
TENODE* TeBlockLastNode(const TEBLOCK& block);
TEBLOCK* TePrevBlockWithLines(const TEBLOCK& block);
TEBLOCK* TeNextBlockWithLines(const TEBLOCK& block);
bool TeBlockOverflows(const TEBLOCK& block); // the text goes on behind it
bool TeBlockShowsNode(const TEBLOCK& block, const TENODE& node);
