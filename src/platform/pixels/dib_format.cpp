// A device-independent bitmap in memory:
//   header      40 bytes or more, or 12 (16-bit sizes)
//   masks       3 x 4 bytes at offset 40, only with compression 3
//   colours     4 bytes each (3 after a header of 12); or 16-bit palette indices
//   rows        bottom row first unless the height is negative, padded to 4 bytes
#include "platform/pixels/dib_format.h"

#include "platform/drawing/drawing_objects.h"

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdlib>

namespace
{

constexpr uint32_t kHeaderSize = sizeof(BITMAPINFOHEADER);
constexpr uint32_t kCoreHeaderSize = 12;
// Stands in for the length where only a pointer is given, so that the checks of length don't turn
// ordinary headers down.
constexpr size_t kTrusted = size_t{1} << 32;                      // the length of what has none
// Two bytes of run lengths make up to 255 pixels, nearly 128 per byte. Pictures up to 16,777,216
// pixels are let through whatever their length.
constexpr int64_t kFewPixels = 1 << 24, kMostPixelsPerByte = 128; // of run lengths
constexpr std::array<uint32_t, 3> kFiveBitMasks = {0x7C00, 0x03E0, 0x001F};
constexpr std::array<uint32_t, 3> kEightBitMasks = {0xFF0000, 0x00FF00, 0x0000FF};

// Copies, as the numbers may stand at odd addresses. It checks no bounds: callers make sure of
// `offset + sizeof(T)` bytes first.
template <class T> T Load(std::span<const uint8_t> bytes, size_t offset)
{
    T value;
    std::memcpy(&value, bytes.data() + offset, sizeof value);
    return value;
}

// The plain numbers of both kinds of header; false when they can't be.
bool ReadHeader(std::span<const uint8_t> bytes, BITMAPINFOHEADER& header)
{
    // The short header has no compression and no count of colours; zeros there mean BI_RGB and a
    // full table later on.
    header = {};
    if (bytes.size() < kCoreHeaderSize) return false;
    header.biSize = Load<uint32_t>(bytes, 0);
    // The size is the header's own claim, so it is held against the bytes before anything relies
    // on it.
    if (bytes.size() < header.biSize) return false;
    // The sizes are unsigned here, so such a bitmap is never top down. Offset 8, the planes, is
    // skipped.
    if (header.biSize == kCoreHeaderSize) {
        header.biWidth = Load<uint16_t>(bytes, 4);
        header.biHeight = Load<uint16_t>(bytes, 6);
        header.biBitCount = Load<uint16_t>(bytes, 10);
        return true;
    }
    // Sizes from 13 to 39 are refused. Of longer headers only the first 40 bytes are read, but
    // `biSize` keeps the full length, from which the offset of the table follows.
    if (header.biSize < kHeaderSize) return false;
    header = Load<BITMAPINFOHEADER>(bytes, 0);
    return true;
}

// Run lengths fit only their own depth, and masks only pixels of 16 or 32 bits; ReadMasked relies
// on the latter.
bool IsKnownForm(int bits, uint32_t compression)
{
    switch (compression) {
    case BI_RGB:
        return IsSupportedDepth(1, bits);
    case BI_RLE8:
        return bits == 8;
    case BI_RLE4:
        return bits == 4;
    case BI_BITFIELDS:
        return bits == 16 || bits == 32;
    default:
        return false;
    }
}

bool IsRunLength(uint32_t compression)
{
    return compression == BI_RLE8 || compression == BI_RLE4;
}

// Depths without masks get the 8-bit ones as well. DibReadFormat stores what this returns, so
// HasPlainPixels finds them equal for indexed pixels too.
const std::array<uint32_t, 3>& PlainMasks(int bits)
{
    return bits == 16 ? kFiveBitMasks : kEightBitMasks;
}

// The table of colours, or what stands for it; missing entries are black.
std::vector<RGBQUAD> ReadColors(std::span<const uint8_t> table, size_t count, size_t entryBytes,
                                int bits, const Palette* palette)
{
    // Sized for the depth and not for `count`, so that any pixel value finds an entry: a table of
    // 20 colours at 8 bits still gives 256.
    std::vector<RGBQUAD> colors(size_t{1} << bits);
    for (size_t i = 0; i < count; ++i) {
        const auto entry = table.subspan(i * entryBytes);
        if (!palette) {
            colors[i] = {entry[0], entry[1], entry[2], 0};
            continue;
        }
        const auto index = Load<uint16_t>(entry, 0);
        // An index beyond the palette leaves its entry black.
        if (index < palette->entries.size()) colors[i] = QuadOf(palette->entries[index]);
    }
    return colors;
}

// One channel of a pixel as 8 bits; narrow ones are repeated, so that all ones become 255.
uint8_t Channel(uint32_t pixel, uint32_t mask)
{
    // An empty mask would make the shifts below 32 bits wide, which is undefined.
    if (mask == 0) return 0;
    // Mask 0x7C00 has 10 zeros below it; shifted down it is 0x1F, so the width is 5.
    const int width = int(std::bit_width(mask >> std::countr_zero(mask)));
    uint32_t value = (pixel & mask) >> std::countr_zero(mask);
    // Wider channels lose their lowest bits.
    if (width >= 8) return uint8_t(value >> (width - 8));
    value <<= 8 - width;
    // Fills the low bits with copies of the high ones, twice as many each time. With 5 bits, 31
    // becomes 0xF8, then 0xF8 | 0x07 = 255, and 16 becomes 0x80 | 0x04 = 132. A single bit takes
    // three turns: 0x80, 0xC0, 0xF0, 0xFF.
    for (int shift = width; shift < 8; shift *= 2) {
        value |= value >> shift;
    }
    return uint8_t(value);
}

// `top` is the upper row of the picture, and `stride` is negative when the rows below it come
// earlier in memory.
Surface ReadMasked(const DibFormat& format, const uint8_t* top, ptrdiff_t stride)
{
    Surface surface(format.width, format.height, 1, 32);
    for (int y = 0; y < format.height; ++y) {
        const uint8_t* row = top + y * stride;
        auto* pixels = reinterpret_cast<uint32_t*>(surface.Row(y));
        for (int x = 0; x < format.width; ++x) {
            uint32_t pixel = 0;
            // Pixels have 2 or 4 bytes here. With 2, the upper half keeps the zeros from above.
            std::memcpy(&pixel, row + ptrdiff_t{x} * format.bits / 8, size_t(format.bits / 8));
            pixels[x] =
                uint32_t(Channel(pixel, format.masks[0]) << 16 |
                         Channel(pixel, format.masks[1]) << 8 | Channel(pixel, format.masks[2]));
        }
    }
    return surface;
}

// Run lengths: count and value; or 0 and 0 end of row, 1 end, 2 move by the next two bytes, or a
// count of plain pixels that follow, padded to 2 bytes. Pixels outside are dropped; but where no
// row has an end, runs go on in the next one.
Surface ReadRunLengths(const DibFormat& format, std::span<const uint8_t> bytes, bool goOn = false)
{
    Surface surface(format.width, format.height, 1, 32);
    int64_t x = 0, y = 0;
    bool hasRowEnds = false;
    const auto put = [&](uint8_t value) {
        // Only in the second pass: at a width of 10, an `x` of 10 becomes column 0 of the next
        // row.
        if (x >= format.width && goOn) {
            y += x / format.width;
            x %= format.width;
        }
        if (x < format.width && y < format.height) {
            // `y` counts rows in the order of the data. Bottom up, with a height of 4, row 0 of
            // the data is row 3 of the surface.
            const int row = format.isTopDown ? int(y) : format.height - 1 - int(y);
            const RGBQUAD& color = format.colors[value];
            reinterpret_cast<uint32_t*>(surface.Row(row))[x] =
                uint32_t(color.rgbRed << 16 | color.rgbGreen << 8 | color.rgbBlue);
        }
        // Also counts the dropped pixels: that is how the end notices that a row ran over.
        ++x;
    };
    // `valueAt` takes the index of a byte. At 4 bits each byte holds two pixels, the high half
    // first: a run of 5 with value 0x12 gives 1, 2, 1, 2, 1.
    const auto putRun = [&](int count, auto valueAt) {
        for (int i = 0; i < count; ++i) {
            const uint8_t value = valueAt(format.bits == 8 ? i : i / 2);
            put(format.bits == 8 ? value : i % 2 == 0 ? value >> 4 : value & 15);
        }
    };
    size_t at = 0;
    // Data that stops early isn't an error: what was read so far remains.
    while (at + 2 <= bytes.size() && y < format.height) {
        const uint8_t count = bytes[at], value = bytes[at + 1];
        at += 2;
        if (count != 0) {
            putRun(count, [value](int) { return value; });
        } else if (value == 0) {
            x = 0;
            ++y;
            hasRowEnds = true;
        } else if (value == 1) {
            break;
        } else if (value == 2) {
            if (at + 2 > bytes.size()) break;
            x += bytes[at];
            y += bytes[at + 1];
            at += 2;
        } else {
            // `value` is 3 or more here and counts pixels. At 4 bits, 5 pixels take 3 bytes, and
            // the step below skips 4 because of the padding.
            const size_t length = format.bits == 8 ? value : (size_t{value} + 1) / 2;
            // A plain run that is cut short is dropped whole, and reading ends.
            if (length > bytes.size() - at) break;
            putRun(value, [&](int i) { return bytes[at + size_t(i)]; });
            at += (length + 1) / 2 * 2;
        }
    }
    // Starts over once, with wrapping, if a row ran over and no end of row ever came. `goOn` is
    // set then, so there is no third pass.
    if (x > format.width && !hasRowEnds && !goOn) return ReadRunLengths(format, bytes, true);
    return surface;
}

} // namespace

