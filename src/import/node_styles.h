// The lines, line ends and fills of older drawings and metafiles.
#pragma once

#include "import/nodes/import_node.h"
#include "import/older_tables.h"

class CSymbol;

void ImpApplyLineStyle(CSymbol& symbol, const IMPNODE& node, const OLDERTABLES& tables);
void ImpApplyFill(CSymbol& symbol, const IMPNODE& node, const OLDERTABLES& tables);
