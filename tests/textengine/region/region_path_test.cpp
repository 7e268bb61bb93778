/*
 * Checks how outlines are turned into regions. PathOf strings lists of corners together as closed
 * outlines, the region is filled from that path, and its picture is compared with one drawn by
 * hand. Further cases cover open and flat outlines, shapes that would need too many bands, the
 * flattening of curves into lines, and coordinates turned for vertical text.
 */
#include "textengine/region/region_path.h"

#include "textengine/region/region_picture.h"

#include <gtest/gtest.h>

namespace
{

struct PIECE {
    std::vector<POINT> corners;
};

// Each piece starts at its first corner and returns to it with a TE_PT_BREAK; the last of these
// becomes the TE_PT_END of the whole path. There must be at least one piece, and each needs a
// corner.
TEPATH PathOf(const std::vector<PIECE>& pieces)
{
    TEPATH path;
    for (const PIECE& piece : pieces) {
        // The first corner is told by its address, not by its coordinates, so a later corner at
        // the same place is still a line.
        for (const POINT& corner : piece.corners)
            path.push_back(
                {corner.x, corner.y, &corner == &piece.corners[0] ? TE_PT_START : TE_PT_LINE});
        path.push_back({piece.corners[0].x, piece.corners[0].y, TE_PT_BREAK});
    }
    path.back().kind = TE_PT_END;
    return path;
}

const PIECE kSquare{{{1, 0}, {9, 0}, {9, 50}, {1, 50}}};

} // namespace

TEST(RegionPath, FillsOutlinesRowByRow)
{
    // With rows of 10, a row is filled where the line at its top, at 0, 10, 20 and so on, runs
    // through the shape. An edge exactly at that height counts: the square ends at 50 and still
    // fills the sixth row. The hole from 11 to 40 misses the second row and opens the third to the
    // fifth.
    const struct {
        const char* name;
        std::vector<PIECE> pieces;
        PICTURE picture;
    } cases[] = {
        {"square",
         {kSquare},
         {".########.", ".########.", ".########.", ".########.", ".########.", ".########.",
          ".........."}},
        {"square with a hole",
         {kSquare, {{{3, 11}, {3, 40}, {6, 40}, {6, 11}}}},
         {".########.", ".########.", ".##...###.", ".##...###.", ".##...###.", ".########.",
          ".........."}},
        {"top between two rows",
         {{{{2, 5}, {8, 5}, {8, 25}, {2, 25}}}},
         {"..........", "..######..", "..######..", ".........."}},
        // The corners at the height of a row that is scanned: passed on the left and right, turning
        // points in the middle.
        {"corners on rows",
         {{{{0, 0}, {5, 20}, {10, 0}, {10, 20}, {8, 40}, {2, 40}, {0, 20}}}},
         {"..........", "##......##", "##########", "#########.", ".#######..", ".........."}},
        {"two shapes side by side",
         {{{{0, 0}, {3, 0}, {3, 10}, {0, 10}}}, {{{6, 10}, {9, 10}, {9, 30}, {6, 30}}}},
         {"###.......", "###...###.", "......###.", "......###.", ".........."}},
    };
    for (const auto& test : cases) {
        TEREGION region{10, {}, {}};
        EXPECT_EQ(TeRegionFromPath(region, PathOf(test.pieces)), TE_OK) << test.name;
        EXPECT_EQ(PictureOf(region, 10, int32_t(test.picture.size())), test.picture) << test.name;
    }
}

