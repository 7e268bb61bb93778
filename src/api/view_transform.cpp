// Fit, actual size, percentage or the stored scale; centred or at an offset.
#include "api/view_transform.h"

#include "engine/device/dc_state.h"
#include "engine/device/gdi_device.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "geometry/transforms/affine_matrix.h"

#include <algorithm>
#include <cmath>

namespace
{

// 1 is actual size. `room` is the target at that size, in document units.
double ChooseScale(const DRAWINGVIEW& view, const RECT& bounds, const RECT& target,
                   const RECT& room, uint32_t viewFlags, uint32_t percentage)
{
    if (viewFlags & VIEW_FIT) {
        const double byWidth =
            double(ApiWidth(room)) / std::max(ApiWidth(bounds), ApiWidth(target));
        const double byHeight =
            double(ApiHeight(room)) / std::max(ApiHeight(bounds), ApiHeight(target));
        return ApiHeight(bounds) * byWidth < ApiHeight(room) ? byWidth : byHeight;
    }
    if (viewFlags & VIEW_PERCENTAGE) return percentage * 0.01;
    const bool isStored = !(viewFlags & VIEW_ACTUAL_SIZE) && viewFlags & VIEW_STORED_SCALE;
    return isStored ? view.scale : 1.0;
}

POINT OffsetToCentre(const RECT& shown, const RECT& room)
{
    const auto offset = [](int32_t roomStart, int32_t room, int32_t start, int32_t size) {
        return GeoSaturate((int64_t{room} - size) / 2 - start + roomStart);
    };
    return {offset(room.left, ApiWidth(room), shown.left, ApiWidth(shown)),
            offset(room.top, ApiHeight(room), shown.top, ApiHeight(shown))};
}

// Hosts that print a page in bands get patterns without seams.
void SetBrushesOnPage(CRenderContext& context)
{
    const auto* const printer = dynamic_cast<const CGdiDevice*>(context.GetDevice());
    if (!printer) return;
    POINT corner{0, 0};
    CoordMapModelToDevicePoint(context, corner);
    SetBrushOrgEx(printer->GetDC(), corner.x, corner.y, nullptr);
}

} // namespace

// Once the other constructor is done, the destructor runs even when memory ends below.
HostContext::HostContext(HDC dc) : HostContext(dc, SaveDC(dc))
{
    if (savedLevel == 0) return;
    if (GetDeviceCaps(dc, TECHNOLOGY) != DT_METAFILE) {
        SetMapMode(dc, MM_TEXT);
        SetWindowOrgEx(dc, 0, 0, nullptr);
        SetViewportOrgEx(dc, 0, 0, nullptr);
        SelectClipRgn(dc, nullptr); // the first shape would remove it
    }
    DcResetSettings(dc);
    DcStateForget(dc); // of a drawing whose callback draws on it, too
    context.emplace(dc);
    context->SetResolution(kUnitsPerInch);
}

HostContext::~HostContext()
{
    context.reset();
    if (savedLevel != 0) RestoreDC(dc, -1);
    DcStateForget(dc);
}

RECT ApiUnionSymbolBounds(const CPage& page, const CPage* background, bool includeHidden)
{
    RECT bounds = kEmptyRect;
    for (const CPage* part : {&page, background}) {
        if (!part) continue;
        for (const auto& layer : part->layers) {
            if (layer->IsVisible()) {
                GeoUnionRect(bounds, layer->symbols.UniteBounds(includeHidden), bounds);
            }
        }
    }
    return bounds;
}

AFFINEMATRIX ApiComputeViewMatrix(DRAWINGVIEW& view, const CRenderContext& context,
                                  const RECT& bounds, const RECT& target, POINT offset,
                                  uint32_t viewFlags, uint32_t percentage)
{
    if (ApiWidth(target) <= 1 || ApiHeight(target) <= 1) return {};

    RECT room = target, roomAtOrigin{0, 0, ApiWidth(target), ApiHeight(target)};
    XformInverseTransformRect(context.GetDeviceMapping(), room);
    XformInverseTransformRect(context.GetDeviceMapping(), roomAtOrigin);
    const auto scaleTo = [&](const RECT& area) {
        return ChooseScale(view, bounds, target, area, viewFlags, percentage);
    };
    if (viewFlags & VIEW_CENTRE && !GeoRectIsEmpty(bounds)) {
        const double scale = scaleTo(room);
        RECT shown = bounds;
        XformTransformRect({scale, 0, 0, scale, 0, 0}, shown);
        offset = OffsetToCentre(shown, room);
    }
    // The room is a unit larger at some places than at others: what moves with it keeps its scale.
    const double scale = scaleTo(roomAtOrigin);
    AFFINEMATRIX world(scale, 0, 0, scale, 0, 0);
    world.tx += offset.x;
    world.ty += offset.y;
    if (!(viewFlags & VIEW_KEEP_STORED)) {
        view.scale = scale;
        view.offset = offset;
    }
    return world;
}

void ApiShowView(CRenderContext& context, AFFINEMATRIX world)
{
    constexpr double kStepsPerPixel = 16;
    // Edges in the middle of pixels, which whole units miss to either side, go all to the same one.
    constexpr double kBeyond = 1 / 256.0;
    const auto place = [](double& offset, double pixelsPerUnit) {
        const double steps = std::floor(offset * pixelsPerUnit * kStepsPerPixel + 0.5);
        offset = (steps / kStepsPerPixel + kBeyond) / pixelsPerUnit;
    };
    if (context.GetDevice()->info.kind == DEVKIND_DISPLAY) {
        place(world.tx, context.GetDeviceMapping().a);
        place(world.ty, context.GetDeviceMapping().d);
    }
    context.SetWorldMatrix(world);
    if (context.GetDevice()->info.kind == DEVKIND_PRINTER) SetBrushesOnPage(context);
}

// Whatever the offset, the view has the same scale. Metafiles have no pixels.
RECT ApiLeaveRoomForLines(DRAWINGVIEW& view, CRenderContext& context, const RECT& bounds,
                          const RECT& target, FunctionRef<void(CEdgeLines& lines)> addContent)
{
    constexpr int32_t kSmallest = 3;
    if (context.GetDevice()->info.kind == DEVKIND_METAFILE ||
        std::min(ApiWidth(target), ApiHeight(target)) < kSmallest) {
        return target;
    }
    ApiShowView(context, ApiComputeViewMatrix(view, context, bounds, target, {0, 0},
                                              VIEW_FIT | VIEW_CENTRE | VIEW_KEEP_STORED, 0));
    CEdgeLines lines(context, target);
    addContent(lines);
    if (lines.GoOnToFills()) addContent(lines);
    const SIZE needed = lines.GetNeededPixels();
    return {target.left, target.top, target.right - needed.cx, target.bottom - needed.cy};
}
