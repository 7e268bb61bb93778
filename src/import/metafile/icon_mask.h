// Icons in metafiles are two images, one upon the other: a mask and the colours in it.
#pragma once

#include "import/nodes/import_node.h"

// Whether the mask blackens or whitens what lies below the icon's colours, and nothing else. The
// icon has its own clear pixels then.
bool ImpTakeMask(const IMPNODE& mask, IMPNODE& icon);
