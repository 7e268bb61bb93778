// What lines cover in their block. Tight lines lie on each other: there each place belongs to one
// of them, for clicks and for what is selected.
#pragma once

#include "textengine/engine_types.h"

struct TEINSTANCE;

struct TELINEBOX { // along the line, and across it downwards: of vertical text turned back
    int64_t start = 0, end = 0;
    int64_t top = 0, bottom = 0;

    TERECT InBlock(const TEBLOCK& block) const;
};

TELINEBOX TeLineBox(const TELINE& line); // the room of its words
// That of the large first letter, which hangs beside the lines below. Empty without one.
TELINEBOX TeInitialLetterBox(TEINSTANCE& te, const TELINE& line);
