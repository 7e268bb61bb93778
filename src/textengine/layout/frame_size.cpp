#include "textengine/layout/frame_size.h"

#include "textengine/arithmetic.h"
#include "textengine/engine_instance.h"
#include "textengine/line/line_record.h"

#include <algorithm>

namespace
{

constexpr uint32_t kAutoSize = TE_FRAME_AUTO_HEIGHT | TE_FRAME_AUTO_WIDTH;

int32_t LongestLine(const TEBLOCK& block)
{
    int32_t longest = 0;
    for (const TELINE* line = block.firstLine; line; line = line->next)
        longest = std::max(longest, line->lineWidth);
    return longest;
}

} // namespace

void TeSetFrameKind(TEBLOCK& block, uint32_t kind)
{
    block.region = nullptr;
    block.frameKind = kind == TE_FRAME_FIXED ? kind : (block.frameKind & kAutoSize) | kind;
}

TERECT TeContentExtent(TEINSTANCE& te, const TEBLOCK& block)
{
    if (!(block.frameKind & kAutoSize)) return {0, 0, block.width, block.height};
    if (block.mode.IsVertical()) return TeAutoSizeExtent(te, block, block.frameKind);

    TERECT extent{0, 0, block.width, block.height};
    if (block.frameKind & TE_FRAME_AUTO_WIDTH) extent.width = LongestLine(block);
    if (block.frameKind & TE_FRAME_AUTO_HEIGHT) {
        const TELINE* last = block.lastLine;
        extent.height = last ? TeSaturate(std::max<int64_t>(last->y, 0) + last->shift) : 0;
    }
    return extent;
}
