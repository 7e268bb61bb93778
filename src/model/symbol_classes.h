// The classes of symbols and of outlines that files know: by a byte in records, by a tag in chunks.
// A new class joins by one line in its table.
#pragma once

#include "model/shapes/shape.h"
#include "model/symbols/symbol.h"

template <class Base> struct STOREDCLASS {
    uint8_t recordByte; // RECORDCLASS or SHAPETYPE; 0: has no record form
    uint32_t chunkKind; // CHUNKKIND; 0: has no chunk form
    // Null, or answers null: files may hold it, but nobody here can.
    CRefHandle<Base> (*create)();
};
using SYMBOLCLASS = STOREDCLASS<CSymbol>;
using SHAPECLASS = STOREDCLASS<CShape>;

// Null: no class of the library's own.
const SYMBOLCLASS* SymFindRecordClass(uint8_t recordByte);
const SYMBOLCLASS* SymFindChunkClass(uint32_t chunkKind);
const SHAPECLASS* SymFindRecordShape(uint8_t recordByte);
const SHAPECLASS* SymFindChunkShape(uint32_t chunkKind);
