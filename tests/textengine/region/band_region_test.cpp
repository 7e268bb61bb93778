/*
 * Checks regions, which are lists of bands on a grid of rows, with an exact frame around them.
 * Small cases compare bounds, frames and band counts with numbers worked out by hand. Larger ones
 * draw random pictures, turn them into regions, apply an operation and compare the picture of the
 * result with one computed place by place. The random generators have fixed seeds, so a failing
 * round comes back in the next run.
 */
#include "textengine/region/band_region.h"

#include "textengine/region/region_inset.h"
#include "textengine/region/region_operations.h"
#include "textengine/region/region_picture.h"

#include <gtest/gtest.h>

#include <random>

namespace
{

// The grid has to be in the region before the call, since the rectangle is rounded to the rows of
// that grid.
TEREGION Rectangle(const TERECT& rect, int32_t grid)
{
    TEREGION region{grid, {}, {}};
    EXPECT_EQ(TeRegionFromRect(region, rect), TE_OK);
    return region;
}

PICTURE RandomPicture(std::mt19937& random, size_t width, size_t rows)
{
    PICTURE picture(rows, std::string(width, '.'));
    // The solid row may still be replaced below, by a copy of the row above it or by an empty one,
    // so a picture need not have one.
    const size_t solidRow = random() % rows; // rows that repeat and rows of one span
    for (size_t row = 0; row < rows; ++row) {
        for (char& place : picture[row])
            place = row == solidRow || random() % 3 ? '#' : '.';
        if (row > 0 && random() % 3 == 0) picture[row] = picture[row - 1];
        if (random() % 5 == 0) picture[row].assign(width, '.');
    }
    return picture;
}

// Every place outside the picture counts as empty, so callers may ask beyond its edges, also with
// negative numbers.
bool At(const PICTURE& picture, int x, int row)
{
    return row >= 0 && size_t(row) < picture.size() && x >= 0 && size_t(x) < picture[row].size() &&
           picture[row][x] == '#';
}

} // namespace

TEST(BandRegion, RoundsToRowsOnBothSidesOfZero)
{
    // Division in C++ cuts towards zero and would give -4 here. Rounding down has to reach the row
    // that begins at -8.
    EXPECT_EQ(TeRoundToGrid(-5, 4, -1), -8);
    EXPECT_EQ(TeRoundToGrid(-5, 4, 1), -4);
    EXPECT_EQ(TeRoundToGrid(-8, 4, -1), -8);
    EXPECT_EQ(TeRoundToGrid(8, 4, 1), 8);
    EXPECT_EQ(TeRoundToGrid(5, 4, 1), 8);
    // Half of 1053, cut to a whole number, is 526. That distance already goes to the next row and
    // 525 goes back to 0, alike on both sides of zero.
    EXPECT_EQ(TeRoundToNearestGrid(526, 1053), 1053);
    EXPECT_EQ(TeRoundToNearestGrid(525, 1053), 0);
    EXPECT_EQ(TeRoundToNearestGrid(-526, 1053), -1053);
    EXPECT_EQ(TeRoundToNearestGrid(-525, 1053), 0);
    EXPECT_EQ(TeRoundToNearestGrid(3, 1), 3);
}

TEST(BandRegion, TurnsForVerticalText)
{
    std::mt19937 random(5);
    for (int round = 0; round < 100; ++round) {
        const PICTURE picture = RandomPicture(random, 8, 12);
        // The 8 columns are turned within a width of 9, so column x becomes row 8 - x: column 0
        // ends up in row 8, and row 0 stays empty because there is no column 8.
        const PICTURE turned = PictureOf(TeRegionTurned(RegionOf(picture, 1), 9), 12, 9);
        for (int x = 0; x < 9; ++x) {
            for (int y = 0; y < 12; ++y)
                ASSERT_EQ(At(turned, y, 8 - x), At(picture, x, y)) << round;
        }
    }
}

TEST(BandRegion, TakesAllRowsThatARectangleTouches)
{
    // The rectangle reaches from -5 to 5. With rows of 4 it touches those from -8 to 8, which are
    // the bounds, while the frame keeps the exact edges. Right and bottom edges are outside: x 10
    // and y 8 don't belong to it.
    const TEREGION region = Rectangle({3, -5, 7, 10}, 4);
    EXPECT_EQ(TeRegionBounds(region), (TERECT{3, -8, 7, 16}));
    EXPECT_EQ(region.frame, (TERECT{3, -5, 7, 10}));
    EXPECT_TRUE(TeRegionContainsPoint(region, {3, -8}));
    EXPECT_FALSE(TeRegionContainsPoint(region, {10, 0}));
    EXPECT_FALSE(TeRegionContainsPoint(region, {5, 8}));

    TEREGION flat = region;
    // A height of zero or less is refused, and the region keeps what it held before.
    EXPECT_EQ(TeRegionFromRect(flat, {0, 8, 7, 0}), TE_ERR_NOMEM);
    EXPECT_EQ(TeRegionFromRect(flat, {0, 8, 7, -20}), TE_ERR_NOMEM);
    EXPECT_TRUE(TeRegionEqual(flat, region));
}

