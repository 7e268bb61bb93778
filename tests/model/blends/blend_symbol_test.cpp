// Blends as symbols: their steps, how they change, and both file forms.
#include "model/blends/blend_symbol.h"

#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/stroked_line.h"
#include "geometry/transforms/mesh_list.h"
#include "model/paths/poly_curve_shape.h"
#include "model/records/record_file.h"
#include "model/records/symbol_chunk.h"
#include "model/records/symbol_record.h"
#include "model/shapes/ellipse_shape.h"
#include "model/shapes/line_shape.h"
#include "model/shapes/polygon_shape.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/shape_symbol.h"
#include "storage/chunk_memory.h"

namespace
{

using BlendRef = CRefHandle<CBlendSymbol>;

// The symbol takes over the shape, so pass a new one or one that something else holds, too.
// Without a line there is no pen width to allow for when bounds are compared.
CSymbolRef MakeEnd(CShape* shape, const COLORVALUE& color)
{
    const auto symbol = MakeRef<CShapeSymbol>(shape);
    const CSolidFill fill(color);
    symbol->SetFillStyle(&fill, 0);
    symbol->SetLineStyle(GreNoLine, 0);
    return symbol;
}

// The pair names its ends by their index and then the number of steps between them. The default
// ends differ in place, size, kind and colour, so a step that mixes any of these wrongly shows:
// halfway, left is (0 + 4000) / 2 and bottom (1000 + 3000) / 2.
BlendRef MakeBlend(int32_t steps = 3, CShape* endShape = nullptr)
{
    return BlendRef(new CBlendSymbol(
        {MakeEnd(new CRectShape({0, 0, 1000, 1000}), GreRed),
         MakeEnd(endShape ? endShape : new CEllipseShape({4000, 0, 5000, 3000}), GreBlue)},
        {{{0}, {1}, steps}}));
}

// Steps are made when they are needed, so the bounds are asked for first; the list could be empty
// or out of date otherwise. The pointers belong to the blend: don't follow them once it is gone or
// has made its steps anew.
std::vector<CSymbol*> ChildrenOf(CBlendSymbol& blend)
{
    blend.GetBounds();
    std::vector<CSymbol*> children;
    for (CSymbol& child : blend.children)
        children.push_back(&child);
    return children;
}

TEST(BlendSymbol, MakesStepsThatLieEvenlyBetweenItsEnds)
{
    const BlendRef blend = MakeBlend();
    const auto children = ChildrenOf(*blend);
    ASSERT_EQ(children.size(), 5u);
    // The ends are children themselves, not copies, so whoever changes a child at either end
    // changes the end.
    EXPECT_EQ(children[0], blend->ends[0].Get());
    EXPECT_EQ(children[4], blend->ends[1].Get());
    const RECT middle = children[2]->GetGeometryBounds();
    EXPECT_NEAR(middle.left, 2000, 3);
    EXPECT_NEAR(middle.bottom, 2000, 3);
    EXPECT_TRUE(ColorIsEqual(children[2]->GetFillStyle()->GetColor1(), ColorRGB(128, 0, 128)));

    EXPECT_EQ(ChildrenOf(*MakeBlend(0)).size(), 2u);
    // A count this large makes no steps at all; it isn't cut down to some limit.
    EXPECT_EQ(ChildrenOf(*MakeBlend(32768)).size(), 2u); // from a damaged file
}

TEST(BlendSymbol, CopiesBlendByTheirTransforms)
{
    const CSymbolRef first = MakeEnd(new CRectShape({0, 0, 1000, 1000}), GreRed);
    const CSymbolRef second = first->CloneSymbol();
    second->MoveBy({4000, 0});
    const BlendRef blend(new CBlendSymbol({first, second}, {{{0}, {1}, 3}}));
    // The clone shares its shape with the first symbol, so a step can share it as well and differ
    // in its transform alone: a quarter of 4000 is 1000.
    EXPECT_EQ(ChildrenOf(*blend)[1]->GetShape(), first->GetShape());
    EXPECT_EQ(ChildrenOf(*blend)[1]->GetTransform().tx, 1000);

    // Not where an outline begins elsewhere or is followed backwards.
    for (const BLENDPAIR& pair :
         {BLENDPAIR{{0, 2}, {1}, 3}, BLENDPAIR{{0}, {1, 3}, 3}, BLENDPAIR{{0}, {1}, 3, true}}) {
        const BlendRef turned(new CBlendSymbol({first, second}, {pair}));
        ASSERT_EQ(ChildrenOf(*turned).size(), 5u);
        // A shared rectangle couldn't say which point goes where, so these steps get outlines of
        // their own.
        EXPECT_TRUE(ChildrenOf(*turned)[1]->GetShape()->AsPolyCurve());
    }
}

TEST(BlendSymbol, StepsEndWhereOneWouldBeAPoint)
{
    const CSymbolRef line = MakeEnd(new CLineShape({0, 0}, {800, 0}), GreRed);
    // The copy is followed backwards, so the points cross over. At a quarter, 0 moves to 200 and
    // 800 to 600. At one half both are at 400, and neither that step nor the one after it is made,
    // which leaves the two ends and one step.
    const BlendRef blend(new CBlendSymbol({line, line->CloneSymbol()}, {{{0}, {1}, 3, true}}));
    ASSERT_EQ(ChildrenOf(*blend).size(), 3u);
    EXPECT_EQ(ChildrenOf(*blend)[1]->GetGeometryBounds(), (RECT{200, 0, 600, 0}));
}

// But not to those of copies, whatever is attached to them.
TEST(BlendSymbol, StylesGoToTheEnds)
{
    for (const bool isAttached : {false, true}) {
        const BlendRef blend = MakeBlend();
        if (isAttached) blend->ends[1]->AddAttached(MakeRef<CShapeSymbol>().Get());
        // The copy has to be made before the new fill is set, as it must keep the old one.
        const BlendRef copy = CloneRef(*blend);
        const CSolidFill green(GreGreen);
        blend->SetFillStyle(&green, 0);
        for (const CSymbol* const child : ChildrenOf(*blend))
            EXPECT_TRUE(ColorIsEqual(child->GetFillStyle()->GetColor1(), GreGreen));
        EXPECT_TRUE(ColorIsEqual(blend->GetFillStyle()->GetColor1(), GreGreen));
        // Where the ends differ, the blend answers with the fill of its last one, which is blue.
        EXPECT_TRUE(ColorIsEqual(copy->GetFillStyle()->GetColor1(), GreBlue));
        EXPECT_EQ(ChildrenOf(*copy)[4], copy->ends[1].Get());
    }
}

TEST(BlendSymbol, StepsFollowAnEndThatChanges)
{
    const BlendRef blend = MakeBlend(1);
    // Makes the steps once, so that there are old ones to replace.
    ChildrenOf(*blend);
    const CSolidFill green(GreGreen);
    blend->ends[1]->SetFillStyle(&green, 0);
    blend->ends[1]->MoveBy({4000, 0});
    // The ends were changed directly and not through the blend, so it has to be told.
    blend->Changed();
    CSymbol* const step = ChildrenOf(*blend)[1];
    EXPECT_TRUE(ColorIsEqual(step->GetFillStyle()->GetColor1(), ColorRGB(128, 128, 0)));
    EXPECT_NEAR(step->GetBounds().left, 4000, 9);
}

TEST(BlendSymbol, EndsKeepTheirLinesInANewColour)
{
    const BlendRef blend = MakeBlend();
    CStrokedLine wide;
    wide.penSize = {100, 100};
    blend->ends[0]->SetLineStyle(&wide, 0); // and the last one has none to be seen
    // Just the colour is new: the wide line stays a stroked one, and an end without a line doesn't
    // get one.
    EXPECT_TRUE(blend->SetLineColor(GreGreen, 0));
    EXPECT_EQ(blend->ends[0]->GetLineStyle()->kind, LINE_STROKED);
    EXPECT_TRUE(ColorIsEqual(blend->ends[0]->GetLineStyle()->GetColor1(), GreGreen));
    EXPECT_EQ(blend->ends[1]->GetLineStyle()->kind, LINE_NONE);
}

TEST(BlendSymbol, PairsFollowEndsThatChangePlaces)
{
    const BlendRef blend = MakeBlend(1);
    blend->ends.push_back(MakeEnd(new CRectShape({0, 9000, 10, 9010}), GreGreen));
    // The end in the middle belongs to both pairs and is listed twice: 3 children for the first
    // pair and 4 for the second.
    const BlendRef row(new CBlendSymbol(blend->ends, {{{0}, {1}, 1}, {{1}, {2}, 2}}));
    ASSERT_EQ(ChildrenOf(*row).size(), 7u);
    std::swap(row->ends[0], row->ends[2]);
    // The swap goes straight to the vector. Setting a style afterwards makes the blend look at its
    // ends again; the pair of 0 and 1 now joins 1 and 2, and the pair of 1 and 2 joins 0 and 1.
    row->SetLineStyle(GreNoLine, 0);
    const auto children = ChildrenOf(*row); // each pair as before, from the earlier end on
    ASSERT_EQ(children.size(), 7u);
    EXPECT_EQ(children[0], row->ends[1].Get());
    EXPECT_EQ(children[2], row->ends[2].Get());
    EXPECT_EQ(children[3], row->ends[0].Get());
    EXPECT_EQ(children[6], row->ends[1].Get());

    // Pairs that no longer fit keep what they made.
    blend->SetLineStyle(GreNoLine, 0);
    // This blend got a third end after it was made and was never asked for its children before, so
    // what it keeps is nothing.
    EXPECT_TRUE(ChildrenOf(*blend).empty());
}

// ---- file forms ----

CSymbolRef SaveAndLoad(CSymbol& symbol, uint16_t version)
{
    RecordFile file(WriteRecordFile(
        version, [&](CRecordStream& stream) { return symbol.WriteRecord(stream); }));
    CSymbolRef read;
    // A fatal check can't be used in a function that returns a value, so a failed read still
    // returns, and the caller has to check the symbol.
    EXPECT_TRUE(SymCreateFromRecord(file.stream, read));
    return read;
}

TEST(BlendSymbol, NewerFilesHoldItsEndsAndOlderOnesItsChildren)
{
    const BlendRef blend = MakeBlend();
    blend->MoveBy({50, 0});
    const RECT bounds = blend->GetBounds();
    for (const uint16_t version : {0x300, 0x400, 0x500, 0x510}) {
        SCOPED_TRACE(version);
        const CSymbolRef read = SaveAndLoad(*blend, version);
        ASSERT_TRUE(read);
        EXPECT_EQ(read->GetType(), version < 0x500 ? SYMTYPE_GROUP : SYMTYPE_BLEND);
        // Asking for the bounds also makes the steps of a blend that was just read, so it has to
        // come before its children are counted.
        EXPECT_EQ(read->GetBounds(), bounds);
        const auto& children = static_cast<CGroupSymbol&>(*read).children;
        ASSERT_EQ(children.GetCount(), 5u);
        EXPECT_TRUE(children.GetHead()->next->symbol->GetShape()->AsPolyCurve());
    }

    const ChunkMemory chunk([&](CChunkStream& stream) { return blend->WriteChunk(stream); }, 0x200);
    CSymbolList list;
    // The tag comes before the symbol and has to be read first. The handle ends with the function,
    // so the list carries the symbol out.
    EXPECT_TRUE(chunk.ReadBack([&](CChunkStream& stream) {
        uint32_t tag = 0;
        CSymbolRef read;
        if (!stream.ReadValue(tag) || !SymReadSymbolChunk(stream, read)) return false;
        list.AddTail(read.Get());
        return true;
    }));
    ASSERT_EQ(list.GetCount(), 1u);
    EXPECT_EQ(list.GetHead()->symbol->GetType(), SYMTYPE_GROUP);
    EXPECT_EQ(list.GetHead()->symbol->GetBounds(), bounds);
}

// However often it is drawn and changed in between, and when a file holds it as a group.
TEST(BlendSymbol, ItsMatrixIsItsPlace)
{
    const BlendRef blend = MakeBlend();
    const RECT bounds = blend->GetBounds();
    const AFFINEMATRIX noted = blend->GetMatrix(), dragged(1, 0, 0, 1, 700, 0);
    // The second round shows that the matrix is set and not added, as 700 stays 700, and that it
    // outlives the steps being made anew after a change of style.
    for (int i = 0; i < 2; ++i) {
        blend->SetMatrix(dragged);
        EXPECT_EQ(blend->GetBounds().right, bounds.right + 700);
        blend->SetLineStyle(GreNoLine, 0);
        EXPECT_EQ(blend->GetBounds().right, bounds.right + 700);
        EXPECT_EQ(blend->GetMatrix().tx, 700);
    }
    // Both symbols exist before the loop begins, so the group was saved while the blend was still
    // moved by 700.
    for (const CSymbolRef& symbol : {CSymbolRef(blend), SaveAndLoad(*blend, 0x400)}) {
        symbol->SetMatrix(noted);
        EXPECT_EQ(symbol->GetBounds(), bounds);
    }
}

// The steps are straight ways between bent ends.
TEST(BlendSymbol, EnvelopesBendItsEnds)
{
    const BlendRef blend = MakeBlend(1);
    XFORMENTRY envelope;
    MeshInit(MeshListGetAt(envelope.meshes, 0), {0, 0, 5000, 3000}, 2, 1, false);
    // The envelope peaks at x = 2500, between the ends. At 1000 and 4000 the edge is raised by
    // 9000 * 1000 / 2500 = 3600, so the bent ends reach no higher than that and neither does a
    // step between them. A step bent by itself would come close to -9000.
    envelope.meshes.meshes[0].grid[1].y = -9000; // the middle of the upper edge
    blend->SetTransform(envelope);
    EXPECT_GT(ChildrenOf(*blend)[1]->GetBounds().top, -4500);
    // The ends have taken the envelope over. Kept here as well, it would bend them twice.
    EXPECT_TRUE(blend->HasIdentityTransform());
}

TEST(BlendSymbol, GroupsOfItsChildrenAreUpToDate)
{
    const BlendRef blend = MakeBlend();
    blend->GetBounds();
    const CSolidFill green(GreGreen);
    blend->SetFillStyle(&green, 0);
    // Nothing asks for the bounds between the new fill and this, so writing has to bring the steps
    // up to date itself.
    const CSymbolRef read = SaveAndLoad(*blend, 0x300);
    for (const CSymbol& child : static_cast<CGroupSymbol&>(*read).children)
        EXPECT_TRUE(ColorIsEqual(child.GetFillStyle()->GetColor1(), GreGreen));
    // Children without a style of their own inherit the same one.
    EXPECT_TRUE(ColorIsEqual(read->GetFillStyle()->GetColor1(), GreGreen));
}

TEST(BlendSymbol, LostEndsKeepTheirPlaces)
{
    const BlendRef blend = MakeBlend(1);
    const std::vector<CSymbolRef> ends{blend->ends[0], CSymbolRef(), blend->ends[1]};
    // The first pair leads to the missing end and the last one to ends that don't exist, so
    // neither makes children. The second gives five.
    const BlendRef gap(
        new CBlendSymbol(ends, {{{0}, {1}, 5}, {{0, 0, false}, {2}, 3}, {{7}, {8}}}));
    const CSymbolRef read = SaveAndLoad(*gap, 0x510);
    ASSERT_TRUE(read);
    auto& again = static_cast<CBlendSymbol&>(*read);
    // The missing end is written as an empty group. Left out, it would move the last end from 2 to
    // 1, and the second pair would lead nowhere.
    ASSERT_EQ(again.ends.size(), 3u);
    EXPECT_EQ(again.ends[1]->GetType(), SYMTYPE_GROUP);
    EXPECT_EQ(ChildrenOf(*gap).size(), 1u + 3 + 1);
    EXPECT_EQ(ChildrenOf(again).size(), 1u + 1 + 3 + 1); // with the empty group
}

TEST(BlendSymbol, DamagedFilesMakeNoEndlessSteps)
{
    // The first number marks the step counts in the written bytes, so that they can be found and
    // replaced without knowing the layout. 100 pairs of 32767 steps would be over three million
    // symbols.
    constexpr int32_t sound = 77, damaged = 32767;
    const BlendRef blend = MakeBlend(sound);
    std::vector<BLENDPAIR> pairs(100, {{0, 0, false}, {1, 0, false}, sound});
    const auto newCircle = [] { return new CPolygonShape({450, 450}, {450, 0}, 0, 65535, 0); };
    const BlendRef round(new CBlendSymbol(
        {MakeEnd(newCircle(), GreRed), MakeEnd(newCircle(), GreBlue)}, {{{0}, {1}, sound}}));
    // The second blend has a single pair, so it can't be refused for the number of its pairs.
    const BlendRef endless[] = {MakeRef<CBlendSymbol>(blend->ends, pairs), round};
    for (const BlendRef& symbol : endless) {
        Bytes bytes = WriteRecordFile(
            0x510, [&](CRecordStream& stream) { return symbol->WriteRecord(stream); });
        // Looks at each offset, as the counts needn't be aligned, and stops where fewer bytes than
        // a count are left.
        for (size_t i = 0; i + sizeof sound <= bytes.size(); ++i) {
            if (std::memcmp(&bytes[i], &sound, sizeof sound) == 0)
                std::memcpy(&bytes[i], &damaged, sizeof damaged);
        }
        RecordFile file(bytes);
        CSymbolRef read;
        EXPECT_FALSE(SymCreateFromRecord(file.stream, read));
    }
}

} // namespace
