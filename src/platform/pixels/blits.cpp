// Single pixels.
#include "platform/device/device_context.h"

namespace
{

bool IsVisible(DeviceContext& context, POINT point)
{
    return pixman_region32_contains_point(&context.VisibleRegion().region, point.x, point.y,
                                          nullptr);
}

} // namespace

COLORREF GetPixel(HDC dc, int x, int y)
{
    DeviceContext* context = FindContext(dc);
    const Surface* pixels = context ? context->Pixels() : nullptr;
    if (!pixels) return CLR_INVALID;
    const POINT point = context->state.mapping.ToDevice(POINT{x, y});
    if (!IsVisible(*context, point)) return CLR_INVALID;
    return pixels->ColorOf(pixels->GetPixel(point.x, point.y));
}

COLORREF SetPixel(HDC dc, int x, int y, COLORREF color)
{
    DeviceContext* context = FindContext(dc);
    Surface* pixels = context ? context->Pixels() : nullptr;
    if (!pixels) return CLR_INVALID;
    const POINT point = context->state.mapping.ToDevice(POINT{x, y});
    if (!IsVisible(*context, point)) return CLR_INVALID;
    const uint32_t pixel = pixels->PixelOf(ResolveColor(*context, color));
    pixels->SetPixel(point.x, point.y, pixel);
    return pixels->ColorOf(pixel);
}
