// Which pixels a scan covers, as spans, as rectangles and as outlines.
#include "geometry/scan/polygon_scan.h"
#include "geometry/scan/rect_collector.h"
#include "geometry/scan/span_region_collector.h"
#include "geometry/scan/span_renderer.h"

#include "geometry/point_text.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace
{

// The renderer does not clip, so whatever Scan draws must have coordinates from 0 to 47.
constexpr int kSize = 48;

// Rows of text, '#' where a pixel is covered.
using Picture = std::vector<std::string>;

Picture EmptyPicture()
{
    return Picture(kSize, std::string(kSize, '.'));
}

// Turns the spans of a scan into a picture. The base class walks the polygons and calls EmitSpan
// for each span; both ends are covered.
class PictureRenderer final : public CSpanRenderer
{
public:
    using CSpanRenderer::CSpanRenderer;
    Picture picture = EmptyPicture();

private:
    bool EmitSpan(int32_t x1, int32_t x2, int32_t y) override
    {
        EXPECT_LE(x1, x2);
        // Finding no covered pixel from x1 onward proves that the spans of a row come from left to
        // right and do not overlap.
        EXPECT_EQ(picture[size_t(y)].find('#', size_t(x1)), std::string::npos) << "not in order";
        std::fill(&picture[size_t(y)][size_t(x1)], &picture[size_t(y)][size_t(x2)] + 1, '#');
        return true;
    }
};

Picture Scan(POLYVIEW polygons, bool winding, bool halfOpen)
{
    PictureRenderer renderer(winding, halfOpen);
    EXPECT_TRUE(renderer.ScanPolygons(polygons));
    return renderer.picture;
}

// The same rule without any cleverness: each row asks every edge for its columns.
Picture ScanSlowly(const POINTLIST& polygon, bool winding)
{
    struct Crossing {
        int32_t x1, x2;
        int direction;
    };
    Picture picture = EmptyPicture();
    for (int32_t y = 0; y < kSize; ++y) {
        std::vector<Crossing> crossings;
        for (size_t i = 0; i < polygon.points.size(); ++i) {
            const POINT a = polygon.points[i];
            const POINT b = polygon.points[(i + 1) % polygon.points.size()];
            // An edge owns its upper row but not its lower one. A corner between two edges running
            // on downward thus counts once, and level edges count not at all.
            if (y < std::min(a.y, b.y) || y >= std::max(a.y, b.y)) continue;
            Crossing& crossing = crossings.emplace_back();
            GeoEdgeSpanOnRow(a, b, y, false, crossing.x1, crossing.x2);
            crossing.direction = a.y < b.y ? 1 : -1;
        }
        std::sort(crossings.begin(), crossings.end(),
                  [](const Crossing& a, const Crossing& b) { return a.x1 < b.x1; });
        int depth = 0;
        int32_t from = 0, to = 0;
        // An area opens where the depth leaves 0 and closes where it returns, reaching to the
        // furthest x2 on the way. With directions 1, 1, -1, -1 the winding depth goes 1, 2, 1, 0
        // and makes one span; the other rule goes 1, 0, 1, 0 and makes two.
        for (const Crossing& crossing : crossings) {
            if (depth == 0) from = to = crossing.x1;
            to = std::max(to, crossing.x2);
            depth = winding ? depth + crossing.direction : 1 - depth;
            if (depth != 0) continue;
            for (int32_t x = from; x < to; ++x)
                picture[size_t(y)][size_t(x)] = '#';
        }
    }
    return picture;
}

// The outline may cross itself and repeat points, and one or two points make a shape without area.
POINTLIST RandomPolygon(std::mt19937& random, int points)
{
    POINTLIST polygon;
    while (points-- > 0)
        polygon.points.push_back({int(random() % kSize), int(random() % kSize)});
    return polygon;
}

// Uses the even-odd rule. The boxes are written with their last column and row included.
std::string RectsOf(POLYVIEW polygons, bool halfOpen)
{
    std::string text;
    EXPECT_TRUE(GeoPolyListScanRects(
        polygons,
        [&](const PIXELBOX& box) {
            text += RectText(box) + "; ";
            return true;
        },
        false, halfOpen));
    return text;
}

// Records each rectangle at the moment the collector lets go of it, so a test can see when that
// happens as well as what comes out.
class RectCollectorLog final : public CRectCollector
{
public:
    std::string text;

private:
    bool PaintRect(const PIXELBOX& box) override
    {
        text += RectText(box) + "; ";
        return true;
    }
};

// Records the outlines as the collector finishes them.
class OutlineLog final : public CSpanRegionCollector
{
public:
    using CSpanRegionCollector::CSpanRegionCollector;
    std::string text;

private:
    bool EmitOutline(std::span<const POINT> outline) override
    {
        text += PointText(outline) + "; ";
        return true;
    }
};

} // namespace

