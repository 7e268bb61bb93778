// Shapes and lists of them: what becomes of them when they are transformed, converted, hit and
// stored.
#include "geometry/memory_stream.h"
#include "geometry/point_text.h"
#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_conversion.h"
#include "geometry/shapes/shape_hit_test.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/shapes/shape_record.h"
#include "geometry/transforms/affine_matrix.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace
{

using Points = std::vector<POINT>;

constexpr RECT kBox{0, 0, 1000, 600};

// One of each kind, all within kBox.
SHAPELIST MakeAllKinds()
{
    // Four points fit one cubic segment, so the same set serves the Bezier as well as the polyline
    // and the splines. The order of the list matters: the test of the stored form takes index 2
    // for the curve and index 3 for the ellipse.
    const Points points{{0, 0}, {0, 600}, {500, 600}, {1000, 0}};
    return {{ShapeInitArc({.box = kBox, .start = {1000, 300}, .end = {500, 0}, .clockwise = true}),
             ShapeInitPoints(SHAPE_BEZIER, points, false, 3),
             ShapeInitPoints(SHAPE_CURVE, points, false), ShapeInitBox(SHAPE_ELLIPSE, kBox),
             ShapeInitPoints(SHAPE_POLYLINE, points, false),
             ShapeInitSpline(SHAPE_BSPLINE, points, false, 5, 0), ShapeInitBox(SHAPE_RECT, kBox),
             ShapeInitRoundRect(kBox, {100, 50})}};
}

// Starts from the empty rectangle, so a shape of unknown kind, which adds nothing to the box, can
// be told by getting kEmptyRect back.
RECT GetBounds(const SHAPEREC& shape)
{
    RECT bounds = kEmptyRect;
    ShapeGetBounds(shape, bounds);
    return bounds;
}

// Judges two boxes by the edge that is furthest off, so one tolerance holds for the four sides.
// The differences are taken in 32 bits, which limits it to boxes of moderate size.
int32_t LargestDifference(const RECT& a, const RECT& b)
{
    return std::max({std::abs(a.left - b.left), std::abs(a.top - b.top),
                     std::abs(a.right - b.right), std::abs(a.bottom - b.bottom)});
}

// Positive angles turn counterclockwise on the page, where y grows downward: 90 degrees take 1,0
// to 0,-1.
AFFINEMATRIX Rotation(double degrees)
{
    const double c = std::cos(degrees * 0.0174532925199), s = std::sin(degrees * 0.0174532925199);
    return {c, -s, s, c, 0, 0};
}

} // namespace

// Whatever way a shape takes to its polyline, the same figure comes out.
TEST(Shapes, KeepTheirFigureThroughConversions)
{
    // The loop may run over a member of the temporary list, because binding the member keeps the
    // whole list alive until the loop ends.
    for (const SHAPEREC& shape : MakeAllKinds().shapes) {
        const RECT bounds = GetBounds(shape);
        // The conversions change a shape in place, hence a copy for each way.
        SHAPEREC bezier = shape, flat = shape, normal = shape, turned = shape;
        ASSERT_TRUE(ShapeToBezier(bezier) && ShapeFlatten(flat) && ShapeNormalize(normal));
        EXPECT_EQ(bezier.kind, SHAPE_BEZIER);
        // One start point and three more for each segment.
        EXPECT_EQ(bezier.points.size() % 3, 1u);
        EXPECT_EQ(flat.kind, SHAPE_POLYLINE);
        EXPECT_FALSE(normal.points.empty());
        // A box cannot hold a slant of 30 degrees, so the turned shape must have points, also
        // where it began as a rectangle or an ellipse. The kind may have changed after turning
        // back, so the comparison goes by bounds, with 12 units for roundings.
        ShapeTransform(turned, Rotation(30));
        EXPECT_FALSE(turned.points.empty());
        ShapeTransform(turned, Rotation(-30));
        for (const SHAPEREC& other : {bezier, flat, normal, turned}) {
            EXPECT_LE(LargestDifference(GetBounds(other), bounds), 12) << shape.kind;
            EXPECT_EQ(other.closed, shape.closed) << shape.kind;
        }
    }

    SHAPEREC straight = ShapeInitPoints(SHAPE_BEZIER, Points{{0, 0}, {0, 0}, {30, 30}, {30, 30}},
                                        false, 2000); // a degree that only a file can hold
    // The expected result is a single cubic straight from the first point to the last, with its
    // handles at the thirds of 30.
    EXPECT_TRUE(ShapeToBezier(straight));
    EXPECT_EQ(PointText(straight.points), "0,0 10,10 20,20 30,30");

    SHAPEREC unknown = ShapeInitPoints(SHAPEKIND(9), Points{{1, 1}, {2, 2}}, false);
    // As the three calls fail, none is skipped by the short circuit. The shape keeps its points,
    // also through ShapeTransform.
    EXPECT_FALSE(ShapeToBezier(unknown) || ShapeFlatten(unknown) || ShapeNormalize(unknown));
    ShapeTransform(unknown, Rotation(30));
    EXPECT_EQ(PointText(unknown.points), "1,1 2,2");
    EXPECT_EQ(GetBounds(unknown), kEmptyRect);
}

