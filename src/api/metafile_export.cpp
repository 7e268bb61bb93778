// A page or a symbol as a metafile in memory, at the device's size and with equal scales.
#include "api/symbols/groups_around.h"
#include "api/view_transform.h"
#include "colour/device_guards.h"
#include "engine/device/dc_state.h"
#include "engine/device/metafile_render_context.h"
#include "engine/device/output_device.h"
#include "engine/image_drawing.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "model/conversion/bitmap_renderer.h"

#include <algorithm>

namespace
{

// Coordinates have 16 bits. Content that is too large for them gets fewer dots to the inch, and
// below one dot a smaller scale, which is the answer.
double FitIntoMetafile(DEVICEINFO& info, const RECT& bounds)
{
    constexpr double kMostDots = 32000;
    // At 600 dots per inch, content of 100 inches gets 32000 / 100 = 320 dots and a scale of 1.
    // Content of 40000 inches would get 0.8: the dots stay at 1 and the scale becomes 0.8. A size
    // of 0 divides to infinity, and the device's own dots win; ApiCall sees to it that this
    // doesn't stop the host.
    const double inches = double(std::max(ApiWidth(bounds), ApiHeight(bounds))) / kUnitsPerInch;
    const double dotsPerInch = std::min<double>(info.logPixelsX, kMostDots / inches);
    info.logPixelsX = info.logPixelsY = std::max(GeoTruncate(dotsPerInch), 1);
    return std::min(dotsPerInch, 1.0);
}

// Puts the content's top left corner at the origin. Answers the horizontal pixels per unit; the
// bounds become those of the metafile, in pixels.
double ApiSetupMetafileView(CMetafileRenderContext& context, RECT& bounds)
{
    const double scale = FitIntoMetafile(context.GetDevice()->info, bounds);
    context.SetResolution(kUnitsPerInch);
    // Read only after the dots and the resolution are set.
    const AFFINEMATRIX& device = context.GetDeviceMapping();
    // Chosen so that yScale * device.d equals scale * device.a: a unit takes as many pixels down
    // as across.
    const double yScale = scale * device.a / device.d;
    // The left edge lands at left * scale + (1 - left) * scale = scale, which is one unit from the
    // origin, and the top likewise.
    context.SetWorldMatrix(AFFINEMATRIX(scale, 0, 0, yScale, (1.0 - bounds.left) * scale,
                                        (1.0 - bounds.top) * yScale));
    CoordMapModelToDeviceRect(context, bounds);
    // From here on the bounds are pixels. The two added ones count in the window's extent and in
    // the size that the picture states.
    bounds.right += 2;
    bounds.bottom += 2;
    return device.a * scale;
}

bool ShowsPicture(const CSymbol& symbol)
{
    // A hidden group ends the search, so visible pictures inside it don't count.
    if (!symbol.IsVisible()) return false;
    const auto* const group = dynamic_cast<const CGroupSymbol*>(&symbol);
    return symbol.GetType() == SYMTYPE_PICTURE ||
           (group && std::ranges::any_of(group->children, ShowsPicture));
}

bool PageShowsPicture(const CPage* page)
{
    // A null page shows nothing, which lets callers pass a missing background.
    return page && std::ranges::any_of(page->layers, [](const auto& layer) {
               return layer->IsVisible() && std::ranges::any_of(layer->symbols, ShowsPicture);
           });
}

// Pictures go into one image, together with all that lies around them.
bool DrawContent(CRenderContext& context, const RECT& bounds, bool asImage,
                 FunctionRef<bool(CRenderContext& context)> draw)
{
    // When no image is wanted or none could be made, the content is drawn directly. So draw may
    // run twice, on different contexts, and must use the one that it is given.
    const CRaster image =
        asImage ? SymRenderImage(bounds, kScreenResolution, false, draw) : CRaster();
    return image ? GreDrawImage(context, GeoPixelsUnder(bounds), SRCCOPY, image, nullptr)
                 : draw(context);
}

bool DrawSymbol(CRenderContext& context, const RECT& bounds, const DRAWINGVIEW& view,
                CSymbol& symbol)
{
    const CSymbolRef held(&symbol); // the host may remove it
    const ShownItem shown(symbol);
    return DrawContent(context, bounds, ShowsPicture(symbol), [&](CRenderContext& target) {
        // Set up inside the callback because the levels belong to the context that is drawn on,
        // which may be the image's.
        const GroupLevels levels(target, view, symbol);
        return symbol.Draw(target, 0);
    });
}

bool DrawPages(CRenderContext& context, const RECT& bounds, CPage* background, CPage& page)
{
    // One picture in either page puts both into the same image, as the page lies over the
    // background.
    const bool asImage = PageShowsPicture(background) || PageShowsPicture(&page);
    return DrawContent(context, bounds, asImage, [&](CRenderContext& target) {
        // The background goes first, to lie underneath; if it fails, the page isn't drawn.
        return (!background || background->Draw(target, 0)) && page.Draw(target, 0);
    });
}

} // namespace

HGLOBAL DrawPageAsMetafile(HDRAWING drawing, HSYMBOL handle)
{
    return ApiCall(HGLOBAL{}, [&]() -> HGLOBAL {
        CSymbol* symbol = ApiSymbolFromHandle(handle);
        DRAWINGVIEW* view = ApiLookupView(drawing);
        CPage *page = ApiGetCurrentPage(drawing), *background = ApiGetBackgroundPage(drawing);
        // The view is needed in both cases, a current page only when no symbol is given.
        if (!view || !(symbol || page)) return nullptr;
        RECT bounds = symbol ? ApiGetPlaceAlone(*view, *symbol)
                             : ApiUnionSymbolBounds(*page, background, false);
        if (GeoRectIsEmpty(bounds)) bounds = {0, 0, 0, 0};
        // Drawing needs the bounds in page units, but ApiSetupMetafileView turns its argument into
        // pixels.
        const RECT content = bounds;
        const MemoryWatch memory;
        CMetafileRenderContext context(nullptr);
        if (!context.GetDevice()) return nullptr;
        // Dividing the pixels by this later gives the size in page units again, so the stated size
        // stays right when the dots or the scale had to be reduced.
        const double pixelsPerUnit = ApiSetupMetafileView(context, bounds);
        const int32_t width = ApiWidth(bounds), height = ApiHeight(bounds);
        SetWindowExtEx(context.GetDC(), width, height, nullptr);
        DcResetSettings(context.GetDC());
        const bool isDrawn = symbol ? DrawSymbol(context, content, *view, *symbol)
                                    : DrawPages(context, content, background, *page);
        memory.Check();
        if (!isDrawn) return nullptr;

        const HMETAFILE metafile = context.DetachMetafile();
        const HGLOBAL block = metafile ? GlobalAlloc(GMEM_SHARE, sizeof(METAFILEPICT)) : nullptr;
        auto* picture = static_cast<METAFILEPICT*>(GlobalLock(block));
        // Also reached when the metafile or the block is null, as locking a null block gives null.
        // The metafile is detached from its context by now, so it has to be deleted here.
        if (!picture) {
            DeleteMetaFile(metafile);
            return nullptr;
        }
        *picture = {MM_ANISOTROPIC, int32_t(width / pixelsPerUnit * 0.1) + 2,
                    int32_t(height / pixelsPerUnit * 0.1) + 2, metafile};
        // The caller gets the block and, through the handle in it, the metafile: nothing here
        // frees them any more.
        GlobalUnlock(block);
        return block;
    });
}
