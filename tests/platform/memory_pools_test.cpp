// Pools know their own blocks and refuse every other pointer.
#include "platform/platform.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <vector>

TEST(MemoryPools, ForeignPointersAreRefused)
{
    const HPOOL pool = PoolCreate(0x8000), other = PoolCreate(0);
    auto* const block = static_cast<char*>(PoolAlloc(pool, 40, 0));
    char local = 'x';
    const auto unmapped = reinterpret_cast<void*>(uintptr_t{0x1230});
    // An address on the stack, one inside a live block, one that is not mapped, and null. The pool
    // has to look them up in its own records, since reading in front of such a pointer could
    // crash.
    for (void* foreign : {static_cast<void*>(&local), static_cast<void*>(block + 16), unmapped,
                          static_cast<void*>(nullptr)}) {
        EXPECT_EQ(PoolFree(pool, foreign), 0);
        EXPECT_EQ(PoolResize(pool, foreign, 10, 0), nullptr);
    }
    // The refusal by the other pool must leave the block alive, as its own pool frees it right
    // after, once.
    EXPECT_EQ(PoolFree(other, block), 0);
    EXPECT_NE(PoolFree(pool, block), 0);
    EXPECT_EQ(PoolFree(pool, block), 0);
    EXPECT_NE(PoolDestroy(pool), 0);
    EXPECT_EQ(PoolDestroy(pool), 0);
    EXPECT_EQ(PoolAlloc(pool, 1, 0), nullptr);
    PoolDestroy(other);
}

TEST(MemoryPools, BlocksKeepTheirBytesWhileThePoolGrows)
{
    const HPOOL pool = PoolCreate(0);
    std::vector<uint8_t*> blocks;
    // Sizes run from 0 to 199; a request for 0 bytes gets a real block too, which is resized or
    // freed like the others.
    for (size_t i = 0; i < 5000; ++i) {
        blocks.push_back(static_cast<uint8_t*>(PoolAlloc(pool, i % 200, 1)));
        ASSERT_EQ(reinterpret_cast<uintptr_t>(blocks[i]) % 16, 0u);
        ASSERT_EQ(std::count(blocks[i], blocks[i] + i % 200, 0), ptrdiff_t(i % 200));
        // The marks repeat after 251 blocks and the sizes after 200, so blocks of one size carry
        // different marks: blocks 100 and 300 get 100 and 49.
        std::memset(blocks[i], int(i % 251), i % 200);
    }
    for (size_t i = 0; i < blocks.size(); i += 2) {
        const size_t size = i % 200;
        blocks[i] = static_cast<uint8_t*>(PoolResize(pool, blocks[i], size + 900, 1));
        ASSERT_EQ(std::count(blocks[i], blocks[i] + size, i % 251), ptrdiff_t(size));
        ASSERT_EQ(std::count(blocks[i] + size, blocks[i] + size + 900, 0), 900);
    }
    // Requests that can't be met leave the block as it was.
    EXPECT_EQ(PoolResize(pool, blocks[1], SIZE_MAX / 4, 0), nullptr);
    EXPECT_EQ(PoolResize(pool, blocks[1], SIZE_MAX, 0), nullptr);
    // A new size of 0 is refused and does not free the block, which the loop below still has to
    // free.
    EXPECT_EQ(PoolResize(pool, blocks[1], 0, 0), nullptr);
    EXPECT_EQ(PoolAlloc(pool, SIZE_MAX, 0), nullptr);
    for (size_t i = 0; i < blocks.size() - 100; ++i) {
        ASSERT_NE(PoolFree(pool, blocks[i]), 0);
    }
    PoolDestroy(pool); // with the last hundred blocks, as the leak check shows
}

TEST(MemoryPools, TheWalkMeetsEveryPool)
{
    const HPOOL first = PoolCreate(0), second = PoolCreate(0), third = PoolCreate(0);
    PoolDestroy(second);
    std::vector<HPOOL> met;
    // Null starts the walk and ends it. Other pools may be alive in the process, so the test
    // counts its own instead of comparing the whole list.
    for (HPOOL pool = PoolNext(nullptr); pool; pool = PoolNext(pool)) {
        EXPECT_NE(PoolTrim(pool), 0);
        met.push_back(pool);
    }
    EXPECT_EQ(std::count(met.begin(), met.end(), first), 1);
    EXPECT_EQ(std::count(met.begin(), met.end(), third), 1);
    EXPECT_EQ(std::count(met.begin(), met.end(), second), 0);
    PoolDestroy(first);
    PoolDestroy(third);
}
