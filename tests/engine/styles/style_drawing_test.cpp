// Styles at work in a render context whose device can only set pixels.
#include "engine/dc_render_context.h"
#include "engine/device/metafile_render_context.h"
#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "engine/styles/stroked_line.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/shapes/shape_record.h"

#include "engine/picture_device.h"
#include "platform/canvas.h"
#include "styles/gradients/gradient_fill.h"
#include "styles/hatches/hatch_fill.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <ranges>

namespace
{

// Strokes and fills shapes with the engine's styles and judges the pixels that come out. Simple
// cases use the fixture's context, whose device keeps its picture as characters; those about exact
// outlines draw on a canvas or a described printer, and one also records and plays a metafile. A
// canvas picture is text with a line break after each row, so pixel (x, y) stands at y * (side +
// 1) + x. The counter below exists before the first test runs and until the program ends, so the
// engine's shared styles can be used throughout.
const CGreStartCounter engine;

class StyleDrawing : public testing::Test
{
protected:
    StyleDrawing() { context.AttachDevice(device); }

    // Wraps one polyline in a list. It is closed unless told otherwise, so a single line has to
    // pass false or it would run back to its start.
    SHAPELIST Polygon(const std::vector<POINT>& points, bool closed = true) const
    {
        return ShapeListInitSingle(ShapeInitPoints(SHAPE_POLYLINE, points, closed));
    }
    // Looks at the whole picture, which nothing wipes between calls in a test, so earlier strokes
    // still count unless a later colour has covered them.
    long Count(char pixel) const
    {
        const std::string picture = device->GetPicture();
        return std::count(picture.begin(), picture.end(), pixel);
    }

    CPictureDevice* const device = new CPictureDevice(40, 40);
    CRenderContext context{RC_DC};
};

} // namespace

TEST_F(StyleDrawing, FillsFollowTheirRule)
{
    // Two squares, one within the other and drawn the same way round.
    const SHAPELIST squares = Polygon({{0, 0},
                                       {20, 0},
                                       {20, 20},
                                       {0, 20},
                                       {0, 0},
                                       {5, 5},
                                       {15, 5},
                                       {15, 15},
                                       {5, 15},
                                       {5, 5},
                                       {0, 0}});
    // The outer square has 20 * 20 = 400 pixels, the inner one 10 * 10 = 100. Points within both
    // are enclosed twice in the same direction: the alternate rule leaves them out and 300 remain,
    // while the winding rule keeps all 400. The two edges between (0, 0) and (5, 5) run to and fro
    // and cancel out.
    CSolidFill red(GreRed), winding(GreGreen, FILLRULE_WINDING);
    // FillShapes is called on the style itself and not by way of the context's current fill, so
    // the device is handed the same style here.
    device->fill = &red;
    EXPECT_TRUE(red.FillShapes(context, squares, squares));
    EXPECT_EQ(Count('r'), 400 - 100);
    device->fill = &winding;
    EXPECT_TRUE(winding.FillShapes(context, squares, squares));
    EXPECT_EQ(Count('g'), 400);
}

TEST_F(StyleDrawing, ThinLinesCloseClosedShapes)
{
    CSolidLine line(0, GreBlue);
    EXPECT_TRUE(line.StrokeShapes(context, Polygon({{0, 0}, {10, 0}, {10, 10}})));
    // Rows come first in the index. The edge that closes the triangle runs from (10, 10) to (0, 0)
    // through (5, 5); the open one would have it at x = 25, y = 5, where the ground must stay
    // bare.
    EXPECT_EQ(device->rows[5][5], 'b');
    EXPECT_TRUE(line.StrokeShapes(context, Polygon({{20, 0}, {30, 0}, {30, 10}}, false)));
    EXPECT_EQ(device->rows[5][25], '.');
}

