// Where things are: scale and offset of the last drawing, and the bounds of symbols.
#include "api/symbols/groups_around.h"
#include "api/view_transform.h"
#include "engine/device/output_device.h"
#include "engine/measuring_context.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "geometry/transforms/affine_matrix.h"

namespace
{

// Pens, arrowheads and dimension lines keep their sizes on the page in groups that are turned or
// stretched: there the symbol is measured anew.
bool IsTurnedOrStretched(DRAWINGVIEW& view, const CSymbol& symbol)
{
    const GroupLevels levels(view.context, view, symbol);
    return XformClassify(view.context.GetStackComposite()) > XFORM_TRANSLATION;
}

int32_t MeasureSymbol(HDRAWING drawing, HSYMBOL handle, RECT* box,
                      void (*map)(const COORDMAP& map, RECT& box))
{
    return ApiCall(0, [&] {
        if (!box) return false;
        *box = {-2, -2, -2, -2};
        DRAWINGVIEW* view = ApiLookupView(drawing);
        CSymbol* symbol = ApiSymbolFromHandle(handle);
        if (!view || !symbol) return false;
        *box = symbol->GetBounds();
        if (GeoRectIsEmpty(*box)) { // an empty group, say, is nowhere
            *box = {0, 0, 0, 0};
        } else if (IsTurnedOrStretched(*view, *symbol)) {
            GreMeasure([&](CRenderContext& context) {
                const GroupLevels levels(context, *view, *symbol);
                symbol->CalcStyledBounds(context, *box, BOUNDS_DRAWING, 0);
            });
            map(view->context, *box);
        } else {
            const GroupLevels levels(view->context, *view, *symbol);
            map(view->context, *box);
        }
        return true;
    });
}

} // namespace

int32_t GetCurrentScalePercentage(HDRAWING drawing)
{
    return ApiCall(0, [&] {
        const DRAWINGVIEW* view = ApiLookupView(drawing);
        return view ? GeoTruncate(view->scale * 100 + 0.5) : 0;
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
        if (!GeoRectIsEmpty(bounds)) CoordMapModelToDeviceRect(*context, bounds);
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
    return MeasureSymbol(drawing, symbol, box, CoordMapModelToPageRect);
}

int32_t GetSymbolRect(HDRAWING drawing, HSYMBOL symbol, RECT* box)
{
    return MeasureSymbol(drawing, symbol, box, CoordMapModelToDeviceRect);
}
