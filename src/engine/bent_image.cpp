#include "engine/bent_image.h"

#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "geometry/shapes/shape_record.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/coordinate_map.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace
{

// Points of the image in the symbol's space, row by row. Places count from 0 to 1 across and down.
std::vector<POINT> MakeGrid(const std::array<POINT, 4>& corners, std::span<const double> across,
                            std::span<const double> down)
{
    const auto& [topLeft, bottomLeft, bottomRight, topRight] = corners;
    std::vector<POINT> grid;
    for (const double y : down) {
        for (const double x : across) {
            const auto between = [x, y](double a, double b, double c, double d) {
                return GeoRound((1 - y) * (a + (b - a) * x) + y * (c + (d - c) * x));
            };
            grid.push_back({between(topLeft.x, topRight.x, bottomLeft.x, bottomRight.x),
                            between(topLeft.y, topRight.y, bottomLeft.y, bottomRight.y)});
        }
    }
    return grid;
}

// Between the parts: where they lie, and the image's own pixels there. Large pixels have several
// parts, an odd number, so that the next pixel begins in the middle of one.
struct BORDERS {
    BORDERS(int32_t first, int32_t last, int32_t wanted)
    {
        const int64_t length = std::max(std::abs(last - first), 1);
        const int64_t perPixel = wanted > length ? (wanted + length - 1) / length | 1 : 1;
        const int64_t units = length * perPixel, parts = perPixel > 1 ? units : wanted;
        for (int64_t i = 0; i <= parts; ++i) {
            const int64_t unit = units * i / parts;
            const auto pixel = int32_t((unit + perPixel / 2) / perPixel);
            places.push_back(double(unit) / double(units));
            pixels.push_back(last < first ? first - pixel : std::min(first + pixel, last));
        }
    }

    std::vector<int32_t> pixels;
    std::vector<double> places;
};

constexpr int32_t kSamples = 16; // steps across and down

// How many parts in one direction stray from their lines by half a pixel at most. These bend most
// between three neighbours of the grid, which lie so many points apart.
int32_t CountParts(const COORDMAP& map, std::span<const POINT> onPage, size_t step)
{
    constexpr int32_t kMostParts = 128;
    constexpr size_t kRow = kSamples + 1;
    double bend = 0;
    for (size_t i = 0; i < onPage.size(); ++i) {
        const size_t at = step == 1 ? i % kRow : i / kRow;
        if (at == 0 || at == kSamples) continue;
        const POINT before = onPage[i - step], here = onPage[i], after = onPage[i + step];
        DPOINT off{double(before.x) - 2.0 * here.x + after.x,
                   double(before.y) - 2.0 * here.y + after.y};
        XformTransformDVectors(map.GetPageToDevice(), {&off, 1});
        bend = std::max(bend, std::hypot(off.x, off.y));
    }
    const int32_t parts = GeoRound(std::ceil(kSamples * std::sqrt(bend) / 2));
    return std::clamp(parts, 1, kMostParts);
}

} // namespace

bool GreBendImage(const COORDMAP& map, const std::array<POINT, 4>& corners, const PIXELBOX& part,
                  ImagePartSink draw)
{
    const BORDERS even(0, kSamples, kSamples);
    std::vector<POINT> samples = MakeGrid(corners, even.places, even.places);
    CoordMapModelToPage(map, samples);
    const BORDERS across(part.left, part.right, CountParts(map, samples, 1));
    const BORDERS down(part.top, part.bottom, CountParts(map, samples, kSamples + 1));
    const size_t columns = across.places.size() - 1, rows = down.places.size() - 1;
    std::vector<POINT> grid = MakeGrid(corners, across.places, down.places);
    CoordMapModelToDevice(map, grid);
    for (size_t y = 0; y < rows; ++y) {
        const POINT* const above = &grid[y * (columns + 1)];
        const POINT* const below = above + columns + 1;
        for (size_t x = 0; x < columns; ++x) {
            if (!draw({above[x], below[x], below[x + 1], above[x + 1]},
                      {across.pixels[x], down.pixels[y], across.pixels[x + 1], down.pixels[y + 1]}))
                return false;
        }
    }
    return true;
}

RECT GreMeasureBentImage(const COORDMAP& map, std::span<const POINT> corners)
{
    SHAPEREC frame = ShapeInitPoints(SHAPE_POLYLINE, corners, true);
    AFFINEMATRIX toDevice;
    CoordMapShapeToDevice(map, frame, &toDevice);
    return GeoPointsBounds(frame.points);
}
