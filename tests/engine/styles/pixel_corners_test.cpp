// Polygons between pixels against the pixels that they cover.
#include "engine/styles/strokes/pixel_corners.h"

#include "geometry/points/rectangles.h"

#include <gtest/gtest.h>

#include <random>

namespace
{

// Checks polygons given in fractions of a pixel against the whole-pixel polygons made from them.
// Random corners go through the conversion, then CountTurns walks both outlines for random visible
// pixels, one in whole pixels and one in units of kPixel. The counts must agree with their sign,
// so the result holds for alternate and winding fills alike.
constexpr int64_t kPixel = 1 << kPixelFractionBits;

// Row by row: how many edges lie on a pixel or to its left, less those that go up.
int CountTurns(const std::vector<POINT>& polygon, int64_t unit, int64_t x, int64_t y)
{
    int turns = 0;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const POINT from = polygon[i], to = polygon[(i + 1) % polygon.size()];
        const bool goesDown = from.y < to.y;
        const POINT high = goesDown ? from : to, low = goesDown ? to : from;
        // The rows of an edge include its upper end but not its lower one, so a corner between two
        // edges going the same way counts once. Level edges drop out, as both ends share one y.
        if (y * unit < high.y || y * unit >= low.y) continue;
        const int64_t dx = int64_t{low.x} - high.x, dy = int64_t{low.y} - high.y;
        if ((x * unit - high.x) * dy >= (y * unit - high.y) * dx) turns += goesDown ? 1 : -1;
    }
    return turns;
}

} // namespace

TEST(PixelCorners, CoverTheSameVisiblePixels)
{
    std::mt19937 random(1);
    for (const int size : {3, 40, 300}) {
        for (int round = 0; round < 100; ++round) {
            // A grid of kPixel puts the corners on whole pixels, where edges pass exactly through
            // the points tested; a grid of 1 leaves the finest fractions.
            const int grid = 1 << random() % (kPixelFractionBits + 1); // edges through pixels, too
            std::vector<POINT> fine(3 + random() % 4), corners;
            const auto pick = [&] {
                return int32_t(random() % uint32_t(size * kPixel)) / grid * grid;
            };
            for (POINT& point : fine)
                point = {pick() - size / 2 * int32_t(kPixel), pick()};
            const PIXELBOX visible{-size / 2, round % 2 * size / 4, round % 3 * size / 6, size - 1};
            StrokeFindPixelCorners(fine, visible, corners);
            EXPECT_LE(corners.size(), fine.size() * 20);
            for (int i = 0; i < 2000; ++i) {
                const SIZE extent = GeoCountPixels(visible);
                const int x = visible.left + int(random() % uint32_t(extent.cx));
                const int y = visible.top + int(random() % uint32_t(extent.cy));
                ASSERT_EQ(CountTurns(corners, 1, x, y), CountTurns(fine, kPixel, x, y))
                    << size << ' ' << round << ": " << x << ',' << y;
            }
        }
    }
}
