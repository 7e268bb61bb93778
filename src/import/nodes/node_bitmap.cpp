/*
 * Turns rows of pixels as devices and older drawings keep them into a raster image. ImpMakeImage
 * checks depth and size before it allocates anything, then fills the image row by row, through
 * JoinPlanes if there are several planes. Both read through GetRow, which never reaches past the
 * data.
 */
#include "import/nodes/node_bitmap.h"

#include <algorithm>

namespace
{

constexpr uint64_t kLargestImage = 256 << 20;

std::span<const uint8_t> GetRow(const NODEBITMAP& bitmap, size_t index)
{
    // Rows that are cut off come back short or empty: with 4 bytes per row and 10 in all, row 2
    // has 2 bytes and row 3 none.
    const size_t start = std::min(index * bitmap.bytesPerRow, bitmap.rows.size());
    return std::span(bitmap.rows)
        .subspan(start, std::min<size_t>(bitmap.bytesPerRow, bitmap.rows.size() - start));
}

// Pixels of one bit in several planes become places in a table.
void JoinPlanes(const NODEBITMAP& bitmap, uint32_t y, uint8_t* pixels)
{
    for (uint32_t plane = 0; plane < bitmap.planes; ++plane) {
        const std::span<const uint8_t> row = GetRow(bitmap, size_t{y} * bitmap.planes + plane);
        const size_t known = std::min<size_t>(bitmap.width, 8 * row.size());
        for (size_t x = 0; x < known; ++x) {
            // Plane 0 gives the lowest bit: 1, 0 and 1 in three planes make 5. The pixels must be
            // 0 beforehand.
            pixels[x] |= uint8_t((row[x / 8] >> (7 - x % 8) & 1) << plane);
        }
    }
}

} // namespace

CRaster ImpMakeImage(const NODEBITMAP& bitmap, COLORREF zeros, COLORREF ones)
{
    const bool hasPlanes = bitmap.planes > 1;
    // Each plane takes one bit of a pixel's byte, hence at most 8.
    if (hasPlanes && (bitmap.bitsPerPixel != 1 || bitmap.planes > 8)) return {};
    const uint32_t depth = hasPlanes ? 8 : bitmap.bitsPerPixel;
    const uint64_t size = RasterRowSize(bitmap.width, depth) * bitmap.height;
    if ((RasterColorCount(depth) == 0 && depth != 24) || size > kLargestImage) return {};

    std::vector<COLORVALUE> colors = bitmap.colors;
    if (colors.empty() && depth == 1) {
        colors.resize(2);
        ColorFromColorRef(colors[0], zeros);
        ColorFromColorRef(colors[1], ones);
    }
    CRaster image = RasterMake(int32_t(bitmap.width), int32_t(bitmap.height), depth);
    if (!image) return image;
    RasterSetPalette(image, colors); // also without any: files hold one for each value of a pixel
    const size_t wanted = (size_t{bitmap.width} * depth + 7) / 8;
    for (uint32_t y = 0; y < bitmap.height; ++y) {
        uint8_t* const pixels = image.Row(int32_t(y));
        if (hasPlanes) {
            JoinPlanes(bitmap, y, pixels);
            continue;
        }
        const std::span<const uint8_t> row = GetRow(bitmap, y);
        std::copy_n(row.begin(), std::min(row.size(), wanted), pixels);
        if (depth != 24) continue;
        for (uint32_t x = 0; x < bitmap.width; ++x) {
            // The rows have red first, the raster blue.
            std::swap(pixels[3 * x], pixels[3 * x + 2]);
        }
    }
    return image;
}
