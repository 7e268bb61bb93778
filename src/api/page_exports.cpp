// Pages and layers, by numbers from 1.
#include "api/drawing_lookup.h"
#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "raster/dithering.h"
#include "styles/gradients/gradient_fill.h"

#include <memory>
#include <string>

namespace
{

// Null for a number out of range.
template <class Item> Item* ItemAt(const std::vector<std::unique_ptr<Item>>& items, int32_t number)
{
    // The test for 1 comes first, so the cast never sees a negative number, which would become a
    // huge size_t. With three items, the numbers 1 to 3 give the indexes 0 to 2, while 0 and 4
    // give null.
    return number >= 1 && size_t(number) <= items.size() ? items[size_t(number - 1)].get()
                                                         : nullptr;
}

// Null also when the drawing has no page container, so a page that is found proves that the
// container is there.
CPage* PageAt(HDRAWING drawing, int32_t number)
{
    const CPageContainer* container = ApiGetPageContainer(drawing);
    return container ? ItemAt(container->pages, number) : nullptr;
}

// Layers are counted on the current page: after SetCurrentPage the same number means a layer of
// another page.
CLayer* LayerAt(HDRAWING drawing, int32_t number)
{
    const CPage* page = ApiGetCurrentPage(drawing);
    return page ? ItemAt(page->layers, number) : nullptr;
}

// A failure leaves the buffer as it was. Hosts get the same 0 for a wrong number, a null buffer
// and an item without a name.
bool CopyName(const CStyledContainer* item, char* name, int32_t size)
{
    std::string text;
    if (!item || !name) return false;
    if (!item->GetProperties().GetText(PROPID_NAME, text)) return false;
    // The size includes the terminating zero, and longer names are cut: with a size of 5, "Layer"
    // arrives as "Laye", and the result is still true.
    lstrcpynA(name, text.c_str(), size);
    return true;
}

// The result tells whether there was a layer, not whether its visibility changed.
bool ShowLayer(CLayer* layer, int32_t visible)
{
    // Only the lowest bit counts: 1 and 3 show the layer, 0 and 2 hide it.
    if (layer) layer->SetVisible(visible & 1);
    return layer != nullptr;
}

} // namespace

int32_t GetNumberOfPages(HDRAWING drawing)
{
    return ApiCall(-1, [&] {
        const CPageContainer* container = ApiGetPageContainer(drawing);
        // An answer of 0 means a container without pages; -1 means that no container was found.
        return container ? int32_t(container->pages.size()) : -1;
    });
}

int32_t GetNumberOfLayers(HDRAWING drawing)
{
    return ApiCall(-1, [&] {
        const CPage* page = ApiGetCurrentPage(drawing);
        return page ? int32_t(page->layers.size()) : -1;
    });
}

int32_t GetCurrentPage(HDRAWING drawing)
{
    return ApiCall(-1, [&] {
        const CPageContainer* container = ApiGetPageContainer(drawing);
        // The index counts from 0, the answer from 1. Only the number is cut to 16 bits: the other
        // branch makes the whole expression an int, so -1 stays -1.
        return container ? uint16_t(container->currentPage + 1) : -1;
    });
}

int32_t SetCurrentPage(HDRAWING drawing, int32_t page)
{
    return ApiCall(0, [&] {
        // This check must stay ahead of the next line, which uses the container without a test of
        // its own. For page 3 of 3 the index 2 is stored; for page 4 nothing changes.
        if (!PageAt(drawing, page)) return false;
        ApiGetPageContainer(drawing)->currentPage = uint16_t(page - 1);
        return true;
    });
}

int32_t GetCurrentLayer(HDRAWING drawing)
{
    return ApiCall(-1, [&] {
        const CPage* page = ApiGetCurrentPage(drawing);
        return page ? page->currentLayer + 1 : -1;
    });
}

