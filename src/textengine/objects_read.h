// What TeBeginRead starts to gather and TeEndRead links.
#pragma once

#include "textengine/engine_types.h"

#include <unordered_map>
#include <vector>

struct TEREADING {
    struct BLOCK {
        TEBLOCK* block = nullptr;
        uint32_t number = 0, next = 0, previous = 0;
    };
    std::vector<BLOCK> blocks;
    std::vector<TENODE*> chains; // that no block owns
    // References of the styles of blocks and nodes, until the host can tell what they are.
    std::unordered_map<const TEOBJECT*, std::vector<uint32_t>> styles;
};
