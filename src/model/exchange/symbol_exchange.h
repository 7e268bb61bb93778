// Symbols in a block of global memory, on their way from one program or drawing to another.
#pragma once

#include "model/lists/symbol_list.h"
#include "platform/platform.h"

enum SYMLISTOPTION : uint32_t {
    SYMLIST_OPT_LIMIT_SIZE = 1,  // no blocks above 65535 bytes, unless the user allows them
    SYMLIST_OPT_REPORT_LIMIT = 2 // and the host's HOOK_STREAM_ERROR hears of it
};

// A new block, which the caller frees; null when it can't be written. The flags are those of
// CChunkStream.
HGLOBAL SymListToGlobal(CSymbolList& list, uint32_t streamFlags, uint32_t options);

// Appends what the block holds. When it turns out to be damaged, what was read before stays.
bool SymListFromGlobal(CSymbolList& list, HGLOBAL block);
