// Meshes and the solids made of them: closed, looking outward, as fine as they are large.
#include "scene3d/geometry/mesh_builders.h"
#include "scene3d/geometry/primitive_solids.h"
#include "scene3d/geometry/segment_count.h"
#include "scene3d/model/node_archive.h"
#include "scene3d/render/scene_view.h"
#include "scene3d/stage.h"
#include "storage/chunk_memory.h"

#include <gtest/gtest.h>

#include <numbers>

namespace
{

// Builds meshes and solids and checks them by figures that come out right only for sound shapes.
// GetVolume sums signed volumes to show that extruded and turned meshes close, and CWitness counts
// from which side the faces of the ready-made solids are shaded. Small stages show the estimate of
// a cube and the lines of its box. The storing tests write nodes through a CS3dArchive into a
// ChunkMemory and read them back in the same order.
constexpr double kTurn = 2 * std::numbers::pi;

// Positive when the faces look outward, and right only when none is missing.
double GetVolume(const CS3dPolyMesh& mesh)
{
    // A triangle makes a tetrahedron with the origin, whose signed volume is a dot (b cross c)
    // over 6. In a closed mesh the parts outside the body cancel out, so the origin may lie
    // anywhere; with a face missing, the sum would depend on its place.
    double volume = 0;
    for (size_t i = 0; i < mesh.GetFaceCount(); ++i) {
        const std::span<const int32_t> face = mesh.GetFace(i);
        const auto at = [&](size_t corner) { return mesh.vertices[size_t(face[corner])]; };
        // A face with n corners is cut into a fan of n - 2 triangles around its corner 0; fewer
        // than three corners add nothing.
        for (size_t k = 2; k < face.size(); ++k)
            volume += S3dVecDot(at(0), S3dVecCross(at(k - 1), at(k))) / 6;
    }
    return volume;
}

TEST(MeshBuilders, CloseWhatTheyDrawOut)
{
    const VEC3F square[] = {{1, 1, 0}, {-1, 1, 0}, {-1, -1, 0}, {1, -1, 0}};
    // The square has an area of 4, so a depth of 3 gives 12, and leaning it sideways changes
    // nothing. Scaled by 0.5, the far end has an area of 1, and the stump holds 3 / 3 * (4 + 1 +
    // sqrt(4 * 1)) = 7.
    const struct {
        S3DEXTRUSION extrusion;
        double volume;
    } cases[] = {{{.offset = {0, 0, -3}, .hasCaps = true}, 12},
                 {{.offset = {5, 5, -3}, .steps = 4, .hasCaps = true}, 12},
                 {{.offset = {0, 0, -3},
                   .hasCaps = true,
                   .capRule = S3DNORMAL_SUM,
                   .isTriangulated = true,
                   .scaleX = 0.5,
                   .scaleY = 0.5},
                  7}};
    for (const auto& c : cases) {
        CS3dPolyMesh mesh;
        S3dMeshExtrude(mesh, square, c.extrusion);
        EXPECT_NEAR(std::fabs(GetVolume(mesh)), c.volume, 1e-5);
        EXPECT_EQ(mesh.faceNormals.size(), mesh.GetFaceCount());
    }
}

TEST(MeshBuilders, CloseWhatTheyTurn)
{
    const std::vector<VEC3F> cylinder{{0, 0, 0}, {2, 0, 0}, {2, 3, 0}, {0, 3, 0}};
    const std::vector<VEC3F> ring{{2, 0, 0}, {3, 0, 0}, {3, 1, 0}, {2, 1, 0}};
    constexpr uint32_t segments = 64;
    // For radius 1 this is about 3.1365; with pi itself the cylinder would be off by 0.06, far
    // beyond the tolerance.
    const double circle = segments / 2.0 * std::sin(kTurn / segments); // area of the polygon
    CS3dPolyMesh solid, hollow;
    S3dMeshRevolve(solid, cylinder, kTurn, segments, false);
    S3dMeshRevolve(hollow, ring, kTurn, segments, false);
    // The two points on the axis stay single, and the other two are repeated 64 times: 2 + 128 =
    // 130.
    EXPECT_EQ(solid.vertices.size(), 2 + 2 * segments) << "the axis is shared";
    EXPECT_NEAR(GetVolume(solid), circle * 4 * 3, 1e-4);
    EXPECT_NEAR(GetVolume(hollow), circle * (9 - 4), 1e-4);
}

TEST(SegmentCount, FollowsTheSize)
{
    EXPECT_EQ(S3dSegmentCount(0.25, 1, kTurn, 1024), 8u);
    EXPECT_EQ(S3dSegmentCount(10, 1, kTurn, 1024), 14u); // 13.98 and 13 would do
    EXPECT_EQ(S3dSegmentCount(1e9, 0, kTurn, 1024), 1024u);
    // NAN must end in a usable count too, since comparing with it is false and converting it to an
    // integer is undefined.
    EXPECT_EQ(S3dSegmentCount(NAN, 1, kTurn, 1024), 8u);
}

// Notes from which side the faces are seen.
class CWitness final : public CS3dMaterial
{
public:
    CObjectRef Clone() override { return nullptr; }
    bool Read(CS3dArchive&) override { return false; }
    bool Write(CS3dArchive&) override { return false; }
    uint32_t GetTypeId() const override { return S3DKIND_COLOR_MATERIAL; }
    // A face counts as outward when its normal leads away from the origin at the shaded point.
    // This suits convex bodies around the origin; a product of 0 counts as inward.
    VEC3F Shade(const VEC3F& point, const VEC3F& normal, const VEC3F&,
                const S3DLIGHTS&) const override
    {
        ++(S3dVecDot(point, normal) > 0 ? outward : inward);
        return {};
    }

