// Symbols in the chunk form. Each is a block: its id, the tags of its kind, between these the part
// that all symbols have and the part of the kind, in any order.
#pragma once

#include "geometry/points/function_ref.h"
#include "model/symbols/symbol.h"

enum SYMCHUNK : uint32_t { // each ends with the next number
    SYMCHUNK_PROPERTIES = 0x80000044,
    SYMCHUNK_LIST = 0x80000046,
    SYMCHUNK_SYMBOL = 0xC0000050,
    SYMCHUNK_BASE = 0x80000052,
    SYMCHUNK_ATTACHED = 0x80000054,
    SYMCHUNK_SHAPE = 0xC0000070
};
enum CHUNKKIND : uint32_t { // symbols, then outlines; each ends with the next number
    CHUNKKIND_GROUP = 0x80000056,
    CHUNKKIND_PICTURE = 0x80000058,
    CHUNKKIND_EMBEDDED = 0x8000005A,
    CHUNKKIND_SHAPE = 0x8000005C,
    CHUNKKIND_TEXT = 0x8000005E,
    CHUNKKIND_CLIP_GROUP = 0x80000062,
    CHUNKKIND_TEXT_G = 0x80000064,
    CHUNKKIND_CLIP_SHAPE = 0x80000066,
    CHUNKKIND_DIMENSION_1 = 0x800000B6,
    CHUNKKIND_DIMENSION_2 = 0x800000B8,
    CHUNKKIND_DIMENSION_3 = 0x800000BA,

    CHUNKKIND_ELLIPSE = 0x80000072,
    CHUNKKIND_LINE = 0x80000074,
    CHUNKKIND_POLYGON = 0x80000076,
    CHUNKKIND_COMPOUND = 0x80000078,
    CHUNKKIND_POLYCURVE = 0x8000007A,
    CHUNKKIND_RECT = 0x8000007C
};
inline constexpr uint32_t kCreatorBits = 0x88000000; // such a kind names the code of its creator

// After the tag SYMCHUNK_SYMBOL. Success with null: nothing has the id that the file names, or the
// symbol had to be left out. After a failure there may be a group of what was read before.
bool SymReadSymbolChunk(CChunkStream& stream, CSymbolRef& symbol);
// Reads a symbol that is attached to another one. It may still be being read itself; anywhere else
// it would lie inside itself and be drawn without end.
bool SymReadAttachedChunk(CChunkStream& stream, CSymbolRef& symbol);

// What each ReadChunk and WriteChunk of a kind does. `item` gets the tags between those of the kind
// except SYMCHUNK_BASE, and passes over what it doesn't know with ChunkSkipUnknown. `body` writes
// the items behind the base part; it isn't called for a symbol that the stream has already.
bool SymReadSymbolBlock(CChunkStream& stream, CSymbol& symbol, uint32_t kind,
                        FunctionRef<bool(uint32_t tag)> item, uint32_t endTag = 0);
bool SymWriteSymbolBlock(CChunkStream& stream, CSymbol& symbol, uint32_t kind,
                         FunctionRef<bool()> body, uint32_t endTag = 0);

// The frame around both symbols and shapes. `blockTag` is SYMCHUNK_SYMBOL or SYMCHUNK_SHAPE.
// `endTag` closes the kind; 0: the next number.
bool SymReadObjectBlock(CChunkStream& stream, CRefObject& object, uint32_t blockTag, uint32_t kind,
                        FunctionRef<bool(uint32_t tag)> item, uint32_t endTag = 0);
bool SymWriteObjectBlock(CChunkStream& stream, CRefObject& object, uint32_t blockTag, uint32_t kind,
                         FunctionRef<bool()> body, uint32_t endTag = 0);
