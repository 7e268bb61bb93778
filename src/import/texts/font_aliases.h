// Fonts of older drawings. An installation may name other faces for them ("Qvx Font Aliases"), and
// for some symbol faces other sizes ("Qvx Font Adjust").
#pragma once

#include "engine/text/font_record.h"
#include "import/older_tables.h"

#include <optional>

struct IMPORTEDFONT {
    FONTREC record;
    double shift = 0; // how much further apart lines are
};

// The style is made of NODE_BOLD and its like. A font that isn't in the table has no face; nothing
// without a font.
std::optional<IMPORTEDFONT> ImpMakeFontRecord(const OLDERTABLES& tables, int32_t font,
                                              int32_t height, uint8_t style, int16_t escapement);
