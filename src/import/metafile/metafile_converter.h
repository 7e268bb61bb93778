// Metafiles as symbols, for devices that can't play them.
#pragma once

#include "model/symbols/symbol.h"

// A new group as large as the extents, or null.
CSymbolRef ImpConvertMetafile(HMETAFILE metafile, SIZE extents);
