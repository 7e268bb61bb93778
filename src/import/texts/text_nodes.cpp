#include "import/texts/text_nodes.h"

#include "engine/engine_start.h"
#include "geometry/points/rectangles.h"
#include "import/texts/font_aliases.h"
#include "model/symbols/text_symbol.h"
#include "styles/basic/solid_fill.h"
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

// Lines end with 10, or with 13 and 10. Other signs below the space can't be shown.
std::string ReadLines(const std::string& characters)
{
    std::string lines;
    for (size_t i = 0; i < characters.size(); ++i) {
        const char letter = characters[i];
        if (letter == '\n') {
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

uint32_t GetParagraphAlignment(uint8_t alignment)
{
    switch (alignment & ALIGN_ACROSS) {
    case 0:
        return TEXTALIGN_LEFT;
    case ALIGN_RIGHT:
        return TEXTALIGN_RIGHT;
    }
    return TEXTALIGN_CENTRE;
}

} // namespace

CSymbolRef ImpMakeText(const IMPNODE& node, const OLDERTABLES& tables)
{
    const NODETEXT& source = node.text;
    if (source.characters.empty()) return {};
    const CRefHandle<CDrawingText> text = new CDrawingText;
    const std::optional<IMPORTEDFONT> font = ImpMakeFontRecord(
        tables, source.font, tables.ToUnits(source.height), node.flags, source.escapement);
    if (font) text->SetFontRecord(&font->record);
    const CSolidFill fill(ImpToColor(node.lineColor));
    text->SetFillStyle(&fill);
    text->SetLineStyle(GreNoLine);

    const bool isLabel =
        source.lineHeight == 0 && source.characters.find_first_of("\r\n") == std::string::npos;
    if (isLabel) {
        text->SetText(source.characters);
    } else {
        TEXTFORMAT format = text->format;
        format.paragraph.alignment = int32_t(GetParagraphAlignment(source.alignment));
        const double shift = font ? font->shift : 0;
        format.paragraph.lineHeight =
            GeoTruncate(tables.ToUnits(source.lineHeight) + shift * tables.ToUnits(source.height));
        const std::string lines = ReadLines(source.characters);
        const TEXTRUN run{lines, format};
        text->SetRuns({&run, 1});
    }
    return new CTextSymbol(text.Get());
}

POINT ImpGetTextShift(const NODETEXT& text, CSymbol& symbol)
{
    const uint8_t across = text.alignment & ALIGN_ACROSS, down = text.alignment & ALIGN_DOWN;
    if (across == 0 && down == 0) return {0, 0};
    const RECT& box = symbol.GetBounds();
    if (GeoRectIsEmpty(box)) return {0, 0};
    const SIZE size = GeoRectExtent(box);
    POINT shift{-box.left, -box.top};
    if (across == ALIGN_CENTRE) shift.x -= size.cx / 2;
    if (across == ALIGN_RIGHT) shift.x -= size.cx;
    if (down == ALIGN_MIDDLE) shift.y -= size.cy / 2;
    if (down == ALIGN_BOTTOM) shift.y -= size.cy;
    return shift;
}
