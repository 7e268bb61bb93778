// Walks over lists, layers, pages and drawings.
#include "api/symbols/symbol_walk.h"

#include <algorithm>

namespace
{

// Turns walk flags into a row of symbol lists and runs visitors over them. ApiListsOf picks the
// lists by scope and layer visibility, and the walks then skip hidden symbols unless the flags
// include them. The lists are pointers into the layers, so they must not outlive these.
void AddLists(const CPage& page, uint32_t walkFlags, std::vector<CSymbolList*>& lists)
{
    for (const auto& layer : page.layers) {
        if (walkFlags & WALK_HIDDEN_LAYERS || layer->IsVisible()) lists.push_back(&layer->symbols);
    }
}

} // namespace

CGroupSymbol* ApiGroupOf(CSymbol* symbol)
{
    const bool isGroup = symbol && symbol->GetType() == SYMTYPE_GROUP;
    return isGroup ? static_cast<CGroupSymbol*>(symbol) : nullptr;
}

std::vector<CSymbolList*> ApiListsOf(HDRAWING drawing, uint32_t walkFlags)
{
    std::vector<CSymbolList*> lists;
    // Only one scope applies: the current layer wins over the current page, and that over all
    // pages. Without any of the three the result is empty.
    if (walkFlags & WALK_CURRENT_LAYER) {
        CLayer* layer = ApiGetCurrentLayer(drawing);
        if (layer && (walkFlags & WALK_HIDDEN_LAYERS || layer->IsVisible())) {
            lists.push_back(&layer->symbols);
        }
    } else if (walkFlags & WALK_CURRENT_PAGE) {
        if (const CPage* page = ApiGetCurrentPage(drawing)) AddLists(*page, walkFlags, lists);
    } else if (walkFlags & WALK_ALL_PAGES) {
        const CPageContainer* container = ApiGetPageContainer(drawing);
        if (!container) return lists;
        for (const auto& page : container->pages)
            AddLists(*page, walkFlags, lists);
    }
    // Only the lists are turned round here; ApiWalkSymbolList does the same within each. Lists 1,
    // 2 and 3, 4 are thus visited as 4, 3, 2, 1.
    if (walkFlags & WALK_REVERSE) std::reverse(lists.begin(), lists.end());
    return lists;
}

CSymbol* ApiWalkSymbolList(CSymbolList& list, SymbolVisitor visit, uint32_t walkFlags)
{
    const bool isReverse = walkFlags & WALK_REVERSE;
    // The next node is read after the visit, so a visitor that removed this one would break the
    // walk.
    for (auto* node = isReverse ? list.GetTail() : list.GetHead(); node;
         node = isReverse ? node->previous : node->next) {
        CSymbol* const symbol = node->symbol.Get();
        if (!symbol || !(walkFlags & WALK_HIDDEN_SYMBOLS || symbol->IsVisible())) continue;
        if (visit(*symbol)) return symbol;
    }
    return nullptr;
}

CSymbol* ApiWalkDrawing(HDRAWING drawing, SymbolVisitor visit, uint32_t walkFlags)
{
    for (CSymbolList* list : ApiListsOf(drawing, walkFlags)) {
        if (CSymbol* found = ApiWalkSymbolList(*list, visit, walkFlags)) return found;
    }
    return nullptr;
}

SYMBOLPOS ApiFindSymbolPosition(HDRAWING drawing, const CSymbol* symbol)
{
    if (!symbol) return {};
    for (CSymbolList* list : ApiListsOf(drawing, WALK_CURRENT_PAGE | WALK_HIDDEN_LAYERS)) {
        if (const auto node = list->Find(symbol)) return {list, node};
    }
    return {};
}
