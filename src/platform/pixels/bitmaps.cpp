// Bitmaps and their bytes. Callers see rows padded to 2 bytes, and each plane on its own; inside,
// rows are padded to 4 bytes and the bits of all planes stand together.
#include "platform/device/device_context.h"
#include "platform/pixels/dib_format.h"

#include <algorithm>
#include <new>

namespace
{

// `surface.bits` counts the bits of all planes together, so the division gives those of one plane.
// A row of 17 pixels in four planes of one bit has 17 bits per plane, which padding to 2 bytes
// turns into 4 bytes.
int64_t PlaneRowBytes(const Surface& surface)
{
    return RowBytes(surface.width, surface.bits / surface.planes, 2);
}

// The size of the callers' layout, and what WriteBits and ReadBits step through: 17 x 10 pixels in
// four planes of one bit take 4 * 4 * 10 = 160 bytes.
int64_t BitmapBytes(const Surface& surface)
{
    return PlaneRowBytes(surface) * surface.planes * surface.height;
}

// Needs room for BitmapBytes at `bits`. The planes alternate row by row: `bits` moves on inside
// the inner loop, so all planes of row 0 come before the first plane of row 1.
void WriteBits(const Surface& surface, uint8_t* bits)
{
    const int64_t rowBytes = PlaneRowBytes(surface);
    std::vector<uint32_t> row(size_t(surface.width));
    std::vector<uint32_t> planeRow(row.size());
    // Only `width` pixels of each row are written below, so the padding behind them gets its value
    // here.
    std::fill_n(bits, BitmapBytes(surface), uint8_t{0});
    for (int y = 0; y < surface.height; ++y) {
        surface.ReadPixels(0, y, surface.width, row.data());
        for (int plane = 0; plane < surface.planes; ++plane, bits += rowBytes) {
            // A surface of a single row over the caller's memory, so that its stride of 0 is never
            // used to reach a second one.
            Surface out(surface.width, 1, surface.bits / surface.planes, bits, 0);
            // Brings the bit of this plane to the lowest place, the only one that a row of one bit
            // per pixel has room for. Pixel 10 (binary 1010) gives 5 for plane 1, which stores a
            // 1, and 2 for plane 2, which stores a 0.
            std::ranges::transform(row, planeRow.begin(),
                                   [plane](uint32_t pixel) { return pixel >> plane; });
            out.WritePixels(0, 0, surface.width, planeRow.data());
        }
    }
}

// The reverse of WriteBits, with the same order of rows and planes. It reads BitmapBytes from
// `bits`, so shorter data must be filled up first, as SetBitmapBits does.
void ReadBits(Surface& surface, const uint8_t* bits)
{
    const int64_t rowBytes = PlaneRowBytes(surface);
    std::vector<uint32_t> row(size_t(surface.width));
    std::vector<uint32_t> planeRow(row.size());
    for (int y = 0; y < surface.height; ++y) {
        // The planes are joined with OR, so bits left from the row before would show through.
        std::ranges::fill(row, 0);
        for (int plane = 0; plane < surface.planes; ++plane, bits += rowBytes) {
            const Surface in(surface.width, 1, surface.bits / surface.planes, bits, 0);
            in.ReadPixels(0, 0, surface.width, planeRow.data());
            std::ranges::transform(
                row, planeRow, row.begin(),
                [plane](uint32_t pixel, uint32_t bit) { return pixel | bit << plane; });
        }
        surface.WritePixels(0, y, surface.width, row.data());
    }
}

// Here `bits` are those of one plane, while the surface's own `bits` are those of all. Null `data`
// skips the filling, and null `colors` leaves the colours that the surface starts with.
HBITMAP MakeBitmap(int width, int height, uint32_t planes, uint32_t bits, const void* data,
                   const std::vector<RGBQUAD>* colors = nullptr)
try {
    if (!IsSupportedDepth(planes, bits)) return nullptr;
    auto bitmap = std::make_unique<Bitmap>(Surface(width, height, int(planes), int(bits)));
    if (colors) bitmap->surface.colors = *colors;
    if (data) ReadBits(bitmap->surface, static_cast<const uint8_t*>(data));
    return HandleMakeAs<HBITMAP>(std::move(bitmap));
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return nullptr;
}

} // namespace

