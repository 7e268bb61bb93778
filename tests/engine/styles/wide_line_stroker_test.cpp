// Outlines of wide lines: their points where these are simple, else the pixels that they cover.
#include "engine/styles/strokes/wide_line_stroker.h"

#include "geometry/curves/box_outlines.h"
#include "geometry/points/rectangles.h"
#include "geometry/scan/polygon_scan.h"

#include "geometry/point_text.h"

#include <gtest/gtest.h>

#include <cmath>
#include <set>

namespace
{

// The tests name just the leading members that matter to them; the others keep these defaults, a
// solid line with flat caps and bevelled corners.
struct PEN {
    SIZE size;
    uint8_t cap = CAP_FLAT;
    uint8_t join = JOIN_BEVEL;
    uint32_t dashes = 0;
    ANGLE10 angle = 0;
    bool onPixels = false;
};

class Stroker final : public CWideLineStroker
{
public:
    // Without collect the base class measures bounds but hands over no outlines, as
    // LongLinesComeInPiecesOnlyForRecords checks.
    explicit Stroker(const PEN& pen, bool collect = true)
        : CWideLineStroker(pen.size, pen.angle, pen.cap, pen.join, pen.dashes, collect,
                           pen.onPixels)
    {
    }
    using CStrokeOutline::FitIntoRecords;
    using CStrokeOutline::ShowOnly;
    // Returning false asks the stroker to stop. The outline that reaches the limit is still kept:
    // with mostOutlines at 1, one outline is stored and the stroke ends there.
    bool EmitPolygon(std::span<const POINT> outline) override
    {
        outlines.push_back({{outline.begin(), outline.end()}});
        return outlines.size() < mostOutlines;
    }
    // Turns the outlines into the pixels they cover, so that tests can compare areas whatever
    // points the stroker chose. A set counts a pixel once even where outlines overlap, as dashes
    // and pieces of long lines do.
    std::set<std::pair<int, int>> GetPixels() const
    {
        std::set<std::pair<int, int>> pixels;
        for (const POINTLIST& outline : outlines) {
            const auto addBox = [&](const PIXELBOX& box) {
                for (int y = box.top; y <= box.bottom; ++y) {
                    for (int x = box.left; x <= box.right; ++x)
                        pixels.insert({x, y});
                }
                return true;
            };
            // Each outline is scanned alone. Scanned together, the overlap of two outlines could
            // be taken for a hole, depending on the fill rule.
            GeoPolyListScanRects({&outline, 1}, addBox, true, true);
        }
        return pixels;
    }

    std::vector<POINTLIST> outlines;
    size_t mostOutlines = SIZE_MAX;
};

// Strokes with a collecting stroker and returns it with its outlines and bounds. A stroke that
// reports failure is noted here, so callers check just the result.
Stroker Stroke(const PEN& pen, const std::vector<POINT>& points, bool closed = false,
               bool bezier = false)
{
    Stroker stroker(pen);
    EXPECT_TRUE(stroker.Stroke(points, closed, bezier));
    return stroker;
}

// Left and right edge of each outline.
std::string GetExtents(const Stroker& stroker)
{
    std::string text;
    for (const POINTLIST& outline : stroker.outlines) {
        const RECT box = GeoPointsBounds(outline.points);
        text +=
            (text.empty() ? "" : " ") + std::to_string(box.left) + '-' + std::to_string(box.right);
    }
    return text;
}

// The first point is repeated at the end, so the list has four sides with or without the closed
// flag; with it, the start gets a join instead of two caps.
const std::vector<POINT> kSquare = {{10, 10}, {30, 10}, {30, 30}, {10, 30}, {10, 10}};

} // namespace