TEST(PolygonScan, HalfOpenPolygonsLieSideBySide)
{
    const POINTLIST box{{{2, 1}, {12, 1}, {12, 5}, {2, 5}}};
    // Column 12 and row 5 are left to the neighbour in the half-open scan; the closed one takes
    // them too.
    EXPECT_EQ(RectsOf({&box, 1}, true), "2,1 11,4; ");
    EXPECT_EQ(RectsOf({&box, 1}, false), "2,1 12,5; ");
    // The bars of a letter keep their thickness, wherever their lower edge lies.
    const POINTLIST letter{{{0, 0}, {9, 0}, {9, 2}, {3, 2}, {3, 6}, {9, 6}, {9, 8}, {0, 8}}};
    // Both bars are two units high and cover two rows each, 0 to 1 and 6 to 7. In the closed scan
    // they cover three.
    EXPECT_EQ(RectsOf({&letter, 1}, true), "0,0 8,1; 0,2 2,5; 0,6 8,7; ");
    EXPECT_EQ(RectsOf({&letter, 1}, false), "0,0 9,2; 0,3 3,5; 0,6 9,8; ");

    const POINTLIST flat{{{4, 3}, {9, 3}, {1, 3}}};
    EXPECT_EQ(RectsOf({&flat, 1}, true), "");
    EXPECT_EQ(RectsOf({&flat, 1}, false), "1,3 9,3; ");
    const POINTLIST none;
    EXPECT_EQ(RectsOf({&none, 1}, false), "");
}

TEST(PolygonScan, HolesDependOnTheRule)
{
    // Both rectangles run the same way round, so the winding depth inside the inner one is 2 and
    // it stays filled. The even-odd rule leaves it open.
    const POINTLIST polygons[] = {{{{0, 0}, {20, 0}, {20, 9}, {0, 9}}},
                                  {{{5, 3}, {15, 3}, {15, 6}, {5, 6}}}};
    EXPECT_EQ(Scan(polygons, false, true)[4].substr(0, 22), "#####..........#####..");
    EXPECT_EQ(Scan(polygons, true, true)[4].substr(0, 22), "####################..");
    // The hole's own outline belongs to the area.
    EXPECT_EQ(Scan(polygons, false, false)[3].substr(0, 22), "#####################.");
    // The closed scan covers columns 5 and 15 as well, so the hole shrinks from ten columns to
    // nine.
    EXPECT_EQ(Scan(polygons, false, false)[4].substr(0, 22), "######.........######.");
}

TEST(PolygonScan, AgreesWithAskingEveryEdge)
{
    std::mt19937 random(4);
    for (int i = 0; i < 1500; ++i) {
        // One to fourteen points, so single points and plain lines are tried as well.
        const POINTLIST polygon = RandomPolygon(random, 1 + i % 14);
        for (const bool winding : {false, true})
            ASSERT_EQ(Scan({&polygon, 1}, winding, true), ScanSlowly(polygon, winding))
                << PointText(polygon.points);
    }
}

TEST(PolygonScan, ClosedAreasHoldEveryVertex)
{
    std::mt19937 random(5);
    for (int i = 0; i < 500; ++i) {
        const POINTLIST polygon = RandomPolygon(random, 3 + i % 6);
        const Picture closed = Scan({&polygon, 1}, i % 2, false);
        for (const POINT& point : polygon.points)
            ASSERT_EQ(closed[size_t(point.y)][size_t(point.x)], '#') << PointText(polygon.points);
    }
}

