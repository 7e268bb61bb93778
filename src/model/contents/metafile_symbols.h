// Metafiles as symbols, for devices that can't play them. The room that can turn one into symbols
// lies above this one and registers its function here.
#pragma once

#include "model/symbols/symbol.h"
#include "platform/platform.h"

// Answers a new group as large as the extents, or null.
using MetafileConverter = CSymbolRef(HMETAFILE metafile, SIZE extents);

inline MetafileConverter* SymMetafileConverter = nullptr; // null until the library has started
