// Cached bounds that follow a symbol, and symbols shared until they change.
#include "model/lists/symbol_list.h"
#include "model/symbols/box_symbol.h"

#include <gtest/gtest.h>

namespace
{

// Counts how often a symbol measures itself, to tell bounds that are derived from cached ones from
// bounds that are worked out anew. The first two tests ask for bounds so that something is cached,
// change the symbol and ask again. The others cover a measurement inside another transform,
// references that share a symbol until one of them wants to change it, and what hiding and warping
// do to drawing.
TEST(Symbol, BoundsFollowWithoutBeingMeasured)
{
    const Screen screen;
    const XFORMENTRY tilt(AFFINEMATRIX(1, 0.5, 0, 1, 0, 0));
    // A count of 1 means that the cached box was shifted, 2 that the symbol was measured again.
    // Exact moves are cut to whole units before they are added: -10.7 becomes -10, so the bottom
    // is 90 and not 89. Sums stop at INT32_MAX. A width scaled to 0 can't be regained from the
    // flat box, so that case measures twice.
    const struct {
        const char* name;
        std::function<void(CSymbol&)> change;
        RECT bounds;
        int measured;
    } cases[] = {
        {"move", [](CSymbol& s) { s.MoveBy({10, 20}); }, {10, 20, 110, 120}, 1},
        {"exact move", [](CSymbol& s) { s.MoveToExact({10.7, -10.7}); }, {10, -10, 110, 90}, 1},
        {"scale", [](CSymbol& s) { s.Scale({100, 0}, 2, -1); }, {-100, -100, 100, 0}, 2},
        {"back", [](CSymbol& s) { s.MoveBy({4, 4}), s.ClearTransform(); }, {0, 0, 100, 100}, 1},
        {"flat", [](CSymbol& s) { s.Scale({}, 0, 1), s.ClearTransform(); }, {0, 0, 100, 100}, 2},
        {"turn", [](CSymbol& s) { s.Rotate({}, 2700); }, {-100, 0, 0, 100}, 2},
        {"tilt", [&](CSymbol& s) { s.Transform(tilt); }, {0, 0, 100, 150}, 2},
        {"far", [](CSymbol& s) { s.MoveBy({INT32_MAX, 0}); }, {INT32_MAX, 0, INT32_MAX, 100}, 1},
    };
    for (const auto& test : cases) {
        CBoxSymbol symbol;
        EXPECT_EQ(symbol.GetBounds(), (RECT{0, 0, 100, 100}));
        test.change(symbol);
        EXPECT_EQ(symbol.GetBounds(), test.bounds) << test.name;
        EXPECT_EQ(symbol.measured, test.measured) << test.name;
    }

    // Empty bounds have to stay empty, as shifting them like a real box would give a place to
    // something that has none.
    CBoxSymbol nothing(kEmptyRect);
    nothing.GetBounds();
    nothing.MoveBy({10, 10});
    nothing.Scale({}, 2, 2);
    EXPECT_EQ(nothing.GetBounds(), kEmptyRect);
}

// Both kinds of bounds are kept apart; styles only touch what is drawn.
TEST(Symbol, MeasuresAgainWhatAChangeMadeStale)
{
    const Screen screen;
    CBoxSymbol symbol;
    symbol.GetBounds();
    symbol.GetGeometryBounds();
    EXPECT_EQ(symbol.measured, 2);
    symbol.SetFillStyle(nullptr, STYLEMASK_FILL);
    symbol.GetBounds();
    EXPECT_EQ(symbol.measured, 2);
    symbol.InvalidateBounds();
    symbol.GetGeometryBounds();
    EXPECT_EQ(symbol.measured, 2);
    symbol.GetBounds();
    EXPECT_EQ(symbol.measured, 3);
    // Unlike the fill, a new line style costs two measurements over the next two calls, from 3 to
    // 5.
    symbol.SetLineStyle(nullptr, STYLEMASK_LINE);
    symbol.GetBounds();
    symbol.GetGeometryBounds();
    EXPECT_EQ(symbol.measured, 5);
    EXPECT_EQ(symbol.GetStyleMask(), STYLEMASK_FILL | STYLEMASK_LINE);
}

// A symbol that is measured while another one is must not take over the other's transform.
TEST(Symbol, MeasuresInsideAnotherMeasurement)
{
    Screen screen;
    // If this shift were taken over, the box would come out at 500 to 600.
    const TransformLevel outer(screen.context, AFFINEMATRIX(1, 0, 0, 1, 500, 500));
    CBoxSymbol inner;
    EXPECT_EQ(inner.GetBounds(), (RECT{0, 0, 100, 100}));
}

TEST(Symbol, IsCopiedOnWriteUnlessSymbolsAreAttached)
{
    const CSymbolRef first(new CBoxSymbol);
    CSymbolRef second = first;
    first->ChangeProperties().SetText(PROPID_NAME, "original");
    // The symbol has two references here, so this one gets a copy to move, which takes the name
    // along.
    second.MakeUnique()->MoveBy({5, 5});
    EXPECT_NE(first.Get(), second.Get());
    EXPECT_TRUE(first->HasIdentityTransform());
    std::string name;
    EXPECT_TRUE(second->GetProperties().GetText(PROPID_NAME, name));
    EXPECT_EQ(name, "original");

    first->AddAttached(second.Get());
    first->AddAttached(second.Get());
    EXPECT_EQ(first->GetAttachedCount(), 1u);
    // Attached symbols refer to this very object, so MakeUnique hands it out although it is
    // shared.
    CSymbolRef third = first;
    EXPECT_EQ(third.MakeUnique(), first.Get());
}

TEST(Symbol, HidesAndEstimatesItsCost)
{
    CRenderContext context(RC_DC);
    CBoxSymbol symbol;
    int drawn = 0;
    symbol.onDraw = [&](CRenderContext&, uint32_t) { return ++drawn, false; };
    EXPECT_FALSE(symbol.Draw(context, 0));
    // Hidden symbols report success without reaching onDraw, hence two calls in three draws.
    symbol.SetVisible(false);
    EXPECT_TRUE(symbol.Draw(context, 0));
    EXPECT_FALSE(symbol.Draw(context, DRAW_HIDDEN));
    EXPECT_EQ(drawn, 2);

    XFORMENTRY warp;
    warp.meshes.meshes.emplace_back().grid.resize(4);
    symbol.SetTransform(warp);
    EXPECT_EQ(symbol.GetDrawCost(), 11u);
    CBoxSymbol text({}, SYMTYPE_TEXT);
    text.SetTransform(warp);
    EXPECT_EQ(text.GetDrawCost(), 26u);
}

} // namespace
