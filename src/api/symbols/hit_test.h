// Whether a point on the device lies on a symbol: on its area when it is filled, else on its line.
#pragma once

#include "model/symbols/symbol.h"

bool ApiHitTestSymbol(CRenderContext& context, POINT devicePoint, CSymbol& symbol,
                      uint32_t drawFlags = 0, bool skipInside = false);
