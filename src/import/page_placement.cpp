/*
 * Spreads the symbols of one large sheet over pages and gives those pages their size, margins,
 * colour and layer styles. The layout must be set before Place, which divides a symbol's bounds by
 * the printable size and adds the symbol or a clone to each page it reaches. SelectLayer chooses
 * the layer for both Place and GetLayerRecord. Finish comes last: it removes pages without layers,
 * so page numbers no longer match the sheet afterwards.
 */
#include "import/page_placement.h"

#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "geometry/points/point_algebra.h"
#include "storage/services/hook_registry.h"

#include <algorithm>

namespace
{

constexpr int64_t kLastPage = 32767;
constexpr uint32_t kMostCopies = 1'000'000, kMostLayers = 100'000;
constexpr int32_t kSheetHeight = 32768;

// The printable part of a page between two margins; where they cross, one gives way.
void FitMargins(double size, double& first, double& last)
{
    if (first < 0 || first > size) {
        // A margin outside the page mirrors the other if that one lies in its own half. In a size
        // of 1000, -50 and 900 become 100 and 900, while -50 and 300 become 0 and 300.
        const bool isMirrored = last > 0 && last <= size && size - last <= last;
        first = isMirrored ? size - last : 0;
    }
    if (last < 0 || last > size) {
        const bool isMirrored = first > 0 && first <= size && size - first >= first;
        last = isMirrored ? size - first : size;
    }
}

} // namespace

void CPagePlacement::SelectLayer(int32_t number)
{
    const int32_t last = int32_t(layers.size()) - 1;
    // Numbers out of range, negative ones included, share the last layer, 63.
    layer = size_t(number < 0 || number > last ? last : number);
}

OLDERLAYER& CPagePlacement::GetLayerRecord()
{
    if (!layers[layer]) layers[layer].emplace();
    return *layers[layer];
}

CLayer* CPagePlacement::GetLayer(int64_t page)
{
    if (page > kLastPage) return nullptr;
    while (int64_t(pages.pages.size()) <= page) {
        pages.AddPage();
    }
    CPage& found = *pages.pages[size_t(page)];
    // The first page is exempt from the limit, so GetLayer(0) gives a layer even then;
    // PlaceOnFirst uses it unchecked.
    if (page > 0 && layersMade >= kMostLayers && found.layers.size() <= layer) return nullptr;
    // Lower layers are made too, so that a layer's index is the same on each page and FinishPage
    // can match it with its record.
    for (; found.layers.size() <= layer; ++layersMade) {
        found.AddLayer();
    }
    return found.layers[layer].get();
}

bool CPagePlacement::PlaceOnFirst(CSymbol& symbol, const RECT& tiles)
{
    GetLayer(0)->symbols.AddTail(&symbol);
    // The first page grows to hold all tiles: a symbol reaching into tile 2 makes 3 columns.
    columns = std::max(columns, tiles.right + 1);
    rows = std::max(rows, tiles.bottom + 1);
    return true;
}

