// Sizes and shapes of blocks, and when texts are laid out.
#include "textengine/arithmetic.h"
#include "textengine/content/node_lines.h"
#include "textengine/content/run_array.h"
#include "textengine/entries/entry_guard.h"
#include "textengine/layout/damage_list.h"
#include "textengine/layout/frame_fit.h"
#include "textengine/layout/frame_size.h"
#include "textengine/layout/reflow.h"
#include "textengine/linked_objects.h"
#include "textengine/region/band_region.h"
#include "textengine/text_engine.h"

#include <algorithm>

namespace
{

// Flags the block before the chain is laid out, for callers that have just changed its frame or
// region. TeLayoutBlock, by contrast, calls TeLayoutChain without setting the flag.
void LayoutWholeBlock(TEINSTANCE& te, TEBLOCK& block)
{
    block.flags |= TE_BLOCK_LAYOUT;
    TeLayoutChain(te, block);
}

// Shared by the four setters that let a size follow the text or stop doing so. Switching on goes
// through TeSetFrameKind; switching off clears the one bit, so a block whose width and height both
// follow the text keeps the other.
TESTATUS ChangeFrameBit(TEINSTANCE& te, TEBLOCK* block, uint32_t bit, bool isOn, TEDAMAGES& damage)
{
    return TeChangingBlock(te, block, damage, [&](TEBLOCK& changed) {
        if (isOn) {
            TeSetFrameKind(changed, bit);
        } else {
            changed.frameKind &= ~bit;
        }
        LayoutWholeBlock(te, changed);
        // TeChanging emptied the list at the start, so a block found here was listed by this
        // layout. One that is missing is added, because the caller has to hear of the new frame
        // kind even if no line moved.
        const bool isListed =
            std::ranges::find(te.damage, &changed, &TEDAMAGE::block) != te.damage.end();
        if (!isListed) TeAddDamage(te, changed);
        return TE_OK;
    });
}

// Hands back the masked bit itself, not 0 or 1, so callers must test for nonzero. A foreign block
// leaves `value` untouched.
TESTATUS GetFrameBit(TEINSTANCE& te, TEBLOCK* block, uint32_t bit, uint32_t& value)
{
    if (!TeIsInstanceBlock(te, block)) return TE_ERR_KIND;
    value = block->frameKind & bit;
    return TE_OK;
}

// Lays out nothing but moves the lines to their places in the block's height.
void FitAndList(TEINSTANCE& te, TEBLOCK& block)
{
    TeSetOrientation(te, block);
    TeFitBlock(te, block);
    TeAddDamage(te, block);
}

} // namespace

// ---- reflow ----
TESTATUS TeLayoutBlock(TEINSTANCE& te, TEBLOCK* block, TEDAMAGES& damage)
{
    // Layout is forced on for this one call and the host's setting is put back afterwards. If
    // memory runs out during the layout, the guard turns that into a status, so the restoring line
    // is still reached.
    const bool wasEnabled = te.reflowEnabled;
    te.reflowEnabled = true;
    const TESTATUS status = TeChangingBlock(te, block, damage, [&](TEBLOCK& shown) {
        TeLayoutChain(te, shown);
        return TE_OK;
    });
    te.reflowEnabled = wasEnabled;
    return status;
}

TESTATUS TeReflowBlock(TEINSTANCE& te, TEBLOCK* block, TEDAMAGES& damage)
{
    // Leaves reflowEnabled as it is, unlike TeLayoutBlock, but flags the block so that it counts
    // as needing layout.
    return TeChangingBlock(te, block, damage, [&](TEBLOCK& shown) {
        LayoutWholeBlock(te, shown);
        return TE_OK;
    });
}

void TeDisableReflow(TEINSTANCE& te)
{
    te.reflowEnabled = false;
}

TESTATUS TeEnableReflow(TEINSTANCE& te, TEDAMAGES& damage)
{
    // Has to be on before the dirty blocks are laid out, just as TeLayoutBlock turns it on around
    // its own layout.
    te.reflowEnabled = true;
    return TeChanging(te, damage, [&] {
        TeLayoutDirtyBlocks(te);
        // Fitting comes after the layout because it moves finished lines. This is where a mode set
        // by TeSetBlockFitMode while reflow was off takes effect.
        for (const auto& block : te.blocks.All()) {
            if (block->flags & TE_BLOCK_FIT) FitAndList(te, *block);
        }
        return TE_OK;
    });
}

