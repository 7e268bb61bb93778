// Shapes and groups: what they take over from those around them, and what they store.
#include "engine/styles/solid_line.h"
#include "scene3d/model/group_node.h"
#include "scene3d/model/node_archive.h"
#include "scene3d/model/shape_node.h"
#include "scene3d/stage.h"
#include "storage/chunk_memory.h"

#include <gtest/gtest.h>

namespace
{

using ShapeHandle = CRefHandle<CS3dShapeBase>;

// A square of four units, moved to the right.
ShapeHandle MakeSquare(double right, CS3dMaterial* material = nullptr)
{
    const CRefHandle<CS3dShapeNode> shape(new CS3dShapeNode);
    shape->SetGeometry(new CPanel({{{-2, -2, 0}, {2, -2, 0}, {2, 2, 0}, {-2, 2, 0}}}));
    // Element 9 is the shift along x, so 4 moves the square from columns 4 to 7 of the picture to
    // columns 8 to 11.
    shape->matrix.m[9] = right;
    shape->SetMaterial(material);
    return shape;
}

CRefHandle<CS3dGroupNode> MakeGroup(const std::vector<ShapeHandle>& children)
{
    const CRefHandle<CS3dGroupNode> group(new CS3dGroupNode);
    for (const ShapeHandle& child : children)
        group->AddChild(child.Get());
    return group;
}

std::string Draw(CS3dShapeBase& root)
{
    Stage stage(12, 2);
    S3DRENDERSTATE state = stage.MakeState(S3DMODE_FLAT);
    CS3dPolygonRenderer renderer;
    // The renderer must be in the state before the root is drawn. It collects the polygons, and
    // its own Draw puts them on the canvas after Finish.
    state.polygons = &renderer;
    state.place.Enter(root);
    root.Draw(state);
    renderer.Finish(state);
    renderer.Draw(state, false);
    // Both rows show the same kind of strip, so the first twelve characters are enough; a line
    // break follows them.
    return stage.canvas.Picture().substr(0, 12);
}

TEST(SceneGroup, GivesItsPlaceAndMaterialToWhatLiesInside)
{
    const CRefHandle<CS3dMaterial> red(new CPaint({1, 0, 0})), blue(new CPaint({0, 0, 1}));
    const auto inner = MakeGroup({MakeSquare(0), MakeSquare(4, blue.Get())});
    const auto outer = MakeGroup({MakeSquare(-4), inner});
    EXPECT_EQ(Draw(*outer), "........bbbb") << "nothing shows without a material";
    outer->SetMaterial(red.Get());
    EXPECT_EQ(Draw(*outer), "rrrrrrrrbbbb");
    // Moving the outer group takes along what lies in the inner one. The leftmost square leaves
    // the picture, and blue ends at column 7.
    outer->matrix.m[9] = -4;
    EXPECT_EQ(Draw(*outer), "rrrrbbbb....");

    S3DBOUNDS box;
    S3DBUDGET budget;
    EXPECT_TRUE(outer->GetLocalBounds(box, budget));
    // These bounds are in the group's own space: its shift by -4 is left out, but those of its
    // children are in.
    EXPECT_EQ(box, (S3DBOUNDS{{-6, -2, 0}, {}, {6, 2, 0}}));
    // Three squares and two groups.
    EXPECT_EQ(outer->GetDrawWeight(), 5u);
}

// Forty groups, each of which holds the next one twice.
TEST(SceneGroup, EndsAWalkThatWouldTakeForever)
{
    ShapeHandle tower = MakeSquare(0);
    // Only 41 nodes exist, but a walk meets the square 2 to the power of 40 times. Bounds and
    // drawing therefore have to give up with false, and the weight has to stop at its upper limit
    // instead of overflowing.
    for (int i = 0; i < 40; ++i)
        tower = MakeGroup({tower, tower});
    const CRefHandle<CS3dMaterial> red(new CPaint({1, 0, 0}));
    tower->SetMaterial(red.Get());
    S3DBOUNDS box;
    S3DBUDGET budget;
    EXPECT_FALSE(tower->GetLocalBounds(box, budget));
    EXPECT_EQ(tower->GetDrawWeight(), uint32_t(INT32_MAX));
    Stage stage(4, 4);
    S3DRENDERSTATE state = stage.MakeState(S3DMODE_RELEASE);
    EXPECT_FALSE(tower->Draw(state));
}

TEST(SceneGroup, IsStoredWithItsChildren)
{
    const CRefHandle<CS3dMaterial> phong(new CS3dPhongMaterial);
    const ShapeHandle shared(new CS3dShapeNode), first(new CS3dShapeNode);
    const auto group = MakeGroup({first, shared, shared});
    group->SetMaterial(phong.Get());
    first->SetLineAttribute(
        new CS3dLineAttribute(std::make_unique<CSolidLine>(0, ColorRGB(1, 2, 3))));
    EXPECT_TRUE(first->SetDetail(7));
    // A detail of 0 is refused and leaves the 7 in place, which is what gets stored.
    EXPECT_FALSE(first->SetDetail(0));
    const ChunkMemory memory([&](CChunkStream& stream) {
        CS3dArchive archive(stream);
        return S3dWriteNode(archive, *group);
    });
    CRefHandle<CS3dGroupNode> read;
    EXPECT_TRUE(memory.ReadBack([&](CChunkStream& stream) {
        CS3dArchive archive(stream);
        return S3dReadNodeAs(archive, S3DCAT_SHAPE, read);
    }));
    ASSERT_TRUE(read);
    EXPECT_EQ(read->GetMaterial()->GetTypeId(), S3DKIND_PHONG_MATERIAL);
    // Asserted, because the lines below index the children.
    ASSERT_EQ(read->GetChildren().size(), 3u);
    // The child held twice must come back as one object, not as two equal ones.
    EXPECT_EQ(read->GetChildren()[1].Get(), read->GetChildren()[2].Get());
    const auto& child = static_cast<const CS3dShapeNode&>(*read->GetChildren()[0]);
    EXPECT_EQ(child.GetDetail(), 7);
    ASSERT_TRUE(child.GetLineAttribute());
    EXPECT_EQ(child.GetLineAttribute()->GetStyle()->GetColor1().rgb.g, 2);
}

} // namespace
