// Functions are found by their code from library start to end, and only there.
#include "storage/services/hook_registry.h"

#include <gtest/gtest.h>

namespace
{

// The tests never call this function, they compare its address, and its result differs from Stop
// so that the two stay distinct functions.
uint16_t GoOn()
{
    return 0;
}
uint16_t Stop()
{
    return 1;
}
int Draw()
{
    return 7;
}

TEST(HookRegistry, FindsTheLastFunctionOfACodeWhileThereIsAContext)
{
    // Without a context the registration is dropped: the lookup after HookCreateContext still
    // finds nothing.
    HookRegister<CancelHook>(HOOK_LOAD_CANCEL, Stop);
    EXPECT_EQ(HookLookup(HOOK_LOAD_CANCEL), nullptr);

    HookCreateContext();
    EXPECT_EQ(HookLookup(HOOK_LOAD_CANCEL), nullptr);
    HookRegister<CancelHook>(HOOK_LOAD_CANCEL, Stop);
    HookRegister<CancelHook>(HOOK_LOAD_CANCEL, GoOn);
    EXPECT_EQ(HookLookup<CancelHook>(HOOK_LOAD_CANCEL), GoOn);
    // Registering null under a code takes its function away; it doesn't bring back the Stop that
    // GoOn replaced.
    HookRegister(HOOK_LOAD_CANCEL, nullptr);
    EXPECT_EQ(HookLookup(HOOK_LOAD_CANCEL), nullptr);

    HookRegister<CancelHook>(HOOK_LOAD_CANCEL, Stop);
    HookDestroyContext();
    EXPECT_EQ(HookLookup(HOOK_LOAD_CANCEL), nullptr);
}

CObjectRef Create(CDocStream&)
{
    return nullptr;
}

// A file names kinds by number, and the reader looks for their creators.
TEST(HookRegistry, FindsOnlyCreatorsForCodesFromFiles)
{
    HookCreateContext();
    HookRegister<ObjectCreator>(HOOK_METAFILE_CREATE_CHUNK, Create);
    HookRegister<CancelHook>(HOOK_LOAD_CANCEL, GoOn);
    EXPECT_EQ(HookLookupCreator<ObjectCreator>(HOOK_METAFILE_CREATE_CHUNK), Create);
    // The type asked for has to fit the code as well: a function is registered here, but not as a
    // FillCreator.
    EXPECT_EQ(HookLookupCreator<FillCreator>(HOOK_METAFILE_CREATE_CHUNK), nullptr);
    EXPECT_EQ(HookLookupCreator<ObjectCreator>(HOOK_LOAD_CANCEL), nullptr);
    EXPECT_EQ(HookLookupCreator<ObjectCreator>(HOOK_SCENE3D_CREATE_CHUNK), nullptr);
    HookDestroyContext();
}

TEST(HookRegistry, NeverTakesADrawingCallbackForACreator)
{
    HookCreateContext();
    for (int i = 0; i < 20; ++i)
        HookRegister<DrawStatusHook>(HOOK_DRAW_STATUS, Draw);
    EXPECT_EQ(HookLookup<DrawStatusHook>(HOOK_DRAW_STATUS), Draw);
    // The shifts clear the low 16 bits of the code, so this tries operations 0 to 29 under the
    // same upper half.
    for (uint32_t operation = 0; operation < 30; ++operation) {
        EXPECT_EQ(HookLookup(HOOK_DRAW_STATUS >> 16 << 16 | operation), nullptr);
    }
    // A single null is enough after twenty registrations, so they replace each other and don't
    // pile up.
    HookRegister(HOOK_DRAW_STATUS, nullptr);
    EXPECT_EQ(HookLookup(HOOK_DRAW_STATUS), nullptr);
    HookDestroyContext();
}

} // namespace
