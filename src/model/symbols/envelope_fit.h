// Envelopes are fitted once to what they bend. When its words change, the new ones take the place
// of the old ones, and nothing piles up at the edge.
#pragma once

#include "geometry/points/function_ref.h"

#include <span>

class CGroupSymbol;
class CSymbol;

// Of the symbols that the change reaches, members stand before their groups.
void SymChangeInPlace(std::span<CSymbol* const> symbols, FunctionRef<void()> change);
// Of a text in groups, from the inside out. Those that hold more than a headline stay as they are:
// their envelopes go on where the new words need more room.
void SymChangeInPlace(CSymbol& text, std::span<CGroupSymbol* const> groups,
                      FunctionRef<void()> change);
// After a member has moved or grown: the envelopes of the groups around it go on as far as it does.
void SymMakeRoom(CSymbol& member, std::span<CGroupSymbol* const> groups);
