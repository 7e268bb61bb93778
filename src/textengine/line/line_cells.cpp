/*
 * Walks over the cells of one laid-out line and keeps the place, style and advance of the current
 * one. The constructor goes past an initial letter, and each Step adds the stored advance to x
 * before it measures the next cell. The record may be older than the text, so the end is cut to
 * the node's length.
 */
#include "textengine/line/line_cells.h"

#include "textengine/arithmetic.h"
#include "textengine/content/character_codes.h"
#include "textengine/content/run_array.h"
#include "textengine/engine_instance.h"
#include "textengine/line/glyph_metrics.h"
#include "textengine/line/line_record.h"

#include <algorithm>

namespace
{

TEINITIALBOX LetterOf(TEINSTANCE& te, const TELINE& line, int32_t end)
{
    TENODE& node = *line.node;
    if (line.firstCell != 0 || end <= 0 || !(node.cells[0].flags & TE_CELL_INITIAL) ||
        !TeSetMeasuringStyle(te, node.runs[0].value)) {
        return {};
    }
    const std::span<TECELL> cells(node.cells.data(), size_t(end));
    const int32_t baseline = TeSaturate(int64_t(TeLineBaseline(line)) + line.shift);
    TEINITIALBOX letter = TeSetupInitialLetter(te, cells, 0, baseline);
    // With the line starting at 40 and textX at 30, the box moves by 10 and textX lands on 40.
    const int64_t moved = int64_t(TeLineStartX(line)) - letter.textX; // the text starts behind it
    letter.left = TeSaturate(letter.left + moved);
    letter.right = TeSaturate(letter.right + moved);
    letter.textX = TeSaturate(letter.textX + moved);
    return letter;
}

} // namespace

CLineCells::CLineCells(TEINSTANCE& te, const TELINE& line)
    : te(te), line(line), node(*line.node), end(std::min(line.endCell, line.node->Length())),
      cell(std::min(line.firstCell, end)), x(TeLineStartX(line)), letter(LetterOf(te, line, end))
{
    cell += letter.cells;
    run = TeRunsFind(node.runs, cell + 1);
    Measure();
}

void CLineCells::Measure()
{
    if (IsAtEnd()) return;
    // For the last cell of a paragraph this is the one at Length(), which the node holds behind
    // its text.
    const TECELL& next = node.cells[size_t(cell) + 1];
    const int32_t fontSize = Cell().code == TE_CH_EMSPACE ? TeStyleFormat(te, Style()).fontSize : 0;
    advance = TeSpacedWidth(Cell(), next, fontSize, line.letterSpacing);
}

int64_t CLineCells::SmallWidthBefore() const
{
    int64_t width = 0;
    for (int32_t i = cell; i > line.firstCell; --i) {
        const TECELL& before = node.cells[size_t(i - 1)];
        if (!(before.flags & TE_CELL_OVER)) break;
        width += before.width;
    }
    return width;
}

void CLineCells::Step()
{
    // Takes the advance of the cell being left, so it must come before Measure() replaces it.
    x += advance;
    if (++cell == end) return; // the last style stays in force
    while (run + 1 < node.runs.size() && node.runs[run + 1].position <= cell)
        ++run;
    Measure();
}

bool CLineCells::ShowsHyphen() const
{
    return end > line.firstCell && (node.cells[size_t(end - 1)].flags & TE_CELL_HYPHEN);
}
