// The style whose letters are measured now. All that the engine needs to know of it is asked once,
// when it is selected, and read from here.
#pragma once

#include "textengine/text_host.h"

#include <array>
#include <cstdint>

struct TEINSTANCE;

struct TEMEASURING {
    TESTYLE* style = nullptr; // null: none is selected
    TESTYLEFORMAT format;
    int32_t hyphenWidth = 0;
    int32_t left = 0, top = 0, right = 0, bottom = 0; // font box around the baseline, top negative
    std::array<int32_t, 256> widths{};                // by byte; TE_START: not measured

    // Both are those of the block that is laid out, drawn or measured.
    TEMODE mode;
    TESTYLE* defaultStyle = nullptr; // of text without a run value
};

// False when there is neither a style nor a default style: such text has no widths and no lines.
bool TeSetMeasuringStyle(TEINSTANCE& te, TESTYLE* style);
void TeForgetStyle(TEINSTANCE& te, const TESTYLE* style); // the host changed it

// Whenever the layout, the drawing or the measuring of a block's text begins: takes over its mode
// and default style and forgets the measuring style, which the host may have changed in place.
void TeSetOrientation(TEINSTANCE& te, const TEBLOCK& block);

// What a style answers, without selecting it.
TESTYLEFORMAT TeStyleFormat(TEINSTANCE& te, TESTYLE* style);
