// Pages, layers and symbols onto the host's device contexts.
#include "api/current_choice.h"
#include "api/symbols/groups_around.h"
#include "api/view_transform.h"
#include "engine/device/output_device.h"
#include "engine/engine_start.h"
#include "engine/value_guard.h"
#include "geometry/points/rectangles.h"
#include "model/symbols/text_object.h"

namespace
{

constexpr uint32_t kClipPath = PATH_FILLED | PATH_OWN_FIGURES;

// Without DRAWOPTION_OWN_STYLES things are drawn as wireframes.
constexpr uint32_t DrawFlagsOf(uint32_t options)
{
    return options & DRAWOPTION_OWN_STYLES ? 0 : uint32_t{DRAW_WIREFRAME};
}

// A rectangle in pixels of the device, in the units that the context takes.
RECT FromDevice(const CRenderContext& context, RECT box)
{
    CoordMapDeviceToModelRect(context, box);
    return box;
}

void PaintBackground(CRenderContext& context, const RECT& target, const CPage& page,
                     const CPage* background)
{
    // A page with no fill, or with one of kind FILL_NONE, takes that of the background page if
    // there is one. If that has none either, GreNoFill is set.
    CFillStyle* fill = page.GetFillStyle();
    if ((!fill || fill->kind == FILL_NONE) && background) fill = background->GetFillStyle();
    context.SetFillStyle(fill ? fill : GreNoFill, true); // the host may change the page's
    context.SetLineStyle(GreNoLine, false);
    context.DrawRect(FromDevice(context, target));
}

// The symbols whose bounds the page and the one behind it have.
void AddPages(CEdgeLines& lines, CRenderContext& context, CPage& page, CPage* background,
              uint32_t drawFlags, bool withHidden)
{
    // Each part's page styles are applied around its layers, and each layer's around its symbols,
    // with the draw mask passed down as in drawing. Edge lines are thus measured with the styles
    // they will be painted with. Invisible layers are left out even when withHidden is set; that
    // concerns the symbols alone.
    for (CPage* const part : {&page, background}) {
        if (!part) continue;
        const AppliedStyles ofPage(*part, context, drawFlags);
        for (const auto& layer : part->layers) {
            if (!layer->IsVisible()) continue;
            const AppliedStyles ofLayer(*layer, context, ofPage.GetDrawMask());
            lines.Add(layer->symbols, ofLayer.GetDrawMask(), withHidden);
        }
    }
}

bool DrawCurrentLayer(HDRAWING drawing, HDC dc, const RECT& target, uint32_t options,
                      bool drawHidden)
{
    CLayer* layer = ApiGetCurrentLayer(drawing);
    DRAWINGVIEW* view = ApiLookupView(drawing);
    if (!layer || !view || !(layer->IsVisible() || drawHidden)) return false;
    HostContext context(dc);
    if (!context) return false;
    // The bounds are empty because nothing is fitted: the layer appears at the stored scale and
    // offset, in line with the last page.
    ApiShowView(*context, ApiComputeViewMatrix(*view, *context, kEmptyRect, target, view->offset,
                                               VIEW_STORED_SCALE, 100));
    context->GetDevice()->info.pageScale = view->scale;
    const ShownItem shown(*layer);
    return layer->Draw(*context, DrawFlagsOf(options));
}

// Small letters are whole pixels wide: where a label fills the target, they may need more room than
// they did on the page, and another pixel in the size that they get then.
void MeasureLetters(DRAWINGVIEW& view, CRenderContext& context, CSymbol& symbol, const RECT& target,
                    RECT& bounds)
{
    // Only frameless text is measured again. Other symbols, and text with empty bounds, keep the
    // bounds that came in.
    const CTextObject* const text = symbol.GetTextObject();
    if (!text || !text->IsFrameless() || GeoRectIsEmpty(bounds)) return;
    // The text is first fitted with its old bounds, so that it is measured at about the size it
    // will be drawn in. VIEW_KEEP_STORED is passed because this is a trial and not a view to
    // remember.
    ApiShowView(context, ApiComputeViewMatrix(view, context, bounds, target, {0, 0},
                                              VIEW_FIT | VIEW_CENTRE | VIEW_KEEP_STORED, 0));
    const GroupLevels levels(context, view, symbol);
    RECT measured = kEmptyRect;
    symbol.ComputeBounds(context, measured, 0);
    if (GeoRectIsEmpty(measured)) return;
    bounds = measured;
    // One pixel in document units is the inverse of the pixels per unit: at 0.25 it is 4 units.
    // The sum is made in 64 bits and then saturated, so a right edge near the limit doesn't
    // overflow.
    bounds.right = GeoSaturate(bounds.right + int64_t(1 / context.GetPageToDevice().a));
}

} // namespace