int32_t SetCurrentLayer(HDRAWING drawing, int32_t layer)
{
    return ApiCall(0, [&] {
        // A layer that is found proves that there is a current page, which the next line relies
        // on.
        if (!LayerAt(drawing, layer)) return false;
        ApiGetCurrentPage(drawing)->currentLayer = layer - 1;
        return true;
    });
}

int32_t GetPageName(HDRAWING drawing, int32_t page, char* name, int32_t size)
{
    return ApiCall(0, [&] { return CopyName(PageAt(drawing, page), name, size); });
}

int32_t GetLayerName(HDRAWING drawing, int32_t layer, char* name, int32_t size)
{
    return ApiCall(0, [&] { return CopyName(LayerAt(drawing, layer), name, size); });
}

int32_t GetLayerVisibleFlag(HDRAWING drawing, int32_t layer)
{
    return ApiCall(0, [&] {
        const CLayer* found = LayerAt(drawing, layer);
        // A hidden layer and a missing one both give 0.
        return found && found->IsVisible();
    });
}

int32_t SetLayerVisibleFlag(HDRAWING drawing, int32_t layer, int32_t visible)
{
    return ApiCall(0, [&] { return ShowLayer(LayerAt(drawing, layer), visible); });
}

int32_t GetCurrentLayerVisibleFlag(HDRAWING drawing)
{
    return ApiCall(0, [&] {
        const CLayer* layer = ApiGetCurrentLayer(drawing);
        return layer && layer->IsVisible();
    });
}

int32_t SetCurrentLayerVisibleFlag(HDRAWING drawing, int32_t visible)
{
    return ApiCall(0, [&] { return ShowLayer(ApiGetCurrentLayer(drawing), visible); });
}

int32_t SetAllLayerVisibleFlags(HDRAWING drawing, int32_t visible)
{
    return ApiCall(0, [&] {
        // The handle is tested by itself because a drawing without a current page still counts as
        // a success: there is just nothing to set.
        if (!ApiDrawing(drawing)) return false;
        if (const CPage* page = ApiGetCurrentPage(drawing)) {
            for (const auto& layer : page->layers)
                ShowLayer(layer.get(), visible);
        }
        return true;
    });
}

int32_t GetPageColor(HDRAWING drawing, uint32_t* fillKind, COLORREF* color1, COLORREF* color2)
{
    return ApiCall(0, [&] {
        const CPage* page = ApiGetCurrentPage(drawing);
        const CFillStyle* fill = page ? page->GetFillStyle() : nullptr;
        // All three pointers are tested before the first write, so a failed call leaves none of
        // the values half filled in.
        if (!fill || !fillKind || !color1 || !color2) return false;
        *fillKind = fill->kind;
        *color1 = ColorToColorRef(fill->GetColor1());
        *color2 = ColorToColorRef(fill->GetColor2());
        return true;
    });
}

int32_t SetPageColor(HDRAWING drawing, uint32_t fillKind, COLORREF color1, COLORREF color2)
{
    return ApiCall(0, [&] {
        CPage* page = ApiGetCurrentPage(drawing);
        if (!page) return false;
        const CSolidFill solid(ApiColor(color1));
        const CGradientFill gradient({.start = ApiColor(color1), .end = ApiColor(color2)});
        // The second color matters for a gradient only. Both candidates are locals of this call,
        // so the pointer must not be used after it.
        const CFillStyle* const fill = fillKind == FILL_KIND_SOLID      ? &solid
                                       : fillKind == FILL_KIND_GRADIENT ? &gradient
                                       : fillKind == FILL_KIND_NONE     ? GreNoFill
                                                                        : nullptr;
        page->SetFillStyle(fill, 0);
        // The line style of the page is replaced along with its fill, whichever kind was asked
        // for.
        page->SetLineStyle(GreNoLine, 0);
        return true;
    });
}

HPALETTE GetDrawingPalette(void)
{
    return DibCreateEnginePalette(kEngineColors);
}