TEST_F(StyleDrawing, WideLinesPaintWithTheirFillAndPutAllBack)
{
    CStrokedLine line;
    line.penSize = {4, 4};
    line.options = CAP_FLAT;
    CSolidFill current(GreRed);
    // A red fill is current during both strokes. It must neither colour them nor be replaced after
    // them, which the pointer comparison below checks.
    context.SetFillStyle(&current, false);
    const SHAPELIST shape = Polygon({{0, 10}, {30, 10}}, false);
    EXPECT_TRUE(line.StrokeShapes(context, shape));
    EXPECT_EQ(Count('#'), 30 * 4); // black without a fill

    // The line keeps a fill of its own, as the one passed in ends with this statement. The second
    // stroke covers the same 120 pixels, so none of the green ones are new ground.
    line.SetFill(CSolidFill(GreGreen));
    EXPECT_TRUE(line.StrokeShapes(context, shape));
    EXPECT_EQ(Count('g'), 30 * 4);
    // Drawing may not leave a changed rule behind in the line's own fill, or the next use of the
    // style would differ.
    EXPECT_EQ(line.fill->rule, uint32_t(FILLRULE_ALTERNATE));
    EXPECT_EQ(context.fill.Get(), &current);
    EXPECT_EQ(context.outputFlags, uint32_t(OUTPUT_ON));

    // A callback that returns false stops the stroke, and this has to reach the caller as a failed
    // result.
    context.abortCallback = [](CRenderContext&) { return false; };
    EXPECT_FALSE(line.StrokeShapes(context, shape));
}

TEST_F(StyleDrawing, WideLinesGoOnAfterShapesWithoutExtent)
{
    CStrokedLine line;
    line.penSize = {4, 4};
    // Every shape up to the dot count lies on the single point (5, 5) or has no points at all: an
    // empty polyline, one point, a spline with equal control points, a curve without its other
    // points, and a polygon whose corner is its centre.
    const std::vector<POINT> same(4, {5, 5});
    SHAPELIST shapes = Polygon({});
    shapes.shapes.push_back(ShapeInitPoints(SHAPE_POLYLINE, std::span(same).first(1), false));
    shapes.shapes.push_back(ShapeInitSpline(SHAPE_BSPLINE, same, true, 3, 0));
    shapes.shapes.push_back(ShapeInitPoints(SHAPE_BEZIER, std::span(same).first(1), true, 3));
    SHAPEREC polygon;
    ShapeSetRegularPolygon(polygon, {5, 5}, {5, 5}, 6, false);
    shapes.shapes.push_back(polygon);
    EXPECT_TRUE(line.StrokeShapes(context, shapes));
    const long dot = Count('#');
    // All of them together may leave one dot of the 4 by 4 pen: at most 16 pixels, and more than 8
    // so that it isn't lost.
    EXPECT_GT(dot, 8);
    EXPECT_LT(dot, 17);
    shapes.shapes.push_back(Polygon({{0, 20}, {30, 20}}, false).shapes[0]);
    EXPECT_TRUE(line.StrokeShapes(context, shapes));
    // The added line lies around row 20, clear of the dot, which is drawn again on the same
    // pixels. The difference is thus the line alone: 30 * 4 = 120, or more where its ends add
    // something.
    EXPECT_GE(Count('#') - dot, 30 * 4);
}

TEST_F(StyleDrawing, WideLinesLookTheSameInAllDirections)
{
    constexpr int kSide = 100, kDirections = 48;
    constexpr double kLength = 45;
    constexpr POINT kMiddle{kSide / 2, kSide / 2};
    for (int width = 2; width <= 8; ++width) {
        CStrokedLine line;
        line.penSize = {width, width};
        line.options = CAP_FLAT;
        const auto draw = [&line](const SHAPELIST& shapes) {
            const Canvas canvas(kSide, kSide);
            CDCRenderContext screen(canvas.dc);
            EXPECT_TRUE(line.StrokeShapes(screen, shapes));
            return canvas.Picture();
        };
        for (int i = 0; i < kDirections; ++i) {
            const double angle = 2 * M_PI * i / kDirections;
            const POINT end{kMiddle.x + int(std::lround(kLength * std::cos(angle))),
                            kMiddle.y + int(std::lround(kLength * std::sin(angle)))};
            const std::string picture = draw(Polygon({kMiddle, end}, false));
            // Measured to the rounded end point and not taken from kLength, since rounding alone
            // changes the length and would blur the width derived from it.
            const double length = std::hypot(end.x - kMiddle.x, end.y - kMiddle.y);
            EXPECT_NEAR(double(std::ranges::count(picture, '#')) / length, width, 0.5) << i;
            EXPECT_EQ(draw(Polygon({end, kMiddle}, false)), picture) << width << ' ' << i;
        }

        for (const int size : {9, 10, 31, 80}) {
            const std::string ring =
                draw({{ShapeInitBox(SHAPE_ELLIPSE, {8, 8, 8 + size, 8 + size})}});
            const auto isCovered = [&ring](int x, int y) {
                return ring[size_t(y * (kSide + 1) + x)];
            };
            // Mirroring sends x to last - x. For a box from 8 to 17 and a width of 3, last is 25
            // and the axis 12.5, the middle of the box; for a width of 2, last is 24 and the axis
            // half a pixel lower.
            const int last = 16 + size - (width % 2 == 0); // even widths lie around pixels' edges
            for (int y = 0; y <= last; ++y) {
                for (int x = 0; x <= last; ++x) {
                    ASSERT_EQ(isCovered(x, y), isCovered(last - x, y)) << width << ' ' << size;
                    // Swapping x and y mirrors across the diagonal. Together with the left and
                    // right mirror above, this covers all eight symmetries of a circle on a grid.
                    ASSERT_EQ(isCovered(x, y), isCovered(y, x)) << width << ' ' << size;
                }
            }
        }
    }
}