TEST(RegionPath, KeepsTheRowsAboveAGap)
{
    // The right side ends at 20, so the rows at 0 and 10 meet only the left side and have no
    // partner for it.
    const TEPATH open{{0, 0, TE_PT_START}, {0, 50}, {8, 50}, {8, 20, TE_PT_END}};
    TEREGION region{10, {}, {}};
    EXPECT_EQ(TeRegionFromPath(region, open), TE_ERR_NOTFOUND);
    // There and back along one line encloses nothing, which is no error. Without its last point
    // the path has no TE_PT_END, and that is one.
    const TEPATH line{{0, 0, TE_PT_START}, {8, 0}, {0, 0, TE_PT_END}};
    EXPECT_EQ(TeRegionFromPath(region, line), TE_OK);
    EXPECT_TRUE(region.bands.empty());
    EXPECT_EQ(TeRegionFromPath(region, std::span(line).first(2)), TE_ERR_ARG);
}

TEST(RegionPath, TakesTheBoxOfWhatHasTooManyBands)
{
    const int32_t far = 2'000'000'000;
    TEREGION region;
    EXPECT_EQ(TeRegionFromPath(region, PathOf({{{{-far, -far}, {far, 0}, {0, far}}}})), TE_OK);
    EXPECT_EQ(region.bands.size(), 1u);
    // The box is 4000000000 wide and high, more than an int32_t holds, so both sizes stop at
    // INT32_MAX.
    EXPECT_EQ(region.frame, (TERECT{-far, -far, INT32_MAX, INT32_MAX}));

    PIECE comb; // few points, but each row has a thousand teeth
    for (int32_t x = 0; x < 2000; ++x) {
        // Even x gives a piece of the lower edge and odd x one of the upper edge, so 4000 corners
        // draw a wave with upright sides at each whole x.
        comb.corners.push_back({x, x % 2 ? 0 : 100'000});
        comb.corners.push_back({x + 1, x % 2 ? 0 : 100'000});
    }
    EXPECT_EQ(TeRegionFromPath(region, PathOf({comb})), TE_OK);
    EXPECT_EQ(region.bands.size(), 1u);
}

TEST(RegionPath, FlattensCurvesInWholeUnits)
{
    constexpr int32_t kOne = 65536;
    const TEPATH path{{-8 * kOne, 0, TE_PT_START},
                      {-8 * kOne, 16 * kOne + 999, TE_PT_CURVE},
                      {8 * kOne, 16 * kOne, TE_PT_CURVE},
                      {8 * kOne, 0, TE_PT_LINE},
                      {-8 * kOne, 0, TE_PT_END}};
    const TEPATH flat = TeFlattenPath(path);
    // The start, sixteen points for the curve and the closing point. flat[8] is therefore the
    // middle of the curve, three quarters of the way up to its control points at 16, and flat[16]
    // its end.
    ASSERT_EQ(flat.size(), 18u);
    EXPECT_EQ(flat[8].x, 0);
    EXPECT_EQ(flat[8].y, 12 * kOne);
    EXPECT_EQ(flat[1].x, -8 * kOne); // 0.18 units to the right, cut off
    EXPECT_EQ(flat[1].y, 2 * kOne);  // 2.8
    EXPECT_EQ(flat[16].x, 8 * kOne);
}

TEST(RegionPath, TurnsOutlinesOfVerticalText)
{
    // Turned inwards, y becomes x, and x is counted from the other side: 10 - 3 = 7. Turning
    // outwards has to undo this exactly.
    const POINT turned = TeRotatePointIn({3, 4}, TE_VERTICAL, 10);
    EXPECT_EQ(turned.x, 4);
    EXPECT_EQ(turned.y, 7);
    EXPECT_EQ(TeRotatePointOut(turned, TE_VERTICAL, 10).x, 3);
    EXPECT_EQ(TeRotatePointOut(turned, TE_VERTICAL, 10).y, 4);
    TEREGION region{10, {}, {}};
    EXPECT_EQ(TeRegionFromPathRotated(region, PathOf({kSquare}), TE_VERTICAL, 9), TE_OK);
    // The square from 1 to 9 across becomes 9 - 9 = 0 to 9 - 1 = 8 down, and its height of 50
    // becomes the width.
    EXPECT_EQ(region.frame, (TERECT{0, 0, 50, 8}));
}
