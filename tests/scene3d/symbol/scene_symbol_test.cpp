// Scenes as symbols of a drawing: drawn, measured, turned, taken apart, and stored.
#include "scene3d/symbol/scene_symbol.h"

#include "engine/device/metafile_render_context.h"
#include "engine/image_drawing.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "engine/styles/stroked_line.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/mesh_list.h"
#include "model/records/chunk_items.h"
#include "model/records/symbol_chunk.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/group_symbol.h"
#include "model/symbols/shape_symbol.h"
#include "scene3d/geometry/line_geometry.h"
#include "scene3d/geometry/primitive_solids.h"
#include "scene3d/model/group_node.h"
#include "scene3d/stage.h"
#include "storage/chunk_memory.h"
#include "storage/services/hook_registry.h"
#include "styles/effects/transform_effect.h"
#include "styles/hatches/hatch_fill.h"

#include <gtest/gtest.h>

#include <numbers>
#include <sstream>

namespace
{

// Puts scenes into drawings as symbols and compares the pictures as text, mostly with one another:
// a symbol with its copy, its stored form, its paths, its metafile, or itself in another mode. A
// symbol refers to a content, whose view holds the root, the lights and the camera, and copies can
// share that content until one of them changes. Tests make a box, often replace its root, set the
// look and the perspective, move it into the canvas and then draw or measure it. One unit is one
// pixel unless a matrix says otherwise.
const CSolidFill kRed(GreRed), kBlue(GreBlue);

// A box of the given size in the middle of the symbol, which is red unless it is lit.
CRefHandle<CSceneSymbolEx> MakeBox(double width, double height, uint32_t mode = SCENE_OWN_FILL)
{
    const CRefHandle<CSceneContentEx> content(new CSceneContentEx);
    const CRefHandle<CS3dSolidShape> box(new CS3dSolidShape(S3DKIND_CUBE_SHAPE));
    // The cube has sides of 1, so the scale is the size. The depth is 10 whatever the size, and it
    // shows as soon as the box is turned.
    S3dMatScale(box->matrix, width, height, 10, true);
    content->view.SetRoot(box.Get());
    content->view.AddLight(new CS3dSceneLight); // beside the eye
    content->SetUseAppearance(true, true);
    const CRefHandle<CSceneSymbolEx> symbol(new CSceneSymbolEx(content.Get()));
    symbol->SetFillStyle(&kRed, 0);
    symbol->SetRenderMode(mode, false);
    return symbol;
}

// As files do: where it stands, and goes back to when its transform is cleared.
void SetPlace(CSceneSymbolEx& symbol, POINT position)
{
    CSceneTransformNode place;
    // The chunk carries a matrix as well as a position. Passing on the one that the root has keeps
    // the size of the box when the chunk is read.
    place.matrix = symbol.GetContent()->view.GetRoot()->matrix;
    place.position = position;
    const auto write = [&](CChunkStream& stream) {
        return stream.WriteValue(HOOK_SCENE3D_CREATE_CHUNK) && place.Write(stream);
    };
    const ChunkMemory memory([&](CChunkStream& stream) {
        // Builds by hand what ReadChunk expects: an id, a group with the hook's number before the
        // place, and the closing tag, which is one more than the opening one.
        return stream.WriteValue(0) && // its id
               ChunkWriteGroup(stream, CHUNKKIND_SCENE_EX, [&] { return write(stream); }) &&
               stream.WriteValue(SYMCHUNK_SYMBOL + 1);
    });
    EXPECT_TRUE(memory.ReadBack([&](CChunkStream& stream) { return symbol.ReadChunk(stream); }));
}

std::string Draw(CSymbol& symbol, int width = 20, int height = 10)
{
    Canvas canvas(width, height);
    CDCRenderContext context(canvas.dc);
    symbol.Draw(context, 0);
    return canvas.Picture();
}

class SceneSymbol : public testing::Test
{
protected:
    // Reading a list creates its symbols through the hook context, so the creators of scenes must
    // be registered before a test body runs. The context is destroyed after each test, which keeps
    // the tests apart.
    SceneSymbol() { S3dRegisterCreators(*HookCreateContext()); }
    ~SceneSymbol() override { HookDestroyContext(); }

