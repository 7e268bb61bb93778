// What a scene keeps of its last picture.
#include "scene3d/render/scene_view.h"

#include "scene3d/geometry/primitive_solids.h"
#include "scene3d/model/group_node.h"
#include "scene3d/stage.h"

#include <gtest/gtest.h>

namespace
{

// Draws small scenes through a view and checks what it keeps from one call to the next, in which
// order its faces come out, and how much of an edge or a very fine body is shown. The set-up looks
// down z in parallel projection with the view as wide as the viewport, so one unit is one pixel
// where the width is given in pixels. Drawing in a mode that adds no faces of its own reveals what
// the view still holds. The canvas is new for each drawing, while the view lives through the whole
// test.
void LookAlongZ(CS3dView& view, int32_t width)
{
    view.SetViewport({0, 0, width, -width});
    CS3dSceneRoot& camera = view.ChangeCamera();
    camera.SetEye({0, 0, 1000});
    camera.SetProjection(S3DPROJ_PARALLEL);
    camera.SetViewWidth(width);
}

TEST(SceneView, KeepsItsFlatPictureUntilItChanges)
{
    constexpr auto unknownMode = S3DRENDERMODE(6); // adds nothing to what is there
    CS3dView view;
    const CRefHandle<CS3dSolidShape> cube(new CS3dSolidShape(S3DKIND_CUBE_SHAPE));
    S3dMatScale(cube->matrix, 2, 2, 2, true);
    cube->SetMaterial(new CPaint({1, 0, 0}));
    view.SetRoot(cube.Get());
    LookAlongZ(view, 4);
    // A new stage starts empty, so a red pixel can only come from this call: in the unknown mode,
    // from faces that an earlier flat drawing left in the view.
    const auto shows = [&](S3DRENDERMODE mode) {
        Stage stage(4, 4);
        EXPECT_TRUE(view.Draw(stage.context, 0, mode));
        return stage.canvas.Picture().find('r') != std::string::npos;
    };
    EXPECT_FALSE(shows(unknownMode));
    EXPECT_TRUE(shows(S3DMODE_FLAT));
    EXPECT_TRUE(shows(unknownMode));
    view.AddLight(new CS3dDirectionalLight);
    // The new light has made the kept faces invalid, and they are dropped until the next flat
    // drawing. S3DMODE_RELEASE below drops them too and draws nothing itself.
    EXPECT_FALSE(shows(unknownMode));
    EXPECT_TRUE(shows(S3DMODE_FLAT));
    EXPECT_FALSE(shows(S3DMODE_RELEASE));
    EXPECT_FALSE(shows(unknownMode));
    EXPECT_TRUE(shows(S3DMODE_FLAT));
}

TEST(SceneView, ShowsTheNearestFaceLastOrFirst)
{
    const CRefHandle<CS3dGroupNode> group(new CS3dGroupNode);
    // The nearer face, blue at z = 1, is added first, so a picture in the order of adding would
    // end with red.
    for (const float z : {1.0f, 0.0f}) {
        auto* const face = new CS3dShapeNode;
        face->SetGeometry(new CPanel({{{-2, -2, z}, {2, -2, z}, {2, 2, z}, {-2, 2, z}}}));
        face->SetMaterial(new CPaint({1 - z, 0, z}));
        group->AddChild(face);
    }
    CS3dView view;
    view.SetRoot(group.Get());
    LookAlongZ(view, 4);
    // The cases run in turn on one view, so the faces left by one are there for the next. Faces
    // are handed over in the order of painting, the last being the one that shows. Flag 2 stops
    // the drawing but not the handing over.
    const struct {
        uint32_t flags;
        S3DRENDERMODE mode;
        const char *drawn, *handedOver;
    } cases[] = {{0, S3DMODE_FLAT, "b", "rb"},
                 {S3DDRAW_BACKWARD, S3DMODE_FLAT, "r", "br"},
                 {2, S3DMODE_FLAT, "refused", "rb"},
                 {S3DDRAW_BACKWARD, S3DRENDERMODE(7), "r", "br"},
                 {0, S3DMODE_WIREFRAME, ".", ""}};
    for (const auto& test : cases) {
        Stage stage(4, 4);
        const bool isDrawn = view.Draw(stage.context, test.flags, test.mode);
        EXPECT_EQ(isDrawn ? stage.canvas.Picture().substr(0, 1) : "refused", test.drawn);
        std::string handedOver;
        view.RenderToCallback(stage.context, test.flags, test.mode,
                              [&](const SHAPELIST&, const VEC3F& colour, S3DPART) {
                                  handedOver += colour.x > 0 ? 'r' : 'b';
                                  return true;
                              });
        EXPECT_EQ(handedOver, test.handedOver) << test.flags << ", " << test.mode;
    }
}

TEST(SceneView, ShowsEdgesAsFarAsTheyLieBeforeTheEye)
{
    Stage stage(8, 2);
    stage.camera.SetProjection(S3DPROJ_PERSPECTIVE);
    stage.context.SetLineStyle(GreBlackHairline, false);
    S3DRENDERSTATE state = stage.MakeState(S3DMODE_WIREFRAME);
    // The edge passes the eye's depth at x = 3. Its visible part starts at column 2 and runs off
    // to the right as the distance shrinks, so it has to be cut before the eye.
    const std::array edge{VEC3F{-2, 0, 0}, VEC3F{8, 0, 2000}}; // the eye is at 1000
    EXPECT_TRUE(S3dEmitPrimitive(state, {edge, {0, 0, 1}, true}));
    EXPECT_EQ(stage.canvas.Picture(), "........\n..######\n");
}

// Each of them would like to have half a million faces.
TEST(SceneView, ShowsAllBallsHoweverFineTheyAre)
{
    // The view is 300000 wide on 30 pixels. A ball then covers 9.6 of them, with the middles at 5,
    // 15 and 25, and the last one must not go short because the others took many faces.
    constexpr double size = 96000, apart = 1e5;
    const CRefHandle<CS3dGroupNode> balls(new CS3dGroupNode);
    for (const double x : {-apart, 0.0, apart}) {
        const CRefHandle<CS3dSolidShape> ball(new CS3dSolidShape(S3DKIND_SPHERE_SHAPE));
        S3dMatScale(ball->matrix, size, size, size, true);
        ball->matrix.m[9] = x;
        balls->AddChild(ball.Get());
    }
    balls->SetMaterial(new CPaint({1, 0, 0}));
    CS3dView view;
    view.SetRoot(balls.Get());
    view.SetViewport({0, 0, 30, -30});
    CS3dSceneRoot& camera = view.ChangeCamera();
    camera.SetEye({0, 0, 1e6f});
    camera.SetProjection(S3DPROJ_PARALLEL);
    camera.SetViewWidth(int32_t(3 * apart));
    for (const S3DRENDERMODE mode : {S3DMODE_FLAT, S3DMODE_GOURAUD}) {
        Stage stage(30, 1);
        EXPECT_TRUE(view.Draw(stage.context, 0, mode));
        const std::string row = stage.canvas.Picture();
        for (const size_t middle : {5, 15, 25})
            EXPECT_EQ(row[middle], 'r') << mode << ", " << middle;
    }
}

} // namespace
