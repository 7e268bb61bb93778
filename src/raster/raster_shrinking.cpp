// Rows are added up first, all columns at once, and then what belongs to each pixel of a row.
#include "raster/raster_shrinking.h"

#include "geometry/points/function_ref.h"
#include "geometry/points/rectangles.h"
#include "raster/pixel_reader.h"
#include "raster/raster_sampling.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace
{

constexpr int64_t kMostMerged = 16; // columns, and rows

struct MERGED { // columns or rows that one pixel stands for
    int32_t first, step, count;
};
struct PLACES { // of such columns among the sums, in bytes
    size_t first, step, last;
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
    // Odd, for patterns of dots repeat after 2, 4 or 8.
    const int64_t step = (end - begin + kMostMerged - 1) / kMostMerged | 1;
    const bool isMirrored = sampling.sourceLast < sampling.sourceFirst;
    return {int32_t(isMirrored ? sampling.sourceFirst - end + 1 : sampling.sourceFirst + begin),
            int32_t(step), int32_t((end - begin + step - 1) / step)};
}

// Of an image with one bit for each pixel: in how many rows a column has it set.
class CBitSums
{
public:
    static constexpr size_t kParts = 1;

    CBitSums(const CRaster& image, int32_t first, int32_t last)
        : image(image), firstByte(first / 8), counts(size_t(last / 8 - firstByte) + 1)
    {
    }

    void Add(const MERGED& rows);
    size_t PlaceOf(int32_t column) const { return size_t(column - 8 * firstByte); }
    void Merge(std::span<const PLACES> columns, uint16_t* merged) const;

private:
    const CRaster& image;
    const int32_t firstByte;
    std::vector<uint64_t> counts; // a byte for each column
};

void CBitSums::Add(const MERGED& rows)
{
    static constexpr auto kBits = [] { // of a byte, each in a byte of its own
        std::array<uint64_t, 256> bits{};
        for (size_t value = 0; value < bits.size(); ++value) {
            std::array<uint8_t, 8> columns{};
            for (size_t x = 0; x < columns.size(); ++x)
                columns[x] = value >> (7 - x) & 1;
            bits[value] = std::bit_cast<uint64_t>(columns);
        }
        return bits;
    }();
    std::ranges::fill(counts, 0);
    for (int32_t i = 0; i < rows.count; ++i) {
        const uint8_t* const row = image.Row(rows.first + i * rows.step) + firstByte;
        for (size_t x = 0; x < counts.size(); ++x)
            counts[x] += kBits[row[x]];
    }
}

void CBitSums::Merge(std::span<const PLACES> columns, uint16_t* merged) const
{
    const auto* const bytes = reinterpret_cast<const uint8_t*>(counts.data());
    for (const PLACES& places : columns) {
        uint32_t ones = 0;
        for (size_t at = places.first; at <= places.last; at += places.step)
            ones += bytes[at];
        *merged++ = uint16_t(255 * ones);
    }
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

// Of any image, in blue, green and red.
class CColorSums
{
public:
    static constexpr size_t kParts = 3;

    CColorSums(const CRaster& image, int32_t first, int32_t last);
    void Add(const MERGED& rows);
    size_t PlaceOf(int32_t column) const
    {
        return kParts * sizeof(uint16_t) * size_t(column - first);
    }
    void Merge(std::span<const PLACES> columns, uint16_t* merged) const;

private:
    const uint8_t* GetColors(int32_t y, BGR* buffer) const;
    template <class... Rows> void AddRows(bool areFirst, Rows... rows);
    void HideClearPixels(int32_t y, BGR* row) const;

    const CRaster& image;
    const CPixelReader reader;
    const int32_t first, last, perByte;
    std::vector<BYTECOLORS> ofBytes;
    std::array<std::vector<BGR>, 2> colors; // of two rows, unless the image has them
    std::vector<uint16_t> sums;
};

CColorSums::CColorSums(const CRaster& image, int32_t first, int32_t last)
    : image(image), reader(image), first(first), last(last),
      perByte(RasterColorCount(image.bitsPerPixel) ? int32_t(8 / image.bitsPerPixel) : 0),
      sums(kParts * size_t(last - first + 1) + 1) // one more: colours are read four by four
{
    if (image.bitsPerPixel == 24 && image.mask.empty()) return;
    for (std::vector<BGR>& row : colors)
        row.resize(size_t(last - first) + 2 * std::tuple_size_v<BYTECOLORS>);
    if (perByte == 0) return;
    for (int32_t value = 0; value < 256; ++value) {
        const uint8_t row[4]{uint8_t(value)};
        BYTECOLORS& pixels = ofBytes.emplace_back();
        for (int32_t x = 0; x < perByte; ++x)
            pixels[size_t(x)] = reader.Read(row, x);
    }
}

const uint8_t* CColorSums::GetColors(int32_t y, BGR* buffer) const
{
    const uint8_t* const row = image.Row(y);
    BGR* from = buffer;
    if (image.bitsPerPixel == 24) {
        const uint8_t* const pixels = row + kParts * size_t(first);
        if (image.mask.empty()) return pixels;
        std::memcpy(from, pixels, kParts * size_t(last - first + 1));
    } else if (perByte == 0) {
        for (int32_t x = first; x <= last; ++x)
            from[x - first] = reader.Read(row, x);
    } else {
        const std::span bytes(row + first / perByte, row + last / perByte + 1);
        if (perByte == 1) ShowBytes<1>(bytes, ofBytes, from);
        if (perByte == 2) ShowBytes<2>(bytes, ofBytes, from);
        if (perByte == 8) ShowBytes<8>(bytes, ofBytes, from);
        from += first % perByte;
    }
    if (!image.mask.empty()) HideClearPixels(y, from);
    return &from->b;
}

void CColorSums::HideClearPixels(int32_t y, BGR* row) const
{
    const uint8_t* const mask =
        &image.mask[size_t(image.height - 1 - y) * RasterRowSize(image.width, 1)];
    for (int32_t x = first, next; x <= last; x = next) {
        next = std::min(x | 7, last) + 1;
        if (mask[x / 8] == 0) {
            std::fill(row + (x - first), row + (next - first), BGR{});
        } else if (mask[x / 8] != 0xFF) {
            for (; x < next; ++x) {
                if (!(mask[x / 8] >> (7 - x % 8) & 1)) row[x - first] = {};
            }
        }
    }
}

template <class... Rows> void CColorSums::AddRows(bool areFirst, Rows... rows)
{
    const std::span to(sums.data(), sums.size() - 1);
    for (size_t i = 0; i < to.size(); ++i)
        to[i] = uint16_t((areFirst ? 0 : to[i]) + (rows[i] + ...));
}

// Two rows at once, for the sums take as long to read and write as the colours.
void CColorSums::Add(const MERGED& rows)
{
    const auto read = [&](int32_t i) {
        return GetColors(rows.first + i * rows.step, colors[size_t(i % 2)].data());
    };
    int32_t i = rows.count % 2;
    if (i == 1) AddRows(true, read(0));
    for (; i < rows.count; i += 2)
        AddRows(i == 0, read(i), read(i + 1));
}

// The three colours of a pixel are added as one number.
void CColorSums::Merge(std::span<const PLACES> columns, uint16_t* merged) const
{
    const auto* const bytes = reinterpret_cast<const uint8_t*>(sums.data());
    const auto read = [&](size_t at) {
        uint64_t colors;
        std::memcpy(&colors, bytes + at, sizeof colors);
        return colors;
    };
    for (const PLACES& places : columns) {
        uint64_t colors = 0;
        for (size_t at = places.first; at <= places.last; at += places.step)
            colors += read(at);
        std::memcpy(merged, &colors, sizeof colors);
        merged += kParts;
    }
}

// Of the two colours of an image, from the first to the second.
std::vector<BGR> MixColors(const CRaster& image)
{
    constexpr uint8_t kBoth[8]{0x40};
    const CPixelReader reader(image);
    const BGR zeros = reader.Read(kBoth, 0);
    const BGR ones = image.onesAreClear ? BGR{} : reader.Read(kBoth, 1);
    std::vector<BGR> mixtures;
    for (int share = 0; share <= 255; ++share) {
        const auto mix = [&](int from, int to) {
            return uint8_t((from * (255 - share) + to * share + 127) / 255);
        };
        mixtures.push_back({mix(zeros.b, ones.b), mix(zeros.g, ones.g), mix(zeros.r, ones.r)});
    }
    return mixtures;
}

// The means of the sums, for each pixel of a row.
template <class Sums>
void ShrinkRows(Sums sums, std::span<const MERGED> rows, std::span<const MERGED> columns,
                FunctionRef<void(int32_t y, std::span<const uint8_t> means)> show)
{
    constexpr float kHalf = 0.501f; // and more than the products may lack
    const size_t count = Sums::kParts * columns.size();
    std::vector<uint16_t> merged(count + 1);
    std::vector<uint8_t> means(count);
    std::vector<float> shares;
    std::vector<PLACES> places;
    for (const MERGED& column : columns) {
        shares.insert(shares.end(), Sums::kParts, 1.0f / float(column.count));
        const auto placeOf = [&](int32_t i) {
            return sums.PlaceOf(column.first + i * column.step);
        };
        places.push_back({placeOf(0), placeOf(1) - placeOf(0), placeOf(column.count - 1)});
    }
    for (size_t y = 0; y < rows.size(); ++y) {
        sums.Add(rows[y]);
        sums.Merge(places, merged.data());
        const float share = 1.0f / float(rows[y].count);
        for (size_t i = 0; i < count; ++i)
            means[i] = uint8_t(int32_t(float(merged[i]) * (shares[i] * share) + kHalf));
        show(int32_t(y), means);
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
    std::vector<MERGED> columns, rows;
    int32_t first = INT32_MAX, last = 0;
    for (int32_t x = piece.left; x <= piece.right; ++x) {
        const MERGED column = columns.emplace_back(FindMerged(across, x));
        first = std::min(first, column.first);
        last = std::max(last, column.first + column.step * (column.count - 1));
    }
    for (int32_t y = piece.top; y <= piece.bottom; ++y)
        rows.push_back(FindMerged(down, y));
    if (raster.IsMonochrome() && raster.mask.empty()) {
        const std::vector<BGR> mixtures = MixColors(raster);
        ShrinkRows(CBitSums(raster, first, last), rows, columns, [&](int32_t y, auto shares) {
            uint8_t* to = made.Row(y);
            for (const uint8_t share : shares) {
                std::memcpy(to, &mixtures[share], sizeof(BGR));
                to += sizeof(BGR);
            }
        });
    } else {
        ShrinkRows(CColorSums(raster, first, last), rows, columns,
                   [&](int32_t y, auto means) { std::ranges::copy(means, made.Row(y)); });
    }
    return made;
}