TEST_F(StyleDrawing, NearlyDiagonalLinesHaveNoBulges)
{
    constexpr int kSide = 100, kFirst = 20, kLast = 80, kAtEnds = 10;
    for (int width = 3; width <= 9; ++width) {
        CStrokedLine line;
        line.penSize = {width, width};
        for (const int rise : {-59, -57, 56, 58}) {
            const Canvas canvas(kSide, kSide);
            CDCRenderContext screen(canvas.dc);
            // Rising lines start near the bottom and falling ones near the top, so that both stay
            // on the canvas.
            const int top = rise < 0 ? kLast : kFirst;
            const SHAPELIST diagonal = Polygon({{kFirst, top}, {kLast, top + rise}}, false);
            EXPECT_TRUE(line.StrokeShapes(screen, diagonal));
            const std::string picture = canvas.Picture();
            std::map<int, int> columns; // by their height
            // Leaves out ten columns at either end, where the caps change the height.
            for (int x = kFirst + kAtEnds; x <= kLast - kAtEnds; ++x) {
                int height = 0;
                for (int y = 0; y < kSide; ++y)
                    height += picture[size_t(y * (kSide + 1) + x)] == '#';
                ++columns[height];
            }
            const int most = std::ranges::max(columns | std::views::values);
            // Of the 41 columns from 30 to 70, at least 60 - 20 - 3 = 37 must have the same
            // height. The other four at most are steps of the slope that fall differently; a bulge
            // would take more.
            EXPECT_GE(most, kLast - kFirst - 2 * kAtEnds - 3) << width << ' ' << rise;
        }
    }
}

// Even widths lie around the edge before a pixel, odd ones around its middle.
TEST_F(StyleDrawing, MirroredLinesAreMirrored)
{
    constexpr int kMiddle = 60, kSide = 2 * kMiddle + 1;
    for (const int width : {3, 4, 5, 6, 7, 8, 10, 16}) {
        CStrokedLine line;
        line.penSize = {width, width};
        // With an odd width, last is 120 and pixel 60 is its own mirror image. With an even one,
        // last is 119 and pixel 60 pairs with 59, so the axis is the edge between them.
        const int last = 2 * kMiddle - (width % 2 == 0);
        for (const POINT end : {POINT{50, 3}, {45, 13}, {40, 25}, {45, 42}, {21, 40}, {7, 49}}) {
            const auto draw = [&](int x, int y) {
                const Canvas canvas(kSide, kSide);
                CDCRenderContext screen(canvas.dc);
                const POINT from{kMiddle, kMiddle}, to{kMiddle + x, kMiddle + y};
                EXPECT_TRUE(line.StrokeShapes(screen, Polygon({from, to}, false)));
                return canvas.Picture();
            };
            const std::string picture = draw(end.x, end.y);
            const std::string toLeft = draw(-end.x, end.y), upward = draw(end.x, -end.y);
            const auto at = [](int x, int y) { return size_t(y * (kSide + 1) + x); };
            for (int y = 0; y <= last; ++y) {
                for (int x = 0; x <= last; ++x) {
                    ASSERT_EQ(picture[at(x, y)], toLeft[at(last - x, y)]) << width << ' ' << end.x;
                    ASSERT_EQ(picture[at(x, y)], upward[at(x, last - y)]) << width << ' ' << end.x;
                }
            }
        }
    }
}

