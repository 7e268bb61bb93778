// Copies of symbols that a host may change without changing others.
#pragma once

#include "api/drawing_lookup.h"
#include "model/symbols/group_symbol.h"

CSymbolRef ApiCopySymbol(CSymbol& symbol); // with members of its own
// Files hold a member of several groups once. Before a host gets the members of a group, those that
// others have too are replaced by copies; but what it was given before stays.
void ApiSeparateMembers(const DRAWINGVIEW& view, CGroupSymbol& group);