// Tells whether a surface can take the rows as they stand. Otherwise DibReadPixels must unpack
// them to 32 bits.
bool DibFormat::HasPlainPixels() const
{
    return !IsRunLength(compression) && masks == PlainMasks(bits);
}

void DibFormat::KeepRows(int count)
{
    // Must come before `height` changes, as it divides by the old one: 100 rows in 40,000 bytes
    // cut to 10 leave 4,000. Run lengths have no fixed bytes per row, so theirs stay.
    if (!IsRunLength(compression)) imageBytes = imageBytes / size_t(height) * size_t(count);
    height = count;
}

std::optional<DibFormat> DibReadFormat(std::span<const uint8_t> bytes, const Palette* palette)
{
    BITMAPINFOHEADER header;
    if (!ReadHeader(bytes, header)) return std::nullopt;
    const bool isCore = header.biSize == kCoreHeaderSize;
    if (!IsKnownForm(header.biBitCount, header.biCompression)) return std::nullopt;
    DibFormat format;
    format.width = header.biWidth;
    format.isTopDown = header.biHeight < 0;
    format.bits = header.biBitCount;
    format.compression = header.biCompression;
    // Widened first, since the lowest 32-bit number has no positive counterpart in 32 bits.
    const int64_t height = std::abs(int64_t{header.biHeight});
    if (!HasSoundSize(format.width, height, format.bits)) return std::nullopt;
    format.height = int(height);
    const int64_t rowBytes = RowBytes(format.width, format.bits, 4);
    // For run lengths this is the header's claim, and may be 0; DibReadPixels then takes all bytes
    // there are.
    format.imageBytes =
        IsRunLength(format.compression) ? header.biSizeImage : size_t(rowBytes * height);

    size_t offset = header.biSize;
    format.masks = PlainMasks(format.bits);
    // The masks end at 40 + 12 = 52. After a header of 40 bytes this moves the table on; a header
    // of 52 or more contains them already, and the offset stays.
    if (format.compression == BI_BITFIELDS) {
        const size_t end = kHeaderSize + sizeof format.masks;
        if (bytes.size() < end) return std::nullopt;
        format.masks = Load<std::array<uint32_t, 3>>(bytes, kHeaderSize);
        offset = std::max(offset, end);
    }
    const size_t fullTable = format.bits <= 8 ? size_t{1} << format.bits : 0;
    // A count of 0 means the full table, 16 entries at 4 bits. Above 8 bits it means none.
    const size_t count = header.biClrUsed ? header.biClrUsed : fullTable;
    const size_t entryBytes = palette ? 2 : isCore ? 3 : sizeof(RGBQUAD);
    // The first test keeps the subtraction from wrapping around, and dividing instead of
    // multiplying keeps a huge count from overflowing.
    if (bytes.size() < offset || count > (bytes.size() - offset) / entryBytes) return std::nullopt;
    // Deeper pixels may have a table too. It isn't read, but `headerBytes` still has to step over
    // it to reach the rows.
    if (fullTable != 0) {
        if (count > fullTable) return std::nullopt;
        format.colors = ReadColors(bytes.subspan(offset), count, entryBytes, format.bits, palette);
    }
    format.headerBytes = offset + count * entryBytes;
    return format;
}

