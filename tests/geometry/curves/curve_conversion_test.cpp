// Smooth curves as cubics and as polylines, and cubics fitted to points.
#include "geometry/curves/curve_conversion.h"

#include "geometry/curves/arc_through_points.h"
#include "geometry/curves/bezier_flattening.h"
#include "geometry/curves/curve_fitting.h"
#include "geometry/curves/spline_through_points.h"
#include "geometry/point_text.h"
#include "geometry/points/point_arrays.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace
{

using Points = std::vector<POINT>;

// The control points of its cubics lie at thirds of the legs, and the joint halfway between the
// two beside a corner: 20,20 and 40,20 give 30,20.
const Points kPeak{{0, 0}, {30, 30}, {60, 0}};
// By the same rule its inner joints are 30,20, 60,10 and 90,20, the points that the spline modes
// are checked against.
const Points kWave{{0, 0}, {30, 30}, {60, 0}, {90, 30}, {120, 0}};

bool Contains(const Points& points, POINT point)
{
    return std::find(points.begin(), points.end(), point) != points.end();
}

} // namespace

TEST(SmoothCurves, TouchTheirControlPolygon)
{
    POINTBUF peak;
    GeoSmoothCurveBezier(peak, kPeak);
    EXPECT_EQ(PointText(peak.points), "0,0 10,10 20,20 30,20 40,20 50,10 60,0");

    // The spline mode says which ends are reached; the others stop at the joint next to them.
    const struct {
        // Bit 1 cuts the curve off at its last inner joint, bit 2 lets it begin at the first, and
        // 3 does both.
        uint32_t mode;
        POINT first, last;
    } ends[] = {{0, {0, 0}, {120, 0}},
                {1, {0, 0}, {90, 20}},
                {2, {30, 20}, {120, 0}},
                {3, {30, 20}, {90, 20}}};
    for (const auto& e : ends) {
        POINTBUF curve;
        GeoFlattenSmoothCurve(curve, kWave, false, e.mode);
        EXPECT_EQ(curve.points.front(), e.first) << e.mode;
        EXPECT_EQ(curve.points.back(), e.last) << e.mode;
        // The middle joint belongs to the curve in every mode, so cutting the ends must not
        // disturb it.
        EXPECT_TRUE(Contains(curve.points, {60, 10})) << e.mode;
    }
    // Three points have a single inner joint, so with both ends cut nothing but 30,20 is left.
    POINTBUF dot;
    GeoFlattenSmoothCurve(dot, kPeak, false, 3);
    EXPECT_TRUE(Contains(dot.points, {30, 20}));
    EXPECT_FALSE(Contains(dot.points, {0, 0}));
}

// Here the given points are themselves the joints, unlike those of smooth curves, so they can be
// looked up in the result.
TEST(SplinesThroughPoints, PassThroughEveryPoint)
{
    const Points hat{{0, 0}, {100, 100}, {200, 0}};
    POINTBUF raw;
    GeoFlattenSpline(raw, hat, true, 0);
    EXPECT_EQ(raw.points.size(), 95u);
    // The 95 points are 47 for each leg and one for the end, which puts the middle point at index
    // 47.
    EXPECT_EQ(raw.points[47], (POINT{100, 100}));
    EXPECT_EQ(raw.points.back(), (POINT{200, 0}));
    // Parameter 0 must give back the first point, and -3 shows whether a negative value survives
    // the arithmetic. The temporary vector lives until the end of the full expression, so the
    // pointer holds during the call.
    EXPECT_EQ(GeoParabolaPointOf(std::data(Points{{-3, 0}, {8, 100}, {-7, 200}}), 0).x, -3);
    // The heights 0, 100, 200 grow evenly, so 50 lies halfway between the first two points.
    EXPECT_EQ(GeoParabolaPointOf(std::data(Points{{-3, 0}, {8, 100}, {-7, 200}}), 256).y, 50);

    const Points ring{{0, 0}, {900, 0}, {900, 900}, {0, 900}, {0, 0}};
    POINTBUF closed, open, cubics;
    GeoFlattenSpline(closed, ring, false, 0);
    GeoFlattenSpline(open, ring, false, 3);
    GeoBSplineBezier(cubics, ring, true);
    for (const POINT& point : ring)
        EXPECT_TRUE(Contains(closed.points, point)) << point.x << ',' << point.y;
    // Mode 3 leaves out the first and last leg: the curve runs from the second point to the last
    // but one.
    EXPECT_EQ(open.points.front(), ring[1]);
    EXPECT_EQ(open.points.back(), ring[3]);

    // Moved like this, x is negative throughout and y lies on both sides of zero. Rounding that
    // depended on the sign would give other points after the move back.
    Points scrolled = ring;
    GeoOffsetPoints(scrolled, -1000, -400);
    POINTBUF moved;
    GeoFlattenSpline(moved, scrolled, false, 0);
    GeoOffsetPoints(moved.points, 1000, 400);
    EXPECT_EQ(PointText(moved.points), PointText(closed.points));

    // As cubics it has no corner at its closing point, and needs no closing segment.
    ASSERT_EQ(cubics.points.size(), 3 * ring.size() - 2);
    // The closing point is 0,0, so the control points beside it serve as directions as they stand.
    // The one before is negated to point the way the curve arrives.
    const POINT after = cubics.points[1], before = cubics.points[cubics.points.size() - 2];
    EXPECT_NEAR(std::atan2(after.y, after.x), std::atan2(-before.y, -before.x), 0.1);

    POINTBUF openCubics;
    GeoBSplineBezier(openCubics, kWave, true);
    // Five points that do not close take five cubics, the last leading back to the start: 3 * 5 +
    // 1 = 16 points. The ring needs only four, which makes 13.
    EXPECT_EQ(openCubics.points.size(), 3 * kWave.size() + 1);
    EXPECT_EQ(openCubics.points.back(), kWave[0]);
}

