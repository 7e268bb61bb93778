// A symbol with five styles of its own: what groups and shapes have in common.
#pragma once

#include "model/symbols/symbol.h"

class CStyledSymbol : public OwnsStyles<CSymbol>
{
public:
    using OwnsStyles<CSymbol>::OwnsStyles;

protected:
    void StyleStored(STYLEMASK group) override // the bounds don't depend on the fill
    {
        if (group != STYLEMASK_FILL) Changed();
    }
};