TEST(Shapes, StayBoxesAsLongAsTheirAxesDo)
{
    const AFFINEMATRIX mirror(-1, 0, 0, 1, 0, 0), halfTurn(-1, 0, 0, -1, 0, 0);
    SHAPEREC rect = ShapeInitBox(SHAPE_RECT, {10, 10, 30, 20});
    // The mirrored x values run from -10 to -30; the box must come back with the smaller one on
    // its left.
    ShapeTransform(rect, mirror);
    EXPECT_EQ(rect.kind, SHAPE_RECT);
    EXPECT_EQ(RectText(rect.box), "-30,10 -10,20");

    SHAPEREC rounded = ShapeInitRoundRect({0, 0, 100, 100}, {10, 20});
    // The corner height of 20 shrinks to 0.2 and rounds to nothing, and a corner without extent in
    // one direction is no corner. ShapeInitRoundRect decides likewise for a width of 0.
    ShapeTransform(rounded, {-2, 0, 0, 0.01, 0, 0});
    EXPECT_EQ(rounded.kind, SHAPE_RECT) << "corners without height";
    EXPECT_EQ(ShapeInitRoundRect({0, 0, 9, 9}, {0, 20}).kind, SHAPE_RECT);

    // Both ends lie far outside the box and stand for rays from its centre. They are brought to
    // the outline, so 900,50 becomes 100,50 and, mirrored, -100,50. A mirror reverses the way
    // round; a half turn does not.
    const SHAPEREC arc =
        ShapeInitArc({.box = {0, 0, 100, 100}, .start = {900, 50}, .end = {50, -900}, .pie = true});
    SHAPEREC mirrored = arc, turned = arc, tiny = arc;
    ShapeTransform(mirrored, mirror);
    EXPECT_TRUE(mirrored.clockwise);
    EXPECT_EQ(mirrored.arcStart, (POINT{-100, 50}));
    EXPECT_EQ(mirrored.arcEnd, (POINT{-50, 0}));
    ShapeTransform(turned, halfTurn);
    EXPECT_FALSE(turned.clockwise);
    // At 2 units across nothing round is left: the quarter becomes its start 502,1, its end 501,0
    // and its centre 501,1. The centre is then an ordinary point, so the pie flag goes.
    ShapeTransform(tiny, {0.02, 0, 0, 0.02, 500, 0});
    EXPECT_EQ(tiny.kind, SHAPE_POLYLINE);
    EXPECT_EQ(PointText(tiny.points), "502,1 501,0 501,1");
    EXPECT_FALSE(tiny.pie);
    // The ends are about 100 units apart, one after scaling. Unlike the tiny sector this piece
    // belongs to a box that is still 100 units wide, so it must stay an arc, with or without the
    // sides of a slice.
    for (const bool isSlice : {true, false}) {
        SHAPEREC thin = ShapeInitArc({.box = {0, 0, 10000, 10000},
                                      .start = {10000, 5000},
                                      .end = {9999, 4900},
                                      .pie = isSlice});
        ShapeTransform(thin, {0.01, 0, 0, 0.01, 0, 0});
        EXPECT_EQ(thin.kind, SHAPE_ARC) << "it ends where its neighbours do";
    }
    SHAPEREC narrow = ShapeInitArc({.box = {5850, 1470, 5980, 2980},
                                    .start = {5952, 2815},
                                    .end = {5935, 2927},
                                    .closed = true,
                                    .clockwise = true});
    // The ends land near 60,28 and 59,29 in a box hardly more than one unit wide. Rounding could
    // put them in the opposite order around the centre, and the short piece would then grow to
    // nearly the whole outline.
    ShapeTransform(narrow, {0.01, 0, 0, 0.01, 0, 0});
    EXPECT_EQ(RectText(GetBounds(narrow)), "59,28 60,29") << "it might turn the other way";

    // The sines of quarter turns are slightly off.
    for (const SHAPEREC& shape :
         {rect, ShapeInitBox(SHAPE_ELLIPSE, rect.box), ShapeInitRoundRect(rect.box, {4, 2}), arc}) {
        // Four turns must give exactly the old box and corner, so the tiny error of the sines may
        // neither change the kind nor push an edge outward. The turn by -90 makes x out of -y,
        // which is why the old top, negated, becomes the right edge.
        SHAPEREC quarter = shape;
        for (int turn = 0; turn < 4; ++turn)
            ShapeTransform(quarter, Rotation(90));
        EXPECT_EQ(quarter.kind, shape.kind);
        EXPECT_EQ(RectText(quarter.box), RectText(shape.box));
        EXPECT_EQ(quarter.corner, shape.corner);
        ShapeTransform(quarter, Rotation(-90));
        EXPECT_EQ(quarter.clockwise, shape.clockwise);
        EXPECT_EQ(quarter.box.right, -shape.box.top);
    }

    // A ring with a narrow gap stays a ring when the gap closes.
    SHAPEREC ring = ShapeInitArc({{0, 0, 10000, 10000}, {10000, 4990}, {10000, 5000}});
    // The gap of 10 units shrinks to 0.1 and both ends meet at 100,50. Equal ends must mean the
    // full turn here, not an arc of no length.
    ShapeTransform(ring, {0.01, 0, 0, 0.01, 0, 0});
    EXPECT_EQ(RectText(GetBounds(ring)), "0,0 100,100");

    // Flat arcs end in their places, however few rows are left of them.
    SHAPEREC flat = ShapeInitArc({{0, 0, 10000, 300}, {8830, 54}, {3290, 9}});
    // The box becomes 100 by 3 units. The ends are expected at the rounded places of 88.3,0.54 and
    // 32.9,0.09, which are 88,1 and 33,0.
    ShapeTransform(flat, {0.01, 0, 0, 0.01, 0, 0});
    EXPECT_EQ(RectText(GetBounds(flat)), "33,0 88,1");

    // Halves of threads stay halves, also when they are enlarged for a wide line.
    const std::pair<int32_t, bool> threads[] = {{10, false}, {60, false}, {60, true}};
    // Heights of 10 and 60 shrink to 0.1 and 0.6, so the first thread loses its height while the
    // others round to one unit.
    for (const auto& [height, isClosed] : threads) {
        SHAPEREC half = ShapeInitArc({.box = {0, 0, 8000, height},
                                      .start = {4000, 0},
                                      .end = {4000, height},
                                      .closed = isClosed});
        ShapeTransform(half, {0.01, 0, 0, 0.01, 0, 0});
        // From top to bottom against the clock is the left half: 0 to 40 after the first step and
        // 0 to 40000 now. A half that had turned into the whole thread would reach 80000.
        ShapeTransform(half, {1000, 0, 0, 1000, 0, 0});
        const RECT bounds = GetBounds(half);
        EXPECT_TRUE(bounds.left == 0 && bounds.right == 40000)
            << height << ": " << RectText(bounds);
    }
}

