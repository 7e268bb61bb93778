// Outlines of boxes and arcs, in both of their forms.
#include "geometry/curves/box_outlines.h"

#include "geometry/curves/arc_outlines.h"
#include "geometry/curves/bezier_flattening.h"
#include "geometry/point_text.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace
{

constexpr double kPi = 3.14159265358979;

std::vector<POINT> MakeArc(const ARCREC& arc)
{
    POINTBUF out;
    GeoArcBezier(out, arc);
    return out.points;
}

} // namespace

TEST(BoxOutlines, EllipsesAndRectangles)
{
    POINTBUF ellipse, rect, wide, line;
    GeoEllipseBezier(ellipse, {100, 60, 0, 0});
    EXPECT_EQ(PointText(ellipse.points), "0,30 0,47 22,60 50,60 78,60 100,47 100,30 100,13 78,0 "
                                         "50,0 22,0 0,13 0,30");
    GeoRectBezier(rect, {0, 0, 30, 60});
    EXPECT_EQ(PointText(rect.points),
              "0,0 0,20 0,40 0,60 10,60 20,60 30,60 30,40 30,20 30,0 20,0 10,0 0,0");
    // Corners wider than the box meet in its middle, with nothing straight between them.
    GeoRoundRectBezier(wide, {0, 0, 20, 90}, 50, 30);
    EXPECT_EQ(wide.points.size(), 1u + 3 * 6);
    EXPECT_EQ(PointText(std::span(wide.points).first(7)), "10,0 4,0 0,7 0,15 0,35 0,55 0,75");

    // A second run is joined to the first by a straight segment.
    const POINT leg[] = {{0, 9}, {3, 9}};
    GeoPolylineBezier(line, leg);
    GeoPolylineBezier(line, leg);
    EXPECT_EQ(PointText(line.points), "0,9 1,9 2,9 3,9 3,9 0,9 0,9 1,9 2,9 3,9");
}

TEST(BoxOutlines, StepUniformlyInLargeBoxes)
{
    // Halved curves show their joints several times over; stepped ones never repeat a point.
    const auto repeats = [](const RECT& box) {
        POINTBUF out;
        GeoFlattenEllipse(out, box, false);
        return std::adjacent_find(out.points.begin(), out.points.end()) != out.points.end();
    };
    EXPECT_TRUE(repeats({0, 0, 256, 256}));
    EXPECT_FALSE(repeats({0, 0, 257, 10}));

    POINTBUF flat;
    GeoFlattenEllipse(flat, {5, 7, 5, 20}, false);
    EXPECT_EQ(PointText(flat.points), "5,7 5,20 5,7");
}

TEST(ArcOutlines, KnownArcs)
{
    const RECT box{0, 0, 100, 100};
    const POINT right{100, 50}, top{50, 0};
    EXPECT_EQ(PointText(MakeArc({box, right, top})), "100,50 100,22 78,0 50,0");
    EXPECT_EQ(PointText(MakeArc({.box = box, .start = right, .end = top, .clockwise = true})),
              "100,50 100,78 78,100 50,100 22,100 0,78 0,50 0,22 22,0 50,0");
    EXPECT_EQ(
        PointText(MakeArc({.box = box, .start = right, .end = top, .closed = true, .pie = true})),
        "100,50 100,22 78,0 50,0 50,16 50,33 50,50 66,50 83,50 100,50");
    EXPECT_EQ(MakeArc({box, right, right}).size(), 13u);
    EXPECT_EQ(MakeArc({box, right, {70, 50}}).size(), 13u) << "two points on one ray";

    // Appended to a path, an arc takes the place after the joint and leaves the rest alone.
    for (const bool clockwise : {false, true}) {
        POINTBUF path{{{{0, 0}, {0, 0}, right, right}}};
        const ARCREC quarter{.box = box, .start = right, .end = top, .clockwise = clockwise};
        GeoArcBezier(path, quarter);
        const std::vector<POINT> arc = MakeArc(quarter);
        ASSERT_EQ(path.points.size(), 3 + arc.size());
        EXPECT_EQ(PointText(std::span(path.points).first(3)), "0,0 0,0 100,50");
        EXPECT_EQ(PointText(std::span(path.points).last(arc.size())), PointText(arc));
    }
}

