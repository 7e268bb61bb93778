// Images and single pixels on the device. Rectangles come in model units; on the device, those of
// 1:1 copies end before their right and bottom, those of stretched images and fills with them.
#include "engine/device/device_clipper.h"
#include "engine/render_context.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "raster/raster.h"

#include <algorithm>
#include <array>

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

// What shows of a turned or slanted image in a box of pixels, opaque only inside its place. Each
// pixel shows what lies under its middle.
CRaster SampleTurned(const CRaster& image, const RECT& part, const std::array<POINT, 4>& place,
                     const RECT& box)
{
    const DPOINT along{double(place[3].x) - place[0].x, double(place[3].y) - place[0].y};
    const DPOINT down{double(place[1].x) - place[0].x, double(place[1].y) - place[0].y};
    const double area = along.x * down.y - along.y * down.x;
    CRaster made = RasterMake(box.right - box.left + 1, box.bottom - box.top + 1, 24);
    if (area == 0 || !made || !image.HasPixels()) return {};
    RasterInitMask(made, true);
    const double width = double(part.right) - part.left + 1;
    const double height = double(part.bottom) - part.top + 1;
    for (POINT at{0, 0}; at.y < made.height; ++at.y) {
        for (at.x = 0; at.x < made.width; ++at.x) {
            const double x = box.left + at.x + 0.5 - place[0].x;
            const double y = box.top + at.y + 0.5 - place[0].y;
            const double a = (x * down.y - y * down.x) / area;
            const double b = (y * along.x - x * along.y) / area;
            if (a < 0 || a >= 1 || b < 0 || b >= 1) continue;
            const POINT source{part.left + int32_t(a * width), part.top + int32_t(b * height)};
            if (RasterIsMaskPixel(image, source)) continue;
            if (image.bitsPerPixel == 24) {
                std::copy_n(image.Row(source.y) + 3 * size_t(source.x), 3,
                            made.Row(at.y) + 3 * size_t(at.x));
            } else {
                RasterSetPixel(made, at, RasterGetPixel(image, source));
            }
            RasterSetMaskBit(made, at, true);
        }
    }
    return made;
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
    return !PrepareBlit(box) || StretchRaster(MapToDevice(box), rop, image, ClampPart(image, part));
}

// The whole box is the image's place; the clip only hides.
bool CRenderContext::StretchRaster(const RECT& box, uint32_t rop, const CRaster& image,
                                   const RECT& part)
{
    RECT visible;
    if (!GeoIntersectRect(box, deviceClip, visible)) return true;
    return clipper ? clipper->StretchRaster(box, rop, image, part, visible)
                   : device->StretchRaster(box, rop, image, part, visible);
}

// The corners run from the top left one down and on against the clock.
bool CRenderContext::DrawImageTransformed(const std::array<POINT, 4>& corners, uint32_t rop,
                                          const CRaster& image, const RECT* part)
{
    if (outputFlags & OUTPUT_BOUNDS) {
        std::array<POINT, 4> onPage = corners;
        if (IsInputInModelSpace()) CoordMapModelToPage(*this, onPage);
        bounds = GeoPointsBounds(onPage);
    }
    if (!PrepareBlit()) return true;
    const RECT whole = ClampPart(image, part);
    std::array<POINT, 4> place = corners;
    if (IsInputInModelSpace()) CoordMapModelToDevice(*this, place);
    const auto& [topLeft, bottomLeft, bottomRight, topRight] = place;
    const bool isUpright = bottomLeft.x == topLeft.x && topRight.y == topLeft.y &&
                           topRight.x == bottomRight.x && bottomLeft.y == bottomRight.y &&
                           bottomRight.x >= topLeft.x && bottomRight.y >= topLeft.y;
    if (isUpright) {
        return StretchRaster({topLeft.x, topLeft.y, bottomRight.x, bottomRight.y}, rop, image,
                             whole);
    }
    RECT visible;
    if (!GeoIntersectRect(GeoPointsBounds(place), deviceClip, visible)) return true;
    if (!clipper && !GeoIntersectRect(visible, device->GetClipBox(), visible)) return true;
    const CRaster turned = SampleTurned(image, whole, place, visible);
    return !turned ||
           StretchRaster(visible, rop, turned, {0, 0, turned.width - 1, turned.height - 1});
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