TEST_F(StyleDrawing, LinesOnPaperAreAsWideAsAskedFor)
{
    constexpr int kSide = 300, kLength = 200, kDotsPerInch = 300;
    DEVICEDESCRIPTION description{};
    description.technology = DEVKIND_PRINTER;
    description.width = description.pageWidth = description.height = description.pageHeight = kSide;
    description.dpiX = description.dpiY = kDotsPerInch;
    description.planes = description.bitsPerPixel = 1;
    for (int width = 2; width <= 24; ++width) {
        CStrokedLine line;
        line.penSize = {width, width};
        line.options = CAP_FLAT;
        for (int angle = 0; angle <= 90; angle += 9) {
            // Each angle gets a new page, so that dots of the one before aren't counted.
            const HDC printer = CreateDescribedDC(&description);
            const double turn = angle * M_PI / 180;
            const POINT from{40, 40}, to{40 + int(std::lround(kLength * std::cos(turn))),
                                         40 + int(std::lround(kLength * std::sin(turn)))};
            {
                // The inner block ends this context before the dots are read and before DeleteDC
                // takes its device away.
                CDCRenderContext paper(printer);
                EXPECT_TRUE(line.StrokeShapes(paper, Polygon({from, to}, false)));
            }
            int dots = 0;
            for (int y = 0; y < kSide; ++y) {
                for (int x = 0; x < kSide; ++x)
                    dots += GetPixel(printer, x, y) == 0;
            }
            // Dots divided by length give the mean width, so a line passes if it is too thin in
            // one place and too thick in another; only the sum is judged.
            EXPECT_NEAR(dots / std::hypot(to.x - from.x, to.y - from.y), width, 0.5) << angle;
            DeleteDC(printer);
        }
    }
}

TEST_F(StyleDrawing, ArcsGoOnWhereLinesEnd)
{
    constexpr int kSide = 100, kFirst = 10, kLast = 90, kRadius = 20;
    constexpr int kNear = kFirst + kRadius, kFar = kLast - kRadius;
    SHAPELIST frame;
    for (const int x : {kFirst, kLast}) {
        for (const int y : {kFirst, kLast}) {
            const int cx = x == kFirst ? kNear : kFar, cy = y == kFirst ? kNear : kFar;
            const RECT box{cx - kRadius, cy - kRadius, cx + kRadius, cy + kRadius};
            // Every arc starts on a vertical side and ends on a horizontal one. At the top left
            // that is from (10, 30) to (30, 10), clockwise on the screen; at the top right from
            // (90, 30) to (70, 10), the other way. The wrong direction would draw the remaining
            // three quarters of the circle.
            const bool clockwise = (x == kFirst) == (y == kFirst);
            frame.shapes.push_back(ShapeInitArc({box, {x, cy}, {cx, y}, false, clockwise}));
        }
        frame.shapes.push_back(Polygon({{x, kNear}, {x, kFar}}, false).shapes[0]);
        frame.shapes.push_back(Polygon({{kNear, x}, {kFar, x}}, false).shapes[0]);
    }
    for (int width = 2; width <= 8; ++width) {
        CStrokedLine line;
        line.penSize = {width, width};
        line.options = CAP_FLAT;
        const Canvas canvas(kSide, kSide);
        CDCRenderContext screen(canvas.dc);
        EXPECT_TRUE(line.StrokeShapes(screen, frame));
        const std::string picture = canvas.Picture();
        for (const int joint : {kNear, kFar}) {
            // Takes two rows and columns before the joint and two from it on, such as 28 to 31
            // around 30. There the arc has left its straight side by only about a tenth of a
            // pixel, so each of the two sides must still be exactly one pen width across.
            for (int at = joint - 2; at <= joint + 1; ++at) {
                int inRow = 0, inColumn = 0;
                for (int i = 0; i < kSide; ++i) {
                    inRow += picture[size_t(at * (kSide + 1) + i)] == '#';
                    inColumn += picture[size_t(i * (kSide + 1) + at)] == '#';
                }
                EXPECT_EQ(inRow, 2 * width) << at;
                EXPECT_EQ(inColumn, 2 * width) << at;
            }
        }
    }
}

