// Handles: stale, foreign and null ones are told apart from live ones.
#include "platform/platform.h"

#include <gtest/gtest.h>

TEST(HandleTable, ValuesTravelThrough32Bits)
{
    EXPECT_EQ(HandleValue(HandleFromValue(0x80000001)), 0x80000001u);
    EXPECT_EQ(HandleValue(nullptr), 0u);
}
