// A click hits what is painted under it, whatever the groups, the layer and the page around do to a
// symbol, and nothing where nothing is painted.
#include "api/drawing_fixture.h"
#include "api/drawing_lookup.h"
#include "engine/styles/stroked_line.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/mesh_list.h"
#include "geometry/transforms/mesh_warp.h"
#include "model/paths/poly_curve_shape.h"
#include "model/shapes/line_shape.h"
#include "model/symbols/text_symbol.h"
#include "text/object/drawing_text.h"

#include <algorithm>
#include <vector>

namespace
{

HSYMBOL Handle(CSymbol* symbol)
{
    // The handle is the symbol's address, so comparing handles compares the objects themselves.
    return reinterpret_cast<HSYMBOL>(symbol);
}

// Compares hit testing with the drawn bitmap: the pixels say what is painted, and the API has to
// agree at each sampled point.
class Clicks : public HostDrawing
{
protected:
    // How many pixels around this one are painted, as far away as `reach`.
    int CountPainted(POINT at, int reach) const
    {
        int count = 0;
        // The limits keep the index inside the bitmap. At a corner a reach of 1 therefore sees 4
        // pixels and not 9, so a pixel on the bitmap's border never counts as fully surrounded by
        // paint.
        for (int y = std::max(at.y - reach, 0); y <= std::min(at.y + reach, kHeight - 1); ++y) {
            for (int x = std::max(at.x - reach, 0); x <= std::min(at.x + reach, kWidth - 1); ++x)
                count += (pixels[size_t(y * kWidth + x)] & 0xFFFFFF) != 0xFFFFFF;
        }
        // White is the unpainted page; the mask drops the top byte, which is no part of the
        // colour.
        return count;
    }

    // Pixels within the paint and away from it: an edge belongs to either.
    void ExpectHitsOnPaint(CGroupSymbol& group, CSymbol& member)
    {
        // A reach of 1 covers 3 by 3 pixels, hence 9 when all of them are painted. Sampling each
        // fifth pixel both ways keeps the number of hit tests down.
        constexpr int kStep = 5, kAway = 4, kAllAround = 9;
        Draw();
        GetBitmapBits(bitmap, kWidth * kHeight * 4, pixels.data());
        RECT box;
        EXPECT_EQ(GetSymbolRect(drawing, Handle(&member), &box), 1);
        int painted = 0, wrong = 0, outside = 0;
        for (POINT at{0, 0}; at.y < kHeight; at.y += kStep) {
            for (at.x = 0; at.x < kWidth; at.x += kStep) {
                const bool isPainted = CountPainted(at, 1) == kAllAround;
                // Some paint lies within 4 pixels but not all around this one, so it is too near
                // an edge to demand either answer.
                if (!isPainted && CountPainted(at, kAway) > 0) continue;
                painted += isPainted;
                // The same point is asked twice: from the drawing the answer has to be the whole
                // group, from within the group the member. One bad pixel can thus add 2 to
                // `wrong`.
                const HSYMBOL hit = SymbolFromPoint(drawing, &at, nullptr, nullptr);
                const HSYMBOL part = ChildSymbolFromPoint(drawing, Handle(&group), &at, nullptr);
                wrong += hit != (isPainted ? Handle(&group) : nullptr);
                wrong += part != (isPainted ? Handle(&member) : nullptr);
                outside += isPainted && (at.x < box.left || at.x > box.right || at.y < box.top ||
                                         at.y > box.bottom);
            }
        }
        // Without this a drawing that came out blank, with no hits anywhere, would pass.
        EXPECT_GT(painted, 0);
        EXPECT_EQ(wrong, 0);
        EXPECT_EQ(outside, 0);
    }