TEST(WideLineStroker, CapsEndTheLine)
{
    const std::vector<POINT> line = {{0, 0}, {20, 0}};
    // A pen of 4 covers 2 on either side, and square or round caps add the same 2 at the ends: -2
    // to 22. An unknown cap, 7 here, has these bounds too. Sizes below 1 count as 1, and halves
    // are rounded up, so {-5, 9} reaches 1 sideways and 5 up and down.
    struct {
        PEN pen;
        RECT bounds;
    } const cases[] = {
        {{{4, 4}, CAP_FLAT}, {0, -2, 20, 2}},
        {{{4, 4}, CAP_SQUARE}, {-2, -2, 22, 2}},
        {{{4, 4}, CAP_ROUND}, {-2, -2, 22, 2}},
        {{{4, 4}, 7}, {-2, -2, 22, 2}},
        {{{1, 0}, CAP_FLAT}, {0, -1, 20, 1}},
        {{{-5, 9}, CAP_SQUARE}, {-1, -5, 21, 5}},
        {{{4, 20}, CAP_ROUND}, {-2, -10, 22, 10}}, // an upright ellipse, then turned
        {{{4, 20}, CAP_ROUND, JOIN_ROUND, 0, 900}, {-10, -2, 30, 2}},
    };
    for (const auto& c : cases) {
        const Stroker stroker = Stroke(c.pen, line);
        // Bounds are compared twice, as measured from the points and as the stroker reports them,
        // since the latter must also be right where no points are collected.
        EXPECT_EQ(GeoPointsBounds(stroker.outlines.at(0).points), c.bounds);
        EXPECT_EQ(stroker.GetBounds(), c.bounds);
    }
    // A plain line is its four corners, without the first one repeated.
    EXPECT_EQ(PointText(Stroke({{4, 4}}, line).outlines.at(0).points), "0,2 20,2 20,-2 0,-2");
}

TEST(WideLineStroker, APointIsADotOrABox)
{
    // A flat cap adds no length, yet the point isn't lost: it becomes a box one unit wide and as
    // high as the pen. The square cap gives the whole 10 by 10 box.
    EXPECT_EQ(Stroke({{10, 10}, CAP_FLAT}, {{5, 5}, {5, 5}}).GetBounds(), (RECT{5, 0, 6, 10}));
    EXPECT_EQ(Stroke({{10, 10}, CAP_SQUARE}, {{5, 5}}).GetBounds(), (RECT{0, 0, 10, 10}));
    // A circle of radius 20 covers about 1256 pixels. The tolerance is for those along its edge.
    EXPECT_NEAR(double(Stroke({{40, 40}, CAP_ROUND}, {{0, 0}, {0, 0}}, true).GetPixels().size()),
                400 * 3.14, 35);
}

TEST(WideLineStroker, JoinsTurnCorners)
{
    // The ring of a square without its corners, and what each join adds to them.
    const size_t sides = 4 * 20 * 10 - 4 * 5 * 5;
    // Four sides of 20 by 10 make 800, less the 5 by 5 squares at the inner corners that two sides
    // share: 700. A miter fills the outer square of 25 at each corner, a bevel half of it, and a
    // round join a quarter circle of about 19.6. That gives 800, 750 and about 778.
    EXPECT_EQ(Stroke({{10, 10}, 0, JOIN_MITER}, kSquare, true).GetPixels().size(),
              sides + 4 * 5 * 5);
    EXPECT_NEAR(double(Stroke({{10, 10}, 0, JOIN_BEVEL}, kSquare, true).GetPixels().size()),
                sides + 4 * 12.5, 12);
    EXPECT_NEAR(double(Stroke({{10, 10}, 0, JOIN_ROUND}, kSquare, true).GetPixels().size()),
                sides + 4 * 19.6, 12);

    // Tips end where a corner turns by more than 169 degrees, or by less than 10.
    const auto getReach = [](POINT end) {
        // The line goes right to x = 1000 and turns back to the given end, so the right edge of
        // the bounds shows how far the corner reaches.
        return Stroke({{20, 20}, CAP_FLAT, JOIN_MITER}, {{0, 0}, {1000, 0}, end}).GetBounds().right;
    };
    // Back to (0, 250) the two lines enclose about 14 degrees, and the tip reaches 10 / sin(7°),
    // some 80 units past the corner. For (0, 150) they enclose 8.5 degrees, the tip is dropped,
    // and little more than half the pen remains.
    EXPECT_GT(getReach({0, 250}), 1070);
    EXPECT_LT(getReach({0, 150}), 1011);
}

