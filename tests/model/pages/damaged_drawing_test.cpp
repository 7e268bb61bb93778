// Damaged drawings are refused, or read as far as they make sense; what was read can be drawn and
// saved. The seed is fixed; set QVX_FUZZ_ROUNDS to a large number to look for new faults.
#include "model/records/named_again.h"
#include "model/records/styles_chunk.h"
#include "model/records/symbol_chunk.h"
#include "model/records/typed_value.h"
#include "model/symbols/text_object.h"
#include "scene3d/geometry/line_geometry.h"
#include "scene3d/geometry/mesh_builders.h"
#include "scene3d/geometry/primitive_solids.h"
#include "scene3d/model/group_node.h"
#include "scene3d/model/symbol_solids.h"
#include "scene3d/symbol/scene_symbol.h"
#include "storage/damage.h"
#include "storage/stream/chunk_stream.h"
#include "whole_drawing.h"

namespace
{

// Each of these forms gives one whole file, which DamageAndLoad then damages again and again,
// always starting from the whole bytes. A round loads the result and, if that works, draws it,
// saves it and loads it once more. Other tests here change a single bit on purpose or build
// drawings that repeat one symbol very often, to see what a load reports or refuses. Version 0x200
// is written in chunks, the later ones in records.
constexpr struct FORM {
    uint16_t version;
    uint32_t flags;
} kForms[] = {{0x200, CHUNK_PLAIN_BLOCKS},
              {0x300, RECORD_PLAIN_FILE | RECORD_RAW_BODY},
              {0x400, RECORD_PLAIN_FILE | RECORD_PACKED_BODY},
              {0x500, RECORD_PLAIN_FILE | RECORD_RAW_BODY},
              {0x510, RECORD_PLAIN_FILE | RECORD_RAW_BODY}};

class DamagedDrawings : public WholeDrawings
{
protected:
    // Keeps the bytes with their flags, since a damaged copy is later saved in the form it came
    // from. The version isn't set here, so the drawing must have it already. A failed save ends
    // only this function and adds no file.
    void SaveAs(CDrawingDoc& drawing, const FORM& form)
    {
        ASSERT_TRUE(drawing.Save(form.flags, path.c_str()));
        files.push_back({ReadWholeFile(path), form.flags});
    }
    void DamageAndLoad(long rounds);

private:
    struct FILE {
        std::string bytes;
        uint32_t flags;
    };
    std::vector<FILE> files;
};

// Refusing a file is a good end for a round, and so is a save that declines. What is not allowed
// is a crash, or a saved copy that can't be loaded or has another number of pages.
void DamagedDrawings::DamageAndLoad(long rounds)
{
    if (const char* const wanted = std::getenv("QVX_FUZZ_ROUNDS")) rounds = std::atol(wanted);
    // One generator runs through all rounds, so the damage in a round depends on those before it:
    // to see round 70 again, the rounds before it have to run too.
    std::minstd_rand random(1);
    long loaded = 0;
    for (long round = 0; round < rounds; ++round) {
        // The files take turns: with five of them, round 7 takes the one at index 2. There must be
        // at least one.
        const FILE& whole = files[size_t(round) % files.size()];
        std::string file = whole.bytes;
        Damage(file, random);
        WriteWholeFile(path, file);
        // Lives for one round only, so that it has let go of the file before the next round writes
        // to the same path.
        CDrawingDoc drawing;
        drawing.SetPath(path.c_str());
        if (!drawing.Load() || drawing.contents.GetCount() == 0) continue;
        ++loaded;
        // After damage the first object may be of another kind, or there may be none that is
        // known.
        auto* const pages = dynamic_cast<CPageContainer*>(drawing.contents.GetHeadObject());
        if (!pages) continue;
        // The pictures aren't compared with anything; it is enough that they can be made.
        for (const auto& page : pages->pages)
            PictureOf(*page);
        const std::string copy = folder.Path("saved.qvx");
        if (!drawing.Save(whole.flags, copy.c_str())) continue;
        CDrawingDoc saved;
        saved.SetPath(copy.c_str());
        ASSERT_TRUE(saved.Load() && saved.contents.GetCount() > 0) << "round " << round;
        EXPECT_EQ(PagesOf(saved).pages.size(), pages->pages.size()) << "round " << round;
    }
    // If nearly everything were refused, the rounds would show little. Of 400 more than 100 have
    // to load.
    EXPECT_GT(loaded, rounds / 4);
}

TEST_F(DamagedDrawings, DoNoHarm)
{
    for (const FORM& form : kForms) {
        CDrawingDoc drawing;
        FillDrawing(drawing, form.version);
        // One page with pictures keeps the files small and gives the damage more to hit in them.
        PagesOf(drawing).pages.resize(1);
        AddPictures(PagesOf(drawing).pages[0]->layers[0]->symbols);
        SaveAs(drawing, form);
    }
    DamageAndLoad(400);
}

// In older files it hides a symbol or a part of one.
TEST_F(DamagedDrawings, CountAWrongBitInATagAsDamage)
{
    const struct {
        const char* what;
        uint32_t tag;
    } cases[] = {{"symbol", SYMCHUNK_SYMBOL},
                 {"kind of symbol", CHUNKKIND_SHAPE},
                 {"outline", SYMCHUNK_SHAPE},
                 {"kind of outline", CHUNKKIND_LINE},
                 {"points", RECVALUE_POINTS},
                 {"styles", kStylesTag},
                 {"fill", 0xC2},
                 {"text", kTextTag},
                 {"letters", 0x81}};
    // The tags stand in the file with their lowest byte first, so this is bits 8 to 15. Changing
    // the 2 there turns 0xC2 into 0x2C2 and 0x81 into 0x281.
    constexpr size_t wrongByte = 1;
    CDrawingDoc original;
    FillDrawing(original, 0x200);
    ASSERT_TRUE(original.Save(CHUNK_PLAIN_BLOCKS, path.c_str()));
    original.ReleaseWorkingCopy(); // and with it the file
    const std::string whole = ReadWholeFile(path);
    for (const auto& [what, tag] : cases) {
        const std::string bytes(reinterpret_cast<const char*>(&tag), sizeof tag);
        std::string file = whole;
        // The first place where the four bytes occur is taken, so a tag must not turn up earlier
        // as part of something else.
        const size_t place = file.find(bytes);
        ASSERT_NE(place, std::string::npos) << what;
        file[place + wrongByte] ^= 2;
        WriteWholeFile(path, file);
        CDrawingDoc drawing;
        drawing.SetPath(path.c_str());
        // The drawing still loads, but has to know that something in it was lost.
        EXPECT_TRUE(drawing.Load()) << what;
        EXPECT_TRUE(drawing.IsDamaged()) << what;
        EXPECT_EQ(PagesOf(drawing).pages.size(), 3u) << what; // the others don't suffer
    }
}

// Groups in groups, which show one symbol a hundred thousand times: a few hundred bytes.
TEST_F(WholeDrawings, RepeatWhatCanBeDrawnSoOften)
{
    const CSolidFill plain(GreRed);
    const CHatchFill hatch(4);
    const CGradientFill gradient;
    CTiledFill tiles;
    tiles.SetTile(MakeRef<CShapeSymbol>(new CRectShape({0, 0, 80, 50})));
    // A symbol that differs from the others only in its fill, so that the fill alone decides
    // whether the repeats are accepted.
    const auto fill = [](const CFillStyle& style) -> CSymbolRef {
        const auto symbol = MakeRef<CShapeSymbol>(new CRectShape({0, 0, 900, 600}));
        symbol->SetFillStyle(&style, 0);
        return symbol;
    };
    const auto write = [](const char* words) -> CSymbolRef {
        CDrawingText* const text = NewText();
        text->SetText(words);
        return MakeRef<CTextSymbol>(text);
    };
    const struct {
        CSymbolRef symbol;
        bool isAccepted;
    } cases[] = {{fill(plain), true},
                 {fill(hatch), false},
                 {fill(gradient), false},
                 {fill(tiles), false},
                 {write("a label"), true},
                 {write("a label that is longer than any that a plan repeats"), false},
                 {write("or one\rthat has\rmore lines\rthan any that\ra plan repeats"), false}};
    for (const auto& [symbol, isAccepted] : cases) {
        CSymbolRef repeated = symbol;
        // Each level holds the one below once in full and names it nine times more. After five
        // levels that is 10 * 10 * 10 * 10 * 10 = 100000 showings of one symbol.
        for (int level = 0; level < 5; ++level) {
            auto* const group = new CGroupSymbol;
            group->children.AddTail(repeated.Get());
            for (int i = 1; i < 10; ++i)
                group->children.AddTail(new CNamedAgain(repeated));
            // The members took their references to the level below before the handle lets go of it
            // here.
            repeated.Assign(group);
        }
        CDrawingDoc drawing, loaded;
        auto pages = std::make_unique<CPageContainer>();
        pages->AddPage().AddLayer().symbols.AddTail(repeated.Get());
        drawing.contents.Insert(std::move(pages));
        drawing.properties.SetNumber(PROPID_FORMAT_VERSION, 0x510);
        // The save succeeds in each case, even where the load is going to refuse; only the reader
        // weighs what the repeats would cost to draw.
        ASSERT_TRUE(drawing.Save(RECORD_PACKED_BODY, path.c_str()));
        EXPECT_LT(ReadWholeFile(path).size(), 1000u);
        loaded.SetPath(path.c_str());
        EXPECT_EQ(loaded.Load(), isAccepted) << &symbol - &cases[0].symbol;
    }
}

using Shape = CRefHandle<CS3dShapeBase>;

Shape MakeShape(CS3dGeometry* geometry)
{
    const auto shape = MakeRef<CS3dShapeNode>();
    shape->SetGeometry(geometry);
    return shape;
}

// Every kind of node, some of them shared.
Shape MakeScene()
{
    const VEC3F square[] = {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}};
    auto* const mesh = new CS3dPolyMesh(false);
    S3dMeshExtrude(*mesh, square, {.offset = {0, 0, 1}, .hasCaps = true});
    auto* const dashes = new CS3dLineGeometry;
    dashes->SetPoints(square, {0, 0, 1});
    dashes->SetForm({.joinsEnds = true, .dashStyle = 7, .width = 0.2});
    auto* const segments = new CS3dSegmentsGeometry;
    segments->points.assign(std::begin(square), std::end(square));
    const Shape lines(new CS3dLineShape);
    // The handle is of the base type, so the cast is needed to reach the SetGeometry that takes
    // segments.
    static_cast<CS3dLineShape&>(*lines).SetGeometry(segments);
    lines->SetLineAttribute(new CS3dLineAttribute(std::make_unique<CSolidLine>()));
    // Both the extrusion and the revolution use this one outline.
    const CSymbolRef outline = MakeRef<CShapeSymbol>(new CEllipseShape({0, 0, 4, 2}));
    const CRefHandle<CS3dSymbolExtrusion> drawnOut(new CS3dSymbolExtrusion);
    const CRefHandle<CS3dSymbolRevolution> turned(new CS3dSymbolRevolution);
    drawnOut->SetSymbol(outline.Get());
    turned->SetSymbol(outline.Get());
    std::vector<Shape> shapes{MakeShape(mesh), MakeShape(dashes), lines, drawnOut, turned};
    for (const uint32_t kind : {S3DKIND_CONE_SHAPE, S3DKIND_PYRAMID_SHAPE, S3DKIND_CYLINDER_SHAPE,
                                S3DKIND_SPHERE_SHAPE, S3DKIND_CUBE_SHAPE})
        shapes.emplace_back(new CS3dSolidShape(kind));
    const CRefHandle<CS3dGroupNode> inner(new CS3dGroupNode), outer(new CS3dGroupNode);
    for (size_t i = 0; i < shapes.size(); ++i) {
        // Ten shapes get values from -10 to 8 in steps of 2, so no two have the same matrix.
        shapes[i]->matrix.m[9] = double(i) * 2 - 10;
        inner->AddChild(shapes[i].Get());
    }
    inner->SetMaterial(new CS3dColorMaterial);
    outer->AddChild(inner.Get());
    // The same group a second time on purpose: a file has to cope with a node that has two places
    // in the tree.
    outer->AddChild(inner.Get());
    S3dMatScale(outer->matrix, 200, 200, 200, true);
    return outer;
}

