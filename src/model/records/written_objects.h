// The host's two functions for long saves: one hears of each object of a list, the other may stop.
#pragma once

#include "storage/services/hook_registry.h"

class CWrittenObjects
{
public:
    bool GoOn() const // after each object
    {
        if (tellHost) tellHost();
        return !askHost || askHost() == 0;
    }

private:
    ObjectHook* const tellHost = HookLookup<ObjectHook>(HOOK_OBJECT_PROGRESS);
    CancelHook* const askHost = HookLookup<CancelHook>(HOOK_LOAD_CANCEL);
};