TEST(WideLineStroker, EllipticPensKeepTheirFormAtCorners)
{
    for (const ANGLE10 angle : {0, 300, 900}) {
        const PEN pen{{16, 6}, CAP_FLAT, JOIN_MITER, 0, angle};
        const std::vector<POINT> corner = {{0, 0}, {100, 0}, {100, 100}};
        const auto pixels = Stroke(pen, corner).GetPixels();
        const double turn = angle * 3.14159265 / 1800;
        // Half the height of a turned ellipse with half axes 8 and 3; the next line has half its
        // width. At angle 0 these are 3 and 8, at 900, a quarter turn, they have changed places.
        const double high = std::hypot(8 * std::sin(turn), 3 * std::cos(turn));
        const double wide = std::hypot(8 * std::cos(turn), 3 * std::sin(turn));
        // The level line covers twice the half height for its 100 units, the upright one twice the
        // half width: 2200 pixels at angle 0. The tolerance takes in what the corner adds or
        // shares.
        EXPECT_NEAR(double(pixels.size()), 2 * high * 100 + 2 * wide * 100, 130) << angle;
        // Checks a pixel just inside the outer tip of the corner, which lies up and to the right
        // as y grows downwards. At angle 0 it is (106, -2).
        EXPECT_TRUE(pixels.count({int(100 + wide) - 2, int(-high) + 1})) << angle;
    }
}

// The outline's inner side turns inside out where a curve is tighter than the pen: it must not cut
// a hole.
TEST(WideLineStroker, CirclesFillWhatTheirPenCovers)
{
    // The pairs include pens far wider than the circle. With radius 2 and pen 60 the whole disc
    // must be filled; with radius 20 and pen 9 a ring from 15 to 25 remains.
    for (const int radius : {2, 6, 20, 150}) {
        for (const int pen : {2, 9, 16, 60}) {
            POINTBUF circle;
            GeoEllipseBezier(circle, {-radius, -radius, radius, radius});
            const auto pixels = Stroke({{pen, pen}}, circle.points, true, true).GetPixels();
            const int half = (pen + 1) / 2, reach = radius + half;
            for (int y = -reach - 3; y <= reach + 3; ++y) {
                for (int x = -reach - 3; x <= reach + 3; ++x) {
                    // Distance of the pixel's centre from the nearer edge of the ring, negative
                    // inside it. Half the pen is rounded up as the stroker does, so 9 counts as 5.
                    const double off = std::abs(std::hypot(x + 0.5, y + 0.5) - radius) - half;
                    // Pixels this near to the edge may go either way, depending on how the curve
                    // was split and rounded.
                    if (std::abs(off) < 1.5) continue;
                    // Stops at the first wrong pixel, as one bad outline would otherwise report
                    // thousands.
                    ASSERT_EQ(pixels.count({x, y}), off < 0)
                        << radius << ' ' << pen << ' ' << x << ',' << y;
                }
            }
        }
    }
}

// Where a curve runs along a flat pen, the pieces of its outline are slivers: they must not leave
// holes.
TEST(WideLineStroker, FlatPensFollowCurves)
{
    POINTBUF curve;
    GeoEllipseBezier(curve, {-75, -45, 75, 45});
    // Steps of 10 degrees through half a turn. The pen looks the same after that, so the other
    // half would repeat these cases.
    for (ANGLE10 angle = 0; angle < 1800; angle += 100) {
        const auto pixels =
            Stroke({{30, 6}, 0, JOIN_ROUND, 0, angle}, curve.points, true, true).GetPixels();
        // Looks for holes one pixel wide: where x and x + 2 are covered, x + 1 must be too.
        for (const auto& [x, y] : pixels)
            EXPECT_TRUE(pixels.count({x + 1, y}) || !pixels.count({x + 2, y}))
                << angle << ": " << x + 1 << ',' << y;
    }
}

