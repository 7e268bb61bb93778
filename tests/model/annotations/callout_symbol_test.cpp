// Callouts: their leaders, and the frames around their texts.
#include "model/annotations/callout_symbol.h"

#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "engine/measuring_context.h"
#include "engine/styles/solid_fill.h"
#include "model/annotations/dimension_symbol.h"
#include "model/paths/poly_curve_shape.h"
#include "model/records/record_file.h"
#include "model/symbol_makers.h"
#include "styles/gradients/gradient_fill.h"
#include "text/object/drawing_text.h"

#include <algorithm>

namespace
{

// Tests callouts through what can be seen from outside: the pieces they explode into, their
// bounds, and what comes back after they are written to a record file and read again. Make builds
// a callout with the text "Here". The tests then turn, fill, draw or store it and compare the
// result with fixed figures or with a second callout. In the exploded pieces the leader comes
// first and the text last, and the tests rely on that order.
class Callouts : public testing::Test
{
protected:
    Callouts() { TxtRegisterTexts(); }
    ~Callouts() override { SymMakers.makeText = nullptr; }

    // The text object is wrapped in a label before the callout gets it, so each call yields a
    // callout with a text of its own. Without a count the leader is a straight line of two points.
    static CRefHandle<CCalloutSymbol> Make(POINT target, POINT end, int32_t pointCount = 2)
    {
        const CTextObjectRef words = SymNewText();
        words->SetText("Here");
        const CRefHandle<CCalloutSymbol> callout(new CCalloutSymbol(target, end, pointCount));
        callout->SetLabel(MakeRef<CLabelText>(words.Get()));
        return callout;
    }

    // Takes the first piece, which must be a poly curve, and copies its points into a vector so
    // that they can be compared with a plain list.
    static std::vector<POINT> LeaderOf(CGroupSymbol& pieces)
    {
        const auto points =
            pieces.children.GetHead()->symbol->GetShape()->AsPolyCurve()->GetPoints();
        return {points.begin(), points.end()};
    }