TEST(Shapes, StayEquallyRoundWhereverTheyLie)
{
    constexpr double scale = 0.00378; // to 4.5 pixels
    for (int32_t place = 0; place < 20; ++place) {
        // The steps of 977 and 1409 units are 3.69 and 5.33 pixels, so the edges meet the pixel
        // grid at changing fractions. Diameters of 1190 to 1192 give 4.498 to 4.506 pixels, on
        // both sides of 4.5, and still have to come out as 5.
        const int32_t x = place * 977, y = place * 1409, dotSize = 1190 + place % 3;
        for (const int angle : {0, 30, 90}) {
            SHAPEREC dot = ShapeInitBox(SHAPE_ELLIPSE, {x, y, x + dotSize, y + dotSize});
            AFFINEMATRIX matrix = Rotation(angle);
            // Turning and even scaling can be exchanged, so the result does not hang on which of
            // them acts first.
            XformConcat(matrix, {scale, 0, 0, scale, 0, 0});
            ShapeTransform(dot, matrix);
            EXPECT_EQ(dot.kind, SHAPE_ELLIPSE);
            const SIZE extent = GeoRectExtent(dot.box);
            EXPECT_TRUE(extent.cx == 5 && extent.cy == 5) << place << ", " << angle;
        }
        // The sides of slices stay level and upright: they end where devices have the centre.
        const int32_t size = 41998 + place % 2, half = size / 2, away = place % 3 * 2000000;
        // With a size of 41999 the half is still 20999, so the rays then miss the true centre by
        // half a unit. The offset puts their outer ends up to 4000000 units away from the box.
        SHAPEREC slice = ShapeInitArc({.box = {x, y, x + size, y + size},
                                       .start = {x + size + away, y + half},
                                       .end = {x + half, y - away},
                                       .pie = true});
        ShapeTransform(slice, {scale, 0, 0, scale, 0, 0});
        const RECT& box = slice.box;
        // The centre row is rounded up: a box from 0 to 159 has it at 80.
        EXPECT_EQ(slice.arcStart.y, (box.top + box.bottom + 1) / 2) << place;
        EXPECT_EQ(slice.arcEnd.x, (box.left + box.right + 1) / 2) << place;
        // Open arcs end where the lines do that go on there, and have their edges.
        SHAPEREC corner = ShapeInitArc({.box = {x, y, x + size, y + size},
                                        .start = {x + size, y + half},
                                        .end = {x + half, y}});
        // Taken before the transform changes the arc in place. Mapped as bare points they show
        // where a line that joins the arc would end.
        POINT lineEnds[] = {corner.arcStart, corner.arcEnd};
        XformTransformPoints({scale, 0, 0, scale, 0, 0}, lineEnds);
        ShapeTransform(corner, {scale, 0, 0, scale, 0, 0});
        EXPECT_EQ(corner.arcStart.y, lineEnds[0].y) << place;
        EXPECT_EQ(corner.arcEnd.x, lineEnds[1].x) << place;
        EXPECT_EQ(corner.box.right, lineEnds[0].x) << place;
        EXPECT_EQ(corner.box.top, lineEnds[1].y) << place;
        // From bottom to top against the clock this one passes the right side without ending
        // there, yet its box must have the same right edge as the corner above.
        SHAPEREC bow = ShapeInitArc({.box = {x, y, x + size, y + size},
                                     .start = {x + half, y + size},
                                     .end = {x + half, y}});
        ShapeTransform(bow, {scale, 0, 0, scale, 0, 0});
        EXPECT_EQ(bow.box.top, lineEnds[1].y) << place;
        EXPECT_EQ(bow.box.right, lineEnds[0].x) << place;
    }
}

