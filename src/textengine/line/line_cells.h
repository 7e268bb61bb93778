// The cells of a finished line in reading order, each with its style and its place.
#pragma once

#include "textengine/engine_types.h"
#include "textengine/line/initial_letter.h"

#include <cstdint>

struct TEINSTANCE;

class CLineCells
{
public:
    CLineCells(TEINSTANCE& te, const TELINE& line); // behind an initial letter

    bool IsAtEnd() const { return cell >= end; }
    int32_t Position() const { return cell; }
    const TECELL& Cell() const { return node.cells[size_t(cell)]; }
    TESTYLE* Style() const { return node.runs[run].value; }
    int64_t X() const { return x; } // along the line, in the block
    int64_t Advance() const { return advance; }
    void Step(); // to the next cell

    // A small letter over the next one of full size takes no room on the line.
    bool IsOver() const { return Cell().flags & TE_CELL_OVER; }
    int64_t SmallWidthBefore() const; // of those over the same letter

    // The letter stands before the first cell. Its box lies where it is shown.
    const TEINITIALBOX& InitialLetter() const { return letter; }
    bool ShowsHyphen() const; // behind its last cell

private:
    void Measure();

    TEINSTANCE& te;
    const TELINE& line;
    TENODE& node;
    const int32_t end; // text may have been taken out since the layout
    int32_t cell;
    size_t run = 0;
    int64_t x, advance = 0;
    TEINITIALBOX letter;
};
