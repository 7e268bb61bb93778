// One way through the symbols of layers and pages, for everything that looks for symbols.
#pragma once

#include "api/drawing_lookup.h"
#include "geometry/points/function_ref.h"
#include "model/symbols/group_symbol.h"

#include <cstdlib>
#include <string>
#include <vector>

using SymbolVisitor = FunctionRef<bool(CSymbol& symbol)>; // true ends the walk

// Where a symbol stands.
struct SYMBOLPOS {
    CSymbolList* list = nullptr;
    CSymbolList::Position node = nullptr; // null: not found
};

inline constexpr char kSymbolIdProperty[] = "symbol_id"; // of SetSymbolID, in decimal
inline uint32_t ApiSymbolIdOf(const std::string& text) // large ones are stored as negative numbers
{
    return uint32_t(std::strtoll(text.c_str(), nullptr, 10));
}

CGroupSymbol* ApiGroupOf(CSymbol* symbol); // null: it is no group

// The flags are those of WALK_. Here: the current layer, the current page or all pages, whichever
// comes first, in order or reversed, with hidden layers or without.
std::vector<CSymbolList*> ApiListsOf(HDRAWING drawing, uint32_t walkFlags);

// Answer the symbol at which the visitor stopped, or null. The visitor must not change the lists.
CSymbol* ApiWalkSymbolList(CSymbolList& list, SymbolVisitor visit, uint32_t walkFlags);
CSymbol* ApiWalkDrawing(HDRAWING drawing, SymbolVisitor visit, uint32_t walkFlags);

// On any layer of the current page, hidden or not.
SYMBOLPOS ApiFindSymbolPosition(HDRAWING drawing, const CSymbol* symbol);
