// Dimension lines: where their lines run, what transforms leave alone, and both file forms.
#include "model/annotations/dimension_symbol.h"

#include "engine/engine_start.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/rounding.h"
#include "model/records/record_file.h"
#include "model/records/symbol_chunk.h"
#include "model/shapes/line_shape.h"
#include "model/symbol_makers.h"
#include "model/symbols/shape_symbol.h"
#include "storage/chunk_memory.h"
#include "text/object/drawing_text.h"

#include <array>
#include <cmath>

namespace
{

using Line = std::array<int32_t, 4>;
using DimensionRef = CRefHandle<CDimensionSymbol>;

// The text maker in SymMakers is shared by the whole program, so the destructor clears it again
// after each test. The member engine is built before the constructor body runs and goes only after
// the destructor body, so registering the texts and clearing the maker both happen while it
// exists.
class DimensionLines : public testing::Test
{
protected:
    DimensionLines() { TxtRegisterTexts(); }
    ~DimensionLines() override { SymMakers.makeText = nullptr; }

    // Ten units across and down, with the text below.
    static DimensionRef Make(uint32_t kind, POINT anchor, POINT second = {10000, 0})
    {
        // The first measured point is fixed at the origin, so a test varies only the second point
        // and the anchor, which tells where the dimension line runs.
        const CRefHandle<CDimensionText> text(new CDimensionText(SymNewText().Get()));
        text->suffix = " wide";
        const DimensionRef symbol(new CDimensionSymbol(kind, {0, 0}, second));
        symbol->SetAnchor(anchor);
        symbol->SetLabel(text);
        symbol->SetOrientation(LABEL_UPRIGHT);
        symbol->SetHorizontalMode(LABEL_AT_ANCHOR);
        symbol->SetVerticalMode(LABEL_ABOVE);
        // The value comes from the symbol's own Measure, so the symbol has to have its points
        // before the text can get it. The label is then handed over again, because its text has
        // changed since the first SetLabel.
        text->SetValue(symbol->Measure());
        symbol->SetLabel(text);
        return symbol;
    }

    // Takes the symbol apart and keeps the end points of its lines in the order of the pieces,
    // which the tests rely on: the two extension lines first, then what runs between them. A piece
    // without a shape, such as the text, is passed over. AsLine is used unchecked, so a piece with
    // another kind of shape must not turn up here.
    static std::vector<Line> LinesOf(CDimensionSymbol& symbol)
    {
        std::vector<Line> lines;
        const CRefHandle<CGroupSymbol> group = symbol.Explode();
        for (CSymbol& piece : group->children) {
            if (!piece.GetShape()) continue;
            const CLineShape& line = *piece.GetShape()->AsLine();
            lines.push_back(
                {line.GetStart().x, line.GetStart().y, line.GetEnd().x, line.GetEnd().y});
        }
        return lines;
    }

    // Relies on the text being the last piece, so the symbol needs a label that is shown. The
    // exploded group lives until the end of the return statement, long enough for the string to be
    // copied out of it.
    static std::string TextOf(CDimensionSymbol& symbol)
    {
        return symbol.Explode()->children.GetTail()->symbol->GetTextObject()->GetText();
    }

