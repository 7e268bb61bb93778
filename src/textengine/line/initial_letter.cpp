/*
 * Asks the host whether a paragraph's start has a large initial letter, and places the letter's
 * box relative to x and the baseline. Without one, the result is an empty box with a cell count of
 * 0.
 */
#include "textengine/line/initial_letter.h"

#include "textengine/arithmetic.h"
#include "textengine/content/character_classes.h"
#include "textengine/content/character_codes.h"
#include "textengine/engine_instance.h"

TEINITIALBOX TeSetupInitialLetter(TEINSTANCE& te, std::span<TECELL> cells, int32_t x,
                                  int32_t baseline)
{
    if (cells.empty()) return {};
    // A marker in front moves the letter to the second cell, and the box then covers both.
    const size_t index = cells[0].code == TE_CH_MARKER ? 1 : 0;
    const bool isVisible = cells[0].code >= 256 || (TeCharClass(cells[0].code) & TE_CC_VISIBLE);
    TEINITIALLETTER letter;
    const bool hasLetter = isVisible && index < cells.size() &&
                           te.host.GetInitialLetter(te.measuring.style, cells[index].code, letter);
    cells[0].flags &= ~TE_CELL_INITIAL; // not before: the host's memory may have ended
    if (!hasLetter) return {};
    cells[0].flags |= TE_CELL_INITIAL;

    const auto& [left, top, right, bottom] = letter.box;
    // Factors are rounded to whole multiples: 1499 gives 1, 1500 gives 2.
    const int64_t along = (int64_t(letter.horizontalFactor) + 500) / 1000;
    const int64_t upwards = (int64_t(letter.verticalFactor) + 500) / 1000;
    const int64_t startX = int64_t(x) + letter.offset;
    const int64_t letterLine = int64_t(baseline) + letter.drop;
    TEINITIALBOX box;
    box.cells = int32_t(index) + 1;
    box.code = cells[index].code;
    box.left = TeSaturate(startX + left * along);
    box.right = TeSaturate(startX + right * along);
    // Positions grow downwards, so extents above the letter's line are subtracted.
    box.top = TeSaturate(letterLine - top * upwards);
    box.bottom = TeSaturate(letterLine - bottom * upwards);
    box.advance = TeSaturate(letter.advance + right * along);
    // The offset moves the text too: x 1000, offset 50 and a box advance of 900 give 1950.
    box.textX = TeSaturate(startX + box.advance);
    box.baseline = TeSaturate(letterLine);
    return box;
}