    // The list as it comes out of a file.
    static void Reread(CSymbolList& list, CSymbolList& read)
    {
        const ChunkMemory memory([&](CChunkStream& stream) { return list.WriteChunk(stream); });
        EXPECT_TRUE(memory.ReadBack([&](CChunkStream& stream) {
            uint32_t begin = 0;
            // The opening tag of the list is taken off first, because ReadChunk starts after it.
            return stream.ReadValue(begin) && read.ReadChunk(stream);
        }));
    }
};

// Hosts enlarge it until its coordinates reach the end of 32 bits.
TEST_F(SceneSymbol, IsDrawnAsFarAsItShows)
{
    for (const uint32_t mode : {SCENE_FLAT, SCENE_GOURAUD, SCENE_PIXELS}) {
        for (const double size : {1e4, 1e9}) {
            const auto box = MakeBox(8, 4, mode);
            box->MoveTo({10, 5});
            // The box grows about the point where it stands. At 1e9 it would be 8e9 wide, more
            // than 32 bits can hold, yet the 20 by 10 pixels lie well inside it and must all be
            // painted.
            box->Scale({10, 5}, size, size);
            EXPECT_EQ(Draw(*box).find('.'), std::string::npos) << mode << ", " << size;
        }
    }
}

TEST_F(SceneSymbol, IsLitAgainAfterAHatch)
{
    const CHatchFill hatch;
    const auto change = [&](CSceneSymbolEx& box) {
        box.SetFillStyle(&hatch, 0);
        box.SetFillStyle(&kRed, 0);
        // The mode is read after the second fill: a plain one has to bring back what the box had
        // before the hatch, also where that was SCENE_OWN_FILL.
        return box.GetRenderMode();
    };
    for (const uint32_t mode : {SCENE_OWN_FILL, SCENE_FLAT, SCENE_GOURAUD})
        EXPECT_EQ(change(*MakeBox(8, 4, mode)), mode);

    const auto unlit = MakeBox(8, 4, SCENE_FLAT);
    unlit->GetContent()->view.ChangeLights().clear();
    EXPECT_EQ(change(*unlit), SCENE_OWN_FILL); // else it would be black
}

TEST_F(SceneSymbol, LiesOnItsWholeShadow)
{
    CTransformEffect effect;
    // The shadow is the group once more in blue, 4 to the left and 4 up, so most of it lies under
    // the box.
    effect.matrix = {1, 0, 0, 1, -4, -4};
    effect.fill = kBlue.Clone();
    const auto box = MakeBox(10, 10);
    // Turned about a diagonal, the box shows more than one face. If a face cast its shadow after
    // another was painted, blue would lie on the red.
    S3dMatRotateAboutAxis(box->GetContent()->view.ChangeRoot()->matrix, {}, {1, 1, 0}, 0.7);
    box->MoveTo({15, 15});
    const std::string alone = Draw(*box, 30, 30);
    const auto group = MakeRef<CGroupSymbol>();
    group->children.AddTail(box.Get());
    group->SetEffectStyle(&effect, STYLEMASK_EFFECT);
    std::string picture = Draw(*group, 30, 30);
    EXPECT_NE(picture.find('b'), std::string::npos);
    // With the blue taken out, the rest must be the box alone. A blue pixel on top of it would
    // leave a gap here.
    std::ranges::replace(picture, 'b', '.');
    EXPECT_EQ(picture, alone);
}

// What lies right before the eye shows larger than the rest of the scene.
TEST_F(SceneSymbol, IsPaintedAgainInPartsWhereItReachesBehindTheEye)
{
    constexpr int width = 40, height = 30;
    CStrokedLine wide;
    wide.penSize = {4, 4};
    const struct {
        uint32_t mode;
        const CLineStyle* line;
        const CFillStyle* fill;
    } looks[] = {{SCENE_BOXES, GreBlackHairline, &kRed}, {SCENE_WIREFRAME, GreBlackHairline, &kRed},
                 {SCENE_OWN_FILL, GreNoLine, &kRed},     {SCENE_OWN_FILL, &wide, &kRed},
                 {SCENE_OWN_FILL, &wide, GreNoFill},     {SCENE_FLAT, GreNoLine, &kRed},
                 {SCENE_GOURAUD, GreNoLine, &kRed}};
    for (const auto& look : looks) {
        const auto scene = MakeBox(8, 4, look.mode);
        auto* const group = new CS3dGroupNode;
        for (const double z : {40, 100}) { // the eye is at 100
            auto* const box = new CS3dSolidShape(S3DKIND_CUBE_SHAPE);
            // The first box reaches from z = 10 to 70. The second reaches from 90 to 110 and so
            // has the eye inside it, which leaves part of it behind the eye.
            S3dMatScale(box->matrix, 8, 4, z == 40 ? 60 : 20, true);
            box->matrix.m[11] = z;
            group->AddChild(box);
        }
        auto& content = static_cast<CSceneContentEx&>(*scene->GetContent());
        content.view.SetRoot(group);
        content.SetUseAppearance(look.mode != SCENE_OWN_FILL, true);
        scene->SetPerspective(100, true);
        scene->SetLineStyle(look.line, 0);
        scene->SetFillStyle(look.fill, 0);
        scene->MoveTo({width / 2, height / 2});
        CSymbolList list;
        list.AddTail(scene.Get());
        const std::string whole = Draw(*scene, width, height);
        EXPECT_NE(whole.find_first_not_of(".\n"), std::string::npos) << look.mode;
        for (int y = 0; y < height; ++y) {
            const Canvas canvas(width, height);
            CDCRenderContext context(canvas.dc);
            // Paints a single row, as a window does that is uncovered bit by bit. Bounds that were
            // too small, or a cut that depended on the clip, would make the row differ from the
            // one in the whole picture.
            context.SetDeviceClipRect({0, y, width - 1, y});
            list.Draw(context, 0);
            // Rows in the text are one longer than the canvas is wide, because each ends with a
            // line break.
            const size_t row = size_t(y) * (width + 1);
            EXPECT_EQ(canvas.Picture().substr(row, width), whole.substr(row, width))
                << look.mode << ", " << y;
        }
    }
}

// An envelope that carries the middle of the scene farther than its box.
TEST_F(SceneSymbol, IsWholeAndWithinItsBoundsInBentGroups)
{
    constexpr int size = 60;
    XFORMENTRY bent;
    MESHWARP& mesh = MeshListGetAt(bent.meshes, 0);
    // Two by two cells have nine points, 15 apart and counted along the rows. Point 4, the middle,
    // goes from (30, 30) to (22, 55), which is 10 beyond the edge at 45, and point 5, at the end
    // of the middle row, goes from x = 45 to 58.
    MeshInit(mesh, {15, 15, 45, 45}, 2, 2, false);
    mesh.grid[4] = {22, 55};
    mesh.grid[5].x = 58;
    CStrokedLine wide;
    wide.penSize = {4, 4};
    for (const CLineStyle* const line :
         {static_cast<const CLineStyle*>(GreNoLine), static_cast<const CLineStyle*>(&wide)}) {
        std::string flat;
        for (const uint32_t mode : {SCENE_FLAT, SCENE_GOURAUD, SCENE_PIXELS}) {
            const auto ball = MakeBox(1, 1, mode);
            auto* const root = new CS3dSolidShape(S3DKIND_SPHERE_SHAPE);
            S3dMatScale(root->matrix, 28, 28, 28, true);
            ball->GetContent()->view.SetRoot(root);
            static_cast<CSceneContentEx*>(ball->GetContent())->SetUseAppearance(true, true);
            ball->SetPerspective(0, true);
            ball->SetLineStyle(line, 0);
            // With the wide line nothing is filled, so the picture consists of strokes alone and
            // tests the room that they need.
            ball->SetFillStyle(line == &wide ? GreNoFill : static_cast<const CFillStyle*>(&kRed),
                               0);
            ball->MoveTo({size / 2, size / 2});
            const auto group = MakeRef<CGroupSymbol>();
            group->children.AddTail(ball.Get());
            group->SetTransform(bent);
            std::string picture = Draw(*group, size, size);
            const RECT& box = group->GetBounds();
            // Turns what is painted into one sign, since the modes shade differently and only the
            // outline has to agree. A painted pixel outside the group's bounds would be left
            // behind when the group is moved.
            for (int i = 0; i < size * size; ++i) {
                char& pixel = picture[size_t(i / size * (size + 1) + i % size)];
                if (pixel == '.') continue;
                pixel = '#';
                EXPECT_TRUE(GeoRectsTouch(box, RECT{i % size, i / size, i % size, i / size}))
                    << mode << ": " << i % size << ", " << i / size;
            }
            EXPECT_NE(picture.find('#'), std::string::npos);
            // The first mode sets the picture that the other two are compared with. It is cleared
            // for each line style.
            if (flat.empty()) flat = picture;
            EXPECT_EQ(picture, flat) << mode;
        }
    }
}

// Also where a side is a single one from corner to corner.
TEST_F(SceneSymbol, BendsTheSidesOfItsFaces)
{
    constexpr int size = 40;
    XFORMENTRY arch;
    MESHWARP& mesh = MeshListGetAt(arch.meshes, 0);
    // One curved cell has 4 by 4 points, and the loop lifts the two middle columns by 8.
    MeshInit(mesh, {10, 10, 30, 30}, 1, 1, true);
    for (const size_t inner : {1, 2, 5, 6, 9, 10, 13, 14})
        mesh.grid[inner].y -= 8;
    for (const uint32_t mode : {SCENE_FLAT, SCENE_GOURAUD, SCENE_PIXELS}) {
        const auto box = MakeBox(20, 20, mode);
        box->MoveTo({size / 2, size / 2});
        const auto group = MakeRef<CGroupSymbol>();
        group->children.AddTail(box.Get());
        group->SetTransform(arch);
        const std::string picture = Draw(*group, size, size);
        const auto isPainted = [&](size_t x, size_t y) {
            return picture[y * (size + 1) + x] != '.';
        };
        // In the middle of a side the inner points weigh 3/4, so it rises by 6: the top from 10 to
        // 4 and the bottom from 30 to 24. Near x = 11 the rise is less than 2. A side left
        // straight between its corners would miss the arch.
        EXPECT_TRUE(isPainted(20, 6) && !isPainted(11, 6)) << mode << picture;
        EXPECT_TRUE(isPainted(11, 26) && !isPainted(20, 26)) << mode << picture;
    }
}

TEST_F(SceneSymbol, KeepsTheSidesOfItsFacesStraightInStraightEnvelopes)
{
    constexpr int size = 60;
    XFORMENTRY pulled;
    MESHWARP& mesh = MeshListGetAt(pulled.meshes, 0);
    MeshInit(mesh, {10, 10, 50, 50}, 2, 2, false);
    // The points are 20 apart, so this moves the middle from (30, 30) to (40, 38). Point 2, the
    // end of the first row, goes from y = 10 to 17.
    mesh.grid[4] = {40, 38}; // the middle
    mesh.grid[2].y += 7;
    std::string flat;
    for (const uint32_t mode : {SCENE_FLAT, SCENE_GOURAUD, SCENE_PIXELS}) {
        const auto box = MakeBox(40, 40, mode);
        box->MoveTo({size / 2, size / 2});
        // Angles are in tenths of a degree, so this is 20 degrees. The sides of the box then cross
        // the cells at a slant, and the modes must agree on where they bend.
        box->Rotate({size / 2, size / 2}, 200);
        const auto group = MakeRef<CGroupSymbol>();
        group->children.AddTail(box.Get());
        group->SetTransform(pulled);
        std::string picture = Draw(*group, size, size);
        std::ranges::replace_if(
            picture, [](char pixel) { return pixel != '.' && pixel != '\n'; }, '#');
        if (flat.empty()) flat = picture;
        EXPECT_EQ(picture, flat) << mode;
    }
}

TEST_F(SceneSymbol, HasRoomForTheLineOfItsGroup)
{
    CStrokedLine wide;
    wide.penSize = {6, 6};
    // Measures the same box with a line of its own and one that the group hands down. A mask of 0
    // hands down nothing, so the second call below tests the box's own wide line.
    const auto measure = [](const CLineStyle& own, const CLineStyle& handedDown, uint32_t mask) {
        const auto box = MakeBox(20, 10, SCENE_FLAT);
        box->SetLineStyle(&own, 0);
        const auto group = MakeRef<CGroupSymbol>();
        group->children.AddTail(box.Get());
        group->SetLineStyle(&handedDown, mask);
        return group->GetBounds();
    };
    const RECT bounds = measure(*GreBlackHairline, wide, STYLEMASK_LINE);
    EXPECT_EQ(bounds, measure(wide, *GreBlackHairline, 0));
    // The box is 20 wide, and a pen of 6 adds 3 on either side.
    EXPECT_GE(GeoRectExtent(bounds).cx, 26);
}

TEST_F(SceneSymbol, HasRoomForTheLinesOfItsShapes)
{
    auto wide = std::make_unique<CStrokedLine>();
    wide->penSize = {6, 6};
    auto* const line = new CS3dLineGeometry;
    line->SetPoints(std::array{VEC3F{-4, 0, 0}, VEC3F{4, 0, 0}}, {0, 1, 0});
    // The geometry itself is nearly without width, so the room has to come from the pen: 8 + 6
    // along the line and 6 across it.
    line->SetForm({.width = 0.1});
    auto* const shape = new CS3dLineShape;
    shape->SetGeometry(line);
    shape->SetLineAttribute(new CS3dLineAttribute(std::move(wide)));
    const auto scene = MakeBox(1, 1);
    scene->GetContent()->view.SetRoot(shape);
    scene->SetPerspective(0, true);
    const SIZE size = GeoRectExtent(scene->GetBounds());
    EXPECT_GE(size.cx, 14);
    EXPECT_GE(size.cy, 6);
}

// A floor that goes on under the eye, or ends right before it, in boards or in one piece.
TEST_F(SceneSymbol, FillsItsBoundsWhereItReachesTheEye)
{
    constexpr float width = 4000, depth = 1000, below = -80;
    // The eye is at 4000. The floors go on 250 behind it, end exactly there, or stop 0.01 before
    // it, and the last one is a single board of 1000 that passes under it.
    const struct {
        float end, board;
    } floors[] = {{width + 250, 100}, {width, 100}, {width - 0.01f, 100}, {width + 250, depth}};
    constexpr RECT box{10, 10, 29, 19};
    const std::string outside(40, '.'), inside = "..........rrrrrrrrrrrrrrrrrrr...........";
    for (const uint32_t mode : {SCENE_OWN_FILL, SCENE_FLAT, SCENE_GOURAUD, SCENE_PIXELS}) {
        for (const auto& [end, board] : floors) { // the eye is at the width
            const auto scene = MakeBox(1, 1, mode);
            auto* const floor = new CS3dGroupNode;
            // Lays boards from the end backwards until the depth of 1000 is used up: ten of 100,
            // or one of 1000.
            for (float z = end; z > end - depth; z -= board) {
                auto* const shape = new CS3dShapeNode;
                shape->SetGeometry(new CPanel({{{-width / 2, below, z - board},
                                                {width / 2, below, z - board},
                                                {width / 2, below, z},
                                                {-width / 2, below, z}}}));
                shape->SetMaterial(new CPaint({1, 0, 0}));
                floor->AddChild(shape);
            }
            scene->GetContent()->view.SetRoot(floor);
            scene->SetPerspective(100, true);
            const RECT bounds = scene->GetBounds();

            const Canvas canvas(40, 30);
            CDCRenderContext context(canvas.dc);
            // The matrix brings the measured bounds to the same box of the canvas, whatever their
            // size. Bounds that are too large would leave empty columns inside it, and bounds that
            // are too small would let red out of it.
            const double sx = double(box.right - box.left) / (bounds.right - bounds.left);
            const double sy = double(box.bottom - box.top) / (bounds.bottom - bounds.top);
            context.SetWorldMatrix(
                {sx, 0, 0, sy, box.left - sx * bounds.left, box.top - sy * bounds.top});
            scene->Draw(context, 0);
            const std::string picture = canvas.Picture();
            for (int y = 0; y < canvas.height; ++y) {
                if (y == box.top) continue; // the far end is narrower
                // Rows 11 to 18 must be red from column 10 to 28, and the rows outside the box
                // must be empty.
                const bool isInside = box.top < y && y < box.bottom;
                EXPECT_EQ(picture.substr(size_t(y) * (outside.size() + 1), outside.size()),
                          isInside ? inside : outside)
                    << mode << ", " << end << ", " << y;
            }
        }
    }
}

TEST_F(SceneSymbol, IsStoredWithItsCopies)
{
    CSymbolList list, read;
    const auto box = MakeBox(8, 4, SCENE_FLAT);
    box->SetPerspective(50, false);
    box->SetQuality(2, false);
    box->MoveTo({5, 5});
    list.AddTail(box.Get());
    // The copy refers to the same content, and only its place differs. Moving it must not move the
    // first.
    list.AddTail(box->CloneSymbol().Get());
    list.GetTail()->symbol->MoveTo({15, 5});
    Reread(list, read);
    ASSERT_EQ(read.GetCount(), 2u);
    const auto& first = static_cast<const CSceneSymbolEx&>(*read.GetHead()->symbol);
    const auto& second = static_cast<const CSceneSymbolEx&>(*read.GetTail()->symbol);
    EXPECT_EQ(first.GetQuality(), 2);
    // Equal pointers show that the reader gave both symbols one content, as they had when they
    // were written.
    EXPECT_EQ(first.GetContent(), second.GetContent()) << "stored once";
    // A lit face has a shade for which the picture has no letter of its own. Without this the
    // comparisons below could pass on unlit boxes.
    EXPECT_NE(Draw(*box).find('?'), std::string::npos) << "it is lit";
    EXPECT_EQ(Draw(*read.GetHead()->symbol), Draw(*box));
    EXPECT_EQ(Draw(*read.GetTail()->symbol), Draw(*list.GetTail()->symbol));
}

TEST_F(SceneSymbol, ChangesWithoutItsCopies)
{
    const auto box = MakeBox(8, 4);
    box->MoveTo({6, 5});
    const CSymbolRef copy = box->CloneSymbol();
    const std::string before = Draw(*copy);
    // Turning changes the scene itself. Since the copy can share its content, the box needs one of
    // its own first, or the copy would turn as well.
    box->Rotate({6, 5}, 900);
    box->SetFillStyle(&kBlue, 0);
    EXPECT_EQ(Draw(*copy), before);
    EXPECT_NE(Draw(*box), before);
}

// The light stands as far away as the scene is large.
TEST_F(SceneSymbol, KeepsItsLightWhenACopyGrows)
{
    const auto getMiddle = [](CSymbol& symbol) {
        const Canvas canvas(10, 10);
        CDCRenderContext context(canvas.dc);
        symbol.Draw(context, 0);
        return GetPixel(canvas.dc, 5, 5);
    };
    const auto box = MakeBox(8, 4, SCENE_FLAT);
    auto* const aside = new CS3dSceneLight;
    aside->SetPlace(20, 0, 10);
    box->GetContent()->view.AddLight(aside);
    box->SetPerspective(0, true);
    box->MoveTo({5, 5});
    const CSymbolRef copy = box->CloneSymbol();
    // Both symbols stand at (5, 5), the pixel that is read. The copy's colour is taken before the
    // box changes, since a change that reaches shared lights would show there.
    const COLORREF before = getMiddle(*copy);
    // A quarter turn and nine times the size in one matrix, with the place kept at (5, 5).
    box->SetTransform(AFFINEMATRIX(0, -9, 9, 0, 5, 5));
    EXPECT_NE(getMiddle(*box), before);
    EXPECT_EQ(getMiddle(*copy), before);
}

// A scene without depth turns, mirrors and moves as the flat symbol of the same size does.
TEST_F(SceneSymbol, TurnsAsOtherSymbolsDo)
{
    const struct {
        const char* what;
        void (*change)(CSymbol& symbol);
    } changes[] = {{"turned about another point", [](CSymbol& s) { s.Rotate({500, 800}, 900); }},
                   {"turned and turned again",
                    [](CSymbol& s) {
                        s.Rotate({0, 0}, 900);
                        // 90 and 270 degrees make a full turn, but about two different points.
                        // What is left is a shift of 300 along both axes, which is lost if only
                        // the angles are added up.
                        s.Rotate({300, 0}, 2700);
                    }},
                   {"turned by less", [](CSymbol& s) { s.Rotate({500, 800}, 300); }},
                   {"moved, then turned",
                    [](CSymbol& s) {
                        s.MoveBy({1000, 2000});
                        s.Rotate({0, 0}, 900);
                    }},
                   {"scaled, then turned",
                    [](CSymbol& s) {
                        s.Scale({0, 0}, 2, 2);
                        s.Rotate({100, 0}, 900);
                    }},
                   {"squeezed, turned and mirrored",
                    [](CSymbol& s) {
                        // Squeezing before turning leaves a slanted shape, so the order of the
                        // three steps matters. The last one mirrors at x = 1000, where x becomes
                        // 2000 - x.
                        s.Scale({0, 0}, 2, 0.5);
                        s.Rotate({100, 0}, 300);
                        s.Scale({1000, 700}, -1, 1);
                    }},
                   {"mirrored", [](CSymbol& s) { s.Scale({1000, 700}, -2, 1); }},
                   {"mirrored both ways", [](CSymbol& s) { s.Scale({1000, 700}, -1, -1); }},
                   {"given a turned transform",
                    [](CSymbol& s) { s.SetTransform(AFFINEMATRIX(0, -2, 2, 0, 300, 400)); }}};
    for (const auto& change : changes) {
        const auto box = MakeBox(400, 200);
        // The stored position must not show in the results: the flat symbol lies around the
        // origin, and the bounds are compared without adding 3000 or 2000.
        SetPlace(*box, {3000, 2000});
        const CSymbolRef flat = MakeRef<CShapeSymbol>(new CRectShape({-200, -100, 200, 100}));
        change.change(*box);
        change.change(*flat);
        const RECT a = box->GetGeometryBounds(), b = flat->GetGeometryBounds();
        // The box has a side of 10 that shows when it is turned about another axis.
        EXPECT_NEAR(a.left, b.left, 2) << change.what;
        EXPECT_NEAR(a.top, b.top, 2) << change.what;
        EXPECT_NEAR(a.right, b.right, 2) << change.what;
        EXPECT_NEAR(a.bottom, b.bottom, 2) << change.what;
    }
}

TEST_F(SceneSymbol, StaysAsItIsWhenItIsGivenItsOwnTransform)
{
    const auto box = MakeBox(400, 200);
    // Uneven scaling followed by a turn gives a matrix that is more than a rotation, so it can't
    // be rebuilt from an angle alone.
    box->Scale({0, 0}, 2, 0.5);
    box->Rotate({100, 0}, 300);
    const AFFINEMATRIX turned = box->GetMatrix();
    // The matrix replaces the one in place. If it were applied on top of it, the box would be
    // scaled and turned twice.
    box->SetMatrix(turned);
    EXPECT_EQ(box->GetMatrix().b, turned.b);
}

// However far away the middle of the page is.
TEST_F(SceneSymbol, IsSeenFromTheSameSideOnATurnedPage)
{
    const auto box = MakeBox(400, 200);
    MATRIX4X3D& place = box->GetContent()->view.ChangeRoot()->matrix;
    S3dMatScale(place, 1, 1, 30, true);
    // Off the middle and deep, the box shows one of its side walls in perspective. Seen from
    // another place, that wall would add a different width to the bounds.
    place.m[9] = 300;
    box->SetPerspective(100, true);
    const RECT before = box->GetGeometryBounds();
    box->Rotate({5000, 0}, 1800);
    const RECT after = box->GetGeometryBounds();
    // Half a turn about (5000, 0) takes (x, y) to (10000 - x, -y), so left and right change
    // places, as do top and bottom.
    EXPECT_NEAR(after.left, 10000 - before.right, 2);
    EXPECT_NEAR(after.top, -before.bottom, 2);
    EXPECT_NEAR(after.right, 10000 - before.left, 2);
    EXPECT_NEAR(after.bottom, -before.top, 2);
}

// Whatever groups around it do, curved surfaces are as fine as on an upright page.
TEST_F(SceneSymbol, HasTheSameDetailInTurnedGroups)
{
    const CRefHandle<CSceneContentEx> content(new CSceneContentEx);
    content->view.SetRoot(new CS3dSolidShape(S3DKIND_SPHERE_SHAPE));
    CSceneSymbolEx scene(content.Get());
    CRenderContext context(RC_DC);
    // At 45 degrees an upright box around a turned one is larger by up to the root of 2. A detail
    // taken from such a box would differ from the one at 0 degrees.
    for (const int degrees : {0, 30, 45, 44, 90, 180}) {
        AFFINEMATRIX turn;
        XformRotateAbout(turn, {500, 700}, degrees * std::numbers::pi / 180);
        // The turn holds for as long as this object lives, so it is gone before the next angle is
        // tried.
        const TransformLevel group(context, turn);
        scene.SetQuality(1, true); // forgets the detail
        scene.FitDetail(context);
        const CS3dShapeBase* const root = scene.GetContent()->view.GetRoot();
        EXPECT_EQ(static_cast<const CS3dSolidShape&>(*root).GetDetail(), 2000) << degrees;
    }
}

std::string PlayRecorded(CSymbol& symbol, int width, int height, double scale = 1, int smaller = 1)
{
    CMetafileRenderContext recording(nullptr);
    // The window extent tells the player how large the recorded picture is. It is what lets the
    // same recording fill a canvas that is several times smaller.
    SetWindowExtEx(recording.GetDC(), width, height, nullptr);
    recording.SetWorldMatrix({scale, 0, 0, scale, 0, 0});
    symbol.Draw(recording, 0);
    const HMETAFILE metafile = recording.DetachMetafile();
    const Canvas played(width / smaller, height / smaller);
    CDCRenderContext view(played.dc);
    GreDrawMetafile(view, metafile, {0, 0, played.width, played.height}, 0);
    // Detaching has passed the handle to this function, so it has to be deleted here once it has
    // been played.
    DeleteMetaFile(metafile);
    return played.Picture();
}

// Programs that smooth the sides of each face show what lies below where two meet.
TEST_F(SceneSymbol, HasFacesThatReachUnderEachOtherInMetafiles)
{
    constexpr int width = 200;
    const auto box = MakeBox(16000, 400);
    box->MoveTo({10000, 200});
    const auto countPainted = [&] {
        // The canvas is one row high, so this counts painted columns.
        return std::ranges::count_if(PlayRecorded(*box, width, 1, 0.01),
                                     [](char pixel) { return pixel != '.' && pixel != '\n'; });
    };
    // At a scale of 0.01 the box is 160 pixels wide. Without a line the face reaches a pixel
    // farther on both sides. With a hairline it need not, and only the line's last pixel is added.
    EXPECT_EQ(countPainted(), 162);
    box->SetLineStyle(GreBlackHairline, 0);
    EXPECT_EQ(countPainted(), 161);
}

// Where the picture is shown small, faces are as thin as lines.
TEST_F(SceneSymbol, HasNoGapsInSmallMetafiles)
{
    constexpr double size = 16000;
    const CRefHandle<CS3dSolidShape> pillar(new CS3dSolidShape(S3DKIND_CYLINDER_SHAPE));
    S3dMatScale(pillar->matrix, size, size, size, true);
    S3dMatRotateAboutAxis(pillar->matrix, {}, {1, 1, 0}, 0.5);
    const auto symbol = MakeBox(size, size, SCENE_FLAT);
    auto* const content = static_cast<CSceneContentEx*>(symbol->GetContent());
    content->view.SetRoot(pillar.Get());
    content->SetUseAppearance(true, true);
    symbol->MoveTo({10000, 10000});
    // The pillar is recorded about 320 pixels wide and played at a tenth of that, so many of its
    // faces are narrower than a pixel and could fall between two.
    std::istringstream rows(PlayRecorded(*symbol, 400, 400, 0.02, 10));
    for (std::string row; std::getline(rows, row);) {
        const size_t first = row.find_first_not_of('.'), last = row.find_last_not_of('.');
        // From the first to the last painted pixel a row must have no gap. An empty row finds
        // neither, which makes both equal, and where no dot follows, the result of find is larger
        // than any position.
        EXPECT_TRUE(first == last || row.find('.', first) > last) << row;
    }
}

// Smooth faces are flat there. Without a material they take the first colour of the fill, and so do
// lines that have a style of their own.
TEST_F(SceneSymbol, HasTheSameColoursInMetafiles)
{
    CHatchFill hatch(0);
    // Two colours that can be told apart show which one a face takes when the hatch can't be used.
    hatch.lineColor = GreRed;
    hatch.background = GreBlue;
    for (const uint32_t mode : {SCENE_GOURAUD, SCENE_PIXELS}) {
        const auto box = MakeBox(8, 6);
        box->MoveTo({10, 5});
        box->SetFillStyle(&hatch, 0);
        box->SetRenderMode(mode, false);
        CS3dShapeBase* const cube = box->GetContent()->view.ChangeRoot();
        cube->SetMaterial(new CS3dDefaultMaterial);
        const CRefHandle<CS3dGroupNode> group(new CS3dGroupNode);
        // The group has to hold the cube before SetRoot puts the group in its place, since the
        // view may have the only other reference.
        group->AddChild(cube);
        for (const float y : {-4.0f, 4.0f}) {
            auto* const line = new CS3dLineGeometry;
            line->SetPoints(std::array{VEC3F{-12, y, 0}, VEC3F{12, y, 0}}, {0, 1, 0});
            // One line is thinner than a pixel and the other 2 wide, so both ways of drawing a
            // line are compared. They are longer than the canvas and stick out of the box on
            // either side.
            line->SetForm({.width = y < 0 ? 0.1 : 2});
            auto* const shape = new CS3dLineShape;
            shape->SetGeometry(line);
            shape->SetLineAttribute(
                new CS3dLineAttribute(std::make_unique<CSolidLine>(0, GreGreen)));
            group->AddChild(shape);
        }
        box->GetContent()->view.SetRoot(group.Get());
        EXPECT_EQ(PlayRecorded(*box, 20, 10), Draw(*box)) << mode;
    }
}

TEST_F(SceneSymbol, BecomesPathsThatLookTheSame)
{
    const auto box = MakeBox(12, 6, SCENE_FLAT);
    // Turned by 0.7, about 40 degrees, the box shows its front and one side wall, which are the
    // two paths expected below.
    S3dMatRotateY(box->GetContent()->view.ChangeRoot()->matrix, 0.7);
    box->MoveTo({10, 5});
    // This context has no canvas. It is there to measure with, while the paths are drawn to
    // another one.
    CRenderContext context(RC_DC);
    const auto paths = box->ConvertToSymbols(context);
    ASSERT_TRUE(paths);
    EXPECT_EQ(paths->GetCount(), 2u) << "the sides that can be seen";
    Canvas canvas(20, 10);
    CDCRenderContext target(canvas.dc);
    paths->Draw(target, 0);
    EXPECT_EQ(canvas.Picture(), Draw(*box));
}

TEST_F(SceneSymbol, BecomesHairlinesWhereItsLinesAreThin)
{
    auto* const line = new CS3dLineGeometry;
    // Three points with a bend between them, so the path must keep the joint and not just the two
    // ends.
    line->SetPoints(std::array{VEC3F{-6, -2, 0}, VEC3F{2, 3, 0}, VEC3F{6, 3, 0}}, {0, 1, 0});
    line->SetForm({.width = 0.1});
    const CRefHandle<CS3dLineShape> shape(new CS3dLineShape);
    shape->SetGeometry(line);
    shape->SetMaterial(new CPaint({0, 1, 0}));
    shape->SetLineAttribute(new CS3dLineAttribute(std::make_unique<CSolidLine>()));
    const CRefHandle<CSceneContentEx> content(new CSceneContentEx);
    content->view.SetRoot(shape.Get());
    CSceneSymbolEx scene(content.Get());
    scene.SetFillStyle(&kRed, 0);
    scene.SetRenderMode(SCENE_FLAT, false);
    scene.MoveTo({10, 5});
    CRenderContext context(RC_DC);
    const auto paths = scene.ConvertToSymbols(context);
    ASSERT_TRUE(paths);
    Canvas canvas(20, 10);
    CDCRenderContext target(canvas.dc);
    paths->Draw(target, 0);
    EXPECT_EQ(canvas.Picture(), Draw(scene));
    // Green is the shape's own material, not the red fill. This also makes sure that the two equal
    // pictures aren't both empty.
    EXPECT_NE(canvas.Picture().find('g'), std::string::npos);
}

TEST_F(SceneSymbol, ShowsItsEdgesWhereNothingIsFilled)
{
    const auto box = MakeBox(8, 6);
    box->MoveTo({5, 5});
    box->SetLineStyle(nullptr, 0);
    // Black edges must come from the line style alone, so without one there are none. The three
    // pictures differ only in line and fill.
    EXPECT_EQ(Draw(*box, 10, 10).find('#'), std::string::npos);
    box->SetLineStyle(GreBlackHairline, 0);
    const std::string filled = Draw(*box, 10, 10);
    EXPECT_NE(filled.find('r'), std::string::npos);
    box->SetFillStyle(GreNoFill, 0);
    const std::string edges = Draw(*box, 10, 10);
    EXPECT_EQ(edges.find('r'), std::string::npos);
    EXPECT_NE(edges.find('#'), std::string::npos);

    // From the front, its paths have the same.
    for (const uint32_t mode : {SCENE_FLAT, SCENE_GOURAUD}) {
        // The edges found in the own-fill mode are the measure for the lit ones, which must turn
        // into the same strokes when they become paths.
        box->SetRenderMode(mode, false);
        CRenderContext measuring(RC_DC);
        const auto paths = box->ConvertToSymbols(measuring);
        ASSERT_TRUE(paths);
        const Canvas canvas(10, 10);
        CDCRenderContext context(canvas.dc);
        paths->Draw(context, 0);
        EXPECT_EQ(canvas.Picture(), edges) << mode;
    }

    // A body that shows nothing ends no page.
    const CRefHandle<CS3dGroupNode> bodies(new CS3dGroupNode);
    bodies->AddChild(box->GetContent()->view.ChangeRoot());
    // This shape has no geometry, so it has nothing to draw. Draw must still return true, and the
    // box beside it must look as before.
    bodies->AddChild(new CS3dShapeNode);
    box->GetContent()->view.SetRoot(bodies.Get());
    const Canvas canvas(10, 10);
    CDCRenderContext context(canvas.dc);
    EXPECT_TRUE(box->Draw(context, 0));
    EXPECT_EQ(canvas.Picture(), edges);
}

} // namespace