TEST(WideLineStroker, CurvesAreJoinedWhereTheyMeet)
{
    // A leaf that comes back to its tip, which is at its start or in the middle.
    const std::vector<POINT> leaf = {{0, 0},   {40, -40}, {80, -40}, {120, 0},
                                     {80, 40}, {40, 40},  {0, 0}};
    // Half the pen is 5, so bounds that reach 6 beyond both tips show that each has a mitered
    // join. The leaf mirrors itself about x = 60: tips of equal length make left and right add up
    // to 120.
    const RECT bounds = Stroke({{10, 10}, 0, JOIN_MITER}, leaf, true, true).GetBounds();
    EXPECT_LE(bounds.left, -6);
    EXPECT_GE(bounds.right, 126);
    EXPECT_NEAR(bounds.left + bounds.right, 120, 1);

    // A line as a curve covers what it covers as a polyline; so do two lines and a point.
    const std::vector<POINT> line = {{0, 0}, {0, 0}, {50, 20}, {50, 20}};
    // The second curve has all its points at (50, 20), thus no length and no direction. It must
    // neither add pixels nor spoil the cap at the end of the first.
    const std::vector<POINT> longer = {{0, 0},   {0, 0},   {50, 20}, {50, 20},
                                       {50, 20}, {50, 20}, {50, 20}};
    const PEN pen{{10, 10}, CAP_ROUND, JOIN_ROUND};
    const auto expected = Stroke(pen, {{0, 0}, {50, 20}}).GetPixels();
    EXPECT_EQ(Stroke(pen, line, false, true).GetPixels(), expected);
    EXPECT_EQ(Stroke(pen, longer, false, true).GetPixels(), expected);
}

// Control points of hand-drawn curves may lie right beside an end.
TEST(WideLineStroker, CurvesHaveFlatEndsWithoutClaws)
{
    for (const bool onPixels : {false, true}) {
        const PEN pen{{20, 20}, CAP_FLAT, JOIN_ROUND, 0, 0, onPixels};
        // The control points make the curve leave its start straight down and then turn right
        // within a pixel or so. An outline that followed that turn would swing out by half the
        // pen, 10, to the left of the start; 4 is tolerated here, likewise at the right end.
        const std::vector<POINT> curve = {{0, 0}, {0, 1}, {100, 1}, {100, 0}};
        const RECT bounds = Stroke(pen, curve, false, true).GetBounds();
        EXPECT_GE(bounds.left, -4) << onPixels;
        EXPECT_LE(bounds.right, 104) << onPixels;
    }
}

TEST(WideLineStroker, DotsAreAlikeAndRound)
{
    for (int width = 3; width <= 16; ++width) {
        // Round caps with pattern 2 give single dots. The slanted line puts their centres between
        // pixels, where rounding each dot by itself would make them differ.
        const Stroker dots =
            Stroke({{width, width}, CAP_ROUND, JOIN_ROUND, 2, 0, true}, {{0, 0}, {97, 61}});
        // Must stop here on failure, as the first dot is read next, and comparing needs others
        // beside it.
        ASSERT_GT(dots.outlines.size(), 2u);
        std::vector<POINT> first = dots.outlines[0].points;
        for (const POINTLIST& outline : dots.outlines) {
            std::vector<POINT> dot = outline.points;
            // Moves the dot so that its first point lies on that of the first dot. Equal text then
            // means the same number of points, in the same order, with the same shape.
            GeoOffsetPoints(dot, first[0].x - dot[0].x, first[0].y - dot[0].y);
            EXPECT_EQ(PointText(dot), PointText(first)) << width;
        }
        const RECT box = GeoPointsBounds(first);
        // Odd widths come out exactly too when the pen works on pixels; without that,
        // CapsEndTheLine has 9 covering 10.
        EXPECT_EQ(box.right - box.left, width);
        EXPECT_EQ(box.bottom - box.top, width);
    }
}

