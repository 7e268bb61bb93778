/*
 * Works out how large a block is when its width, height or both follow the text, and changes which
 * of them do. Horizontal text takes its width from the longest line and its height from the last
 * baseline; in vertical text the two swap roles.
 */
#include "textengine/layout/frame_size.h"

#include "textengine/arithmetic.h"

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

// Its lines follow each other to the left, and the right edge stays.
TERECT TeAutoSizeExtent(const TEBLOCK& block)
{
    const int32_t longest = LongestLine(block);
    if (block.frameKind == TE_FRAME_AUTO_HEIGHT) return {0, 0, block.width, longest};
    if (!(block.frameKind & TE_FRAME_AUTO_WIDTH) || !block.firstLine) {
        return {0, 0, block.width, 0};
    }
    // The last line is the leftmost. In a block 50000 wide with that line at 20000, the extent
    // starts at 20000 and is 30000 wide, so its right edge is still 50000.
    const int32_t start = std::min(block.lastLine->x, block.width);
    return {start, 0, TeSaturate(int64_t(block.width) - start),
            block.frameKind & TE_FRAME_AUTO_HEIGHT ? longest : 0};
}

} // namespace

void TeSetFrameKind(TEBLOCK& block, uint32_t kind)
{
    block.region = nullptr;
    // Automatic sizes add up: height, then width, leaves both set. Only TE_FRAME_FIXED clears
    // them.
    block.frameKind = kind == TE_FRAME_FIXED ? kind : (block.frameKind & kAutoSize) | kind;
}

TERECT TeContentExtent(const TEBLOCK& block)
{
    if (!(block.frameKind & kAutoSize)) return {0, 0, block.width, block.height};
    if (block.mode.IsVertical()) return TeAutoSizeExtent(block);

    TERECT extent{0, 0, block.width, block.height};
    if (block.frameKind & TE_FRAME_AUTO_WIDTH) extent.width = LongestLine(block);
    if (block.frameKind & TE_FRAME_AUTO_HEIGHT) {
        extent.height = block.lastLine ? std::max(block.lastLine->y, 0) : 0;
    }
    return extent;
}
