/*
 * Finds the full-size letter behind small ones and scales a caret's place among them to its
 * advance.
 */
#include "textengine/line/annotation.h"

#include "textengine/line/line_cells.h"

CLineCells TeLetterBelow(const CLineCells& cells)
{
    CLineCells below = cells;
    while (!below.IsAtEnd() && below.IsOver())
        below.Step();
    return below;
}

int64_t TeOffsetInAnnotation(const CLineCells& cells)
{
    if (!cells.IsOver()) return 0;
    const CLineCells below = TeLetterBelow(cells);
    const int64_t all = below.SmallWidthBefore();
    // With 30 of 120 small units before the caret and an advance of 800, this gives 200.
    return all > 0 && !below.IsAtEnd() ? cells.SmallWidthBefore() * below.Advance() / all : 0;
}
