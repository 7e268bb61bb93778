// A host looks for symbols, changes them and moves them about.
#include "api/drawing_fixture.h"
#include "api/drawing_lookup.h"
#include "engine/styles/solid_line.h"
#include "engine/styles/stroked_line.h"
#include "model/blends/blend_symbol.h"
#include "model/contents/metafile_picture.h"
#include "model/paths/poly_curve_shape.h"
#include "model/symbols/embedded_symbol.h"
#include "model/symbols/text_symbol.h"
#include "styles/effects/transform_effect.h"
#include "styles/patterns/pattern_fill.h"

namespace
{

// Adds to the host's drawing the three questions that these tests ask most: what lies at a point,
// in which order the symbols of the current layer stand, and whether a symbol paints only where it
// says it is.
class HostSymbols : public HostDrawing
{
protected:
    // The flags are a copy, so what the library writes back into them is lost; a test that wants
    // it calls SymbolFromPoint itself. With a symbol given as the last argument, the search goes
    // on behind that one.
    HSYMBOL Hit(int x, int y, uint32_t flags = 0, HSYMBOL after = nullptr)
    {
        const POINT point{x, y};
        return SymbolFromPoint(drawing, &point, &flags, after);
    }
    // Lists the names from the lowest symbol to the topmost, each followed by a space, with hidden
    // symbols among them. The callback returns 0 to go on, and gets the string as a number since
    // it can capture nothing.
    std::string Order()
    {
        std::string names;
        EnumSymbols(
            drawing,
            [](HSYMBOL symbol, uintptr_t text) -> int32_t {
                std::string name;
                reinterpret_cast<CSymbol*>(symbol)->GetProperties().GetText(PROPID_NAME, name);
                reinterpret_cast<std::string*>(text)->append(name + " ");
                return 0;
            },
            reinterpret_cast<uintptr_t>(&names), WALK_CURRENT_LAYER | WALK_HIDDEN_SYMBOLS);
        return names;
    }
    // Expects white everywhere outside the symbol's rectangle, with 2 pixels to spare on each
    // side. Anything else that paints on the page would fail it too. The first stray pixel ends
    // the check.
    void ExpectPaintedInItsPlace(HSYMBOL symbol) // alone on its page
    {
        constexpr int kMargin = 2;
        RECT box;
        GetSymbolRect(drawing, symbol, &box);
        box = GeoWidenRect(box, kMargin);
        for (int x = 0; x < kWidth; ++x) {
            for (int y = 0; y < kHeight; ++y) {
                const bool isInside =
                    x >= box.left && x < box.right && y >= box.top && y < box.bottom;
                ASSERT_TRUE(isInside || GetPixel(dc, x, y) == kWhite) << x << ' ' << y;
            }
        }
    }
};

TEST_F(HostSymbols, AreFoundWhereTheyAreDrawn)
{
    EXPECT_EQ(Hit(48, 48), Find("red")); // before the first drawing: at actual size
    Draw(DRAWOPTION_OWN_STYLES, VIEW_PERCENTAGE, 50);
    // At half size the red square ends at pixel 48, and a point on that edge still counts as a hit
    // while the next pixel doesn't.
    EXPECT_EQ(Hit(48, 24), Find("red"));
    EXPECT_EQ(Hit(49, 24), nullptr);
    Draw();
    EXPECT_EQ(Hit(240, 48), Find("blue"));
    // Blue lies over green here, so the search that goes on behind blue finds green.
    EXPECT_EQ(Hit(240, 48, 0, Find("blue")), Find("green"));
    EXPECT_EQ(Hit(240, 48, 0, Find("green")), Find("blue")); // and round again
    EXPECT_EQ(Hit(48, 240), nullptr);                        // on another layer

    uint32_t flags = 2;
    const POINT point{48, 240};
    // Called directly because the flags are looked at afterwards. They let the search find a group
    // that the plain one above missed.
    EXPECT_EQ(SymbolFromPoint(drawing, &point, &flags, nullptr), Find("group"));
    EXPECT_EQ(flags, 2u);
    const HSYMBOL child = ChildSymbolFromPoint(drawing, Find("group"), &point, nullptr);
    char name[8];
    EXPECT_EQ(GetSymbolName(drawing, child, name, sizeof name), 1);
    EXPECT_STREQ(name, "left");

    SetInvisibleSymbolFill(drawing, Find("red"), 1);
    EXPECT_EQ(Hit(48, 48), nullptr); // only its line is left
    EXPECT_EQ(Hit(0, 48), Find("red"));
}

// As large as coordinates go, and an answer at once.
TEST_F(HostSymbols, AreFoundWhateverTheirSize)
{
    constexpr int32_t kFar = 2000000000;
    // Worked out in 64 bits, since 2000000000 * 96 is far beyond what 32 bits hold. The square is
    // 4000000000 wide, so its width doesn't fit into 32 bits either.
    constexpr int kFarPixels = int(int64_t(kFar) * kPixelsPerInch / kInch);
    SetCurrentLayer(drawing, 2);
    auto* const vast = NewSymbol(new CRectShape({-kFar, -kFar, kFar, kFar}), kBlue, "vast");
    const auto handle = reinterpret_cast<HSYMBOL>(vast);
    AppendSymbol(drawing, 1, 2, handle);
    Draw(DRAWOPTION_OWN_STYLES | DRAWOPTION_VIEW_ONLY);
    EXPECT_EQ(Hit(300, 300), handle);
    // One pixel inside the lower left corner, and the next point is 100 pixels outside the left
    // edge.
    EXPECT_EQ(Hit(1 - kFarPixels, kFarPixels - 1), handle);
    EXPECT_EQ(Hit(-kFarPixels - 100, 0), nullptr);
    RECT box;
    GetSymbolUnionLogical(drawing, &box, 0);
    EXPECT_EQ(box.right, INT32_MAX);

    SetInvisibleSymbolFill(drawing, handle, 0);
    EXPECT_EQ(Hit(300, 300), nullptr);
    CStrokedLine wide;
    wide.penSize = {INT32_MAX, INT32_MAX};
    vast->SetLineStyle(&wide, 0);
    // Half of the pen, about 1.07 billion, lies inside the edge at 2 billion and so reaches in to
    // about 0.93 billion. The point at 1 billion is on the line, and the one at 0.67 billion is in
    // the empty middle.
    EXPECT_EQ(Hit(kFarPixels / 2, 0), handle);
    EXPECT_EQ(Hit(kFarPixels / 3, 0), nullptr);
    SetSolidSymbolFill(drawing, handle, kBlue, 0);
    // This point was a miss with the thin line. Now the outer half of the pen covers it.
    EXPECT_EQ(Hit(-kFarPixels - 100, 0), handle);
}

TEST_F(HostSymbols, AreFoundInsideMovedGroups)
{
    Draw();
    const HSYMBOL group = Find("group");
    auto* outer = new CGroupSymbol;
    // The outer group takes its member before the page lets go of it, so the member is held all
    // the time.
    outer->children.AddTail(reinterpret_cast<CSymbol*>(group));
    const auto outerHandle = reinterpret_cast<HSYMBOL>(outer);
    EXPECT_EQ(ReplaceSymbol(drawing, 1, 2, group, outerHandle, 0), 1);
    // The point is (240, 240). After a move by 96 pixels the left member covers 96 to 192 and the
    // right one 192 to 288, so the right one is hit. When the outer group moves by as much again,
    // the left one arrives there.
    const POINT offset{kPixelsPerInch, 0}, point{2 * kPixelsPerInch + 48, 240};
    MoveSymbol(drawing, group, &offset);
    EXPECT_EQ(ChildSymbolFromPoint(drawing, outerHandle, &point, nullptr), group);
    char name[8] = "";
    GetSymbolName(drawing, ChildSymbolFromPoint(drawing, group, &point, nullptr), name, 8);
    EXPECT_STREQ(name, "right");
    MoveSymbol(drawing, outerHandle, &offset);
    GetSymbolName(drawing, ChildSymbolFromPoint(drawing, group, &point, nullptr), name, 8);
    EXPECT_STREQ(name, "left");
}

// Pens keep their width in a group that shrinks.
TEST_F(HostSymbols, TellWhereTheyArePaintedInAnyGroup)
{
    const POINT corner{0, 0}, inside{48, 240};
    const HSYMBOL group = Find("group");
    Draw();
    const HSYMBOL left = ChildSymbolFromPoint(drawing, group, &inside, nullptr);
    CStrokedLine wide;
    wide.penSize = {kInch / 4, kInch / 4};
    reinterpret_cast<CSymbol*>(left)->SetLineStyle(&wide, 0);
    // The style was set on the object and not through the library, so the member and then its
    // group are told that what they remember no longer holds.
    reinterpret_cast<CSymbol*>(left)->Changed();
    reinterpret_cast<CSymbol*>(group)->Changed();
    ScaleSymbol(drawing, group, &corner, 0.5, 0.5);
    RECT box;
    GetSymbolRect(drawing, left, &box);
    // Scaled to half, the top goes from 192 to 96 and the right edge from 96 to 48. The pen keeps
    // its quarter inch and adds 12 pixels on each side, for 84 and 60. A pen that shrank too would
    // add only 6.
    EXPECT_EQ(box.top, kPixelsPerInch - kPixelsPerInch / 8);
    EXPECT_EQ(box.right, kPixelsPerInch / 2 + kPixelsPerInch / 8);
}

// The member has no wide pen of its own here: it gets one in turn from the page, the layer and the
// group. Its bounds have to follow at once, as nothing calls Changed() in between.
TEST_F(HostSymbols, TellHowFarTheyReachInTheStylesAroundThem)
{
    const POINT inside{48, 240};
    const HSYMBOL group = Find("group");
    Draw();
    const HSYMBOL left = ChildSymbolFromPoint(drawing, group, &inside, nullptr);
    CStrokedLine wide;
    wide.penSize = {kInch / 4, kInch / 4};
    CPage& page = *ApiGetCurrentPage(drawing);
    // The vector of layers counts from 0, so this is the layer that the library's calls know as 2.
    const std::array<CStyledObject*, 3> around{&page, page.layers[1].get(),
                                               reinterpret_cast<CSymbol*>(group)};
    for (CStyledObject* const object : around) {
        object->SetLineStyle(&wide, STYLEMASK_LINE);
        RECT box, onPage;
        GetSymbolRect(drawing, left, &box);
        // The top edge at 192 and the right edge at 96 each give way by half of the pen, 12
        // pixels, to 180 and 108.
        EXPECT_EQ(box.top, 2 * kPixelsPerInch - kPixelsPerInch / 8);
        EXPECT_EQ(box.right, kPixelsPerInch + kPixelsPerInch / 8);
        GetSymbolRectLogical(drawing, left, &onPage);
        EXPECT_EQ(onPage.right, kInch + kInch / 8);
        // Takes the pen away again, so that the next object in turn is the only one that can widen
        // the line.
        object->SetLineStyle(nullptr, 0);
    }
}

// With a colour of its own, a group passes on only that, and its members have their own pens again.
TEST_F(HostSymbols, TellThatLinesOfTheirMembersAreThinner)
{
    const HSYMBOL group = Find("group");
    auto* const outer = new CGroupSymbol;
    outer->children.AddTail(reinterpret_cast<CSymbol*>(group));
    const auto handle = reinterpret_cast<HSYMBOL>(outer);
    ASSERT_EQ(ReplaceSymbol(drawing, 1, 2, group, handle, 0), 1);
    CStrokedLine wide;
    wide.penSize = {kInch / 4, kInch / 4};
    reinterpret_cast<CSymbol*>(group)->SetLineStyle(&wide, STYLEMASK_LINE);
    // The pen was set on the inner group directly, so the outer one has to be told that its bounds
    // are out of date.
    outer->Changed();
    Draw();
    const POINT inside{48, 240};
    ASSERT_EQ(ChildSymbolFromPoint(drawing, handle, &inside, nullptr), group);
    RECT box;
    GetSymbolRectLogical(drawing, handle, &box);
    // Two members of an inch each, and half of a quarter inch for the pen that the inner group
    // imposes on them.
    EXPECT_EQ(box.right, 2 * kInch + kInch / 8);
    // This goes through the library with only the inner group named, yet the outer group has to
    // forget the wider bounds that it has just told.
    SetSymbolLineColor(drawing, group, kRed, 1);
    GetSymbolRectLogical(drawing, handle, &box);
    EXPECT_EQ(box.right, 2 * kInch);
}

// The corner is cut off on the page, but not on pixels, where its edges stand farther apart.
TEST_F(HostSymbols, TellHowFarSharpCornersReachOnPixels)
{
    // The size of one pixel in units of the page, by which the lambda below turns places given in
    // pixels into points.
    constexpr double kPixel = double(kInch) / kPixelsPerInch;
    constexpr int kTip = 150; // where the edges meet
    const auto at = [](double x, double y) { return POINT{int(x * kPixel), int(y * kPixel)}; };
    // In whole pixels the two ends lie at 50 and 54 instead of 50.4 and 53.85. The gap between
    // them grows from 3.45 to 4, which makes the corner less sharp, enough for its point to be
    // kept.
    const std::array points{at(kTip - 20, 50.4), at(kTip, 52.1), at(kTip - 20, 53.85)};
    CStrokedLine wide;
    wide.penSize = {int(10 * kPixel), int(10 * kPixel)};
    wide.options = JOIN_MITER << 3;
    auto* const corner = NewSymbol(new CPolyCurveShape(CURVE_PLAIN, points, false), kRed, "");
    corner->SetLineStyle(&wide, 0);
    auto* const group = new CGroupSymbol;
    group->children.AddTail(corner);
    const auto handle = reinterpret_cast<HSYMBOL>(group);
    ASSERT_EQ(AppendSymbol(drawing, 1, 1, handle), 1);
    Draw();
    int end = kTip;
    // Walks to the right from where the edges meet for as long as the line is black. Outside the
    // bitmap GetPixel gives an invalid colour, so the walk ends there at the latest.
    while (GetPixel(dc, end, 52) == RGB(0, 0, 0))
        ++end;
    // Half of the pen is only 5 pixels, so black 30 pixels beyond the tip can only come from the
    // pointed corner.
    EXPECT_GT(end, kTip + 30);
    RECT box, onPage;
    GetSymbolRect(drawing, handle, &box);
    EXPECT_NEAR(box.right, end, 2);
    GetSymbolRectLogical(drawing, handle, &onPage); // pages are fitted to that
    // On the page the corner is cut off, so the line stays within 10 pixels of the tip. The two
    // rectangles of one symbol therefore differ by more than their units.
    EXPECT_LT(onPage.right, (kTip + 10) * kPixel);
}

// Also where these lean or hang out of their cells, whatever turns them, and where cells that were
// measured in whole pixels are enlarged.
TEST_F(HostSymbols, TellWhatLettersPaint)
{
    const struct {
        const char *words, *face;
        int32_t height;
        uint16_t flags;
        uint32_t percentage;
    } texts[] = {{"jf", "Liberation Serif", kInch / 2, FONT_ITALIC, 100},
                 {"jf\rjf", "Liberation Serif", kInch / 2, FONT_ITALIC, 100},
                 {"gap", "Liberation Serif", 4000, 0, 800},
                 {"jig", "Liberation Mono", 3300, FONT_UNDERLINE, 800}};
    // This page has no symbols of its own, which the check for stray pixels relies on.
    SetCurrentPage(drawing, 2);
    // Angles are in tenths of a degree, so 900 sets the words upright.
    for (const uint16_t escapement : {0, 900}) {
        for (const auto& [words, face, height, flags, percentage] : texts) {
            SCOPED_TRACE(testing::Message() << escapement << words);
            FONTREC font;
            font.height = height;
            font.escapement = escapement;
            font.flags = flags;
            std::strcpy(font.face, face);
            const CTextObjectRef text = SymNewText();
            text->SetFontRecord(&font);
            text->SetFillStyle(GreBlackFill);
            text->SetLineStyle(GreNoLine);
            text->SetText(words);
            auto* const symbol = new CTextSymbol(text.Get());
            // Makes up for the magnification: at 800 per cent the text is moved by a quarter inch,
            // which is again 2 inches, or 192 pixels, in the picture. That leaves room for letters
            // that stick out to the left or upwards.
            const int32_t place = kInch * 2 * 100 / int32_t(percentage);
            symbol->MoveBy({place, place});
            const auto handle = reinterpret_cast<HSYMBOL>(symbol);
            ASSERT_EQ(AppendSymbol(drawing, 2, 1, handle), 1);
            Draw(DRAWOPTION_OWN_STYLES, VIEW_PERCENTAGE, percentage);
            ExpectPaintedInItsPlace(handle);
            // Leaves the page empty for the next text, whose check would otherwise see this one's
            // letters.
            RemoveSymbol(drawing, 2, 1, handle);
        }
    }
}

// The outline of a picture turns with it.
TEST_F(HostSymbols, TellWhereMetafilePicturesAreOutlined)
{
    constexpr int kSide = 100;
    const RECT box{kInch, kInch, 3 * kInch, 3 * kInch};
    // An empty picture paints nothing, so what the check sees is the outline alone.
    const HMETAFILE empty = CloseMetaFile(CreateMetaFileA(nullptr));
    auto* const map = new CEmbeddedSymbol(new CMetafilePicture(empty, {kSide, kSide}, box));
    const auto handle = reinterpret_cast<HSYMBOL>(map);
    SetCurrentPage(drawing, 2);
    AppendSymbol(drawing, 2, 1, handle);
    // A turn by 30 degrees about its own centre. The corners then reach 1.37 inches from the
    // centre instead of 1, so a rectangle that didn't turn along would leave them outside.
    map->Rotate({2.0 * kInch, 2.0 * kInch}, 300);
    Draw(0);
    ExpectPaintedInItsPlace(handle);
}

// Members are measured and moved in pixels too, and their group goes with them.
TEST_F(HostSymbols, AreMovedWithinTheirGroup)
{
    Draw();
    const HSYMBOL group = Find("group");
    const POINT corner{0, 0}, inside{48, 240}, offset{kPixelsPerInch, 0}, moved{120, 120};
    const HSYMBOL left = ChildSymbolFromPoint(drawing, group, &inside, nullptr);
    ScaleSymbol(drawing, group, &corner, 0.5, 0.5);
    // The offset counts in pixels of the view and not in the group's halved units: the member goes
    // from 0 to 96, not to 48.
    EXPECT_EQ(MoveSymbol(drawing, left, &offset), 1);
    RECT box;
    GetSymbolRect(drawing, left, &box);
    EXPECT_EQ(box.left, kPixelsPerInch);
    EXPECT_EQ(box.right, kPixelsPerInch * 3 / 2);
    GetSymbolRect(drawing, group, &box);
    // The group now starts with the right member, at 48, and ends with the moved one, at 144.
    EXPECT_EQ(box.left, kPixelsPerInch / 2);
    EXPECT_EQ(box.right, kPixelsPerInch * 3 / 2);
    uint32_t flags = HIT_ALL_LAYERS;
    // The point (120, 120) lies outside the group as it was before the move, so it is only found
    // if the group's bounds have grown.
    EXPECT_EQ(SymbolFromPoint(drawing, &moved, &flags, nullptr), group);
}

// What is told is the symbol's own matrix, without that of the group around it. The group is
// scaled unevenly and the member is turned, so a mix of the two would give other values.
TEST_F(HostSymbols, TellTheirOwnTransform)
{
    Draw();
    const HSYMBOL group = Find("group");
    const POINT inside{48, 240}, centre{50, 50};
    const HSYMBOL left = ChildSymbolFromPoint(drawing, group, &inside, nullptr);
    ScaleSymbol(drawing, group, &centre, 0.5, 0.7);
    RotateSymbol(drawing, left, 170, &centre);
    // A copy, because the symbol's matrix is set again below and has to be compared with what it
    // was.
    const AFFINEMATRIX own = reinterpret_cast<CSymbol*>(left)->GetTransform();
    AFFINEMATRIX told;
    EXPECT_EQ(GetTransform(drawing, left, &told), 1);
    EXPECT_EQ(told.b, own.b);
    // Only the shift has a unit and is converted to pixels. The other parts are plain factors and
    // come back exactly.
    EXPECT_NEAR(told.tx, own.tx * kPixelsPerInch / kInch, 1);
    EXPECT_EQ(SetTransform(drawing, left, &told), 1);
    const AFFINEMATRIX& same = reinterpret_cast<CSymbol*>(left)->GetTransform();
    // The shift was told in pixels, yet setting it unchanged must give the very same value in page
    // units. A host that reads a matrix and writes it back must not make the symbol creep.
    EXPECT_EQ(same.tx, own.tx);
    EXPECT_EQ(same.ty, own.ty);
    told.tx += 10;
    EXPECT_EQ(SetTransform(drawing, left, &told), 1);
    EXPECT_EQ(GetTransform(drawing, left, &told), 1);
    EXPECT_NEAR(told.tx, own.tx * kPixelsPerInch / kInch + 10, 1);
}

// An empty group has nothing to measure. It is still a proper symbol, so the calls succeed and
// give an empty rectangle and a tiny picture instead of failing.
TEST_F(HostSymbols, AreNowhereWithoutAnOutline)
{
    auto* const nothing = new CGroupSymbol;
    const auto handle = reinterpret_cast<HSYMBOL>(nothing);
    EXPECT_EQ(AppendSymbol(drawing, 1, 1, handle), 1);
    RECT box;
    EXPECT_EQ(GetSymbolRectLogical(drawing, handle, &box), 1);
    EXPECT_EQ(box, (RECT{0, 0, 0, 0}));
    const HGLOBAL block = DrawPageAsMetafile(drawing, handle);
    const auto* const picture = static_cast<const METAFILEPICT*>(GlobalLock(block));
    ASSERT_NE(picture, nullptr);
    EXPECT_LT(picture->xExt, 100);
    // The picture only refers to the metafile, which freeing the block would leave behind. It has
    // to go while the block is still locked, since its handle is read from there.
    DeleteMetaFile(picture->hMF);
    GlobalUnlock(block);
    GlobalFree(block);
}

TEST_F(HostSymbols, AreCountedAndChecked)
{
    // Three symbols on the first layer and the group on the second. The group counts as one,
    // whatever it holds.
    EXPECT_EQ(GetDrawingSymbolCount(drawing, 0), 4);
    EXPECT_EQ(GetDrawingSymbolCount(drawing, WALK_HIDDEN_LAYERS), 5);
    EXPECT_EQ(GetPageSymbolCount(drawing, 2, 0), 0);
    EXPECT_EQ(GetPageSymbolCount(drawing, 7, 0), 4); // out of range: the current page
    EXPECT_EQ(GetLayerSymbolCount(drawing, 1, 2, 0), 1);
    EXPECT_EQ(GetLayerSymbolCount(drawing, 1, 3, WALK_HIDDEN_LAYERS), 0);
    EXPECT_EQ(GetGroupedSymbolCount(drawing, Find("group"), 0), 2);
    // -1 tells a symbol that is no group from a group without members, which gives 0.
    EXPECT_EQ(GetGroupedSymbolCount(drawing, Find("red"), 0), -1);
    EXPECT_EQ(IsValidSymbol(drawing, Find("unseen")), 1);
    // The address of the test itself: memory that can be read, but is no symbol of this drawing.
    EXPECT_EQ(IsValidSymbol(drawing, reinterpret_cast<HSYMBOL>(this)), 0);
    // Asking about other pages must not turn the drawing to them.
    EXPECT_EQ(GetCurrentPage(drawing), 1);
}

// The callback takes away the symbol that it is called with and also one that is still to come.
// The listing must neither lose its place nor hand out a symbol that is gone.
TEST_F(HostSymbols, MayBeRemovedWhileTheyAreListed)
{
    struct Listing {
        HDRAWING drawing;
        int calls;
    } listing{drawing, 0};
    EnumSymbols(
        drawing,
        [](HSYMBOL symbol, uintptr_t value) -> int32_t {
            auto* listing = reinterpret_cast<Listing*>(value);
            ++listing->calls;
            RemoveSymbol(listing->drawing, 1, 1, symbol);
            // On the second call, for the blue one, there is no green symbol any more, so the
            // lookup finds nothing to remove.
            RemoveSymbol(listing->drawing, 1, 1, SymbolFromName(listing->drawing, "green"));
            return 0;
        },
        reinterpret_cast<uintptr_t>(&listing), WALK_CURRENT_LAYER);
    EXPECT_EQ(listing.calls, 2); // the green one left before its turn
    // The group on the other layer is what remains.
    EXPECT_EQ(GetDrawingSymbolCount(drawing, 0), 1);
}

// As dimension lines of older drawings and their labels are.
TEST_F(HostSymbols, GoThoughTheyAreAttachedToEachOther)
{
    const HSYMBOL line = Find("red"), label = Find("green");
    auto *const one = reinterpret_cast<CSymbol*>(line), *const other =
                                                            reinterpret_cast<CSymbol*>(label);
    one->AddAttached(other);
    other->AddAttached(one);
    // A weak reference sees whether the symbol still exists without keeping it alive.
    const CWeakRef left(one);
    EXPECT_EQ(RemoveSymbol(drawing, 1, 1, line), 1);
    EXPECT_EQ(RemoveSymbol(drawing, 1, 1, label), 1);
    FreeDrawing(drawing);
    // Had the two kept each other alive, the first one would still be there after the drawing has
    // gone.
    EXPECT_EQ(left.Get(), nullptr);
}

TEST_F(HostSymbols, ChangeTheirOrder)
{
    EXPECT_EQ(Order(), "red green blue ");
    // Blue is already at the top, and a step that can't be made is told as 0. The order stays as
    // it was.
    EXPECT_EQ(StepSymbolUp(drawing, Find("blue")), 0);
    EXPECT_EQ(StepSymbolUp(drawing, Find("red")), 1);
    EXPECT_EQ(Order(), "green red blue ");
    EXPECT_EQ(MoveSymbolToTop(drawing, Find("green")), 1);
    EXPECT_EQ(MoveSymbolToBottom(drawing, Find("blue")), 1);
    EXPECT_EQ(Order(), "blue red green ");
    EXPECT_EQ(StepSymbolDown(drawing, Find("green")), 1);
    EXPECT_EQ(Order(), "blue green red ");
    SetSymbolVisibleFlag(drawing, Find("red"), 0);
    // A hidden symbol isn't moved, though Order() goes on listing it.
    EXPECT_EQ(MoveSymbolToBottom(drawing, Find("red")), 0);

    const HSYMBOL copy = CopySymbol(Find("red"));
    SetSymbolName(drawing, copy, "copy");
    // The copy goes in right above "blue" and thus into layer 1, although the call names layer 2.
    EXPECT_EQ(InsertSymbol(drawing, 1, 2, copy, Find("blue")), 1); // the layer of "blue" counts
    EXPECT_EQ(Order(), "blue copy green red ");
    // With no symbol to go by, the number of the layer counts, and there is no layer 9.
    EXPECT_EQ(InsertSymbol(drawing, 1, 9, copy, nullptr), 0);
    EXPECT_EQ(InsertSymbol(drawing, 1, 1, nullptr, nullptr), 0);
    EXPECT_EQ(GetCurrentLayer(drawing), 1);
}

// The two drawings come from the same file but get different properties. The copy has to bring its
// number and its property along, and both must be found through the other drawing.
TEST_F(HostSymbols, TakeTheirPropertiesToOtherDrawings)
{
    const HDRAWING other = LoadDrawing(path.c_str());
    // Gives the other drawing a property that this one lacks, so the two don't know the same names
    // when the copy arrives.
    SetProperty(other, SymbolFromName(other, "green"), "maker", "somebody else");
    SetSymbolID(drawing, Find("red"), 7);
    SetProperty(drawing, Find("red"), "colour", "warm");
    const HSYMBOL copy = CopySymbol(Find("red"));
    EXPECT_EQ(AppendSymbol(other, 1, 1, copy), 1);
    EXPECT_EQ(SymbolFromID(other, 7), copy);
    char text[8] = "";
    EXPECT_EQ(GetProperty(other, copy, "colour", text, sizeof text), 1);
    EXPECT_STREQ(text, "warm");
}

// The host paints all members of a copied group before it shows the copy.
TEST_F(HostSymbols, AreCopiedWithTheirMembers)
{
    // Turns success into 0, which lets the listing go on. A member that can't be filled would end
    // it early.
    const auto paint = [](HSYMBOL member, uintptr_t drawing) -> int32_t {
        return !SetSolidSymbolFill(reinterpret_cast<HDRAWING>(drawing), member, kBlue, 1);
    };
    const HSYMBOL copy = CopySymbol(Find("group"));
    EXPECT_EQ(EnumGroupedSymbol(drawing, copy, paint, reinterpret_cast<uintptr_t>(drawing), 0), 1);
    Draw();
    // The members of the copy were painted, so red here shows that those of the original have
    // stayed as they were.
    EXPECT_EQ(GetPixel(dc, 48, 240), kRed);
    EXPECT_EQ(AppendSymbol(drawing, 1, 2, copy), 1);
    Draw();
    // Added to the same layer, the copy lies over the original and hides it.
    EXPECT_EQ(GetPixel(dc, 48, 240), kBlue);
}

// As groups of a loaded drawing may.
TEST_F(HostSymbols, BelongToOneGroupWhenTheHostGetsThem)
{
    Draw();
    auto& group = *reinterpret_cast<CGroupSymbol*>(Find("group"));
    // The copied group shares its members with the first one until the host gets hold of them. The
    // twin exists before any member is asked for, so asking by point and by listing both have to
    // separate the two.
    auto* const twin = new CGroupSymbol(group); // with the same members
    AppendSymbol(drawing, 1, 2, reinterpret_cast<HSYMBOL>(twin));
    const POINT inside{48, 240}, offset{0, 48};
    const HSYMBOL left = ChildSymbolFromPoint(drawing, Find("group"), &inside, nullptr);
    std::vector<HSYMBOL> members;
    const auto collect = [](HSYMBOL member, uintptr_t list) -> int32_t {
        reinterpret_cast<std::vector<HSYMBOL>*>(list)->push_back(member);
        return 0;
    };
    // Asks the first group, the twin and the first one again, which fills the list with pairs: 0
    // and 1, 2 and 3, 4 and 5.
    for (CGroupSymbol* const asked : {&group, twin, &group}) {
        EnumGroupedSymbol(drawing, reinterpret_cast<HSYMBOL>(asked), collect,
                          reinterpret_cast<uintptr_t>(&members), 0);
    }
    ASSERT_EQ(members.size(), 6u);
    EXPECT_EQ(members[0], left);
    EXPECT_NE(members[0], members[2]);
    EXPECT_NE(members[1], members[3]);
    EXPECT_EQ(members[0], members[4]); // the same ones whenever it asks
    EXPECT_EQ(members[1], members[5]);
    MoveSymbol(drawing, left, &offset);
    RECT box, other;
    GetSymbolRect(drawing, members[0], &box);
    GetSymbolRect(drawing, members[2], &other);
    // Before the move both stood in the same place. A member that was still shared would have
    // moved in both groups and left no difference.
    EXPECT_EQ(box.top, other.top + 48);
}

// With 1 as the last argument the new symbol is fitted into the rectangle of the one it replaces;
// in either case it takes over that one's place in the order.
TEST_F(HostSymbols, AreReplacedInTheirPlace)
{
    const HSYMBOL copy = CopySymbol(Find("blue"));
    SetSymbolName(drawing, copy, "large");
    EXPECT_EQ(ReplaceSymbol(drawing, 1, 1, Find("red"), copy, 1), 1);
    EXPECT_EQ(Order(), "large green blue ");
    RECT box;
    GetSymbolRectLogical(drawing, copy, &box);
    // The blue square now spans the inch of the red one. Its scale comes from a division, so a
    // unit or two may be lost in rounding.
    EXPECT_NEAR(box.left, 0, 2);
    EXPECT_NEAR(box.right, kInch, 2);

    const POINT corner{0, 0};
    ScaleSymbol(drawing, copy, &corner, 1, 0); // a line has no size to fit into
    EXPECT_EQ(ReplaceSymbol(drawing, 1, 1, copy, CopySymbol(Find("green")), 1), 1);
    GetSymbolRectLogical(drawing, Find("green"), &box);
    EXPECT_EQ(box.right - box.left, kInch);
}

TEST_F(HostSymbols, AreReplacedWhereTheyStandBesideTheirShadow)
{
    CTransformEffect shadow;
    // The shadow lies 5000 to the right of the symbol and 3000 below. A rectangle that took it in
    // would be that much larger, and the copy would be stretched to fill it.
    shadow.matrix = {1, 0, 0, 1, 5000, 3000};
    reinterpret_cast<CSymbol*>(Find("red"))->SetEffectStyle(&shadow, 0);
    const HSYMBOL copy = CopySymbol(Find("green"));
    EXPECT_EQ(ReplaceSymbol(drawing, 1, 1, Find("red"), copy, 1), 1);
    RECT box;
    GetSymbolRectLogical(drawing, copy, &box);
    EXPECT_NEAR(box.left, 0, 2);
    EXPECT_NEAR(box.right, kInch, 2);
    EXPECT_NEAR(box.bottom, kInch, 2);
}

TEST_F(HostSymbols, MoveByPixelsOfTheView)
{
    Draw(DRAWOPTION_OWN_STYLES, VIEW_PERCENTAGE, 50);
    const POINT offset{48, 0}, centre{0, 0};
    RECT box;
    EXPECT_EQ(MoveSymbol(drawing, Find("red"), &offset), 1);
    GetSymbolRectLogical(drawing, Find("red"), &box);
    // At half size an inch takes 48 pixels, so the offset of 48 moves the square by a whole inch
    // on the page.
    EXPECT_EQ(box.left, kInch);
    EXPECT_EQ(ScaleSymbol(drawing, Find("red"), &centre, 2, 1), 1);
    GetSymbolRectLogical(drawing, Find("red"), &box);
    // Scaling is about the corner of the page, so the distance doubles with the width: 1 to 2
    // inches becomes 2 to 4.
    EXPECT_EQ(box.left, 2 * kInch);
    EXPECT_EQ(box.right, 4 * kInch);
    EXPECT_EQ(RotateSymbol(drawing, Find("red"), 900, &centre), 1);
    GetSymbolRectLogical(drawing, Find("red"), &box);
    // The quarter turn about the corner sends the span of 2 to 4 inches in x to -4 to -2 in y, and
    // the height of an inch becomes the width.
    EXPECT_NEAR(box.bottom, -2 * kInch, 2); // up, since positive angles turn counter-clockwise
    EXPECT_NEAR(box.right, kInch, 2);

    AFFINEMATRIX matrix(1, 0, 0, 1, 30, 40), found;
    // Replaces the whole matrix, so the move, the scaling and the turn from before are gone and
    // the square is back at its own size.
    EXPECT_EQ(SetTransform(drawing, Find("red"), &matrix), 1);
    EXPECT_EQ(GetTransform(drawing, Find("red"), &found), 1);
    EXPECT_NEAR(found.tx, 30, 1);
    EXPECT_NEAR(found.ty, 40, 1);
    EXPECT_EQ(found.a, 1);
    const POINT corner{30, 40};
    // 0.7854 is the angle of 45 degrees in radians; its tangent would be 1.
    EXPECT_EQ(ShearSymbol(drawing, Find("red"), 450, &corner, 1), 1); // x moves by 0.7854 y
    GetSymbolRect(drawing, Find("red"), &box);
    // The square is 48 pixels high at half size, so its lower edge moves by 37.7 pixels to the
    // left and ends at about -7.7. The corner at (30, 40) stays, since the shear starts from it.
    EXPECT_NEAR(box.left, 30 - 48 * 0.7854, 1);
    EXPECT_NEAR(box.bottom, 40 + 48, 1);
}

// A step of one pixel is rounded to units of the page. If the steps there and back were rounded
// differently by just one unit, 300 rounds would carry the symbol 300 units away, so the end must
// match exactly.
TEST_F(HostSymbols, AreBackAfterStepsThereAndBack)
{
    Draw(DRAWOPTION_OWN_STYLES, VIEW_PERCENTAGE, 150, {70, 80});
    const POINT there{1, 1}, back{-1, -1};
    for (int i = 0; i < 300; ++i) {
        MoveSymbol(drawing, Find("red"), &there);
        MoveSymbol(drawing, Find("red"), &back);
    }
    RECT box;
    GetSymbolRectLogical(drawing, Find("red"), &box);
    EXPECT_EQ(box.left, 0);
    EXPECT_EQ(box.top, 0);
}

TEST_F(HostSymbols, HaveNamesNumbersAndProperties)
{
    char text[16];
    uint32_t id;
    const HSYMBOL red = Find("red");
    EXPECT_EQ(GetSymbolID(drawing, red, &id), 0);
    // Takes in 0, which is a number like any other and not the same as having none, and values
    // with the highest bit set, which must not turn negative on the way.
    for (const uint32_t set : {0u, 0x7FFFFFFFu, 0x80000000u, 0xFFFFFFFFu, 42u}) {
        EXPECT_EQ(SetSymbolID(drawing, red, set), 1);
        EXPECT_EQ(GetSymbolID(drawing, red, &id), 1);
        EXPECT_EQ(id, set);
        EXPECT_EQ(SymbolFromID(drawing, set), red);
    }
    SetSymbolVisibleFlag(drawing, red, 0);
    // Hidden symbols can't be found by their number, though the lookup by name still finds them.
    EXPECT_EQ(SymbolFromID(drawing, 42), nullptr);
    EXPECT_EQ(Find("red"), red);

    EXPECT_EQ(SetProperty(drawing, red, "NAME", "loud"), 1); // a property of its own
    EXPECT_EQ(GetProperty(drawing, red, "NAME", text, sizeof text), 1);
    // Asking for "NAME" still gives the symbol's name and not "loud". Only "Name", spelled like
    // that, sets the name, as the length of 7 for "crimson" shows.
    EXPECT_STREQ(text, "red");
    EXPECT_EQ(SetProperty(drawing, red, "Name", "crimson"), 1);
    EXPECT_EQ(GetSymbolNameLength(drawing, red), 7);
    // With room for 4 characters, 3 are copied and the last one is the closing zero. A name that
    // is cut short still counts as success.
    EXPECT_EQ(GetSymbolName(drawing, red, text, 4), 1);
    EXPECT_STREQ(text, "cri");
    EXPECT_EQ(GetProperty(drawing, red, "material", text, sizeof text), 0);
    // A property that is missing leaves an empty text in the buffer and not what was there before.
    EXPECT_STREQ(text, "");
    EXPECT_EQ(GetPropertyLength(drawing, red, "material"), -1);

    const std::string longest(65535, 'x'), longer = longest + 'x'; // than files can hold
    EXPECT_EQ(SetProperty(drawing, red, longest.c_str(), longest.c_str()), 1);
    // The limit of 65535 holds for the name of a property and for its value alike. One character
    // more is refused, and the checks below show that the old name and value are kept.
    EXPECT_EQ(SetProperty(drawing, red, longest.c_str(), longer.c_str()), 0);
    EXPECT_EQ(SetProperty(drawing, red, longer.c_str(), "short"), 0);
    EXPECT_EQ(SetSymbolName(drawing, red, longer.c_str()), 0);
    EXPECT_EQ(GetSymbolNameLength(drawing, red), 7);
    EXPECT_EQ(GetPropertyLength(drawing, red, longest.c_str()), 65535);
}

TEST_F(HostSymbols, TakeFillsAndLineColours)
{
    const HSYMBOL red = Find("red");
    COLORREF color;
    uint32_t kind;
    EXPECT_EQ(SetSolidSymbolFill(drawing, red, kBlue, 1), 1);
    EXPECT_EQ(GetSolidSymbolFill(drawing, red, &color), 1);
    EXPECT_EQ(color, kBlue);
    EXPECT_EQ(SetSymbolLineColor(drawing, red, kGreen, 1), 1);
    EXPECT_EQ(GetSymbolLineColor(drawing, red, &color), 1);
    EXPECT_EQ(color, kGreen);
    Draw();
    EXPECT_EQ(GetPixel(dc, 48, 48), kBlue);
    // The point is on the top edge of the square, so this is the colour of the line while the one
    // above is that of the fill.
    EXPECT_EQ(GetPixel(dc, 48, 0), kGreen);
    EXPECT_EQ(SetInvisibleSymbolFill(drawing, red, 0), 1);
    EXPECT_EQ(GetSymbolFillType(drawing, red, &kind), 1);
    EXPECT_EQ(kind, uint32_t{FILL_KIND_NONE});
    // Without a fill there is no solid colour to tell, so the call fails, though asking for the
    // kind of fill works.
    EXPECT_EQ(GetSolidSymbolFill(drawing, red, &color), 0);

    CStrokedLine painted;
    // A line that is painted with an image has no single colour, so the new one has to take the
    // image's place.
    painted.SetFill(CPatternFill(RasterMake(1, 1, 24)));
    reinterpret_cast<CSymbol*>(red)->SetLineStyle(&painted, 0);
    EXPECT_EQ(SetSymbolLineColor(drawing, red, kBlue, 0), 1); // in place of the image
    EXPECT_EQ(GetSymbolLineColor(drawing, red, &color), 1);
    EXPECT_EQ(color, kBlue);

    // A group hands its colours on if it is told to.
    for (const int own : {0, 1}) {
        // With 0 the members keep their own red, and with 1 the group's blue takes its place. The
        // order matters, since the group would still impose its colour after a 1.
        EXPECT_EQ(SetSolidSymbolFill(drawing, Find("group"), kBlue, own), 1);
        Draw();
        EXPECT_EQ(GetPixel(dc, 48, 240), own ? kBlue : kRed);
    }
}

// Else the layer's colour would hide the words in a frame that was marked once.
TEST_F(HostSymbols, KeepTheirOwnStyleInALayerOfOneColourOnceTheyHadAnotherColour)
{
    const CSolidFill blue(GreBlue);
    const CSolidLine line(0, GreBlue);
    // The layer imposes blue on the fills and lines of its symbols. Only a symbol that insists on
    // its own style can show another colour here.
    ApiGetCurrentLayer(drawing)->SetFillStyle(&blue, STYLEMASK_FILL);
    ApiGetCurrentLayer(drawing)->SetLineStyle(&line, STYLEMASK_LINE);
    const HSYMBOL frame = Find("red");
    reinterpret_cast<CSymbol*>(frame)->SetStyleMask(STYLEMASK_OVERRIDES);
    // The last argument is 0, so these calls don't ask for the symbol's style to win. It has to
    // win all the same, because of the mask set above, and the second colour shows that the first
    // call didn't clear it.
    for (const COLORREF color : {kGreen, kRed}) {
        EXPECT_EQ(SetSolidSymbolFill(drawing, frame, color, 0), 1);
        EXPECT_EQ(SetSymbolLineColor(drawing, frame, color, 0), 1);
        Draw();
        EXPECT_EQ(GetPixel(dc, 48, 48), color);
        EXPECT_EQ(GetPixel(dc, 48, 0), color);
    }
    SetInvisibleSymbolFill(drawing, frame, 0);
    Draw();
    // White and not the layer's blue: having no fill is a style of its own too, and it has to be
    // kept.
    EXPECT_EQ(GetPixel(dc, 48, 48), kWhite);
}

// Where the arms of the star cross, too.
TEST_F(HostSymbols, StayFilledAllOverInANewColour)
{
    std::vector<POINT> star;
    // The corners are joined in the order of a star drawn in one stroke, so the lines go round the
    // middle twice. The winding rule fills that part, while the alternate one would leave it
    // empty.
    for (const POINT corner : {POINT{50, 0}, {80, 95}, {2, 36}, {98, 36}, {20, 95}})
        star.push_back({corner.x * kInch / 100, corner.y * kInch / 100});
    auto* const symbol = NewSymbol(new CPolyCurveShape(CURVE_PLAIN, star, true), kRed, "star");
    // The rule belongs to the fill, so each call that gives the symbol a new fill has to carry it
    // over from the old one.
    symbol->GetFillStyle()->rule = FILLRULE_WINDING;
    const HSYMBOL handle = reinterpret_cast<HSYMBOL>(symbol);
    ASSERT_EQ(AppendSymbol(drawing, 1, 1, handle), 1);
    const auto middle = [&] {
        Draw();
        return GetPixel(dc, 48, 48);
    };
    EXPECT_EQ(middle(), kRed);
    SetSolidSymbolFill(drawing, handle, kBlue, 0);
    EXPECT_EQ(middle(), kBlue);
    // Both colours are the same, so the middle is green wherever in the gradient it lies.
    const GRADIENTFILLINFO gradient{kGreen, kGreen, GRADIENT_KIND_LINEAR, 0, 0, 0, 0, 0};
    SetGradientSymbolFill(drawing, handle, &gradient, 0);
    EXPECT_EQ(middle(), kGreen);
    // The rule even has to last through a time without any fill, or the blue that follows would
    // leave a hole.
    SetInvisibleSymbolFill(drawing, handle, 0);
    SetSolidSymbolFill(drawing, handle, kBlue, 0);
    EXPECT_EQ(middle(), kBlue);
}

TEST_F(HostSymbols, ShowTheStepsOfBlendsInTheColourOfTheirGroup)
{
    // The squares stand in columns 0 and 3 of row 3, and the two steps fill columns 1 and 2
    // between them.
    const CSymbolRef start(NewSymbol(NewSquare(0, 3), kRed, "")),
        end(NewSymbol(NewSquare(3, 3), kRed, ""));
    auto* const group = new CGroupSymbol;
    group->children.AddTail(new CBlendSymbol({start, end}, {{{0}, {1}, 2}}));
    const HSYMBOL handle = reinterpret_cast<HSYMBOL>(group);
    ASSERT_EQ(AppendSymbol(drawing, 1, 2, handle), 1);
    // The pixel (144, 336), the middle of the first step, where neither of the two squares
    // reaches.
    const int between = kPixelsPerInch * 3 / 2, row = kPixelsPerInch * 7 / 2;
    for (const int own : {0, 1}) {
        EXPECT_EQ(SetSolidSymbolFill(drawing, handle, kBlue, own), 1);
        Draw();
        EXPECT_EQ(GetPixel(dc, between, row), own ? kBlue : kRed);
    }
    Draw(0); // outlines alone: the steps would show through each other
    // x = 96 is the right edge of the first square, which is outlined. x = 192 is where the two
    // steps would meet, and it stays white because they are left out.
    EXPECT_EQ(GetPixel(dc, kPixelsPerInch, row), RGB(0, 0, 0));
    EXPECT_EQ(GetPixel(dc, 2 * kPixelsPerInch, row), kWhite);
}

TEST_F(HostSymbols, TakeGradients)
{
    const HSYMBOL red = Find("red");
    // Set to zero, so that the comparison below doesn't depend on what was in memory.
    GRADIENTFILLINFO found{};
    EXPECT_EQ(GetGradientSymbolFill(drawing, red, &found), 0);
    const GRADIENTFILLINFO gradient{kGreen, kBlue, 0, 900, 0, 8, 30, 100};
    EXPECT_EQ(SetGradientSymbolFill(drawing, red, &gradient, 1), 1);
    EXPECT_EQ(GetGradientSymbolFill(drawing, red, &found), 1);
    // Compares all bytes, so each value has to come back as it was given and not rounded or put
    // into another form.
    EXPECT_EQ(std::memcmp(&found, &gradient, sizeof found), 0);
    Draw();
    // Both points are about 2 pixels inside the edges of a square of 96, where the two colours are
    // still pure. With this angle the gradient starts at the right and ends at the left.
    EXPECT_EQ(GetPixel(dc, 2, 48), kBlue);
    EXPECT_EQ(GetPixel(dc, 93, 48), kGreen);
}

} // namespace