// Their ends lie on whole pixels, which may turn them a little.
TEST(WideLineStroker, DiagonalLinesHaveStraightEdges)
{
    constexpr int kEnd = 16; // pixels that may belong to a cap
    // Each line is one pixel off a true diagonal, in varied directions. That one pixel is where an
    // edge could get a notch.
    for (const POINT end : {POINT{60, 61}, {61, 60}, {-60, 61}, {-61, 60}, {60, -61}, {-61, -60}}) {
        for (int width = 2; width <= 16; ++width) {
            const PEN pen{{width, width}, CAP_ROUND, JOIN_ROUND, 0, 0, true};
            const auto pixels = Stroke(pen, {{0, 0}, end}).GetPixels();
            const int right = end.x < 0 ? -1 : 1, down = end.y < 0 ? -1 : 1;
            for (const auto& [x, y] : pixels) {
                // Leaves out the rows near both ends, where a cap rounds the shape and a diagonal
                // neighbour may rightly be missing.
                if (y * down < kEnd || y * down >= 60 - kEnd) continue;
                // Along a straight edge the next pixel in the line's direction is covered as well.
                // A step in the edge leaves some pixel without this neighbour.
                EXPECT_TRUE(pixels.count({x + right, y + down}))
                    << end.x << ',' << end.y << ' ' << width;
            }
        }
    }
}

