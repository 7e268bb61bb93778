// Windows paint only the part that has changed: there is what a whole painting would show, whatever
// the clip.
#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "engine/styles/stroked_line.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/mesh_list.h"
#include "model/annotations/callout_symbol.h"
#include "model/annotations/dimension_symbol.h"
#include "model/blends/blend_symbol.h"
#include "model/paths/poly_curve_shape.h"
#include "model/shapes/line_shape.h"
#include "model/shapes/rect_shape.h"
#include "model/symbol_makers.h"
#include "model/symbols/group_symbol.h"
#include "model/symbols/shape_symbol.h"
#include "model/symbols/text_symbol.h"
#include "model/tiles/tiled_fill.h"
#include "platform/canvas.h"
#include "styles/arrowheads/arrowheads.h"
#include "text/object/drawing_text.h"

#include <gtest/gtest.h>

#include <cstring>

namespace
{

using GroupRef = CRefHandle<CGroupSymbol>;

// Draws each group twice on a page of 20000 by 20000 units, once whole and once in squares of 20
// pixels with a clip each, and expects the same picture. The makers build symbols that show
// something outside the bounds they have by themselves, or whose group turns and stretches them; a
// list that went by the wrong bounds would leave a piece out of some square. The engine is a
// member, so it runs before the constructor's body registers the texts and still runs when the
// destructor's body takes back their maker.
class PartialDrawing : public testing::Test
{
protected:
    PartialDrawing() { TxtRegisterTexts(); }
    ~PartialDrawing() override { SymMakers.makeText = nullptr; }

    // In squares of so many pixels, each with a clip of its own.
    static std::string Draw(CGroupSymbol& group, int side, uint32_t drawFlags = 0)
    {
        constexpr int kSide = 200, kPixel = 100;
        const Canvas canvas(kSide, kSide);
        CDCRenderContext context(canvas.dc);
        context.SetDeviceMatrix({1.0 / kPixel, 0, 0, 1.0 / kPixel, 0, 0});
        // A pixel is 100 units, so a side of 200 makes one square of 20000 units, and a side of 20
        // makes 100 squares of 2000. The numbers in the makers are chosen against these edges at
        // multiples of 2000.
        for (int y = 0; y < kSide * kPixel; y += side * kPixel) {
            for (int x = 0; x < kSide * kPixel; x += side * kPixel) {
                const RECT square{x, y, x + side * kPixel, y + side * kPixel};
                context.BeginPath(PATH_FILLED | PATH_OWN_FIGURES, true);
                context.DrawRect(square);
                context.EndPath(false);
                // The rectangle is what a list goes by when it leaves symbols out. It has to be
                // the same square as the path, and EndClip has to follow before the next square
                // sets its own.
                context.SetClipRect(square);
                EXPECT_TRUE(group.Draw(context, drawFlags));
                context.EndClip();
            }
        }
        return canvas.Picture();
    }

