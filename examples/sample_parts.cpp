// The parts that the sample drawings are put together from.
#include "sample_parts.h"

#include "model/shapes/rect_shape.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <string>

namespace
{

// Wraps the model's classes so that a sample can be built from the outside in: a page gives
// layers, a layer or group gives a list, and symbols are added to lists together with their
// styles. What is made with new goes into a list within the same call, and the caller gets a
// reference to go on with. Names are optional, and a null one leaves the property alone.
void SetName(CPropertySet& properties, const char* name)
{
    if (name) properties.SetText(PROPID_NAME, name);
}

} // namespace

// Needs at least two colours, because size() - 2 would wrap round for fewer, and a part from 0 to
// 1. With six colours, 0.5 gives place 2.5, which is halfway between the third and the fourth.
COLORVALUE Blend(std::span<const COLORVALUE> colors, double part)
{
    const double place = part * double(colors.size() - 1);
    // At part 1 the place is the last index itself. Stepping back by one pair gives a share of 1,
    // so the last colour comes out and nothing is read past the end.
    const size_t i = std::min(size_t(place), colors.size() - 2);
    const COLORVALUE::RGBPARTS from = colors[i].rgb, to = colors[i + 1].rgb;
    const auto mix = [share = place - double(i)](uint8_t a, uint8_t b) {
        return uint8_t(std::lround(a + (b - a) * share));
    };
    return ColorRGB(mix(from.r, to.r), mix(from.g, to.g), mix(from.b, to.b));
}

CStrokedLine Pen(const COLORVALUE& color, int32_t width, uint32_t dashPattern, LINECAP cap,
                 LINEJOIN join)
{
    constexpr uint8_t scalesWithObject = 0x40;
    CStrokedLine line;
    line.SetFill(CSolidFill(color));
    line.penSize = {width, width};
    line.dashPattern = dashPattern;
    // The cap takes the lowest three bits and the join starts above them, so a cap must stay below
    // 8.
    line.options = uint8_t(cap | join << 3 | scalesWithObject);
    return line;
}

CPage& AddPage(CPageContainer& pages, const char* name, SIZE size, const COLORVALUE& paper)
{
    constexpr int32_t margin = 12700;
    CPage& page = pages.AddPage();
    page.setup.Set(0, size, {margin, margin, size.cx - margin, size.cy - margin}, CPageSetup());
    const CSolidFill fill(paper);
    page.SetFillStyle(&fill, 0);
    SetName(page.ChangeProperties(), name);
    // With several pages added, the first stays the current one.
    pages.currentPage = 0;
    Add(AddLayer(page, "Paper"), new CRectShape({0, 0, size.cx, size.cy}), fill, kNoOutline);
    return page;
}

CSymbolList& AddLayer(CPage& page, const char* name)
{
    CLayer& layer = page.AddLayer();
    SetName(layer.ChangeProperties(), name);
    // The newest layer becomes the current one, so its index is taken after it was added.
    page.currentLayer = int32_t(page.layers.size()) - 1;
    return layer.symbols;
}

CGroupSymbol& AddGroup(CSymbolList& list, const char* name)
{
    auto* const group = new CGroupSymbol;
    list.AddTail(group);
    SetName(group->ChangeProperties(), name);
    return *group;
}

CShapeSymbol& Add(CSymbolList& list, CShape* shape, const CFillStyle& fill, const CLineStyle& line,
                  const char* name)
{
    auto* const symbol = new CShapeSymbol(shape);
    Add(list, static_cast<CSymbol*>(symbol), fill, line, name);
    return *symbol;
}

void Add(CSymbolList& list, CSymbol* symbol, const CFillStyle& fill, const CLineStyle& line,
         const char* name)
{
    list.AddTail(symbol);
    symbol->SetLineStyle(&line, 0);
    symbol->SetFillStyle(&fill, 0);
    SetName(symbol->ChangeProperties(), name);
}

void SetNumber(CSymbol& symbol, int number)
{
    symbol.ChangeProperties().SetTextByName("symbol_id", std::to_string(number).c_str());
}

POINT PointAt(POINT centre, double radius, double degrees)
{
    const double radians = degrees * std::numbers::pi / 180;
    // The sine is subtracted because y grows downwards on the page: 90 degrees with a radius of
    // 1000 gives a point 1000 above the centre. Rounding absorbs the tiny remainder that the
    // cosine of 90 degrees leaves.
    return {int32_t(centre.x + std::lround(radius * std::cos(radians))),
            int32_t(centre.y - std::lround(radius * std::sin(radians)))};
}
