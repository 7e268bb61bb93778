// Texts of older drawings and metafiles, each in one font and colour.
#pragma once

#include "import/nodes/import_node.h"
#include "import/older_tables.h"
#include "model/symbols/symbol.h"

CSymbolRef ImpMakeText(const IMPNODE& node, const OLDERTABLES& tables); // null without letters
// From where the text begins to where its alignment wants it, before it is turned. It may be
// measured by its font alone.
POINT ImpGetTextShift(const NODETEXT& text, CSymbol& symbol, bool isMeasured);

// ---- NODETEXT::alignment ----
uint32_t ImpToParagraphAlignment(uint8_t alignment);
POINT ImpAlign(const RECT& box, const RECT& room, uint8_t alignment); // the way to go
