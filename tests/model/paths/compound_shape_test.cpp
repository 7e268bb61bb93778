// Compound paths: one path of many symbols, which others may share.
#include "model/paths/compound_shape.h"

#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/stroked_line.h"
#include "geometry/points/rectangles.h"
#include "model/shapes/path_device.h"
#include "model/shapes/rect_shape.h"
#include "model/shapes/stored_shapes.h"
#include "model/symbols/shape_symbol.h"

namespace
{
// Builds a path of two rectangles, the smaller one moved into place by its symbol, and checks how
// it draws, measures, compares, copies and moves itself. The fixture joins a device that notes its
// calls as text, a context that draws into it, and the path. So a drawing is checked by comparing
// strings, and a move by reading the transforms of the member symbols.
const CGreStartCounter engine;

class CompoundPath : public testing::Test
{
protected:
    CompoundPath()
    {
        context.AttachDevice(device);
        context.SetFillStyle(&green, false);
        // The rectangle itself stays at the origin; its symbol's move puts it at 20,30 to 30,40,
        // so the results show whether member transforms were applied.
        const CSymbolRef inner(new CShapeSymbol(new CRectShape({0, 0, 10, 10})));
        inner->MoveBy({20, 30});
        path.members.AddTail(new CShapeSymbol(new CRectShape({0, 0, 100, 100})));
        path.members.AddTail(inner.Get());
    }

    CPathDevice* device = new CPathDevice;
    CRenderContext context{RC_DC};
    CSolidFill green{GreGreen};
    CCompoundShape path{true};
};
} // namespace

TEST_F(CompoundPath, DrawsItsMembersAsOne)
{
    static int asked;
    // Being static, the counter needs no capture in the callback, but it keeps its value between
    // runs, hence the reset.
    asked = 0;
    context.abortCallback = [](CRenderContext&) { return ++asked < 0; };
    EXPECT_TRUE(path.Render(context, 0));
    EXPECT_EQ(device->calls, "(closed path closed rect 0,0 100,100 closed rect 20,30 30,40)");
    EXPECT_EQ(asked, 0); // half a path is none
    EXPECT_NE(context.abortCallback, nullptr);

    SHAPELIST outline;
    EXPECT_TRUE(path.AppendToShapeList(outline, false, 1));
    ASSERT_EQ(outline.shapes.size(), 2u);
    EXPECT_EQ(GeoPointsBounds(outline.shapes[1].points), (RECT{20, 30, 30, 40}));
    RECT bounds;
    path.GetBounds(context, bounds, 0, 0);
    EXPECT_EQ(bounds, (RECT{0, 0, 100, 100}));
    CStrokedLine wide; // it lies around the whole path
    wide.penSize = {10, 10};
    context.SetLineStyle(&wide, false);
    path.GetBounds(context, bounds, 0, 0);
    // Half of the pen lies outside: 10 / 2 = 5 around 0,0 100,100.
    EXPECT_EQ(bounds, (RECT{-5, -5, 105, 105}));

    CCompoundShape nothing;
    EXPECT_TRUE(nothing.Render(context, 0));
    EXPECT_EQ(nothing.GetNodeCount(), 0u);
}

TEST_F(CompoundPath, IsEqualByItsOutlinesAlone)
{
    const auto make = [](int members, const CLineStyle& line) {
        CCompoundShape path;
        for (int i = 0; i < members; ++i) {
            path.members.AddTail(new CShapeSymbol(new CRectShape({0, 0, 10, 10})));
            path.members.GetTail()->symbol->SetLineStyle(&line, 0);
        }
        return path;
    };
    // The lines differ here but the rectangles don't. One more member does count, even in the same
    // place.
    EXPECT_TRUE(make(2, *GreNoLine).IsEqual(make(2, CStrokedLine())));
    EXPECT_FALSE(make(2, *GreNoLine).IsEqual(make(3, *GreNoLine)));
}

TEST_F(CompoundPath, MovesOnlyItsOwnMembers)
{
    const CShapeRef copy(path.CloneShape());
    EXPECT_TRUE(path.IsEqual(*copy));
    // A copy that shared its member symbols would drag the original along: 20,30 plus 10,20 has to
    // be 30,50 in the copy alone.
    copy->Offset({10, 20});
    const auto place = [](const CShape& shape, bool second) {
        const auto* node = static_cast<const CCompoundShape&>(shape).members.GetHead();
        const XFORMENTRY& entry = (second ? node->next : node)->symbol->GetTransform();
        return POINT{int32_t(entry.tx), int32_t(entry.ty)};
    };
    EXPECT_EQ(place(path, true), (POINT{20, 30}));
    EXPECT_EQ(place(*copy, true), (POINT{30, 50}));
    // Scaling reaches the offsets too: 10,20 becomes 20,40 and 30,50 becomes 60,100.
    copy->Transform(AFFINEMATRIX(2, 0, 0, 2, 0, 0));
    EXPECT_EQ(place(*copy, false), (POINT{20, 40}));
    EXPECT_EQ(place(*copy, true), (POINT{60, 100}));
}