    const CGreStartCounter engine;
};

TEST_F(DimensionLines, RunBesideWhatTheyMeasure)
{
    // Extension lines start 2540 away from their point and end 3175 beyond the dimension line:
    // with the anchor at y 5000 they run from 2540 to 5000 + 3175 = 8175. If the anchor is nearer
    // than 2540, they start level with it, so 300 gives 300 to 3475. Aligned lines do the same
    // along the diagonal, where 2540 becomes 1796 in x and in y.
    const struct {
        const char* name;
        uint32_t kind;
        POINT anchor, second;
        // The dimension line then becomes two pieces outside the points, each 12700 long by
        // default: 10000 to 22700 and -12700 to 0.
        bool hasOutsideArrows;
        // The extension line of the left point comes first, even if it is the second point, as in
        // "from right to left". An anchor beyond an end adds a line from there to the nearer end.
        // Points one above the other keep a dimension line of no length.
        std::vector<Line> lines;
    } cases[] = {
        {"below",
         ANNOTATION_HORIZONTAL,
         {5000, 5000},
         {10000, 0},
         false,
         {{0, 2540, 0, 8175}, {10000, 2540, 10000, 8175}, {0, 5000, 10000, 5000}}},
        {"nearer than the gap",
         ANNOTATION_HORIZONTAL,
         {5000, 300},
         {10000, 0},
         false,
         {{0, 300, 0, 3475}, {10000, 300, 10000, 3475}, {0, 300, 10000, 300}}},
        {"with its text outside",
         ANNOTATION_HORIZONTAL,
         {-3000, 5000},
         {10000, 0},
         false,
         {{0, 2540, 0, 8175},
          {10000, 2540, 10000, 8175},
          {-3000, 5000, 0, 5000},
          {0, 5000, 10000, 5000}}},
        {"with arrowheads outside",
         ANNOTATION_HORIZONTAL,
         {5000, 5000},
         {10000, 0},
         true,
         {{0, 2540, 0, 8175},
          {10000, 2540, 10000, 8175},
          {10000, 5000, 22700, 5000},
          {-12700, 5000, 0, 5000}}},
        {"of points one above the other",
         ANNOTATION_HORIZONTAL,
         {0, 9000},
         {0, 3000},
         false,
         {{0, 2540, 0, 12175}, {0, 5540, 0, 12175}, {0, 9000, 0, 9000}}},
        {"from right to left",
         ANNOTATION_HORIZONTAL,
         {-9000, -5000},
         {-8000, 1000},
         false,
         {{-8000, -1540, -8000, -8175},
          {0, -2540, 0, -8175},
          {-9000, -5000, -8000, -5000},
          {-8000, -5000, 0, -5000}}},
        {"on the left",
         ANNOTATION_VERTICAL,
         {-5000, 2000},
         {1000, 4000},
         false,
         {{-2540, 0, -8175, 0}, {-1540, 4000, -8175, 4000}, {-5000, 0, -5000, 4000}}},
        {"aligned",
         ANNOTATION_ALIGNED,
         {0, 20000},
         {10000, 10000},
         false,
         {{-1796, 1796, -12245, 12245}, {8204, 11796, -2245, 22245}, {-10000, 10000, 0, 20000}}},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        const DimensionRef symbol = Make(test.kind, test.anchor, test.second);
        symbol->hasOutsideArrows = test.hasOutsideArrows;
        const std::vector<Line> lines = LinesOf(*symbol);
        // The counts must agree before the loop indexes both lists. A mismatch ends the whole
        // test, so later cases are not tried.
        ASSERT_EQ(lines.size(), test.lines.size());
        for (size_t i = 0; i < lines.size(); ++i) {
            for (size_t k = 0; k < lines[i].size(); ++k)
                EXPECT_NEAR(lines[i][k], test.lines[i][k], 2) << i << ' ' << k;
        }
    }
}

// In every direction the halves with their arrowheads are as long as they should be, and a line
// that runs from point to point stands alone.
TEST_F(DimensionLines, KeepTheirTextInPlaceWhenItsValueIsSetAnew)
{
    const DimensionRef symbol = Make(ANNOTATION_HORIZONTAL, {5000, 5000});
    symbol->SetHorizontalMode(LABEL_AT_END);
    symbol->SetVerticalMode(LABEL_BELOW);
    // A fresh text has none of the settings Make gave to the first one, so the alignment and fit
    // checked below must come from the symbol's modes: its end gives right alignment, and below
    // gives a fit below.
    const CRefHandle<CDimensionText> text(new CDimensionText(SymNewText().Get()));
    text->SetValue(12700);
    symbol->SetLabel(text);
    // The handle has to stay in a variable, because words refers to a text that belongs to these
    // pieces.
    const CRefHandle<CGroupSymbol> pieces = symbol->Explode();
    const CTextObject& words = *pieces->children.GetTail()->symbol->GetTextObject();
    EXPECT_EQ(words.GetAlignment(), TEXTALIGN_RIGHT);
    EXPECT_EQ(words.GetFitMode(), TEXTFIT_BELOW);
}

TEST_F(DimensionLines, AreWholeWhereRoundingMovesTheirText)
{
    constexpr int32_t outside = 5000, longest = 50; // the text may stand so far past its end
    const auto lengthOf = [](const Line& line) {
        return GeoPointDistance({line[0], line[1]}, {line[2], line[3]});
    };
    for (int degrees = 0; degrees < 360; degrees += 7) {
        SCOPED_TRACE(degrees);
        const double angle = degrees * M_PI / 180, c = std::cos(angle), s = std::sin(angle);
        // Gives a point by its distance along the measured line and square to it, turned by the
        // angle and rounded to whole units. At 90 degrees at(30011, 7001) is {-7001, 30011}. In
        // slanting directions rounding moves the point a little, so an anchor meant to be level
        // with the end may land just past it.
        const auto at = [&](double along, double beside) {
            return POINT{GeoRound(along * c - beside * s), GeoRound(along * s + beside * c)};
        };
        for (const int32_t place : {LABEL_AT_ANCHOR, LABEL_AT_START, LABEL_AT_END}) {
            const DimensionRef symbol = Make(ANNOTATION_ALIGNED, at(30011, 7001), at(30011, 0));
            symbol->SetHorizontalMode(place);
            // Two extension lines and the dimension line. A fourth would mean that rounding alone
            // had made the anchor count as beyond the end.
            EXPECT_EQ(LinesOf(*symbol).size(), 3u);
            symbol->hasOutsideArrows = true;
            symbol->outsideLength = outside;
            const std::vector<Line> lines = LinesOf(*symbol);
            ASSERT_EQ(lines.size(), 4u);
            // Pieces 2 and 3 are the halves outside the points, after the two extension lines.
            EXPECT_NEAR(lengthOf(lines[2]), outside, longest);
            EXPECT_NEAR(lengthOf(lines[3]), outside, longest);
        }
        // With the anchor on the measured line itself the extension lines would have no length, so
        // they are left out.
        EXPECT_EQ(LinesOf(*Make(ANNOTATION_ALIGNED, at(12345, 0), at(30011, 0))).size(), 1u);
        // and to a text beyond an end a line leads there
        EXPECT_EQ(LinesOf(*Make(ANNOTATION_ALIGNED, at(34000, 7001), at(30011, 0))).size(), 4u);
    }
}

TEST_F(DimensionLines, KeepTheirSizesInTransformedGroups)
{
    const DimensionRef symbol = Make(ANNOTATION_HORIZONTAL, {5000, 5000});
    // Without the label the bounds depend on the lines alone and not on the size of any letters.
    symbol->isLabelShown = false;
    EXPECT_EQ(symbol->Measure(), 10000);
    const RECT box = symbol->GetBounds();
    EXPECT_NEAR(box.bottom, 8175, 1);
    CGroupSymbol group;
    group.children.AddTail(symbol.Get());
    // Doubling moves the points and the anchor, but not the gap or the overhang. The top therefore
    // stays at 2540 instead of 5080, and the bottom is 2 x 5000 + 3175 = 13175 instead of 16350.
    group.Scale({0, 0}, 2, 2);
    EXPECT_NEAR(group.GetBounds().right, 20000, 1);
    EXPECT_NEAR(group.GetBounds().top, 2540, 1);
    EXPECT_NEAR(group.GetBounds().bottom, 13175, 1);
    // The group holds this very symbol, not a clone, and yet scaling the group must leave it as it
    // was for whoever else holds it.
    EXPECT_EQ(symbol->GetBounds(), box);
}

TEST_F(DimensionLines, ComeBackFromFiles)
{
    const DimensionRef symbol = Make(ANNOTATION_ALIGNED, {0, 20000}, {10000, 10000});
    symbol->hasOutsideArrows = true;
    symbol->ChangeProperties().SetText(PROPID_NAME, "Wall");
    const std::string text = TextOf(*symbol);
    EXPECT_TRUE(text.ends_with(" wide") && text.size() > 6) << text;
    CSymbolList list; // with a second one that shares the label
    list.AddTail(symbol.Get());
    list.AddTail(symbol->CloneSymbol().Get());

    // The cast to a reference throws if a symbol came back as another type, such as a plain group.
    // Lines are compared exactly here, so no coordinate may change by even one unit on its way
    // through a file.
    const auto expectSame = [&](const CSymbolList& read) {
        ASSERT_EQ(read.GetCount(), 2u);
        for (CSymbol& one : read) {
            auto& dimension = dynamic_cast<CDimensionSymbol&>(one);
            EXPECT_EQ(LinesOf(dimension), LinesOf(*symbol));
            EXPECT_EQ(TextOf(dimension), text);
        }
    };
    for (const uint16_t version : {0x300, 0x400, 0x500, 0x510}) {
        SCOPED_TRACE(version);
        RecordFile file(WriteRecordFile(
            version, [&](CRecordStream& stream) { return list.WriteRecord(stream); }));
        // A new list for each version, so that the count of 2 can't include symbols from an
        // earlier round.
        CSymbolList read;
        EXPECT_TRUE(read.ReadRecord(file.stream));
        expectSame(read);
    }
    const ChunkMemory chunk([&](CChunkStream& stream) { return list.WriteChunk(stream); });
    CSymbolList read;
    // The tag stands before the list and is read by the caller, so it has to be taken from the
    // stream and checked before ReadChunk goes on behind it.
    EXPECT_TRUE(chunk.ReadBack([&](CChunkStream& stream) {
        uint32_t tag = 0;
        return stream.ReadValue(tag) && tag == SYMCHUNK_LIST && read.ReadChunk(stream);
    }));
    expectSame(read);
}

} // namespace
