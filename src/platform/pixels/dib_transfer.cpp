// Device-independent bitmaps painted on contexts, and bitmaps handed out as such.
#include "platform/pixels/dib_transfer.h"

#include "platform/device/device_context.h"
#include "platform/metafile/metafile_recorder.h"
#include "platform/pixels/dib_format.h"
#include "platform/pixels/pixel_conversion.h"
#include "platform/pixels/pixel_transfer.h"
#include "platform/pixels/raster_operations.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <new>
#include <ranges>

namespace
{

// The answer for rows that were asked for upwards or downwards.
int RowsOf(int height)
{
    // Widened first, since the absolute value of INT32_MIN doesn't fit in 32 bits: -2147483648
    // rows come out as 2147483647.
    return int(std::min<int64_t>(std::abs(int64_t{height}), INT32_MAX));
}

// Null tells DibReadFormat that the table holds colours; a palette, that it holds 16-bit indices.
const Palette* PaletteFor(const DeviceContext& context, uint32_t usage)
{
    return usage == DIB_PAL_COLORS ? context.state.palette : nullptr;
}

// The columns or rows of an image that one of a smaller box stands for. Each belongs to one alone,
// so that letters stay sharp; of many, a few stand for all.
struct MERGED {
    // Limits the samples in one direction, so a mean has at most 256 of them: kQuotients is sized
    // for that, and MergePixels can add 16 bytes of 255, which is 4080, in 16 bits.
    static constexpr int64_t kMost = 16;

    // Either pair of edges may run backwards. The position must lie within the box, and the box
    // must not be empty, for its extent is a divisor. A box from 0 to 4 over sources 0 to 10 gives
    // position 1 the sources 2, 3 and 4, and position 2 the sources 5 and 6.
    MERGED(int position, int from, int to, int sourceFrom, int sourceTo)
    {
        const int64_t extent = std::abs(int64_t{to} - from);
        const int64_t sources = std::abs(int64_t{sourceTo} - sourceFrom);
        const bool isMirrored = (from > to) != (sourceFrom > sourceTo);
        const int64_t steps =
            isMirrored ? std::max(from, to) - int64_t{1} - position : position - std::min(from, to);
        const bool isShrunk = sources > extent;
        // Where nothing is lost, the one source under the middle of the position is taken, as
        // Sampling::SourceOf does: 4 positions over 2 sources get 0, 0, 1, 1.
        const int64_t begin =
            isShrunk ? steps * sources / extent : (2 * steps + 1) * sources / (2 * extent);
        const int64_t all = isShrunk ? (steps + 1) * sources / extent - begin : 1;
        first = int(std::min(sourceFrom, sourceTo) + begin);
        // Rounded up, so that count stays within kMost: 40 sources get step 3 and count 14, the
        // last one lying 39 after the first.
        step = int((all + kMost - 1) / kMost | 1); // odd, for patterns repeat after 2, 4 or 8
        count = int((all + step - 1) / step);
    }