TEST(PolygonScan, AFewRowsAreThoseOfTheWholeScan)
{
    std::mt19937 random(6);
    for (int i = 0; i < 400; ++i) {
        const POINTLIST polygon = RandomPolygon(random, 3 + i % 9);
        // The last row may lie below the picture, where the polygon has nothing to draw.
        const int first = int(random() % kSize), last = first + int(random() % 6);
        Picture whole = Scan({&polygon, 1}, false, i % 2);
        for (int y = 0; y < kSize; ++y) {
            if (y < first || y > last) whole[size_t(y)] = std::string(kSize, '.');
        }
        PictureRenderer renderer(false, i % 2);
        renderer.ScanPolygons({&polygon, 1}, first, last);
        ASSERT_EQ(renderer.picture, whole) << PointText(polygon.points) << " from " << first;
    }
    // Coordinates at the ends of the range: only the rows that are asked for take time.
    const POINTLIST vast{{{INT32_MIN, INT32_MIN}, {INT32_MAX, INT32_MIN}, {0, INT32_MAX}}};
    std::string rects;
    GeoPolyListScanRects(
        {&vast, 1},
        [&](const PIXELBOX& box) {
            rects += RectText(box);
            return true;
        },
        false, false, -1, -1);
    // Row -1 is half-way down the triangle, where it is half as wide as at its top: from -2^30 to
    // 2^30.
    EXPECT_EQ(rects, "-1073741824,-1 1073741824,-1");
}

TEST(PolygonScan, AreasMayLieAtTheEndsOfTheRange)
{
    constexpr int32_t low = INT32_MIN, high = INT32_MAX;
    const POINTLIST flat{{{low, 0}, {low, 5}, {low, 2}}};
    // The area has no width at the lowest column; a last column of one less would not fit into 32
    // bits.
    EXPECT_EQ(RectsOf({&flat, 1}, true), "");
    const POINTLIST corner{{{high - 5, 0}, {high, 0}, {high, 2}, {high - 5, 2}}};
    std::string outlines;
    EXPECT_TRUE(GeoPolyListScanOutlines(
        {&corner, 1},
        [&](std::span<const POINT> outline) {
            outlines += PointText(outline);
            return true;
        },
        false, false));
    // Outlines run along the far side of the last pixel, so rows 0 to 2 end at 3. The same step at
    // the right would pass INT32_MAX, so the edge stays there.
    EXPECT_EQ(outlines, "2147483642,0 2147483642,3 2147483647,3 2147483647,0");
}

TEST(PolygonScan, StopsWhenTold)
{
    const POINTLIST letter{{{0, 0}, {9, 0}, {9, 2}, {3, 2}, {3, 6}, {0, 6}}};
    int calls = 0;
    // Returns false at its first call. The generic parameter lets it take boxes and outlines
    // alike, and the running count shows that each scan makes one call and no more.
    const auto stop = [&](const auto&) { return ++calls < 1; };
    EXPECT_FALSE(GeoPolyListScanRects({&letter, 1}, stop, false, true));
    EXPECT_EQ(calls, 1);
    EXPECT_FALSE(GeoPolyListScanOutlines({&letter, 1}, stop, false, true));
    EXPECT_EQ(calls, 2);
}

TEST(RectCollector, KeepsTenRectanglesInOrder)
{
    RectCollectorLog log;
    // The second row has the same ten spans, so each one lengthens the rectangle above it and
    // nothing needs to be painted.
    for (int row = 0; row < 2; ++row) {
        for (int i = 0; i < 10; ++i)
            log.AddSpan(i * 10, i * 10 + 5, row);
    }
    EXPECT_EQ(log.text, "");
    log.AddSpan(100, 105, 1); // no room: the one at the right goes
    EXPECT_EQ(log.text, "90,0 95,1; ");
    log.text.clear();
    // Columns 3 to 12 overlap 0 to 5 and 10 to 15 without matching either, so both are painted
    // before the new span takes their place.
    log.AddSpan(3, 12, 2); // covers two of them in part
    EXPECT_EQ(log.text, "0,0 5,1; 10,0 15,1; ");
    log.text.clear();
    EXPECT_TRUE(log.FlushRects());
    EXPECT_EQ(log.text.substr(0, 26), "3,2 12,2; 20,0 25,1; 30,0 ");
    log.text.clear();
    // Flushing empties the collector; a second time there is nothing left.
    EXPECT_TRUE(log.FlushRects());
    EXPECT_EQ(log.text, "");
}

