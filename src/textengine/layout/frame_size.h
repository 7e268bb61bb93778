// Sizes that follow the text.
#pragma once

#include "textengine/engine_types.h"

struct TEINSTANCE;

void TeSetFrameKind(TEBLOCK& block, uint32_t kind);
TERECT TeContentExtent(TEINSTANCE& te, const TEBLOCK& block);
