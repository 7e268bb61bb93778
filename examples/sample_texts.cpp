// A page of texts: labels, raised letters, a list, a text in a star and others along lines, and a
// long one that flows through two columns.
#include "sample_parts.h"

#include "model/paths/poly_curve_shape.h"
#include "model/shapes/ellipse_shape.h"
#include "model/shapes/polygon_shape.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/text_symbol.h"
#include "text/object/drawing_text.h"

#include <cstring>

namespace
{

constexpr SIZE kPage{279400, 215900}; // US Letter, lying
constexpr int32_t kMargin = 12700;
constexpr POINT kStarCentre{54000, 147000};
constexpr int32_t kColumnsLeft = 104000, kColumnGap = 8000;
// What is left between the star's side and the right margin, halved: (279400 - 12700 - 104000 -
// 8000) / 2 = 77350. The second column then runs from 189350 to 266700, exactly to the margin.
constexpr int32_t kColumnWidth = (kPage.cx - kMargin - kColumnsLeft - kColumnGap) / 2;
constexpr COLORVALUE kPaper = Ink(0xFBF8F1), kInk = Ink(0x26374A), kAccent = Ink(0xB5482F);

// Builds a complete format from a few values. Font, fill and line go in as copies, since the local
// font and the temporary paint end with this function or sooner.
TEXTFORMAT Format(int32_t height, const COLORVALUE& color, const char* face = "Liberation Sans",
                  uint16_t weight = 400)
{
    FONTREC font;
    font.height = height;
    font.weight = weight;
    // Copies at most one byte less than the field holds; a longer name is cut.
    std::strncpy(font.face, face, sizeof font.face - 1);
    TEXTFORMAT format;
    format.styles.font = StyleCopy(&font);
    format.styles.fill = Paint(color).Clone();
    format.styles.line = kNoOutline.Clone();
    return format;
}

// Puts an empty text into the list and answers it, so that callers add words, a frame or a path
// afterwards. Texts with a frame or path pass {} as the anchor, since the outline places them. The
// reference is of use only while the symbol exists.
CDrawingText& AddText(CSymbolList& list, const char* name, TEXTFORMAT format, POINT anchor)
{
    auto* const text = new CDrawingText;
    auto* const symbol = new CTextSymbol(text);
    text->format = std::move(format);
    text->anchor = anchor;
    symbol->ChangeProperties().SetText(PROPID_NAME, name);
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
        // The words serve twice, as the symbol's name and as its text.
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
    // This writes through the font pointer, so it relies on each copy of a TEXTFORMAT having a
    // font of its own. With a shared one, the line would reach the formula too.
    underlined.styles.font->flags = FONT_UNDERLINE;
    // A format holds for a whole run, so each raised or lowered 2 needs its own. A \r ends a
    // paragraph: the two formulas share the first one, and the capitals and the underlined words
    // follow in theirs.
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
    const auto dot = MakeRef<CGroupSymbol>();
    Add(dot->children, new CEllipseShape({0, 0, 1600, 1600}), Paint(kAccent), kNoOutline);
    item.paragraph.object = dot;
    item.paragraph.objectGap = -1500;
    item.paragraph.leftIndent = 5000;
    item.paragraph.gapBefore = 7000;
    // The literals join into a single run. Its two \r make three paragraphs, and each takes the
    // indent and the dot from the same format.
    const TEXTRUN runs[] = {{"Every line of a list starts at its indent, also the second one\r"
                             "A dot stands beside the first\r"
                             "Words break where the frame ends",
                             item}};
    CDrawingText& text = AddText(list, "List", TEXTFORMAT(item), {});
    // The frame is 75300 wide and ends at 88000, which leaves 16000 before the first column. The
    // shape is handed over with the call; nothing here deletes it.
    text.SetFrame(*new CRectShape({kMargin, 60000, 88000, 100000}));
    text.SetRuns(runs);
}

void AddStar(CSymbolList& list)
{
    // Makes a new star on each call, because one is drawn as a symbol and another goes to the text
    // as its frame; they can't be the same object.
    const auto makeStar = [](int32_t radius) {
        return new CPolygonShape(kStarCentre, PointAt(kStarCentre, radius, 90), 50, 5, 0);
    };
    Add(list, makeStar(35000), Paint(Ink(0xF3E3C3)), ThinPen(kAccent));
    TEXTFORMAT format = Format(3200, kInk, "Liberation Sans");
    format.paragraph.alignment = 3;
    CDrawingText& text = AddText(list, "Star", std::move(format), {});
    // The frame's radius is 1300 less than that of the drawn star, which keeps the letters off its
    // outline.
    text.SetFrame(*makeStar(33700));
    text.SetText(
        "I am a star, and yet a frame like any other: words fill me from edge to edge, "
        "line by line, as far as my arms reach. Where the last two of them part, each line "
        "jumps over the gap and goes on behind it, as long as there is room for it.");
}

void AddPathTexts(CSymbolList& list)
{
    // The circle lies 1000 outside the star's tips, which reach 35000 from the same centre.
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

    // Four points are one Bezier curve. The third lies below the page, but the curve itself only
    // swings between about 193000 and 204000.
    const POINT wave[] = {{kMargin, 199000}, {40000, 178000}, {66000, 220000}, {96000, 197000}};
    TEXTPATHREC climbing;
    climbing.mode = TEXTPATH_CENTRED | TEXTPATH_SKEWED;
    climbing.flag = 1;
    climbing.side = TEXTPATHREC::SIDE_BASELINE;
    CDrawingText& upright = AddText(list, "Wave", Format(5000, kInk, "Liberation Serif"), {});
    upright.SetPath(*new CPolyCurveShape(CURVE_BEZIER, wave, false), climbing);
    upright.SetText("or climb and stay upright");
}

// One text, in the looks that its paragraphs and words can have.
void AddColumns(CSymbolList& list)
{
    TEXTFORMAT plain = Format(4600, kInk, "Liberation Serif");
    plain.paragraph.alignment = 3;
    plain.paragraph.gapBefore = 6800;
    // Made afresh and not copied from plain, so the paragraph settings of the body text don't
    // carry over: alignment and gap are set for it below.
    TEXTFORMAT heading = Format(5200, kAccent, "Liberation Sans", 700);
    TEXTFORMAT opening(plain), italic(plain), bold(plain), capitals(plain), underlined(plain),
        spaced(plain), raised(plain), table(plain), left(plain), middle(plain), right(plain),
        quoted(plain);
    // Only the character's own font grows to 20100, more than four times the body's 4600; the font
    // in styles stays that of plain.
    opening.character.font = Format(20100, kAccent, "Liberation Serif").GetFont();
    // GetFont hands over the font alone, so the accent colour given to Format above is lost with
    // the temporary. The fill has to be set again.
    opening.styles.fill = Paint(kAccent).Clone();
    heading.paragraph.alignment = TEXTALIGN_LEFT;
    heading.paragraph.gapBefore = 10000;
    // Like the weight and the flags below, this changes a font in place and counts on the copies
    // above not sharing it with plain.
    italic.styles.font->flags = FONT_ITALIC;
    bold.styles.font->weight = 700;
    capitals.character.flags = CHAR_SMALL_CAPITALS;
    underlined.styles.font->flags = FONT_UNDERLINE;
    spaced.character.tracking = 900;
    raised.character.flags = CHAR_SUPERSCRIPT;
    table.paragraph.alignment = TEXTALIGN_LEFT;
    // The tab stands 200 short of the column's right edge, at 77150. It is derived from the width,
    // so the prices move along when the columns change.
    table.paragraph.tabs = {{kColumnWidth - 200, 1, '.'}};
    left.paragraph.alignment = TEXTALIGN_LEFT;
    middle.paragraph.alignment = TEXTALIGN_CENTRE;
    right.paragraph.alignment = TEXTALIGN_RIGHT;
    // With 8000 off both sides, quotations have 61350 of the column's 77350 left.
    quoted.paragraph.leftIndent = quoted.paragraph.rightIndent = 8000;
    quoted.styles.font->flags = FONT_ITALIC;

    // Runs follow each other without a break: "D" and "rawings" form one word, and spaces around a
    // changed word must stand in the runs themselves. Alignment, tabs and indents belong to
    // paragraphs, so the runs that change them hold whole ones, up to their \r. The table is one
    // run of four paragraphs, with a tab in each.
    const TEXTRUN runs[] = {
        {"D", opening},
        {"rawings say most things without words. Where they need some, these should be made as "
         "well as the lines. So the library sets its texts itself: it measures every letter, "
         "weighs where each line may end, and shares out the room that is left.\r",
         plain},
        {"Looks\r", heading},
        {"Words may be ", plain},
        {"slanted", italic},
        {", ", plain},
        {"heavy", bold},
        {" or ", plain},
        {"underlined", underlined},
        {", in ", plain},
        {"Small Capitals", capitals},
        {" or ", plain},
        {"spaced out", spaced},
        {". They rise to the 2", plain},
        {"nd", raised},
        {" floor, and change their fonts, sizes and colours in the middle of a line.\r", plain},
        {"Frames\r", heading},
        {"What is too long for one frame goes on in the next. These two columns hold a single "
         "text: write a word into the first, and the last line of the second moves on. Frames "
         "have any outline, as the star shows.\r",
         plain},
        {"Tables\r", heading},
        {"Rows of dots lead from a word to its number, whatever the width of the column:\r", plain},
        {"Tea\t2.40\rCoffee\t2.80\rApple cake\t3.50\rCream on top\t0.60\r", table},
        {"Edges\r", heading},
        {"Most lines here fill their column. The last one of a paragraph ends where its words "
         "do.\r",
         plain},
        {"Some keep to the left,\r", left},
        {"some to the middle,\r", middle},
        {"and some to the right.\r", right},
        {"Quotations stand between wider margins, so that the eye finds them at once.\r", quoted},
        {"Paths\r", heading},
        {"Letters can leave their lines, and run around a circle or over a wave. They turn with "
         "the way, or climb it like stairs. As outlines, they can be bent, cut and filled like "
         "anything else that is drawn.\r",
         plain},
        {"Edits\r", heading},
        {"Whoever types into this text sees only those lines change that have to. All others stay "
         "where they are.\r",
         plain},
        {"Names\r", heading},
        {"Programs find a text by its name, read it, and write another in its place. The new words "
         "look like the old ones.",
         plain},
    };
    // The column before this one, null on the first pass. It chooses between filling a column and
    // linking it.
    CDrawingText* last = nullptr;
    for (int column = 0; column < 2; ++column) {
        const int32_t x = kColumnsLeft + column * (kColumnWidth + kColumnGap);
        CDrawingText& text = AddText(list, "Column", TEXTFORMAT(plain), {});
        // Both frames are 171200 high, from 32000 down to the bottom margin at 203200.
        text.SetFrame(*new CRectShape({x, 32000, x + kColumnWidth, kPage.cy - kMargin}));
        if (last) {
            // The second column gets no words of its own: it takes what the first can't hold.
            // Setting the runs here too would give two texts instead of one that flows.
            last->FlowInto(text);
        } else {
            text.SetRuns(runs);
        }
        // Moves the link on, so that with more columns each would flow into the next and not all
        // out of the first.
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
