// Sizes that follow the text.
#pragma once

#include "textengine/engine_types.h"

void TeSetFrameKind(TEBLOCK& block, uint32_t kind);
TERECT TeContentExtent(const TEBLOCK& block);