TEST(BandRegion, HoldsTheLargestRectangleInOneBand)
{
    // INT32_MIN is no multiple of 1053. The row it lies in would begin at -2147483988, which 32
    // bits can't hold. The rectangle ends at -1, so the point asked for is just inside.
    const TEREGION region = Rectangle({INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX}, 1053);
    EXPECT_EQ(region.bands.size(), 1u);
    EXPECT_TRUE(TeRegionContainsPoint(region, {-5, -5}));
}

TEST(BandRegion, MovesByWholeRows)
{
    TEREGION region = Rectangle({0, 0, 20, 30}, 10);
    // The way down is rounded to the nearest row, -14 to -10, and the frame moves by the same
    // rounded amount. The way across is taken as it is.
    TeRegionOffset(region, 3, -14);
    EXPECT_EQ(TeRegionBounds(region), (TERECT{3, -10, 20, 30}));
    EXPECT_EQ(region.frame, (TERECT{3, -10, 20, 30}));
    // The region now covers 3 to 23 across and -10 to 20 down. This rectangle shares one unit with
    // its corner; the next one begins at the right edge and shares nothing.
    EXPECT_TRUE(TeRegionMeetsRect(region, {22, 19, 5, 5}));
    EXPECT_FALSE(TeRegionMeetsRect(region, {23, 0, 5, 5}));
}

TEST(BandRegion, CombinesPlaceByPlace)
{
    std::mt19937 random(7);
    for (int round = 0; round < 200; ++round) {
        const PICTURE a = RandomPicture(random, 12, 8), b = RandomPicture(random, 12, 8);
        const struct {
            decltype(&TeRegionUnion) combine;
            bool (*belongs)(bool a, bool b);
        } cases[] = {
            {TeRegionIntersect, [](bool a, bool b) { return a && b; }},
            {TeRegionUnion, [](bool a, bool b) { return a || b; }},
            {TeRegionSubtract, [](bool a, bool b) { return a && !b; }},
            {TeRegionXor, [](bool a, bool b) { return a != b; }},
        };
        for (const auto& test : cases) {
            PICTURE expected = a;
            for (int row = 0; row < 8; ++row) {
                for (int x = 0; x < 12; ++x)
                    expected[row][x] = test.belongs(At(a, x, row), At(b, x, row)) ? '#' : '.';
            }
            TEREGION region = RegionOf(a);
            // The result is also the first operand, so each operation must cope with writing to a
            // region that it reads.
            ASSERT_EQ(test.combine(region, RegionOf(b), region), TE_OK);
            ASSERT_EQ(PictureOf(region, 12, 8), expected) << "round " << round;
            // An exclusive or leaves spans that touch as two bands, where RegionOf makes one. Its
            // picture is right, but its bands may differ.
            if (test.combine != TeRegionXor) {
                ASSERT_TRUE(TeRegionEqual(region, RegionOf(expected))) << "round " << round;
            }
        }
    }
}

TEST(BandRegion, JoinsWhatTouchesOnlyInAUnion)
{
    const TEREGION left = Rectangle({0, 0, 5, 10}, 10), right = Rectangle({5, 0, 5, 10}, 10);
    TEREGION result;
    TeRegionUnion(left, right, result);
    EXPECT_EQ(result.bands.size(), 1u);
    TeRegionXor(left, right, result);
    EXPECT_EQ(result.bands.size(), 2u);
    // The result is used again each time, so an empty intersection must also clear the frame left
    // by the call before.
    TeRegionIntersect(left, right, result);
    EXPECT_TRUE(TeRegionEqual(result, TEREGION{}));
    EXPECT_EQ(result.frame, TERECT{});

    const TEREGION finer = Rectangle({0, 0, 5, 10}, 5);
    // Rows of 10 and rows of 5 don't fit together, and no bands come out.
    EXPECT_EQ(TeRegionUnion(left, finer, result), TE_ERR_ARG);
    EXPECT_TRUE(result.bands.empty());
}