    int first, step, count;
};

// Divide the sum of so many bytes, exactly and sooner than a division.
constexpr int kQuotientBits = 24;
// Holds 2^24 / count, rounded up, for a multiplication and a shift: a sum of 10 over 3 is 10 *
// 5592406 >> 24 = 3. Entry 0 stays 0; a count is at least 1.
constexpr auto kQuotients = [] {
    std::array<uint64_t, MERGED::kMost * MERGED::kMost + 1> quotients{};
    for (size_t count = 1; count < quotients.size(); ++count)
        quotients[count] = (1 << kQuotientBits) / count + 1;
    return quotients;
}();

// The means of the pixels that a part of an image has for those of a box, within some bounds.
Surface MergePixels(const Surface& image, const RECT& part, const RECT& box, const RECT& bounds)
{
    constexpr size_t kChannels = 4;
    Surface made(bounds.right - bounds.left, bounds.bottom - bounds.top, 1, 32);
    // Made into 32 bits before adding, so that every channel is a whole byte; table indices would
    // have no meaningful mean.
    PixelConversion conversion(image, made, RGB(0, 0, 0), RGB(255, 255, 255));
    const RECT inner = InOrder(part);
    std::vector<MERGED> columns;
    for (int x = bounds.left; x < bounds.right; ++x)
        columns.emplace_back(x, box.left, box.right, part.left - inner.left,
                             part.right - inner.left);
    std::vector<uint32_t> row(size_t(inner.right - inner.left));
    std::vector<uint16_t> sums(kChannels * row.size());
    for (int y = 0; y < made.height; ++y) {
        const MERGED rows(bounds.top + y, box.top, box.bottom, part.top, part.bottom);
        std::ranges::fill(sums, uint16_t{0});
        for (int i = 0; i < rows.count; ++i) {
            image.ReadPixels(inner.left, rows.first + i * rows.step, int(row.size()), row.data());
            conversion.Convert(row);
            const auto* const bytes = reinterpret_cast<const uint8_t*>(row.data());
            for (size_t k = 0; k < sums.size(); ++k)
                sums[k] = uint16_t(sums[k] + bytes[k]);
        }
        uint8_t* to = made.Row(y);
        for (const MERGED& column : columns) {
            const size_t count = size_t(column.count) * size_t(rows.count);
            for (size_t channel = 0; channel < kChannels; ++channel) {
                // Starting from half the divisor rounds to the nearest: bytes 0, 0, 255 and 255
                // give 512 / 4 = 128.
                uint64_t sum = count / 2;
                for (int i = 0; i < column.count; ++i)
                    sum += sums[kChannels * size_t(column.first + i * column.step) + channel];
                *to++ = uint8_t(sum * kQuotients[count] >> kQuotientBits);
            }
        }
    }
    return made;
}

// Images that are shown smaller would lose columns and rows. False: this one isn't, or can't be
// shown so.
bool PaintShrunk(DeviceContext& context, const Surface& image, const RECT& part, const RECT& box)
{
    const RECT inner = InOrder(part), outer = InOrder(box);
    const pixman_box32_t& clip = context.VisibleRegion().Bounds();
    // Only what can be seen is merged, but MERGED still measures against the whole box, so that
    // clipping doesn't shift the samples.
    const RECT bounds = Intersect(outer, {clip.x1, clip.y1, clip.x2, clip.y2});
    // MergePixels reads rows and columns without checking them, so a part that sticks out of the
    // image is left to TransferPixels, which narrows it.
    const bool isWithin = inner.left >= 0 && inner.top >= 0 && inner.right <= image.width &&
                          inner.bottom <= image.height;
    // A mean can be a colour that no source pixel had. Up to 8 bits it would have to be matched to
    // a table, so such targets aren't merged for.
    if (!isWithin || IsEmpty(inner) || IsEmpty(bounds) || context.Pixels()->bits <= 8) return false;
    // One direction is enough; the other may be enlarged at the same time. The box is measured in
    // 64 bits, as its edges can lie far outside the surface.
    const bool isShrunk = inner.right - inner.left > int64_t{outer.right} - outer.left ||
                          inner.bottom - inner.top > int64_t{outer.bottom} - outer.top;
    if (!isShrunk) return false;
    const Surface made = MergePixels(image, part, box, bounds);
    TransferPixels(context, context.VisibleRegion(),
                   {.source = made, .sourceBox = {0, 0, made.width, made.height}, .box = bounds});
    return true;
}

// Paints the part of the image that the place names into a box in device pixels.
bool PaintDib(DeviceContext& context, const DibPlace& place, const RECT& box,
              const DibFormat& format, std::span<const uint8_t> rows)
{
    const std::optional<Surface> pixels = DibReadPixels(format, rows);
    if (!pixels) return false;
    RECT source{ClampToDevice(place.sourceX), ClampToDevice(place.sourceY),
                ClampToDevice(int64_t{place.sourceX} + place.sourceWidth),
                ClampToDevice(int64_t{place.sourceY} + place.sourceHeight)};
    if (!format.isTopDown) { // rows count from the bottom
        // Of 100 rows, 10 to 30 from the bottom are 70 to 90 from the top. The edges swap roles,
        // so a source of negative height stays mirrored.
        const int32_t top = source.top;
        source.top = format.height - source.bottom;
        source.bottom = format.height - top;
    }
    // A context without pixels counts as painted, but only after the rows have proved readable.
    if (!context.Pixels()) return true;
    if (place.isPlayed && place.operation == SRCCOPY &&
        PaintShrunk(context, *pixels, source, box)) {
        return true;
    }
    TransferPixels(
        context, context.VisibleRegion(),
        {.source = *pixels, .sourceBox = source, .box = box, .operation = place.operation});
    return true;
}

RECT BoxOf(const DeviceContext& context, const DibPlace& place)
{
    return context.state.mapping.BoxToDevice(place.x, place.y, place.width, place.height);
}

int RecordDib(MetafileRecorder& recorder, const DibPlace& place, std::span<const uint8_t> dib)
{
    return recorder.RecordDib(META_STRETCHDIB, place.operation,
                              {place.x, place.y, place.width, place.height, place.sourceX,
                               place.sourceY, place.sourceWidth, place.sourceHeight,
                               int(place.usage)},
                              dib);
}

// Depths that GetDIBits hands out. A query about a 16-bit bitmap gets 24 unless its header names
// another depth allowed here.
bool IsDibDepth(int bits)
{
    return bits != 16 && IsSupportedDepth(1, bits);
}

// The colours for pixel values of this depth: the source's own when they fit.
std::vector<RGBQUAD> ChooseColors(const Surface& source, int bits, const Palette* palette)
{
    if (bits > 8) return {};
    if (palette) {
        std::vector<RGBQUAD> colors(std::min(size_t{1} << bits, palette->entries.size()));
        std::transform(palette->entries.begin(),
                       palette->entries.begin() + ptrdiff_t(colors.size()), colors.begin(), QuadOf);
        return colors;
    }
    if (source.bits == bits && !source.colors.empty()) return source.colors;
    if (bits == 1) return {{0, 0, 0, 0}, {255, 255, 255, 0}};
    return Surface(1, 1, 1, bits).colors;
}

// As indices, the table becomes 0, 1, 2 and so on in 16 bits each, which fits because ChooseColors
// took the palette's entries in order. The caller's table needs room for all the colours.
void WriteColors(const std::vector<RGBQUAD>& colors, bool asIndices, RGBQUAD* table)
{
    if (!asIndices) {
        std::ranges::copy(colors, table);
        return;
    }
    for (size_t i = 0; i < colors.size(); ++i) {
        const auto index = uint16_t(i);
        std::memcpy(reinterpret_cast<uint8_t*>(table) + 2 * i, &index, sizeof index);
    }
}

} // namespace

