// Outlines of what polygons cover show the same as these, whatever rule fills them.
#include "geometry/points/covered_outline.h"
#include "geometry/scan/polygon_scan.h"

#include "geometry/point_text.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace
{

// Paints polygons into square pictures of characters and compares what is covered before and after
// an outline is taken, cut or thinned. RandomPolygons supplies the figures, Fill paints one on a
// fresh picture, and FindDifference measures how far two pictures disagree. Paint adds to the
// picture it is given, so several pieces can be laid side by side and overlaps show. The
// generators have fixed seeds, so a failing round comes back on the next run. Small figures are
// compared as text instead.
constexpr int kSize = 256;
using Picture = std::vector<std::string>; // '#' where a pixel is covered, '2' where it is twice

void Paint(Picture& picture, POLYVIEW polygons, bool isWinding)
{
    GeoPolyListScanRects(
        polygons,
        [&](const PIXELBOX& box) {
            // The right and bottom edges belong to the box, hence <= in both loops.
            for (int32_t y = box.top; y <= box.bottom; ++y) {
                for (int32_t x = box.left; x <= box.right; ++x) {
                    // Nothing checks the range here, so figures have to stay within 0 to 255.
                    // Those of RandomPolygons do: with a grid of 32 the largest coordinate is 7 *
                    // 32 = 224.
                    char& pixel = picture[size_t(y)][size_t(x)];
                    pixel = pixel == '.' ? '#' : '2';
                }
            }
            return true;
        },
        isWinding, true);
}

Picture Fill(POLYVIEW polygons, bool isWinding)
{
    Picture picture(kSize, std::string(kSize, '.'));
    Paint(picture, polygons, isWinding);
    return picture;
}

// How wide and high the largest square is where the pictures differ. Cuts at whole units may move
// the edges of a figure by one pixel, and what is thinner than two may vanish.
int FindDifference(const Picture& a, const Picture& b)
{
    int largest = 0;
    // One column more than the picture: index 0 stays 0 and stands for the missing neighbour left
    // of the first pixel.
    std::vector<int> above(kSize + 1), here(kSize + 1);
    for (size_t y = 0; y < kSize; ++y) {
        for (size_t x = 0; x < kSize; ++x) {
            // A square that ends at this pixel is one larger than the smallest of those ending
            // above left, above and left of it. A 3 by 3 patch thus counts up to 3, while a line
            // one pixel thick stays at 1 however long it is.
            here[x + 1] = a[y][x] == b[y][x] ? 0 : 1 + std::min({above[x], above[x + 1], here[x]});
            largest = std::max(largest, here[x + 1]);
        }
        above = here;
    }
    return largest;
}

// On a coarse grid many sides lie on one another, and many points on sides.
POLYLIST RandomPolygons(std::mt19937& random, int grid)
{
    POLYLIST list;
    list.polygons.resize(1 + random() % 3);
    for (POINTLIST& polygon : list.polygons) {
        // From 0 to 11 points, so empty polygons, single points and mere lines occur too.
        polygon.points.resize(random() % 12);
        for (POINT& point : polygon.points)
            point = {int(random() % (kSize / grid)) * grid, int(random() % (kSize / grid)) * grid};
    }
    return list;
}

// Each polygon ends in a semicolon, so even an empty one shows in the text.
std::string Text(const POLYLIST& list)
{
    std::string text;
    for (const POINTLIST& polygon : list.polygons)
        text += PointText(polygon.points) + "; ";
    return text;
}

// All boxes turn the same way, so under the winding rule they add up where they overlap and never
// cancel.
POLYLIST Boxes(std::initializer_list<RECT> boxes)
{
    POLYLIST list;
    for (const RECT& box : boxes) {
        list.polygons.push_back({{{box.left, box.top},
                                  {box.right, box.top},
                                  {box.right, box.bottom},
                                  {box.left, box.bottom}}});
    }
    return list;
}

} // namespace

TEST(CoveredOutline, ShowsWhatThePolygonsShowByEitherRule)
{
    std::mt19937 random(5);
    for (int round = 0; round < 400; ++round) {
        // The remainder is taken before the shift, so the grid runs through 1, 2, 4, 8, 16 and 32.
        const POLYLIST list = RandomPolygons(random, 1 << round % 6);
        for (const bool isWinding : {false, true}) {
            const POLYLIST outline = GeoCoveredOutline(list.polygons, isWinding);
            const Picture shown = Fill(outline.polygons, false);
            // The outline has to fill alike by both rules, to the pixel. Only the comparison with
            // the original polygons is given some room.
            EXPECT_EQ(shown, Fill(outline.polygons, true)) << Text(list);
            EXPECT_LE(FindDifference(shown, Fill(list.polygons, isWinding)), 2) << Text(list);
        }
    }
}

