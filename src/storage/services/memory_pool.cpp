// One lock around each call, because pools don't lock themselves.
#include "storage/services/memory_pool.h"

#include "platform/platform.h"

#include <mutex>

namespace
{

std::mutex poolLock;
HPOOL enginePool = nullptr;

// Made by whoever comes first.
HPOOL EnginePool()
{
    if (!enginePool) enginePool = PoolCreate(0x8000);
    return enginePool;
}

// When the library is unloaded, behind all static objects: these give their blocks back late.
[[gnu::destructor(101)]] void DestroyEnginePool()
{
    if (enginePool) PoolDestroy(enginePool);
}

} // namespace

void* GrePoolAlloc(size_t size)
{
    if (size == 0) return nullptr;
    const std::lock_guard guard(poolLock);
    return PoolAlloc(EnginePool(), size, 0);
}

void* GrePoolRealloc(void* block, size_t size)
{
    if (!block) return GrePoolAlloc(size);
    const std::lock_guard guard(poolLock);
    return PoolResize(EnginePool(), block, size, 0);
}

int GrePoolFree(void* block)
{
    if (!block) return 1;
    const std::lock_guard guard(poolLock);
    return PoolFree(EnginePool(), block);
}

int GrePoolFreeAll()
{
    const std::lock_guard guard(poolLock);
    for (HPOOL pool = PoolNext(nullptr); pool; pool = PoolNext(pool)) {
        if (!PoolTrim(pool)) return 0;
    }
    return 1;
}
