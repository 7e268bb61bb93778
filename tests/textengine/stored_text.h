// A text with all that the engine's streams can hold, and what is left of it when it is read.
#pragma once

#include "textengine/content/text_chain.h"
#include "textengine/region/region_operations.h"
#include "textengine/text_engine.h"
#include "textengine/unit_host.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

constexpr int32_t kRegionGrid = 10; // no line is narrower

// 40 wide and 8000 high, with a hole in its middle; for vertical text the other way round.
inline std::shared_ptr<const TEREGION> RegionWithHole(bool isVertical = false)
{
    TEREGION hole{kRegionGrid, {}, {}};
    auto region = std::make_shared<TEREGION>(hole);
    const TERECT all = isVertical ? TERECT{0, 0, 8000, 40} : TERECT{0, 0, 40, 8100};
    const TERECT middle = isVertical ? TERECT{3200, 15, 2400, 10} : TERECT{15, 2400, 10, 2400};
    EXPECT_EQ(TeRegionFromRect(*region, all), TE_OK);
    EXPECT_EQ(TeRegionFromRect(hole, middle), TE_OK);
    EXPECT_EQ(TeRegionSubtract(*region, hole, *region), TE_OK);
    return region;
}

// Writes linked blocks, the first of them shaped, into the host's stream.
inline void StoreText(CUnitHost& host, UNITSTYLE& other)
{
    const TEINSTANCEPTR te = TeCreate(host);
    TeSetInsertStyle(*te, &host.plain);
    TEBLOCK *first, *second;
    TEDAMAGES damage;
    ASSERT_EQ(TeCreateBlock(*te, nullptr, first, 40, 8000), TE_OK);
    ASSERT_EQ(TeCreateBlock(*te, nullptr, second, 20, 50000), TE_OK);
    ASSERT_EQ(TeLinkBlocks(*te, first, second, damage), TE_OK);
    ASSERT_EQ(TeSetBlockRegion(*te, first, RegionWithHole(), damage), TE_OK);
    ASSERT_EQ(TeSetBlockFitMode(*te, second, TE_FIT_BOTTOM), TE_OK);
    std::string words;
    for (int i = 0; i < 60; ++i)
        words += "some words-" + std::to_string(i) + (i % 9 ? " " : "\x12");
    const TETEXTREC text{words + "\tafter a tab\x17 and a space", {{0, &host.plain}, {90, &other}}};
    ASSERT_EQ(TeAppendContent(*te, first, text, damage), TE_OK);

    ASSERT_EQ(TeBeginWrite(*te), TE_OK);
    ASSERT_EQ(TePrepareWrite(*te, first), TE_OK);
    ASSERT_EQ(TePrepareWrite(*te, second), TE_OK);
    ASSERT_EQ(TeWriteBlock(*te, first), TE_OK);
    ASSERT_EQ(TeWriteBlock(*te, second), TE_OK);
}

// Reads blocks as the host of a text does: up to damage.
inline std::vector<TEBLOCK*> ReadText(TEINSTANCE& te, size_t count)
{
    std::vector<TEBLOCK*> blocks;
    TEDAMAGES damage;
    TESTATUS status = TeBeginRead(te);
    while (blocks.size() < count && status == TE_OK) {
        TEBLOCK* block = nullptr;
        status = TeReadBlock(te, nullptr, block);
        if (block) blocks.push_back(block);
    }
    for (TEBLOCK* block : blocks)
        EXPECT_EQ(TeResolveReferences(te, block), TE_OK);
    EXPECT_EQ(TeEndRead(te, damage), TE_OK);
    return blocks;
}
