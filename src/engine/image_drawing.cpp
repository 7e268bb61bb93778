// Images and single pixels on the device. Rectangles come in model units; on the device, those of
// 1:1 copies end before their right and bottom, those of stretched images and fills with them.
#include "engine/device/device_clipper.h"
#include "engine/render_context.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "raster/raster.h"

#include <algorithm>

namespace
{

constexpr int32_t After(int32_t last)
{
    return GeoSaturate(int64_t(last) + 1);
}

// The whole image, or a part of it pressed into its edges.
RECT ClampPart(const CRaster& image, const RECT* part)
{
    const int32_t right = std::max(image.width - 1, 0);
    const int32_t bottom = std::max(image.height - 1, 0);
    if (!part) return {0, 0, right, bottom};
    return {std::clamp(part->left, 0, right), std::clamp(part->top, 0, bottom),
            std::clamp(part->right, 0, right), std::clamp(part->bottom, 0, bottom)};
}

// The source pixel that belongs to a target pixel, along one axis.
int32_t Proportion(int32_t position, int32_t targetFirst, int32_t targetLast, int32_t sourceFirst,
                   int32_t sourceLast)
{
    const int64_t target = std::max<int64_t>(int64_t(targetLast) - targetFirst, 1);
    const int64_t source = int64_t(sourceLast) - sourceFirst;
    return int32_t(sourceFirst +
                   (target / 2 + (int64_t(position) - targetFirst) * source) / target);
}

} // namespace

// Whether there is anything to draw on. The device is prepared then.
bool CRenderContext::PrepareBlit()
{
    if (!(outputFlags & OUTPUT_ON) || !device || device->info.kind == 0 ||
        !(device->info.caps & DEVCAPS_BITBLT))
        return false;
    device->context = this;
    device->rop2 = rop2;
    return true;
}

bool CRenderContext::PrepareBlit(const RECT& box)
{
    if (outputFlags & OUTPUT_BOUNDS) SetBounds(box);
    return PrepareBlit();
}

RECT CRenderContext::MapToDevice(RECT box) const
{
    if (IsInputInModelSpace()) CoordMapModelToDeviceRect(*this, box);
    return box;
}

// ---- 1:1 copies ----

bool CRenderContext::DrawRaster(const RECT& box, uint32_t rop, const CRaster& image,
                                const POINT* origin)
{
    if (!PrepareBlit(box)) return true;
    const RECT target = MapToDevice(box);
    RECT visible = {deviceClip.left, deviceClip.top, After(deviceClip.right),
                    After(deviceClip.bottom)};
    if (!GeoIntersectRect(target, visible, visible)) return true;
    POINT from = origin ? *origin : POINT{0, 0};
    from.x = GeoSaturate(int64_t(from.x) + visible.left - target.left);
    from.y = GeoSaturate(int64_t(from.y) + visible.top - target.top);
    return clipper ? clipper->DrawRaster(visible, rop, image, from)
                   : device->DrawRaster(visible, rop, image, from);
}

bool CRenderContext::BlitFromContext(const RECT& box, uint32_t rop, const CRenderContext* source,
                                     const POINT* origin)
{
    if (!PrepareBlit(box)) return true;
    const RECT target = MapToDevice(box);
    POINT from = origin ? *origin : POINT{0, 0};
    if (source) CoordMapModelToDevicePoint(*source, from);
    COutputDevice* sourceDevice = source ? source->device : nullptr;
    return clipper ? clipper->BitBlt(target, rop, sourceDevice, &from)
                   : device->BitBlt(target, rop, sourceDevice, &from);
}

// ---- stretched images ----

bool CRenderContext::DrawImage(const RECT& box, uint32_t rop, const CRaster& image,
                               const RECT* part)
{
    if (!PrepareBlit(box)) return true;
    const RECT whole = ClampPart(image, part), target = MapToDevice(box);
    RECT visible;
    if (!GeoIntersectRect(target, deviceClip, visible)) return true;
    const auto column = [&](int32_t x) {
        return Proportion(x, target.left, target.right, whole.left, whole.right);
    };
    const auto row = [&](int32_t y) {
        return Proportion(y, target.top, target.bottom, whole.top, whole.bottom);
    };
    const RECT seen{column(visible.left), row(visible.top), column(visible.right),
                    row(visible.bottom)};
    return clipper ? clipper->StretchRaster(visible, rop, image, seen)
                   : device->StretchRaster(visible, rop, image, seen);
}

bool CRenderContext::StretchBlitFromContext(const RECT& box, uint32_t rop,
                                            const CRenderContext& source, const RECT& part)
{
    if (!PrepareBlit(box)) return true;
    const RECT target = MapToDevice(box);
    RECT from = part;
    CoordMapModelToDeviceRect(source, from);
    return clipper ? clipper->StretchBlt(target, rop, source.device, from)
                   : device->StretchBlt(target, rop, source.device, from);
}

// ---- fills and pixels ----

bool CRenderContext::PatBlt(const RECT& box, uint32_t rop)
{
    if (!PrepareBlit(box)) return true;
    const RECT target = MapToDevice(box);
    device->fill = fill.Get();
    return clipper ? clipper->PatBlt(target, rop) : device->PatBlt(target, rop);
}

bool CRenderContext::FillPixel(POINT point, const COLORVALUE& color)
{
    if (outputFlags & OUTPUT_BOUNDS) SetBoundsToPoint(point);
    if (!PrepareBlit()) return true;
    if (IsInputInModelSpace()) CoordMapModelToDevicePoint(*this, point);
    if (clipper) {
        clipper->SetPixel(point, color);
    } else {
        device->SetPixel(point, color);
    }
    return true;
}

COLORVALUE CRenderContext::GetPixel(POINT point) const
{
    if (!device) return GreWhite;
    if (IsInputInModelSpace()) CoordMapModelToDevicePoint(*this, point);
    return device->GetPixel(point);
}

HBITMAP CRenderContext::CreateCompatibleBitmap(const CRenderContext& other, int32_t width,
                                               int32_t height)
{
    return device && other.device ? device->CreateBitmap(other.device, width, height) : nullptr;
}