    // As a member it is built before the constructor's body runs and destroyed after the
    // destructor's, so the engine is running both when the texts are registered and when makeText
    // is cleared.
    const CGreStartCounter engine;
};

TEST_F(Callouts, LeadFromTheirTargetToTheirText)
{
    // The text stands 2381 beyond the end, in the direction of the last stretch: 10000 + 2381 =
    // 12381. With four points the leader first goes 12700 past the end, to 22700, and comes back
    // leftward, so the text is at 10000 - 2381 = 7619 and aligned right. A count of 99 gives the
    // same leader as 4.
    const struct {
        POINT end;
        int32_t pointCount;
        std::vector<POINT> leader;
        int32_t labelX;
        uint32_t alignment;
    } cases[] = {
        {{10000, 5000}, 2, {{0, 0}, {10000, 5000}}, 12381, TEXTALIGN_LEFT},
        {{-10000, 5000}, 2, {{0, 0}, {-10000, 5000}}, -12381, TEXTALIGN_RIGHT},
        {{10000, 5000}, 3, {{0, 0}, {5000, 5000}, {10000, 5000}}, 12381, TEXTALIGN_LEFT},
        {{10000, 5000},
         4,
         {{0, 0}, {22700, 2500}, {22700, 5000}, {10000, 5000}},
         7619,
         TEXTALIGN_RIGHT},
        {{10000, 5000},
         99,
         {{0, 0}, {22700, 2500}, {22700, 5000}, {10000, 5000}},
         7619,
         TEXTALIGN_RIGHT},
    };
    for (const auto& test : cases) {
        // The callout is a temporary that is gone after this line; the pieces are held by their
        // own handle.
        const auto pieces = Make({0, 0}, test.end, test.pointCount)->Explode();
        EXPECT_EQ(LeaderOf(*pieces), test.leader);
        const CSymbol& text = *pieces->children.GetTail()->symbol;
        EXPECT_EQ(text.GetTransform().tx, test.labelX);
        EXPECT_EQ(text.GetTextObject()->GetAlignment(), test.alignment);
    }
}

// Also about the middle of a group, which may lie between two points.
TEST_F(Callouts, KeepTheirTextOffTheirLineWhenTheyAreTurnedByAQuarter)
{
    for (const int32_t pointCount : {3, 4}) {
        for (const int32_t end : {-10000, 10001}) {
            for (const ANGLE10 turn : {900, 2700}) {
                const auto callout = Make({0, 0}, {end, 5000}, pointCount);
                callout->Rotate({0.5, 0}, turn);
                const auto pieces = callout->Explode();
                const std::vector<POINT> leader = LeaderOf(*pieces);
                // After a quarter turn the height of 5000 between target and end becomes their
                // horizontal distance, so the two x values differ and the side is clear.
                const bool isRightward = leader.back().x > leader.front().x;
                const CSymbol& text = *pieces->children.GetTail()->symbol;
                EXPECT_EQ(text.GetTransform().tx > leader.back().x, isRightward)
                    << pointCount << " points, " << end << ", " << turn;
            }
        }
    }
}

// Measuring, drawing, or another fill.
TEST_F(Callouts, AreAsLargeWhateverCameFirst)
{
    CDCRenderContext lent("display", nullptr, nullptr, nullptr);
    lent.SetResolution(kUnitsPerInch);
    GreLendMeasuringContext(&lent);
    const CGradientFill gradient;
    // Builds a new callout for each call, so nothing measured or drawn for one case can carry over
    // to the next. A later fill is set after the drawing, which is when a size kept from before
    // would show.
    const auto measure = [&](bool isDrawnFirst, const CFillStyle& fill, const CFillStyle* later) {
        const auto callout = Make({0, 0}, {10000, 5000});
        const CTextObjectRef words = SymNewText();
        words->SetText("Here");
        words->SetFillStyle(&fill);
        words->SetLineStyle(GreNoLine); // the device's letters, if the fill is plain
        callout->SetLabel(MakeRef<CLabelText>(words.Get()));
        callout->hasBox = true;
        callout->MoveBy({1000, 2000});
        CMemoryRenderContext window(lent, 10, 10);
        if (isDrawnFirst) callout->Draw(window, 0);
        if (later) callout->SetFillStyle(later, 0);
        return callout->GetBounds();
    };
    const RECT plain = measure(false, *GreWhiteFill, nullptr);
    const RECT graded = measure(false, gradient, nullptr);
    // The two fills must give different sizes, or the last comparison would pass even if the
    // callout kept its old bounds after the change of fill.
    EXPECT_NE(plain, graded);
    EXPECT_EQ(measure(true, *GreWhiteFill, nullptr), plain);
    EXPECT_EQ(measure(true, *GreWhiteFill, &gradient), graded);
    // The context is a local of this test, so the loan has to end before it is destroyed.
    GreLendMeasuringContext(nullptr);
}

// On the other side of the leader the text gets another alignment, while its fill is in use.
TEST_F(Callouts, HandTheirFillOnWhileTheyAreMeasured)
{
    const auto callout = Make({0, 0}, {10000, 5000}), plain = Make({0, 0}, {10000, 5000});
    const CSolidFill red(GreRed);
    callout->SetFillStyle(&red, 0);
    // The qualified name calls the base class's version directly, even if the callout overrides
    // it.
    callout->CAnnotationSymbol::SetFillStyle(nullptr, STYLEMASK_PASSES_FILL_COLOR);
    // The first round compares the two unturned. The half turn then takes the end from (10000,
    // 5000) to (-10000, -5000), which puts the text on the left and changes its alignment. The
    // plain callout never had a fill set and serves as the measure.
    for (const ANGLE10 angle : {0, 1800}) {
        callout->Rotate({0, 0}, angle);
        plain->Rotate({0, 0}, angle);
        EXPECT_EQ(callout->GetBounds(), plain->GetBounds());
    }
}

// A file may name the label of one as that of the other.
TEST_F(Callouts, ShareNoLabelWithDimensionLines)
{
    const CTextObjectRef words = SymNewText();
    words->SetText("Here");
    // Both labels wrap the same text object, one in each class. Each is given to both symbols, so
    // in either round one of the two gets a label of the other's kind.
    const CLabelRef labels[] = {MakeRef<CLabelText>(words.Get()),
                                MakeRef<CDimensionText>(words.Get())};
    for (const CLabelRef& label : labels) {
        const auto callout = Make({0, 0}, {10000, 5000});
        const auto dimension =
            MakeRef<CDimensionSymbol>(ANNOTATION_VERTICAL, POINT{0, 0}, POINT{0, 9000});
        callout->SetLabel(label);
        dimension->SetLabel(label);
        CSymbolList list;
        list.AddTail(callout.Get());
        list.AddTail(dimension.Get());
        RecordFile file(WriteRecordFile(
            0x500, [&](CRecordStream& stream) { return list.WriteRecord(stream); }));
        CSymbolList read;
        ASSERT_TRUE(read.ReadRecord(file.stream));
        ASSERT_EQ(read.GetCount(), 2u);
        for (CSymbol& symbol : read) {
            // The cast to a reference throws if a symbol comes back as another type, which fails
            // the test.
            const auto pieces = dynamic_cast<CLabeledAnnotation&>(symbol).Explode();
            EXPECT_EQ(pieces->children.GetTail()->symbol->GetTextObject()->GetText(), "Here");
        }
    }
}

TEST_F(Callouts, ComeBackFromFiles)
{
    const auto callout = Make({0, 0}, {10000, 5000}, 3);
    // The flags are plain fields, so Changed() is called after they are set and before the callout
    // is exploded or measured.
    callout->hasBar = callout->hasBox = true;
    callout->Changed();
    const auto pieces = callout->Explode();
    EXPECT_EQ(pieces->children.GetCount(), 4u);
    CSymbolList list;
    list.AddTail(callout.Get());
    for (const uint16_t version : {0x300, 0x400, 0x500, 0x510}) {
        SCOPED_TRACE(version);
        RecordFile file(WriteRecordFile(
            version, [&](CRecordStream& stream) { return list.WriteRecord(stream); }));
        CSymbolList read;
        EXPECT_TRUE(read.ReadRecord(file.stream));
        ASSERT_EQ(read.GetCount(), 1u);
        CSymbol& symbol = *read.GetHead()->symbol;
        // Versions 0x300 and 0x400 give back a group, 0x500 and 0x510 an annotation. The bounds
        // must be the same either way.
        EXPECT_EQ(symbol.GetType(), version < 0x500 ? SYMTYPE_GROUP : SYMTYPE_ANNOTATION);
        EXPECT_EQ(symbol.GetBounds(), callout->GetBounds());
        // Null for the groups of the older versions, so the pieces are counted again only where a
        // callout came back.
        if (auto* const same = dynamic_cast<CCalloutSymbol*>(&symbol)) {
            EXPECT_EQ(same->Explode()->children.GetCount(), 4u);
        }
    }
}

TEST_F(Callouts, LookTheSameInOlderFilesWhateverTheirGroups)
{
    const auto callout = Make({0, 0}, {10000, 5000});
    callout->MoveBy({1000, 2000});
    auto* const inner = new CGroupSymbol;
    inner->children.AddTail(callout.Get());
    // A turn of 30 degrees inside an unequal scaling of 3 by 2 also skews the callout, which a
    // turn and a scaling in the other order would not do.
    inner->Rotate({0, 0}, 300);
    CSymbolList list;
    list.AddTail(new CGroupSymbol);
    auto& outer = static_cast<CGroupSymbol&>(*list.GetHead()->symbol);
    outer.children.AddTail(inner);
    outer.Scale({0, 0}, 3, 2);
    RecordFile file(
        WriteRecordFile(0x400, [&](CRecordStream& stream) { return list.WriteRecord(stream); }));
    CSymbolList read;
    ASSERT_TRUE(read.ReadRecord(file.stream));
    const RECT box = read.GetHead()->symbol->GetBounds(), expected = outer.GetBounds();
    // Coordinates are whole numbers and pass through several transforms, so a difference of up to
    // 2 units is allowed.
    EXPECT_NEAR(box.left, expected.left, 2);
    EXPECT_NEAR(box.top, expected.top, 2);
    EXPECT_NEAR(box.right, expected.right, 2);
    EXPECT_NEAR(box.bottom, expected.bottom, 2);
}

} // namespace
