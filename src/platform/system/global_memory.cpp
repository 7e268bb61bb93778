// Movable memory blocks behind handles. Blocks are also found by the address of their bytes, so
// that a caller who kept only the locked pointer gets back to the handle.
#include "platform/system/handle_table.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <new>

namespace
{

struct FreeBytes {
    void operator()(void* bytes) const { std::free(bytes); }
};

class GlobalBlock final : public HandleObject
{
public:
    static constexpr HandleKind kKind = HandleKind::GlobalMemory;
    GlobalBlock() : HandleObject(kKind) {}

    std::unique_ptr<void, FreeBytes> bytes; // never null, for an empty block too
    size_t size = 0;
    std::atomic<uint32_t> locks{0};
    GlobalBlock* nextInBucket = nullptr;
};

// The blocks by address. They are their own links, so adding one takes no memory and can't fail.
// A lock guards a share of the buckets only, which keeps threads out of each other's way.
class AddressIndex
{
public:
    void Add(GlobalBlock& block)
    {
        // Share and bucket both follow from the address of the bytes, so `bytes` must not change
        // while the block is in the index.
        Share& share = ShareOf(block.bytes.get());
        std::lock_guard guard(share.lock);
        GlobalBlock*& first = share.BucketOf(block.bytes.get());
        block.nextInBucket = first;
        first = &block;
    }

    void Remove(GlobalBlock& block)
    {
        Share& share = ShareOf(block.bytes.get());
        std::lock_guard guard(share.lock);
        GlobalBlock** link = &share.BucketOf(block.bytes.get());
        // The walk has no test for the end of the chain: the block must be in the index, under the
        // address it has now.
        while (*link != &block)
            link = &(*link)->nextInBucket;
        *link = block.nextInBucket;
    }

    HANDLE Find(const void* address)
    {
        Share& share = ShareOf(address);
        std::lock_guard guard(share.lock);
        const GlobalBlock* block = share.BucketOf(address);
        while (block && block->bytes.get() != address)
            block = block->nextInBucket;
        // The handle is read under the lock. GlobalFree takes a block out of the index before
        // destroying it, so the block can't vanish during the walk.
        return block ? block->handle : nullptr;
    }

private:
    static constexpr size_t kShares = 64, kBuckets = 256;

    static size_t Hash(const void* address)
    {
        return reinterpret_cast<uintptr_t>(address) * 0x9E3779B97F4A7C15 >> 40;
    }

    struct alignas(64) Share {
        GlobalBlock*& BucketOf(const void* address)
        {
            // The share was picked by the hash's remainder by 64, so the bucket comes from the
            // rest: hash 1000 goes to share 40, bucket 15. Without the division a share would fill
            // just 4 of its 256 buckets.
            return buckets[Hash(address) / kShares % kBuckets];
        }

        std::mutex lock;
        std::array<GlobalBlock*, kBuckets> buckets{};
    };

    Share& ShareOf(const void* address) { return shares[Hash(address) % kShares]; }

    std::array<Share, kShares> shares;
};

constinit AddressIndex addresses;

GlobalBlock* BlockOf(HGLOBAL handle)
{
    return HandleFindAs<GlobalBlock>(handle);
}

} // namespace

HGLOBAL GlobalAlloc(uint32_t flags, size_t size)
try {
    auto made = std::make_unique<GlobalBlock>();
    GlobalBlock& block = *made;
    // malloc may answer null for 0 bytes, which would look like a failure, and an empty block
    // needs an address for the index too.
    const size_t room = std::max<size_t>(size, 1);
    block.bytes.reset(flags & GMEM_ZEROINIT ? std::calloc(room, 1) : std::malloc(room));
    if (!block.bytes) throw std::bad_alloc();
    block.size = size;
    const auto handle = HandleMakeAs<HGLOBAL>(std::move(made));
    // When the table is full the object is already destroyed and `block` refers to nothing, so the
    // handle is tested first.
    if (handle) addresses.Add(block);
    return handle;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return nullptr;
}

HGLOBAL GlobalReAlloc(HGLOBAL handle, size_t size, uint32_t flags)
{
    GlobalBlock* block = BlockOf(handle);
    if (!block) return nullptr;
    // This has to come before realloc: Remove needs the old address to find the bucket, and once
    // the old bytes are freed another thread may get the same address and add it.
    addresses.Remove(*block);
    void* const moved = std::realloc(block->bytes.get(), std::max<size_t>(size, 1));
    if (moved) {
        (void)block->bytes.release();
        block->bytes.reset(moved);
        if (flags & GMEM_ZEROINIT && size > block->size) {
            // Growing from 10 to 16 bytes clears bytes 10 to 15, which realloc leaves undefined.
            std::memset(static_cast<uint8_t*>(moved) + block->size, 0, size - block->size);
        }
        block->size = size;
    } else {
        SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    }
    // If realloc failed, the old bytes are untouched and the block goes back under its old address
    // with its old size.
    addresses.Add(*block);
    return moved ? handle : nullptr;
}

HGLOBAL GlobalFree(HGLOBAL handle)
{
    // The kind is tested before HandleTake, which would take out an object of another kind just as
    // well. A handle given back means failure, null means success.
    if (!BlockOf(handle)) return handle;
    const std::unique_ptr<HandleObject> block = HandleTake(handle);
    if (!block) return handle;
    addresses.Remove(static_cast<GlobalBlock&>(*block));
    return nullptr;
}

void* GlobalLock(HGLOBAL handle)
{
    GlobalBlock* block = BlockOf(handle);
    if (!block) return nullptr;
    block->locks.fetch_add(1, std::memory_order_relaxed);
    return block->bytes.get();
}

int GlobalUnlock(HGLOBAL handle)
{
    GlobalBlock* block = BlockOf(handle);
    if (!block) return 0;
    uint32_t locks = block->locks.load(std::memory_order_relaxed);
    while (locks > 0 && !block->locks.compare_exchange_weak(locks, locks - 1)) {
    }
    // `locks` is the count before this call: 2 answers 1, as one lock is left, while 1 and 0
    // answer 0. The count never drops below 0.
    return locks > 1;
}

size_t GlobalSize(HGLOBAL handle)
{
    const GlobalBlock* block = BlockOf(handle);
    return block ? block->size : 0;
}

HGLOBAL GlobalHandle(const void* address)
{
    return address ? static_cast<HGLOBAL>(addresses.Find(address)) : nullptr;
}

uint32_t GlobalFlags(HGLOBAL handle)
{
    const GlobalBlock* block = BlockOf(handle);
    return block ? std::min(block->locks.load(std::memory_order_relaxed), 0xFFu) : 0;
}
