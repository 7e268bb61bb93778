// Rectangles, the merge rule, line intersection, runs of pixels and simplification.
#include "geometry/points/line_walker.h"
#include "geometry/points/point_arrays.h"
#include "geometry/points/polyline_simplification.h"
#include "geometry/points/rectangles.h"

#include "geometry/point_text.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

// Checks rectangles, point merging, line intersection, pixel walks and simplification, partly by
// tables and partly by random input with fixed seeds, so that a failure can be repeated. The walks
// hand runs or pixels to a callback, which returns true to go on and false to stop. The full pixel
// walk serves as the reference for the box test and for the walk that passes over pixels.
// Simplification works in place and has to keep both ends of the line.
TEST(Rectangles, TouchingOnesMeetAndTheEmptyOneIsNeutral)
{
    RECT out;
    // Right and bottom edges belong to a rectangle, so two that share the corner 10,10 meet in a
    // rectangle of that one point.
    EXPECT_TRUE(GeoIntersectRect({0, 0, 10, 10}, {10, 10, 20, 20}, out));
    EXPECT_EQ(out, (RECT{10, 10, 10, 10}));
    EXPECT_FALSE(GeoIntersectRect({0, 0, 10, 10}, {11, 0, 20, 10}, out));
    EXPECT_EQ(out, kEmptyRect);
    // The miss above left the empty rectangle in out. It adds nothing to the union, and the same
    // variable may be input and result.
    EXPECT_TRUE(GeoUnionRect(out, {-5, -5, -1, -1}, out));
    EXPECT_EQ(out, (RECT{-5, -5, -1, -1}));
    EXPECT_FALSE(GeoUnionRect(kEmptyRect, kEmptyRect, out));

    EXPECT_EQ(GeoRectAnchorPoint({0, 0, 11, 21}, 0x11), (POINT{5, 10}));
    EXPECT_EQ(GeoRectAnchorPoint({0, 0, 11, 21}, 0x20), (POINT{11, 0}));
    // The middle is half the sum of the edges, cut toward zero: -11 / 2 gives -5, where rounding
    // down would give -6.
    EXPECT_EQ(GeoRectAnchorPoint({-11, -21, 0, 0}, 0x12), (POINT{-5, 0}));
}

TEST(PointArrays, MergeRuleFoldsStraightSteps)
{
    // Level and upright steps merge at any length as long as the direction stays, and a repeated
    // point vanishes. In the third case the first two steps merge into one of 2,2; the next step
    // of 1,1 no longer equals it, so 2,2 stays.
    struct {
        std::vector<POINT> points;
        const char* merged;
    } const cases[] = {
        {{{0, 0}, {10, 0}, {20, 0}, {20, 0}, {35, 0}}, "0,0 35,0"},
        {{{0, 0}, {10, 0}, {10, 10}, {10, 20}}, "0,0 10,0 10,20"},
        {{{0, 0}, {1, 1}, {2, 2}, {3, 3}}, "0,0 2,2 3,3"}, // only equal sloped steps
        {{{0, 0}, {1, 1}, {3, 3}}, "0,0 1,1 3,3"},
        {{{0, 0}, {10, 0}, {5, 0}}, "0,0 10,0 5,0"}, // turns back
        {{{0, 0}, {0, -3}, {0, -4}}, "0,0 0,-4"},
    };
    for (const auto& c : cases) {
        std::vector<POINT> merged;
        for (const POINT& point : c.points)
            GeoAppendPointMerged(merged, point);
        EXPECT_EQ(PointText(merged), c.merged);
    }
}

TEST(PointArrays, LinesMeetWhereTheirSlopesSay)
{
    // The lines run on past their end points: 10,5 lies beyond both 4,2 and 9,5. At x = 7 the
    // exact height is 3.5, which comes out as 3 in either order of the arguments.
    struct {
        POINT a0, a1, b0, b1;
        const char* meeting; // empty: parallel
    } const cases[] = {
        {{0, 0}, {10, 10}, {0, 10}, {10, 0}, "5,5"}, {{0, 0}, {10, 10}, {0, 1}, {10, 11}, ""},
        {{0, 0}, {0, 10}, {5, 3}, {9, 3}, "0,3"},    {{5, 3}, {9, 3}, {0, 0}, {0, 10}, "0,3"},
        {{0, 0}, {4, 2}, {7, 0}, {7, 1}, "7,3"},     {{7, 0}, {7, 1}, {0, 0}, {4, 2}, "7,3"},
        {{0, 0}, {4, 2}, {9, 5}, {0, 5}, "10,5"},    {{0, 1}, {9, 1}, {0, 2}, {9, 2}, ""},
        {{0, 0}, {0, 0}, {1, 0}, {1, 1}, ""}, // a point counts as vertical
    };
    for (const auto& c : cases) {
        POINT out;
        const bool meet = GeoIntersectLines(c.a0, c.a1, c.b0, c.b1, out);
        // The point is read only after a meeting, so nothing is asked of its value for parallel
        // lines.
        EXPECT_EQ(meet ? PointText({&out, 1}) : "", c.meeting);
    }
}

