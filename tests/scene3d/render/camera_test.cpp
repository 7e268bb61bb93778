// What the camera sees, and how it is stored.
#include "scene3d/render/camera.h"

#include "scene3d/model/node_archive.h"
#include "storage/chunk_memory.h"

#include <gtest/gtest.h>

#include <cstring>

namespace
{

// Sends single points through the camera's view matrix, Project and Unproject and compares them
// with values worked out by hand, then stores a camera and reads it back. A newly made camera is
// the known start, and no state passes from one test to the next. View space has the eye at zero
// and looks along negative z. A viewport gives the distance from the middle to the edge on either
// axis, so half the view width lands on 200 here.
constexpr S3DVIEWPORT kViewport{200, 100};

VEC3F Project(const CS3dSceneRoot& camera, VEC3F point)
{
    camera.Project({&point, 1}, kViewport);
    return point;
}

void ExpectNear(const VEC3F& a, const VEC3F& b, double tolerance = 1e-3)
{
    EXPECT_NEAR(a.x, b.x, tolerance);
    EXPECT_NEAR(a.y, b.y, tolerance);
    EXPECT_NEAR(a.z, b.z, tolerance);
}

TEST(SceneCamera, LooksFromTheEyeToTheTarget)
{
    CS3dSceneRoot camera; // from (150, 150, 150) to the origin, 150 wide there
    ExpectNear(S3dXformPoint({}, camera.GetViewMatrix()), {0, 0, -259.8076f});
    // The step (1, 0, -1) is square to the line of sight (1, 1, 1), so the depth stays and its
    // whole length, the root of 2, goes to x.
    ExpectNear(S3dXformPoint({1, 0, -1}, camera.GetViewMatrix()), {1.41421f, 0, -259.8076f});
    EXPECT_TRUE(camera.SeesFront({}, {1, 0, 0}));
    EXPECT_FALSE(camera.SeesFront({}, {-1, 0, 0}));
    // From this point to the eye is (-50, 150, 150), whose product with the normal is 50, so the
    // front shows. In parallel projection only the direction (1, 1, 1) counts, and the product is
    // -1.
    EXPECT_TRUE(camera.SeesFront({200, 0, 0}, {-1, 0, 0})) << "it is beside the eye";
    camera.SetProjection(S3DPROJ_PARALLEL);
    EXPECT_FALSE(camera.SeesFront({200, 0, 0}, {-1, 0, 0}));
}

TEST(SceneCamera, BringsPointsToTheScreenAndBack)
{
    for (const uint32_t projection : {S3DPROJ_PARALLEL, S3DPROJ_PERSPECTIVE}) {
        CS3dSceneRoot camera;
        camera.SetProjection(projection);
        // The view width of 150 holds at any depth in parallel projection, but in perspective only
        // at the distance of the target.
        const float distance = projection == S3DPROJ_PARALLEL ? 10 : 259.8076f;
        const VEC3F corner{75, 75, -distance};
        const VEC3F screen = Project(camera, corner);
        EXPECT_NEAR(screen.x, 200, 1e-3);
        EXPECT_NEAR(screen.y, 100, 1e-3);
        VEC3F back{screen.x, screen.y, corner.z};
        camera.Unproject({&back, 1}, kViewport);
        ExpectNear(back, corner);
    }
    const CS3dSceneRoot perspective{};
    EXPECT_FALSE(perspective.IsAhead({1, 2, 0}));
    EXPECT_EQ(Project(perspective, {1, 2, 3}), (VEC3F{1, 2, 3})) << "behind the eye";
}

TEST(SceneCamera, MeasuresDepthWithAMarginAroundTheScene)
{
    const struct {
        float nearest, farthest; // before the eye
        double nearDistance, farDistance;
    } cases[] = {{100, 400, 1, 1400}, {5000, 9000, 3000, 10000}};
    for (const auto& c : cases) {
        CS3dSceneRoot camera;
        camera.SetEye({0, 0, 1});
        // The eye at z = 1 looks down to the origin, so a distance d before it is z = 1 - d: 400
        // gives -399, the low corner, and 100 gives -99, the high one.
        camera.SetDepthRange({{0, 0, 1 - c.farthest}, {}, {0, 0, 1 - c.nearest}});
        EXPECT_NEAR(Project(camera, {0, 0, float(-c.nearDistance)}).z, 0, 1e-6);
        EXPECT_NEAR(Project(camera, {0, 0, float(-c.farDistance)}).z, 1, 1e-6);
        EXPECT_NEAR(camera.GetDepthRange(), c.farDistance - c.nearDistance, 1e-6);
    }
}

TEST(SceneCamera, SeesSomethingWhateverAFileSays)
{
    CS3dSceneRoot camera;
    camera.SetEye({0, 0, 0});
    camera.SetViewWidth(0);
    ExpectNear(S3dXformPoint({1, 2, -3}, camera.GetViewMatrix()), {1, 2, -3});
    EXPECT_TRUE(std::isfinite(Project(camera, {1, 2, -3}).x));
    camera.SetEye({0, 5, 0}); // up is where it looks from
    // Up and the line of sight are parallel here, which leaves their cross product zero. A
    // determinant of 1 shows that the axes still form a rotation.
    EXPECT_NEAR(S3dMatDeterminant(camera.GetViewMatrix()), 1, 1e-6);
}

TEST(SceneCamera, IsStoredWithTheSizeThatItAlwaysTold)
{
    CS3dSceneRoot camera;
    const ChunkMemory memory([&](CChunkStream& stream) {
        CS3dArchive archive(stream);
        return camera.Write(archive);
    });
    memory.ReadBack([&](CChunkStream& stream) {
        const uint8_t* const bytes = stream.Peek(60 + 12 + 34);
        constexpr uint8_t head[] = {0, 0x10, 0, 0, 28, 0, 0, 0, 1, 0, 0, 0};
        EXPECT_EQ(std::memcmp(bytes + 60, head, sizeof head), 0);
        EXPECT_EQ(bytes[104], S3DPROJ_PERSPECTIVE);
        return true;
    });
    camera.SetEye({1, 2, 3});
    camera.SetProjection(S3DPROJ_PARALLEL);
    camera.SetViewWidth(77);
    camera.name = "eye";
    const ChunkMemory changed([&](CChunkStream& stream) {
        CS3dArchive archive(stream);
        return S3dWriteNode(archive, camera);
    });
    EXPECT_TRUE(changed.ReadBack([&](CChunkStream& stream) {
        CS3dArchive archive(stream);
        CRefHandle<CS3dSceneRoot> read;
        if (!S3dReadNodeAs(archive, S3DCAT_SCENE, read)) return false;
        EXPECT_EQ(read->name, "eye");
        EXPECT_EQ(read->GetEye(), (VEC3F{1, 2, 3}));
        // Half of 77 reaches the edge at depth 1 only in parallel projection, so this proves that
        // both the width and the projection were read.
        EXPECT_EQ(Project(*read, {77 / 2.0f, 0, -1}).x, 200);
        return true;
    }));
}

} // namespace