// Paints the current page in steps that depend on their order: clip and background while the
// context still has its first mapping, then the view matrix, then the symbols. The matrix is left
// in the view's context unless VIEW_KEEP_STORED is given, and GetSymbolRect maps to pixels with it
// later.
int32_t DrawPage(HDRAWING drawing, HDC dc, const RECT* target, const RECT* clip,
                 const POINT* offset, uint32_t options, uint32_t viewFlags, uint32_t percentage)
{
    return ApiCall(0, [&] {
        CPage* page = ApiGetCurrentPage(drawing);
        DRAWINGVIEW* view = ApiLookupView(drawing);
        if (!page || !view || !target) return false;
        CPage* background = ApiGetBackgroundPage(drawing);
        // Kept apart from background, which still counts in the bounds and the room for lines. The
        // scale is therefore the same with the background page shown or not.
        CPage* shownBackground = options & DRAWOPTION_BACKGROUND ? background : nullptr;
        HostContext context(dc);
        if (!context) return false;

        // The path becomes the clip for all that follows, the background fill included, until
        // EndClip.
        if (clip) {
            context->BeginPath(kClipPath, true);
            context->DrawRect(FromDevice(*context, *clip));
            context->EndPath(false);
        }
        // With this option nothing is painted, yet the matrix is worked out and stored as usual.
        // The result is then false, as nothing was drawn.
        const bool isViewOnly = options & DRAWOPTION_VIEW_ONLY;
        if (options & DRAWOPTION_OWN_STYLES && !isViewOnly) {
            PaintBackground(*context, *target, *page, shownBackground);
        }

        const uint32_t drawFlags = DrawFlagsOf(options);
        const bool withHidden = viewFlags & VIEW_HIDDEN_SYMBOLS;
        const RECT bounds = ApiUnionSymbolBounds(*page, background, withHidden);
        const auto addContent = [&](CEdgeLines& lines) {
            AddPages(lines, *context, *page, background, drawFlags, withHidden);
        };
        // Only a fitted page gives up room to its edge lines; otherwise the target is used as it
        // is.
        const RECT room = viewFlags & VIEW_FIT
                              ? ApiLeaveRoomForLines(*view, *context, bounds, *target, addContent)
                              : *target;
        // The host's offset counts only if it is given and the page isn't centred. In other cases
        // the stored one is passed.
        const AFFINEMATRIX world = ApiComputeViewMatrix(
            *view, *context, bounds, room,
            offset && !(viewFlags & VIEW_CENTRE) ? *offset : view->offset, viewFlags, percentage);
        ApiShowView(*context, world);
        if (viewFlags & (VIEW_FIT | VIEW_STORED_SCALE))
            context->GetDevice()->info.pageScale = world.a;
        if (!(viewFlags & VIEW_KEEP_STORED)) view->context.SetWorldMatrix(world);
        // Symbols that lie outside are passed over, but not their hairlines.
        constexpr int32_t kHairlines = 2;
        context->SetDeviceClipRect(
            GeoWidenRect(GeoRectOf(context->GetDevice()->GetClipBox()), kHairlines));

        // The background goes first so that the page lies over it. If drawing it fails, the page
        // isn't drawn at all.
        const bool isDrawn = !isViewOnly &&
                             (!shownBackground || shownBackground->Draw(*context, drawFlags)) &&
                             page->Draw(*context, drawFlags);
        // Reached after a failed drawing too, so the clip that was begun above is always ended.
        if (clip) context->EndClip();
        return isDrawn;
    });
}

