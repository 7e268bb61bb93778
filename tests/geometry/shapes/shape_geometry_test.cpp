// Line ends, exact bounds and the figures made by turning points.
#include "geometry/curves/bezier_flattening.h"
#include "geometry/curves/spline_through_points.h"
#include "geometry/point_text.h"
#include "geometry/shapes/curve_bounds.h"
#include "geometry/shapes/line_ends.h"
#include "geometry/shapes/radial_figures.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

namespace
{

using Points = std::vector<POINT>;

// Joins both directions and both end points into one string, so that a single comparison covers a
// case and a failure shows the four values together.
std::string EndsText(const LINEENDS& ends)
{
    const POINT points[] = {ends.first, ends.last};
    return std::to_string(ends.startDirection) + ' ' + std::to_string(ends.endDirection) + ' ' +
           PointText(points);
}

} // namespace

TEST(LineEnds, PointOutwardAtBothEnds)
{
    // Directions are tenths of a degree, counted from the right by way of the top of the page.
    // They point away from the figure: the line from 0,0 to 10,0 leaves its start toward 1800 and
    // its end toward 0. Where a control point lies on its end, the next different point gives the
    // direction.
    const RECT box{0, 0, 100, 100};
    const Points peak{{0, 0}, {50, 50}, {100, 0}};
    const struct {
        const char* what;
        LINEENDS ends;
        const char* expected;
    } cases[] = {
        {"nothing", GeoPolylineEnds({}), "65535 -1 0,0 0,0"},
        {"a point", GeoPolylineEnds(Points{{3, 4}}), "1800 0 3,4 3,4"},
        {"a line", GeoPolylineEnds(Points{{0, 0}, {10, 0}}), "1800 0 0,0 10,0"},
        {"an angle", GeoPolylineEnds(Points{{0, 0}, {0, 10}, {10, 10}}), "900 0 0,0 10,10"},
        {"control points on the ends", GeoBezierEnds(Points{{0, 0}, {0, 0}, {0, 10}, {0, 10}}),
         "900 2700 0,0 0,10"},
        {"a spline", GeoBSplineEnds(peak), "1206 614 0,0 100,0"},
        {"a rectangle", GeoRectEnds({0, 0, 20, 10}), "900 1800 0,0 0,0"},
        {"a rounded rectangle", GeoRoundRectEnds({0, 0, 20, 10}, 4, 40), "1800 0 4,5 4,5"},
        {"an arc", GeoArcEnds(box, {100, 50}, {50, 0}, false), "2700 1800 100,50 50,0"},
        {"the same, clockwise", GeoArcEnds(box, {100, 50}, {50, 0}, true), "900 0 100,50 50,0"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(EndsText(c.ends), c.expected) << c.what;

    POINT start{1000, 50}, end{50, 50}; // a ray through the centre has no direction of its own
    // The centre is 50,50, so the start slides along its ray from x = 1000 to the outline at x =
    // 100.
    GeoSnapArcEnds(box, start, end);
    EXPECT_EQ(start, (POINT{100, 50}));
    EXPECT_EQ(end, (POINT{100, 50}));
}

TEST(CurveBounds, AreThoseOfTheCurve)
{
    // At the middle of the first segment y is 3/8 of 100 twice, which makes 75; a box of the
    // control points would reach down to 100.
    const Points arch{{0, 0}, {0, 100}, {100, 100}, {100, 0}, {500, 500}, {500, 500}};
    EXPECT_EQ(RectText(GeoBezierRunBounds(arch)), "0,0 100,75") << "the last points are no segment";
    EXPECT_EQ(GeoBezierRunBounds(Points{{1, 1}}), kEmptyRect);

    std::mt19937 random(7);
    const auto coordinate = [&] { return int32_t(random() % 20001) - 10000; };
    for (int i = 0; i < 300; ++i) {
        Points points(4);
        for (POINT& point : points)
            point = {coordinate(), coordinate()};
        POINTBUF cubic, spline;
        // The 1025 samples include both ends. Cutting the coordinates toward zero can shift them
        // by almost a unit, which the 2 units allowed below absorb.
        for (int t = 0; t <= 1024; ++t) {
            const DPOINT at = GeoBezierPointAtD(t / 1024.0, points);
            cubic.points.push_back({int32_t(at.x), int32_t(at.y)});
        }
        // The repeated first point belongs to the spline; first(4) leaves it out again for the
        // cubic.
        points.push_back(points[0]);
        GeoFlattenSpline(spline, points, true, 0);
        const struct {
            RECT bounds;
            Points& curve;
            int32_t slack;
        } checks[] = {{GeoBezierRunBounds(std::span(points).first(4)), cubic.points, 2},
                      {GeoBSplineBounds(points), spline.points, 20000}};
        for (const auto& check : checks) {
            RECT seen = kEmptyRect;
            for (const POINT& p : check.curve)
                seen = {std::min(seen.left, p.x), std::min(seen.top, p.y),
                        std::max(seen.right, p.x), std::max(seen.bottom, p.y)};
            // Positive where the box reaches beyond the curve. Below -2 it would cut the curve
            // off; the upper limit is tight for the cubic but as wide as the coordinate range for
            // the spline.
            const int32_t excess[] = {seen.left - check.bounds.left, seen.top - check.bounds.top,
                                      check.bounds.right - seen.right,
                                      check.bounds.bottom - seen.bottom};
            for (const int32_t side : excess) {
                ASSERT_GE(side, -2) << PointText(points);
                ASSERT_LE(side, check.slack) << PointText(points);
            }
        }
    }
}

TEST(RadialFigures, TurnInWholeTenths)
{
    POINTBUF heptagon, square, star, line, rotated;
    GeoRegularPolygon(heptagon, {0, 0}, {100000, 0}, 7, false);
    ASSERT_EQ(heptagon.points.size(), 8u);
    EXPECT_EQ(heptagon.points.front(), heptagon.points.back());
    // Seven steps of 514 leave 2 of the 3600 tenths over, so the first two steps take 515, and a
    // last one of 514 leads from 3086 back to the start.
    const int expected[] = {0, 515, 1030, 1544, 2058, 2572, 3086};
    for (size_t i = 0; i < std::size(expected); ++i) {
        // A radian is 572.957795 tenths of a degree. The sign of y is turned because y grows
        // downward, and the radius of 100000 keeps rounded corners well within the 0.5 allowed.
        const double angle = std::atan2(-heptagon.points[i].y, heptagon.points[i].x) * 572.957795;
        EXPECT_NEAR(std::fmod(angle + 3600, 3600), expected[i], 0.5);
    }
    GeoRegularPolygon(square, {10, 10}, {20, 10}, 4, true); // the given point halves an edge
    EXPECT_EQ(PointText(square.points), "20,0 0,0 0,20 20,20 20,0");
    GeoStarPoints(star, {0, 0}, {0, -100}, 5, 40);
    EXPECT_EQ(star.points.size(), 11u);
    GeoStarPoints(line, {5, 5}, {5, 9}, 2, 1);
    EXPECT_EQ(PointText(line.points), "5,5 5,9");

    const Points pattern{{10, 0}, {20, 0}};
    ASSERT_TRUE(GeoRotatedPoints(rotated, pattern, {0, 0}, 4));
    EXPECT_EQ(PointText(rotated.points), "10,0 20,0 0,-10 0,-20 -10,0 -20,0 0,10 0,20 10,0");
    // Emptied first, so that an empty result shows that a refused count adds nothing.
    rotated.points.clear();
    EXPECT_FALSE(GeoRotatedPoints(rotated, pattern, {0, 0}, 2));
    EXPECT_TRUE(rotated.points.empty());
}
