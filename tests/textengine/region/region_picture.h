// Regions as pictures: one character for each unit of width, one line for each row.
#pragma once

#include "textengine/region/band_region.h"

#include <string>
#include <vector>

using PICTURE = std::vector<std::string>;

// A grid may be given that is finer than the rows of the picture; zero means one grid row for
// each.
inline TEREGION RegionOf(const PICTURE& picture, int32_t rowHeight = 10, int32_t grid = 0)
{
    TEREGION region{grid ? grid : rowHeight, {}, {}};
    for (size_t row = 0; row < picture.size(); ++row) {
        std::vector<TESPAN> spans;
        for (size_t x = 0; x < picture[row].size(); ++x) {
            if (picture[row][x] != '#') continue;
            // A span's right edge is the place after its last '#', so a span that ends at x is
            // continued and anything else begins a new one: "##.#" gives 0 to 2 and 3 to 4.
            if (spans.empty() || spans.back().right != int32_t(x))
                spans.push_back({int32_t(x), int32_t(x)});
            ++spans.back().right;
        }
        TeRegionAddRows(region, int32_t(row) * rowHeight, int32_t(row + 1) * rowHeight, spans);
    }
    region.frame = TeRegionBounds(region);
    return region;
}

inline PICTURE PictureOf(const TEREGION& region, int32_t width, int32_t rows)
{
    PICTURE picture(size_t(rows), std::string(size_t(width), '.'));
    for (int32_t row = 0; row < rows; ++row) {
        for (int32_t x = 0; x < width; ++x) {
            // Each grid row is tested at its top line only. What lies above or to the left of 0
            // doesn't show.
            if (TeRegionContainsPoint(region, {x, row * region.grid})) picture[row][x] = '#';
        }
    }
    return picture;
}
