// A page of texts: labels, raised letters, a list, a text in a star and others along lines, and a
// long one that flows through three columns.
#include "sample_parts.h"

#include "model/paths/poly_curve_shape.h"
#include "model/shapes/ellipse_shape.h"
#include "model/shapes/polygon_shape.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/text_symbol.h"
#include "text/object/drawing_text.h"

#include <cstring>
#include <fstream>
#include <iterator>

namespace
{

constexpr SIZE kPage{279400, 215900}; // US Letter, lying
constexpr int32_t kMargin = 12700;
constexpr POINT kStarCentre{54000, 147000};
constexpr COLORVALUE kPaper = Ink(0xFBF8F1), kInk = Ink(0x26374A), kAccent = Ink(0xB5482F);

TEXTFORMAT Format(int32_t height, const COLORVALUE& color, const char* face = "Liberation Sans",
                  uint16_t weight = 400)
{
    FONTREC font;
    font.height = height;
    font.weight = weight;
    std::strncpy(font.face, face, sizeof font.face - 1);
    TEXTFORMAT format;
    format.styles.font = StyleCopy(&font);
    format.styles.fill = Paint(color).Clone();
    format.styles.line = kNoOutline.Clone();
    return format;
}

CDrawingText& AddText(CSymbolList& list, const char* name, TEXTFORMAT format, POINT anchor)
{
    auto* const text = new CDrawingText;
    auto* const symbol = new CTextSymbol(text);
    text->format = std::move(format);
    text->anchor = anchor;
    symbol->properties.SetText(PROPID_NAME, name);
    list.AddTail(symbol);
    return *text;
}

void AddLabels(CSymbolList& list)
{
    const struct {
        const char* words;
        const char* face;
        int32_t height;
        uint32_t alignment;
        POINT anchor;
    } labels[] = {
        {"Texts", "Liberation Serif", 14000, TEXTALIGN_LEFT, {kMargin, 9000}},
        {"set, linked and framed", "Liberation Sans", 5000, TEXTALIGN_LEFT, {54000, 17200}},
        {"0123456789", "Liberation Mono", 5000, TEXTALIGN_RIGHT, {kPage.cx - kMargin, 17200}},
    };
    for (const auto& label : labels) {
        CDrawingText& text =
            AddText(list, label.words, Format(label.height, kInk, label.face), label.anchor);
        text.SetAlignment(label.alignment);
        text.SetText(label.words);
    }
}

void AddFormula(CSymbolList& list)
{
    const TEXTFORMAT plain = Format(6000, kInk);
    TEXTFORMAT raised(plain), lowered(plain), capitals(plain), underlined(plain);
    raised.character.flags = CHAR_SUPERSCRIPT;
    lowered.character.flags = CHAR_SUBSCRIPT;
    capitals.character.flags = CHAR_SMALL_CAPITALS;
    underlined.styles.font->flags = FONT_UNDERLINE;
    const TEXTRUN runs[] = {{"E = mc", plain},
                            {"2", raised},
                            {"   H", plain},
                            {"2", lowered},
                            {"O\r", plain},
                            {"Small Capitals\r", capitals},
                            {"underlined words", underlined}};
    AddText(list, "Formula", TEXTFORMAT(plain), {kMargin, 32000}).SetRuns(runs);
}

void AddList(CSymbolList& list)
{
    TEXTFORMAT item = Format(4600, kInk);
    auto* const dot = new CGroupSymbol;
    Add(dot->children, new CEllipseShape({0, 0, 1600, 1600}), Paint(kAccent), kNoOutline);
    item.paragraph.object = dot;
    item.paragraph.objectGap = -1500;
    item.paragraph.leftIndent = 5000;
    item.paragraph.gapBefore = 7000;
    const TEXTRUN runs[] = {{"Every line of a list starts at its indent, also the second one\r"
                             "A dot stands beside the first\r"
                             "Words break where the frame ends",
                             item}};
    CDrawingText& text = AddText(list, "List", TEXTFORMAT(item), {});
    text.SetFrame(*new CRectShape({kMargin, 60000, 88000, 100000}));
    text.SetRuns(runs);
}

void AddStar(CSymbolList& list)
{
    auto* const star = new CPolygonShape(kStarCentre, PointAt(kStarCentre, 35000, 90), 50, 5, 0);
    Add(list, star, Paint(Ink(0xF3E3C3)), ThinPen(kAccent));
    TEXTFORMAT format = Format(2200, kInk, "Liberation Serif");
    format.paragraph.alignment = 3;
    CDrawingText& text = AddText(list, "Star", std::move(format), {});
    text.SetFrame(*star);
    std::string words;
    for (int i = 0; i < 20; ++i)
        words += "Text flows in any shape and fills it from edge to edge. ";
    text.SetText(words);
}

void AddPathTexts(CSymbolList& list)
{
    const RECT around = GeoRectAround(kStarCentre, 36000);
    TEXTPATHREC clockwise;
    clockwise.mode = TEXTPATH_FROM_START | TEXTPATH_TURNED;
    clockwise.flag = 1;
    clockwise.startVertex = TEXTPATHREC::kNoVertex;
    CDrawingText& circle = AddText(list, "Circle", Format(4900, kAccent), {});
    circle.SetPath(*new CEllipseShape(around), clockwise);
    circle.SetText(
        "Letters follow any line, and turn with it: these go all the way around the star, "
        "and end where they began.");

    const POINT wave[] = {{kMargin, 199000}, {40000, 178000}, {66000, 220000}, {96000, 197000}};
    TEXTPATHREC climbing;
    climbing.mode = TEXTPATH_CENTRED | TEXTPATH_SKEWED;
    climbing.flag = 1;
    climbing.side = TEXTPATHREC::SIDE_BASELINE;
    CDrawingText& upright = AddText(list, "Wave", Format(5000, kInk, "Liberation Serif"), {});
    upright.SetPath(*new CPolyCurveShape(CURVE_BEZIER, wave, false), climbing);
    upright.SetText("or climb and stay upright");
}

void AddColumns(CSymbolList& list)
{
    constexpr int32_t left = 100000, gap = 5000;
    constexpr int32_t width = (kPage.cx - kMargin - left - 2 * gap) / 3;
    std::ifstream file("/usr/share/common-licenses/GPL-3");
    const std::string license{std::istreambuf_iterator<char>(file), {}};
    // Its lines are joined; an empty one ends a paragraph.
    std::string words;
    for (size_t i = 0; i < license.size(); ++i) {
        if (license[i] != '\n') {
            if (license[i] != ' ' ||
                (!words.empty() && words.back() != ' ' && words.back() != '\r'))
                words += license[i];
        } else if (i + 1 < license.size() && license[i + 1] == '\n') {
            words += '\r';
            while (i + 1 < license.size() && license[i + 1] == '\n')
                ++i;
        } else {
            words += ' ';
        }
    }
    TEXTFORMAT format = Format(2000, kInk, "Liberation Serif");
    format.paragraph.alignment = 3;
    CDrawingText* last = nullptr;
    for (int column = 0; column < 3; ++column) {
        const int32_t x = left + column * (width + gap);
        CDrawingText& text = AddText(list, "Column", TEXTFORMAT(format), {});
        text.SetFrame(*new CRectShape({x, 32000, x + width, kPage.cy - kMargin}));
        if (last) {
            last->FlowInto(text);
        } else {
            text.SetText(words);
        }
        last = &text;
    }
}

} // namespace

void DrawTextsSample(CPageContainer& pages)
{
    CPage& page = AddPage(pages, "Texts", kPage, kPaper);
    CSymbolList& texts = AddLayer(page, "Texts");
    AddLabels(texts);
    AddFormula(texts);
    AddList(texts);
    AddStar(texts);
    AddPathTexts(texts);
    AddColumns(texts);
}
