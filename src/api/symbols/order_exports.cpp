// Where a symbol stands in the drawing order, and which symbols a layer holds.
#include "api/current_choice.h"
#include "api/symbols/groups_around.h"
#include "api/symbols/symbol_copy.h"
#include "api/symbols/symbol_walk.h"
#include "api/view_transform.h"
#include "engine/measuring_context.h"
#include "geometry/points/rectangles.h"

#include <algorithm>

namespace
{

// Changes the drawing order of symbols and the contents of layers. Moves shift a node within the
// visible current layer, while insertion, replacement and removal choose a page and a layer first
// and then look for the symbol's node on that whole page. What leaves a list is noted before the
// list is touched. A symbol that enters one is inserted first, and only then is the application's
// kept copy of it released.
enum class Way { Up, Down }; // up: drawn later

// Past the next symbol or past all. Moves visible symbols of the visible current layer only.
int32_t MoveInOrder(HDRAWING drawing, HSYMBOL handle, Way way, bool pastAll)
{
    return ApiCall(0, [&] {
        const CSymbol* symbol = ApiSymbolFromHandle(handle);
        CLayer* layer = ApiGetCurrentLayer(drawing);
        if (!symbol || !layer || !layer->IsVisible()) return false;
        CSymbolList& list = layer->symbols;
        // A symbol that the current layer's list does not hold gives no node, and the move is
        // refused.
        const auto node = list.Find(symbol);
        if (!node || !symbol->IsVisible()) return false;
        const auto next = way == Way::Up ? node->next : node->previous;
        // At the end already: the answer is 0, also for a move past all, and the list stays as it
        // is.
        if (!next) return false;
        // Null stands for the far end of the list. With A, B, C in order and A moved up, a step
        // goes after B and gives B, A, C; past all gives B, C, A.
        const auto place = pastAll ? nullptr : next;
        way == Way::Up ? list.MoveAfter(node, place) : list.MoveBefore(node, place);
        return true;
    });
}

// Before it goes: frames that are linked to it take its words over.
void NoteRemoved(HDRAWING drawing, CSymbol& symbol)
{
    ApiLookChanges(drawing, symbol);
    if (symbol.GetAttachedCount() > 0) ApiLookupView(drawing)->removed.emplace_back(&symbol);
}

// Where it lies, without its shadows.
RECT GetPlace(CSymbol& symbol)
{
    // Measured twice, with effects and without, to learn whether the effects add anything to the
    // extent.
    RECT whole = kEmptyRect, plain = kEmptyRect;
    GreMeasure([&](CRenderContext& context) {
        symbol.CalcStyledBounds(context, whole, BOUNDS_GEOMETRY, 0);
        symbol.CalcStyledBounds(context, plain, BOUNDS_GEOMETRY, DRAW_NO_EFFECT);
    });
    // Equal rectangles mean that no effect reaches beyond the symbol, and then its geometry bounds
    // are the answer.
    return plain == whole ? symbol.GetGeometryBounds() : plain;
}

// Puts the new symbol where the old one is, and with `fit` makes it as large as goes into that.
void PlaceLike(CSymbol& symbol, const RECT& place, bool fit)
{
    const RECT own = GetPlace(symbol);
    // Without an extent there is no centre to aim at, so the new symbol keeps its own place and
    // size. ReplaceSymbol still puts it into the list.
    if (GeoRectIsEmpty(own) || GeoRectIsEmpty(place)) return;
    const POINT target = GeoRectCentre(place), centre = GeoRectCentre(own);
    // The difference of two int32_t may not fit into one, which is undefined for signed numbers.
    // Unsigned subtraction wraps instead: 2000000000 less -2000000000 becomes -294967296.
    symbol.MoveBy({int32_t(uint32_t(target.x) - uint32_t(centre.x)),
                   int32_t(uint32_t(target.y) - uint32_t(centre.y))});
    const double width = ApiWidth(own), height = ApiHeight(own);
    if (!fit || width == 0 || height == 0) return;
    // The smaller ratio fits both ways: 200 by 100 put into 100 by 100 gives min(0.5, 1) = 0.5, so
    // 100 by 50. Scaling is about the target, where the centre lies since the move, so the symbol
    // stays centred.
    const double scale = std::min(ApiWidth(place) / width, ApiHeight(place) / height);
    if (scale > 0) symbol.Scale({double(target.x), double(target.y)}, scale, scale);
}

} // namespace

