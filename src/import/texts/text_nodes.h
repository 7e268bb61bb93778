// Texts of older drawings and metafiles, each in one font and colour.
#pragma once

#include "import/nodes/import_node.h"
#include "import/older_tables.h"
#include "model/symbols/symbol.h"

CSymbolRef ImpMakeText(const IMPNODE& node, const OLDERTABLES& tables); // null without letters
// From where the text begins to where its alignment wants it, before it is turned.
POINT ImpGetTextShift(const NODETEXT& text, CSymbol& symbol);
