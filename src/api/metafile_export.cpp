// A page or a symbol as a metafile in memory, at the device's size and with equal scales.
#include "api/symbols/groups_around.h"
#include "api/view_transform.h"
#include "engine/device/metafile_render_context.h"
#include "geometry/points/rectangles.h"

namespace
{

// Puts the content's top left corner at the origin. Answers the horizontal pixels per unit; the
// bounds become those of the metafile, in pixels.
double ApiSetupMetafileView(CMetafileRenderContext& context, RECT& bounds)
{
    context.SetResolution(kUnitsPerInch);
    const AFFINEMATRIX& device = context.GetDeviceMapping();
    const double yScale = device.a / device.d;
    context.SetWorldMatrix(
        AFFINEMATRIX(1, 0, 0, yScale, 1.0 - bounds.left, (1.0 - bounds.top) * yScale));
    CoordMapModelToDeviceRect(context, bounds);
    bounds.right += 2;
    bounds.bottom += 2;
    return device.a;
}

bool DrawContent(CRenderContext& context, HDRAWING drawing, CSymbol* symbol)
{
    if (!symbol) {
        CPage* background = ApiGetBackgroundPage(drawing);
        return (!background || background->Draw(context, 0)) &&
               ApiGetCurrentPage(drawing)->Draw(context, 0);
    }
    const GroupLevels levels(context, *ApiLookupView(drawing), *symbol);
    const ShownItem shown(*symbol);
    return symbol->Draw(context, 0);
}

} // namespace

HGLOBAL DrawPageAsMetafile(HDRAWING drawing, HSYMBOL handle)
{
    return ApiCall(HGLOBAL{}, [&]() -> HGLOBAL {
        CSymbol* symbol = ApiSymbolFromHandle(handle);
        const CPage* page = ApiGetCurrentPage(drawing);
        RECT bounds;
        if (!symbol && page) {
            bounds = ApiUnionSymbolBounds(*page, ApiGetBackgroundPage(drawing), false);
        } else if (!GetSymbolRectLogical(drawing, handle, &bounds)) {
            return nullptr;
        }
        if (GeoRectIsEmpty(bounds)) bounds = {0, 0, 0, 0};
        CMetafileRenderContext context(nullptr);
        const double pixelsPerUnit = ApiSetupMetafileView(context, bounds);
        const int32_t width = ApiWidth(bounds), height = ApiHeight(bounds);
        SetWindowExtEx(context.GetDC(), width, height, nullptr);
        if (!DrawContent(context, drawing, symbol)) return nullptr;

        const HMETAFILE metafile = context.DetachMetafile();
        const HGLOBAL block = metafile ? GlobalAlloc(GMEM_SHARE, sizeof(METAFILEPICT)) : nullptr;
        auto* picture = static_cast<METAFILEPICT*>(GlobalLock(block));
        if (!picture) {
            DeleteMetaFile(metafile);
            return nullptr;
        }
        *picture = {MM_ANISOTROPIC, int32_t(width / pixelsPerUnit * 0.1) + 2,
                    int32_t(height / pixelsPerUnit * 0.1) + 2, metafile};
        GlobalUnlock(block);
        return block;
    });
}
