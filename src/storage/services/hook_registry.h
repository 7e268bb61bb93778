// Functions found by their code instead of by the linker. There is one such table in the process,
// from library start to end.
#pragma once

#include "storage/services/hook_codes.h"

#include <map>
#include <typeinfo>
#include <unordered_map>
#include <utility>

using HOOKFUNCTION = void (*)(); // cast back to its real type before it is called

struct HOOKENTRY {
    HOOKFUNCTION function = nullptr;
    const std::type_info* type = nullptr; // the function's real type
};

struct HOOKCONTEXT {
    std::unordered_map<HOOKCODE, HOOKENTRY> functions;
    // Codes of HOOKOP_PER_TASK: each background task has its own function.
    std::map<std::pair<const void*, HOOKCODE>, HOOKENTRY> taskFunctions;
};

// Whoever starts the library registers the creators in the context that this answers.
HOOKCONTEXT* HookCreateContext();
void HookDestroyContext();
HOOKCONTEXT* HookGetContext(); // null before the one and after the other

// Null takes the code out again. Without a context nothing is registered and nothing found.
void HookRegister(HOOKCODE code, HOOKFUNCTION function,
                  const std::type_info& type = typeid(HOOKFUNCTION));
void HookRegisterInContext(HOOKCONTEXT& context, HOOKCODE code, HOOKFUNCTION function,
                           const std::type_info& type = typeid(HOOKFUNCTION));
HOOKFUNCTION HookLookup(HOOKCODE code);
HOOKFUNCTION HookLookupOfType(HOOKCODE code, const std::type_info& type);
HOOKFUNCTION HookLookupInContext(const HOOKCONTEXT& context, HOOKCODE code);

// These take functions of their real type: HookRegister<CancelHook>(HOOK_LOAD_CANCEL, AskHost).
template <class F> void HookRegister(HOOKCODE code, F* function)
{
    HookRegister(code, reinterpret_cast<HOOKFUNCTION>(function), typeid(F));
}
template <class F> void HookRegisterInContext(HOOKCONTEXT& context, HOOKCODE code, F* function)
{
    HookRegisterInContext(context, code, reinterpret_cast<HOOKFUNCTION>(function), typeid(F));
}
template <class F> F* HookLookup(HOOKCODE code)
{
    return reinterpret_cast<F*>(HookLookup(code));
}

// For codes out of files, which may name anything: finds only what was registered as this type.
template <class F> F* HookLookupCreator(HOOKCODE code)
{
    return reinterpret_cast<F*>(HookLookupOfType(code, typeid(F)));
}

// The background task that runs now; null in the caller's own flow, in which everything runs.
const void* TaskGetCurrent();
