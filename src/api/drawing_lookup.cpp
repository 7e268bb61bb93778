// The parts of a drawing that exported functions work on.
#include "api/drawing_lookup.h"

namespace
{

// An unknown or freed handle gives null here, so the lookups built on this need no check of their
// own. The cast also finds classes derived from Class.
template <class Class> Class* FindContent(HDRAWING drawing) // the first one
{
    const CDrawingDoc* const document = ApiDrawing(drawing);
    if (!document) return nullptr;
    for (const auto& content : document->contents) {
        if (auto* const found = dynamic_cast<Class*>(content.get())) return found;
    }
    return nullptr;
}

} // namespace

DRAWINGVIEW* ApiLookupView(HDRAWING drawing)
{
    return CDrawingApp::Get()->LookupView(drawing);
}

// Roles aren't looked at: of several page containers the first in the contents is taken, whatever
// its role.
CPageContainer* ApiGetPageContainer(HDRAWING drawing)
{
    return FindContent<CPageContainer>(drawing);
}

CThumbnailSet* ApiGetThumbnails(HDRAWING drawing)
{
    return FindContent<CThumbnailSet>(drawing);
}

CPage* ApiGetCurrentPage(HDRAWING drawing)
{
    const CPageContainer* container = ApiGetPageContainer(drawing);
    return container ? container->GetCurrentPage() : nullptr;
}

// A null from any link of the chain, from drawing to container to page, is handed on as null.
CLayer* ApiGetCurrentLayer(HDRAWING drawing)
{
    const CPage* page = ApiGetCurrentPage(drawing);
    return page ? page->GetCurrentLayer() : nullptr;
}

// The first container of the role decides, also when its page is hidden.
CPage* ApiGetBackgroundPage(HDRAWING drawing)
{
    const CDrawingDoc* const document = ApiDrawing(drawing);
    if (!document) return nullptr;
    // A container without a role is passed over like one with another role. Once the role fits,
    // the search is over: an empty container gives null even if a later one has pages, and only
    // page 0 can be the answer.
    for (const auto& content : document->contents) {
        auto* container = dynamic_cast<CPageContainer*>(content.get());
        uint16_t role = 0;
        if (!container || !container->properties.GetWord(PROPID_ROLE, role) ||
            role != PAGEROLE_BACKGROUND) {
            continue;
        }
        if (container->pages.empty() || !container->pages[0]->IsVisible()) return nullptr;
        return container->pages[0].get();
    }
    return nullptr;
}
