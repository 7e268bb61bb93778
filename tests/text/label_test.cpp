// Labels: where their letters stand, how they look in the files, and that a host can change them.
#include "text_fixture.h"

#include "platform/test_fonts.h"
#include "styles/effects/transform_effect.h"

namespace
{

using Labels = TextTest;

// The left-aligned label measured first is the yardstick: the cases compare shifts from its box,
// not places. Centring a width of 26000, for example, must move the left edge by -13000, and
// TEXTFIT_ABOVE must lift the top by the whole height.
TEST_F(Labels, StandBesideTheirAnchorPoint)
{
    const TextRef label = MakeText("Hamburgefonts");
    const RECT left = BoundsOf(*label);
    const int32_t width = left.right - left.left, height = left.bottom - left.top;
    EXPECT_NEAR(left.left, 10000, 400); // the letter begins behind its edge
    EXPECT_NEAR(left.top, 20000, 1500);
    EXPECT_NEAR(width, 26000, 4000);

    const struct {
        uint32_t alignment, fitMode;
        int32_t dx, dy;
    } cases[] = {{TEXTALIGN_CENTRE, TEXTFIT_BELOW, -width / 2, 0},
                 {TEXTALIGN_RIGHT, TEXTFIT_BELOW, -width, 0},
                 {TEXTALIGN_LEFT, TEXTFIT_MIDDLE, 0, -height / 2},
                 {TEXTALIGN_LEFT, TEXTFIT_ABOVE, 0, -height}};
    // One label goes through all cases, so both settings are made each time; one left out would
    // carry over from the case before.
    for (const auto& c : cases) {
        label->SetAlignment(c.alignment);
        label->SetFitMode(c.fitMode);
        const RECT moved = BoundsOf(*label);
        EXPECT_NEAR(moved.left - left.left, c.dx, 600) << c.alignment;
        EXPECT_NEAR(moved.top - left.top, c.dy, 900) << c.fitMode;
    }
}

TEST_F(Labels, ComeBackFromBothFormsAndStayShared)
{
    const TextRef words = MakeText("ship's wheel \xE4");
    const CSolidFill paper(GreLightGrey);
    words->SetBackgroundFill(&paper);
    words->SetAlignment(TEXTALIGN_CENTRE);
    CSymbolList list;
    // Both symbols are made from one text object. The second is moved afterwards, which must not
    // move the words that they share.
    list.AddTail(new CTextSymbol(words.Get()));
    list.AddTail(new CTextSymbolG(words.Get()));
    list.GetTail()->symbol->MoveBy({5000, 0});

    ReadBack(list, [&](const CSymbolList& read) {
        ASSERT_EQ(read.GetCount(), 2u);
        CTextObject* const first = read.GetHead()->symbol->GetTextObject();
        ASSERT_NE(first, nullptr);
        // The same address, not just equal words: reading must join both symbols to one text
        // again.
        EXPECT_EQ(read.GetTail()->symbol->GetTextObject(), first);
        EXPECT_EQ(read.GetTail()->symbol->GetContentFlags(), 0x1Cu);
        EXPECT_EQ(first->GetText(), words->GetText());
        EXPECT_TRUE(first->GetBackgroundFill()->IsEqual(paper));
        EXPECT_EQ(BoundsOf(*first), BoundsOf(*words));
    });

    // A copy of the symbol has words of its own.
    const CSymbolRef copy(list.GetHead()->symbol->CloneSymbol());
    copy->GetTextObject()->SetText("anchor");
    EXPECT_EQ(words->GetText(), "ship's wheel \xE4");
    EXPECT_EQ(copy->GetTextObject()->owner, copy.Get());
}

TEST_F(Labels, BecomeOutlinesLetterByLetter)
{
    CDCRenderContext context("display", nullptr, nullptr, nullptr);
    TEXTOUTLINES outlines;
    ASSERT_TRUE(MakeText("io")->GetOutlines(context, outlines));
    const std::vector<SHAPEREC>& contours = outlines.contours.shapes;
    ASSERT_EQ(contours.size(), 4u); // dot and stem, ring and hole
    // A group is one letter with all its contours. It starts at 0 for the i and at 2 for the o,
    // while contour 1 still belongs to the i.
    EXPECT_TRUE(contours[0].groupStart && !contours[1].groupStart && contours[2].groupStart);
    ASSERT_EQ(outlines.runs.size(), 1u);
    // The end is one past the run's last contour: contours 0 to 3 give 4.
    EXPECT_EQ(outlines.runs[0].end, 4u);
}

TEST_F(Labels, HaveTheSpacingOfTheFontThatTheirGroupHandsOn)
{
    // The left edge of centred text depends on its width, so spacing from one font and a place
    // from another would show there.
    for (const uint32_t alignment : {TEXTALIGN_LEFT, TEXTALIGN_CENTRE}) {
        const TextRef label = MakeText("Hamburgefonts"), large = MakeText("Hamburgefonts");
        FONTREC font = *large->GetFontRecord();
        font.height = 9000;
        large->SetFontRecord(&font);
        for (const TextRef& text : {label, large})
            text->SetAlignment(alignment);
        CDCRenderContext context("display", nullptr, nullptr, nullptr);
        RECT box = kEmptyRect;
        label->GetBounds(context, box, BOUNDS_DRAWING, DRAW_NO_FONT);
        EXPECT_EQ(box, BoundsOf(*label)); // it has none
        // From here on the label, whose own font is unchanged, must measure like the one that has
        // the height of 9000 itself.
        context.SetFontRecord(font);
        label->GetBounds(context, box, BOUNDS_DRAWING, DRAW_NO_FONT);
        EXPECT_EQ(box, BoundsOf(*large));
    }
}

TEST_F(Labels, MeasureTheLettersOfTheCodePage)
{
    const TextRef label = MakeText("\xB6\xB6\xB6"); // paragraph signs, or narrow Japanese letters
    const RECT western = BoundsOf(*label);
    SetCodePage(932);
    // The label is the same object throughout, so a width kept from the last code page would fail
    // here or after the return to 1252.
    const RECT japanese = BoundsOf(*label);
    SetCodePage(1252);
    EXPECT_NE(GeoRectExtent(japanese).cx, GeoRectExtent(western).cx);
    EXPECT_EQ(BoundsOf(*label), western);
}

// What moves is painted again as far as it reaches.
TEST_F(Labels, ReachToTheirUnderline)
{
    const TextRef label = MakeText("A");
    FONTREC font = *label->GetFontRecord();
    std::strcpy(font.face, kOddFont);
    label->SetFontRecord(&font);
    const int32_t plain = label->GetTipReach();
    font.flags |= FONT_UNDERLINE;
    label->SetFontRecord(&font);
    // Multiplying before dividing matters in integers: a height of 4001 gives 3000, while 3 / 4
    // alone would be 0.
    EXPECT_EQ(label->GetTipReach(), plain + font.height * 3 / 4);
}

// Not to whole pixels: larger on a screen, the shadow would be cut off.
TEST_F(Labels, ReachToTheirShadow)
{
    constexpr int32_t kAside = 650; // two and a half pixels
    const TextRef text = MakeText("Ham");
    CDCRenderContext context("display", nullptr, nullptr, nullptr);
    context.SetResolution(kUnitsPerInch);
    RECT letters, all;
    text->GetBounds(context, letters, BOUNDS_DRAWING, 0);
    CTransformEffect shadow;
    shadow.matrix.tx = -kAside;
    text->SetEffectStyle(&shadow);
    text->GetBounds(context, all, BOUNDS_DRAWING, 0);
    // If 650 units are two and a half pixels, a pixel has 260, and rounding to whole ones would
    // give 520 or 780 here.
    EXPECT_EQ(all.left, letters.left - kAside);
}

TEST_F(Labels, MeasureFontsOfAnyWidth)
{
    const TextRef label = MakeText("label");
    FONTREC font = *label->GetFontRecord();
    // Negating or scaling a width can overflow at the ends of the range: INT32_MIN has no positive
    // counterpart in 32 bits. The reach must still be positive.
    for (const int32_t width : {INT32_MIN, INT32_MAX}) {
        font.width = width;
        label->SetFontRecord(&font);
        EXPECT_GT(label->GetTipReach(), 0);
    }
}

} // namespace