TEST(Shapes, TakeTheirOwnPoints)
{
    SHAPEREC shape = ShapeInitPoints(SHAPE_POLYLINE, Points{{1, 1}, {2, 5}, {2, 9}}, true);
    // Set by hand to see that the setters leave it alone.
    shape.groupStart = 1;
    // The shape is handed its own points. A setter that emptied the target before copying would
    // lose them, and with subspan(1) the source even starts one point behind the target.
    ShapeSetSpline(shape, shape.points, false, 0, 0);
    ShapeSetBezier(shape, std::span<const POINT>(shape.points).subspan(1), false, 3);
    EXPECT_EQ(PointText(shape.points), "2,5 2,9");
    EXPECT_EQ(shape.groupStart, 1u);
    // The refused count of 2 leaves the shape without points, not with the old ones.
    EXPECT_FALSE(ShapeSetRotatedPoints(shape, shape.points, {0, 0}, 2, true));
    EXPECT_TRUE(shape.points.empty());
}

TEST(Shapes, AreHitInsideOrOnTheirOutline)
{
    const SHAPEREC ellipse = ShapeInitBox(SHAPE_ELLIPSE, {0, 0, 100, 100});
    const struct {
        POINT point;
        // The tolerance uses the full unsigned range: 4000000000 is beyond a signed 32-bit number
        // and must not turn negative on the way.
        uint32_t mode, tolerance;
        bool hit;
    } cases[] = {
        {{103, 50}, SHAPEHIT_BOUNDS, 3, true},       {{103, 50}, SHAPEHIT_BOUNDS, 2, false},
        {{3, 3}, SHAPEHIT_BOUNDS, 0, true},          {{3, 3}, SHAPEHIT_AREA, 0, false},
        {{50, 50}, SHAPEHIT_AREA, 0, true},          {{50, 50}, SHAPEHIT_OUTLINE, 20, false},
        {{50, 98}, SHAPEHIT_OUTLINE, 3, true},       {{50, 50}, 3, 20, false},
        {{50, 50}, SHAPEHIT_AREA, 4000000000, true},
    };
    // A list of one shape must answer exactly as the shape does. The bare mode 3 hits nothing even
    // at the centre, where the area mode does.
    for (const auto& c : cases) {
        SHAPEREC shape = ellipse;
        SHAPELIST list = ShapeListInitSingle(ellipse);
        EXPECT_EQ(ShapeHitTest(shape, c.point, c.mode, false, c.tolerance), c.hit)
            << c.point.x << ',' << c.point.y << " mode " << c.mode;
        EXPECT_EQ(ShapeListHitTest(list, c.point, c.mode, false, c.tolerance), c.hit)
            << c.point.x << ',' << c.point.y << " mode " << c.mode;
    }

    // Two overlapping squares: the hole in the middle is filled only when outlines wind.
    SHAPELIST squares{
        {ShapeInitBox(SHAPE_RECT, {0, 0, 60, 60}), ShapeInitBox(SHAPE_RECT, {20, 20, 80, 80})}};
    // 40,40 lies in both squares. Counted alternately the two outlines cancel; counted by winding
    // they add up.
    EXPECT_FALSE(ShapeListHitTest(squares, {40, 40}, SHAPEHIT_AREA, false, 0));
    EXPECT_TRUE(ShapeListHitTest(squares, {40, 40}, SHAPEHIT_AREA, true, 0));

    // As large as coordinates go: nobody waits until all of it has been walked.
    SHAPEREC vast = ShapeInitPoints(
        SHAPE_POLYLINE, Points{{INT32_MIN, INT32_MIN}, {INT32_MAX, INT32_MAX}, {INT32_MIN, 0}},
        true);
    // The long edge follows x = y over the full 32-bit range, so its extent needs more than 32
    // bits. 7,9 is off that edge but inside the triangle, which lies where y is greater than x;
    // 9,7 is outside.
    EXPECT_TRUE(ShapeHitTest(vast, {7, 7}, SHAPEHIT_OUTLINE, false, 0));
    EXPECT_FALSE(ShapeHitTest(vast, {7, 9}, SHAPEHIT_OUTLINE, false, 0));
    EXPECT_TRUE(ShapeHitTest(vast, {7, 9}, SHAPEHIT_AREA, false, 0));
    EXPECT_FALSE(ShapeHitTest(vast, {9, 7}, SHAPEHIT_AREA, false, 0));
}

