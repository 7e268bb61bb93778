// Callouts, dimension lines and lists of outlines inside a group that hands its styles down: how
// they look, and that files which hold groups in their place look the same.
#include "model/pages/whole_drawing.h"
#include "model/symbols/shape_list_symbol.h"
#include "storage/stream/chunk_stream.h"

#include <functional>

namespace
{

using Pixels = std::vector<uint32_t>;

// These tests compare whole pictures pixel by pixel: a group drawn directly against the same group
// changed, exploded or read back from a file. The styles are members, so the pointers handed to
// the symbols stay valid throughout a test.
class KeptLooks : public WholeDrawings
{
protected:
    KeptLooks()
    {
        // The lines differ in both colour and width, so that one taking the place of another shows
        // in the pixels.
        wide.SetFill(CSolidFill(GreGreen));
        wide.penSize = {60, 60};
        outline.SetFill(CSolidFill(GreRed));
        outline.penSize = {20, 20};
        shadow.matrix.tx = shadow.matrix.ty = 40;
    }

    // Large letters on paper: plain, with an outline, without a line of their own, with a shadow.
    CTextObjectRef MakeWords(int look) const
    {
        const CSolidFill paper(GreLightGrey);
        const CTextObjectRef words(NewText());
        words->SetText("Here");
        words->SetBackgroundFill(&paper);
        // Looks 0 and 3 say outright that they have no line, whereas look 2 sets nothing and so is
        // open to a line from outside.
        if (look != 2) words->SetLineStyle(look == 1 ? &outline : GreNoLine);
        if (look == 3) words->SetEffectStyle(&shadow);
        return words;
    }

    // Makes a new callout on every call, so a test can move or restyle one without touching
    // another.
    CRefHandle<CCalloutSymbol> MakeCallout(int look) const
    {
        const auto callout = MakeRef<CCalloutSymbol>(POINT{300, 300}, POINT{900, 1300}, 3);
        callout->SetLineStyle(&thin, 0);
        callout->SetLabel(MakeRef<CLabelText>(MakeWords(look).Get()));
        callout->hasBar = callout->hasBox = true;
        callout->labelGap = callout->frameMargin = 100;
        return callout;
    }

    // The page gets a clone, since the caller's group may live on the stack and must not be owned
    // by a page. PictureFromFile uses the same page size, without which the pictures could not be
    // compared.
    static Pixels PictureIn(const CGroupSymbol& around, uint32_t drawFlags = 0)
    {
        CPage page;
        page.setup.size = {5000, 4000};
        page.AddLayer().symbols.AddTail(around.CloneSymbol().Get());
        return PictureOf(page, drawFlags);
    }

    Pixels PictureFromFile(const CGroupSymbol& group, uint16_t version)
    {
        CDrawingDoc written, read;
        auto pages = std::make_unique<CPageContainer>();
        pages->AddPage().AddLayer().symbols.AddTail(group.CloneSymbol().Get());
        written.contents.Insert(std::move(pages));
        // The version set here and the flags given to Save have to fit together: below 0x300 the
        // drawing is written as chunks, from 0x300 on as records.
        written.properties.SetNumber(PROPID_FORMAT_VERSION, version);
        EXPECT_TRUE(written.Save(version < 0x300 ? uint32_t{CHUNK_PLAIN_BLOCKS}
                                                 : RECORD_PLAIN_FILE | RECORD_RAW_BODY,
                                 path.c_str()));
        read.SetPath(path.c_str());
        EXPECT_TRUE(read.Load());
        CPage& page = *PagesOf(read).pages[0];
        // The written page was given no size, so the one PictureIn uses is set after loading.
        page.setup.size = {5000, 4000};
        return PictureOf(page);
    }

