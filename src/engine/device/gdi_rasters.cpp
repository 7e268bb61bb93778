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

bool CanRecord(const PIXELBOX& box) // with 16 bits for each side
{
    const SIZE size = GeoCountPixels(box);
    return std::max(size.cx, size.cy) <= INT16_MAX;
}

HDC GetSourceDC(COutputDevice* source)
{
    const auto* device = dynamic_cast<CGdiDevice*>(source);
    return device ? device->GetDC() : nullptr;
}

// Whoever plays a metafile would merge the pixels of a shrunk image unless it says otherwise. Where
// nothing changes, nothing is recorded: some find the mask of an image only right before it.
class PlainStretching
{
public:
    explicit PlainStretching(HDC dc) : dc(dc), previous(GetStretchBltMode(dc))
    {
        if (previous != COLORONCOLOR) SetStretchBltMode(dc, COLORONCOLOR);
    }
    PlainStretching(const PlainStretching&) = delete;
    PlainStretching& operator=(const PlainStretching&) = delete;
    ~PlainStretching()
    {
        if (previous != COLORONCOLOR) SetStretchBltMode(dc, previous);
    }

private:
    const HDC dc;
    const int previous;
};

// A few pixels take more room with a palette than as colours.
bool IsSmallerAsColors(const CRaster& image)
{
    const uint64_t palette = RasterColorCount(image.bitsPerPixel) * sizeof(RGBQUAD);
    return image.HasPlainPixels() && !image.IsMask() &&
           RasterRowSize(image.width, 24) * uint64_t(image.height) < palette + image.pixels.size();
}

struct RECORDEDRUN {              // of columns or rows
    int32_t first, last;          // in an image's place
    std::vector<int32_t> sources; // what they show of the image
};

// A piece of an image's place. Whoever plays a metafile has other pixels, and here may be thousands
// of them for one of the image: an enlarged one goes with its own, and what is cut by itself.
std::vector<RECORDEDRUN> SplitAtCuts(const SAMPLING& place, int32_t first, int32_t last)
{
    if (first < 0 && last >= 0) { // together they may be more pixels than a record can count
        std::vector<RECORDEDRUN> runs = SplitAtCuts(place, first, -1);
        std::ranges::move(SplitAtCuts(place, 0, last), std::back_inserter(runs));
        return runs;
    }
    const bool isEnlarged = place.CountSources() <= (int64_t{place.last} - place.first + 1) / 2;
    const auto isCutBefore = [&](int64_t position) {
        return isEnlarged && position > place.first && position <= place.last &&
               place.SourceOf(position - 1) == place.SourceOf(position);
    };
    const int32_t begin = place.SourceOf(first), end = place.SourceOf(last);
    const bool isBeginCut = isCutBefore(first), isEndCut = isCutBefore(int64_t{last} + 1);
    std::vector<RECORDEDRUN> runs{{first, first, {begin}}};
    for (int32_t position = first + 1, shown = begin; position <= last; ++position) {
        const int32_t source = place.SourceOf(position);
        const bool isNext = source != shown;
        if (isNext && ((isBeginCut && shown == begin) || (isEndCut && source == end))) {
            runs.push_back({position, position, {source}});
        } else if (isNext || !isEnlarged) {
            runs.back().sources.push_back(source);
        }
        runs.back().last = position;
        shown = source;
    }
    return runs;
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

bool HasNear(HDC dc, COLORREF color, int step)
{
    const COLORREF shown = GetNearestColor(dc, color);
    const auto isNear = [&](int shift) {
        return std::abs(int(shown >> shift & 0xFF) - int(color >> shift & 0xFF)) <= step;
    };
    return isNear(0) && isNear(8) && isNear(16);
}

} // namespace

// A context in memory tells the depth of the screen, whatever its bitmap has.
bool CGdiDevice::HasManyColors() const
{
    constexpr COLORREF rare = RGB(107, 91, 121); // in palettes
    constexpr int step = 8;                      // between neighbours in 16 bits
    return COutputDevice::HasManyColors() && HasNear(GetDC(), rare, step);
}