bool StretchPackedDib(DeviceContext& context, DibPlace place, std::span<const uint8_t> dib)
try {
    const std::optional<DibFormat> format = DibReadFormat(dib, PaletteFor(context, place.usage));
    if (!format) return false;
    place.isPlayed = true;
    // PaintDib counts the rows of such images from the bottom, and the record has no place for
    // countsFromTop, so it is settled before either: of 100 rows, the 20 from row 10 on get
    // sourceY 70.
    if (place.countsFromTop && !format->isTopDown) {
        place.sourceY = format->height - place.sourceY - place.sourceHeight;
    }
    const std::span<const uint8_t> rows = dib.subspan(format->headerBytes);
    // An image of one pixel is a flat colour. When the operation leaves the target as it is with
    // that colour, nothing is recorded or painted, and that counts as success.
    if (format->width == 1 && format->height == 1) {
        const std::optional<Surface> pixel = DibReadPixels(*format, rows);
        if (pixel && ChangesNothing(place.operation, pixel->ColorOf(pixel->GetPixel(0, 0)))) {
            return true;
        }
    }
    if (MetafileRecorder* recorder = context.Recorder()) return RecordDib(*recorder, place, dib);
    return PaintDib(context, place, BoxOf(context, place), *format, rows);
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return false;
}

bool PaintDibRows(DeviceContext& context, const DibPlace& place, std::span<const uint8_t> dib,
                  int firstRow, int rows)
try {
    std::optional<DibFormat> format = DibReadFormat(dib, PaletteFor(context, place.usage));
    if (!format || rows < 1 || rows > format->height) return false;
    // PaintDib flips by the format's height, which must be that of the rows at hand and not of the
    // whole image.
    format->KeepRows(rows);
    DibPlace part = place;
    // Counted from the first row at hand: when they begin with row 40, source row 42 becomes 2.
    part.sourceY = ClampToDevice(int64_t{place.sourceY} - firstRow);
    const POINT corner = context.state.mapping.ToDevice(POINT{place.x, place.y});
    const RECT box{corner.x, corner.y, ClampToDevice(int64_t{corner.x} + place.sourceWidth),
                   ClampToDevice(int64_t{corner.y} + place.sourceHeight)};
    return PaintDib(context, part, box, *format, dib.subspan(format->headerBytes));
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return false;
}

int StretchDIBits(HDC dc, int x, int y, int width, int height, int sourceX, int sourceY,
                  int sourceWidth, int sourceHeight, const void* bits, const BITMAPINFO* info,
                  uint32_t usage, uint32_t operation)
try {
    DeviceContext* context = FindContext(dc);
    if (!context) return 0;
    // Decided before the image is looked at, so bits and info may be null for such operations.
    if (!UsesSource(operation)) {
        return PatBlt(dc, x, y, width, height, operation) ? RowsOf(sourceHeight) : 0;
    }
    const std::optional<DibFormat> format = DibReadFormat(info, PaletteFor(*context, usage));
    // Size 0 means run lengths of unknown extent, and the caller gives no length to bound them by.
    if (!format || !bits || format->imageBytes == 0) return 0;
    const DibPlace place{x,       y,           width,        height, sourceX,
                         sourceY, sourceWidth, sourceHeight, usage,  operation};
    const std::span rows(static_cast<const uint8_t*>(bits), format->imageBytes);
    bool isDone;
    if (MetafileRecorder* recorder = context->Recorder()) {
        // A record needs one piece, while the caller's rows may lie anywhere, so header, colours
        // and rows are joined in a copy.
        const auto* header = reinterpret_cast<const uint8_t*>(info);
        std::vector<uint8_t> dib(header, header + format->headerBytes);
        dib.insert(dib.end(), rows.begin(), rows.end());
        isDone = RecordDib(*recorder, place, dib);
    } else {
        isDone = PaintDib(*context, place, BoxOf(*context, place), *format, rows);
    }
    return isDone ? RowsOf(sourceHeight) : 0;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return 0;
}

