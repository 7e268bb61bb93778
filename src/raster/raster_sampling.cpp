// Columns are found once; then row after row is picked by them. Depth and colours stay.
#include "raster/raster_sampling.h"

#include "geometry/points/rectangles.h"

#include <algorithm>
#include <cstring>

namespace
{

// The pixels of the image that a stretch of the place shows. What lies beyond the image shows its
// edge.
std::vector<int32_t> FindSources(const SAMPLING& sampling, int32_t first, int32_t count,
                                 int32_t limit)
{
    std::vector<int32_t> sources;
    // The sum is made in 64 bits, so a far-off start cannot overflow. Each result lies between 0
    // and limit - 1, which lets RasterPick use it unchecked. A count below 1 gives an empty list,
    // and from that no image comes.
    for (int32_t i = 0; i < count; ++i)
        sources.push_back(std::clamp(sampling.SourceOf(int64_t{first} + i), 0, limit - 1));
    return sources;
}

template <size_t kSize>
void PickBytes(const uint8_t* from, std::span<const int32_t> columns, uint8_t* to)
{
    for (const int32_t column : columns) {
        // Columns may repeat, skip or run backwards, which is how a row is widened, narrowed or
        // mirrored. With 3 bytes, columns 2, 2, 0 read from offsets 6, 6, 0.
        std::memcpy(to, from + kSize * size_t(column), kSize);
        to += kSize;
    }
}

// Into bytes that are 0.
void PickBits(const uint8_t* from, std::span<const int32_t> columns, uint32_t bits, uint8_t* to)
{
    const uint32_t perByte = 8 / bits, all = (1u << bits) - 1;
    // The leftmost pixel sits in the highest bits: with 4 bits an even column is shifted by 4, an
    // odd one by 0.
    const auto shiftOf = [&](size_t x) { return (perByte - 1 - x % perByte) * bits; };
    for (size_t i = 0; i < columns.size(); ++i) {
        const auto x = size_t(columns[i]);
        const uint32_t place = from[x / perByte] >> shiftOf(x) & all;
        // Bits are only added, never cleared, so old contents would mix with the new.
        to[i / perByte] |= uint8_t(place << shiftOf(i));
    }
}

void PickPixels(const uint8_t* from, std::span<const int32_t> columns, uint32_t bits, uint8_t* to)
{
    switch (bits) {
    case 8:
        return PickBytes<1>(from, columns, to);
    case 24:
        return PickBytes<3>(from, columns, to);
    case 32:
        return PickBytes<4>(from, columns, to);
    // Only 1 and 4 bits may come here; with 16, perByte would be 0 and the division would fail.
    // IsPickable keeps such depths out.
    default:
        return PickBits(from, columns, bits, to);
    }
}

bool IsPickable(uint32_t bits)
{
    return RasterColorCount(bits) != 0 || bits == 24 || bits == 32;
}

} // namespace

CRaster RasterPick(const CRaster& raster, std::span<const int32_t> columns,
                   std::span<const int32_t> rows)
{
    // The lists themselves are not checked: each entry must be a column or row of the image.
    if (!raster.HasPixels() || !IsPickable(raster.bitsPerPixel)) return {};
    CRaster made = RasterMake(int32_t(columns.size()), int32_t(rows.size()), raster.bitsPerPixel,
                              raster.palette, raster.kind);
    if (!made) return {};
    made.onesAreClear = raster.onesAreClear;
    made.head = raster.head;
    // The head is copied for its other fields, but its stored size no longer fits.
    made.head.imageSize = 0;
    // All clear means all 0, which PickBits needs to add its bits.
    if (!raster.mask.empty()) RasterInitMask(made, true);
    // Serves the constant source and the new image alike, each with its own width and height.
    const auto maskRow = [](auto& image, int32_t y) {
        return image.mask.data() + size_t(image.height - 1 - y) * RasterRowSize(image.width, 1);
    };
    for (int32_t y = 0; y < made.height; ++y) {
        const int32_t row = rows[size_t(y)];
        PickPixels(raster.Row(row), columns, raster.bitsPerPixel, made.Row(y));
        if (!raster.mask.empty()) PickBits(maskRow(raster, row), columns, 1, maskRow(made, y));
    }
    return made;
}

CRaster RasterSample(const CRaster& raster, const PIXELBOX& part, const PIXELBOX& box,
                     const PIXELBOX& piece)
{
    // The piece is counted in the same coordinates as the box, so a large stretch can be made in
    // parts that fit together.
    const auto [width, height] = GeoCountPixels(piece);
    return RasterPick(
        raster,
        FindSources({box.left, box.right, part.left, part.right}, piece.left, width, raster.width),
        FindSources({box.top, box.bottom, part.top, part.bottom}, piece.top, height,
                    raster.height));
}

CRaster RasterCopyRect(const CRaster& raster, const PIXELBOX& box)
{
    const bool isInside =
        raster.Contains({box.left, box.top}) && raster.Contains({box.right, box.bottom});
    // Box and piece are the same here, with the sides of the part moved to 0, so nothing is
    // scaled: columns 3 to 7 become 0 to 4. The corners may come in either order.
    const PIXELBOX all{0, 0, std::abs(box.right - box.left), std::abs(box.bottom - box.top)};
    return isInside ? RasterSample(raster, box, all, all) : CRaster{};
}