TEST(Shapes, ScanTheClosingEdgeOfCurvesOnly)
{
    const Points angle{{0, 0}, {20, 0}, {20, 20}};
    const auto countDiagonal = [](const SHAPEREC& shape) {
        int count = 0;
        // The comma expression adds 1 for a pixel with x equal to y and then returns true, which
        // keeps the scan going.
        ShapeScanPixels(shape, [&](int32_t x, int32_t y) { return count += x == y, true; });
        return count;
    };
    // The diagonal is the closing side from 20,20 to 0,0. Of the polyline just these two corners
    // lie on it; the Bezier run of degree 1 gets its closing side scanned, which makes at least 21
    // pixels.
    EXPECT_EQ(countDiagonal(ShapeInitPoints(SHAPE_POLYLINE, angle, true)), 2);
    EXPECT_GT(countDiagonal(ShapeInitPoints(SHAPE_BEZIER, angle, true, 1)), 20);
}

TEST(ShapeLists, TellWhatTheyHold)
{
    const Points line{{0, 0}, {10, 0}};
    const SHAPEREC open = ShapeInitPoints(SHAPE_POLYLINE, line, false);
    const SHAPEREC ellipse = ShapeInitBox(SHAPE_ELLIPSE, kBox);
    const SHAPELIST none, round{{ellipse}}, mixed{{ellipse, open}};
    // Neither an empty list nor a single open line can be filled, but two open lines together can.
    EXPECT_FALSE(ShapeListIsFillable(none) || ShapeListIsFillable(ShapeListInitSingle(open)));
    EXPECT_TRUE(ShapeListIsFillable(round) && ShapeListIsFillable({{open, open}}));
    EXPECT_TRUE(ShapeListHasNoStraight(none) && ShapeListHasNoStraight(round));
    EXPECT_FALSE(ShapeListHasNoStraight(mixed));
    EXPECT_EQ(ShapeListGetLineEnds(mixed).last, line[1]);
    EXPECT_EQ(ShapeListGetLineEnds(round).startDirection, LINEENDS::kNone);

    const SHAPEREC bezier = ShapeInitPoints(SHAPE_BEZIER, line, false, 3);
    SHAPELIST list{{bezier, ellipse, bezier}};
    // False does not mean untouched: the first shape has become a polyline while the last is still
    // a Bezier.
    EXPECT_FALSE(ShapeListFlattenBeziers(list, 1, false, false));
    EXPECT_EQ(list.shapes[0].kind, SHAPE_POLYLINE);
    EXPECT_EQ(list.shapes[2].kind, SHAPE_BEZIER);

    POLYLIST polygons;
    ASSERT_TRUE(ShapeListToPolygons(mixed, polygons));
    ASSERT_EQ(polygons.polygons.size(), 2u);
    EXPECT_EQ(PointText(polygons.polygons[1].points), "0,0 10,0");
}

