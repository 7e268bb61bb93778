// Envelopes bend headlines. Whatever their words are, they fill the same place.
#include "api/drawing_fixture.h"
#include "geometry/transforms/mesh_list.h"
#include "model/symbols/text_symbol.h"
#include "text/object/drawing_text.h"

#include <functional>

namespace
{

using TextRef = CRefHandle<CDrawingText>;

// Draws texts and squares under an arched envelope, changes them through the host's calls and
// compares pictures pixel by pixel or by the bounds of one colour. Each test builds its symbols
// directly, bends them, and hangs them in the drawing under the name "sign". Later steps find them
// again by that name, since saving and loading in between replaces the drawing and its handles.
// Groups are built so that the symbol to be changed is their last child.
class Headlines : public HostDrawing
{
protected:
    // An arch over what the symbol is now.
    static void Bend(CSymbol& symbol)
    {
        XFORMENTRY envelope;
        MESHWARP mesh;
        // The mesh lies over the bounds that the symbol has at this moment, so children have to be
        // in a group before it is bent.
        MeshInit(mesh, symbol.GetBounds(), 1, 1, true);
        // Counted in rows of four, these are the two inner points of each row. They go up by a
        // third of an inch while the outer ones stay, which makes the arch and leaves the sides
        // where they were.
        for (const size_t middle : {1, 2, 5, 6, 9, 10, 13, 14})
            mesh.grid[middle].y -= kInch / 3;
        MeshListAppend(envelope.meshes, mesh);
        symbol.SetTransform(envelope);
    }

    static TextRef MakeBlueText(const char* words, int32_t size, POINT anchor)
    {
        const auto text = MakeRef<CDrawingText>();
        FONTREC font;
        font.height = size;
        std::strcpy(font.face, "Liberation Sans");
        const CSolidFill ink(ColorRGB(0, 0, 255));
        text->SetFontRecord(&font);
        text->SetFillStyle(&ink);
        text->anchor = anchor;
        text->SetText(words);
        return text;
    }

    void Hang(CSymbol* sign)
    {
        // The answer isn't checked, because a later call in the same test may find the blue symbol
        // gone already.
        RemoveSymbol(drawing, 1, 1, Find("blue"));
        // FindMembers, FindHeadline and the removal at the end of a round all rely on this name.
        sign->ChangeProperties().SetText(PROPID_NAME, "sign");
        ASSERT_EQ(AppendSymbol(drawing, 1, 1, reinterpret_cast<HSYMBOL>(sign)), 1);
    }

    // In a group, which alone can tell a host of them.
    std::vector<HSYMBOL> FindMembers()
    {
        std::vector<HSYMBOL> members;
        // The callback has to be a plain function, so it captures nothing and gets the vector as
        // an integer. Its answer 0 lets the walk go on to the next member.
        EnumGroupedSymbol(
            drawing, Find("sign"),
            [](HSYMBOL member, uintptr_t found) {
                reinterpret_cast<std::vector<HSYMBOL>*>(found)->push_back(member);
                return 0;
            },
            reinterpret_cast<uintptr_t>(&members), 0);
        return members;
    }
    // The text, or the last one in a group.
    HSYMBOL FindHeadline()
    {
        // A symbol that is no group has no members and is the headline itself.
        const std::vector<HSYMBOL> members = FindMembers();
        return members.empty() ? Find("sign") : members.back();
    }

    std::vector<COLORREF> Show()
    {
        // The pixels come row by row, (x, y) at y * kWidth + x. BoundsOf counts on this order.
        Draw();
        std::vector<COLORREF> pixels;
        for (int y = 0; y < kHeight; ++y) {
            for (int x = 0; x < kWidth; ++x)
                pixels.push_back(GetPixel(dc, x, y));
        }
        return pixels;
    }

