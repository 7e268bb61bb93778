// The lines of a block. A layout uses the old records again and compares, so that only what changed
// is painted; a block's TELINE records are made and freed here only.
#pragma once

#include "textengine/engine_types.h"

#include <vector>

struct TEINSTANCE;

TELINE& TeNewLineAfter(TENODE& node, TEBLOCK& block, TELINE* previous); // null: the first line
TELINE& TeNewLineBefore(TENODE& node, TEBLOCK& block, TELINE& next);
// Its node moves on to its next line, and its rectangle goes into the block's damage.
void TeRemoveLine(TEINSTANCE& te, TELINE& line);
// All lines of a block, with or without damage.
void TeDropBlockLines(TEINSTANCE& te, TEBLOCK& block, bool addDamage);

struct TELINERESULT { // what the breaker made of a line
    TEBREAKKIND kind = TE_BREAK_START;
    int32_t count = 0; // of cells
    int32_t letterSpacing = 0;
    TERECT inkRect;
    bool tearsWord = false;  // its only word is too wide, and breaks between any two letters
    bool heedsCrowd = false; // it is shorter in a full block
};
// Stores a line that was laid out, and answers whether it looks different now.
bool TeCheckLine(TELINE& line, TELINESLOT& slot, const TELINERESULT& result, int32_t firstCell,
                 int32_t lineNumber);
void TeMarkLine(TELINE& line); // to be painted again
void TeSetLineShift(TELINE& line, int32_t shift);

TERECT TeLineRect(const TELINE& line); // the ink as shown, moved by the shift
bool TeLineEndsWithHyphen(const TELINE& line);
uint16_t TeLastLineCode(const TELINE& line);
TELINE* TePrevLine(const TELINE& line); // across the blocks of the chain
TELINE* TeNextLine(const TELINE& line);
TELINE* TeNextOfNode(const TELINE& line);   // null: the paragraph doesn't go on behind this one
int32_t TeLineBaseline(const TELINE& line); // in the block's frame, for vertical text turned back
int32_t TeLineStartX(const TELINE& line);

TESTYLE* TeLineStartStyle(const TELINE& line);
bool TeLineUsesStyle(const TELINE& line, const TESTYLE* style);
void TeAddLineStyles(const TELINE& line, std::vector<TESTYLE*>& set);

// The rectangle of the lines from one to another, in the whole width of the block (in vertical
// text: height).
TERECT TeLinesRect(const TELINE& first, const TELINE& last);