// Whole pixels turn them a little where they meet.
TEST_F(StyleDrawing, SlantedLinesGoOnWithoutHoles)
{
    constexpr int kSide = 90, kRow = kSide + 1, kMiddle = 45, kLength = 31;
    CStrokedLine line;
    line.penSize = {10, 10};
    line.options = CAP_FLAT;
    for (int angle = 1; angle < 180; angle += 2) {
        const double x = kLength * std::cos(angle * M_PI / 180);
        const double y = kLength * std::sin(angle * M_PI / 180);
        const auto at = [&](double part) {
            return POINT{kMiddle + int(std::lround(part * x)),
                         kMiddle + int(std::lround(part * y))};
        };
        const Canvas canvas(kSide, kSide);
        CDCRenderContext screen(canvas.dc);
        // Three separate strokes over the shares -1 to -0.4, -0.4 to 0.2 and 0.2 to 0.8 of the
        // same ray. Each begins at the rounded point where the last ended, and flat caps don't
        // cover the joint.
        for (const double part : {-1.0, -0.4, 0.2})
            EXPECT_TRUE(line.StrokeShapes(screen, Polygon({at(part), at(part + 0.6)}, false)));
        const std::string picture = canvas.Picture();
        // Skips the first and the last row, so that all four neighbours lie within the text. Line
        // breaks are neither dots nor '#' and never make a hole.
        for (size_t i = kRow; i + kRow < picture.size(); ++i) {
            const bool isHole = picture[i] == '.' && picture[i - kRow] == '#' &&
                                picture[i - 1] == '#' && picture[i + 1] == '#' &&
                                picture[i + kRow] == '#';
            ASSERT_FALSE(isHole) << angle << ": " << i % kRow << ' ' << i / kRow;
        }
    }
}

TEST_F(StyleDrawing, SlicesHaveStraightSides)
{
    constexpr int kSide = 150, kFirst = 10;
    for (const int size : {120, 121}) { // also where the middle lies between pixels
        for (const int width : {2, 3}) {
            CStrokedLine line;
            line.penSize = {width, width};
            // For a size of 120 the middle and the tip are both 70. For 121 the middle is 70.5 and
            // the tip becomes 71, so the ends of the arc aren't exactly level with the middle.
            const int last = kFirst + size, tip = kFirst + (size + 1) / 2;
            const RECT box{kFirst, kFirst, last, last};
            const SHAPEREC slice = ShapeInitArc({.box = box,
                                                 .start = {last, tip},
                                                 .end = {tip, kFirst},
                                                 .closed = true,
                                                 .pie = true});
            const Canvas canvas(kSide, kSide);
            CDCRenderContext screen(canvas.dc);
            EXPECT_TRUE(line.StrokeShapes(screen, {{slice}}));
            const std::string picture = canvas.Picture();
            // A width of 3 around a tip of 70 covers rows 69 to 71, and row 72 must be empty. The
            // 50 columns start at the outer edge of the upright side, so the corner at the tip is
            // checked, too.
            const int first = tip - width / 2, end = first + width;
            for (int y = first; y <= end; ++y) {
                const std::string side = picture.substr(size_t(y * (kSide + 1) + first), 50);
                EXPECT_EQ(side, std::string(50, y < end ? '#' : '.')) << size << ' ' << width;
            }
        }
    }
}