TESTATUS TeStyleChanged(TEINSTANCE& te, TESTYLE* style, uint32_t how, TEDAMAGES& damage)
{
    return TeChanging(te, damage, [&] {
        TeForgetStyle(te, style);
        for (const auto& block : te.blocks.All()) {
            // The blocks of a chain share one content pointer, so visiting the first block covers
            // the whole text; the others would mark the same nodes again.
            if (block->prev) continue;
            bool isUsed = false;
            for (TENODE* node = block->content; node; node = node->next) {
                // A run without a value stands for the block's default style, so a change to that
                // style also reaches nodes that never name it.
                const bool uses =
                    TeNodeHasRunValue(*node, style) ||
                    (style == block->defaultStyle && TeNodeHasRunValue(*node, nullptr));
                if (!uses) continue;
                isUsed = true;
                // The bits of `how` are independent and may be combined: widths ask for measuring,
                // layout for new lines, colours for marking the existing lines.
                if (how & TE_STYLE_WIDTHS) node->flags |= TE_NODE_MEASURE;
                if (how & TE_STYLE_LAYOUT) node->flags |= TE_NODE_CHANGED;
                if (how & TE_STYLE_COLOURS) TeMarkLinesInRange(*node, 0, TE_END);
            }
            // Waits until the nodes are marked, so that a chain is laid out once however many of
            // them use the style. Chains that don't use it are left alone.
            if (isUsed) TeLayoutChain(te, *block);
        }
        return TE_OK;
    });
}

// ---- sizes ----
TESTATUS TeSetBlockSize(TEINSTANCE& te, TEBLOCK* block, TEDAMAGES& damage, int32_t width,
                        int32_t height)
{
    // Refused before the change begins, so the caller's damage list keeps its old content.
    if (width < 0 || height < 0) return TE_ERR_ARG;
    return TeChangingBlock(te, block, damage, [&](TEBLOCK& sized) {
        // What follows the text is set only when both sizes do, and then for the time being.
        const int32_t newWidth = sized.frameKind == TE_FRAME_AUTO_WIDTH ? sized.width : width;
        // The test is for equality, not for a bit: with both follow bits set neither comparison
        // holds and both sizes are taken. For a block of 200 by 50 whose width alone follows the
        // text, a call with 300 by 80 gives 200 by 80.
        const int32_t newHeight = sized.frameKind == TE_FRAME_AUTO_HEIGHT ? sized.height : height;
        const bool isChanged = newWidth != sized.width || newHeight != sized.height;
        sized.width = newWidth;
        sized.height = newHeight;
        // A block with a region stores the sizes but takes its shape from the region, so no layout
        // is needed.
        if (!isChanged || sized.region) return TE_OK;
        LayoutWholeBlock(te, sized);
        // Compares with what was asked for, not with what was stored. In the example of 200 by 80
        // the width 300 was not granted, so the block is listed even if the layout listed nothing,
        // and the caller can read the real size.
        const bool isAsWanted = sized.width == width && sized.height == height;
        if (te.reflowEnabled && te.damage.empty() && !isAsWanted) TeAddDamage(te, sized);
        return TE_OK;
    });
}

TESTATUS TeSetBlockHeight(TEINSTANCE& te, TEBLOCK* block, int32_t height, TEDAMAGES& damage)
{
    return TeChangingBlock(te, block, damage, [&](TEBLOCK& sized) {
        // A pending layout is done first, under the old height; after that the new height just
        // needs the lines moved, not broken again.
        if (sized.flags & TE_BLOCK_LAYOUT) TeLayoutChain(te, sized);
        sized.height = height;
        FitAndList(te, sized);
        return TE_OK;
    });
}

TESTATUS TeSetHeightFollowsText(TEINSTANCE& te, TEBLOCK* block, TEDAMAGES& damage)
{
    return ChangeFrameBit(te, block, TE_FRAME_AUTO_HEIGHT, true, damage);
}

TESTATUS TeClearHeightFollowsText(TEINSTANCE& te, TEBLOCK* block, TEDAMAGES& damage)
{
    return ChangeFrameBit(te, block, TE_FRAME_AUTO_HEIGHT, false, damage);
}

TESTATUS TeSetWidthFollowsText(TEINSTANCE& te, TEBLOCK* block, TEDAMAGES& damage)
{
    return ChangeFrameBit(te, block, TE_FRAME_AUTO_WIDTH, true, damage);
}

TESTATUS TeClearWidthFollowsText(TEINSTANCE& te, TEBLOCK* block, TEDAMAGES& damage)
{
    return ChangeFrameBit(te, block, TE_FRAME_AUTO_WIDTH, false, damage);
}