    static RECT BoundsOf(const std::vector<COLORREF>& pixels, COLORREF ink = kBlue)
    {
        RECT box = kEmptyRect;
        for (size_t i = 0; i < pixels.size(); ++i) {
            // Turns the index back into a point: kWidth + 5 is column 5 in row 1.
            const POINT pixel{int32_t(i % kWidth), int32_t(i / kWidth)};
            // Only the exact ink counts, so a pixel of any mixed colour is outside. Without any
            // ink the result stays kEmptyRect.
            if (pixels[i] == ink) GeoBoundsAddPoints(box, {&pixel, 1});
        }
        return box;
    }
};

TEST_F(Headlines, FillTheirPlaceWithNewWords)
{
    // Each maker returns a new symbol that is bent already: the text by itself, a group around it,
    // or two symbols in a group.
    const std::pair<const char*, std::function<CSymbol*(CDrawingText&)>> cases[] = {
        {"alone",
         [](CDrawingText& text) {
             CSymbol* const headline = new CTextSymbol(&text);
             Bend(*headline);
             return headline;
         }},
        {"in a bent group",
         [](CDrawingText& text) {
             auto* const group = new CGroupSymbol;
             group->children.AddTail(new CTextSymbol(&text));
             Bend(*group);
             return group;
         }},
        {"shared text", [](CDrawingText& text) {
             // Both symbols are made from the same text object, but each has its own envelope.
             // Words set through the last one have to fit the old place with the other one there,
             // too.
             auto* const group = new CGroupSymbol;
             for (int i = 0; i < 2; ++i) {
                 group->children.AddTail(new CTextSymbol(&text));
                 Bend(*group->children.GetTail()->symbol);
             }
             return group;
         }}};
    for (const auto& [name, make] : cases) {
        for (const uint32_t alignment : {TEXTALIGN_LEFT, TEXTALIGN_CENTRE}) {
            SCOPED_TRACE(testing::Message() << name << ' ' << alignment);
            const TextRef text = MakeBlueText("HORNS", kInch / 2, {kInch * 2, kInch});
            text->SetAlignment(alignment);
            Hang(make(*text));
            // The first picture is the measure for the whole round, through all words and all file
            // versions.
            const std::vector<COLORREF> old = Show();
            const RECT place = BoundsOf(old);
            // Longer, none, two lines and shorter. The words follow each other without a way back
            // to the first ones, so the place must outlast even the empty text.
            for (const char* const words : {"HORNS AND TRUMPETS", "", "HORNS\rHAMMERS", "HN"}) {
                SCOPED_TRACE(words);
                ASSERT_EQ(SetSymbolText(drawing, FindHeadline(), words), 1);
                const RECT box = BoundsOf(Show());
                // Empty words are drawn as well, but they leave no ink whose bounds could be
                // compared.
                if (!*words) continue;
                EXPECT_NEAR(box.left, place.left, 8);
                EXPECT_NEAR(box.right, place.right, 8);
                EXPECT_NEAR(box.top, place.top, 8);
                EXPECT_NEAR(box.bottom, place.bottom, 8);
            }
            for (const uint32_t options :
                 {0u, uint32_t{SAVE_VERSION_2}, uint32_t{SAVE_VERSION_1}}) {
                SCOPED_TRACE(options);
                // The file is saved with the long words in it. The short ones can only give the
                // old picture after loading if the file tells of the original place, not just of
                // the present words.
                SetSymbolText(drawing, FindHeadline(), "HORNS AND TRUMPETS");
                ASSERT_EQ(SaveDrawing(drawing, path.c_str(), options), 1);
                FreeDrawing(drawing);
                // The fixture's drawing is now the loaded one, and the next round goes on with it:
                // what was saved with 0 is then saved as version 2, and that as version 1.
                drawing = LoadDrawing(path.c_str());
                SetSymbolText(drawing, FindHeadline(), "HORNS");
                EXPECT_EQ(Show(), old);
            }
            RemoveSymbol(drawing, 1, 1, Find("sign"));
        }
    }
}

// A map is no headline: only the label changes, even where it leaves the envelope.
TEST_F(Headlines, LeaveTheRestOfTheirGroupInPlace)
{
    // The label begins at one place or the other, while the houses and the size of the letters
    // stay the same.
    for (const POINT corner : {POINT{kInch, kInch}, POINT{kInch * 2, kInch * 3 / 2}}) {
        auto* const map = new CGroupSymbol;
        // The houses go in first, so that the label is the last child and FindHeadline returns it.
        for (const int32_t left : {0, 1, 2})
            map->children.AddTail(NewSymbol(NewSquare(left, 1), kRed, "house"));
        const TextRef label = MakeBlueText("Inn", kInch / 4, corner);
        label->SetLineStyle(GreNoLine);
        map->children.AddTail(new CTextSymbol(label.Get()));
        Bend(*map);
        Hang(map);
        const std::vector<COLORREF> old = Show();
        const RECT place = BoundsOf(old);
        // The least width tells whether the label was squeezed: a long one must become at least
        // three times as wide as "Inn" was. Empty words leave nothing to measure, so INT32_MIN
        // lets any extent pass.
        const std::pair<const char*, int32_t> cases[] = {
            {"Station hotel", 3 * (place.right - place.left)}, {"", INT32_MIN}, {"Two\rinns", 0}};
        for (const auto& [words, leastWidth] : cases) {
            SCOPED_TRACE(words);
            ASSERT_EQ(SetSymbolText(drawing, FindHeadline(), words), 1);
            const std::vector<COLORREF> now = Show();
            size_t moved = 0;
            // A pixel counts as moved only if it is blue in neither picture. Red that turns white
            // counts; red that the label covers or uncovers doesn't.
            for (size_t i = 0; i < now.size(); ++i)
                moved += now[i] != old[i] && now[i] != kBlue && old[i] != kBlue;
            EXPECT_EQ(moved, 0u);
            EXPECT_GE(GeoRectExtent(BoundsOf(now)).cx, leastWidth);
        }
        // The old words must bring back every pixel, whatever the three changes before did to the
        // envelope.
        SetSymbolText(drawing, FindHeadline(), "Inn");
        EXPECT_EQ(Show(), old);
        RemoveSymbol(drawing, 1, 1, Find("sign"));
    }
}

TEST_F(Headlines, LeaveTheNextLineInPlace)
{
    // Within this test this hides the fixture's kHeight, which is the height of the picture in
    // pixels. Show still uses that one.
    constexpr int32_t kHeight = kInch / 2;
    constexpr COLORREF kViolet = RGB(160, 0, 255);
    for (const int32_t distance : {kHeight, kHeight * 3 / 5}) { // small letters are lower still
        SCOPED_TRACE(distance);
        const TextRef first = MakeBlueText("rose", kHeight, {kInch * 2, kInch});
        const TextRef second = MakeBlueText("rose", kHeight, {kInch * 2, kInch + distance});
        const CSolidFill violet(ColorRGB(160, 0, 255));
        second->SetFillStyle(&violet);
        auto* const group = new CGroupSymbol;
        // The blue line goes in last, although it stands above the violet one, because
        // FindHeadline takes the last member.
        for (const TextRef& text : {second, first})
            group->children.AddTail(new CTextSymbol(text.Get()));
        Bend(*group);
        Hang(group);
        const RECT place = BoundsOf(Show(), kViolet);
        ASSERT_EQ(SetSymbolText(drawing, FindHeadline(), "rose or cameo"), 1);
        // The colours tell the lines apart: only the blue one has got new words, so the bounds of
        // the violet one must be equal, not just near.
        EXPECT_EQ(BoundsOf(Show(), kViolet), place);
        RemoveSymbol(drawing, 1, 1, Find("sign"));
    }
}

// The words of both change one after the other.
TEST_F(Headlines, TakeTheirShadowsAlong)
{
    auto* const group = new CGroupSymbol;
    constexpr int32_t kHeight = kInch / 2;
    // The shadow comes first and lies half an inch to the right and a quarter of an inch lower.
    // The headline follows with no shift.
    for (const int32_t shift : {kHeight, 0}) {
        const TextRef text = MakeBlueText("HORNS", kHeight, {kInch * 2 + shift, kInch + shift / 2});
        group->children.AddTail(new CTextSymbol(text.Get()));
    }
    Bend(*group);
    Hang(group);
    const std::vector<COLORREF> old = Show();
    const RECT place = BoundsOf(old);
    for (const char* const words : {"HORNS AND TRUMPETS", "I", "HORNS"}) {
        // Between the two calls the members have different words. The first change must not spoil
        // the place that the second one needs.
        for (const HSYMBOL member : FindMembers())
            ASSERT_EQ(SetSymbolText(drawing, member, words), 1);
        const RECT box = BoundsOf(Show());
        EXPECT_NEAR(box.left, place.left, 8) << words;
        EXPECT_NEAR(box.right, place.right, 8) << words;
    }
    // The last words of the list are the first ones again, so the whole picture can be compared.
    EXPECT_EQ(Show(), old);
}

TEST_F(Headlines, LeaveLabelsInPlaceThatTheyCoverForAWhile)
{
    auto* const group = new CGroupSymbol;
    // Two labels an inch apart, the left one last. It is the one that changes, and its long words
    // run towards the other.
    for (const int32_t left : {kInch * 2, kInch}) {
        const TextRef text = MakeBlueText("Inn", kInch / 4, {left, kInch});
        group->children.AddTail(new CTextSymbol(text.Get()));
    }
    Bend(*group);
    Hang(group);
    const std::vector<COLORREF> old = Show();
    // Nothing is drawn in between. What counts is that the way through longer words leaves no
    // trace once the old word is back.
    for (const char* const words : {"Grand station hotel", "Inns", "Inn"})
        ASSERT_EQ(SetSymbolText(drawing, FindHeadline(), words), 1);
    EXPECT_EQ(Show(), old);
}

// The arch only shifts up and down: what it doesn't cut off keeps its area.
TEST_F(Headlines, GetLongerEnvelopesWhenTheirMembersMove)
{
    const POINT point{96, 144}; // on its left side
    // The number is how much the blue area should grow. Moving and turning keep it; stretching to
    // double width and the same height doubles it.
    const std::pair<double, std::function<int32_t(HSYMBOL)>> changes[] = {
        {1, [&](HSYMBOL member) { return MoveSymbol(drawing, member, &point); }},
        {1, [&](HSYMBOL member) { return RotateSymbol(drawing, member, 450, &point); }},
        {2, [&](HSYMBOL member) { return ScaleSymbol(drawing, member, &point, 2, 1); }}};
    for (const auto& [growth, change] : changes) {
        auto* const group = new CGroupSymbol;
        // Blue is last again and stands at 1, beside the red square at 0.
        for (const COLORREF color : {kRed, kBlue})
            group->children.AddTail(NewSymbol(NewSquare(color == kBlue, 1), color, "square"));
        Bend(*group);
        Hang(group);
        const std::vector<COLORREF> old = Show();
        EXPECT_EQ(change(FindHeadline()), 1);
        const std::vector<COLORREF> now = Show();
        const auto area = double(std::ranges::count(old, kBlue));
        // Five per cent either way: an old area of 1000 pixels that should double may be 1900 to
        // 2100.
        EXPECT_NEAR(double(std::ranges::count(now, kBlue)), growth * area, growth * area / 20);
        RemoveSymbol(drawing, 1, 1, Find("sign"));
    }
}

} // namespace
