// Decides where a line of a paragraph ends, and lays out what it holds.
#pragma once

#include "textengine/line/initial_letter.h"
#include "textengine/line/line_record.h"

struct TEINSTANCE;

// What goes on from line to line of one paragraph. A line that finds no room is broken again in the
// next block from a copy taken before it.
struct TEPARAGRAPHFLOW {
    int32_t firstCell = 0; // of the next line; the driver moves it on
    int32_t lineNumber = 0;
    size_t run = 0; // the run in force there
    TEBREAKKIND lastKind = TE_BREAK_START;
    int32_t hyphenatedLines = 0; // in a row
    int32_t hangingIndent = 0;
    int32_t lastBaseline = TE_START;
    TECROWD crowd = TE_CROWD_NONE; // as the block
    TEINITIALBOX initial;
    const TEBLOCK* initialBlock = nullptr;
};

// The slot gets its final x, line width, alignment and extents. A line of 0 cells and kind
// TE_BREAK_WORD found no room between the indents; kind TE_BREAK_START means that the text has no
// style to measure it with.
TELINERESULT TeBreakLine(TEINSTANCE& te, TENODE& node, const TEBLOCK& block, TEPARAGRAPHFLOW& flow,
                         TELINESLOT& slot);
