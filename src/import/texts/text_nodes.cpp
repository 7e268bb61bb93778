/*
 * Turns a text node into a symbol and tells how far that symbol must move for its alignment.
 * ImpMakeText sets the look first and then takes one of three ways: a group of labels for a line
 * whose letters have places of their own, a plain label for another single line, or a paragraph
 * for the rest. ImpKeepAligned then changes how the text is anchored without moving its letters,
 * so it has to come after the words are set. ImpGetTextShift works on the finished symbol and
 * counts on the ground being the first child of such a group.
 */
#include "import/texts/text_nodes.h"

#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "geometry/points/rectangles.h"
#include "import/texts/font_aliases.h"
#include "model/symbols/group_symbol.h"
#include "model/symbols/text_symbol.h"
#include "text/host/font_metrics_cache.h"
#include "text/object/drawing_text.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr char kLineEnd = 13;

// Lines end with 10, with 13 or with both. Other signs below the space can't be shown.
std::string ReadLines(const std::string& characters)
{
    std::string lines;
    const auto isLineFeed = [&](size_t i) {
        return i < characters.size() && characters[i] == '\n';
    };
    for (size_t i = 0; i < characters.size(); ++i) {
        const char letter = characters[i];
        // A 13 with a 10 on either side adds nothing, so that the 10 alone ends the line: 13, 10
        // gives one line end and not two. At the first letter i - 1 wraps round to the largest
        // size_t, which the bounds test in isLineFeed turns down.
        const bool isReturn = letter == '\r' && !isLineFeed(i - 1) && !isLineFeed(i + 1);
        if (letter == '\n' || isReturn) {
            lines += kLineEnd;
        } else if (uint8_t(letter) >= ' ') {
            lines += letter;
        } else if (letter != '\r') {
            lines += '.';
        }
    }
    return lines;
}

// Where each letter begins, and the line ends.
std::vector<double> PlaceLetters(const NODETEXT& text, std::span<const int32_t> natural,
                                 double scale)
{
    std::vector<double> places{0};
    for (size_t i = 0; i < natural.size(); ++i) {
        // A natural advance of 0 marks the first byte of a pair, so the letter space is added once
        // for both bytes. With a scale of 1, a space of 10 and natural advances of 100, 0 and 200,
        // the places are 0, 110, 110 and 320.
        const bool isFirstOfTwo = natural[i] == 0;
        const double space = isFirstOfTwo ? 0 : text.letterSpace * scale;
        const double advance =
            text.advances.empty() ? natural[i] + space : text.advances[i] * scale;
        places.push_back(places.back() + advance);
    }
    return places;
}

// The letters that stand elsewhere than their font puts them after those before, and the end.
std::vector<size_t> FindBreaks(std::span<const char> letters, std::span<const double> places,
                               std::span<const int32_t> natural, const FONTREC& font)
{
    constexpr double kMostAside = 1.0 / 16; // of the letters' height
    const bool hasPairs = TxtIsFontDbcs(font);
    std::vector<size_t> breaks;
    double reached = 0;
    for (size_t i = 0; i < letters.size();) {
        // The place is compared with the sum of natural advances since the last break, so small
        // differences add up until they count. With a height of 160, a letter may stand up to 10
        // units aside before a new piece begins.
        if (std::abs(places[i] - reached) > kMostAside * font.height) {
            breaks.push_back(i);
            reached = places[i];
        }
        // Goes on by whole letters, so that a break never falls between the two bytes of a pair.
        const size_t end = i + TxtCodeSize(TxtNextCode(letters.subspan(i), hasPairs));
        for (; i < end; ++i)
            reached += natural[i];
    }
    breaks.push_back(letters.size());
    return breaks;
}

CSymbolRef MakeLabel(const CDrawingText& look, std::string_view letters, double start = 0)
{
    // Works on a copy, so that the same look can serve for the next label.
    const CTextObjectRef text = look.Duplicate();
    text->SetText(letters);
    CSymbolRef label = MakeRef<CTextSymbol>(text.Get());
    label->MoveBy({GeoRound(start), 0});
    return label;
}

// What lies behind a line and under it: that of blanks, stretched to its length.
CSymbolRef MakeGround(const CDrawingText& look, double length)
{
    constexpr double kMost = 1000;
    const int32_t blank = std::max(TxtGetCharExtent(' ', *look.GetFontRecord()).cx, 1);
    // The number of blanks is rounded, and the scale below makes up the rest. A length of 1050
    // with blanks of 100 takes 11 blanks, which are 1100 wide and are scaled by 1050 / 1100. The
    // lower limits of 1 keep the division from having a zero below it and the ground from
    // shrinking to nothing.
    const double count = std::clamp(std::round(length / blank), 1.0, kMost);
    length = std::max(length, 1.0);
    CSymbolRef ground = MakeLabel(look, std::string(size_t(count), ' '));
    ground->Scale({0, 0}, length / (count * blank), 1);
    return ground;
}

