// A device-independent bitmap in one block:
//   header   40 bytes or more, their number first
//   masks    3 x 4 bytes, only with compression 3 and 40 bytes
//   colours  4 bytes each, as many as the header says or else the depth has
//   rows     bottom row first unless the height is negative, padded to 4 bytes
// The oldest have a header of 12 bytes, with two for each of its numbers, and 3 for each colour.
#include "raster/packed_dib.h"

#include "colour/device_guards.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace
{

// Reading checks every size in the header against the block before a row is touched, then takes
// one of three ways: plain rows are copied, run lengths are kept packed, and 16 or 32 bits are
// painted by the layer into 24. The oldest headers are rewritten first, so that the rest knows one
// form only. Writing puts a DIBHEAD in front of the pixels as they are. RasterUnpack uses the same
// painting to turn packed rows into plain ones.
constexpr uint32_t kMaskBytes = 3 * sizeof(uint32_t);

COLORVALUE ColorOf(const RGBQUAD& quad)
{
    return ColorRGB(quad.rgbRed, quad.rgbGreen, quad.rgbBlue);
}

// The layer reads the forms that nothing else here knows. Its bitmaps take no memory until they are
// painted on, and it refuses sizes that the rows can't have.
CRaster PaintTo24(int32_t width, int32_t height, const BITMAPINFO& info, const void* rows)
{
    DIBHEAD head(CRaster{});
    head.header.biWidth = width;
    head.header.biHeight = height;
    head.header.biBitCount = 24;
    void* pixels = nullptr;
    const MemoryWatch memory;
    const UNIQUEBITMAP section(
        CreateDIBSection(nullptr, &head.GetInfo(), DIB_RGB_COLORS, &pixels, nullptr, 0));
    memory.Check();
    if (!section) return {};
    // Declared after the bitmap and so destroyed before it: a bitmap can't be deleted while a
    // context has it selected.
    const UNIQUEDC dc(CreateCompatibleDC(nullptr));
    SelectObject(dc.get(), section.get());
    const bool isDone = StretchDIBits(dc.get(), 0, 0, width, height, 0, 0, width, height, rows,
                                      &info, DIB_RGB_COLORS, SRCCOPY) != 0;
    memory.Check();
    CRaster made = isDone ? RasterMake(width, height, 24) : CRaster{};
    // Heights here are positive, so the section has its bottom row first and can be copied as a
    // whole, whatever the order of the source.
    if (made) std::memcpy(made.pixels.data(), pixels, made.pixels.size());
    return made;
}

// The bytes may begin anywhere, and the layer wants its header aligned and with masks.
CRaster ConvertTo24(std::span<const uint8_t> dib, const BITMAPINFOHEADER& header, size_t headSize)
{
    // Whole words give the alignment, and the spare 12 bytes stay 0 behind the copied part: 40
    // bytes of header get 13 words, or 52 bytes.
    std::vector<uint32_t> info((headSize + kMaskBytes + 3) / 4);
    std::memcpy(info.data(), dib.data(), headSize);
    return PaintTo24(header.biWidth, std::abs(header.biHeight),
                     *reinterpret_cast<const BITMAPINFO*>(info.data()), dib.data() + headSize);
}

// One of the oldest with the header of the others; empty for these.
std::vector<uint8_t> RenewHeader(std::span<const uint8_t> dib)
{
    struct {
        uint32_t size;
        uint16_t width, height, planes, bits;
    } old{};
    // Any block that doesn't state 12 as its size, or is too short for its colours, comes back
    // empty and is read as one of the newer ones.
    if (dib.size() < sizeof old) return {};
    std::memcpy(&old, dib.data(), sizeof old);
    const size_t table = 3 * size_t{RasterColorCount(old.bits)};
    if (old.size != sizeof old || dib.size() - sizeof old < table) return {};
    const BITMAPINFOHEADER header{
        sizeof header, old.width, old.height, 1, old.bits, 0, 0, 0, 0, 0, 0};
    const auto* const first = reinterpret_cast<const uint8_t*>(&header);
    std::vector<uint8_t> renewed(first, first + sizeof header);
    const std::span rest = dib.subspan(sizeof old);
    // Both forms begin with blue, so a fourth byte of 0 is all that each colour lacks: 16 colours
    // grow from 48 to 64 bytes.
    for (size_t i = 0; i < table; i += 3)
        renewed.insert(renewed.end(), {rest[i], rest[i + 1], rest[i + 2], 0});
    renewed.insert(renewed.end(), rest.begin() + ptrdiff_t(table), rest.end());
    return renewed;
}

} // namespace

DIBHEAD::DIBHEAD(const CRaster& image)
    : header{sizeof header,
             image.width,
             image.height,
             1,
             uint16_t(image.bitsPerPixel),
             image.head.compression,
             image.head.compression ? uint32_t(image.pixels.size()) : image.head.imageSize,
             image.head.xPixelsPerMetre,
             image.head.yPixelsPerMetre,
             image.head.colorsUsed,
             image.head.colorsImportant}
{
    const uint32_t count = RasterColorCount(image.bitsPerPixel);
    // The table is always written in full, so a smaller number can't stay. If an image of 8 bits
    // still said 10, readers would look for its rows right after the tenth colour.
    if (image.head.colorsUsed != 0 || image.IsMonochrome()) header.biClrUsed = count;
    std::ranges::transform(image.palette, colors.begin(), [](const COLORVALUE& color) {
        const COLORREF value = ColorToColorRef(color);
        // A COLORREF has red in its lowest byte, while the table begins with blue.
        return RGBQUAD{uint8_t(value >> 16), uint8_t(value >> 8), uint8_t(value), 0};
    });
}

