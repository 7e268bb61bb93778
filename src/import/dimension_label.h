// The length that older drawings show on a line.
#pragma once

#include "import/nodes/import_node.h"
#include "import/older_tables.h"
#include "model/symbols/group_symbol.h"

// In place on a line that has its transform. Null: it has no label, or is too short for it.
CRefHandle<CGroupSymbol> ImpMakeDimensionLabel(const CSymbol& line, const IMPNODE& node,
                                               const OLDERTABLES& tables);
// Who finds the one in a drawing finds the other.
void ImpAttachLabel(CSymbol& line, CGroupSymbol& label);