TEST(ShapeLists, SurviveTheirStoredForm)
{
    SHAPELIST list = MakeAllKinds();
    list.shapes[2].splineMode = 3;
    MemoryStream stream;
    ASSERT_TRUE(ShapeListWrite(list, stream));
    // The size computed from the list must match the bytes written. Writing does not move the
    // reading position, so ShapeListRead can start at the first byte without a rewind.
    EXPECT_EQ(stream.bytes.size(), ShapeListStreamSize(list));
    EXPECT_EQ(ShapeStreamSize(list.shapes[3]), 54u);

    SHAPELIST read;
    ASSERT_TRUE(ShapeListRead(read, stream));
    ASSERT_EQ(read.shapes.size(), list.shapes.size());
    for (size_t i = 0; i < list.shapes.size(); ++i) {
        const SHAPEREC &a = list.shapes[i], &b = read.shapes[i];
        EXPECT_EQ(PointText(a.points), PointText(b.points));
        EXPECT_TRUE(a.kind == b.kind && a.closed == b.closed && a.splineMode == b.splineMode &&
                    a.degree == b.degree && a.splineParameter == b.splineParameter &&
                    a.pie == b.pie && a.box == b.box && a.corner == b.corner &&
                    a.arcStart == b.arcStart && a.arcEnd == b.arcEnd)
            << i;
    }

    // The first reading has moved the position, so it has to go back before the shortened bytes
    // are tried.
    stream.position = 0;
    stream.bytes.resize(stream.bytes.size() - 60); // ends in the middle of the last rectangles
    read.shapes.clear();
    EXPECT_FALSE(ShapeListRead(read, stream));

    SHAPELIST large{{ShapeInitPoints(SHAPE_POLYLINE, Points(65536), false)}};
    MemoryStream empty;
    // 65536 points are one more than a 16-bit count can hold. The refusal must come before the
    // first byte, or a broken record would stay in the stream.
    EXPECT_FALSE(ShapeWrite(large.shapes[0], empty));
    EXPECT_TRUE(empty.bytes.empty()) << "more points than the stored count can name";
}

TEST(ShapeLists, BecomeSmoothAgainAfterAWarp)
{
    SHAPELIST list{{ShapeInitBox(SHAPE_ELLIPSE, {0, 0, 20000, 20000})}};
    ASSERT_TRUE(ShapeListFlatten(list));
    const size_t flatPoints = list.shapes[0].points.size();
    list.shapes[0].groupStart = 1;
    ShapeListRefit(list, 10, 100);
    EXPECT_EQ(list.shapes[0].kind, SHAPE_BEZIER);
    EXPECT_EQ(list.shapes[0].groupStart, 1u);
    EXPECT_LT(list.shapes[0].points.size(), flatPoints / 2);
    EXPECT_LE(LargestDifference(GetBounds(list.shapes[0]), {0, 0, 20000, 20000}), 100);
}

