// Pixels and images on a device context.
#include "engine/device/gdi_rasters.h"

#include "engine/device/dc_state.h"
#include "engine/device/frame_bands.h"
#include "engine/device/gdi_device.h"
#include "geometry/points/rectangles.h"
#include "raster/dithering.h"
#include "raster/packed_dib.h"
#include "raster/raster_sampling.h"

#include <algorithm>

namespace
{

constexpr uint64_t kPieceSize = 1 << 20; // of an image that is sampled at once

int64_t GetArea(const PIXELBOX& box)
{
    const SIZE size = GeoCountPixels(box);
    return int64_t{size.cx} * size.cy;
}

HDC GetSourceDC(COutputDevice* source)
{
    const auto* device = dynamic_cast<CGdiDevice*>(source);
    return device ? device->GetDC() : nullptr;
}

// Whoever plays a metafile would merge the pixels of a shrunk image unless it says otherwise.
class PlainStretching
{
public:
    explicit PlainStretching(HDC dc) : dc(dc), previous(SetStretchBltMode(dc, COLORONCOLOR)) {}
    PlainStretching(const PlainStretching&) = delete;
    PlainStretching& operator=(const PlainStretching&) = delete;
    ~PlainStretching() { SetStretchBltMode(dc, previous); }

private:
    const HDC dc;
    const int previous;
};

// The first pixel of an image's place that shows a column or row of the image, or one after it.
int64_t FindFirstOf(const SAMPLING& place, int64_t source)
{
    const int64_t extent = int64_t{place.last} - place.first + 1;
    const int64_t sourceExtent = int64_t{place.sourceLast} - place.sourceFirst + 1;
    const int64_t halves = 2 * extent * (source - place.sourceFirst) - sourceExtent;
    return place.first + std::max<int64_t>(halves + 2 * sourceExtent - 1, 0) / (2 * sourceExtent);
}

// A piece of an image's place: the columns or rows of the image that show whole, and one at each
// end that is cut. Where the image is shrunk all go together.
std::vector<SAMPLING> SplitAtCuts(const SAMPLING& place, int32_t first, int32_t last)
{
    std::vector<SAMPLING> parts;
    if (first < 0 && last >= 0) { // together they may be more pixels than a record can count
        parts = SplitAtCuts(place, first, -1);
        std::ranges::copy(SplitAtCuts(place, 0, last), std::back_inserter(parts));
        return parts;
    }
    int32_t begin = place.SourceOf(first), end = place.SourceOf(last);
    const auto placeOf = [&](int32_t from, int32_t to) {
        const int64_t start = FindFirstOf(place, from),
                      behind = FindFirstOf(place, int64_t{to} + 1);
        return SAMPLING{int32_t(std::max<int64_t>(start, first)),
                        int32_t(std::min<int64_t>(behind - 1, last)), from, to};
    };
    if (int64_t{place.last} - place.first < int64_t{place.sourceLast} - place.sourceFirst)
        return {{first, last, begin, end}};
    if (begin < end && FindFirstOf(place, begin) < first) {
        parts.push_back(placeOf(begin, begin));
        ++begin;
    }
    if (begin < end && FindFirstOf(place, int64_t{end} + 1) - 1 > last) {
        parts.push_back(placeOf(end, end));
        --end;
    }
    parts.push_back(placeOf(begin, end));
    return parts;
}

// In the colours of a display, for the place where it shows the first pixel.
CRaster Dither(const CRaster& image, const DEVICEINFO& info, POINT place)
{
    const int32_t depth = info.bitsPixel * info.planes;
    const PIXELBOX all{0, 0, image.width - 1, image.height - 1};
    CRaster dithered = DibConvertRows(image, all, {image.width, image.height},
                                      depth < 4   ? 1
                                      : depth < 8 ? 4
                                                  : 8,
                                      place);
    if (image.mask.empty()) return dithered;
    dithered.kind = RASTER_MASK;
    dithered.mask = image.mask;
    return dithered;
}

} // namespace

HBITMAP CGdiDevice::CreateBitmap(COutputDevice* like, int32_t width, int32_t height)
{
    const HDC source = GetSourceDC(like);
    return source ? CreateCompatibleBitmap(source, width, height) : nullptr;
}

void CGdiDevice::FillRect(const PIXELBOX& box)
{
    if (fill) PatBlt(box, PATCOPY);
}

