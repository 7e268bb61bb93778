// Raised and lowered letters and small capitals: smaller letters of the same font.
#pragma once

#include "engine/text/font_record.h"

struct LETTERFORM {
    FONTREC font;
    uint16_t code = 0;
    int32_t rise = 0; // of the baseline, upwards
};

// For a letter that is drawn or measured by itself. `flags` are CHARFLAG bits.
LETTERFORM TxtLetterForm(const FONTREC& font, uint8_t flags, uint16_t code);