    static constexpr uint16_t kVersions[] = {0x100, 0x200, 0x300, 0x400, 0x500, 0x510};
    CStrokedLine wide, outline;
    CTransformEffect shadow;
    const CSolidLine thin{0, GreBlue};
};

TEST_F(KeptLooks, AreThoseOfTheLettersWhateverLineIsHandedDown)
{
    for (int look = 0; look < 4; ++look) {
        CGroupSymbol group;
        group.children.AddTail(MakeCallout(look).Get());
        const Pixels plain = PictureIn(group);
        // The callout has had this line since MakeCallout, so only the mask is new: now the colour
        // is passed on to its parts. The letters must not turn blue, not even in look 2, which has
        // no line setting of its own.
        group.children.GetHead()->symbol->SetLineStyle(&thin, STYLEMASK_PASSES_LINE_COLOR);
        EXPECT_TRUE(PictureIn(group) == plain) << look;
        // Comes on top of the callout's own setting, so the letters now have two levels above them
        // that hand a line down.
        group.SetLineStyle(&thin, STYLEMASK_LINE & STYLEMASK_PASSED_ON);
        EXPECT_TRUE(PictureIn(group) == plain) << look;
    }
}

TEST_F(KeptLooks, StayInAViewOfHairlines)
{
    CGroupSymbol group;
    group.children.AddTail(MakeCallout(0).Get());
    // Exploding gives the separate pieces that the callout stands for, so both groups must give
    // the same picture when only hairlines are drawn.
    const CRefHandle<CGroupSymbol> pieces = MakeCallout(0)->Explode();
    EXPECT_TRUE(PictureIn(*pieces, DRAW_WIREFRAME) == PictureIn(group, DRAW_WIREFRAME));
}

TEST_F(KeptLooks, StayInEveryFile)
{
    const CSolidFill red(GreRed);
    const CArrowheads heads(2, 2);
    // Each entry sets one style on the group before it has children. The functions refer to red,
    // heads and the fixture's styles, so they must not outlive this test.
    const std::pair<const char*, std::function<void(CGroupSymbol&)>> handedDown[] = {
        {"nothing", [](CGroupSymbol&) {}},
        {"a line colour", [&](auto& g) { g.SetLineStyle(&wide, STYLEMASK_PASSES_LINE_COLOR); }},
        {"a line", [&](auto& g) { g.SetLineStyle(&wide, STYLEMASK_PASSED_ON); }},
        {"a fill colour", [&](auto& g) { g.SetFillStyle(&red, STYLEMASK_PASSES_FILL_COLOR); }},
        {"a fill", [&](auto& g) { g.SetFillStyle(&red, STYLEMASK_PASSED_ON); }},
        {"arrowheads", [&](auto& g) { g.SetLineEndStyle(&heads, STYLEMASK_PASSED_ON); }},
    };
    for (const auto& [name, handDown] : handedDown) {
        CGroupSymbol group;
        handDown(group);
        for (int look = 0; look < 4; ++look) {
            group.children.AddTail(MakeCallout(look).Get());
            CSymbol& callout = *group.children.GetTail()->symbol;
            // Steps of 1200 keep the callouts apart and on the page: the last one is moved by
            // 3600, which takes its points from 300 and 900 to 3900 and 4500 of 5000.
            callout.MoveBy({1200 * look, 0});
            // Only the first callout passes its shadow on to its parts; the others have it with an
            // empty mask.
            callout.SetEffectStyle(&shadow, look == 0 ? uint32_t{STYLEMASK_PASSED_ON} : 0);
        }
        auto* const dimension = new CDimensionSymbol(ANNOTATION_ALIGNED, {300, 2200}, {2300, 1900});
        group.children.AddTail(dimension);
        dimension->SetLabel(MakeRef<CDimensionText>(MakeWords(1).Get()));
        dimension->SetAnchor({1200, 2500});
        for (const uint32_t outlinesOnly : {0, 1}) {
            auto* const list = new CShapeListSymbol;
            group.children.AddTail(list);
            list->outlinesOnly = outlinesOnly;
            list->SetFillStyle(&red, 0);
            // One shape leaves its styles open to those handed down and the other insists on its
            // own. The second stands 700 to the right, which leaves 200 between two rectangles 500
            // wide.
            for (const uint32_t mask : {0u, uint32_t{STYLEMASK_OVERRIDES}}) {
                auto* const shape = new CShapeSymbol(new CRectShape({0, 0, 500, 300}));
                list->children.AddTail(shape);
                shape->SetLineStyle(&outline, mask);
                shape->SetFillStyle(GreLightGreyFill, mask);
                shape->MoveBy({mask ? 700 : 0, 0});
            }
            list->MoveBy({300 + int32_t(outlinesOnly) * 2000, 3200});
        }
        // Drawn once from memory, as the measure for the files of all six versions.
        const Pixels expected = PictureIn(group);
        for (const uint16_t version : kVersions)
            EXPECT_TRUE(PictureFromFile(group, version) == expected)
                << name << std::hex << ' ' << version;
    }
}

// These share the callout and the dimension line until somebody changes them.
TEST_F(KeptLooks, StayInTurnedCopiesOfAGroup)
{
    const CRefHandle<CGroupSymbol> part(new CGroupSymbol);
    part->children.AddTail(MakeCallout(0).Get());
    auto* const dimension = new CDimensionSymbol(ANNOTATION_ALIGNED, {300, 1500}, {1300, 1900});
    part->children.AddTail(dimension);
    dimension->SetLineStyle(&thin, 0);
    dimension->SetAnchor({700, 2500});
    CGroupSymbol copies;
    for (const ANGLE10 angle : {0, 900, 3300}) {
        auto* const copy = new CGroupSymbol;
        copies.children.AddTail(copy);
        // All three copies hold the same part, not clones of it. Turning one must therefore not
        // turn the callout and dimension line seen through the others, and files have to keep the
        // copies apart as well.
        copy->children.AddTail(part.Get());
        // Turns about the middle of the page of 5000 by 4000.
        copy->Rotate({2500, 2000}, angle);
    }
    const Pixels expected = PictureIn(copies);
    for (const uint16_t version : kVersions)
        EXPECT_TRUE(PictureFromFile(copies, version) == expected) << std::hex << version;
}

} // namespace