    std::vector<COLORREF> pixels = std::vector<COLORREF>(size_t(kWidth * kHeight));
};

TEST_F(Clicks, HitWhatIsPaintedInAnyGroup)
{
    CStrokedLine wide;
    wide.penSize = {kInch / 16, kInch / 16}; // on the page, whatever the group does
    const CSolidFill winding(GreBlack, FILLRULE_WINDING), blue(ColorRGB(0, 0, 255));
    // The outline crosses itself, and the winding rule fills the middle of the star too, where an
    // alternating rule would leave a hole.
    const POINT star[] = {{kInch * 2, kInch},
                          {kInch * 5 / 2, kInch * 5 / 2},
                          {kInch * 5 / 4, kInch * 3 / 2},
                          {kInch * 11 / 4, kInch * 3 / 2},
                          {kInch * 3 / 2, kInch * 5 / 2}};
    auto* const line = new CShapeSymbol(new CLineShape({0, 0}, {3 * kInch, kInch}));
    auto* const crossed = new CShapeSymbol(new CPolyCurveShape(CURVE_PLAIN, star, true));
    auto* const unfilled = new CShapeSymbol(NewSquare(0, 2)); // shows the fill of its layer
    line->SetLineStyle(&wide, 0);
    crossed->SetFillStyle(&winding, 0);
    auto* const group = new CClipGroupSymbol;
    ASSERT_EQ(SetCurrentPage(drawing, 2), 1);
    ASSERT_EQ(SetCurrentLayer(drawing, 1), 1);
    // Gives the unfilled square its paint; any colour but white would do for CountPainted.
    ApiGetCurrentLayer(drawing)->SetFillStyle(&blue, 0);
    const std::array<CSymbol*, 3> members{line, crossed, unfilled};
    for (CSymbol* const member : members)
        group->children.AddTail(member);
    ASSERT_EQ(AppendSymbol(drawing, 2, 1, Handle(group)), 1);

    XFORMENTRY shrunken, turned, bent;
    XformScaleAbout(shrunken, {0, 0}, 0.3, 0.5);
    XformRotateAbout(turned, {1.5 * kInch, 1.5 * kInch}, 0.5);
    // A reference into the list of `bent`, so that the changes to the mesh below reach the
    // transform.
    MESHWARP& mesh = MeshListGetAt(bent.meshes, 0);
    MeshInit(mesh, {0, 0, 3 * kInch, 3 * kInch}, 1, 1, false);
    mesh.grid.front() = {kInch, kInch / 2};
    mesh.grid.back() = {4 * kInch, 2 * kInch};
    // Wider than the shapes, so it cuts only above and below: the star reaches down to 2.5 inches
    // and loses what lies under 2.25.
    const RECT part{-kInch, kInch / 2, 4 * kInch, kInch * 9 / 4};
    const struct {
        const char* name;
        XFORMENTRY transform;
        RECT clip;
    } groups[] = {{"plain", {}, kEmptyRect},      {"shrunken", shrunken, kEmptyRect},
                  {"turned", turned, kEmptyRect}, {"bent", bent, kEmptyRect},
                  {"clipped", {}, part},          {"clipped and turned", turned, part}};
    for (const auto& [name, transform, clip] : groups) {
        // One group serves all the cases, so both the clip and the transform are set each time, or
        // the last case's would stay.
        group->clip = clip;
        group->SetTransform(transform);
        for (size_t shown = 0; shown < members.size(); ++shown) {
            SCOPED_TRACE(testing::Message() << name << ' ' << shown);
            // With one member visible, all the paint is known to be its own. The others overlap it
            // and must not be hit while hidden.
            for (CSymbol* const member : members)
                member->SetVisible(member == members[shown]);
            ExpectHitsOnPaint(*group, *members[shown]);
        }
    }
}

// Counts how often the text is measured and otherwise behaves like its base, which shows whether
// kept bounds are used again.
struct CountingText : CTextSymbol {
    using CTextSymbol::CTextSymbol;
    void CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask) override
    {
        ++measured;
        CTextSymbol::CalcBounds(context, out, mode, drawMask);
    }
    int measured = 0;
};

// Where texts are within such groups takes long to measure, and is kept until something changes.
TEST_F(Clicks, FollowTextsThatChangeInTurnedAndBentGroups)
{
    const CTextObjectRef words = SymNewText();
    FONTREC font;
    font.height = kInch / 2;
    words->SetFontRecord(&font);
    words->SetText("I");
    auto* const text = new CountingText(words.Get());
    auto* const group = new CGroupSymbol;
    group->children.AddTail(text);
    ASSERT_EQ(AppendSymbol(drawing, 1, 1, Handle(group)), 1);

    // Turns the line of text to run down the page: a point 1 inch along it lands 1 inch lower. A
    // longer text then reaches further down.
    const AFFINEMATRIX downward(0, 1, -1, 0, 3 * kInch, kInch);
    XFORMENTRY bent;
    MESHWARP& mesh = MeshListGetAt(bent.meshes, 0);
    MeshInit(mesh, {0, 0, 3 * kInch, kInch}, 1, 1, true);
    // The mesh makes the same turn as the matrix, so both rounds of the loop can expect the same
    // hits.
    MeshTransformGrid(mesh, downward);
    for (const XFORMENTRY& transform : {XFORMENTRY(downward), bent}) {
        group->SetTransform(transform);
        Draw();
        RECT box;
        GetSymbolRect(drawing, Handle(group), &box);
        const POINT middle{(box.left + box.right) / 2, (box.top + box.bottom) / 2};
        // 20 pixels under the end of the short text: missed by "I", reached by the longer text. It
        // is worked out before the lambda writes another rectangle into `box`.
        const POINT below{middle.x, box.bottom + 20};
        const auto frameWhatIsThere = [&] { // at each move of the mouse
            EXPECT_EQ(ChildSymbolFromPoint(drawing, Handle(group), &middle, nullptr), Handle(text));
            GetSymbolRect(drawing, Handle(text), &box);
            return text->measured;
        };
        const int measured = frameWhatIsThere();
        // The first call may measure; the second, with nothing changed, must leave the count as it
        // was.
        EXPECT_EQ(frameWhatIsThere(), measured);
        EXPECT_EQ(SymbolFromPoint(drawing, &below, nullptr, nullptr), nullptr);
        // Bounds kept from the short text would still miss this point, so a hit shows that the
        // change of text made them be worked out again. Going back to "I" checks the same for
        // shrinking.
        SetSymbolText(drawing, Handle(text), "IIIIIIII");
        EXPECT_EQ(SymbolFromPoint(drawing, &below, nullptr, nullptr), Handle(group));
        SetSymbolText(drawing, Handle(text), "I");
        EXPECT_EQ(SymbolFromPoint(drawing, &below, nullptr, nullptr), nullptr);
        // The 20 pixels, in the drawing's units, bring the end of the text down to `below`. Here
        // the group changes and not the text, which must renew the kept bounds as well.
        group->MoveBy({0, 20 * kInch / kPixelsPerInch});
        EXPECT_EQ(SymbolFromPoint(drawing, &below, nullptr, nullptr), Handle(group));
    }
}

} // namespace
