// The widths of characters, and words found among them.
#pragma once

#include "textengine/engine_types.h"

struct TEINSTANCE;

// All runs, or only those of one style.
void TeRemeasureRange(TEINSTANCE& te, TENODE& node, int32_t from, int32_t to,
                      const TESTYLE* onlyStyle = nullptr);
void TeRemeasureAround(TEINSTANCE& te, TENODE& node, int32_t position); // the words at a position
void TeRemeasureNode(TEINSTANCE& te, TENODE& node); // all of it; it must then be laid out

int32_t TeWordStart(TEINSTANCE& te, const TENODE& node, int32_t position);
int32_t TeWordEnd(TEINSTANCE& te, const TENODE& node, int32_t position);
// Words of letters only.
int32_t TeLetterStart(TEINSTANCE& te, const TENODE& node, int32_t position);
int32_t TeLetterEnd(TEINSTANCE& te, const TENODE& node, int32_t position);
int32_t TeNearestSpaceWidth(const TENODE& node, int32_t position); // on the same line, or 0

struct TECHARINFO {
    uint16_t code = 0;
    TESTYLE* style = nullptr;
    int32_t width = 0;
    int kind = 2; // 1 for TE_CH_EMSPACE
};
TECHARINFO TeCharInfoAt(const TENODE& node, int32_t position); // the one before it