std::optional<DibFormat> DibReadFormat(const BITMAPINFO* info, const Palette* palette)
{
    if (!info) return std::nullopt;
    // The caller answers for a complete header and table behind the pointer, as their real length
    // isn't known here.
    return DibReadFormat({reinterpret_cast<const uint8_t*>(info), kTrusted}, palette);
}

std::optional<Surface> DibReadPixels(const DibFormat& format, std::span<const uint8_t> rows)
{
    if (IsRunLength(format.compression)) {
        if (rows.empty()) return std::nullopt;
        // A known size keeps bytes behind the picture from being read as runs.
        if (format.imageBytes) rows = rows.first(std::min(rows.size(), format.imageBytes));
        // Pictures may be cut short, but a few bytes must not take the memory of a huge one.
        const int64_t most = std::max(kFewPixels, int64_t(rows.size()) * kMostPixelsPerByte);
        if (int64_t{format.width} * format.height > most) return std::nullopt;
        return ReadRunLengths(format, rows);
    }
    if (rows.size() < format.imageBytes) return std::nullopt;
    const auto rowBytes = ptrdiff_t(RowBytes(format.width, format.bits, 4));
    // Bottom up, the upper row is the last in memory. With 3 rows of 8 bytes it starts at 16, and
    // the stride of -8 leads to 8 and 0.
    const uint8_t* top = rows.data() + (format.isTopDown ? 0 : rowBytes * (format.height - 1));
    const ptrdiff_t stride = format.isTopDown ? rowBytes : -rowBytes;
    if (!format.HasPlainPixels()) return ReadMasked(format, top, stride);
    Surface surface(format.width, format.height, format.bits, top, stride);
    surface.colors = format.colors;
    return surface;
}

