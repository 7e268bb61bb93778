// Symbols in the record form. A record holds the symbol's id, and for the first one of that id also
// the byte of its class, the part that all symbols have, and the part of the class.
#pragma once

#include "model/symbols/symbol.h"

enum RECORDCLASS : uint8_t {
    RECORDCLASS_SHAPE = 1,
    RECORDCLASS_TEXT = 2,
    RECORDCLASS_PICTURE = 3,
    RECORDCLASS_EMBEDDED = 4,
    RECORDCLASS_GROUP = 5,
    RECORDCLASS_BLEND = 8,
    RECORDCLASS_CLIP_GROUP = 'e',
    RECORDCLASS_CLIP_SHAPE = 'f',
    RECORDCLASS_TEXT_G = 'g',
    RECORDCLASS_DIMENSION_1 = 'h',
    RECORDCLASS_DIMENSION_2 = 'i',
    RECORDCLASS_DIMENSION_3 = 'j',
    RECORDCLASS_EXTENSION = 'k',
    RECORDCLASS_SHAPE_LIST = 'm',
    RECORDCLASS_CALLOUT = 'n'
};

// Success with null: nothing has the id that the file names, or the symbol had to be left out.
bool SymCreateFromRecord(CDocStream& stream, CSymbolRef& symbol);