// Letters with places of their own: a group of labels on one ground. Null where the font puts them
// there.
CSymbolRef MakeSpreadText(const NODETEXT& source, const OLDERTABLES& tables, CDrawingText& look)
{
    FONTREC font = *look.GetFontRecord();
    const std::string_view letters = source.characters;
    const std::vector<int32_t> natural = TxtGetAdvances(letters, font);
    const std::vector<double> places = PlaceLetters(source, natural, tables.scale);
    const std::vector<size_t> breaks = FindBreaks(letters, places, natural, font);
    // The end is the only break, so the font already puts the letters where they belong. The look
    // hasn't been changed yet, and the caller goes on to make a plain label with it.
    if (breaks.size() == 1) return {};
    const auto group = MakeRef<CGroupSymbol>();
    // The ground must be made before the underline, strikeout and background are taken from the
    // look: it carries them over the full length, gaps included, and the labels add only letters.
    // It must also stay the first child, as ImpGetTextShift measures the group by it.
    group->children.AddTail(MakeGround(look, places.back()).Get());
    font.flags &= uint16_t(~(FONT_UNDERLINE | FONT_STRIKEOUT));
    look.SetFontRecord(&font);
    look.SetBackgroundFill(nullptr);
    size_t first = 0;
    for (const size_t next : breaks) {
        const std::string_view piece = letters.substr(first, next - first);
        // Pieces of blanks alone need no label, since the ground already covers them.
        const bool isBlank = piece.find_first_not_of(' ') == std::string_view::npos;
        if (!isBlank) group->children.AddTail(MakeLabel(look, piece, places[first]).Get());
        first = next;
    }
    return group;
}

int64_t GetFirstBaseline(const CDrawingText& text)
{
    const TELINE* const line = text.frame->block->firstLine;
    return line ? int64_t{text.frame->rect.top} + line->y + line->shift : 0;
}

} // namespace

uint32_t ImpToParagraphAlignment(uint8_t alignment)
{
    // With both bits set the text counts as centred, too.
    switch (alignment & ALIGN_ACROSS) {
    case 0:
        return TEXTALIGN_LEFT;
    case ALIGN_RIGHT:
        return TEXTALIGN_RIGHT;
    }
    return TEXTALIGN_CENTRE;
}

uint8_t ImpFromParagraphAlignment(uint32_t alignment)
{
    if (alignment == TEXTALIGN_LEFT) return 0;
    return alignment == TEXTALIGN_RIGHT ? ALIGN_RIGHT : ALIGN_CENTRE;
}

void ImpKeepAligned(CDrawingText& text, uint8_t alignment)
{
    if (!text.IsFrameless()) {
        // Texts with a frame go on only if the frame merely follows the lines downwards, and lose
        // that frame here.
        if (text.GetFitMode() != TEXTFIT_BELOW) return; // its lines are fitted into a ground
        text.LetFrameFollow();
    }
    const FONTREC& font = text.format.GetFont();
    // The shifts below are worked out along x and y, so text that is turned by its font is left
    // alone.
    if (alignment == 0 || font.escapement != 0) return;
    const uint8_t down = alignment & ALIGN_DOWN;
    const auto fit = [&] {
        if (down == ALIGN_MIDDLE) text.SetFitMode(TEXTFIT_MIDDLE);
        if (down == ALIGN_BOTTOM) text.SetFitMode(TEXTFIT_ABOVE);
    };
    if (text.frame) { // its lines are aligned across
        // The baseline has to be read before the fit mode changes. If it was at 300 and is at 250
        // afterwards, the anchor goes down by 50 and the letters stay where they were.
        const int64_t top = GetFirstBaseline(text);
        fit();
        text.anchor.y = GeoSaturate(text.anchor.y + top - GetFirstBaseline(text));
        text.PlaceFrameless();
        return;
    }
    fit();
    text.SetAlignment(ImpToParagraphAlignment(alignment));
    const SIZE size = TxtGetTextExtent(text.GetText(), font);
    const auto share = [](int32_t side, bool isMiddle, bool isEnd) {
        return isMiddle ? side / 2 : isEnd ? side : 0;
    };
    // The anchor moves to the point of the text that its alignment holds fast. Text of 800 by 200
    // that is aligned right and to the middle gets {800, 100}.
    text.anchor = {share(size.cx, text.GetAlignment() == TEXTALIGN_CENTRE,
                         text.GetAlignment() == TEXTALIGN_RIGHT),
                   share(size.cy, down == ALIGN_MIDDLE, down == ALIGN_BOTTOM)};
}

