// While a style, a path or a text draws symbols the host isn't asked whether to go on: half an
// arrowhead is none.
#pragma once

#include "storage/services/hook_registry.h"

class SilentDrawing
{
public:
    SilentDrawing() : saved(HookLookup<DrawStatusHook>(HOOK_DRAW_STATUS))
    {
        if (saved) HookRegister<DrawStatusHook>(HOOK_DRAW_STATUS, nullptr);
    }
    ~SilentDrawing()
    {
        if (saved) HookRegister<DrawStatusHook>(HOOK_DRAW_STATUS, saved);
    }
    SilentDrawing(const SilentDrawing&) = delete;
    SilentDrawing& operator=(const SilentDrawing&) = delete;

private:
    DrawStatusHook* const saved;
};
