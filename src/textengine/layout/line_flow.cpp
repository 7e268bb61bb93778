#include "textengine/layout/line_flow.h"

#include "textengine/arithmetic.h"
#include "textengine/engine_instance.h"
#include "textengine/layout/damage_list.h"
#include "textengine/layout/frame_fit.h"
#include "textengine/layout/frame_size.h"
#include "textengine/line/line_alignment.h"
#include "textengine/line/line_record.h"
#include "textengine/region/band_region.h"

#include <algorithm>

namespace
{

// The first place in a row, at x or behind it, that is wide enough. Answers how far it reaches, or
// TE_START when there is none.
int64_t FitIntoRow(std::span<const TEBAND> row, int64_t width, int64_t& x)
{
    for (const TEBAND& band : row) {
        const int64_t left = std::max<int64_t>(x, band.left);
        if (left + width > band.right) continue;
        x = left;
        return band.right;
    }
    return TE_START;
}

// Looks for a place that is free from a row on down to a height. Moves x to it: the rows above the
// one that moved it must have room there, too.
int64_t FitIntoRows(const TEREGION& region, std::span<const TEBAND> first, int64_t bottom,
                    int64_t width, int64_t& x)
{
    int64_t right, start;
    do {
        right = FitIntoRow(first, width, x);
        start = x;
        for (auto row = first; right != TE_START && row[0].bottom < bottom;) {
            const int64_t end = row[0].bottom;
            row = TeRegionNextRow(region, row);
            if (row.empty() || row[0].top != end) return TE_START;
            right = std::min(right, FitIntoRow(row, width, x));
        }
    } while (right != TE_START && x != start);
    return right;
}

// Goes down in whole steps until it reaches a height.
int64_t StepDownTo(int64_t y, int64_t height, int64_t step)
{
    return y >= height ? y : y + (height - y + step - 1) / step * step;
}

bool PlaceInRegion(const TEINSTANCE& te, const TEREGION& region, TELINESLOT& slot,
                   TEFLOWSTATE& state)
{
    if (region.bands.empty()) return false;
    const bool isFirst = slot.y == TE_START + 1;
    const int64_t ascent = isFirst ? te.measuring.format.fontSize : -int64_t(slot.top);
    const int64_t top = isFirst ? region.bands[0].top : slot.y - ascent;
    const TEROOM room = TeRegionLineSlot(
        region, {state.continueX, top, region.grid, slot.bottom + ascent}, slot.step);
    if (room.width == 0) return false;

    slot.y = TeSaturate(room.y + ascent);
    if (slot.y > TeBottom(region.frame)) return false;
    slot.x = TeSaturate(room.x + te.measuring.format.leftIndent);
    slot.width = TeSaturate(room.width - te.measuring.format.leftIndent);
    state.lastBaseline = slot.y;
    // Letters that are lower than these have room beside them, but that is no place of its own.
    const TEROOM next =
        TeRegionLineSlot(region, {room.x + room.width, room.y, region.grid, room.height}, 0);
    state.nextX = next.width > 0 ? TeSaturate(next.x) : TE_END;
    return true;
}

// Once, and not at each key.
void TurnRegion(TEBLOCK& block)
{
    TETURNEDREGION& turned = block.turned;
    if (turned.source == block.region && turned.blockWidth == block.width) return;
    turned.region = std::make_shared<TEREGION>(TeRegionTurned(*block.region, block.width));
    turned.source = block.region;
    turned.blockWidth = block.width;
}

// The frame kind as lines see it, which in vertical text run along the height.
uint32_t KindAlongLines(const TEBLOCK& block)
{
    const uint32_t kind = block.frameKind;
    if (!block.mode.IsVertical() || kind == TE_FRAME_REGION) return kind;
    return (kind & TE_FRAME_AUTO_HEIGHT ? TE_FRAME_AUTO_WIDTH : 0u) |
           (kind & TE_FRAME_AUTO_WIDTH ? TE_FRAME_AUTO_HEIGHT : 0u);
}

void AlignLines(TEBLOCK& block)
{
    const int32_t length = block.mode.IsVertical() ? block.height : block.width;
    for (TELINE* line = block.firstLine; line;) {
        const TERECT before = TeLineRect(*line);
        TELINE* next = TeRealignLine(*line, length);
        if (TeLineRect(*line) != before) {
            TeAddBlockDamage(block, before);
            TeMarkLine(*line);
            block.hasTextBounds = false;
        }
        line = next;
    }
}

const TEREGION& RegionOfLines(const TEBLOCK& block)
{
    // Rather than be hidden, the last upright words of a full block run out at its foot.
    const bool followsShape = block.mode.IsVertical() && block.crowd != TE_CROWD_FULL;
    return followsShape ? *block.turned.region : *block.region;
}

} // namespace