TEST(LineWalker, ReportsRunsInOrder)
{
    // Each run is written as first..last@fixed, with a bar for an upright run and a dash for a
    // level one. Runs keep the direction of the line, so first may be greater than last, as in
    // 5..3. A line whose ends are equal yields no run but still counts as completed.
    struct {
        POINT from, to;
        const char* runs;
    } const cases[] = {
        {{0, 0}, {1, 4}, "|0..1@0 |2..4@1 "}, {{0, 0}, {3, 0}, "-0..3@0 "},
        {{0, 0}, {0, -3}, "|0..-3@0 "},       {{2, 2}, {2, 2}, ""},
        {{0, 0}, {1, 0}, "-0..1@0 "},         {{5, 1}, {0, 0}, "-5..3@1 -2..0@0 "},
    };
    for (const auto& c : cases) {
        std::string runs;
        EXPECT_TRUE(GeoWalkLine(c.from, c.to, [&](int first, int last, int fixed, bool vertical) {
            runs += (vertical ? "|" : "-") + std::to_string(first) + ".." + std::to_string(last) +
                    "@" + std::to_string(fixed) + " ";
            return true;
        }));
        EXPECT_EQ(runs, c.runs);
    }
}

TEST(LineWalker, PixelsLeadFromEndToEndWithoutGaps)
{
    std::mt19937 random(2);
    for (int i = 0; i < 500; ++i) {
        const POINT line[] = {{int(random() % 60), int(random() % 60)},
                              {int(random() % 60), int(random() % 60)}};
        // GeoWalkLine reports no runs for equal ends, while the count below would ask for one
        // pixel.
        if (line[0] == line[1]) continue;
        std::vector<POINT> pixels;
        GeoPointListWalkPixels(line, [&](int x, int y) {
            pixels.push_back({x, y});
            return true;
        });
        const int dx = std::abs(line[1].x - line[0].x), dy = std::abs(line[1].y - line[0].y);
        // One pixel for each step along the longer direction, plus the start: 0,0 to 1,4 takes
        // five. This has to hold before front() and back() are used, hence ASSERT.
        ASSERT_EQ(pixels.size(), size_t(std::max(dx, dy)) + 1);
        EXPECT_EQ(pixels.front(), line[0]);
        EXPECT_EQ(pixels.back(), line[1]);
        // Neighbouring pixels may touch at a corner, but may not be further than one apart in
        // either direction.
        for (size_t k = 1; k < pixels.size(); ++k) {
            EXPECT_LE(std::abs(pixels[k].x - pixels[k - 1].x), 1);
            EXPECT_LE(std::abs(pixels[k].y - pixels[k - 1].y), 1);
        }
    }
    int calls = 0;
    const POINT line[] = {{0, 0}, {9, 0}, {9, 9}};
    // The third call returns false, so the walk must end there and pass that false on to its
    // caller.
    EXPECT_FALSE(GeoPointListWalkPixels(line, [&](int, int) { return ++calls < 3; }));
    EXPECT_EQ(calls, 3);
}

TEST(LineWalker, KnowsWhichBoxesItPasses)
{
    std::mt19937 random(8);
    // A small field of 15 by 15 and boxes of one to three pixels a side make hits, near misses and
    // grazed corners all frequent.
    const auto coordinate = [&] { return int(random() % 15); };
    for (int i = 0; i < 5000; ++i) {
        const POINT line[] = {{coordinate(), coordinate()}, {coordinate(), coordinate()}};
        const int left = coordinate(), top = coordinate();
        const RECT box{left, top, left + int(random() % 3), top + int(random() % 3)};
        // The callback goes on while the pixel is outside, so the walk completes exactly when no
        // pixel fell into the box.
        const bool misses = GeoPointListWalkPixels(line, [&](int x, int y) {
            return x < box.left || x > box.right || y < box.top || y > box.bottom;
        });
        ASSERT_EQ(GeoLineTouchesRect(line[0], line[1], box), !misses)
            << PointText(line) << " past " << RectText(box);

        std::vector<POINT> whole, part; // what is passed over stands far away
        const POINT passed{99, 99};
        GeoPointListWalkPixels(line, [&](int x, int y) {
            whole.push_back({x, y});
            return true;
        });
        // The first callback gets the runs that are visited, the second the number of pixels
        // passed over between them. Putting a placeholder for each of those keeps both lists in
        // step, so that index k means the same pixel in part and whole.
        GeoWalkLineIn(
            GeoPixelsUnder(box), line[0], line[1],
            [&](int first, int last, int fixed, bool vertical) {
                // Both ends belong to the run and it may go backward, so the loop stops one step
                // beyond last: 5..3 gives 5, 4, 3.
                const int step = first <= last ? 1 : -1;
                for (int at = first; at != last + step; at += step)
                    part.push_back(vertical ? POINT{fixed, at} : POINT{at, fixed});
                return true;
            },
            [&](int64_t count) { part.insert(part.end(), size_t(count), passed); });
        ASSERT_EQ(part.size(), whole.size());
        for (size_t k = 0; k < part.size(); ++k) {
            const bool isInside = whole[k].x >= box.left && whole[k].x <= box.right &&
                                  whole[k].y >= box.top && whole[k].y <= box.bottom;
            // Passing over a pixel is allowed only outside the box. Reporting one outside is
            // allowed too, as long as it is the right pixel. The placeholder 99,99 cannot be
            // mistaken for a real one, since the line's coordinates stay below 15.
            ASSERT_TRUE(part[k] == whole[k] || (part[k] == passed && !isInside))
                << PointText(line) << " past " << RectText(box);
        }
    }
}