TESTATUS TeGetHeightFollowsText(TEINSTANCE& te, TEBLOCK* block, uint32_t& value)
{
    return GetFrameBit(te, block, TE_FRAME_AUTO_HEIGHT, value);
}

TESTATUS TeGetWidthFollowsText(TEINSTANCE& te, TEBLOCK* block, uint32_t& value)
{
    return GetFrameBit(te, block, TE_FRAME_AUTO_WIDTH, value);
}

// Only marks the block, and only if the mode differs. No line moves here and no damage is
// reported.
TESTATUS TeSetBlockFitMode(TEINSTANCE& te, TEBLOCK* block, int32_t mode)
{
    if (!TeIsInstanceBlock(te, block)) return TE_ERR_KIND;
    if (block->fitMode != mode) block->flags |= TE_BLOCK_FIT;
    block->fitMode = mode;
    return TE_OK;
}

// ---- regions ----
TESTATUS TeSetBlockRegion(TEINSTANCE& te, TEBLOCK* block, std::shared_ptr<const TEREGION> region,
                          TEDAMAGES& damage)
{
    // A null region is no way to remove one; TeClearBlockRegion does that.
    if (!region) return TE_ERR_LINK;
    return TeChangingBlock(te, block, damage, [&](TEBLOCK& shaped) {
        shaped.region = std::move(region);
        // Replaces the whole frame kind, so the bits that let a size follow the text are gone as
        // well.
        shaped.frameKind = TE_FRAME_REGION;
        LayoutWholeBlock(te, shaped);
        return TE_OK;
    });
}

TESTATUS TeClearBlockRegion(TEINSTANCE& te, TEBLOCK* block, TEDAMAGES& damage)
{
    // Holds the region that TeTakeBlockRegion hands out and drops this reference on return.
    std::shared_ptr<const TEREGION> region;
    return TeTakeBlockRegion(te, block, region, damage);
}

TESTATUS TeTakeBlockRegion(TEINSTANCE& te, TEBLOCK* block, std::shared_ptr<const TEREGION>& region,
                           TEDAMAGES& damage)
{
    return TeChangingBlock(te, block, damage, [&](TEBLOCK& shaped) {
        // Copied before the frame kind changes, so the caller holds a reference whatever becomes
        // of the block's own. A block without a region gives an empty pointer, TE_OK and no
        // layout.
        region = shaped.region;
        if (!region) return TE_OK;
        TeSetFrameKind(shaped, TE_FRAME_FIXED);
        LayoutWholeBlock(te, shaped);
        return TE_OK;
    });
}

TESTATUS TeCopyBlockRegion(TEINSTANCE& te, TEBLOCK* block, std::shared_ptr<const TEREGION>& region)
{
    if (!TeIsInstanceBlock(te, block)) return TE_ERR_KIND;
    // Shares the region rather than duplicating it; the block keeps its shape.
    region = block->region;
    return TE_OK;
}

TESTATUS TeGetContentExtent(TEINSTANCE& te, TEBLOCK* block, TERECT& extent)
{
    return TeOnBlock(te, block, [&](const TEBLOCK& shown) {
        extent = TeContentExtent(shown);
        return TE_OK;
    });
}

TESTATUS TeGetLayoutDepth(TEINSTANCE& te, TEBLOCK* block, int32_t& depth)
{
    if (!TeIsInstanceBlock(te, block)) return TE_ERR_KIND;
    const bool isEndless = block->frameKind & TE_FRAME_AUTO_HEIGHT;
    // The region decides first, then a height that follows the text, which has no limit and gives
    // TE_END, and last the stored height.
    depth = block->region ? TeSaturate(TeBottom(block->region->frame))
            : isEndless   ? TE_END
                          : block->height;
    return TE_OK;
}

TESTATUS TeGetLineLength(TEINSTANCE& te, TEBLOCK* block, int32_t& length)
{
    if (!TeIsInstanceBlock(te, block)) return TE_ERR_KIND;
    const bool isVertical = block->mode.IsVertical();
    // Horizontal lines are endless as soon as the width follows the text. Vertical lines run along
    // the height, so for them the height must follow the text too.
    const bool isEndless = block->frameKind & TE_FRAME_AUTO_WIDTH &&
                           (!isVertical || block->frameKind & TE_FRAME_AUTO_HEIGHT);
    length = block->region ? TeSaturate(TeBottom(block->region->frame))
             : isEndless   ? TE_END
             : isVertical  ? block->height
                           : block->width;
    return TE_OK;
}