TEST(HighDegrees, BecomeCubicsAlongTheSameCurve)
{
    // The same shape far from the origin shows whether large coordinates cost accuracy.
    for (const int32_t origin : {0, 1000000}) {
        Points points{{0, 0}, {300, 900}, {900, -400}, {1200, 1000}, {1500, 200}, {2000, 0}};
        for (POINT& point : points)
            point.x += origin;
        POINTBUF cubics, flat;
        GeoReduceBezierRun(cubics, points, 6);
        ASSERT_EQ(cubics.points.size(), 13u);
        GeoFlattenBezier(flat, cubics.points, 3, false, false, 1);
        for (double t = 0; t <= 1; t += 0.05) {
            const DPOINT at = GeoBezierPointAtD(t, points);
            double nearest = 1e9;
            // The distance is taken to the points and not to the segments between them, so the
            // limit of 60 has to cover their spacing as well.
            for (const POINT& point : flat.points)
                nearest = std::min(nearest, std::hypot(point.x - at.x, point.y - at.y));
            EXPECT_LT(nearest, 60) << "no point of the polyline near t = " << t;
        }
        // What is left over at the end becomes a segment of its own.
        points.push_back({origin + 2300, 0});
        // Emptied so that the count is of this run alone: the 13 points from before and 3 for one
        // more cubic.
        cubics.points.clear();
        GeoReduceBezierRun(cubics, points, 6);
        EXPECT_EQ(cubics.points.size(), 16u);
    }
}

TEST(CurveFitting, KeepsCornersAndFollowsTheRest)
{
    // Only 100,0 turns. The points at 50 lie within straight runs and must not become joints.
    const Points corner{{0, 0}, {50, 0}, {100, 0}, {100, 50}, {100, 100}};
    const struct {
        const char* what;
        Points points;
        // With 0 each leg becomes a straight cubic of its own; with 10 points may be fitted
        // together.
        uint32_t mode;
        const char* expected;
    } cases[] = {
        {"no points", {}, 10, ""},
        {"straight legs", {{0, 0}, {30, 0}, {30, 30}}, 0, "0,0 10,0 20,0 30,0 30,10 30,20 30,30"},
        {"a corner", corner, 10, "0,0 33,0 67,0 100,0 100,33 100,67 100,100"},
        {"a point twice", {{7, 7}, {7, 7}}, 10, "7,7 7,7 7,7 7,7"},
        {"legs of 10 and 39", {{0, 0}, {10, 0}, {49, 0}}, 10, "0,0 16,0 33,0 49,0"},
        {"legs of 10 and 40", {{0, 0}, {10, 0}, {50, 0}}, 10, "0,0 3,0 6,0 10,0 23,0 36,0 50,0"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(PointText(GeoFitBezier(c.points, c.mode, 800).points), c.expected) << c.what;

    // A traced circle comes back round, closed and without a corner.
    Points circle;
    // 72 steps of 5 degrees make the full turn, and the closing <= repeats the first point, so the
    // input is closed.
    for (int i = 0; i <= 72; ++i)
        circle.push_back({int32_t(std::lround(1000 * std::cos(i * 3.14159265 / 36))),
                          int32_t(std::lround(1000 * std::sin(i * 3.14159265 / 36)))});
    const POINTBUF fitted = GeoFitBezier(circle, 10, 20);
    ASSERT_EQ(fitted.points.size() % 3, 1u);
    // With one point more than a multiple of three, this allows 28 at most: nine cubics for 73
    // traced points.
    EXPECT_LT(fitted.points.size(), 30u);
    EXPECT_EQ(fitted.points.front(), fitted.points.back());
    for (size_t i = 0; i + 3 < fitted.points.size(); i += 3)
        for (double t = 0; t < 1; t += 0.1) {
            const DPOINT at = GeoBezierPointAtD(t, std::span(fitted.points).subspan(i, 4));
            EXPECT_NEAR(std::hypot(at.x, at.y), 1000, 25);
        }
}

TEST(ArcsThroughPoints, TakeTheSideAskedFor)
{
    // 60 and 80 give a radius of 100 about 0,0, so the short way is a quarter circle with control
    // points at 55.
    const POINT start{0, 100}, end{100, 0}, through{60, 80};
    POINTBUF arc, rest, line;
    GeoArcThroughPoints(arc, start, end, through, false, false, false);
    EXPECT_EQ(PointText(arc.points), "0,100 55,100 100,55 100,0");
    GeoArcThroughPoints(rest, start, end, through, true, true, true);
    // Three quarters of the circle take three cubics and the two sides through the centre one
    // each, after the first point.
    ASSERT_EQ(rest.points.size(), 1u + 3 * 3 + 2 * 3);
    EXPECT_EQ(PointText(std::span(rest.points).last(7)), "0,100 0,100 0,0 0,0 0,0 100,0 100,0");
    // The bounds are those of the whole circle, although the arc may cover only a quarter of it.
    EXPECT_EQ(RectText(GeoArcThroughPointsBounds(start, end, through)), "-100,-100 100,100");

    // Three points on one line have no circle through them, so the arc becomes the line from start
    // to end and the bounds shrink to it.
    GeoArcThroughPoints(line, {0, 0}, {90, 90}, {30, 30}, true, false, true);
    EXPECT_EQ(PointText(line.points), "0,0 90,90");
    EXPECT_EQ(RectText(GeoArcThroughPointsBounds({0, 0}, {90, 90}, {30, 30})), "0,0 90,90");
}
