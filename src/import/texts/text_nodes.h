// Texts of older drawings and metafiles, each in one font and colour.
#pragma once

#include "import/nodes/import_node.h"
#include "import/older_tables.h"
#include "model/symbols/symbol.h"

class CDrawingText;

CSymbolRef ImpMakeText(const IMPNODE& node, const OLDERTABLES& tables); // null without letters
// From where the text begins to where its alignment wants it, before it is turned. It may be
// measured by its font alone.
POINT ImpGetTextShift(const IMPNODE& node, CSymbol& symbol, bool isMeasured);

// ---- NODETEXT::alignment ----
enum : uint8_t {
    ALIGN_ACROSS = 3,
    ALIGN_CENTRE = 1,
    ALIGN_RIGHT = 2,
    ALIGN_DOWN = 12,
    ALIGN_MIDDLE = 4,
    ALIGN_BOTTOM = 8
};

uint32_t ImpToParagraphAlignment(uint8_t alignment);
uint8_t ImpFromParagraphAlignment(uint32_t alignment);
// The letters stay where they are, and so will the end or the middle of others. Frames follow them.
void ImpKeepAligned(CDrawingText& text, uint8_t alignment);
// The way to go. Upright lines stay as high as they are where they begin at the top: those that
// begin at the left are never moved.
POINT ImpAlign(const RECT& box, const RECT& room, uint8_t alignment, bool isUpright);