TEST_F(StyleDrawing, ArcsCloseToRings)
{
    constexpr int kSide = 240, kWidth = 40;
    CStrokedLine line;
    line.penSize = {kWidth, kWidth};
    line.options = CAP_FLAT;
    for (const int size : {81, 150, 187}) {
        const RECT box{25, 25, 25 + size, 25 + size};
        const double radius = size / 2.0, middle = 25 + radius;
        for (const int arcs : {2, 4, 5, 6, 20, 60}) {
            const auto getRay = [&](int arc) {
                // The angles grow counterclockwise, which is why y is subtracted below: rows count
                // downwards. The end of one arc is computed just like the start of the next, so
                // both get the same rounded point.
                const double angle = 2 * M_PI * arc / arcs;
                return POINT{int32_t(std::lround(middle + radius * std::cos(angle))),
                             int32_t(std::lround(middle - radius * std::sin(angle)))};
            };
            const auto drawRing = [&](CRenderContext& context) {
                for (int arc = 0; arc < arcs; ++arc)
                    EXPECT_TRUE(line.StrokeShapes(
                        context, {{ShapeInitArc({box, getRay(arc), getRay(arc + 1)})}}));
            };
            const Canvas drawn(kSide, kSide), played(kSide, kSide);
            CDCRenderContext screen(drawn.dc);
            drawRing(screen);
            CMetafileRenderContext recording(nullptr);
            drawRing(recording);
            // The handle belongs to the test once it is detached, so it is deleted here after
            // playing.
            const HMETAFILE metafile = recording.DetachMetafile();
            PlayMetaFile(played.dc, metafile);
            DeleteMetaFile(metafile);
            for (const std::string& picture : {drawn.Picture(), played.Picture()}) {
                for (int y = 0; y < kSide; ++y) {
                    for (int x = 0; x < kSide; ++x) {
                        const double aside = std::abs(std::hypot(x - middle, y - middle) - radius);
                        // Only pixels at least two within the edges of the band are judged, that
                        // is up to 18 from the circle. This allows for rounding at the rims but
                        // still shows gaps between neighbouring arcs.
                        if (aside > kWidth / 2 - 2) continue;
                        ASSERT_EQ(picture[size_t(y * (kSide + 1) + x)], '#')
                            << size << ", " << arcs << " arcs: " << x << ' ' << y;
                    }
                }
            }
        }
    }
}

// Also where they span little more than the ten degrees below which arcs come as lines.
TEST_F(StyleDrawing, SmallSharesOfRingsStayBetweenTheirRays)
{
    constexpr int kSide = 240, kMiddle = 120, kRadius = 80;
    CStrokedLine line;
    line.penSize = {60, 60};
    line.options = CAP_FLAT;
    const auto getRay = [](double angle) {
        return POINT{int32_t(std::lround(kMiddle + kRadius * std::cos(angle))),
                     int32_t(std::lround(kMiddle - kRadius * std::sin(angle)))};
    };
    for (const double degrees : {3.6, 7.2, 10.1, 10.3, 10.8}) {
        for (int start = 3; start < 360; start += 40) {
            const double first = start * M_PI / 180, span = degrees * M_PI / 180;
            const RECT box{kMiddle - kRadius, kMiddle - kRadius, kMiddle + kRadius,
                           kMiddle + kRadius};
            const Canvas canvas(kSide, kSide);
            CDCRenderContext screen(canvas.dc);
            EXPECT_TRUE(line.StrokeShapes(
                screen, {{ShapeInitArc({box, getRay(first), getRay(first + span)})}}));
            const std::string picture = canvas.Picture();
            for (int y = 0; y < kSide; ++y) {
                for (int x = 0; x < kSide; ++x) {
                    const double dx = x - kMiddle, dy = kMiddle - y, far = std::hypot(dx, dy);
                    // The angle from the middle of the share, brought into the range from -pi to
                    // pi, so that shares across the zero direction need no special case.
                    const double turn =
                        std::remainder(std::atan2(dy, dx) - first - span / 2, 2 * M_PI);
                    // How far a pixel lies outside the share, negative within it: the larger of
                    // the distance past the nearer ray, along the circle, and that past the band
                    // of 30 on either side of the radius. For 10.1 degrees, a pixel on the middle
                    // ray at radius 80 gets the larger of -7.05 and -30, so it must be black.
                    const double aside =
                        std::max((std::abs(turn) - span / 2) * far, std::abs(far - kRadius) - 30);
                    if (std::abs(aside) < 2) continue;
                    ASSERT_EQ(picture[size_t(y * (kSide + 1) + x)], aside < 0 ? '#' : '.')
                        << degrees << " from " << start << ": " << x << ' ' << y;
                }
            }
        }
    }
}

TEST_F(StyleDrawing, ArcsOfFlatEllipsesAreRound)
{
    constexpr int kWidth = 130, kHeight = 48, kPen = 4;
    constexpr RECT kBox{15, 15, 115, 33};
    CStrokedLine line;
    line.penSize = {kPen, kPen};
    line.options = CAP_FLAT;
    const Canvas canvas(kWidth, kHeight);
    CDCRenderContext screen(canvas.dc);
    EXPECT_TRUE(line.StrokeShapes(screen, {{ShapeInitArc({kBox, {112, 21}, {33, 17}})}}));
    const std::string picture = canvas.Picture();
    for (int x = 35; x < 105; ++x) {
        // The box gives a middle of (65, 24) and half axes of 50 and 9. Half a pixel is added to
        // measure at the middle of the column: for x = 64, aside is -0.01 and top just over 15, so
        // row 15 must be covered.
        const double aside = (x + 0.5 - 65) / 50, top = 24 - 9 * std::sqrt(1 - aside * aside);
        EXPECT_EQ(picture[size_t(int(top) * (kWidth + 1) + x)], '#') << x;
    }
}

