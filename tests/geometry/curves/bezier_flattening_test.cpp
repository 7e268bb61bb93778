// Flattened curves point by point: dashes, line ends and pixels follow from them.
#include "geometry/curves/bezier_flattening.h"

#include "geometry/point_text.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace
{

// Compares flattened curves with exact texts where the points are known, and with the curve itself
// where only closeness counts. Flatten hands an OPTIONS to GeoFlattenBezier, so a case names only
// what differs from a cubic with tolerance 1. The circle and hairpin tests call
// GeoFlattenForPixels directly, and the distance test takes GeoBezierPointAtD as its measure.
struct OPTIONS {
    int32_t degree = 3;
    bool uniform = false, raw = false;
    uint32_t tolerance = 1;
};

std::vector<POINT> Flatten(const std::vector<POINT>& points, const OPTIONS& options = {})
{
    POINTBUF out;
    GeoFlattenBezier(out, points, options.degree, options.uniform, options.raw, options.tolerance);
    return out.points;
}

// Its height is 300t(1 - t), so the top at t = 1/2 is 75, well below the control points at 100.
const std::vector<POINT> kArch{{0, 0}, {0, 100}, {100, 100}, {100, 0}};
const std::vector<POINT> kStraight{{0, 0}, {10, 0}, {20, 0}, {30, 0}};

} // namespace

