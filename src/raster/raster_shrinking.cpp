// Rows are added up first, all columns at once, and then what belongs to each pixel of a row.
#include "raster/raster_shrinking.h"

#include "geometry/points/rectangles.h"
#include "raster/pixel_reader.h"
#include "raster/raster_sampling.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace
{

constexpr int64_t kMostMerged = 4;
constexpr int32_t kShares = 12; // which one to four pixels divide evenly

struct MERGED { // columns or rows that one pixel stands for
    int32_t first, step, count;
    int32_t share = kShares / count; // of each
};

// Each pixel of the image belongs to one alone, so that letters in it stay sharp. Of many, a few
// stand for all.
MERGED FindMerged(const SAMPLING& sampling, int32_t position)
{
    if (!sampling.IsShrunk()) return {sampling.SourceOf(position), 1, 1};
    const int64_t sources = sampling.CountSources();
    const int64_t extent = int64_t(sampling.last) - sampling.first + 1;
    const int64_t steps = int64_t(position) - sampling.first;
    const int64_t begin = steps * sources / extent, end = (steps + 1) * sources / extent;
    const int64_t step = (end - begin + kMostMerged - 1) / kMostMerged;
    const bool isMirrored = sampling.sourceLast < sampling.sourceFirst;
    return {int32_t(isMirrored ? sampling.sourceFirst - end + 1 : sampling.sourceFirst + begin),
            int32_t(step), int32_t((end - begin + step - 1) / step)};
}

using BYTECOLORS = std::array<BGR, 8>; // of the pixels that a byte holds, as many as these are

// Copies more than a byte's pixels where that is faster; the next ones go over it.
template <size_t kPixels>
void ShowBytes(std::span<const uint8_t> bytes, std::span<const BYTECOLORS> colors, BGR* to)
{
    constexpr size_t kCopied = std::min(std::bit_ceil(kPixels * sizeof(BGR)), sizeof(BYTECOLORS));
    for (const uint8_t byte : bytes) {
        std::memcpy(to, &colors[byte], kCopied);
        to += kPixels;
    }
}

// Some columns of an image, row by row, in blue, green and red.
class CColorRows
{
public:
    CColorRows(const CRaster& image, int32_t first, int32_t last);
    const uint8_t* Get(int32_t y); // until the next call

private:
    const CRaster& image;
    const CPixelReader reader;
    const int32_t first, last, perByte;
    std::vector<BYTECOLORS> ofBytes;
    std::vector<BGR> colors;
};

CColorRows::CColorRows(const CRaster& image, int32_t first, int32_t last)
    : image(image), reader(image), first(first), last(last),
      perByte(RasterColorCount(image.bitsPerPixel) ? int32_t(8 / image.bitsPerPixel) : 0)
{
    if (image.bitsPerPixel == 24) return;
    colors.resize(size_t(last - first) + 2 * std::tuple_size_v<BYTECOLORS>);
    if (perByte == 0) return;
    for (int32_t value = 0; value < 256; ++value) {
        const uint8_t row[4]{uint8_t(value)};
        BYTECOLORS& pixels = ofBytes.emplace_back();
        for (int32_t x = 0; x < perByte; ++x)
            pixels[size_t(x)] = reader.Read(row, x);
    }
}

const uint8_t* CColorRows::Get(int32_t y)
{
    const uint8_t* const row = image.Row(y);
    if (colors.empty()) return row + 3 * ptrdiff_t{first};
    if (perByte == 0) {
        for (int32_t x = first; x <= last; ++x)
            colors[size_t(x - first)] = reader.Read(row, x);
        return &colors[0].b;
    }
    const std::span bytes(row + first / perByte, row + last / perByte + 1);
    if (perByte == 1) ShowBytes<1>(bytes, ofBytes, colors.data());
    if (perByte == 2) ShowBytes<2>(bytes, ofBytes, colors.data());
    if (perByte == 8) ShowBytes<8>(bytes, ofBytes, colors.data());
    return &colors[size_t(first % perByte)].b;
}

void AddRow(const uint8_t* row, bool isFirst, std::span<uint16_t> sums)
{
    const size_t count = sums.size() - 1;
    if (isFirst) {
        std::copy_n(row, count, sums.data());
    } else {
        for (size_t i = 0; i < count; ++i)
            sums[i] = uint16_t(sums[i] + row[i]);
    }
}

void Divide(std::span<const uint16_t> merged, uint8_t* to)
{
    constexpr uint16_t kAll = kShares * kShares;
    for (size_t i = 0; i + 1 < merged.size(); ++i)
        to[i] = uint8_t(uint16_t(merged[i] + kAll / 2) / kAll);
}

// Of sums over some rows. The three colours of a pixel are added and multiplied as one number.
void MergeColumns(const uint16_t* sums, std::span<const MERGED> columns, int32_t share,
                  uint16_t* merged)
{
    for (const MERGED& column : columns) {
        const uint16_t* from = sums + 3 * ptrdiff_t{column.first};
        uint64_t colors = 0;
        for (int32_t i = 0; i < column.count; ++i, from += 3 * ptrdiff_t{column.step}) {
            uint64_t added;
            std::memcpy(&added, from, sizeof added);
            colors += added;
        }
        colors *= uint64_t(column.share * share);
        std::memcpy(merged, &colors, sizeof colors);
        merged += 3;
    }
}

} // namespace

CRaster RasterShrink(const CRaster& raster, const PIXELBOX& part, const PIXELBOX& box,
                     const PIXELBOX& piece)
{
    const auto [width, height] = GeoCountPixels(piece);
    CRaster made = RasterMake(width, height, 24, {}, raster.kind);
    if (!made) return {};
    const SAMPLING across{box.left, box.right, part.left, part.right};
    const SAMPLING down{box.top, box.bottom, part.top, part.bottom};
    std::vector<MERGED> columns;
    int32_t first = INT32_MAX, last = 0;
    for (int32_t x = piece.left; x <= piece.right; ++x) {
        const MERGED column = columns.emplace_back(FindMerged(across, x));
        first = std::min(first, column.first);
        last = std::max(last, column.first + column.step * (column.count - 1));
    }
    for (MERGED& column : columns)
        column.first -= first;

    CColorRows colors(raster, first, last);
    // One more: colours are read and written four by four.
    std::vector<uint16_t> sums(3 * size_t(last - first + 1) + 1), merged(3 * columns.size() + 1);
    for (int32_t y = 0; y < height; ++y) {
        const MERGED rows = FindMerged(down, piece.top + y);
        for (int32_t i = 0; i < rows.count; ++i)
            AddRow(colors.Get(rows.first + i * rows.step), i == 0, sums);
        MergeColumns(sums.data(), columns, rows.share, merged.data());
        Divide(merged, made.Row(y));
    }
    return made;
}