    const CGreStartCounter engine;
};

CSymbolRef MakeCallout()
{
    // The letters are 2000 high, while the two points of the callout are only 1000 apart in
    // height.
    const CTextObjectRef words = SymNewText();
    FONTREC font;
    font.height = 2000;
    words->SetFontRecord(&font);
    words->SetText("Here");
    const CRefHandle<CCalloutSymbol> callout(new CCalloutSymbol({0, 0}, {4000, 1000}));
    callout->SetLabel(MakeRef<CLabelText>(words.Get()));
    callout->SetFillStyle(GreBlackFill, 0);
    return callout;
}

// Its anchor, which tells how far the dimension line lies from the points, is outside the bounds.
CSymbolRef MakeDimensionLine()
{
    const CRefHandle<CDimensionSymbol> line(
        new CDimensionSymbol(ANNOTATION_ALIGNED, {0, 0}, {5000, 0}));
    line->SetAnchor({15000, 1000});
    line->SetHorizontalMode(LABEL_CENTRED);
    return line;
}

CSymbolRef MakeMitred(std::span<const POINT> points, bool isClosed, int32_t pen)
{
    CStrokedLine wide;
    wide.penSize = {pen, pen};
    // The kind of join lies above the lowest three bits of the options.
    wide.options = JOIN_MITER << 3;
    const CSymbolRef outline =
        MakeRef<CShapeSymbol>(new CPolyCurveShape(CURVE_PLAIN, points, isClosed));
    outline->SetLineStyle(&wide, 0);
    return outline;
}

CSymbolRef MakeFlatTriangle()
{
    // The tip at the right is sharp: its edges rise 500 over 3000, so half the pen, 400, becomes a
    // mitre of about 2430 beyond the corner. A bound that adds only half the pen would miss most
    // of it.
    constexpr POINT corners[] = {{0, 0}, {3000, 500}, {0, 1000}};
    return MakeMitred(corners, true, 800);
}

TEST_F(PartialDrawing, ShowsWhatKeepsItsSizeInTurnedAndStretchedGroups)
{
    // A quarter turn, a mirror image, a stretch to double width and a fifth of the height, and a
    // turn by 45 degrees that also shrinks to about 0.14. The last two numbers bring the origin
    // towards the middle of the page, so that nothing is lost at its edges for want of room.
    const AFFINEMATRIX places[] = {{0, 1, -1, 0, 10000, 10000},
                                   {-1, 0, 0, 1, 10000, 10000},
                                   {2, 0, 0, 0.2, 5000, 10000},
                                   {0.1, 0.1, -0.1, 0.1, 10000, 10000}};
    const std::pair<const char*, CSymbolRef (*)()> members[] = {
        {"callout", MakeCallout},
        {"dimension line", MakeDimensionLine},
        {"line", MakeFlatTriangle}};
    for (const auto& [name, make] : members) {
        for (const AFFINEMATRIX& place : places) {
            for (const int count : {1, 200}) { // long lists know where their symbols lie
                SCOPED_TRACE(std::string(name) + " " + std::to_string(&place - places));
                const GroupRef group(new CGroupSymbol);
                for (int i = 1; i < count; ++i)
                    group->children.AddTail(new CShapeSymbol);
                // The symbol comes last, after 199 empty ones in the long list. The handle that
                // make returns is gone after this line, so from here on the list's own reference
                // keeps the symbol alive.
                group->children.AddTail(make().Get());
                XFORMENTRY transform;
                // Only the matrix part of the entry is set; its list of meshes stays empty.
                static_cast<AFFINEMATRIX&>(transform) = place;
                group->SetTransform(transform);
                const std::string whole = Draw(*group, 200);
                // Two blank pictures would be equal too, so something must have been painted.
                EXPECT_NE(whole.find('#'), std::string::npos);
                EXPECT_TRUE(Draw(*group, 20) == whole) << count;
            }
        }
    }
}

// ---- what reaches out of the bounds that a symbol has by itself ----

CSymbolRef MakeBox(const RECT& box)
{
    const CSymbolRef symbol = MakeRef<CShapeSymbol>(new CRectShape(box, 0));
    symbol->SetFillStyle(GreBlackFill, 0);
    return symbol;
}

GroupRef MakeGroup(const CSymbolRef& member)
{
    const GroupRef group(new CGroupSymbol);
    group->children.AddTail(member.Get());
    return group;
}

GroupRef MakeGroupThatPassesOnItsLine()
{
    // Half of this pen reaches 750 beyond the box, to 7850 and 12150. The box itself starts at
    // 8600 and ends at 11400, so the squares that end at 8000 and those that begin at 12000 show
    // nothing but the line, which only the group knows of.
    CStrokedLine wide;
    wide.penSize = {1500, 1500};
    const GroupRef group = MakeGroup(MakeBox({8600, 8600, 11400, 11400})); // which has none
    group->SetLineStyle(&wide, STYLEMASK_PASSES_LINE_COLOR);
    return group;
}

GroupRef MakeGroupThatPassesOnItsArrowheads()
{
    // The line lies at y = 9500, in the one row of squares from 8000 to 10000. What a head of this
    // size covers above or below that row is outside the line's own bounds.
    const GroupRef group =
        MakeGroup(MakeRef<CShapeSymbol>(new CLineShape({5000, 9500}, {9500, 9500})));
    CArrowheads heads(0, 1);
    heads.sizing.minSize = 4000;
    group->SetLineEndStyle(&heads, STYLEMASK_LINE_END);
    return group;
}

// So sharp that it is cut off on the page, but not on pixels: there its edges stand farther apart.
GroupRef MakeSharpCorner()
{
    // On the page the edges are 345 apart after a length of 2000. In pixels the heights 100.40,
    // 102.12 and 103.85 round to 100, 102 and 104, which is 4 apart after 20 instead of 3.45, so
    // the corner is blunter there.
    constexpr POINT points[] = {{3000, 10040}, {5000, 10212}, {3000, 10385}};
    return MakeGroup(MakeMitred(points, false, 1000));
}

GroupRef MakeGroupThatPassesOnItsFont()
{
    const CTextObjectRef words = SymNewText();
    // The text has the small font, but is drawn in the group's, which is nine times as high.
    // Bounds taken from the text alone would be far too small.
    FONTREC small, large;
    small.height = 1000;
    large.height = 9000;
    words->SetFontRecord(&small);
    words->SetText("Here");
    const GroupRef group = MakeGroup(MakeRef<CTextSymbol>(words.Get()));
    group->SetFontRecord(&large, STYLEMASK_FONT);
    return group;
}

// In a long list, which finds its symbols by their places. The font may be that of groups around.
GroupRef MakeLeaningLetters(bool inGroups)
{
    const GroupRef group(new CGroupSymbol);
    for (int i = 0; i < 200; ++i)
        group->children.AddTail(new CShapeSymbol);
    FONTREC font;
    font.height = 6000;
    font.flags = FONT_ITALIC;
    std::strcpy(font.face, "Liberation Serif");
    // Six letters, at 1000, 3300, 5600, 7900, 10200 and 12500. The step is 300 more than a square,
    // so they start at 1000, 1300, 1600, 1900, 200 and 500 within theirs, and the slanted ends
    // meet the edges differently.
    for (int32_t x = 1000; x < 14000; x += 2300) { // so that some end before the edge of a part
        const CTextObjectRef words = SymNewText();
        if (!inGroups) words->SetFontRecord(&font);
        words->SetText("f");
        CSymbolRef letter = MakeRef<CTextSymbol>(words.Get());
        if (inGroups) {
            // The text is left without a font of its own, and each letter gets a group that has
            // it. The group is then what is moved and what the list finds.
            letter = MakeGroup(letter);
            letter->SetFontRecord(&font, STYLEMASK_FONT);
        }
        letter->MoveBy({x, x});
        group->children.AddTail(letter.Get());
    }
    return group;
}

GroupRef MakeClippedGroupInAnEnvelope()
{
    const CRefHandle<CClipGroupSymbol> group(new CClipGroupSymbol);
    group->clip = {0, 0, 4000, 4000};
    group->children.AddTail(MakeBox({0, 0, 6000, 6000}).Get());
    MESHWARP mesh;
    MeshInit(mesh, {0, 0, 6000, 6000}, 1, 1, false);
    // The 0.5 slants the square, so the clip inside is no upright rectangle on the page any more.
    MeshTransformGrid(mesh, {1, 0, 0.5, 1, 3000, 3000});
    XFORMENTRY transform;
    MeshListAppend(transform.meshes, mesh);
    group->SetTransform(transform);
    return MakeGroup(group);
}

// Each lies across its cell, and reaches far beyond it.
GroupRef MakeTurnedTiles()
{
    CTiledFill tiles;
    tiles.SetTile(MakeBox({0, 0, 1000, 1000}));
    tiles.layout = TILE_ROWS;
    tiles.placing.scaleX = 800;
    tiles.placing.gapY = 900;
    tiles.placing.angle = 900;
    // The area touches each of the 100 squares, so tiles are cut by clip edges in both directions.
    const CSymbolRef area = MakeBox({1000, 1000, 19000, 19000});
    // Takes the place of the black fill that MakeBox gave.
    area->SetFillStyle(&tiles, 0);
    return MakeGroup(area);
}

GroupRef MakeBlendWithHiddenEnds()
{
    const std::vector<CSymbolRef> ends{MakeBox({3000, 3000, 6000, 6000}),
                                       MakeBox({12000, 3000, 15000, 9000})};
    BLENDPAIR pair;
    // With both ends hidden only the step between them is left. Half way it would lie from 7500 to
    // 10500, where neither end has anything: they stop at 6000 and begin at 12000.
    pair.end.index = 1;
    pair.start.isShown = pair.end.isShown = false;
    pair.steps = 1;
    return MakeGroup(MakeRef<CBlendSymbol>(ends, std::vector{pair}));
}

TEST_F(PartialDrawing, ShowsWhatReachesBeyondItsSymbol)
{
    const struct {
        const char* name;
        GroupRef (*make)();
        uint32_t drawFlags;
    } cases[] = {
        {"line", MakeGroupThatPassesOnItsLine, 0},
        {"arrowheads", MakeGroupThatPassesOnItsArrowheads, 0},
        {"font", MakeGroupThatPassesOnItsFont, 0},
        {"sharp corner", MakeSharpCorner, 0},
        {"leaning letters", [] { return MakeLeaningLetters(false); }, 0},
        {"leaning letters in the font of a group", [] { return MakeLeaningLetters(true); }, 0},
        {"clip", MakeClippedGroupInAnEnvelope, 0},
        {"tiles", MakeTurnedTiles, 0},
        {"blend", MakeBlendWithHiddenEnds, DRAW_WIREFRAME}};
    for (const auto& [name, make, drawFlags] : cases) {
        SCOPED_TRACE(name);
        const std::string whole = Draw(*make(), 200, drawFlags);
        EXPECT_NE(whole.find('#'), std::string::npos);
        // A new group is made for the parts, so they can't profit from anything that the whole
        // drawing found out.
        EXPECT_EQ(Draw(*make(), 20, drawFlags), whole);
    }
}

} // namespace