TEST(CoveredOutline, HasOnlySidesAtTheEdge)
{
    // Sides between such ends are longer than 32 bits can hold. The outline comes back limited to
    // 1073741823, which is 2^30 - 1.
    constexpr int32_t kFar = INT32_MAX;
    const struct {
        const char* name;
        POLYLIST polygons;
        // Sides within the figure disappear, but points where boxes meet on the edge stay, such as
        // 4,0 and 4,4 for two side by side. The bow passes its crossing 4,4 twice.
        const char* outline;
    } cases[] = {
        {"nothing", {{{}, {{{1, 1}}}, {{{1, 1}, {5, 9}}}}}, ""},
        {"a box", Boxes({{0, 0, 9, 9}}), "0,0 0,9 9,9 9,0; "},
        {"one over another", Boxes({{0, 0, 6, 6}, {3, 3, 9, 9}}),
         "0,0 0,6 3,6 3,9 9,9 9,3 6,3 6,0; "},
        {"one in another", Boxes({{0, 0, 9, 9}, {3, 3, 6, 6}}), "0,0 0,9 9,9 9,0; "},
        {"side by side", Boxes({{0, 0, 4, 4}, {4, 0, 9, 4}}), "0,0 0,4 4,4 9,4 9,0 4,0; "},
        {"a bow", {{{{{0, 0}, {8, 8}, {8, 0}, {0, 8}}}}}, "0,0 0,8 4,4 8,8 8,0 4,4; "},
        {"without end", Boxes({{-kFar, -kFar, kFar, kFar}, {0, 0, kFar, kFar}}),
         "-1073741823,-1073741823 -1073741823,1073741823 0,1073741823 1073741823,1073741823 "
         "1073741823,0 1073741823,-1073741823; "},
    };
    for (const auto& [name, polygons, outline] : cases)
        EXPECT_EQ(Text(GeoCoveredOutline(polygons.polygons, true)), outline) << name;
}

TEST(CommonOutline, CutsAFigureToBandsWithoutGaps)
{
    std::mt19937 random(6);
    for (int round = 0; round < 100; ++round) {
        const POLYLIST list = RandomPolygons(random, 1);
        const Picture whole = Fill(list.polygons, true);
        const POLYLIST figure = GeoCoveredOutline(list.polygons, true);
        // All bands go into this one picture, so a gap stays '.' and a doubled pixel becomes '2';
        // both count as differences.
        Picture shown(kSize, std::string(kSize, '.'));
        const int width = 3 + int(random() % 40), lean = int(random() % 200);
        // The bands lean to the right by lean on their way down, so the first starts that far left
        // to reach the lower left corner. Each begins on the very side where the last one ended.
        for (int left = -lean; left < kSize; left += width) {
            const POINTLIST band{{{left, -1},
                                  {left + width, -1},
                                  {left + width + lean, kSize},
                                  {left + lean, kSize}}};
            Paint(shown, GeoCommonOutline(figure.polygons, {&band, 1}).polygons, false);
        }
        EXPECT_LE(FindDifference(shown, whole), 2) << Text(list);
    }
}

TEST(KeepNear, ShowsTheSameThereWithFewerPoints)
{
    std::mt19937 random(7);
    for (int round = 0; round < 400; ++round) {
        POLYLIST list = RandomPolygons(random, 1 << round % 6);
        // Fewer than three points enclose no area.
        std::erase_if(list.polygons, [](const POINTLIST& line) { return line.points.size() < 3; });
        // At most 199 + 49 = 248, so the box stays within the picture. A size of 0 leaves no rows
        // to compare.
        const int left = int(random() % 200), top = int(random() % 200), size = int(random() % 50);
        const POLYLIST box = Boxes({{left, top, left + size, top + size}});
        const POLYLIST near = GeoKeepNear(list.polygons, box.polygons);
        // Points may only go if both rules still agree near the box, so keeping the covered area
        // by one of them is not enough.
        for (const bool isWinding : {false, true}) {
            const Picture whole = Fill(list.polygons, isWinding),
                          shown = Fill(near.polygons, isWinding);
            for (size_t y = size_t(top); y < size_t(top + size); ++y) {
                const auto part = [&](const Picture& picture) {
                    return picture[y].substr(size_t(left), size_t(size));
                };
                // Unlike the outlines above, this must match exactly, with no pixel of tolerance.
                ASSERT_EQ(part(shown), part(whole)) << Text(list) << "near " << Text(box);
            }
        }
    }
    // Only the middle bar touches the box. It is kept whole from 20 to 29 and not cut to the box's
    // 22 to 27.
    const POLYLIST bars = Boxes({{0, 0, 9, 99}, {20, 0, 29, 99}, {40, 0, 49, 99}});
    const POLYLIST near = GeoKeepNear(bars.polygons, Boxes({{22, 0, 27, 99}}).polygons);
    EXPECT_EQ(Text(near), "20,0 29,0 29,99 20,99; ");
}
