// Where symbols are painted that had to be measured within their groups. Hosts ask at each move of
// the mouse, and scenes and bent texts take long: their places are kept until something changes.
#pragma once

#include "geometry/geometry_types.h"
#include "geometry/points/function_ref.h"
#include "model/symbols/symbol.h"

#include <unordered_map>

class CMeasuredPlaces
{
public:
    // As painted within the groups on the stack, and in the view where that matters.
    RECT Get(CSymbol& symbol, const XFORMSTACK& groups, const AFFINEMATRIX& view,
             FunctionRef<RECT()> measure);

private:
    struct PLACE {
        CWeakRef symbol; // another one may have its address by now
        XFORMSTACK groups;
        AFFINEMATRIX view;
        RECT box;
    };
    std::unordered_map<const CSymbol*, PLACE> places;
    uint64_t seen = 0; // changes of CChangeLog
};