int SetDIBits(HDC dc, HBITMAP bitmap, uint32_t first, uint32_t rows, const void* bits,
              const BITMAPINFO* info, uint32_t usage)
try {
    const DeviceContext* context = FindContext(dc);
    auto* found = HandleFindAs<Bitmap>(bitmap);
    if (!context || !found || !bits || rows == 0) return 0;
    std::optional<DibFormat> format = DibReadFormat(info, PaletteFor(*context, usage));
    if (!format || first >= uint32_t(format->height)) return 0;
    const int below = format->height - int(first);
    format->KeepRows(int(std::min(rows, uint32_t(below))));
    const std::optional<Surface> source =
        DibReadPixels(*format, {static_cast<const uint8_t*>(bits), format->imageBytes});
    if (!source) return 0;

    Surface& target = found->surface;
    PixelConversion conversion(*source, target, RGB(0, 0, 0), RGB(255, 255, 255));
    std::vector<uint32_t> row(size_t(std::min(source->width, target.width)));
    // Ten rows from row 0 on land at 90 to 99 of a bitmap 100 high. When the image is higher than
    // the bitmap, top can be negative, and the loop starts at the first row that lies inside.
    const int top = target.height - int(first) - source->height; // the first row is the lowest
    for (int y = std::max(0, -top); y < source->height; ++y) {
        source->ReadPixels(0, y, int(row.size()), row.data());
        conversion.Convert(row);
        target.WritePixels(0, top + y, int(row.size()), row.data());
    }
    return source->height;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return 0;
}

int GetDIBits(HDC dc, HBITMAP bitmap, uint32_t first, uint32_t rows, void* bits, BITMAPINFO* info,
              uint32_t usage)
try {
    const DeviceContext* context = FindContext(dc);
    const auto* found = HandleFindAs<Bitmap>(bitmap);
    if (!context || !found || !info || info->bmiHeader.biSize < sizeof(BITMAPINFOHEADER)) return 0;
    const Surface& source = found->surface;
    BITMAPINFOHEADER& header = info->bmiHeader;
    // Without bits this is a question: size and form are filled in, the colour table is left
    // alone, and the height is returned.
    if (!bits) {
        header.biWidth = source.width;
        header.biHeight = source.height;
        if (!IsDibDepth(header.biBitCount)) {
            header.biBitCount = uint16_t(source.bits == 16 ? 24 : source.bits);
        }
    }
    const int64_t rowBytes = RowBytes(header.biWidth, header.biBitCount, 4);
    if (header.biWidth < 1 || !IsDibDepth(header.biBitCount)) return 0;
    header.biPlanes = 1;
    header.biCompression = BI_RGB;
    header.biSizeImage = uint32_t(rowBytes * source.height);
    if (!bits) return source.height;
    if (first >= uint32_t(source.height)) return 0;

    rows = std::min(rows, uint32_t(source.height) - first);
    auto* const out = static_cast<uint8_t*>(bits);
    // Clears the padding and the columns that stay unwritten when the target is wider than the
    // source.
    std::fill_n(out, rowBytes * rows, uint8_t{0});
    Surface target(header.biWidth, int(rows), header.biBitCount, out, rowBytes);
    const Palette* palette = PaletteFor(*context, usage);
    // Must come before the conversion is made, for its constructor may already look up the
    // target's colours.
    target.colors = ChooseColors(source, target.bits, palette);
    WriteColors(target.colors, palette != nullptr, info->bmiColors);
    PixelConversion conversion(source, target, RGB(0, 0, 0), RGB(255, 255, 255));
    std::vector<uint32_t> row(size_t(std::min(source.width, target.width)));
    for (int y = 0; y < target.height; ++y) {
        const int line = int(first) + y;
        source.ReadPixels(0, header.biHeight < 0 ? line : source.height - 1 - line, int(row.size()),
                          row.data());
        conversion.Convert(row);
        target.WritePixels(0, y, int(row.size()), row.data());
    }
    return int(rows);
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return 0;
}