TEST(PolylineSimplification, KeepsOnlyWhatLeavesTheCone)
{
    // The first and last points stay even if they are equal, which is why three equal points leave
    // two. A line that turns back keeps its turning point, though all its points lie on one
    // straight line.
    struct {
        std::vector<POINT> points;
        bool walkSteps;
        const char* kept;
    } const cases[] = {
        {{{0, 0}, {1, 0}, {1, 1}, {2, 1}, {2, 2}, {3, 2}}, false, "0,0 1,0 2,2 3,2"},
        {{{0, 0}, {5, 0}, {10, 0}, {15, 0}}, false, "0,0 15,0"},
        {{{0, 0}, {0, 1}, {0, 1}, {0, 2}, {10, 2}, {10, 1}, {10, 1}, {10, 0}},
         true,
         "0,0 0,2 10,2 10,0"},
        {{{4, 4}, {4, 4}, {4, 4}}, false, "4,4 4,4"},
        {{{0, 0}, {10, 0}, {0, 0}}, false, "0,0 10,0 0,0"},
        {{{1, 1}, {2, 2}}, false, "1,1 2,2"},
    };
    for (const auto& c : cases) {
        POINTLIST list{c.points};
        GeoSimplifyPolyline(list, c.walkSteps, 1);
        EXPECT_EQ(PointText(list.points), c.kept);
    }
}

// A jagged coast, and at its end the far corners of the land behind it.
TEST(PolylineSimplification, ThinsLinesEvenlyAndKeepsTheirCorners)
{
    constexpr int kPoints = 10'000;
    const std::vector<POINT> corners{{kPoints, 9000}, {0, 9000}, {0, 0}};
    // The limits run from the two ends alone to more than the 10,003 points there are; with the
    // last, nothing may be lost.
    for (const size_t most : {size_t{2}, size_t{500}, size_t{5001}, size_t{9999}, size_t{20'000}}) {
        std::vector<POINT> line;
        for (int i = 0; i < kPoints; ++i)
            line.push_back({i, i % 2 * 5});
        line.insert(line.end(), corners.begin(), corners.end());
        const size_t whole = line.size();
        // Thinning moves the kept points to the front of the array and returns their number; the
        // caller cuts off the rest.
        line.resize(GeoThinPolyline(line, most));
        EXPECT_EQ(line.size(), std::min(whole, most));
        EXPECT_EQ(line.front(), (POINT{0, 0}));
        EXPECT_EQ(line.back(), corners.back());
        // With a limit of two there is room for the ends but not for the corners.
        if (most < 500) continue;
        EXPECT_TRUE(std::equal(corners.rbegin(), corners.rend(), line.rbegin())) << most;
        for (int part = 0; part < 10; ++part) {
            const auto isInPart = [part](POINT point) { return point.x * 10 / kPoints == part; };
            // Each tenth of the coast should keep about a tenth of the points. For a limit of 500
            // that is 50, give or take 7. The fixed 2 leaves room for the two corners at x = 0,
            // which count in the first part.
            const double share = double(std::min(whole, most)) / 10;
            EXPECT_NEAR(double(std::ranges::count_if(line, isInPart)), share, share / 10 + 2)
                << most;
        }
    }
}

// Steps between the points must never make the result longer than the array it stands in.
TEST(PolylineSimplification, NeverGrowsNorLeavesTheLineByMuch)
{
    std::mt19937 random(3);
    for (int i = 0; i < 2000; ++i) {
        POINTLIST list;
        for (int k = 0; k < 12; ++k)
            list.points.push_back({int(random() % 20), int(random() % 20)});
        const POINT first = list.points.front(), last = list.points.back();
        // The remainders by 2 and 3 pair both walking modes with the tolerances 0, 1 and 2.
        GeoSimplifyPolyline(list, i % 2, uint32_t(i % 3));
        ASSERT_LE(list.points.size(), 12u);
        EXPECT_EQ(list.points.front(), first);
        EXPECT_EQ(list.points.back(), last);
    }
}
