// One way through the symbols of layers and pages, for everything that looks for symbols.
#pragma once

#include "api/drawing_lookup.h"
#include "geometry/points/function_ref.h"

using SymbolVisitor = FunctionRef<bool(CSymbol& symbol)>; // true ends the walk

// Where a symbol stands.
struct SYMBOLPOS {
    CSymbolList* list = nullptr;
    CSymbolList::Position node = nullptr; // null: not found
};

bool ApiIsVisible(const CSymbol& symbol);

// The flags are those of WALK_: reverse, hidden layers, hidden symbols. Answer the symbol at which
// the visitor stopped, or null. The visitor must not change the lists.
CSymbol* ApiWalkSymbolList(CSymbolList& list, SymbolVisitor visit, uint32_t walkFlags);
CSymbol* ApiWalkLayer(CLayer& layer, SymbolVisitor visit, uint32_t walkFlags);
CSymbol* ApiWalkPageLayers(CPage& page, SymbolVisitor visit, uint32_t walkFlags);
// The current layer, the current page or all pages, whichever flag comes first.
CSymbol* ApiWalkDrawing(HDRAWING drawing, SymbolVisitor visit, uint32_t walkFlags);

// On any layer of the current page, hidden or not.
SYMBOLPOS ApiFindSymbolPosition(HDRAWING drawing, const CSymbol* symbol);
