// The process's table of functions. Everything runs in the flow of the thread that called into the
// library, so nothing is locked.
#include "storage/services/hook_registry.h"

namespace
{

std::unique_ptr<HOOKCONTEXT> processContext;

template <class Table, class Key> void Enter(Table& table, const Key& key, HOOKFUNCTION function)
{
    if (function) {
        table[key] = function;
    } else {
        table.erase(key);
    }
}

template <class Table, class Key> HOOKFUNCTION Find(const Table& table, const Key& key)
{
    const auto found = table.find(key);
    return found == table.end() ? nullptr : found->second;
}

// These have a table of their own: a symbol kind read from a file must never find a callback.
bool IsPerTask(HOOKCODE code)
{
    return (code & 0xFFFF) == HOOKOP_PER_TASK;
}

} // namespace

HOOKCONTEXT* HookCreateContext()
{
    processContext = std::make_unique<HOOKCONTEXT>();
    return processContext.get();
}

void HookDestroyContext()
{
    processContext.reset();
}

HOOKCONTEXT* HookGetContext()
{
    return processContext.get();
}

void HookSetRenderContext(CRenderContext* context)
{
    if (processContext) processContext->renderContext = context;
}

void HookRegister(HOOKCODE code, HOOKFUNCTION function)
{
    if (processContext) HookRegisterInContext(*processContext, code, function);
}

void HookRegisterInContext(HOOKCONTEXT& context, HOOKCODE code, HOOKFUNCTION function)
{
    if (IsPerTask(code)) {
        Enter(context.taskFunctions, std::pair(TaskGetCurrent(), code), function);
    } else {
        Enter(context.functions, code, function);
    }
}

HOOKFUNCTION HookLookup(HOOKCODE code)
{
    return processContext ? HookLookupInContext(*processContext, code) : nullptr;
}

HOOKFUNCTION HookLookupInContext(const HOOKCONTEXT& context, HOOKCODE code)
{
    if (IsPerTask(code)) return Find(context.taskFunctions, std::pair(TaskGetCurrent(), code));
    return Find(context.functions, code);
}

const void* TaskGetCurrent()
{
    return nullptr; // the library starts no background tasks
}
