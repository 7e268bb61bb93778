// Where things are: scale and offset of the last drawing, and the bounds of symbols.
#include "api/symbols/groups_around.h"
#include "api/view_transform.h"
#include "engine/device/output_device.h"
#include "engine/value_guard.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"

#include <optional>

namespace
{

// The page, the layer and the groups that a symbol lies in, from the outside in. Pages and layers
// matter only where they have styles for it: few do, and looking for its layer takes time.
std::vector<const CStyledObject*> GetAround(HDRAWING drawing, const DRAWINGVIEW& view,
                                            const CSymbol& symbol)
{
    // The groups come innermost first. A layer lists only the outermost one, so that is what is
    // searched for, or the symbol itself if it is in no group.
    const std::vector<CGroupSymbol*> groups = ApiGroupsAround(view, symbol);
    const CSymbol& outermost = groups.empty() ? symbol : *groups.back();
    std::vector<const CStyledObject*> around;
    if (const CPageContainer* const container = ApiGetPageContainer(drawing)) {
        for (const auto& page : container->pages) {
            for (const auto& layer : page->layers) {
                const uint32_t masks = page->GetStyleMask() | layer->GetStyleMask();
                if (masks & STYLEMASK_PASSED_ON && layer->symbols.Find(&outermost))
                    around = {page.get(), layer.get()};
            }
        }
    }
    // Reversed, so that the outermost group follows the layer and the innermost comes last.
    around.insert(around.end(), groups.rbegin(), groups.rend());
    return around;
}

// Takes one level off the front per call. The styles of that level stay applied while the inner
// levels run, and its draw mask is handed on as their flags, so the order of the span decides
// which styles go over which. When none are left, the symbol itself is measured.
RECT MeasureWithin(std::span<const CStyledObject* const> around, CRenderContext& context,
                   CSymbol& symbol, uint32_t drawFlags)
{
    if (around.empty()) return ApiGetPlaceOnPage(context, symbol, drawFlags);
    const AppliedStyles applied(*around.front(), context, drawFlags);
    return MeasureWithin(around.subspan(1), context, symbol, applied.GetDrawMask());
}

// The view as pages are painted in it, until the end of the scope. Changes need the exact one.
class PaintedView
{
public:
    explicit PaintedView(CRenderContext& view) : view(view), exact(view.GetWorld())
    {
        // The matrix was copied into exact before this line changes it, and the destructor puts
        // that copy back. The view must therefore outlive this object.
        ApiShowView(view, exact);
    }
    ~PaintedView() { view.SetWorldMatrix(exact); }
    PaintedView(const PaintedView&) = delete;
    PaintedView& operator=(const PaintedView&) = delete;

private:
    CRenderContext& view;
    const AFFINEMATRIX exact;
};

// Serves both exports: in document units, or with onDevice in pixels of the last view. A box that
// stays at -2 on all sides means that the drawing or the symbol wasn't found, whereas zeros mean
// that it was found but covers nothing.
int32_t MeasureSymbol(HDRAWING drawing, HSYMBOL handle, RECT* box, bool onDevice)
{
    return ApiCall(0, [&] {
        if (!box) return false;
        *box = {-2, -2, -2, -2};
        DRAWINGVIEW* view = ApiLookupView(drawing);
        CSymbol* symbol = ApiSymbolFromHandle(handle);
        if (!view || !symbol) return false;
        // Declared outside the inner block because the painted view is needed twice, for measuring
        // and for the mapping to pixels after it. The group levels and the output flags end with
        // the block.
        std::optional<PaintedView> painted;
        if (onDevice) painted.emplace(view->context);
        {
            const GroupLevels levels(view->context, *view, *symbol);
            const ValueGuard flags(view->context.outputFlags,
                                   view->context.outputFlags |
                                       (onDevice ? uint32_t{OUTPUT_PIXEL_BOUNDS} : 0));
            *box = MeasureWithin(GetAround(drawing, *view, *symbol), view->context, *symbol, 0);
        }
        // Tested before the mapping, so that an empty box isn't turned into a position in pixels.
        if (GeoRectIsEmpty(*box)) {
            *box = {0, 0, 0, 0}; // an empty group, say, is nowhere
        } else if (onDevice) {
            CoordMapModelToDeviceRect(view->context, *box);
        }
        return true;
    });
}

} // namespace

int32_t GetCurrentScalePercentage(HDRAWING drawing)
{
    return ApiCall(0, [&] {
        const DRAWINGVIEW* view = ApiLookupView(drawing);
        // Half a percent is added so that truncation rounds to the nearest: a scale of 0.666 gives
        // 67.1 and so 67. An unknown drawing gives 0.
        return view ? GeoTruncate(view->scale * 100 + 0.5) : 0;
    });
}

// The host gets the stored offset with its sign turned, 250 as -250. The subtraction is unsigned
// because negating the lowest int32_t would overflow; here it wraps round to itself.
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
        // Both pages count, whether or not the background is shown. The bounds are in document
        // units until the next line maps them, which an empty rectangle skips.
        RECT bounds = ApiUnionSymbolBounds(*page, ApiGetBackgroundPage(drawing), includeHidden);
        if (!GeoRectIsEmpty(bounds)) CoordMapModelToDeviceRect(*context, bounds);
        // Only the horizontal resolution is reported. The box that follows holds a size and no
        // position, as its corner is moved to zero.
        if (dotsPerInch) *dotsPerInch = uint32_t(context->GetDevice()->info.logPixelsX);
        *box = {0, 0, ApiWidth(bounds), ApiHeight(bounds)};
        return true;
    });
}

int32_t GetSymbolUnionLogical(HDRAWING drawing, RECT* box, int32_t includeHidden)
{
    return ApiCall(0, [&] {
        const CPage* page = ApiGetCurrentPage(drawing);
        // The view is looked up only to turn away drawings that were registered without one; the
        // measuring doesn't use it.
        if (!page || !box || !ApiLookupView(drawing)) return false;
        const RECT bounds =
            ApiUnionSymbolBounds(*page, ApiGetBackgroundPage(drawing), includeHidden);
        *box = {0, 0, ApiWidth(bounds), ApiHeight(bounds)};
        return true;
    });
}

int32_t GetSymbolRectLogical(HDRAWING drawing, HSYMBOL symbol, RECT* box)
{
    return MeasureSymbol(drawing, symbol, box, false);
}

int32_t GetSymbolRect(HDRAWING drawing, HSYMBOL symbol, RECT* box)
{
    return MeasureSymbol(drawing, symbol, box, true);
}
