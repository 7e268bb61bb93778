// Metafiles as symbols, for devices that can't play them.
#pragma once

#include "model/symbols/symbol.h"

// A new group in which the picture's extents are so large, or null.
CSymbolRef ImpConvertMetafile(HMETAFILE metafile, SIZE extents, SIZE size);