bool CGdiDevice::PatBlt(const PIXELBOX& box, uint32_t rop)
{
    if (!state) return false;
    ApplyClipAndMode();
    ApplyBrush(true);
    const SIZE size = GeoCountPixels(box);
    return ::PatBlt(GetDC(), box.left, box.top, size.cx, size.cy, rop);
}

COLORVALUE CGdiDevice::GetPixel(POINT point)
{
    COLORVALUE color;
    ColorFromColorRef(color, ::GetPixel(GetDC(), point.x, point.y));
    return color;
}

void CGdiDevice::SetPixel(POINT point, const COLORVALUE& color)
{
    if (!state) return;
    ApplyClipAndMode();
    COLORREF shown = ColorToColorRef(color);
    if (state->HasEnginePalette())
        shown = DibPaletteIndexToColorRef(DibDitherColorIndex(shown, point.x, point.y));
    state->SelectBrush({BS_SOLID, shown, 0});
    ::PatBlt(GetDC(), point.x, point.y, 1, 1, PATCOPY);
}

bool CGdiDevice::BitBlt(const RECT& box, uint32_t rop, COutputDevice* source, const POINT* origin)
{
    if (!state) return false;
    ApplyClipAndMode();
    const POINT from = origin ? *origin : POINT{box.left, box.top};
    const SIZE size = GeoRectExtent(box);
    return ::BitBlt(GetDC(), box.left, box.top, size.cx, size.cy, GetSourceDC(source), from.x,
                    from.y, rop);
}

bool CGdiDevice::StretchBlt(const PIXELBOX& box, uint32_t rop, COutputDevice* source,
                            const PIXELBOX& part)
{
    if (!state) return false;
    ApplyClipAndMode();
    const SIZE size = GeoCountPixels(box), partSize = GeoCountPixels(part);
    return ::StretchBlt(GetDC(), box.left, box.top, size.cx, size.cy, GetSourceDC(source),
                        part.left, part.top, partSize.cx, partSize.cy, rop);
}

// ---- images ----

bool CGdiDevice::StretchRaster(const PIXELBOX& box, uint32_t rop, const CRaster& image,
                               const PIXELBOX& part, const PIXELBOX& piece)
{
    if (!state || !image) return false;
    if (image.pixels.empty() || image.head.compression == BI_BITFIELDS) return true;
    const bool isFrame = image.kind == RASTER_FRAME && info.kind != DEVKIND_METAFILE;
    if (isFrame) {
        PIXELBOX shown; // its rows are counted up to the last one
        if (!GeoIntersectRect(piece, GetClipBox(), shown)) return true;
        ApplyClipAndMode();
        return BandBufDrawFrame({*state, box, part, rop, context}, shown, image);
    }
    if (piece == box && CanCount(box) && !NeedsDithering(image)) {
        DrawWhole(box, rop, image, part);
    } else {
        DrawPiece(box, rop, image, part, piece);
    }
    return true;
}

// The records of a metafile have 16 bits for it.
bool CGdiDevice::CanCount(const PIXELBOX& box) const
{
    const SIZE size = GeoCountPixels(box);
    return info.kind != DEVKIND_METAFILE || std::max(size.cx, size.cy) <= INT16_MAX;
}

// On displays with few colours. Clear pixels wouldn't survive it.
bool CGdiDevice::NeedsDithering(const CRaster& image) const
{
    return info.kind == DEVKIND_DISPLAY && int64_t(info.bitsPixel) * info.planes <= 8 &&
           !(image.onesAreClear && image.IsMonochrome());
}

void CGdiDevice::DrawWhole(const PIXELBOX& box, uint32_t rop, const CRaster& image,
                           const PIXELBOX& part)
{
    if (!image) return;
    ApplyClipAndMode();
    const PlainStretching mode(GetDC());
    const IMAGEPLACE place{*state, box, part, rop};
    if (image.kind == RASTER_FRAME) {
        const CRaster plain = RasterToKind(image, RASTER_DIB);
        GreStretchDib(place, DIBHEAD(plain), plain.pixels.data());
        return;
    }
    const DIBHEAD head(image);
    const void* const bits = image.pixels.data();
    if (!image.mask.empty()) {
        GreStretchMaskedDib(place, head, bits, DIBHEAD::OfMask(image), image.mask.data());
    } else if (image.IsMask()) {
        GreStretchTransparentDib(place, head, bits);
    } else {
        GreStretchDib(place, head, bits);
    }
}

