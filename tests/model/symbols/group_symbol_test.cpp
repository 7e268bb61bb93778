// Groups: whose styles their children wear, what a copy shares, and what a clip leaves of the
// bounds.
#include "engine/picture_device.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/stroked_line.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/box_symbol.h"
#include "model/symbols/group_symbol.h"
#include "model/symbols/shape_symbol.h"

#include <gtest/gtest.h>

namespace
{

// Draws, measures, copies and compares groups, to pin down what they hand to their members and
// what they gather from them. The bits of a group's style mask decide whether its fill or line
// replaces a member's own, while bounds and draw weights are collected from the members upwards.
// Tests that ask for GetBounds hold a Screen, which lends the measuring context while it lives and
// so has to come before the first measurement.
TEST(GroupSymbol, ChildrenWearTheirOwnFillUnlessTheGroupPassesItsOn)
{
    const Screen screen;
    CRenderContext context(RC_DC);
    CGroupSymbol group;
    auto* const child = new CBoxSymbol;
    group.children.AddTail(child);
    const CSolidFill red(GreRed), blue(GreBlue);
    child->SetFillStyle(&blue, 0);
    uint8_t redSeen = 0;
    child->onDraw = [&](CRenderContext& context, uint32_t) {
        // GreBlue has no red in it, so 0 tells of the child's own fill and 255 of the group's.
        redSeen = context.fill->GetColor1().rgb.r;
        return true;
    };
    group.SetFillStyle(&red, 0);
    EXPECT_TRUE(group.Draw(context, 0));
    EXPECT_EQ(redSeen, 0);
    // The fill is the same as before. Only the mask makes the child wear it.
    group.SetFillStyle(&red, 0x30000000);
    EXPECT_TRUE(group.Draw(context, 0));
    EXPECT_EQ(redSeen, 255);
}

TEST(GroupSymbol, MembersAreMeasuredWithTheirPensHoweverTheyAreDrawn)
{
    const Screen screen;
    CStrokedLine wide;
    wide.penSize = {200, 200};
    for (const bool isPassedOn : {false, true}) { // the group's line, in place of the member's own
        CRenderContext context(RC_DC);
        CGroupSymbol group;
        auto* const member = new CShapeSymbol(new CRectShape({0, 0, 1000, 1000}));
        group.children.AddTail(member);
        (isPassedOn ? static_cast<CSymbol&>(group) : *member)
            .SetLineStyle(&wide, isPassedOn ? 0x03000000 : 0);
        // The simple line of this drawing must not find its way into the bounds that are asked for
        // next.
        EXPECT_TRUE(group.Draw(context, DRAW_LINE_SIMPLE));
        // Half of the 200 wide pen lies outside the edge: 0 - 200 / 2 = -100. With the group's
        // line the member has none of its own, and its bounds end at the rectangle.
        EXPECT_EQ(member->GetBounds().left, isPassedOn ? 0 : -100);

        auto* const device = new CPictureDevice(1, 1);
        context.AttachDevice(device);
        context.SetClipRect({-100, 500, -50, 600}); // only the line shows
        // Model point (-90, 500) lands on pixel (0, 0). It lies within the clip and under the pen,
        // but outside the rectangle, so a group that left out members by their bare outline would
        // draw nothing.
        context.SetDeviceMatrix({1, 0, 0, 1, 90, -500});
        EXPECT_TRUE(group.Draw(context, 0));
        EXPECT_EQ(device->rows[0], "#") << isPassedOn;
    }
}

TEST(GroupSymbol, MembersAreMeasuredOnceHoweverDeepTheyLie)
{
    const Screen screen;
    auto* const member = new CBoxSymbol({100, 100, 200, 300});
    CSymbolRef outermost(member);
    // If each level measured its members just twice, 20 levels would make 2^20, about a million,
    // measurements.
    for (int depth = 0; depth < 20; ++depth) {
        const auto group = MakeRef<CGroupSymbol>();
        group->children.AddTail(outermost.Get());
        outermost = group;
    }
    EXPECT_EQ(outermost->GetBounds(), member->box);
    EXPECT_EQ(member->measured, 1);
    outermost->Scale({0, 0}, 2, 3);
    // Each edge is scaled from the origin: 100 and 200 become 200 and 400 in x, 100 and 300 become
    // 300 and 900 in y.
    EXPECT_EQ(outermost->GetBounds(), (RECT{200, 300, 400, 900}));
}

// What a file that names symbols again and again is measured by.
TEST(GroupSymbol, CountsThePointsThatItDraws)
{
    CGroupSymbol group;
    auto* const symbol = new CShapeSymbol(new CRectShape({0, 0, 10, 10}));
    group.children.AddTail(symbol);
    group.children.AddTail(symbol);
    EXPECT_EQ(symbol->GetShape()->GetDrawWeight(), 1u); // four points
    // One for the group and two for each entry of the list. The symbol stands in it twice and
    // counts twice, which makes 5.
    EXPECT_EQ(group.GetDrawWeight(), 1 + 2 * 2u);
}

TEST(GroupSymbol, CopiesShareAllButTexts)
{
    CGroupSymbol group;
    auto* const shape = new CBoxSymbol;
    // A plain box that only bears the type of a text, so it is the type that decides about
    // copying.
    auto* const text = new CBoxSymbol({}, SYMTYPE_TEXT);
    auto* const inner = new CGroupSymbol;
    inner->children.AddTail(text);
    group.children.AddTail(shape);
    group.children.AddTail(inner);
    group.children.AddTail(text);

    const CSymbolRef copy(group.CloneSymbol());
    const auto* node = static_cast<CGroupSymbol&>(*copy).children.GetHead();
    EXPECT_EQ(node->symbol.Get(), shape);
    node = node->next;
    ASSERT_EQ(node->symbol->GetType(), SYMTYPE_GROUP);
    // The inner group has to be copied as well, or its text would still be the original's.
    EXPECT_NE(static_cast<CGroupSymbol&>(*node->symbol).children.GetHead()->symbol.Get(), text);
    EXPECT_NE(node->next->symbol.Get(), text);

    EXPECT_TRUE(group.IsEqual(*copy));
    shape->SetLineStyle(nullptr, STYLEMASK_LINE); // it is in both
    EXPECT_TRUE(group.IsEqual(*copy));
    // The copy has texts of its own, so this change shows in the original alone and the two
    // differ.
    text->SetLineStyle(nullptr, STYLEMASK_LINE);
    EXPECT_FALSE(group.IsEqual(*copy));
}

TEST(GroupSymbol, BoundsEndAtTheClip)
{
    CRenderContext context(RC_DC);
    const struct {
        // The boxes together span (0, 0) to (400, 100), and the move adds 10 in x to them and to
        // the clip. An empty clip cuts nothing. The second clip starts at 50 + 10 = 60 and ends at
        // the boxes' 410. The third only touches them at 410 and leaves a rectangle without width,
        // while the last misses them and leaves kEmptyRect.
        RECT clip, bounds;
    } cases[] = {
        {kEmptyRect, {10, 0, 410, 100}},
        {{50, 50, 1000, 60}, {60, 50, 410, 60}},
        {{400, 0, 500, 10}, {410, 0, 410, 10}},
        {{500, 0, 600, 10}, kEmptyRect},
    };
    for (const auto& [clip, bounds] : cases) {
        CClipGroupSymbol group(clip);
        group.children.AddTail(new CBoxSymbol);
        // An empty box must not stretch the bounds.
        group.children.AddTail(new CBoxSymbol(kEmptyRect));
        group.children.AddTail(new CBoxSymbol({300, 0, 400, 50}));
        group.MoveBy({10, 0});
        RECT out{};
        group.ComputeBounds(context, out, 0);
        EXPECT_EQ(out, bounds);
    }
}

} // namespace
