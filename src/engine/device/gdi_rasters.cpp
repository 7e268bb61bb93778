// Pixels and images on a device context.
#include "engine/device/gdi_rasters.h"

#include "engine/device/dc_state.h"
#include "engine/device/gdi_device.h"
#include "geometry/points/rectangles.h"
#include "raster/image_holder.h"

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

bool CGdiDevice::DrawRaster(const RECT& box, uint32_t rop, const CImageHolder& image, POINT origin)
{
    if (box.right <= box.left || box.bottom <= box.top) return true;
    const RECT inside{box.left, box.top, box.right - 1, box.bottom - 1};
    const RECT part{origin.x, origin.y, GeoSaturate(int64_t(origin.x) + inside.right - inside.left),
                    GeoSaturate(int64_t(origin.y) + inside.bottom - inside.top)};
    return StretchRaster(inside, rop, image, part);
}

bool CGdiDevice::StretchRaster(const RECT& box, uint32_t rop, const CImageHolder& image,
                               const RECT& part)
{
    if (!state || !image.Get()) return false;
    ApplyClipAndMode();
    const PlainStretching mode(GetDC());
    return image.Get()->StretchToDC({*state, box, part, rop, context});
}

bool GreStretchBitmap(const IMAGEPLACE& place, HBITMAP bitmap, const COLORREF* colors)
{
    if (colors) {
        place.state.SetTextColor(colors[0]);
        place.state.SetBkColor(colors[1]);
    }
    const RECT &box = place.box, &part = place.part;
    const HDC target = place.state.GetDC();
    HDC source = CreateCompatibleDC(target);
    if (!source) source = CreateCompatibleDC(nullptr); // for a metafile
    const HGDIOBJ previous = SelectObject(source, bitmap);
    const bool drawn =
        previous && StretchBlt(target, box.left, box.top, GetWidth(box), GetHeight(box), source,
                               part.left, part.top, GetWidth(part), GetHeight(part), place.rop);
    DeleteDC(source);
    return drawn;
}

bool GreStretchDib(const IMAGEPLACE& place, const BITMAPINFO& info, const void* bits)
{
    const RECT &box = place.box, &part = place.part;
    const int64_t rowsBelow = int64_t(info.bmiHeader.biHeight) - 1 - part.bottom;
    StretchDIBits(place.state.GetDC(), box.left, box.top, GetWidth(box), GetHeight(box), part.left,
                  GeoSaturate(std::max<int64_t>(rowsBelow, 0)), GetWidth(part), GetHeight(part),
                  bits, &info, DIB_RGB_COLORS, place.rop);
    return true;
}

bool GreStretchTransparentDib(const IMAGEPLACE& place, const BITMAPINFO& info, const void* bits)
{
    struct {
        BITMAPINFOHEADER header;
        RGBQUAD colors[2];
    } pass{info.bmiHeader, {{0, 0, 0, 0}, {255, 255, 255, 0}}};
    pass.header.biClrUsed = 0; // both
    const auto stretch = [&](uint32_t rop) {
        return GreStretchDib({place.state, place.box, place.part, rop},
                             reinterpret_cast<const BITMAPINFO&>(pass), bits);
    };
    stretch(SRCAND);
    pass.colors[0] = info.bmiColors[0];
    pass.colors[1] = {0, 0, 0, 0};
    return stretch(SRCPAINT);
}

bool GreStretchMaskedDib(const IMAGEPLACE& place, const BITMAPINFO& info, const void* bits,
                         const BITMAPINFO& maskInfo, const void* maskBits)
{
    const auto withRop = [&place](uint32_t rop) {
        return IMAGEPLACE{place.state, place.box, place.part, rop};
    };
    if (place.rop != SRCCOPY) return GreStretchDib(place, info, bits);
    GreStretchDib(withRop(SRCINVERT), info, bits);
    GreStretchDib(withRop(SRCAND), maskInfo, maskBits);
    return GreStretchDib(withRop(SRCINVERT), info, bits);
}