// A list is scanned and converted as its shapes are, one after the other.
TEST(ShapeLists, DoWhatTheirShapesDo)
{
    const SHAPELIST list{{ShapeInitBox(SHAPE_ELLIPSE, {0, 0, 40, 30}),
                          ShapeInitBox(SHAPE_RECT, {100, 0, 120, 10}),
                          ShapeInitRoundRect({0, 100, 60, 140}, {10, 10})}};
    std::string rects, pixels, listPixels, outlines;
    // The returned lambda refers to the caller's string itself and so stays valid after note has
    // returned. True asks the scan to go on; the semicolon behind each item is what gets counted
    // later.
    const auto note = [](std::string& text) {
        return [&text](const auto& box) {
            text += RectText(box) + ";";
            return true;
        };
    };
    const auto notePixel = [](std::string& text) {
        return [&text](int32_t x, int32_t y) {
            text += std::to_string(x) + "," + std::to_string(y) + ";";
            return true;
        };
    };
    const auto noteOutline = [](std::string& text) {
        return [&text](std::span<const POINT> points) {
            text += PointText(points) + ";";
            return true;
        };
    };
    size_t runs = 0, listRuns = 0;
    const auto countRun = [](size_t& count) {
        // Counts and, since the new count is greater than zero, asks for the next run at the same
        // time.
        return [&count](int32_t, int32_t, int32_t, bool) { return ++count > 0; };
    };
    RECT coarse = kEmptyRect, exact = kEmptyRect;
    for (const SHAPEREC& shape : list.shapes) { // they lie apart
        EXPECT_TRUE(ShapeScanRects(shape, note(rects), false, true));
        EXPECT_TRUE(ShapeScanPixels(shape, notePixel(pixels)));
        EXPECT_TRUE(ShapeScanOutlines(shape, noteOutline(outlines), false, true));
        EXPECT_TRUE(ShapeScanRuns(shape, countRun(runs)));
    }
    // Pixels must agree in their order too; runs, rectangles and outlines are compared by number.
    EXPECT_TRUE(ShapeListScanPixels(list, notePixel(listPixels)));
    EXPECT_EQ(listPixels, pixels);
    EXPECT_TRUE(ShapeListScanRuns(list, countRun(listRuns)));
    EXPECT_EQ(listRuns, runs);
    EXPECT_GT(runs, 9u);
    std::string listRects, listOutlines;
    EXPECT_TRUE(ShapeListScanRects(list, note(listRects), false, true));
    EXPECT_TRUE(ShapeListScanOutlines(list, noteOutline(listOutlines), false, true));
    EXPECT_EQ(std::ranges::count(listRects, ';'), std::ranges::count(rects, ';'));
    EXPECT_EQ(std::ranges::count(listOutlines, ';'), std::ranges::count(outlines, ';'));
    ShapeListGetBounds(list, exact);
    ShapeListGetCoarseBounds(list, coarse);
    // The right edge comes from the rectangle and the bottom from the rounded one.
    EXPECT_EQ(RectText(exact), "0,0 120,140");
    EXPECT_EQ(RectText(coarse), RectText(exact));

    SHAPELIST curves = list, points = list, taken{{list.shapes[0]}};
    EXPECT_TRUE(ShapeListToBezier(curves) && ShapeListNormalize(points));
    for (size_t i = 0; i < list.shapes.size(); ++i) {
        SHAPEREC curve = list.shapes[i], normal = list.shapes[i];
        EXPECT_TRUE(ShapeToBezier(curve) && ShapeNormalize(normal));
        EXPECT_EQ(PointText(curves.shapes[i].points), PointText(curve.points)) << i;
        EXPECT_EQ(PointText(points.shapes[i].points), PointText(normal.points)) << i;
    }
    // The three converted shapes join the one already there and the source is emptied, so the
    // comparisons with curves have to come first.
    ShapeListTakeAll(taken, curves);
    EXPECT_EQ(taken.shapes.size(), 4u);
    EXPECT_TRUE(curves.shapes.empty());

    SHAPEREC set;
    ShapeSetPolyline(set, Points{{1, 2}, {3, 4}}, true);
    EXPECT_TRUE(set.kind == SHAPE_POLYLINE && set.closed && PointText(set.points) == "1,2 3,4");
    // Works on a used record and must overwrite the kind and the closed flag that the first setter
    // left.
    ShapeSetCurve(set, Points{{5, 6}, {7, 8}}, false, 2);
    EXPECT_TRUE(set.kind == SHAPE_CURVE && !set.closed && set.splineMode == 2);
}
