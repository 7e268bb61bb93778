// Another page or layer made current until the end of the scope.
#pragma once

#include "api/drawing_lookup.h"

// Switches the current page, or the current layer of the current page, and puts the old one back
// on leaving the scope, so that code which works on the current one can be used for another. Both
// classes note the old index before they switch, and restore it even if the switch failed. The
// object needs a name, since a temporary would switch back at once.
class PageChoice
{
public:
    PageChoice(HDRAWING drawing, int32_t page)
        : container(ApiGetPageContainer(drawing)), previous(container ? container->currentPage : 0),
          isValid(SetCurrentPage(drawing, page) != 0)
    {
    }
    ~PageChoice()
    {
        if (container) container->currentPage = previous;
    }
    PageChoice(const PageChoice&) = delete;
    PageChoice& operator=(const PageChoice&) = delete;

    explicit operator bool() const { return isValid; } // else the current one stayed

private:
    // The order of these members matters: they are initialised as declared, so previous is read
    // before isValid makes the switch.
    CPageContainer* const container;
    const uint16_t previous;
    const bool isValid;
};

class LayerChoice // of the current page
{
public:
    LayerChoice(HDRAWING drawing, int32_t layer)
        : page(ApiGetCurrentPage(drawing)), previous(page ? page->currentLayer : 0),
          isValid(SetCurrentLayer(drawing, layer) != 0)
    {
    }
    ~LayerChoice()
    {
        if (page) page->currentLayer = previous;
    }
    LayerChoice(const LayerChoice&) = delete;
    LayerChoice& operator=(const LayerChoice&) = delete;

    explicit operator bool() const { return isValid; }

private:
    // Kept from the start, so the layer is restored on the page where it was changed, even if
    // another page is current by then. The page must outlive this object.
    CPage* const page;
    const int32_t previous;
    const bool isValid;
};