TEST(SpanRegions, JoinWhatTouches)
{
    OutlineLog log(false);
    // When collecting by rows, the second argument is the bottom row of the box.
    log.AddSpan({0, 0, 9, 0}, 0);
    log.AddSpan({0, 1, 9, 1}, 1);
    log.AddSpan({0, 3, 9, 3}, 3); // a row between them
    EXPECT_TRUE(log.FlushAll());
    // Corners lie on the edges of pixels: columns 0 to 9 and rows 0 to 1 are bounded by 10 and 2.
    // Row 2 is missing, so the last span starts an outline of its own.
    EXPECT_EQ(log.text, "0,0 0,2 10,2 10,0; 0,3 0,4 10,4 10,3; ");

    OutlineLog legs(false); // two areas that meet below
    legs.AddSpan({0, 0, 4, 5}, 5);
    legs.AddSpan({20, 0, 24, 5}, 5);
    // This box touches both legs and joins them into one outline of eight points.
    legs.AddSpan({0, 6, 24, 9}, 9);
    EXPECT_TRUE(legs.FlushAll());
    EXPECT_EQ(legs.text, "0,0 0,10 25,10 25,0 20,0 20,6 5,6 5,0; ");

    OutlineLog columns(true);
    // When collecting by columns, the second argument is the right column, 5, not the bottom row.
    columns.AddSpan({3, 0, 5, 9}, 5);
    EXPECT_TRUE(columns.FlushAll());
    EXPECT_EQ(columns.text, "3,0 6,0 6,10 3,10; ");
}

TEST(SpanRegions, AFullTableHandsOutWhatIsFinished)
{
    OutlineLog log(false);
    // The gaps of two columns keep the 64 spans apart, so each takes a place of its own.
    for (int i = 0; i < 64; ++i)
        log.AddSpan({i * 4, 10, i * 4 + 1, 10}, 10);
    // The table is full and this box ends at row 6, above the spans waiting at row 10, so it is
    // handed out itself.
    log.AddSpan({2, 5, 4, 6}, 6);
    EXPECT_EQ(log.text, "2,5 2,7 5,7 5,5; ");
    log.text.clear();
    log.AddSpan({0, 20, 1, 20}, 20);
    // One finished area is enough to make room; the other 63 stay.
    EXPECT_EQ(log.text, "0,10 0,11 2,11 2,10; ");
}

TEST(SpanRegions, OutlinesCoverTheSameArea)
{
    const POINTLIST ring[] = {{{{0, 0}, {20, 0}, {20, 20}, {0, 20}}},
                              {{{5, 5}, {15, 5}, {15, 15}, {5, 15}}}};
    Picture covered = EmptyPicture();
    EXPECT_TRUE(GeoPolyListScanOutlines(
        ring,
        [&](std::span<const POINT> outline) {
            const POINTLIST polygon{{outline.begin(), outline.end()}};
            // The outline is scanned half-open because its corners already lie beyond the last
            // pixel; a closed scan would make the area one column and one row too large.
            const Picture part = Scan({&polygon, 1}, false, true);
            for (int y = 0; y < kSize; ++y) {
                for (int x = 0; x < kSize; ++x) {
                    if (part[size_t(y)][size_t(x)] == '#') covered[size_t(y)][size_t(x)] = '#';
                }
            }
            return true;
        },
        false, true));
    // Equality also demands that no outline fills the hole.
    EXPECT_EQ(covered, Scan(ring, false, true));
}