// The texts fix repeated points too: kStraight ends in 30,0 twice by default but once when uniform
// is set, so a lost or added repeat fails.
TEST(BezierFlattening, GivesTheSamePointsEverywhere)
{
    const struct {
        const char* what;
        std::vector<POINT> points;
        OPTIONS options;
        const char* expected;
    } cases[] = {
        {"nothing", {}, {}, ""},
        {"a point is a closed outline", {{5, 6}}, {}, "5,6 5,6 5,6"},
        {"two points are a line", {{0, 0}, {9, 9}}, {}, "0,0 9,9"},
        {"straight", kStraight, {}, "0,0 30,0 30,0"},
        {"straight, tolerance 0", kStraight, {.tolerance = 0}, "0,0 30,0 30,0"},
        {"straight, stepped", kStraight, {.uniform = true}, "0,0 30,0"},
        {"arch",
         kArch,
         {},
         "0,0 1,18 4,33 9,46 16,56 23,64 32,70 41,74 50,75 59,74 68,70 77,64 84,56 91,46 96,33 "
         "99,18 100,0 100,0"},
        {"degree 1 is a polyline", kArch, {.degree = 1}, "0,0 0,100 100,100 100,0"},
        {"a short last segment",
         {{0, 0}, {10, 0}, {20, 0}, {30, 0}, {30, 40}},
         {},
         "0,0 30,0 30,40"},
        {"six equal points of degree 5",
         {{7, 7}, {7, 7}, {7, 7}, {7, 7}, {7, 7}, {7, 7}},
         {.degree = 5},
         "7,7 7,7 7,7"},
        {"four steps, sampled evenly",
         {{0, 0}, {1, 0}, {2, 1}, {3, 1}},
         {.raw = true},
         "0,0 1,0 1,0 2,1 2,1 3,1"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(PointText(Flatten(c.points, c.options)), c.expected) << c.what;

    // A degree of 0, -1 or 11 has to fall back to cubics, which is what the default options ask
    // for.
    for (const int32_t unknown : {0, -1, 11})
        EXPECT_EQ(Flatten(kArch, {.degree = unknown}), Flatten(kArch)) << unknown;
}

TEST(BezierFlattening, StepsLongCurves34Times)
{
    // A parameter step of about 0.03 lifts the second point to 300 * 0.03 * 0.97, about 8.7, hence
    // 0,9. The end comes twice.
    const std::vector<POINT> raw = Flatten(kArch, {.raw = true});
    ASSERT_EQ(raw.size(), 35u);
    EXPECT_EQ(PointText(std::span(raw).first(3)), "0,0 0,9 1,17");
    EXPECT_EQ(PointText(std::span(raw).last(3)), "100,9 100,0 100,0");

    // Seven of the 35 points are gone, 1,17 and the repeated end among them.
    const std::vector<POINT> merged = Flatten(kArch, {.uniform = true});
    ASSERT_EQ(merged.size(), 28u);
    EXPECT_EQ(PointText(std::span(merged).first(5)), "0,0 0,9 2,25 6,39 9,45");
    EXPECT_EQ(PointText(std::span(merged).last(4)), "94,39 98,25 100,9 100,0");
}

// Whichever way a curve is flattened, the polyline stays beside it: near the origin, at the limit
// of the fixed-point path, and at the ends of the coordinate range.
TEST(BezierFlattening, StaysOnTheCurveWhereverItLies)
{
    // The middle of the S is (9000 + 3000) / 8 = 1500 both ways, exactly on the chord between its
    // ends. A flatness check that looked only there would take the curve for a straight line.
    const std::vector<POINT> shapes[] = {
        kArch,
        {{0, 0}, {3000, 0}, {0, 3000}, {3000, 3000}}, // an S that is symmetrical
        {{0, 0}, {4000, 4000}, {-1000, 4000}, {3000, 0}},
        {{0, 0}, {900, 1000}, {2000, -500}, {2500, 1500}, {3000, 0}}, // degree 4
    };
    // The second origin moves the S to x = 29768 + 3000 = 32768 and the third shape to y = 28768 +
    // 4000 = 32768, just past the largest 16-bit value. The last one still leaves room for the
    // shapes within 32 bits.
    const POINT origins[] = {{0, 0}, {29768, 28768}, {40000, 0}, {-2000000000, 2000000000}};
    for (const POINT origin : origins) {
        for (std::vector<POINT> points : shapes) {
            // The loop takes each shape by value, so the shifts do not add up from one origin to
            // the next.
            for (POINT& point : points)
                point = {point.x + origin.x, point.y + origin.y};
            const std::vector<POINT> flat = Flatten(points, {.degree = int32_t(points.size() - 1)});
            ASSERT_GT(flat.size(), 8u);
            // 1/64 is exact in binary, so the sum reaches 1 without error and the end of the curve
            // is sampled too.
            for (double t = 0; t <= 1; t += 1.0 / 64) {
                const DPOINT at = GeoBezierPointAtD(t, points);
                double nearest = 1e9;
                for (size_t i = 1; i < flat.size(); ++i) {
                    const double dx = double(flat[i].x) - flat[i - 1].x;
                    const double dy = double(flat[i].y) - flat[i - 1].y;
                    // Only a repeated point has a squared length below 1. Dividing by 1 then gives
                    // along = 0, and the distance is taken to that point.
                    const double length = std::max(dx * dx + dy * dy, 1.0);
                    // Without the clamp a sample would be measured against the endless line
                    // through a segment, and a distant segment that points its way would count as
                    // near.
                    const double along = std::clamp(
                        ((at.x - flat[i - 1].x) * dx + (at.y - flat[i - 1].y) * dy) / length, 0.0,
                        1.0);
                    nearest = std::min(nearest, std::hypot(at.x - flat[i - 1].x - along * dx,
                                                           at.y - flat[i - 1].y - along * dy));
                }
                EXPECT_LT(nearest, 4) << PointText(points) << " at " << t;
            }
        }
    }
}

TEST(BezierFlattening, KeepsCirclesRoundOnPixels)
{
    for (const int32_t r : {24, 120, 200, 300}) {
        // 0.5523 of the radius is the usual control distance for a quarter circle. Adding 5000
        // rounds to the nearest unit: for 300, 1661900 / 10000 gives 166.
        const int32_t k = (r * 5523 + 5000) / 10000;
        const std::vector<POINT> circle = {{-r, 0},  {-r, k},  {-k, r}, {0, r},  {k, r},
                                           {r, k},   {r, 0},   {r, -k}, {k, -r}, {0, -r},
                                           {-k, -r}, {-r, -k}, {-r, 0}};
        POINTBUF flat;
        GeoFlattenForPixels(flat, circle, 3);
        EXPECT_GT(flat.points.size(), 24u);
        // Rounding both coordinates may move a point by up to 0.7, so 0.45 asks for more than
        // rounded samples of the curve.
        for (const POINT point : flat.points)
            EXPECT_NEAR(std::hypot(point.x, point.y), r, 0.45) << PointText({&point, 1});
    }
}

// Its ends lie side by side, and the joint beyond them.
TEST(BezierFlattening, LeavesHairpinsAlone)
{
    for (const int32_t length : {4, 40, 400}) {
        POINTBUF flat;
        // The curve climbs to 3/4 of the length and returns on the same line. Its chord has no
        // length and so no direction, and a point pushed aside would show as x other than 0.
        GeoFlattenForPixels(flat, std::vector<POINT>{{0, 0}, {0, length}, {0, length}, {0, 0}}, 3);
        for (const POINT point : flat.points)
            EXPECT_EQ(point.x, 0);
    }
}

TEST(BezierFlattening, ManyVastCurvesDoNotFillTheMemory)
{
    for (const int32_t degree : {3, 5}) {
        std::vector<POINT> points;
        // Neighbours can lie 2^32 - 1 apart, which a 32-bit difference cannot hold. The closing <=
        // adds the end point of the 60th curve.
        for (int32_t i = 0; i <= 60 * degree; ++i)
            points.push_back({i % 2 ? INT32_MAX : INT32_MIN, i % 3 ? INT32_MAX : INT32_MIN});
        const std::vector<POINT> flat = Flatten(points, {.degree = degree});
        // This allows fewer than 20,000 points a curve on average, and the last point must still
        // be reached.
        EXPECT_LT(flat.size(), 1'200'000u);
        EXPECT_EQ(flat.back(), points.back());
    }
}

TEST(BezierFlattening, TruncatesThePointAtAParameter)
{
    // The exact height is (3 + 1) / 8 = 0.5, which rounding would turn into 1. The parameter 512
    // stands for t = 1/2, as the top of the arch below shows.
    const POINT half = GeoBezierPointAt(512, {0, 0}, {0, 0}, {0, 1}, {0, 1});
    EXPECT_EQ(half, (POINT{0, 0}));
    EXPECT_EQ(GeoBezierPointAt(512, {0, 0}, {0, 100}, {100, 100}, {100, 0}), (POINT{50, 75}));
}
