// Metafiles as symbols, for devices that can't play them.
#pragma once

#include "model/symbols/symbol.h"

// A new group in which the picture's extents are so large, or null. Sizes below 0 tell that its
// left or top comes last where it is shown. Use: METAFILEUSE.
CSymbolRef ImpConvertMetafile(HMETAFILE metafile, SIZE extents, SIZE size, uint32_t use);
