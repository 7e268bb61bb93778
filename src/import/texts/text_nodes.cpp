#include "import/texts/text_nodes.h"

#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "geometry/points/rectangles.h"
#include "import/texts/font_aliases.h"
#include "model/symbols/text_symbol.h"
#include "text/host/font_metrics_cache.h"
#include "text/object/drawing_text.h"

namespace
{

constexpr char kLineEnd = 13;

enum : uint8_t { // NODETEXT::alignment
    ALIGN_ACROSS = 3,
    ALIGN_CENTRE = 1,
    ALIGN_RIGHT = 2,
    ALIGN_DOWN = 12,
    ALIGN_MIDDLE = 4,
    ALIGN_BOTTOM = 8
};

// Lines end with 10, with 13 or with both. Other signs below the space can't be shown.
std::string ReadLines(const std::string& characters)
{
    std::string lines;
    const auto isLineFeed = [&](size_t i) {
        return i < characters.size() && characters[i] == '\n';
    };
    for (size_t i = 0; i < characters.size(); ++i) {
        const char letter = characters[i];
        const bool isReturn = letter == '\r' && !isLineFeed(i - 1) && !isLineFeed(i + 1);
        if (letter == '\n' || isReturn) {
            lines += kLineEnd;
        } else if (uint8_t(letter) >= ' ') {
            lines += letter;
            const bool isPair = IsDBCSLeadByte(uint8_t(letter)) && i + 1 < characters.size();
            if (isPair) lines += characters[++i];
        } else if (letter != '\r') {
            lines += '.';
        }
    }
    return lines;
}

} // namespace

uint32_t ImpToParagraphAlignment(uint8_t alignment)
{
    switch (alignment & ALIGN_ACROSS) {
    case 0:
        return TEXTALIGN_LEFT;
    case ALIGN_RIGHT:
        return TEXTALIGN_RIGHT;
    }
    return TEXTALIGN_CENTRE;
}

CSymbolRef ImpMakeText(const IMPNODE& node, const OLDERTABLES& tables)
{
    const NODETEXT& source = node.text;
    if (source.characters.empty()) return {};
    const auto text = MakeRef<CDrawingText>();
    const std::optional<IMPORTEDFONT> font = ImpMakeFontRecord(
        tables, source.font, tables.ToUnits(source.height), node.flags, source.escapement);
    if (font) text->SetFontRecord(&font->record);
    const CSolidFill fill(ImpToColor(node.lineColor));
    text->SetFillStyle(&fill);
    text->SetLineStyle(GreNoLine);
    if (source.ground) {
        const CSolidFill ground(ImpToColor(*source.ground));
        text->SetBackgroundFill(&ground);
    }

    const bool isLabel =
        source.lineHeight == 0 && source.characters.find_first_of("\r\n") == std::string::npos;
    if (isLabel) {
        text->SetText(source.characters);
    } else {
        PARAFORMATREC& paragraph = text->format.paragraph;
        paragraph.alignment = int32_t(ImpToParagraphAlignment(source.alignment));
        const double shift = font ? font->shift : 0;
        paragraph.lineHeight =
            GeoTruncate(tables.ToUnits(source.lineHeight) + shift * tables.ToUnits(source.height));
        const std::string lines = ReadLines(source.characters);
        const TEXTRUN run{lines, text->format};
        text->SetRuns({&run, 1});
    }
    return MakeRef<CTextSymbol>(text.Get());
}

POINT ImpAlign(const RECT& box, const RECT& room, uint8_t alignment)
{
    const SIZE size = GeoRectExtent(box), space = GeoRectExtent(room);
    const int64_t spareWidth = int64_t{space.cx} - size.cx,
                  spareHeight = int64_t{space.cy} - size.cy;
    int64_t x = int64_t{room.left} - box.left, y = int64_t{room.top} - box.top;
    if ((alignment & ALIGN_ACROSS) == ALIGN_CENTRE) x += spareWidth / 2;
    if ((alignment & ALIGN_ACROSS) == ALIGN_RIGHT) x += spareWidth;
    if ((alignment & ALIGN_DOWN) == ALIGN_MIDDLE) y += spareHeight / 2;
    if ((alignment & ALIGN_DOWN) == ALIGN_BOTTOM) y += spareHeight;
    return {GeoSaturate(x), GeoSaturate(y)};
}

POINT ImpGetTextShift(const NODETEXT& text, CSymbol& symbol, bool isMeasured)
{
    if (text.alignment == 0) return {0, 0};
    RECT box = symbol.GetBounds();
    const FONTREC* const font = symbol.GetFontRecord();
    if (isMeasured && font) {
        const SIZE size = TxtGetTextExtent(text.characters, *font);
        box = {0, 0, size.cx, size.cy};
    }
    return GeoRectIsEmpty(box) ? POINT{0, 0} : ImpAlign(box, {0, 0, 0, 0}, text.alignment);
}
