// Movable blocks: locks, growth, the way back from an address, and use by many threads.
#include "platform/platform.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <thread>
#include <vector>

// Requests that no machine can meet answer null, as they do without the sanitizer.
extern "C" __attribute__((visibility("default"))) const char* __asan_default_options()
{
    return "allocator_may_return_null=1";
}

// The low byte of GlobalFlags holds the number of locks. GlobalUnlock answers nonzero while locks
// are left and 0 at the last one; an unlock too many answers 0 as well and must not take the count
// below 0.
TEST(GlobalMemory, LocksAreCounted)
{
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, 10);
    void* const bytes = GlobalLock(block);
    EXPECT_EQ(reinterpret_cast<uintptr_t>(bytes) % 16, 0u);
    EXPECT_EQ(GlobalLock(block), bytes);
    EXPECT_EQ(GlobalFlags(block) & 0xFF, 2u);
    EXPECT_NE(GlobalUnlock(block), 0);
    EXPECT_EQ(GlobalUnlock(block), 0);
    EXPECT_EQ(GlobalUnlock(block), 0);
    EXPECT_EQ(GlobalFlags(block) & 0xFF, 0u);
    // One lock is held here on purpose: GlobalFree frees the block all the same and answers null.
    // A second call hands the handle back, which means failure.
    GlobalLock(block);
    EXPECT_EQ(GlobalFree(block), nullptr);
    EXPECT_EQ(GlobalFree(block), block);
    EXPECT_EQ(GlobalLock(block), nullptr);
    EXPECT_EQ(GlobalHandle(bytes), nullptr);
}

TEST(GlobalMemory, LockedBlocksGrowAndShrink)
{
    HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE | GMEM_ZEROINIT, 0);
    EXPECT_EQ(GlobalSize(block), 0u);
    ASSERT_NE(GlobalLock(block), nullptr);
    size_t filled = 0;
    // The sizes lie on both sides of 65,536, and the last one shrinks the block. The lock from
    // above is held throughout, so the count has to read 1 after each change.
    for (const size_t size : {1u, 5u, 70'000u, 3'000'000u, 65'535u}) {
        ASSERT_EQ(GlobalReAlloc(block, size, GMEM_ZEROINIT), block);
        EXPECT_EQ(GlobalSize(block), size);
        EXPECT_EQ(GlobalFlags(block) & 0xFF, 1u);
        GlobalLock(block);
        GlobalUnlock(block);
        // The bytes may have moved, so the address is fetched again; it leads back to the handle,
        // the address one byte further does not.
        auto* const bytes = static_cast<uint8_t*>(GlobalLock(block));
        GlobalUnlock(block);
        EXPECT_EQ(GlobalHandle(bytes), block);
        EXPECT_EQ(GlobalHandle(bytes + 1), nullptr);
        // From 5 to 70,000 bytes, 5 sevens are kept and 69,995 zeros follow; from 3,000,000 to
        // 65,535, sevens are all that is left.
        const size_t kept = std::min(filled, size);
        EXPECT_EQ(std::count(bytes, bytes + kept, 7), ptrdiff_t(kept));
        EXPECT_EQ(std::count(bytes + kept, bytes + size, 0), ptrdiff_t(size - kept));
        std::memset(bytes, 7, size);
        filled = size;
    }
    void* const bytes = GlobalLock(block);
    EXPECT_EQ(GlobalReAlloc(block, SIZE_MAX / 4, 0), nullptr);
    EXPECT_EQ(GetLastError(), ERROR_NOT_ENOUGH_MEMORY);
    EXPECT_EQ(GlobalSize(block), filled);
    EXPECT_EQ(GlobalHandle(bytes), block);
    EXPECT_EQ(GlobalAlloc(0, SIZE_MAX / 4), nullptr);
    GlobalFree(block);
}

TEST(GlobalMemory, ThreadsFindTheirOwnBlocks)
{
    const int32_t live = HandleCount();
    const auto work = [](uint8_t mark) {
        std::vector<HGLOBAL> blocks;
        for (uint32_t i = 0; i < 4000; ++i) {
            blocks.push_back(GlobalAlloc(0, 1 + i % 100));
            // Jumps about among the blocks made so far: round 1 takes 7919 % 2 = 1. None is freed
            // before the end, so the pick is live.
            const HGLOBAL block = blocks[i * 7919 % blocks.size()];
            ASSERT_EQ(GlobalReAlloc(block, 50 + i % 300, 0), block);
            void* const bytes = GlobalLock(block);
            std::memset(bytes, mark, GlobalSize(block));
            ASSERT_EQ(GlobalHandle(bytes), block);
        }
        for (const HGLOBAL block : blocks) {
            ASSERT_EQ(GlobalFree(block), nullptr);
        }
    };
    std::vector<std::thread> threads;
    for (uint8_t mark = 1; mark <= 4; ++mark)
        threads.emplace_back(work, mark);
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_EQ(HandleCount(), live);
}

TEST(GlobalMemory, HandlesAreUsedAgainButNotAtOnce)
{
    // The low 20 bits of a handle are compared as its place in the table; the whole handle must
    // still differ from the one before.
    constexpr uint32_t kIndex = 0xFFFFF;
    const int32_t live = HandleCount();
    uint32_t lowest = kIndex, highest = 0;
    HGLOBAL last = nullptr;
    for (int i = 0; i < 100'000; ++i) {
        const HGLOBAL block = GlobalAlloc(0, 16);
        ASSERT_NE(block, last);
        ASSERT_EQ(GlobalLock(last), nullptr);
        lowest = std::min(lowest, HandleValue(block) & kIndex);
        highest = std::max(highest, HandleValue(block) & kIndex);
        ASSERT_EQ(GlobalFree(block), nullptr);
        last = block;
    }
    EXPECT_EQ(HandleCount(), live);
    // Without reuse, 100,000 handles in a row would span 99,999 places.
    EXPECT_LT(highest - lowest, 50'000u); // the table does not grow with the handles made
}
