#include "textengine/line/line_box.h"

#include "textengine/arithmetic.h"
#include "textengine/line/line_cells.h"
#include "textengine/line/line_record.h"

#include <algorithm>

namespace
{

int64_t BaselineOf(const TELINE& line)
{
    return int64_t(TeLineBaseline(line)) + line.shift;
}

// All that letters of its fonts may cover.
TELINEBOX WholeBox(const TELINE& line)
{
    const auto turnBack = [&](int64_t across) {
        return (line.mode.IsVertical() ? line.block->width - across : across) + line.shift;
    };
    const int64_t start = TeLineStartX(line);
    return {start, start + line.lineWidth, turnBack(line.topY), turnBack(line.bottomY)};
}

// The next line below or above, where the two cover the same room. In a frame with a hole others
// lie beside this one.
const TELINE* FindOverlap(const TELINE& line, TELINE* TELINE::* next)
{
    const TELINEBOX box = WholeBox(line);
    const int64_t height = box.bottom - box.top;
    for (const TELINE* other = line.*next; other; other = other->*next) {
        const TELINEBOX covered = WholeBox(*other);
        const int64_t gap = std::max(covered.top - box.bottom, box.top - covered.bottom);
        if (covered.start <= box.end && covered.end >= box.start) return gap < 0 ? other : nullptr;
        if (gap > height) return nullptr;
    }
    return nullptr;
}

// Each line has half of what both cover, but no letter is cut: the upper one goes down to its
// baseline at least, and the lower one up to its capitals, at three quarters of its height.
int64_t BorderBetween(const TELINE& upper, const TELINE& lower)
{
    const int64_t top = WholeBox(lower).top, middle = (WholeBox(upper).bottom + top) / 2;
    const int64_t capitals = top + (BaselineOf(lower) - top) / 4;
    return std::max(BaselineOf(upper), std::min(middle, capitals));
}

bool MayHaveInitial(const TELINE& line)
{
    return line.firstCell == 0 && line.node->cells[0].flags & TE_CELL_INITIAL;
}

} // namespace

TERECT TELINEBOX::InBlock(const TEBLOCK& block) const
{
    const int32_t along = TeSaturate(start), length = TeSaturate(end - start);
    const int32_t height = TeSaturate(std::max<int64_t>(bottom - top, 0));
    if (block.mode.IsVertical()) return {TeSaturate(block.width - bottom), along, height, length};
    return {along, TeSaturate(top), length, height};
}

TELINEBOX TeLineBox(const TELINE& line)
{
    TELINEBOX box = WholeBox(line);
    if (const TELINE* const above = FindOverlap(line, &TELINE::prev)) {
        box.top = BorderBetween(*above, line);
    }
    if (const TELINE* const below = FindOverlap(line, &TELINE::next)) {
        box.bottom = BorderBetween(line, *below);
    }
    return box;
}

TELINEBOX TeInitialLetterBox(TEINSTANCE& te, const TELINE& line)
{
    const TEINITIALBOX letter =
        MayHaveInitial(line) ? CLineCells(te, line).InitialLetter() : TEINITIALBOX();
    if (letter.cells == 0) return {};
    TELINEBOX box{letter.left, letter.textX, TeLineBox(line).top, letter.bottom};
    for (const TELINE* below = line.next; below; below = below->next) {
        const TELINEBOX words = TeLineBox(*below);
        if (words.top >= box.bottom) break;
        if (words.start < box.end || MayHaveInitial(*below)) { // it takes this room
            box.bottom = words.top;
            break;
        }
        box.bottom = std::max(box.bottom, words.bottom);
    }
    return box;
}