// The layer can only map whole images. What a piece shows of one is sampled here, as the layer
// would, and goes there pixel for pixel.
void CGdiDevice::DrawPiece(const PIXELBOX& box, uint32_t rop, const CRaster& image,
                           const PIXELBOX& part, const PIXELBOX& piece)
{
    if (!image.HasPlainPixels()) {
        if (const CRaster unpacked = RasterUnpack(image)) {
            DrawPiece(box, rop, unpacked, part, piece);
        }
        return;
    }
    PIXELBOX shown; // enlarged images may reach far beyond the page
    if (!GeoIntersectRect(piece, GetClipBox(), shown)) return;
    const uint64_t rowSize = RasterRowSize(GeoCountPixels(shown).cx, image.bitsPerPixel) + 1;
    const auto rowsAtOnce = int64_t(std::max<uint64_t>(kPieceSize / rowSize, 1));
    const bool isLarge = int64_t{shown.bottom} - shown.top >= rowsAtOnce;
    const bool isPlayed = info.kind == DEVKIND_METAFILE;
    if (!CanCount(shown) || (isPlayed && isLarge && GetArea(shown) > GetArea(part))) {
        RecordPiece(box, rop, image, part, shown);
        return;
    }
    for (int64_t top = shown.top; top <= shown.bottom; top += rowsAtOnce) {
        const auto bottom = int32_t(std::min<int64_t>(top + rowsAtOnce - 1, shown.bottom));
        const PIXELBOX band{shown.left, int32_t(top), shown.right, bottom};
        CRaster sampled = RasterSample(image, part, box, band);
        if (NeedsDithering(image)) sampled = Dither(sampled, info, {band.left, band.top});
        const PIXELBOX all{0, 0, sampled.width - 1, sampled.height - 1};
        DrawWhole(band, rop, sampled, all);
    }
}

// Whoever plays a metafile has other pixels, and here may be billions of them: an enlarged image is
// recorded with its own.
void CGdiDevice::RecordPiece(const PIXELBOX& box, uint32_t rop, const CRaster& image,
                             const PIXELBOX& part, const PIXELBOX& piece)
{
    const SAMPLING across{box.left, box.right, part.left, part.right};
    const SAMPLING down{box.top, box.bottom, part.top, part.bottom};
    const std::vector<SAMPLING> columns = SplitAtCuts(across, piece.left, piece.right);
    for (const SAMPLING& row : SplitAtCuts(down, piece.top, piece.bottom)) {
        for (const SAMPLING& column : columns) {
            const CRaster shown = RasterCopyRect(
                image, {column.sourceFirst, row.sourceFirst, column.sourceLast, row.sourceLast});
            const PIXELBOX place{column.first, row.first, column.last, row.last};
            DrawWhole(place, rop, shown, {0, 0, shown.width - 1, shown.height - 1});
        }
    }
}

void GreStretchDib(const IMAGEPLACE& place, const DIBHEAD& head, const void* bits)
{
    const PIXELBOX &box = place.box, &part = place.part;
    const SIZE size = GeoCountPixels(box), partSize = GeoCountPixels(part);
    const int64_t rowsBelow = int64_t(head.header.biHeight) - 1 - part.bottom;
    StretchDIBits(place.state.GetDC(), box.left, box.top, size.cx, size.cy, part.left,
                  GeoSaturate(std::max<int64_t>(rowsBelow, 0)), partSize.cx, partSize.cy, bits,
                  &head.GetInfo(), DIB_RGB_COLORS, place.rop);
}

void GreStretchTransparentDib(const IMAGEPLACE& place, const DIBHEAD& head, const void* bits)
{
    DIBHEAD pass = head;
    const auto stretch = [&](uint32_t rop) {
        GreStretchDib({place.state, place.box, place.part, rop}, pass, bits);
    };
    pass.colors[0] = {0, 0, 0, 0};
    pass.colors[1] = {255, 255, 255, 0};
    stretch(SRCAND);
    pass.colors[0] = head.colors[0];
    pass.colors[1] = {0, 0, 0, 0};
    stretch(SRCPAINT);
}

void GreStretchMaskedDib(const IMAGEPLACE& place, const DIBHEAD& head, const void* bits,
                         const DIBHEAD& maskHead, const void* maskBits)
{
    const auto withRop = [&place](uint32_t rop) {
        return IMAGEPLACE{place.state, place.box, place.part, rop};
    };
    if (place.rop != SRCCOPY) {
        GreStretchDib(place, head, bits);
        return;
    }
    GreStretchDib(withRop(SRCINVERT), head, bits);
    GreStretchDib(withRop(SRCAND), maskHead, maskBits);
    GreStretchDib(withRop(SRCINVERT), head, bits);
}