CSymbolRef ImpMakeText(const IMPNODE& node, const OLDERTABLES& tables)
{
    const NODETEXT& source = node.text;
    if (source.characters.empty()) return {};
    const auto text = MakeRef<CDrawingText>();
    std::optional<IMPORTEDFONT> font = ImpMakeFontRecord(
        tables, source.font, tables.ToUnits(source.height), node.flags, source.escapement);
    if (font) {
        font->record.width = tables.ToUnits(source.letterWidth);
        text->SetFontRecord(&font->record);
    }
    const CSolidFill fill(ImpToColor(node.lineColor));
    text->SetFillStyle(&fill);
    text->SetLineStyle(GreNoLine);
    if (source.ground) {
        const CSolidFill ground(ImpToColor(*source.ground));
        text->SetBackgroundFill(&ground);
    }

    const bool isLabel =
        source.lineHeight == 0 && source.characters.find_first_of("\r\n") == std::string::npos;
    // Spacing of its own can only be compared with a known font. If MakeSpreadText finds no break,
    // the plain label below is made after all.
    if (isLabel && font && (!source.advances.empty() || source.letterSpace != 0)) {
        if (CSymbolRef spread = MakeSpreadText(source, tables, *text)) return spread;
    }
    if (isLabel) {
        text->SetText(source.characters);
    } else {
        PARAFORMATREC& paragraph = text->format.paragraph;
        paragraph.alignment = int32_t(ImpToParagraphAlignment(source.alignment));
        const double shift = font ? font->shift : 0;
        // The shift is a share of the letters' height: 0.1 with a height of 200 adds 20 to the
        // line height.
        paragraph.lineHeight =
            GeoTruncate(tables.ToUnits(source.lineHeight) + shift * tables.ToUnits(source.height));
        const std::string lines = ReadLines(source.characters);
        // The run takes the format only now, after the paragraph in it has been filled in.
        const TEXTRUN run{lines, text->format};
        text->SetRuns({&run, 1});
    }
    ImpKeepAligned(*text, source.alignment);
    return MakeRef<CTextSymbol>(text.Get());
}

POINT ImpAlign(const RECT& box, const RECT& room, uint8_t alignment, bool isUpright)
{
    const SIZE size = GeoRectExtent(box), space = GeoRectExtent(room);
    const int64_t spareWidth = int64_t{space.cx} - size.cx,
                  spareHeight = int64_t{space.cy} - size.cy;
    // Starts with the way from corner to corner and adds the spare room or half of it. A box of
    // 100 by 40 at the origin, centred both ways in a room of 300 by 100 there, goes by {100, 30}.
    // In a room without size the spare is negative, so a centred box of 100 goes by -50.
    int64_t x = int64_t{room.left} - box.left, y = int64_t{room.top} - box.top;
    if ((alignment & ALIGN_ACROSS) == ALIGN_CENTRE) x += spareWidth / 2;
    if ((alignment & ALIGN_ACROSS) == ALIGN_RIGHT) x += spareWidth;
    // Leaves out box.top, so that the text's own origin goes to the top of the room. With a box
    // that begins at 12 and a room at 0, y is 0 and not -12.
    if ((alignment & ALIGN_DOWN) == 0 && isUpright) y = room.top;
    if ((alignment & ALIGN_DOWN) == ALIGN_MIDDLE) y += spareHeight / 2;
    if ((alignment & ALIGN_DOWN) == ALIGN_BOTTOM) y += spareHeight;
    return {GeoSaturate(x), GeoSaturate(y)};
}

POINT ImpGetTextShift(const IMPNODE& node, CSymbol& symbol, bool isMeasured)
{
    const NODETEXT& text = node.text;
    if (text.alignment == 0) return {0, 0};
    const auto* const spread = dynamic_cast<const CGroupSymbol*>(&symbol);
    // Letters may reach beyond the ground that they stand on.
    RECT box = (spread ? *spread->children.GetHead()->symbol : symbol).GetBounds();
    const FONTREC* const font = symbol.GetFontRecord();
    // Measured text is taken to begin at the origin, whatever the bounds of the symbol are. A
    // symbol without a font record keeps its bounds.
    if (isMeasured && font) {
        const SIZE size = TxtGetTextExtent(text.characters, *font);
        box = {0, 0, size.cx, size.cy};
    }
    const bool isUpright = node.rotation == 0 && text.escapement == 0;
    return GeoRectIsEmpty(box) ? POINT{0, 0}
                               : ImpAlign(box, {0, 0, 0, 0}, text.alignment, isUpright);
}