    mutable int outward = 0, inward = 0;
};

TEST(Solids, LookOutwardOnAllSides)
{
    const struct {
        uint32_t kind;
        int faces;
    } solids[] = {{S3DKIND_CUBE_SHAPE, 6},
                  {S3DKIND_PYRAMID_SHAPE, 5},
                  {S3DKIND_CONE_SHAPE, 8 + 1},
                  {S3DKIND_CYLINDER_SHAPE, 8 + 2},
                  {S3DKIND_SPHERE_SHAPE, 8 * 16}};
    for (const auto& solid : solids) {
        Stage stage(4, 4);
        const CRefHandle<CWitness> witness(new CWitness);
        CS3dSolidShape shape(solid.kind);
        // The two eyes lie far off and opposite each other, so a face hidden from one is seen by
        // the other. Both passes add to the same witness, and the sum is right only if no face is
        // shaded twice or left out.
        for (const float side : {1000.0f, -1000.0f}) {
            stage.camera.SetEye({side / 3, side / 2, side});
            S3DRENDERSTATE state = stage.MakeState(S3DMODE_FLAT);
            CS3dPolygonRenderer renderer;
            state.polygons = &renderer;
            state.place.material = witness.Get();
            state.place.Enter(shape);
            EXPECT_TRUE(shape.Draw(state));
        }
        EXPECT_EQ(witness->outward, solid.faces) << std::hex << solid.kind;
        EXPECT_EQ(witness->inward, 0) << std::hex << solid.kind;
    }
}

TEST(Solids, TellHowMuchTheyWouldDraw)
{
    const CRefHandle<CS3dSolidShape> cube(new CS3dSolidShape(S3DKIND_CUBE_SHAPE));
    CS3dView view;
    view.SetRoot(cube.Get());
    Stage stage(4, 4);
    EXPECT_TRUE(view.Draw(stage.context, 0, S3DMODE_ESTIMATE));
    EXPECT_EQ(cube->GetEstimate().bytes, 624u);
    EXPECT_EQ(cube->GetEstimate().faces, 6u);
    // Six faces with four corners of their own make 24; the eight corners of the cube are not
    // shared.
    EXPECT_EQ(cube->GetEstimate().vertices, 24u);
}

// From the front a cube is one side; the corner at which two lines end is left out.
TEST(Solids, ShowTheEdgesOfTheirBox)
{
    Stage stage(8, 8);
    CS3dSolidShape cube(S3DKIND_CUBE_SHAPE);
    S3dMatScale(cube.matrix, 5, 5, 5, true);
    stage.context.SetLineStyle(GreBlackHairline, false);
    S3DRENDERSTATE state = stage.MakeState(S3DMODE_BOXES);
    const CRefHandle<CS3dMaterial> plain(new CS3dDefaultMaterial);
    state.place.material = plain.Get();
    state.place.Enter(cube);
    EXPECT_TRUE(cube.Draw(state));
    EXPECT_EQ(stage.canvas.Picture(), "........\n........\n..#####.\n..#...#.\n"
                                      "..#...#.\n..#...#.\n..#####.\n........\n");
}

TEST(Solids, HaveADetailOfTheirOwnAsCopies)
{
    const auto sphere = MakeRef<CS3dSolidShape>(S3DKIND_SPHERE_SHAPE), copy = CloneRef(*sphere);
    // The detail set on the copy may not reach a geometry that the original still uses.
    EXPECT_TRUE(copy->SetDetail(77));
    EXPECT_TRUE(copy->GetGeometry()->HasDetail(77));
    EXPECT_FALSE(sphere->GetGeometry()->HasDetail(77));
}

TEST(Solids, AreStoredWithTheirDetail)
{
    CS3dSolidShape sphere(S3DKIND_SPHERE_SHAPE), cube(S3DKIND_CUBE_SHAPE);
    EXPECT_TRUE(sphere.SetDetail(77));
    EXPECT_FALSE(cube.SetDetail(77));
    const ChunkMemory memory([&](CChunkStream& stream) {
        CS3dArchive archive(stream);
        return S3dWriteNode(archive, sphere) && S3dWriteNode(archive, cube);
    });
    EXPECT_TRUE(memory.ReadBack([](CChunkStream& stream) {
        CS3dArchive archive(stream);
        CRefHandle<CS3dSolidShape> first, second;
        EXPECT_TRUE(S3dReadNodeAs(archive, S3DCAT_SHAPE, first));
        EXPECT_EQ(first->GetDetail(), 77);
        EXPECT_EQ(first->GetGeometry()->GetTypeId(), S3DKIND_SPHERE);
        return S3dReadNodeAs(archive, S3DCAT_SHAPE, second) &&
               second->GetTypeId() == S3DKIND_CUBE_SHAPE;
    }));
}

TEST(StoredMesh, KeepsToItsVertices)
{
    CS3dPolyMesh mesh;
    const VEC3F corners[] = {{0, 0, 0}, {4, 0, 0}, {0, 3, 0}};
    S3dMeshSetPolygon(mesh, corners);
    // The mesh is captured by reference, so later calls store it with the changes made below.
    const auto reread = [&](CRefHandle<CS3dPolyMesh>& read) {
        const ChunkMemory memory([&](CChunkStream& stream) {
            CS3dArchive archive(stream);
            return S3dWriteNode(archive, mesh);
        });
        return memory.ReadBack([&](CChunkStream& stream) {
            CS3dArchive archive(stream);
            return S3dReadNodeAs(archive, S3DCAT_GEOMETRY, read);
        });
    };
    CRefHandle<CS3dPolyMesh> read;
    S3DBOUNDS box;
    ASSERT_TRUE(reread(read));
    EXPECT_TRUE(read->GetBounds(box));
    EXPECT_EQ(box, (S3DBOUNDS{{0, 0, 0}, {}, {4, 3, 0}}));
    EXPECT_TRUE(std::ranges::equal(read->GetFace(0), mesh.GetFace(0)));

    mesh.vertices.pop_back();
    EXPECT_FALSE(reread(read)) << "a face without its vertex";
    // Put back first, so that the surplus normal is the one thing wrong in the next round.
    mesh.vertices.push_back(corners[2]);
    mesh.faceNormals.emplace_back();
    EXPECT_FALSE(reread(read)) << "a normal without its face";
}

} // namespace