// As roads on maps do.
TEST_F(StyleDrawing, WideLinesKeepARimOnWiderOnes)
{
    constexpr int kSide = 120, kRow = kSide + 1;
    const auto draw = [](const SHAPEREC& shape, int width) {
        CStrokedLine line;
        line.penSize = {width, width};
        const Canvas canvas(kSide, kSide);
        CDCRenderContext screen(canvas.dc);
        EXPECT_TRUE(line.StrokeShapes(screen, {{shape}}));
        return canvas.Picture();
    };
    const POINT road[] = {{20, 90}, {45, 0}, {70, 130}, {97, 30}};
    for (const SHAPEREC& shape : {ShapeInitPoints(SHAPE_BEZIER, road, false, 3),
                                  ShapeInitPoints(SHAPE_POLYLINE, road, false),
                                  ShapeInitBox(SHAPE_ELLIPSE, {20, 20, 97, 97})}) {
        for (int width = 8; width <= 30; ++width) {
            const std::string road = draw(shape, width), casing = draw(shape, width + 2);
            for (size_t i = kRow; i + kRow < road.size(); ++i) {
                if (road[i] != '#') continue;
                // Two more in width is one more on each side, so all four neighbours of a road
                // pixel have to be covered by the casing.
                for (const size_t beside : {i - kRow, i - 1, i + 1, i + kRow})
                    ASSERT_EQ(casing[beside], '#') << width << ' ' << i % kRow << ' ' << i / kRow;
            }
        }
    }
}

TEST_F(StyleDrawing, FramesUnderTheirFillShowAlikeOnAllSides)
{
    CStrokedLine frame;
    frame.penSize = {3, 3};
    // The kind of join is stored in the options from bit 3 upwards, beside the flag.
    frame.options = JOIN_MITER << 3 | CStrokedLine::kLiesUnderFill;
    CSolidFill red(GreRed);
    const Canvas canvas(10, 8);
    CDCRenderContext screen(canvas.dc);
    const StyleGuard<CLineStyle> line(screen.line, &frame);
    const StyleGuard<CFillStyle> fill(screen.fill, &red);
    EXPECT_TRUE(screen.DrawRect({3, 3, 7, 5}));
    // The fill keeps its whole 4 by 2 pixels, and two rows or columns of the frame show on each
    // side. Mitred joins fill the corners out to a square.
    EXPECT_EQ(canvas.Picture(), "..........\n.########.\n.########.\n.##rrrr##.\n.##rrrr##.\n"
                                ".########.\n.########.\n..........\n");
}

TEST_F(StyleDrawing, LinesUnderAFillWithoutGroundAreAsEvenAsAlone)
{
    CStrokedLine outline;
    outline.penSize = {3, 3};
    outline.options = CStrokedLine::kLiesUnderFill;
    CHatchFill open; // without lines, too
    const auto draw = [&](CFillStyle* with) {
        const Canvas canvas(90, 50);
        CDCRenderContext screen(canvas.dc);
        const StyleGuard<CLineStyle> line(screen.line, &outline);
        const StyleGuard fill(screen.fill, with);
        EXPECT_TRUE(screen.DrawEllipse({10, 5, 80, 45}));
        return canvas.Picture();
    };
    // Neither style paints anything, so the flag to lie under the fill has nothing to hide the
    // line, and both pictures must agree to the pixel.
    EXPECT_EQ(draw(&open), draw(GreNoFill));
}

