// The steps between two symbols: new shapes whose outlines, transforms and styles lie evenly
// between theirs.
#pragma once

#include "model/lists/symbol_list.h"

struct BLENDROUTE { // how the points of the two outlines are paired
    // The points at which the outlines begin, counted from 1 through all subpaths; 0: as they are.
    // An open subpath can begin at either end.
    uint32_t startPoint = 0, endPoint = 0;
    bool isReversed = false; // the end's outline is followed backwards
};

// Appends the steps. False: the symbols have no outlines that could be blended, or a step would be
// a single point; those before it stay.
bool BlendRun(const CSymbol& start, const CSymbol& end, const BLENDROUTE& route, uint32_t steps,
              CSymbolList& list);
