// The texts of older drawings that have several lines or looks.
#pragma once

#include "import/node_converter.h"

// Null without letters.
CSymbolRef ImpMakeBlockText(const IMPNODE& node, const OLDERTABLES& tables,
                            CNodeConverter& converter);
// From where the text begins to where its block wants it, before it is turned.
POINT ImpGetBlockShift(const IMPNODE& node, const OLDERTABLES& tables, CSymbol& symbol,
                       bool isMeasured);