DIBHEAD DIBHEAD::OfMask(const CRaster& image)
{
    DIBHEAD head(CRaster{});
    head.header.biWidth = image.width;
    head.header.biHeight = image.height;
    head.header.biBitCount = 1;
    head.colors[0] = {255, 255, 255, 0};
    return head;
}

CRaster RasterFromPackedDib(std::span<const uint8_t> dib)
{
    // Has to live as long as `dib`, which may point into it from here on.
    const std::vector<uint8_t> renewed = RenewHeader(dib);
    if (!renewed.empty()) dib = renewed;
    BITMAPINFOHEADER header;
    if (dib.size() < sizeof header) return {};
    std::memcpy(&header, dib.data(), sizeof header);
    const uint32_t depth = header.biBitCount, colorCount = RasterColorCount(depth);
    // Longer headers have the masks inside, so only the short one is followed by them.
    const bool hasMasks = header.biCompression == BI_BITFIELDS && header.biSize == sizeof header;
    const uint64_t storedColors = header.biClrUsed ? header.biClrUsed : colorCount;
    const uint64_t table = uint64_t{header.biSize} + (hasMasks ? kMaskBytes : 0);
    // Counted in 64 bits, since the number of colours comes from the block and four times it could
    // overflow.
    const uint64_t headSize = table + storedColors * sizeof(RGBQUAD);
    // The lowest 32-bit height has no positive counterpart; in 64 bits it becomes 2147483648 and
    // is refused below.
    const int64_t height = std::abs(int64_t{header.biHeight});
    if (header.biSize < sizeof header || headSize >= dib.size() || header.biWidth < 1 ||
        height < 1 || height > INT32_MAX) {
        return {};
    }
    const uint64_t rowSize = RasterRowSize(header.biWidth, depth);
    const bool isPlain = header.biCompression == BI_RGB || header.biCompression == BI_BITFIELDS;
    const std::span rows = dib.subspan(size_t(headSize));
    // Dividing gives the same answer as comparing rowSize * height with the size, but can't
    // overflow.
    if (isPlain && rowSize > rows.size() / uint64_t(height)) return {};
    if (depth == 16 || depth == 32) return ConvertTo24(dib, header, size_t(headSize));
    if (colorCount == 0 && depth != 24) return {};

    std::vector<COLORVALUE> palette;
    // A table may have more colours than the depth can use. The others are skipped, but headSize
    // counts them, so the rows are still found.
    for (uint64_t i = 0; i < std::min<uint64_t>(storedColors, colorCount); ++i) {
        RGBQUAD quad;
        std::memcpy(&quad, &dib[size_t(table + i * sizeof quad)], sizeof quad);
        palette.push_back(ColorOf(quad));
    }
    CRaster made;
    if (isPlain) {
        made = RasterMake(header.biWidth, int32_t(height), depth);
        std::memcpy(made.pixels.data(), rows.data(), made.pixels.size());
        if (header.biHeight < 0) RasterFlipRows(made);
    } else { // run lengths stay as they are
        // A size of 0 means all that is left of the block. Run lengths have no fixed rows to flip,
        // so a negative height is refused.
        const uint64_t size = header.biSizeImage ? header.biSizeImage : rows.size();
        if (size > rows.size() || header.biHeight < 0) return {};
        made.kind = RASTER_DIB;
        made.width = header.biWidth;
        made.height = header.biHeight;
        made.bitsPerPixel = depth;
        made.bytesPerRow = uint32_t(rowSize);
        made.pixels.assign(rows.begin(), rows.begin() + ptrdiff_t(size));
    }
    RasterSetPalette(made, palette);
    made.head.compression = isPlain ? 0 : header.biCompression;
    // Some programs count it wrong, and readers of drawings would trust it.
    made.head.imageSize = isPlain && header.biSizeImage == 0 ? 0 : uint32_t(made.pixels.size());
    made.head.xPixelsPerMetre = header.biXPelsPerMeter;
    made.head.yPixelsPerMetre = header.biYPelsPerMeter;
    made.head.colorsUsed = header.biClrUsed;
    made.head.colorsImportant = header.biClrImportant;
    return made;
}

std::vector<uint8_t> RasterToPackedDib(const CRaster& raster, bool headOnly)
{
    if (raster.kind == RASTER_FRAME)
        return RasterToPackedDib(RasterToKind(raster, RASTER_DIB), headOnly);
    const DIBHEAD head(raster);
    const size_t headSize =
        sizeof head.header + RasterColorCount(raster.bitsPerPixel) * sizeof(RGBQUAD);
    const size_t size = headOnly || !raster ? 0 : raster.pixels.size();
    std::vector<uint8_t> dib(headSize + size);
    // Header and colours are copied in one go, which needs them to lie in DIBHEAD without a gap.
    std::memcpy(dib.data(), &head, headSize);
    if (size > 0) std::memcpy(&dib[headSize], raster.pixels.data(), size);
    return dib;
}

CRaster RasterUnpack(const CRaster& raster)
{
    if (raster.pixels.empty() || raster.head.compression == BI_BITFIELDS)
        return {}; // unknown masks
    CRaster plain =
        PaintTo24(raster.width, raster.height, DIBHEAD(raster).GetInfo(), raster.pixels.data());
    if (!plain || raster.mask.empty()) return plain;
    // Painting knows only the pixels, so the mask has to be put back by hand.
    plain.kind = RASTER_MASK;
    plain.mask = raster.mask;
    return plain;
}
