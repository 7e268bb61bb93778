// Walks over lists, layers, pages and drawings.
#include "api/symbols/symbol_walk.h"

namespace
{

// The items in order, or from the last to the first.
template <class Items, class Visit>
CSymbol* WalkItems(const Items& items, uint32_t walkFlags, Visit visit)
{
    for (size_t i = 0; i < items.size(); ++i) {
        const size_t index = walkFlags & WALK_REVERSE ? items.size() - 1 - i : i;
        if (CSymbol* found = visit(*items[index])) return found;
    }
    return nullptr;
}

} // namespace

bool ApiIsVisible(const CSymbol& symbol)
{
    uint16_t visible = 0;
    return symbol.properties.GetWord(PROPID_VISIBLE, visible) && visible != 0;
}

CSymbol* ApiWalkSymbolList(CSymbolList& list, SymbolVisitor visit, uint32_t walkFlags)
{
    const bool isReverse = walkFlags & WALK_REVERSE;
    for (auto* node = isReverse ? list.GetTail() : list.GetHead(); node;
         node = isReverse ? node->previous : node->next) {
        CSymbol* const symbol = node->symbol.Get();
        if (!symbol || !(walkFlags & WALK_HIDDEN_SYMBOLS || ApiIsVisible(*symbol))) continue;
        if (visit(*symbol)) return symbol;
    }
    return nullptr;
}

CSymbol* ApiWalkLayer(CLayer& layer, SymbolVisitor visit, uint32_t walkFlags)
{
    if (!(walkFlags & WALK_HIDDEN_LAYERS || layer.IsVisible())) return nullptr;
    return ApiWalkSymbolList(layer.symbols, visit, walkFlags);
}

CSymbol* ApiWalkPageLayers(CPage& page, SymbolVisitor visit, uint32_t walkFlags)
{
    return WalkItems(page.layers, walkFlags,
                     [&](CLayer& layer) { return ApiWalkLayer(layer, visit, walkFlags); });
}

CSymbol* ApiWalkDrawing(HDRAWING drawing, SymbolVisitor visit, uint32_t walkFlags)
{
    if (walkFlags & WALK_CURRENT_LAYER) {
        CLayer* layer = ApiGetCurrentLayer(drawing);
        return layer ? ApiWalkLayer(*layer, visit, walkFlags) : nullptr;
    }
    if (walkFlags & WALK_CURRENT_PAGE) {
        CPage* page = ApiGetCurrentPage(drawing);
        return page ? ApiWalkPageLayers(*page, visit, walkFlags) : nullptr;
    }
    const CPageContainer* container = ApiGetPageContainer(drawing);
    if (!(walkFlags & WALK_ALL_PAGES) || !container) return nullptr;
    return WalkItems(container->pages, walkFlags,
                     [&](CPage& page) { return ApiWalkPageLayers(page, visit, walkFlags); });
}

SYMBOLPOS ApiFindSymbolPosition(HDRAWING drawing, const CSymbol* symbol)
{
    const CPage* page = ApiGetCurrentPage(drawing);
    if (!page || !symbol) return {};
    for (const auto& layer : page->layers) {
        if (const auto node = layer->symbols.Find(symbol)) return {&layer->symbols, node};
    }
    return {};
}
