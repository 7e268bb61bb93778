// The lines, line ends and fills of older drawings and metafiles.
#pragma once

#include "import/nodes/import_node.h"
#include "import/older_tables.h"
#include "model/tiles/tiled_fill.h"

class CSymbol;

void ImpApplyLineStyle(CSymbol& symbol, const IMPNODE& node, const OLDERTABLES& tables);
void ImpApplyFill(CSymbol& symbol, const IMPNODE& node, const OLDERTABLES& tables);

// How an object that has a tile repeats it. The area is that of its outline, in its own space.
CTiledFill ImpMakeTiles(const IMPNODE& node, RECT area, const OLDERTABLES& tables);