int32_t MoveSymbolToTop(HDRAWING drawing, HSYMBOL symbol)
{
    return MoveInOrder(drawing, symbol, Way::Up, true);
}

int32_t MoveSymbolToBottom(HDRAWING drawing, HSYMBOL symbol)
{
    return MoveInOrder(drawing, symbol, Way::Down, true);
}

int32_t StepSymbolUp(HDRAWING drawing, HSYMBOL symbol)
{
    return MoveInOrder(drawing, symbol, Way::Up, false);
}

int32_t StepSymbolDown(HDRAWING drawing, HSYMBOL symbol)
{
    return MoveInOrder(drawing, symbol, Way::Down, false);
}

int32_t InsertSymbol(HDRAWING drawing, int32_t page, int32_t layer, HSYMBOL symbol, HSYMBOL below)
{
    return ApiCall(0, [&] {
        const PageChoice chosenPage(drawing, page);
        const LayerChoice chosenLayer(drawing, layer);
        if (!chosenPage || !chosenLayer || !symbol) return false;
        // The search covers all layers of the chosen page, so `below` decides the list when it is
        // found, even if it stands on another layer than `layer`.
        const SYMBOLPOS place = ApiFindSymbolPosition(drawing, ApiSymbolFromHandle(below));
        // Without a node, as when `below` is null, the chosen layer's list is used, and
        // InsertAfter with a null node puts the symbol at its end. AppendSymbol relies on this.
        CSymbolList& list = place.node ? *place.list : ApiGetCurrentLayer(drawing)->symbols;
        list.InsertAfter(place.node, ApiSymbolFromHandle(symbol));
        // After the insertion, since before it the kept copy may be the only hold on the symbol.
        CDrawingApp::Get()->ReleaseCopy(ApiSymbolFromHandle(symbol));
        return true;
    });
}

int32_t AppendSymbol(HDRAWING drawing, int32_t page, int32_t layer, HSYMBOL symbol)
{
    return InsertSymbol(drawing, page, layer, symbol, nullptr);
}

int32_t RemoveSymbol(HDRAWING drawing, int32_t page, int32_t layer, HSYMBOL symbol)
{
    return ApiCall(0, [&] {
        const PageChoice chosenPage(drawing, page);
        const LayerChoice chosenLayer(drawing, layer);
        if (!chosenPage || !chosenLayer) return false;
        // The choices last until the lambda ends, so the current page searched here is the chosen
        // one. The symbol may stand on any of its layers.
        const SYMBOLPOS place = ApiFindSymbolPosition(drawing, ApiSymbolFromHandle(symbol));
        if (!place.node) return false;
        // Must come before Remove, while the node still leads to the symbol.
        NoteRemoved(drawing, *place.node->symbol);
        place.list->Remove(place.node);
        return true;
    });
}

int32_t ReplaceSymbol(HDRAWING drawing, int32_t page, int32_t layer, HSYMBOL oldSymbol,
                      HSYMBOL newSymbol, int32_t fit)
{
    return ApiCall(0, [&] {
        const PageChoice chosenPage(drawing, page);
        const LayerChoice chosenLayer(drawing, layer);
        if (!chosenPage || !chosenLayer || !newSymbol) return false;
        const SYMBOLPOS place = ApiFindSymbolPosition(drawing, ApiSymbolFromHandle(oldSymbol));
        if (!place.node) return false;
        CSymbol& symbol = *ApiSymbolFromHandle(newSymbol);
        // The old symbol is measured while it still has its place, and the new one is moved and
        // scaled before it enters the list.
        PlaceLike(symbol, GetPlace(*place.node->symbol), fit != 0);
        NoteRemoved(drawing, *place.node->symbol);
        // The same node gets the new symbol, so the drawing order stays as it was.
        place.list->Replace(place.node, &symbol);
        CDrawingApp::Get()->ReleaseCopy(&symbol);
        return true;
    });
}

HSYMBOL CopySymbol(HSYMBOL symbol)
{
    return ApiCall(HSYMBOL{}, [&]() -> HSYMBOL {
        if (!symbol) return nullptr;
        // The application holds the copy, as no list has it yet. InsertSymbol and ReplaceSymbol
        // end that hold once a list has taken it.
        return ApiHandle(CDrawingApp::Get()->KeepCopy(ApiCopySymbol(*ApiSymbolFromHandle(symbol))));
    });
}
