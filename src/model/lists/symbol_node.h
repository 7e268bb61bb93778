// A place in a list of symbols, and the chain that they form. Only the list changes them.
#pragma once

#include "model/symbols/symbol.h"

#include <cstdint>

struct SYMBOLNODE {
    static constexpr uint32_t kNoSlot = UINT32_MAX;

    CSymbolRef symbol;
    SYMBOLNODE* previous = nullptr;
    SYMBOLNODE* next = nullptr;
    uint32_t order = 0;      // rises along the list while it is numbered
    uint32_t slot = kNoSlot; // in CPlaceIndex
};

struct SYMBOLCHAIN {
    SYMBOLNODE* head = nullptr;
    SYMBOLNODE* tail = nullptr;
    uint32_t count = 0;
    uint32_t symbols = 0; // in so many of them
};
