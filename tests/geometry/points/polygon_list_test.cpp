// What changes all points of a list of polygons at once.
#include "geometry/points/point_arrays.h"
#include "geometry/points/polygon_list.h"
#include "geometry/points/polyline_simplification.h"
#include "geometry/points/rectangles.h"

#include "geometry/point_text.h"

#include <gtest/gtest.h>

#include <functional>

namespace
{

// The bar is put in once the text holds something, so an empty polygon at the start would leave no
// trace.
std::string PolygonText(const POLYLIST& list)
{
    std::string text;
    for (const POINTLIST& polygon : list.polygons)
        text += (text.empty() ? "" : " | ") + PointText(polygon.points);
    return text;
}

} // namespace

TEST(PolygonLists, ChangeAllTheirPoints)
{
    // Every change starts from the same two polygons. INT32_MAX is among the coordinates to show
    // that moving and multiplying stop at the limit instead of wrapping: adding 10 leaves it as it
    // is, subtracting 10 gives 2147483637. Reversing turns the points within each polygon and
    // keeps the order of the polygons. The last case passes one list as source and target, and it
    // must end with four polygons.
    const struct {
        const char* name;
        std::function<void(POLYLIST&)> change;
        const char* points;
    } cases[] = {
        {"moved", [](POLYLIST& list) { GeoPolyListOffset(list, {10, -20}); },
         "11,-18 13,-16 | 17,-29 2147483647,-20"},
        {"moved back", [](POLYLIST& list) { GeoPolyListSubtract(list, {10, -20}); },
         "-9,22 -7,24 | -3,11 2147483637,20"},
        {"three times as large", [](POLYLIST& list) { GeoPolyListMultiply(list, 3); },
         "3,6 9,12 | 21,-27 2147483647,0"},
        {"half, toward zero", [](POLYLIST& list) { GeoPolyListDivide(list, 2); },
         "0,1 1,2 | 3,-4 1073741823,0"},
        {"mirrored at the diagonal", GeoPolyListSwapXY, "2,1 4,3 | -9,7 0,2147483647"},
        {"the other way round", GeoPolyListReverse, "3,4 1,2 | 2147483647,0 7,-9"},
        {"twice", [](POLYLIST& list) { GeoPolyListAppendCopies(list, list); },
         "1,2 3,4 | 7,-9 2147483647,0 | 1,2 3,4 | 7,-9 2147483647,0"},
    };
    for (const auto& [name, change, points] : cases) {
        POLYLIST list{{{{{1, 2}, {3, 4}}}, {{{7, -9}, {INT32_MAX, 0}}}}};
        change(list);
        EXPECT_EQ(PolygonText(list), points) << name;
    }
}

TEST(PolygonLists, LoseThePointsThatNobodySees)
{
    const POINTLIST bent{{{0, 0}, {500, 1}, {1000, 0}, {1000, 900}}};
    POLYLIST list{{bent, bent}};
    // The point 500,1 lies one unit off the straight line from 0,0 to 1000,0, within the tolerance
    // of 4, so it goes. The corner at 1000,0 is far from any shortcut and stays.
    GeoPolyListSimplify(list, false, 4);
    EXPECT_EQ(PolygonText(list), "0,0 1000,0 1000,900 | 0,0 1000,0 1000,900");
    EXPECT_EQ(PointText(GeoSimplifyPolylineCopy(bent.points, 4).points), "0,0 1000,0 1000,900");
    EXPECT_EQ(bent.points.size(), 4u);

    POINTLIST scaled = bent;
    // The negative factor mirrors y, so 500,1 becomes 1000,-3.
    GeoScalePoints(scaled.points, 2, -3);
    GeoPointBufReverse(scaled);
    EXPECT_EQ(PointText(scaled.points), "2000,-2700 2000,0 1000,-3 0,0");
}

TEST(DoubleRectangles, MeetLikeOthers)
{
    const DRECT a{0, 0, 2.5, 3}, b{2.5, 1, 9, 9};
    DRECT both;
    EXPECT_TRUE(GeoIntersectDRect(a, b, both));
    // Sharing the edge x = 2.5 is enough to meet, in an area without width. Comparing exactly
    // works because 2.5 has an exact binary form.
    EXPECT_TRUE(both.left == 2.5 && both.top == 1 && both.right == 2.5 && both.bottom == 3);
    EXPECT_TRUE(GeoUnionDRect(a, b, both));
    EXPECT_TRUE(both.left == 0 && both.top == 0 && both.right == 9 && both.bottom == 9);
    EXPECT_FALSE(GeoIntersectDRect(a, {2.6, 0, 9, 9}, both));
    // The miss before left an empty rectangle in both, and it is read here while it also takes the
    // result.
    EXPECT_TRUE(GeoUnionDRect(both, a, both)) << "nothing adds nothing";
    EXPECT_TRUE(both.left == 0 && both.top == 0 && both.right == 2.5 && both.bottom == 3);
}
