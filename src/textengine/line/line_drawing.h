// Hands the glyphs of a line to the host.
#pragma once

#include "textengine/engine_types.h"

struct TEINSTANCE;

void TeDrawLine(TEINSTANCE& te, TELINE& line);
