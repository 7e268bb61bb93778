// Envelopes bend what lies in them. A change of the whole symbol acts on what they have bent.
#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "geometry/transforms/mesh_list.h"
#include "geometry/transforms/transform_stack.h"
#include "model/annotations/dimension_symbol.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/group_symbol.h"
#include "model/symbols/shape_symbol.h"
#include "platform/canvas.h"
#include "styles/gradients/gradient_fill.h"

#include <gtest/gtest.h>

#include <array>
#include <functional>

namespace
{

// Draws symbols onto a canvas and compares the pictures as text, to show that moves, turns, slants
// and scalings act on what the envelopes have already bent. At 100 units to a pixel, the 150 by
// 150 pixels show 0 to 15000 in x and y. A symbol that bears the envelopes itself is compared with
// a group around an equal member, where the same change comes to the group instead. The last test
// draws nothing and warps single points through a mesh.
std::string Draw(CSymbol& symbol)
{
    constexpr double kPixel = 100;
    const Canvas canvas(150, 150);
    CDCRenderContext context(canvas.dc);
    context.SetDeviceMatrix({1 / kPixel, 0, 0, 1 / kPixel, 0, 0});
    EXPECT_TRUE(symbol.Draw(context, 0));
    return canvas.Picture();
}

CSymbolRef MakeSquare()
{
    const CSymbolRef square = MakeRef<CShapeSymbol>(new CRectShape({0, 0, 4000, 4000}, 0));
    // Both stops lie at 50, which gives a hard edge between red and blue. A turn that lays the
    // square's outline onto itself still changes the picture.
    const CGradientFill halves({.start = GreRed,
                                .end = GreBlue,
                                .stops = {{GreRed, 50}, {GreBlue, 50}}}); // which turn with it
    square->SetFillStyle(&halves, 0);
    return square;
}

// Envelopes don't bend it.
CSymbolRef MakeDimensionLine()
{
    const CRefHandle<CDimensionSymbol> line(
        new CDimensionSymbol(ANNOTATION_ALIGNED, {0, 4000}, {4000, 4000}));
    line->SetAnchor({2000, 5000});
    return line;
}

// The first envelope bends the symbol, the second moves it on.
XFORMENTRY MakeEnvelopes(const AFFINEMATRIX& matrix)
{
    XFORMENTRY transform(matrix);
    MESHWARP mesh;
    MeshInit(mesh, {0, 0, 5000, 5000}, 1, 1, false);
    // One cell has four grid points, and the last is the corner at (5000, 5000). It is pulled out
    // by 2000 in x and 1000 in y, which is no affine change, so a matrix alone couldn't stand in
    // for it.
    mesh.grid.back() = {7000, 6000};
    MeshListAppend(transform.meshes, mesh);
    // MeshListAppend has to be done with `mesh` before it is filled anew here. This grid reaches
    // to 8192 and so has room for the 7000 by 6000 that the first envelope can fill.
    MeshInit(mesh, {0, 0, 8192, 8192}, 8, 8, false);
    MeshTransformGrid(mesh, {1, 0, 0, 1, 1000, 500});
    MeshListAppend(transform.meshes, mesh);
    return transform;
}

CSymbolRef MakeGroup(const CSymbolRef& member, const XFORMENTRY& transform = {})
{
    const CRefHandle<CGroupSymbol> group(new CGroupSymbol);
    // The list has to hold a reference of its own, since callers pass temporaries that are gone
    // after the call.
    group->children.AddTail(member.Get());
    group->SetTransform(transform);
    return group;
}

TEST(Envelope, KeepsItsShapeWhenItsSymbolMovesAndTurns)
{
    const CGreStartCounter engine;
    const std::pair<const char*, std::function<void(CSymbol&)>> changes[] = {
        {"move", [](CSymbol& symbol) { symbol.MoveBy({3000, 2000}); }},
        {"exact move", [](CSymbol& symbol) { symbol.MoveByExact({3000, 2000}); }},
        {"turn", [](CSymbol& symbol) { symbol.Rotate({5000, 5000}, 300); }},
        {"slant", [](CSymbol& symbol) { symbol.Shear({5000, 5000}, 200, true); }},
        {"mirror", [](CSymbol& symbol) { symbol.Scale({5000, 5000}, -1, 1.5); }},
        {"several", [](CSymbol& symbol) {
             // The order matters: a turn followed by an uneven scaling gives another matrix than
             // the two the other way round.
             symbol.Rotate({5000, 5000}, 900);
             symbol.Scale({5000, 5000}, 0.5, 2);
             symbol.MoveBy({-500, 2000});
         }}};
    for (const auto make : {MakeSquare, MakeDimensionLine}) {
        for (const AFFINEMATRIX& matrix : {AFFINEMATRIX(), AFFINEMATRIX(0.5, 0, 0.2, 1, 500, 0)}) {
            const XFORMENTRY envelopes = MakeEnvelopes(matrix);
            for (const auto& [name, change] : changes) {
                SCOPED_TRACE(name);
                // Three equal symbols: one bears the envelopes itself, one lies in a group, and
                // one gets the transform that went through its stored form.
                const CSymbolRef symbol = make(), member = make(), stored = make();
                symbol->SetTransform(envelopes);
                member->SetTransform(envelopes);
                const CSymbolRef around = MakeGroup(member);
                const std::string unchanged = Draw(*symbol);
                const AFFINEMATRIX noted = symbol->GetMatrix();
                change(*symbol);
                change(*around);
                const std::string changed = Draw(*symbol);
                // Without this, two pictures that both ignored the change would pass as equal.
                EXPECT_NE(changed, unchanged);
                EXPECT_EQ(changed, Draw(*around));

                XFORMENTRY kept = XformEntryToStored(symbol->GetTransform());
                XformEntryFromStored(kept);
                stored->SetTransform(kept);
                EXPECT_EQ(Draw(*stored), changed);

                symbol->Scale({}, 0, 1); // nothing is left to see, or so it seems
                // A matrix with a zero factor has no inverse, so the old state can't be computed
                // back from it. The picture returns only if the envelopes outlast the scaling
                // unharmed.
                symbol->SetMatrix(noted);
                EXPECT_EQ(Draw(*symbol), unchanged);
            }
        }
    }

    // What isn't bent moves along with what is.
    const CSymbolRef group = MakeGroup(MakeDimensionLine(), MakeEnvelopes({}));
    // Here the changes reach the envelopes through one more group, and the picture has to be the
    // same.
    const CSymbolRef around = MakeGroup(MakeGroup(MakeDimensionLine(), MakeEnvelopes({})));
    for (CSymbol* const symbol : {group.Get(), around.Get()}) {
        symbol->MoveBy({3000, 2000});
        symbol->Rotate({6000, 6000}, 300);
    }
    EXPECT_EQ(Draw(*group), Draw(*around));
}

// Its lines would meet at (1250, 500), and cross.
TEST(Envelope, KeepsWhatLeavesItsNarrowEndUpright)
{
    MESHWARP mesh;
    MeshInit(mesh, {0, 0, 1000, 1000}, 1, 1, false);
    // Points 1 and 3 are the corners at x = 1000. The left end stays 1000 high, the right one
    // shrinks to 200.
    mesh.grid[1].y = 400;
    mesh.grid[3].y = 600;
    // The edges are y = 0.4x and y = 1000 - 0.4x. Carried on to x = 5000 they would give 2000 and
    // -1000, upside down, so 400 and 600 are kept there. At the wide end they do run on: x = -1000
    // gives -400 and 1400.
    MeshGrow(mesh, {-1000, 0, 5000, 1000});
    std::array corners{POINT{5000, 0}, POINT{5000, 1000}, POINT{-1000, 0}, POINT{-1000, 1000}};
    MeshWarpPoints(mesh, corners, {});
    EXPECT_EQ(corners, (std::array{POINT{5000, 400}, POINT{5000, 600}, POINT{-1000, -400},
                                   POINT{-1000, 1400}}));
}

} // namespace
