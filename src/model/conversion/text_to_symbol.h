// Texts as outlines, which can be joined, blended and filled like others.
#pragma once

#include "model/symbols/symbol.h"

// A new shape, or a group of letters where their styles differ; null when there is no letter to
// see.
CSymbolRef SymTextToSymbol(const CSymbol& symbol);
