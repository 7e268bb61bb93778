// Pixels and images on a device context.
#include "engine/device/gdi_rasters.h"

#include "engine/device/dc_state.h"
#include "engine/device/frame_bands.h"
#include "engine/device/gdi_device.h"
#include "geometry/points/rectangles.h"
#include "raster/raster.h"

#include <algorithm>

namespace
{

HDC GetSourceDC(COutputDevice* source)
{
    const auto* device = dynamic_cast<CGdiDevice*>(source);
    return device ? device->GetDC() : nullptr;
}

// Of rectangles whose right and bottom belong to them.
int32_t GetWidth(const RECT& box)
{
    return GeoSaturate(int64_t(box.right) - box.left + 1);
}

int32_t GetHeight(const RECT& box)
{
    return GeoSaturate(int64_t(box.bottom) - box.top + 1);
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

} // namespace

HBITMAP CGdiDevice::CreateBitmap(COutputDevice* like, int32_t width, int32_t height)
{
    const HDC source = GetSourceDC(like);
    return source ? CreateCompatibleBitmap(source, width, height) : nullptr;
}

void CGdiDevice::FillRect(const RECT& box)
{
    if (fill) PatBlt(box, PATCOPY);
}

bool CGdiDevice::PatBlt(const RECT& box, uint32_t rop)
{
    if (!state) return false;
    ApplyClipAndMode();
    ApplyBrush(true);
    return ::PatBlt(GetDC(), box.left, box.top, GetWidth(box), GetHeight(box), rop);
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
    state->SelectBrush({BS_SOLID, ColorToColorRef(color), 0});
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

bool CGdiDevice::StretchBlt(const RECT& box, uint32_t rop, COutputDevice* source, const RECT& part)
{
    if (!state) return false;
    ApplyClipAndMode();
    return ::StretchBlt(GetDC(), box.left, box.top, GetWidth(box), GetHeight(box),
                        GetSourceDC(source), part.left, part.top, GetWidth(part), GetHeight(part),
                        rop);
}

// ---- images ----

bool CGdiDevice::DrawRaster(const RECT& box, uint32_t rop, const CRaster& image, POINT origin)
{
    if (box.right <= box.left || box.bottom <= box.top) return true;
    const RECT inside{box.left, box.top, box.right - 1, box.bottom - 1};
    const RECT part{origin.x, origin.y, GeoSaturate(int64_t(origin.x) + inside.right - inside.left),
                    GeoSaturate(int64_t(origin.y) + inside.bottom - inside.top)};
    return StretchRaster(inside, rop, image, part);
}

bool CGdiDevice::StretchRaster(const RECT& box, uint32_t rop, const CRaster& image,
                               const RECT& part)
{
    if (!state || !image) return false;
    ApplyClipAndMode();
    const PlainStretching mode(GetDC());
    const IMAGEPLACE place{*state, box, part, rop, context};
    const bool isMetafile = info.kind == DEVKIND_METAFILE;
    if (image.kind == RASTER_FRAME && !isMetafile) return BandBufDrawFrame(place, image);
    if (image.kind == RASTER_FRAME || image.bitsPerPixel == 32) {
        const CRaster plain = RasterToKind(image, RASTER_DIB);
        return GreStretchDib(place, DIBHEAD(plain), plain.pixels.data());
    }
    const DIBHEAD head(image);
    const void* const bits = image.pixels.data();
    if (!image.mask.empty()) {
        return GreStretchMaskedDib(place, head, bits, DIBHEAD::OfMask(image), image.mask.data());
    }
    return image.IsMask() ? GreStretchTransparentDib(place, head, bits)
                          : GreStretchDib(place, head, bits);
}

DIBHEAD::DIBHEAD(const CRaster& image)
    : header{sizeof header,
             image.width,
             image.height,
             1,
             uint16_t(image.bitsPerPixel),
             image.head.compression,
             image.head.imageSize,
             image.head.xPixelsPerMetre,
             image.head.yPixelsPerMetre,
             0,
             0}
{
    std::ranges::transform(image.palette, colors.begin(), [](const COLORVALUE& color) {
        const COLORREF value = ColorToColorRef(color);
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

bool GreStretchDib(const IMAGEPLACE& place, const DIBHEAD& head, const void* bits)
{
    const RECT &box = place.box, &part = place.part;
    const int64_t rowsBelow = int64_t(head.header.biHeight) - 1 - part.bottom;
    StretchDIBits(place.state.GetDC(), box.left, box.top, GetWidth(box), GetHeight(box), part.left,
                  GeoSaturate(std::max<int64_t>(rowsBelow, 0)), GetWidth(part), GetHeight(part),
                  bits, &head.GetInfo(), DIB_RGB_COLORS, place.rop);
    return true;
}

bool GreStretchTransparentDib(const IMAGEPLACE& place, const DIBHEAD& head, const void* bits)
{
    DIBHEAD pass = head;
    const auto stretch = [&](uint32_t rop) {
        return GreStretchDib({place.state, place.box, place.part, rop}, pass, bits);
    };
    pass.colors[0] = {0, 0, 0, 0};
    pass.colors[1] = {255, 255, 255, 0};
    stretch(SRCAND);
    pass.colors[0] = head.colors[0];
    pass.colors[1] = {0, 0, 0, 0};
    return stretch(SRCPAINT);
}

bool GreStretchMaskedDib(const IMAGEPLACE& place, const DIBHEAD& head, const void* bits,
                         const DIBHEAD& maskHead, const void* maskBits)
{
    const auto withRop = [&place](uint32_t rop) {
        return IMAGEPLACE{place.state, place.box, place.part, rop};
    };
    if (place.rop != SRCCOPY) return GreStretchDib(place, head, bits);
    GreStretchDib(withRop(SRCINVERT), head, bits);
    GreStretchDib(withRop(SRCAND), maskHead, maskBits);
    return GreStretchDib(withRop(SRCINVERT), head, bits);
}
