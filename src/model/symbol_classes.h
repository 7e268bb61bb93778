// The classes of symbols that files know: by a byte in records, by a tag in chunks. A new class
// joins by one line in the table.
#pragma once

#include "model/symbols/symbol.h"

struct SYMBOLCLASS {
    uint8_t recordByte;   // RECORDCLASS; 0: has no record form
    uint32_t chunkKind;   // CHUNKKIND; 0: has no chunk form
    CSymbol* (*create)(); // null, or answers null: files may hold it, but nobody here can
};

// Null: no class of the library's own.
const SYMBOLCLASS* SymFindRecordClass(uint8_t recordByte);
const SYMBOLCLASS* SymFindChunkClass(uint32_t chunkKind);
