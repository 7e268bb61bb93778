// The large first letter of a paragraph, and the room it takes beside the lines.
#pragma once

#include "textengine/text_host.h"

#include <span>

struct TEINSTANCE;

struct TEINITIALBOX {
    int32_t cells = 0; // markers and the letter itself; 0: there is none
    uint16_t code = 0;
    int32_t left = 0, top = 0, right = 0, bottom = 0;
    int32_t textX = 0;   // where the text beside it starts
    int32_t advance = 0; // with its right extent
    int32_t baseline = 0;
};

// `cells` are the letters of the paragraph when a line is broken, those of the line when it is
// drawn. The first one gets or loses TE_CELL_INITIAL. The style is the measuring style.
TEINITIALBOX TeSetupInitialLetter(TEINSTANCE& te, std::span<TECELL> cells, int32_t x,
                                  int32_t baseline);
