// The host is asked between symbols, and may give another colour to the groups and pages around
// them, whose styles the context only borrows. Until the end of the scope it has copies.
#pragma once

#include "engine/render_context.h"
#include "model/symbols/style_set.h"
#include "storage/services/hook_registry.h"

class KeptStyles
{
public:
    explicit KeptStyles(CRenderContext& context)
        : isHostAsked(HookLookup<DrawStatusHook>(HOOK_DRAW_STATUS) != nullptr),
          line(context.line, isHostAsked), lineEnd(context.lineEnd, isHostAsked),
          fill(context.fill, isHostAsked), effect(context.effect, isHostAsked)
    {
    }

private:
    template <class Style> struct KEPT {
        KEPT(StyleSlot<Style>& slot, bool asCopy)
            : copy(asCopy ? StyleCopy(slot.Get()) : nullptr),
              guard(slot, copy ? copy.get() : slot.Get())
        {
        }
        const std::unique_ptr<Style> copy;
        const StyleGuard<Style> guard;
    };

    const bool isHostAsked;
    const KEPT<CLineStyle> line;
    const KEPT<CLineEndStyle> lineEnd;
    const KEPT<CFillStyle> fill;
    const KEPT<CEffectStyle> effect;
};
