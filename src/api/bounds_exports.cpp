// Where things are: scale and offset of the last drawing, and the bounds of symbols.
#include "api/view_transform.h"
#include "geometry/points/rounding.h"

int32_t GetCurrentScalePercentage(HDRAWING drawing)
{
    return ApiCall(0, [&] {
        const DRAWINGVIEW* view = ApiLookupView(drawing);
        return view ? GeoTruncate(view->scale + 0.5) : 0;
    });
}

int32_t GetCurrentViewOffset(HDRAWING drawing, POINT* offset)
{
    return ApiCall(0, [&] {
        const DRAWINGVIEW* view = ApiLookupView(drawing);
        if (!view || !offset) return false;
        *offset = {int32_t(0u - uint32_t(view->offset.x)), int32_t(0u - uint32_t(view->offset.y))};
        return true;
    });
}

int32_t GetSymbolUnion(HDRAWING drawing, HDC dc, RECT* box, uint32_t* dotsPerInch,
                       int32_t includeHidden)
{
    return ApiCall(0, [&] {
        const CPage* page = ApiGetCurrentPage(drawing);
        if (!page || !box) return false;
        HostContext context(dc);
        if (!context) return false;
        RECT bounds = ApiUnionSymbolBounds(*page, ApiGetBackgroundPage(drawing), includeHidden);
        CoordMapModelToDeviceRect(*context, bounds);
        if (dotsPerInch) *dotsPerInch = uint32_t(context->GetDevice()->info.logPixelsX);
        *box = {0, 0, ApiWidth(bounds), ApiHeight(bounds)};
        return true;
    });
}

int32_t GetSymbolUnionLogical(HDRAWING drawing, RECT* box, int32_t includeHidden)
{
    return ApiCall(0, [&] {
        const CPage* page = ApiGetCurrentPage(drawing);
        if (!page || !box || !ApiLookupView(drawing)) return false;
        const RECT bounds =
            ApiUnionSymbolBounds(*page, ApiGetBackgroundPage(drawing), includeHidden);
        *box = {0, 0, ApiWidth(bounds), ApiHeight(bounds)};
        return true;
    });
}

int32_t GetSymbolRectLogical(HDRAWING drawing, HSYMBOL symbol, RECT* box)
{
    return ApiCall(0, [&] {
        if (!box) return false;
        *box = {-2, -2, -2, -2};
        if (!drawing || !symbol) return false;
        *box = ApiSymbolFromHandle(symbol)->GetBounds(kBoundsDrawFlags);
        return true;
    });
}

int32_t GetSymbolRect(HDRAWING drawing, HSYMBOL symbol, RECT* box)
{
    return ApiCall(0, [&] {
        if (!box) return false;
        *box = {-2, -2, -2, -2};
        const DRAWINGVIEW* view = ApiLookupView(drawing);
        if (!view || !symbol) return false;
        *box = ApiSymbolFromHandle(symbol)->GetBounds(kBoundsDrawFlags);
        CoordMapModelToDeviceRect(view->context, *box);
        return true;
    });
}