int32_t DrawLayer(HDRAWING drawing, HDC dc, int32_t layer, const RECT* target, uint32_t options,
                  int32_t drawHidden)
{
    return ApiCall(0, [&] {
        // Must live until the drawing is done, as DrawCurrentLayer looks up the current layer
        // itself. The former layer is current again when the call ends.
        const LayerChoice chosen(drawing, layer); // out of range: the current one is drawn
        return target && DrawCurrentLayer(drawing, dc, *target, options, drawHidden != 0);
    });
}

// Draws one symbol by itself. With VIEW_STORED_SCALE as placement it keeps the stored scale and
// offset; any other value fits it to the target and centres it.
int32_t DrawSymbol(HDRAWING drawing, HSYMBOL handle, HDC dc, const RECT* target, uint32_t options,
                   uint32_t placement, int32_t drawHidden)
{
    return ApiCall(0, [&] {
        CSymbol* symbol = ApiSymbolFromHandle(handle);
        DRAWINGVIEW* view = ApiLookupView(drawing);
        if (!symbol || !view || !target) return false;
        if (!symbol->IsVisible() && !drawHidden) return false;
        const CSymbolRef held(symbol); // the host may remove it
        HostContext context(dc);
        if (!context) return false;
        RECT bounds = ApiGetPlaceAlone(*view, *symbol);
        const uint32_t drawFlags = DrawFlagsOf(options);
        const bool isStored = placement == VIEW_STORED_SCALE;
        // Comes before the room for lines and the matrix, since it may replace the bounds that
        // both are worked out from.
        if (!isStored) MeasureLetters(*view, *context, *symbol, *target, bounds);
        // Run while the room is worked out, before the final view is set, so it needs group levels
        // of its own. Those for the drawing are made further down, once the matrix is in place.
        const auto addContent = [&](CEdgeLines& lines) {
            const GroupLevels levels(*context, *view, *symbol);
            lines.Add(*symbol, drawFlags);
        };
        const RECT room =
            isStored ? *target : ApiLeaveRoomForLines(*view, *context, bounds, *target, addContent);
        const AFFINEMATRIX world = ApiComputeViewMatrix(
            *view, *context, bounds, room, isStored ? view->offset : POINT{0, 0},
            isStored ? uint32_t{VIEW_STORED_SCALE} : VIEW_FIT | VIEW_CENTRE, 100);
        ApiShowView(*context, world);
        context->GetDevice()->info.pageScale = world.a;
        const GroupLevels levels(*context, *view, *symbol);
        const ShownItem shown(*symbol);
        return symbol->Draw(*context, drawFlags);
    });
}

// Yields 0 on every path, painted or not, so the host can't tell from the result whether there was
// a thumbnail.
int32_t DrawThumbnail(HDRAWING drawing, HDC dc, const RECT* target, intptr_t, intptr_t, intptr_t,
                      intptr_t, intptr_t)
{
    return ApiCall(0, [&] {
        HostContext context(dc);
        if (!target || !context) return 0;
        if (drawing) { // one from LoadThumbnail has nothing else
            CDrawingDoc* const document = ApiDrawing(drawing);
            // The thumbnails are expected as the first object of the drawing. If there is none, or
            // it is of another type, the cast gives null and nothing is painted.
            auto* const thumbnails =
                document ? dynamic_cast<CThumbnailSet*>(document->contents.GetHeadObject())
                         : nullptr;
            // Lasts until the thumbnail is drawn, because the target is passed on in pixels and
            // not converted as it is below.
            const ValueGuard onDevice(context->outputFlags,
                                      context->outputFlags | OUTPUT_DEVICE_SPACE);
            if (thumbnails) thumbnails->Draw(*context, *target, SRCCOPY, 0);
            return 0;
        }
        // Without a drawing a placeholder is painted: a light grey box with both diagonals in
        // black hairlines.
        const RECT box = FromDevice(*context, *target);
        context->FillRect(box, GreLightGreyFill);
        context->SetLineStyle(GreBlackHairline, false);
        const POINT falling[] = {{box.left, box.top}, {box.right, box.bottom}};
        const POINT rising[] = {{box.right, box.top}, {box.left, box.bottom}};
        context->DrawPolyline(falling, false);
        context->DrawPolyline(rising, false);
        return 0;
    });
}