bool CPagePlacement::Place(CSymbol& symbol, const RECT& bounds)
{
    const int64_t width = layout.width, height = layout.height;
    RECT tiles{0, 0, 0, 0};
    if (width > 0 && height > 0) {
        // The 1 taken off keeps a symbol that ends on an edge off the next page: at width 1000, a
        // right side of 2000 gives tile 1, and 2001 gives tile 2.
        tiles = {int32_t(bounds.left / width), int32_t(bounds.top / height),
                 int32_t((int64_t{bounds.right} - 1) / width),
                 int32_t((int64_t{bounds.bottom} - 1) / height)};
        // A symbol without width on an edge would otherwise end one tile before it starts.
        tiles.right = std::max(tiles.left, tiles.right);
        tiles.bottom = std::max(tiles.top, tiles.bottom);
    }
    if (wish && *wish & ALL_ON_FIRST_PAGE) return PlaceOnFirst(symbol, tiles);
    if (tiles.right < 0 || tiles.bottom < 0) return false;
    tiles.left = std::max(tiles.left, 0);
    tiles.top = std::max(tiles.top, 0);
    // The host is asked once, when a symbol first reaches past the first page. Those placed before
    // are all on that page, so either answer suits them.
    if (!wish && (tiles.right > 0 || tiles.bottom > 0)) {
        const auto ask = HookLookup<CancelHook>(HOOK_IMPORT_FLAGS);
        wish = ask ? ask() : uint16_t{0};
        if (*wish & ALL_ON_FIRST_PAGE) return PlaceOnFirst(symbol, tiles);
    }
    if ((wish && *wish & ON_ONE_PAGE) || copies >= kMostCopies) {
        tiles.right = tiles.left;
        tiles.bottom = tiles.top;
    }

    // Pages are numbered down the columns: a height of 1000 gives 32 to a column, so column 2, row
    // 1 is page 65.
    const int64_t pagesOfColumn = height > 0 ? kSheetHeight / height : 0;
    CSymbolRef placed;
    POINT shift{0, 0};
    for (int64_t column = tiles.left; column <= tiles.right; ++column) {
        for (int64_t row = tiles.top; row <= tiles.bottom; ++row) {
            CLayer* const target = GetLayer(pagesOfColumn * column + row);
            // Running out of pages or layers counts as success if the symbol already stands on one
            // page.
            if (!target) return bool(placed);
            placed = placed ? CSymbolRef(placed->CloneSymbol()) : CSymbolRef(&symbol);
            target->symbols.AddTail(placed.Get());
            // A clone comes from the copy before it, already shifted, so it moves by the
            // difference. Taking the whole distance from the column and row keeps rounding from
            // adding up.
            const POINT wanted{tables.ToUnits(double(-width * column)),
                               tables.ToUnits(double(-height * row))};
            placed->MoveBy(GeoPointDifference(wanted, shift));
            shift = wanted;
            if (++copies > kMostCopies) return true;
        }
    }
    return true;
}

// ---- the end ----

void CPagePlacement::Finish()
{
    if (pages.pages.empty()) pages.AddPage().AddLayer();
    std::erase_if(pages.pages, [](const auto& page) { return page->layers.empty(); });
    pages.currentPage = 0;
    for (const auto& page : pages.pages) {
        FinishPage(*page);
    }
}

void CPagePlacement::FinishPage(CPage& page) const
{
    const RECT& margins = layout.margins;
    const double scale = tables.scale;
    // Margins count once for each column joined: a width of 800 with margins of 50 and 50 in 2
    // columns gives 1800 before scaling.
    const double width = (double(layout.width) + margins.left + margins.right) * columns * scale;
    const double height = (double(layout.height) + margins.top + margins.bottom) * rows * scale;
    double left = margins.left * scale, right = width - margins.right * scale;
    double top = margins.top * scale, bottom = height - margins.bottom * scale;
    FitMargins(width, left, right);
    FitMargins(height, top, bottom);
    page.setup.mode = height < width;
    page.setup.size = {GeoTruncate(width), GeoTruncate(height)};
    page.setup.margins = {GeoTruncate(left), GeoTruncate(top), GeoTruncate(right),
                          GeoTruncate(bottom)};

    const CSolidFill paper(ImpToColor(pageColor));
    page.SetFillStyle(&paper, 0);
    // Pages without layers are gone by now, so this can't become negative.
    page.currentLayer = std::min(int32_t(currentLayer), int32_t(page.layers.size()) - 1);
    for (size_t i = 0; i < page.layers.size() && i < layers.size(); ++i) {
        if (layers[i]) FinishLayer(*page.layers[i], *layers[i]);
    }
}

void CPagePlacement::FinishLayer(CLayer& target, const OLDERLAYER& record) const
{
    const CSolidLine line(0, ImpToColor(record.color));
    const CSolidFill fill(ImpToColor(record.color));
    target.SetLineStyle(&line, record.styleMask);
    target.SetFillStyle(&fill, record.styleMask);
    target.ChangeProperties().SetNumber(PROPID_FLAG1, record.flag);
    target.SetVisible(record.isVisible);
    target.ChangeProperties().SetText(PROPID_NAME,
                                      record.name.empty() ? nullptr : record.name.c_str());
}