TEST(WideLineStroker, DashesFollowTheirPattern)
{
    const std::vector<POINT> line = {{0, 0}, {30, 0}};
    // Lengths follow the pen's width, 4 here: flat pattern 2 has dashes and gaps of 4, pattern 7
    // of 8. Round caps shrink pattern 2 to points, so dots 4 wide sit at 0, 8, 16 and 24. Round
    // pattern 1 draws 6 and adds 2 at each end, hence 12-22. The last dash is cut where the line
    // ends, before its cap is added: 26-32.
    struct {
        uint8_t cap;
        uint32_t pattern;
        const char* extents;
    } const cases[] = {
        {CAP_FLAT, 2, "0-4 8-12 16-20 24-28"}, {CAP_FLAT, 7, "0-8 16-24"},
        {CAP_SQUARE, 2, "-2-8 12-20 24-32"},   {CAP_ROUND, 2, "-2-2 6-10 14-18 22-26"},
        {CAP_ROUND, 1, "-2-8 12-22 26-32"},    {CAP_FLAT, 44, "0-30"},
        {CAP_FLAT, 36, "0-4 8-16 20-30"},      {CAP_FLAT, 0, "0-30"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(GetExtents(Stroke({{4, 4}, c.cap, 0, c.pattern}, line)), c.extents)
            << int(c.cap) << ' ' << c.pattern;
    }
    // They go round corners, and aren't joined where the line closes.
    EXPECT_EQ(GetExtents(Stroke({{4, 4}, CAP_FLAT, JOIN_MITER, 8}, {{0, 0}, {10, 0}, {10, 60}})),
              "0-12 8-12 8-12");
    const Stroker square = Stroke({{4, 4}, CAP_FLAT, JOIN_MITER, 7}, kSquare, true);
    // The square is 80 long and the pattern repeats after 16, which makes five dashes with a gap
    // before the start. Pixel (8, 8) would belong to a miter at the first corner; it stays empty
    // because the first dash begins there with a flat end.
    EXPECT_EQ(square.outlines.size(), 5u);
    EXPECT_FALSE(square.GetPixels().count({8, 8}));
}

// Bounds are measured once for all scales: at each of them other dashes meet the corners, and these
// lie on other pixels.
TEST(WideLineStroker, BoundsHoldTheLineAtEveryScale)
{
    const std::vector<POINT> outline{{0, 0}, {900, 130}, {200, 270}, {700, 900}, {0, 0}};
    for (const double scale : {1.0, 0.7, 0.31, 0.2}) {
        std::vector<POINT> points;
        for (const POINT& point : outline)
            points.push_back(
                {int(std::lround(point.x * scale)), int(std::lround(point.y * scale))});
        for (const uint8_t cap : {CAP_ROUND, CAP_FLAT, CAP_SQUARE}) {
            for (const uint8_t join : {JOIN_ROUND, JOIN_BEVEL, JOIN_MITER}) {
                for (uint32_t dashes = 0; dashes < 12; ++dashes) {
                    for (const bool isClosed : {false, true}) {
                        const int32_t width = 100;
                        // Measures the unscaled line with its width of 100 and collects nothing.
                        // These bounds, scaled, have to contain what is stroked from the scaled
                        // points.
                        Stroker measured({{width, width}, cap, join, dashes}, false);
                        measured.Stroke(outline, isClosed, false);
                        // The pen shrinks with the points, so dash lengths shrink too but are
                        // rounded anew: at 0.31 the pen is 31 wide.
                        const int32_t shown = int32_t(width * scale);
                        const RECT box =
                            Stroke({{shown, shown}, cap, join, dashes}, points, isClosed)
                                .GetBounds();
                        const RECT& all = measured.GetBounds();
                        // One unit is allowed on each side for the rounding of points and pen.
                        EXPECT_TRUE(box.left >= all.left * scale - 1 &&
                                    box.top >= all.top * scale - 1 &&
                                    box.right <= all.right * scale + 1 &&
                                    box.bottom <= all.bottom * scale + 1)
                            << scale << ' ' << int(cap) << ' ' << int(join) << ' ' << dashes;
                    }
                }
            }
        }
    }
}

TEST(WideLineStroker, LongLinesComeInPiecesOnlyForRecords)
{
    constexpr int kCorners = 5000;
    // Goes 10 to the right and 20 up or down in turn. No three points lie in line, so none can be
    // dropped and the outline becomes long.
    std::vector<POINT> zigzag;
    for (int i = 0; i < kCorners; ++i)
        zigzag.push_back({i * 10, i % 2 * 20});
    const PEN pen{{6, 6}, CAP_ROUND, JOIN_ROUND};
    EXPECT_EQ(Stroke(pen, zigzag).outlines.size(), 1u);
    Stroker stroker(pen);
    // Has to be called before the line is stroked, as it changes how outlines are handed over.
    // Without it the same line comes in one piece, as checked above.
    stroker.FitIntoRecords();
    EXPECT_TRUE(stroker.Stroke(zigzag, false, false));
    EXPECT_GT(stroker.outlines.size(), 1u);
    // The limit is below 32767, so one more point, the first repeated, still fits a signed 16-bit
    // count.
    for (const POINTLIST& outline : stroker.outlines)
        EXPECT_LT(outline.points.size(), size_t{INT16_MAX}); // metafiles record them closed
    const auto pixels = stroker.GetPixels();
    // The middle of each stretch, such as (5, 10) and (15, 10), must be covered, so no gap opens
    // where one piece ends and the next begins.
    for (int i = 0; i + 1 < kCorners; ++i)
        ASSERT_TRUE(pixels.count({i * 10 + 5, 10})) << i;

    // Only measured, the line has the same bounds and no outlines.
    Stroker measured(pen, false);
    EXPECT_TRUE(measured.Stroke(zigzag, false, false));
    EXPECT_EQ(measured.GetBounds(), stroker.GetBounds());
    EXPECT_TRUE(measured.outlines.empty());

    Stroker stopped(pen);
    stopped.FitIntoRecords();
    // EmitPolygon returns false for the very first piece. The stroker must hand over no more and
    // pass the stop on as its own result.
    stopped.mostOutlines = 1;
    EXPECT_FALSE(stopped.Stroke(zigzag, false, false));
    EXPECT_EQ(stopped.outlines.size(), 1u);
}

// Straight stretches have no points of their own, and tips reach far: both can lead into sight.
TEST(WideLineStroker, WhatShowsStaysWhereTheRestIsLeftOut)
{
    // Right and bottom are included, as isHidden below takes them.
    constexpr PIXELBOX kShown{40, 30, 110, 90};
    std::vector<POINT> spiral;
    for (int i = 0; i < 200; ++i) {
        const double angle = i * 0.37, radius = 5 + i * 0.9;
        const POINT at{int(75 + radius * std::cos(angle)), int(60 + radius * std::sin(angle))};
        // Before every fifth point comes one at the same x and the previous height, which makes a
        // level stretch followed by an upright one. The spiral starts in the middle of the shown
        // box and grows to a radius of about 184, so its lines cross the edges of the box and
        // later pass around it.
        if (i % 5 == 0) spiral.push_back({at.x, spiral.empty() ? at.y : spiral.back().y});
        spiral.push_back(at);
    }
    // Points in a row at y = 60, most of them outside the box although the line runs right through
    // it. Whoever drops hidden points must keep the stretch from 60 to 150 and the place in the
    // dash pattern.
    const std::vector<POINT> level = {{-300, 60}, {-200, 60}, {-100, 60}, {0, 60},    {60, 60},
                                      {150, 60},  {250, 60},  {350, 60},  {350, 400}, {-300, 60}};
    for (const std::vector<POINT>& line : {spiral, level}) {
        for (const uint8_t join : {JOIN_ROUND, JOIN_BEVEL, JOIN_MITER}) {
            for (const uint32_t dashes : {0, 2}) {
                for (const int look : {0, 1, 2, 3}) {
                    // The two lowest bits of look: odd values stroke a curve, 2 and 3 work on
                    // pixels.
                    const bool isCurve = look % 2 == 1, onPixels = look > 1;
                    const PEN pen{{6, 6}, CAP_SQUARE, join, dashes, 0, onPixels};
                    const bool isClosed = line == level;
                    Stroker part(pen);
                    // The visible part must be known before stroking, since the stroker leaves out
                    // what lies elsewhere as it goes.
                    part.ShowOnly(kShown);
                    part.Stroke(line, isClosed, isCurve);
                    auto expected = Stroke(pen, line, isClosed, isCurve).GetPixels();
                    auto pixels = part.GetPixels();
                    const auto isHidden = [&](const std::pair<int, int>& at) {
                        return at.first < kShown.left || at.first > kShown.right ||
                               at.second < kShown.top || at.second > kShown.bottom;
                    };
                    // Outside the box the two strokes may differ as they like, so those pixels are
                    // taken from both before comparing.
                    std::erase_if(expected, isHidden);
                    std::erase_if(pixels, isHidden);
                    EXPECT_EQ(pixels, expected) << int(join) << ' ' << dashes << ' ' << isCurve;
                }
            }
        }
    }
}

// Coordinates of a damaged file: the stroke ends, and soon.
TEST(WideLineStroker, TakesAnyCoordinates)
{
    // The first stretch spans the whole 32-bit range in x and y, so differences and lengths need
    // wider types.
    const std::vector<POINT> far = {
        {INT32_MIN, INT32_MIN}, {INT32_MAX, INT32_MAX}, {INT32_MIN, INT32_MAX}, {0, 0}};
    for (const SIZE size : {SIZE{1, 3}, {1000, 3}, {INT32_MAX, 3}, {8, 8}}) {
        for (const uint32_t dashes : {0u, 2u}) {
            for (const bool bezier : {false, true}) {
                const PEN pen{size, CAP_ROUND, JOIN_MITER, dashes, -32768, true};
                // With a pen of 8 and pattern 2 the first stretch alone would take over 300
                // million dots. The stroker gives up long before that and still reports success,
                // which the helper expects.
                EXPECT_LE(Stroke(pen, far, true, bezier).outlines.size(), 100'001u);
            }
        }
    }
}