TEST_F(StyleDrawing, SplinesUnderTheirFillKeepTheirLineAllAround)
{
    constexpr int kSize = 90;
    constexpr size_t kRow = kSize + 1;
    const POINT ring[] = {{15, 15}, {45, 15}, {75, 15}, {75, 45}, {75, 75},
                          {45, 75}, {15, 75}, {15, 45}, {15, 15}};
    CStrokedLine frame;
    frame.penSize = {2, 2}; // half of it shows
    frame.options = CStrokedLine::kLiesUnderFill;
    CSolidFill red(GreRed);
    const Canvas canvas(kSize, kSize);
    CDCRenderContext screen(canvas.dc);
    const StyleGuard<CLineStyle> line(screen.line, &frame);
    const StyleGuard<CFillStyle> fill(screen.fill, &red);
    EXPECT_TRUE(screen.DrawBSpline(ring, true, 3, 0));
    const std::string picture = canvas.Picture();
    int bare = 0;
    for (size_t i = kRow; i + kRow < picture.size(); ++i) {
        // Counts pairs of a filled pixel and bare ground beside it, so one pixel can add up to
        // four. With only half of a width of 2 showing, any shift between fill and line would soon
        // open such places.
        for (const size_t beside : {i - kRow, i - 1, i + 1, i + kRow})
            bare += picture[i] == 'r' && picture[beside] == '.';
    }
    EXPECT_LT(bare, 10) << picture;
}

// Metafiles would record this one in pieces.
TEST_F(StyleDrawing, GradientsRunOnceAlongLinesOfAnyLength)
{
    constexpr int kSide = 100, kMargin = 10, kExtent = kSide - 2 * kMargin, kCorners = 20'000;
    std::vector<POINT> scribble; // from left to right
    // The product is taken before the remainder: y jumps by 37 within a range of 80, while x moves
    // on by one pixel in 250 points. The scribble thus goes up and down across the whole square as
    // it slowly moves right.
    for (int i = 0; i < kCorners; ++i)
        scribble.push_back({kMargin + i * kExtent / kCorners, kMargin + i * 37 % kExtent});
    CStrokedLine line;
    line.penSize = {8, 8};
    line.SetFill(CGradientFill({.angle = 900, .start = GreRed, .end = GreBlue}));
    const Canvas canvas(kSide, kSide);
    CDCRenderContext screen(canvas.dc);
    EXPECT_TRUE(line.StrokeShapes(screen, Polygon(scribble, false)));
    // The lowest byte of a colour is its red. It must fall at every step from left to right; a
    // gradient begun anew for part of the line would make it rise again.
    const auto getRed = [&canvas](int x) { return GetPixel(canvas.dc, x, kSide / 2) & 0xFF; };
    for (int x = kMargin; x < kSide - kMargin; x += 10)
        EXPECT_GT(getRed(x), getRed(x + 10)) << x;
}

TEST_F(StyleDrawing, DashedLinesAreMeasuredWithTheirGaps)
{
    CStrokedLine line;
    line.penSize = {4, 4};
    line.options = CAP_FLAT;
    line.dashPattern = 2; // ends with a gap here, and with a dash at other scales
    // With this flag alone the stroke is measured and not painted, so the bounds are the result.
    context.outputFlags = OUTPUT_BOUNDS;
    EXPECT_TRUE(line.StrokeShapes(context, Polygon({{0, 10}, {7, 10}}, false)));
    // The line ends at 7, and flat caps add nothing beyond it. A smaller value would mean that the
    // closing gap had been left out of the bounds.
    EXPECT_EQ(context.bounds.right, 7);
}

TEST_F(StyleDrawing, SwatchesLeaveModelCoordinates)
{
    context.SetWorldMatrix({2, 0, 0, 2, 0, 0});
    CSolidFill red(GreRed);
    CSolidLine blue(0, GreBlue);
    RECT box{4, 4, 24, 14};
    // The box goes in as device pixels and comes back in model units, halved by the scale of 2.
    // The pixels below are still checked at the device's places: the edge at (4, 4), the inside at
    // (8, 8).
    red.FillRect(context, box, &blue);
    EXPECT_EQ(box, (RECT{2, 2, 12, 7}));
    EXPECT_EQ(device->rows[4][4], 'b');
    EXPECT_EQ(device->rows[8][8], 'r');

    // Nothing at all is shown as a crossed box.
    box = {4, 4, 24, 14};
    // The box has to be set again before this, since the call changes it. The context is left with
    // the white fill and the black hairline chosen, and the cross passes through the middle of the
    // box, ((4 + 24) / 2, (4 + 14) / 2) = (14, 9).
    GreNoFill->FillRect(context, box, &blue);
    EXPECT_EQ(context.fill.Get(), GreWhiteFill);
    EXPECT_EQ(context.line.Get(), GreBlackHairline);
    EXPECT_EQ(device->rows[9][14], '#');
}
