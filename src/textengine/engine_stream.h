// What lasts from TeBeginRead to TeEndRead: objects name each other by number until all are read.
#pragma once

#include "textengine/engine_types.h"

#include <vector>

struct TEREADING {
    std::vector<TEOBJECT*> objects; // by object number; null: none was read
};
