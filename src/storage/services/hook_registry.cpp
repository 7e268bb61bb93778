// The process's table of functions. Everything runs in the flow of the thread that called into the
// library, so nothing is locked.
#include "storage/services/hook_registry.h"

namespace
{

std::unique_ptr<HOOKCONTEXT> processContext;

template <class Table, class Key> void Enter(Table& table, const Key& key, const HOOKENTRY& entry)
{
    if (entry.function) {
        table[key] = entry;
    } else {
        table.erase(key);
    }
}

template <class Table, class Key> HOOKENTRY Find(const Table& table, const Key& key)
{
    const auto found = table.find(key);
    return found == table.end() ? HOOKENTRY{} : found->second;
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

void HookRegister(HOOKCODE code, HOOKFUNCTION function, const std::type_info& type)
{
    if (processContext) HookRegisterInContext(*processContext, code, function, type);
}

void HookRegisterInContext(HOOKCONTEXT& context, HOOKCODE code, HOOKFUNCTION function,
                           const std::type_info& type)
{
    if (IsPerTask(code)) {
        Enter(context.taskFunctions, std::pair(TaskGetCurrent(), code), {function, &type});
    } else {
        Enter(context.functions, code, {function, &type});
    }
}

HOOKFUNCTION HookLookup(HOOKCODE code)
{
    return processContext ? HookLookupInContext(*processContext, code) : nullptr;
}

HOOKFUNCTION HookLookupOfType(HOOKCODE code, const std::type_info& type)
{
    if (!processContext || IsPerTask(code)) return nullptr;
    const HOOKENTRY entry = Find(processContext->functions, code);
    return entry.function && *entry.type == type ? entry.function : nullptr;
}

HOOKFUNCTION HookLookupInContext(const HOOKCONTEXT& context, HOOKCODE code)
{
    if (IsPerTask(code)) {
        return Find(context.taskFunctions, std::pair(TaskGetCurrent(), code)).function;
    }
    return Find(context.functions, code).function;
}

const void* TaskGetCurrent()
{
    return nullptr; // the library starts no background tasks
}
