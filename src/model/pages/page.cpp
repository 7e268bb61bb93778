// Drawing pages and layers: each puts its styles on the render context for what lies inside.
#include "model/pages/page.h"

#include "engine/render_context.h"
#include "model/symbols/kept_styles.h"

// Symbols that are attached to each other would keep each other alive.
CLayer::~CLayer()
{
    // This runs while the member list still exists, and passing true makes the symbols let go of
    // what is attached to them before the list gives them up.
    symbols.RemoveAll(true);
}

// A layer that is hidden or skipped answers true, because false would end the drawing of the whole
// page.
bool CLayer::Draw(CRenderContext& context, uint32_t drawFlags)
{
    constexpr uint16_t kMarked = 0xFFFF;
    uint16_t mark = 0;
    if (!IsVisible() && !(drawFlags & DRAW_HIDDEN)) return true;
    // Both are needed to skip a layer: the flag from the caller and the stored word 0xFFFF.
    if (drawFlags & DRAW_SKIP_MARKED && GetProperties().GetWord(PROPID_LAYER_13, mark) &&
        mark == kMarked) {
        return true;
    }
    // This has to outlive the drawing of the symbols, which get its mask instead of the flags that
    // came in.
    const AppliedStyles applied(*this, context, drawFlags);
    return symbols.Draw(context, applied.GetDrawMask());
}

bool CPage::Draw(CRenderContext& context, uint32_t drawFlags)
{
    if (!IsVisible() && !(drawFlags & DRAW_HIDDEN)) return true;
    const AppliedStyles applied(*this, context, drawFlags);
    const KeptStyles styles(context);
    const bool isReverse = drawFlags & DRAW_REVERSE;
    for (size_t i = 0; i < layers.size(); ++i) {
        // With three layers, reverse drawing takes the indexes 2, 1 and 0.
        CLayer& layer = *layers[isReverse ? layers.size() - 1 - i : i];
        if (!layer.Draw(context, applied.GetDrawMask())) return false;
    }
    return true;
}

void CPageSetup::Set(uint32_t newMode, SIZE newSize, const RECT& newMargins,
                     const CPageSetup& reference)
{
    mode = newMode;
    size = newSize;
    margins = newMargins;
    // The new values are already in place here, so the result is 0 only if mode, width, height and
    // margins all equal those of the reference.
    custom = !(mode == reference.mode && size.cx == reference.size.cx &&
               size.cy == reference.size.cy && margins == reference.margins);
}