TEST_F(DamagedDrawings, WithScenesDoNoHarm)
{
    // Has to come before the first load, or the reader couldn't make the nodes of a scene.
    S3dRegisterCreators(*HookGetContext());
    const CRefHandle<CSceneContentEx> content(new CSceneContentEx);
    content->view.SetRoot(MakeScene().Get());
    for (CS3dDirectionalLight* const light : std::initializer_list<CS3dDirectionalLight*>{
             new CS3dDirectionalLight, new CS3dPointLight, new CS3dSpotLight, new CS3dSceneLight})
        content->view.AddLight(light);
    CDrawingDoc drawing;
    FillDrawing(drawing, 0x200);
    CPageContainer& pages = PagesOf(drawing);
    // Everything but one empty layer goes, so that most of the damage falls on the scenes.
    pages.pages.resize(1);
    pages.pages[0]->layers.resize(1);
    CSymbolList& list = pages.pages[0]->layers[0]->symbols;
    list.RemoveAll();
    for (const uint32_t mode :
         {SCENE_BOXES, SCENE_WIREFRAME, SCENE_OWN_FILL, SCENE_FLAT, SCENE_GOURAUD, SCENE_PIXELS}) {
        // The symbols for the six modes share one content.
        auto* const symbol = new CSceneSymbolEx(content.Get());
        list.AddTail(symbol);
        symbol->SetRenderMode(mode, false);
        symbol->SetPerspective(50, false);
        // The list already counts the new symbol, so the heights run from 500 to 3000.
        symbol->MoveTo({2500, 500 * int32_t(list.GetCount())});
    }
    // The first form has version 0x200, the one that FillDrawing was given.
    SaveAs(drawing, kForms[0]);
    DamageAndLoad(100);
}

} // namespace
