#include "textengine/layout/frame_size.h"

#include "textengine/line/line_record.h"

#include <algorithm>

namespace
{

constexpr uint32_t kAutoSize = TE_FRAME_AUTO_HEIGHT | TE_FRAME_AUTO_WIDTH;

int32_t LongestLine(const TEBLOCK& block)
{
    int32_t longest = 0;
    for (const TELINE* line = block.firstLine; line; line = line->next)
        longest = std::max(longest, line->ownWidth);
    return longest;
}

} // namespace

void TeSetFrameKind(TEBLOCK& block, uint32_t kind)
{
    block.region = nullptr;
    block.frameKind = kind == TE_FRAME_FIXED ? kind : (block.frameKind & kAutoSize) | kind;
}

TERECT TeContentExtent(const TEBLOCK& block)
{
    if (!(block.frameKind & kAutoSize)) return {0, 0, block.width, block.height};
    if (block.mode.IsVertical()) return TeAutoSizeExtent(block, block.frameKind);

    TERECT extent{0, 0, block.width, block.height};
    if (block.frameKind & TE_FRAME_AUTO_WIDTH) extent.width = LongestLine(block);
    if (block.frameKind & TE_FRAME_AUTO_HEIGHT) {
        extent.height = block.lastLine ? std::max(block.lastLine->y, 0) : 0;
    }
    return extent;
}