TEST(BandRegion, KeepsEdgesInsideTheOutermostRows)
{
    // The first goes from 3 to 97 and the second from 42 to 242. The intersection is thus 42 to
    // 97, 55 high, and not the 40 to 100 of its whole rows.
    const TEREGION high = Rectangle({0, 3, 20, 94}, 10), low = Rectangle({5, 42, 20, 200}, 10);
    TEREGION result;
    TeRegionIntersect(high, low, result);
    EXPECT_EQ(result.frame, (TERECT{5, 42, 15, 55}));
    TeRegionUnion(high, low, result);
    EXPECT_EQ(result.frame, (TERECT{0, 3, 25, 239}));
    TeRegionSubtract(high, low, result); // the left part reaches down to the frame's bottom
    EXPECT_EQ(result.frame, (TERECT{0, 3, 20, 94}));
    // What is taken away ends at 50, on a row, so the rest begins there and keeps the old bottom
    // at 97.
    TeRegionSubtract(high, Rectangle({0, 0, 20, 50}, 10), result);
    EXPECT_EQ(result.frame, (TERECT{0, 50, 20, 47}));
}

TEST(RegionInset, MovesTheEdgesOfEachRow)
{
    TEREGION region = RegionOf({"####..####...##"});
    TeRegionInset(region, 1, 0, false); // what is just as wide as both margins goes
    EXPECT_EQ(PictureOf(region, 15, 1), PICTURE{".##....##......"});
    // The two spans left, 1 to 3 and 7 to 9, grow to -1 to 5 and 5 to 11. They meet at 5 and
    // become one; the unit at -1 is outside the picture.
    TeRegionInset(region, -2, 0, false);
    EXPECT_EQ(PictureOf(region, 15, 1), PICTURE{"###########...."});
}

// One step moves sideways in one copy and up and down in another. What both agree on is left when a
// region shrinks, and what one of them has when it grows.
TEST(RegionInset, ShrinksAndGrowsByWholeRows)
{
    std::mt19937 random(11);
    for (int round = 0; round < 100; ++round) {
        const PICTURE picture = RandomPicture(random, 9, 16);
        for (const int rows : {-5, -2, -1, 1, 2, 5}) {
            // Sixteen rows and five more on each side, as much as the largest step can add. Hence
            // y - 5 below, and the offset by 50 for the region.
            PICTURE expected(26, std::string(9, '.'));
            for (int row = 0; row < 26; ++row) {
                for (int x = 0; x < 9; ++x) {
                    int count = 0;
                    for (int y = row - std::abs(rows); y <= row + std::abs(rows); ++y)
                        count += At(picture, x, y - 5);
                    // Shrinking keeps a place only if all 2 * rows + 1 rows around it are filled,
                    // growing fills it if one of them is. Rows outside the picture count as empty,
                    // so shrinking also eats from the top and bottom.
                    if (rows > 0 ? count == 2 * rows + 1 : count > 0) expected[row][x] = '#';
                }
            }
            TEREGION region = RegionOf(picture);
            // The 4 more must vanish when rounded to the nearest row: 14 becomes 10 and -16
            // becomes -20.
            TeRegionInset(region, 0, rows * 10 + 4, false);
            TeRegionOffset(region, 0, 50);
            ASSERT_EQ(PictureOf(region, 9, 26), expected) << "round " << round << ", " << rows;
        }
    }
}

TEST(RegionInset, TakesLongWaysInSteps)
{
    TEREGION once = Rectangle({0, 0, 20000, 21060}, 1053), stepwise = once, mixed = once;
    // In a single step, one copy moves sideways and the other up and down, so the corner between
    // them isn't filled.
    TeRegionInset(once, -5000, -5000, false);
    EXPECT_FALSE(TeRegionContainsPoint(once, {-1, -1}));
    TeRegionInset(stepwise, -5000, -5000, true); // by 2106, 2106 and 788
    // Up and down the steps are rounded to rows, 2106, 2106 and 1053, which makes 5265. Sideways
    // they add up to exactly 5000.
    EXPECT_EQ(TeRegionBounds(stepwise), (TERECT{-5000, -5265, 30000, 31590}));
    EXPECT_TRUE(TeRegionContainsPoint(stepwise, {-2106, -1}));
    // To reach the row above the rectangle, one of the three steps must go upwards. The best is to
    // spend the smallest on it and go 2106 + 2106 = 4212 to the left, so -4213 is out of reach.
    EXPECT_FALSE(TeRegionContainsPoint(stepwise, {-4213, -1}));

    // The two directions may have different signs: 5000 narrower on each side, and five rows
    // higher at the top and at the bottom.
    TeRegionInset(mixed, 5000, -5265, false);
    EXPECT_EQ(TeRegionBounds(mixed), (TERECT{5000, -5265, 10000, 31590}));
}
