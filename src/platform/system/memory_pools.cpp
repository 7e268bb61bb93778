// Memory pools over the C library's heap. Each pool knows its live blocks and refuses every other
// pointer without touching what it points to.
#include "platform/system/handle_table.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <malloc.h>
#include <mutex>
#include <new>
#include <utility>
#include <vector>

namespace
{

// Stands before the caller's bytes and links the blocks of a bucket.
struct alignas(16) PoolBlock {
    PoolBlock* next;
    size_t size;

    void* Bytes() { return this + 1; }
};
constexpr size_t kLargestBlock = SIZE_MAX - sizeof(PoolBlock);

class Pool final : public HandleObject
{
public:
    static constexpr HandleKind kKind = HandleKind::Pool;
    Pool() : HandleObject(kKind), buckets(64) {}
    ~Pool() override;

    void Add(PoolBlock* block);
    PoolBlock* Take(const void* bytes); // out of the pool; null for a foreign pointer

private:
    PoolBlock*& BucketOf(const void* bytes)
    {
        const uint64_t hash = reinterpret_cast<uintptr_t>(bytes) * 0x9E3779B97F4A7C15;
        return buckets[(hash >> 32) & (buckets.size() - 1)];
    }
    void Link(PoolBlock* block); // in front of its bucket
    void DoubleBuckets();

    std::vector<PoolBlock*> buckets; // as many as a power of two
    size_t live = 0;
};

Pool::~Pool()
{
    for (PoolBlock* block : buckets) {
        while (block)
            std::free(std::exchange(block, block->next));
    }
}

void Pool::Add(PoolBlock* block)
{
    if (++live > buckets.size()) DoubleBuckets();
    Link(block);
}

void Pool::Link(PoolBlock* block)
{
    PoolBlock*& first = BucketOf(block->Bytes());
    block->next = first;
    first = block;
}

PoolBlock* Pool::Take(const void* bytes)
{
    PoolBlock** link = &BucketOf(bytes);
    while (*link && (*link)->Bytes() != bytes)
        link = &(*link)->next;
    PoolBlock* const block = *link;
    if (!block) return nullptr;
    *link = block->next;
    --live;
    return block;
}

void Pool::DoubleBuckets()
try {
    std::vector<PoolBlock*> old(buckets.size() * 2);
    old.swap(buckets);
    for (PoolBlock* block : old) {
        while (block)
            Link(std::exchange(block, block->next));
    }
} catch (const std::bad_alloc&) {
    // The buckets just stay fuller than they should be.
}

Pool* PoolOf(HPOOL handle)
{
    return HandleFindAs<Pool>(handle);
}

// All pools of the process, in the order in which they were made.
struct PoolList {
    std::mutex lock;
    std::vector<HPOOL> pools;
};

PoolList& AllPools()
{
    static PoolList* const list = new PoolList; // outlives every static object that has a pool
    return *list;
}

} // namespace

HPOOL PoolCreate(uint32_t)
{
    PoolList& all = AllPools();
    std::lock_guard guard(all.lock);
    all.pools.reserve(all.pools.size() + 1);
    const auto handle = HandleMakeAs<HPOOL>(std::make_unique<Pool>());
    if (handle) all.pools.push_back(handle);
    return handle;
}

int PoolDestroy(HPOOL handle)
{
    if (!PoolOf(handle)) return 0;
    PoolList& all = AllPools();
    std::lock_guard guard(all.lock);
    std::erase(all.pools, handle);
    return HandleTake(handle) != nullptr;
}

void* PoolAlloc(HPOOL handle, size_t size, int zeroed)
{
    Pool* pool = PoolOf(handle);
    if (!pool || size > kLargestBlock) return nullptr;
    const size_t room = sizeof(PoolBlock) + size;
    void* const memory = zeroed ? std::calloc(room, 1) : std::malloc(room);
    if (!memory) return nullptr;
    auto* const block = new (memory) PoolBlock{nullptr, size};
    pool->Add(block);
    return block->Bytes();
}

void* PoolResize(HPOOL handle, void* bytes, size_t size, int zeroed)
{
    Pool* pool = PoolOf(handle);
    if (!pool || size == 0 || size > kLargestBlock) return nullptr;
    PoolBlock* const block = pool->Take(bytes);
    if (!block) return nullptr;
    const size_t oldSize = block->size;
    void* const moved = std::realloc(block, sizeof(PoolBlock) + size);
    if (!moved) {
        pool->Add(block);
        return nullptr;
    }
    auto* const resized = new (moved) PoolBlock{nullptr, size};
    pool->Add(resized);
    if (zeroed && size > oldSize) {
        std::memset(static_cast<uint8_t*>(resized->Bytes()) + oldSize, 0, size - oldSize);
    }
    return resized->Bytes();
}

int PoolFree(HPOOL handle, void* bytes)
{
    Pool* pool = PoolOf(handle);
    PoolBlock* const block = pool ? pool->Take(bytes) : nullptr;
    std::free(block);
    return block != nullptr;
}

HPOOL PoolNext(HPOOL handle)
{
    PoolList& all = AllPools();
    std::lock_guard guard(all.lock);
    auto next = all.pools.begin();
    if (handle) {
        next = std::find(next, all.pools.end(), handle);
        if (next != all.pools.end()) ++next;
    }
    return next == all.pools.end() ? nullptr : *next;
}

int PoolTrim(HPOOL handle)
{
    if (!PoolOf(handle)) return 0;
    malloc_trim(0); // all pools share one heap
    return 1;
}
