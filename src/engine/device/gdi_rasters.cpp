// Pixels and images on a device context.
#include "engine/device/dc_state.h"
#include "engine/device/gdi_device.h"
#include "geometry/points/rounding.h"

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
    return ::BitBlt(GetDC(), box.left, box.top, GeoSaturate(int64_t(box.right) - box.left),
                    GeoSaturate(int64_t(box.bottom) - box.top), GetSourceDC(source), from.x, from.y,
                    rop);
}

bool CGdiDevice::StretchBlt(const RECT& box, uint32_t rop, COutputDevice* source, const RECT& part)
{
    if (!state) return false;
    ApplyClipAndMode();
    return ::StretchBlt(GetDC(), box.left, box.top, GetWidth(box), GetHeight(box),
                        GetSourceDC(source), part.left, part.top, GetWidth(part), GetHeight(part),
                        rop);
}