std::optional<Surface> DibReadPacked(std::span<const uint8_t> dib, const Palette* palette)
{
    const std::optional<DibFormat> format = DibReadFormat(dib, palette);
    // `headerBytes` can't exceed the length, since DibReadFormat has checked the table against it.
    return format ? DibReadPixels(*format, dib.subspan(format->headerBytes)) : std::nullopt;
}

// The box must be in order and within the surface, as RecordBlit makes it. `zeros` and `ones`
// matter only for monochrome surfaces.
std::vector<uint8_t> DibPack(const Surface& surface, const RECT& box, COLORREF zeros, COLORREF ones)
{
    BITMAPINFOHEADER header{};
    header.biSize = kHeaderSize;
    header.biWidth = box.right - box.left;
    header.biHeight = box.bottom - box.top;
    header.biPlanes = 1;
    // Planes are folded into one, as the surface keeps their bits together. `biClrUsed` stays 0,
    // which readers take for a full table.
    header.biBitCount = uint16_t(surface.bits);
    const auto rowBytes = size_t(RowBytes(header.biWidth, surface.bits, 4));
    header.biSizeImage = uint32_t(rowBytes * size_t(header.biHeight));

    std::vector<RGBQUAD> colors = surface.colors;
    if (surface.IsMonochrome()) {
        for (const COLORREF color : {zeros, ones}) {
            // A COLORREF has red in its lowest byte, while the table wants blue first: 0x0000FF,
            // pure red, becomes {0, 0, 255, 0}.
            colors.push_back({uint8_t(color >> 16), uint8_t(color >> 8), uint8_t(color), 0});
        }
    }
    const size_t colorBytes = colors.size() * sizeof(RGBQUAD);
    // Starts as zeros, so the padding of the rows needs no further care.
    std::vector<uint8_t> dib(kHeaderSize + colorBytes + header.biSizeImage);
    std::memcpy(dib.data(), &header, kHeaderSize);
    if (colorBytes) std::memcpy(dib.data() + kHeaderSize, colors.data(), colorBytes);

    // The height is positive, so the rows must stand bottom up: row 0 goes to the end of the
    // memory, and the negative stride leads back from there.
    uint8_t* const lastRow = dib.data() + dib.size() - rowBytes;
    Surface rows(header.biWidth, header.biHeight, surface.bits, lastRow, -ptrdiff_t(rowBytes));
    std::vector<uint32_t> row(size_t(header.biWidth));
    for (int y = 0; y < header.biHeight; ++y) {
        surface.ReadPixels(box.left, box.top + y, header.biWidth, row.data());
        rows.WritePixels(0, y, header.biWidth, row.data());
    }
    return dib;
}
