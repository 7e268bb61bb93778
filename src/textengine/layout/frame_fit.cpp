/*
 * Gives each line of a block a shift that centres the text, puts it at the bottom or spreads it
 * over the free space. TeFitBlock picks the way from fitMode, measures the free space and hands it
 * on; a block that no longer qualifies gets its shifts set back to 0. Spreading runs in two passes
 * over the lines: the first collects the gaps, the second applies their growth as a running sum.
 */
#include "textengine/layout/frame_fit.h"

#include "textengine/arithmetic.h"
#include "textengine/engine_instance.h"
#include "textengine/layout/damage_list.h"
#include "textengine/line/line_record.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr int32_t kWidestGap = 35100; // to which a gap is spread at first

void ShiftLine(TELINE& line, int32_t shift)
{
    if (line.shift == shift) return;
    // Taken before the shift changes, so that the damage covers the place which the line leaves.
    TeAddBlockDamage(*line.block, TeLineRect(line));
    TeSetLineShift(line, shift);
}

void ShiftLines(TEBLOCK& block, int32_t shift)
{
    for (TELINE* line = block.firstLine; line; line = line->next)
        ShiftLine(*line, shift);
}

// What the lines leave free below them; of vertical text at its left.
int64_t FreeSpace(const TEBLOCK& block)
{
    int32_t least = INT32_MAX, greatest = INT32_MIN;
    for (const TELINE* line = block.firstLine; line; line = line->next) {
        least = std::min(least, line->x);
        greatest = std::max(greatest, line->y);
    }
    // Negative when the lines reach past the block; TE_FIT_BOTTOM then shifts them the other way.
    return block.mode.IsVertical() ? least : int64_t(block.height) - greatest;
}

int32_t CentreShift(TEINSTANCE& te, const TEBLOCK& block, int64_t free)
{
    const TESTYLEFORMAT format = TeStyleFormat(te, block.firstLine->tallestStyle);
    // The font size in rounded thousands, as ascent is counted in thousandths of it: a size of
    // 12000 and an ascent of 800 give 12 * 800 = 9600.
    const int64_t em = (int64_t(format.fontSize) + 500) / 1000;
    return TeSaturate((free - format.fontSize + em * format.ascent) / 2);
}

// ---- spreading: the gaps before paragraphs grow first, then those between lines ----
struct GAPS { // of one kind
    int64_t sum = 0;
    int32_t least = INT32_MAX, widest = 0;
    double capacity = 0; // by how much all of them can grow together, to equal multiples
    double growth = 0;   // of each gap, in parts of its length

    void Add(int32_t gap)
    {
        sum += gap;
        least = std::min(least, gap);
        widest = std::max(widest, gap);
    }
    // Needs gaps above 0, which SpreadLines checks first; otherwise widest could be a zero
    // divisor.
    void Measure()
    {
        if (sum == 0) return;
        const int64_t multiple =
            (2 * kWidestGap + int64_t(widest)) / (2 * int64_t(widest)); // rounded
        // A widest gap of 12000 gives the multiple 82200 / 24000 = 3, so the gaps can grow by
        // twice their sum. Beyond 70200 the multiple is 0, and the limit keeps the capacity from
        // going negative.
        capacity = double(std::max<int64_t>(multiple - 1, 0)) * double(sum);
    }

    // Takes what it can of the free space. True when that is all of it.
    bool Take(double& free)
    {
        if (sum == 0) return false;
        growth = std::min(capacity, free) / double(sum);
        if (capacity >= free) return true;
        free -= capacity;
        return false;
    }
    // Shares the rest by grown length, so both kinds pass their capacity. Sums of 12000 and 24000
    // with capacities of 24000 and 48000 split a rest of 9000 into 3000 and 6000, and each gap
    // grows by 2.25 times its length.
    void TakeShare(double rest, double wholeLength)
    {
        if (sum == 0) return;
        const double share = std::round((capacity + double(sum)) / wholeLength * rest);
        growth = (share + capacity) / double(sum);
    }
};

struct GAP {
    bool isParagraph;
    int32_t length;
};

void SpreadLines(TEINSTANCE& te, TEBLOCK& block, int64_t freeSpace)
{
    std::vector<GAP> gaps; // above all lines but the first
    GAPS lines, paragraphs;
    for (const TELINE* line = block.firstLine->next; line; line = line->next) {
        const TESTYLEFORMAT format = TeStyleFormat(te, line->tallestStyle);
        const bool isParagraph = line->node != line->prev->node;
        gaps.push_back({isParagraph, isParagraph ? format.paragraphStep : format.lineHeight});
        (isParagraph ? paragraphs : lines).Add(gaps.back().length);
    }
    // A kind without gaps keeps INT32_MAX as its least and so doesn't count here.
    if (gaps.empty() || std::min(lines.least, paragraphs.least) <= 0 || freeSpace < 1) {
        return ShiftLines(block, 0);
    }

    lines.Measure();
    paragraphs.Measure();
    double free = double(freeSpace);
    // The order matters: lines are asked only for what paragraphs left over, and their growth
    // stays 0 when paragraphs take it all.
    if (!paragraphs.Take(free) && !lines.Take(free)) {
        const double wholeLength =
            lines.capacity + double(lines.sum) + paragraphs.capacity + double(paragraphs.sum);
        paragraphs.TakeShare(free, wholeLength);
        lines.TakeShare(free, wholeLength);
    }

    int64_t shift = 0;
    ShiftLine(*block.firstLine, 0);
    auto gap = gaps.begin();
    for (TELINE* line = block.firstLine->next; line; line = line->next, ++gap) {
        // The shift adds up, since each line also moves by the growth of all gaps above it.
        shift += TeTruncate((gap->isParagraph ? paragraphs : lines).growth * gap->length);
        ShiftLine(*line, TeSaturate(shift));
    }
}

} // namespace

void TeFitBlock(TEINSTANCE& te, TEBLOCK& block)
{
    block.flags &= ~TE_BLOCK_FIT;
    if (!block.firstLine) return;
    // With TE_FIT_SPREAD_FULL the last block of a chain isn't spread, as no further block follows
    // it.
    const bool spreads =
        block.fitMode == TE_FIT_SPREAD || (block.fitMode == TE_FIT_SPREAD_FULL && block.next);
    const bool moves = block.fitMode == TE_FIT_CENTRE || block.fitMode == TE_FIT_BOTTOM;
    if (block.region || (!spreads && !moves)) {
        // isFitted tells that an earlier fit may have left shifts to undo; without it the lines
        // needn't be visited.
        if (block.isFitted) ShiftLines(block, 0);
        block.isFitted = false;
        return;
    }
    block.isFitted = true;
    const int64_t free = FreeSpace(block);
    if (spreads) {
        SpreadLines(te, block, free);
    } else if (block.fitMode == TE_FIT_BOTTOM) {
        ShiftLines(block, TeSaturate(free));
    } else {
        ShiftLines(block, CentreShift(te, block, free));
    }
}
