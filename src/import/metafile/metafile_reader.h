// Metafiles as nodes: one for each figure, text and image, in device units and in drawing order.
#pragma once

#include "import/nodes/import_node.h"

// The picture's extents fill so many device units, below 0 where its left or top comes last on the
// device. Use: METAFILEUSE. Adds to both lists; the fonts are those that the texts name. A damaged
// metafile shows what comes before the damage. False: there is none.
bool ImpReadMetafile(HMETAFILE metafile, SIZE extents, SIZE units, std::vector<LOGFONTA>& fonts,
                     std::vector<IMPNODE>& nodes, uint32_t use = 0);