HBITMAP CreateBitmap(int width, int height, uint32_t planes, uint32_t bits, const void* data)
{
    return MakeBitmap(width, height, planes, bits, data);
}

HBITMAP CreateCompatibleBitmap(HDC dc, int width, int height)
{
    DeviceContext* context = FindContext(dc);
    if (!context) return nullptr;
    if (const Surface* like = context->Pixels()) {
        // The new bitmap takes its depth from the surface that the context draws on, a selected
        // bitmap included. A surface of one bit passes no colours on.
        return MakeBitmap(width, height, uint32_t(like->planes),
                          uint32_t(like->bits / like->planes), nullptr,
                          like->bits > 1 ? &like->colors : nullptr);
    }
    // Without pixels, as when a metafile is recorded, the driver's numbers decide.
    return MakeBitmap(width, height, uint32_t(context->driver->Capability(PLANES)),
                      uint32_t(context->driver->Capability(BITSPIXEL)), nullptr);
}

HBITMAP CreateDIBSection(HDC dc, const BITMAPINFO* info, uint32_t usage, void** bits,
                         HANDLE section, uint32_t offset)
try {
    // Cleared before anything can fail, so that each failure after this leaves the caller a null
    // pointer.
    if (bits) *bits = nullptr;
    const DeviceContext* context = FindContext(dc);
    const bool usesPalette = usage == DIB_PAL_COLORS;
    // Sections of files aren't supported. The context matters only with DIB_PAL_COLORS, where the
    // table holds indices into its palette; otherwise `dc` may be null.
    if (section || offset || (usesPalette && !context)) return nullptr;
    const std::optional<DibFormat> format =
        DibReadFormat(info, usesPalette ? context->state.palette : nullptr);
    // The program gets at the pixels directly, so their layout in memory must be one that a
    // surface has itself: no run lengths and no unusual masks.
    if (!format || !format->HasPlainPixels()) return nullptr;
    auto bitmap = std::make_unique<Bitmap>(
        Surface(format->width, format->height, 1, format->bits, !format->isTopDown));
    bitmap->surface.colors = format->colors;
    bitmap->surface.isShared = bitmap->isSection = true;
    // Fetched now, as `bitmap` is given away in the next step. The caller learns the address only
    // if there is a handle to keep the memory alive.
    void* memory = bitmap->surface.Memory();
    const HBITMAP handle = HandleMakeAs<HBITMAP>(std::move(bitmap));
    if (bits && handle) *bits = memory;
    return handle;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return nullptr;
}

int32_t GetBitmapBits(HBITMAP bitmap, int32_t size, void* bits)
try {
    const auto* found = HandleFindAs<Bitmap>(bitmap);
    if (!found || !bits || size <= 0) return 0;
    const int64_t whole = BitmapBytes(found->surface);
    if (size >= whole) {
        WriteBits(found->surface, static_cast<uint8_t*>(bits));
        return int32_t(whole);
    }
    // WriteBits knows only whole bitmaps, so a smaller buffer gets the first `size` bytes of a
    // complete copy. With 160 bytes in all and a `size` of 100, 100 are copied and returned.
    std::vector<uint8_t> all(static_cast<size_t>(whole));
    WriteBits(found->surface, all.data());
    std::copy_n(all.begin(), size, static_cast<uint8_t*>(bits));
    return size;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return 0;
}

int32_t SetBitmapBits(HBITMAP bitmap, uint32_t size, const void* bits)
try {
    auto* found = HandleFindAs<Bitmap>(bitmap);
    // Stock bitmaps are shared by everyone and must not change.
    if (!found || !bits || found->isStock) return 0;
    const auto whole = uint32_t(BitmapBytes(found->surface));
    if (size >= whole) {
        ReadBits(found->surface, static_cast<const uint8_t*>(bits));
        return int32_t(whole);
    }
    std::vector<uint8_t> all(whole);
    // Too few bytes replace only the beginning: the present contents are fetched, overlaid with
    // the first `size` bytes and read back whole, so that the remaining pixels stay as they were.
    WriteBits(found->surface, all.data());
    std::copy_n(static_cast<const uint8_t*>(bits), size, all.begin());
    ReadBits(found->surface, all.data());
    return int32_t(size);
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return 0;
}

int GdiFlush(void)
{
    return 1;
}