int32_t TeLowestBaseline(const TEBLOCK& block)
{
    if (block.region) return TeSaturate(TeBottom(RegionOfLines(block).frame));
    if (KindAlongLines(block) & TE_FRAME_AUTO_HEIGHT) return TE_END;
    return block.mode.IsVertical() ? block.width : block.height;
}

int32_t TeKeepOffLineAbove(const TEFLOWSTATE& state, int32_t baseline, const TELINESLOT& letters)
{
    if (!state.IsBehindHole()) return baseline;
    const int64_t height = std::min<int64_t>(-int64_t{letters.top}, letters.step);
    return std::max(baseline, TeSaturate(state.baselineAbove + height));
}

void TeBeginBlockLayout(TEINSTANCE& te, TEBLOCK& block, TEFLOWSTATE& state)
{
    TeSetOrientation(te, block);
    if (block.region && block.mode.IsVertical()) {
        TurnRegion(block);
        block.heedsCrowd = true;
    }
    state = {};
}

bool TeNextLineSlot(TEINSTANCE& te, const TEBLOCK& block, TELINESLOT& slot, TEBREAKKIND lastKind,
                    bool tryAgain, TEFLOWSTATE& state)
{
    if (slot.y == TE_START || lastKind == TE_BREAK_FRAME) return false;
    slot.frameKind = KindAlongLines(block);
    slot.mode = block.mode;
    if (block.region) {
        if (!tryAgain) {
            state.continueX = slot.y == state.lastBaseline ? state.nextX : TE_START;
            if (!state.IsBehindHole()) state.baselineAbove = state.lastBaseline;
            slot.y = TeKeepOffLineAbove(state, slot.y, slot);
        }
        return PlaceInRegion(te, RegionOfLines(block), slot, state);
    }

    const int32_t width = block.mode.IsVertical() ? block.height : block.width;
    const TESTYLEFORMAT& format = te.measuring.format;
    if (slot.y == TE_START + 1) slot.y = format.fontSize;
    slot.x = format.leftIndent;
    slot.width = slot.frameKind & TE_FRAME_AUTO_WIDTH
                     ? TE_UNBOUNDED
                     : TeSaturate(int64_t(width) - format.leftIndent);
    if (slot.frameKind == TE_FRAME_AUTO_HEIGHT) return slot.width >= 1;
    return slot.y <= TeLowestBaseline(block);
}

void TeEndBlockLayout(TEINSTANCE& te, TEBLOCK& block)
{
    if (block.frameKind & (TE_FRAME_AUTO_HEIGHT | TE_FRAME_AUTO_WIDTH)) {
        const TERECT extent = TeContentExtent(block);
        if (block.frameKind & TE_FRAME_AUTO_HEIGHT) block.height = TeSaturate(TeBottom(extent));
        if (block.frameKind & TE_FRAME_AUTO_WIDTH) block.width = TeSaturate(TeRight(extent));
        if (KindAlongLines(block) & TE_FRAME_AUTO_WIDTH) AlignLines(block);
    }
    TeFitBlock(te, block);
}

TEROOM TeRegionLineSlot(const TEREGION& region, TEROOM wanted, int64_t step)
{
    step = std::abs(step);
    int64_t x = wanted.x, y = wanted.y;
    for (auto row = TeRegionRowAt(region, y); !row.empty(); row = TeRegionRowAt(region, y)) {
        if (y < row[0].top) {
            const bool isAboveRegion = row.data() == region.bands.data();
            if (step == 0 && !isAboveRegion) break;
            y = step == 0 ? row[0].top : StepDownTo(y, row[0].top, step);
            x = TE_START;
            continue;
        }
        // The line must reach into the row below the one that it starts in.
        const int64_t firstBottom =
            row[0].top + ((y - row[0].top) / region.grid + 1) * int64_t(region.grid);
        const int64_t bottom = std::max(y + wanted.height, firstBottom + 1);
        if (bottom > region.bands.back().bottom) break; // nor is there room further down
        const bool isFresh = x == TE_START;
        const int64_t right = FitIntoRows(region, row, bottom, wanted.width, x);
        if (right != TE_START) return {x, y, right - x, wanted.height};
        if (step == 0) break;
        // What has no room for a line at its left has none further down in the same rows.
        y = StepDownTo(y, isFresh ? row[0].bottom : y + 1, step);
        x = TE_START;
    }
    return {};
}
