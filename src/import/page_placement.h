// An older drawing is one large sheet, cut into pages that can be printed. Its objects know their
// layer and their place on the sheet; this finds their pages.
#pragma once

#include "import/older_tables.h"
#include "model/pages/page.h"

#include <optional>

struct OLDERLAYER { // what a drawing says of a layer on all pages
    uint32_t styleMask = 0;
    COLORREF color = 0;
    bool flag = false, isVisible = true;
    std::string name;
};

class CPagePlacement
{
public:
    struct LAYOUT { // what can be printed on, and the margins around it
        int32_t width = 0, height = 0;
        RECT margins{0, 0, 0, 0};
    };

    CPagePlacement(CPageContainer& pages, const OLDERTABLES& tables) : pages(pages), tables(tables)
    {
    }

    void SelectLayer(int32_t number); // of the objects that follow
    OLDERLAYER& GetLayerRecord();     // of that layer

    // Puts the symbol on its page, and copies on others that it reaches into. The bounds are those
    // on the sheet, in its units. False: it lies beside all pages.
    bool Place(CSymbol& symbol, const RECT& bounds);
    void Finish(); // gives pages their size and colour, and layers what their records say

    LAYOUT layout;
    COLORREF pageColor = 0xFFFFFF;
    uint16_t currentLayer = 0;

private:
    enum : uint16_t { ALL_ON_FIRST_PAGE = 1, ON_ONE_PAGE = 2 }; // what a host may want

    CLayer* GetLayer(int64_t page);
    bool PlaceOnFirst(CSymbol& symbol, const RECT& tiles);
    void FinishPage(CPage& page) const;
    void FinishLayer(CLayer& layer, const OLDERLAYER& record) const;

    CPageContainer& pages;
    const OLDERTABLES& tables;
    std::array<std::optional<OLDERLAYER>, 64> layers;
    size_t layer = 0;
    std::optional<uint16_t> wish; // of the host, once it was asked
    int32_t columns = 1, rows = 1;
    uint32_t copies = 0, layersMade = 0;
};