// A wide line would take the least stray of their control points for a direction.
TEST(ArcOutlines, ShortOnesAreStraightAtEveryAngle)
{
    const RECT box{0, 0, 200'000, 200'000};
    const auto ray = [](double degrees) {
        return POINT{int32_t(std::lround(1e5 + 1e5 * std::cos(degrees * kPi / 180))),
                     int32_t(std::lround(1e5 - 1e5 * std::sin(degrees * kPi / 180)))};
    };
    for (int from = 0; from < 360; from += 7) {
        const std::vector<POINT> arc = MakeArc({box, ray(from), ray(from + 6)});
        for (size_t i = 0; i + 3 < arc.size(); i += 3) {
            EXPECT_EQ(arc[i + 1], arc[i]) << from;
            EXPECT_EQ(arc[i + 2], arc[i + 3]) << from;
        }
    }
}

// Every arc follows its ellipse from the first ray to the second, also where a ray passes an axis
// by less than a tenth of a degree, and where the centre lies between two units.
TEST(ArcOutlines, FollowTheirEllipse)
{
    const double angles[] = {0,   0.02,   0.5, 10.1, 30,     40.3, 89.97,  90,  90.03,
                             135, 179.96, 180, 200,  269.98, 270,  270.04, 300, 359.98};
    for (const RECT& box : {RECT{0, 0, 10000, 10000}, RECT{-5001, 30, 4000, 3031}}) {
        const double cx = (box.left + box.right) / 2, cy = (box.top + box.bottom) / 2;
        const double rx = (box.right - box.left) / 2.0, ry = (box.bottom - box.top) / 2.0;
        const auto ray = [&](double angle) {
            return POINT{int32_t(std::lround(cx + 1e6 * std::cos(angle * kPi / 180) * rx / ry)),
                         int32_t(std::lround(cy - 1e6 * std::sin(angle * kPi / 180)))};
        };
        for (const double from : angles) {
            for (const double to : angles) {
                if (from == to) continue;
                const std::vector<POINT> arc = MakeArc({box, ray(from), ray(to)});
                ASSERT_EQ(arc.size() % 3, 1u);
                const double span = std::fmod(to - from + 360, 360);
                double turned = 0;
                double last = from;
                for (size_t i = 0; i + 3 < arc.size(); i += 3) {
                    for (double t = 0; t <= 1; t += 0.125) {
                        const DPOINT at = GeoBezierPointAtD(t, std::span(arc).subspan(i, 4));
                        const double x = (at.x - cx) / rx, y = (cy - at.y) / ry;
                        ASSERT_NEAR(std::hypot(x, y), 1, 0.006)
                            << from << " to " << to << ": " << PointText(arc);
                        const double angle = std::atan2(y, x) * 180 / kPi;
                        turned += std::remainder(angle - last, 360);
                        last = angle;
                    }
                }
                ASSERT_NEAR(turned, span, 0.3) << from << " to " << to << ": " << PointText(arc);
            }
        }
    }
}

// The ends of steps would lie beside the line, and slices that touch would show the ground.
TEST(ArcOutlines, FlattenedSlicesHaveWholeSides)
{
    const ARCREC slice{.box = {0, 0, 2000, 2000},
                       .start = {1900, 700},
                       .end = {300, 100},
                       .closed = true,
                       .pie = true};
    for (const bool uniform : {false, true}) {
        POINTBUF flat;
        GeoFlattenArc(flat, slice, uniform);
        const auto centre = std::ranges::find(flat.points, POINT{1000, 1000});
        ASSERT_EQ(flat.points.end() - centre, 2);
        EXPECT_EQ(flat.points.back(), flat.points.front());
        EXPECT_GT(std::hypot(centre[-1].x - 1000, centre[-1].y - 1000), 990);
    }
}

TEST(ArcOutlines, FlattenedClockwiseIsTheReverse)
{
    const RECT box{0, 0, 200, 120};
    POINTBUF forward, backward{{{{1, 1}}}};
    GeoFlattenArc(forward, {box, {10, 10}, {190, 15}}, false);
    GeoFlattenArc(backward, {.box = box, .start = {190, 15}, .end = {10, 10}, .clockwise = true},
                  false);
    std::reverse(forward.points.begin(), forward.points.end());
    EXPECT_EQ(PointText(std::span(backward.points).subspan(1)), PointText(forward.points));

    // Behind a line that goes on as the arc would begin the other way round.
    POINTBUF path{{{{-50, 60}, {0, 60}}}}, arc;
    const ARCREC half{.box = box, .start = {0, 60}, .end = {200, 60}, .clockwise = true};
    GeoFlattenArc(path, half, false);
    GeoFlattenArc(arc, half, false);
    EXPECT_EQ(PointText(path.points), "-50,60 " + PointText(arc.points));
}
