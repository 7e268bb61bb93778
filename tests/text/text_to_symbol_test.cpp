// Texts that become outlines: what they are made of, and that they stay where they are.
#include "model/conversion/text_to_symbol.h"

#include "model/paths/compound_shape.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/group_symbol.h"
#include "text_fixture.h"

namespace
{

// Converts texts with SymTextToSymbol and checks how the contours nest, whether the fills of the
// runs survive, and whether the letters stay in place after the text was turned, stretched and
// moved. Describe walks the resulting symbol and writes its nesting as dots and brackets, so that
// an expected result is a short string. The texts come from the fixture's MakeText and are wrapped
// in a CTextSymbol before they are converted.
class TextOutlines : public TextTest
{
protected:
    // Letter by letter the number of its contours.
    static std::string Describe(const CSymbol& symbol)
    {
        // A group is looked for first, then a compound shape; what is neither counts as one
        // contour. For "lo" the group opens a bracket, "l" adds a dot and the compound "o" adds
        // "(..)", which gives "(.(..))".
        const CSymbolList* letters = nullptr;
        if (const auto* const group = dynamic_cast<const CGroupSymbol*>(&symbol)) {
            letters = &group->children;
        } else if (const CCompoundShape* const compound = symbol.GetShape()->AsCompound()) {
            letters = &compound->members;
        }
        if (!letters) return ".";
        std::string text = "(";
        for (const CSymbol& letter : *letters)
            text += Describe(letter);
        return text + ")";
    }
};

TEST_F(TextOutlines, AreMadeOfLetters)
{
    const struct {
        // A single letter gets no group around it, so "o" is "(..)" and not "((..))". The blank in
        // "l l" leaves no outline, and two letters read like the two contours of one.
        const char *text, *outlines;
    } cases[] = {{"l", "."}, {"o", "(..)"}, {"lo", "(.(..))"}, {"l l", "(..)"}};
    for (const auto& c : cases) {
        const CSymbolRef text = MakeRef<CTextSymbol>(MakeText(c.text).Get());
        const CSymbolRef letters = SymTextToSymbol(*text);
        ASSERT_TRUE(letters) << c.text;
        EXPECT_EQ(Describe(*letters), c.outlines) << c.text;
        EXPECT_TRUE(letters->GetFillStyle()->IsEqual(*text->GetFillStyle()));
    }
    // Without any outline there is no symbol: neither for a blank nor for a symbol that has no
    // text.
    EXPECT_FALSE(SymTextToSymbol(CTextSymbol(MakeText(" ").Get())));
    EXPECT_FALSE(SymTextToSymbol(CTextSymbol()));
}

TEST_F(TextOutlines, KeepTheColoursOfTheirRuns)
{
    const TextRef text = MakeText("");
    TEXTFORMAT red(text->format);
    red.styles.fill = CSolidFill(GreRed).Clone();
    const TEXTRUN runs[] = {{"il", text->format}, {"o", red}};
    text->SetRuns(runs);
    const CSymbolRef letters = SymTextToSymbol(CTextSymbol(text.Get()));
    ASSERT_TRUE(letters);
    // The dot of the "i" is a contour of its own, so that letter has two, like the "o".
    EXPECT_EQ(Describe(*letters), "((..).(..))");
    std::vector<COLORREF> colors;
    for (const CSymbol& letter : dynamic_cast<const CGroupSymbol&>(*letters).children)
        colors.push_back(ColorToColorRef(letter.GetFillStyle()->GetColor1()));
    const COLORREF blue = ColorToColorRef(GreBlue);
    EXPECT_EQ(colors, (std::vector{blue, blue, ColorToColorRef(GreRed)}));

    // The blank adds nothing, so the "o" stands without a group and must bring the fill of the
    // second run, not of the first.
    text->SetRuns({{{" ", text->format}, {"o", red}}}); // one shape
    EXPECT_TRUE(
        SymTextToSymbol(CTextSymbol(text.Get()))->GetFillStyle()->IsEqual(*red.styles.fill));
}

TEST_F(TextOutlines, StayWhereTheTextStands)
{
    const auto frame = [](CDrawingText& text) {
        text.SetFrame(*new CRectShape({0, 0, 11000, 4600})); // as large as the word
    };
    const struct {
        // A plain function pointer takes these lambdas because they capture nothing.
        const char* what;
        void (*prepare)(CDrawingText& text);
    } cases[] = {{"a label", [](CDrawingText&) {}},
                 {"without a frame", [](CDrawingText& text) { text.ConvertToRich(); }},
                 {"in a frame", frame}};
    for (const auto& c : cases) {
        const TextRef words = MakeText("Home");
        c.prepare(*words);
        const CSymbolRef text = MakeRef<CTextSymbol>(words.Get());
        text->Rotate({0, 0}, 900);
        text->Scale({0, 0}, 2, 1);
        // Moved last, or the stretching about the origin would double the 3000 as well.
        text->MoveBy({3000, 1000});
        const CSymbolRef letters = SymTextToSymbol(*text);
        ASSERT_TRUE(letters) << c.what;
        const RECT shown = text->GetGeometryBounds(), drawn = letters->GetGeometryBounds();
        // Sideways the text was stretched by 2, which doubles a difference there, so left and
        // right are allowed more than top and bottom.
        EXPECT_NEAR(drawn.left, shown.left, 2500) << c.what; // the text counts room above letters
        EXPECT_NEAR(drawn.right, shown.right, 2500) << c.what;
        EXPECT_NEAR(drawn.top, shown.top, 1500) << c.what;
        EXPECT_NEAR(drawn.bottom, shown.bottom, 1500) << c.what;
    }
}

} // namespace
