// Where a word may be hyphenated: at the soft hyphens that it has, or else where the host's service
// says.
#pragma once

#include "textengine/engine_types.h"

#include <vector>

struct TEINSTANCE;

struct TEHYPHENPOINT {
    int32_t cell = 0;     // behind the hyphen
    uint16_t quality = 0; // 1 is best, 3 worst
};
std::vector<TEHYPHENPOINT> TeHyphenationPoints(TEINSTANCE& te, const TENODE& node, int32_t from,
                                               int32_t to);