bool CGdiDevice::HasGreys() const
{
    constexpr COLORREF rare = RGB(64, 64, 64); // among 16 colours
    constexpr int step = 24;                   // about half of that between neighbours among 256
    return COutputDevice::HasGreys() && HasNear(GetDC(), rare, step);
}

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
    if (isFrame || drawsDots) {
        PIXELBOX shown; // its rows are counted up to the last one
        if (!GeoIntersectRect(piece, GetClipBox(), shown)) return true;
        ApplyClipAndMode();
        return BandBufDrawFrame({*state, box, part, rop, context}, shown, image);
    }
    if (piece == box && TakesWhole(box, image, part)) {
        DrawWhole(box, rop, image, part);
    } else {
        DrawPiece(box, rop, image, part, piece);
    }
    return true;
}

// The records of a metafile keep all of the image, whatever shows.
bool CGdiDevice::TakesWhole(const PIXELBOX& box, const CRaster& image, const PIXELBOX& part) const
{
    if (info.kind == DEVKIND_METAFILE)
        return CanRecord(box) && part == PIXELBOX{0, 0, image.width - 1, image.height - 1};
    return !GeoRectIsEmpty(part) && !NeedsDithering(image);
}

// On displays with few colours. Clear pixels wouldn't survive it.
bool CGdiDevice::NeedsDithering(const CRaster& image) const
{
    return !drawsNearest && info.kind == DEVKIND_DISPLAY &&
           int64_t(info.bitsPixel) * info.planes <= 8 &&
           !(image.onesAreClear && image.IsMonochrome());
}

void CGdiDevice::DrawWhole(const PIXELBOX& box, uint32_t rop, const CRaster& image,
                           const PIXELBOX& part)
{
    if (!image) return;
    if (info.kind == DEVKIND_METAFILE && IsSmallerAsColors(image)) {
        const CRaster colors = DibConvertRows(image, part, {image.width, image.height}, 24, {0, 0});
        return DrawWhole(box, rop, colors, part);
    }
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
    if (info.kind == DEVKIND_METAFILE) return RecordPiece(box, rop, image, part, shown);
    const uint64_t rowSize = RasterRowSize(GeoCountPixels(shown).cx, image.bitsPerPixel) + 1;
    const auto rowsAtOnce = int64_t(std::max<uint64_t>(kPieceSize / rowSize, 1));
    for (int64_t top = shown.top; top <= shown.bottom; top += rowsAtOnce) {
        const auto bottom = int32_t(std::min<int64_t>(top + rowsAtOnce - 1, shown.bottom));
        const PIXELBOX band{shown.left, int32_t(top), shown.right, bottom};
        CRaster sampled = RasterSample(image, part, box, band);
        if (NeedsDithering(image)) sampled = Dither(sampled, info, {band.left, band.top});
        const PIXELBOX all{0, 0, sampled.width - 1, sampled.height - 1};
        DrawWhole(band, rop, sampled, all);
    }
}

void CGdiDevice::RecordPiece(const PIXELBOX& box, uint32_t rop, const CRaster& image,
                             const PIXELBOX& part, const PIXELBOX& piece)
{
    const auto record = [&](const PIXELBOX& place, const CRaster& shown) {
        DrawWhole(place, rop, shown, {0, 0, shown.width - 1, shown.height - 1});
    };
    if (piece == box && CanRecord(box)) return record(box, RasterCopyRect(image, part));
    const std::vector<RECORDEDRUN> columns =
        SplitAtCuts({box.left, box.right, part.left, part.right}, piece.left, piece.right);
    for (const RECORDEDRUN& row :
         SplitAtCuts({box.top, box.bottom, part.top, part.bottom}, piece.top, piece.bottom)) {
        for (const RECORDEDRUN& column : columns) {
            record({column.first, row.first, column.last, row.last},
                   RasterPick(image, column.sources, row.sources));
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
