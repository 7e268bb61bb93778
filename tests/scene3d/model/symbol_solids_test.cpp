// Solids made from the flat symbols of a drawing.
#include "scene3d/model/symbol_solids.h"

#include "geometry/shapes/shape_record.h"
#include "model/shapes/line_shape.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/shape_symbol.h"
#include "scene3d/geometry/extruded_outline.h"
#include "scene3d/geometry/lathe.h"
#include "scene3d/model/node_archive.h"
#include "scene3d/render/scene_view.h"
#include "scene3d/stage.h"
#include "storage/chunk_memory.h"

#include <gtest/gtest.h>

#include <numbers>

namespace
{

// Makes solids from flat outlines and checks them by their bounds, by small pictures and by the
// light on their sides. Extrude and Turn wrap a shape in a symbol and give it to a solid, whose
// bounds must also survive an archive. The outline and lathe geometries are instead put into a
// shape node and drawn by Draw, where one unit is one pixel.
S3DBOUNDS GetBounds(CS3dShapeBase& shape)
{
    S3DBOUNDS box;
    S3DBUDGET budget;
    EXPECT_TRUE(shape.GetLocalBounds(box, budget));
    return box;
}

CRefHandle<CS3dSymbolExtrusion> Extrude(CShape* outline, const CS3dSymbolExtrusion::FORM& form)
{
    const CRefHandle<CS3dSymbolExtrusion> solid(new CS3dSymbolExtrusion);
    solid->SetSymbol(new CShapeSymbol(outline));
    solid->SetForm(form);
    return solid;
}

CRefHandle<CS3dSymbolRevolution> Turn(CShape* outline, S3DAXIS axis, int32_t offset = 0)
{
    const CRefHandle<CS3dSymbolRevolution> solid(new CS3dSymbolRevolution);
    solid->SetSymbol(new CShapeSymbol(outline));
    solid->SetAxis(axis, offset);
    return solid;
}

TEST(SymbolSolid, LiesAroundTheOrigin)
{
    // A function and not a value, since each symbol is handed a new shape.
    const auto bar = [] { return new CRectShape({10, 0, 20, 4}); };
    // The bar is 10 by 4 and gets centred, whatever its place in the drawing. Halved and moved by
    // 10, its back reaches from 7.5 to 12.5. A line without height still becomes 2 high. Turned
    // about its left, the bar has a radius of 10, about its right one more, and an offset of 3
    // adds to the radius.
    const struct {
        const char* what;
        CRefHandle<CS3dSymbolSolid> solid;
        VEC3F minimum, maximum;
    } cases[] = {
        {"extruded", Extrude(bar(), {.depth = 7}), {-5, -2, -7}, {5, 2, 0}},
        {"with a smaller back aside",
         Extrude(bar(), {.depth = 7, .taperX = 0.5, .taperY = 0.5, .shearX = 10}),
         {-5, -2, -7},
         {12.5, 2, 0}},
        {"a line is a bar", Extrude(new CLineShape({0, 5}, {10, 5}), {}), {-5, -1, -1}, {5, 1, 0}},
        {"turned about its left", Turn(bar(), S3DAXIS_LEFT), {-10, -2, -10}, {10, 2, 10}},
        {"its right", Turn(bar(), S3DAXIS_RIGHT), {-11, -2, -11}, {11, 2, 11}},
        {"its top", Turn(bar(), S3DAXIS_TOP), {-4, -5, -4}, {4, 5, 4}},
        {"away from it", Turn(bar(), S3DAXIS_LEFT, 3), {-13, -2, -13}, {13, 2, 13}},
    };
    for (const auto& test : cases) {
        const S3DBOUNDS box = GetBounds(*test.solid);
        EXPECT_EQ(box.minimum, test.minimum) << test.what;
        EXPECT_EQ(box.maximum, test.maximum) << test.what;
    }
}

TEST(SymbolSolid, IsMadeAnewAfterItWasStored)
{
    // 70000 does not fit into 16 bits, so a depth or offset stored too narrowly would come back
    // changed.
    const CRefHandle<CS3dSymbolSolid> solids[] = {
        Extrude(new CRectShape({0, 0, 8, 4}), {.depth = 70000, .taperX = 2, .shearY = 9}),
        Turn(new CRectShape({0, 0, 8, 4}), S3DAXIS_RIGHT, 70000)};
    for (const auto& solid : solids) {
        const S3DBOUNDS before = GetBounds(*solid); // stored with a geometry that has no outline
        const ChunkMemory memory([&](CChunkStream& stream) {
            CS3dArchive archive(stream);
            return S3dWriteNode(archive, *solid);
        });
        CRefHandle<CS3dSymbolSolid> read;
        EXPECT_TRUE(memory.ReadBack([&](CChunkStream& stream) {
            CS3dArchive archive(stream);
            return S3dReadNodeAs(archive, S3DCAT_SHAPE, read);
        }));
        ASSERT_TRUE(read);
        EXPECT_EQ(GetBounds(*read), before);
    }
}

SHAPEREC Square(int32_t half)
{
    return ShapeInitBox(SHAPE_RECT, {-half, -half, half, half});
}

// Looks along z with a parallel projection 12 units wide onto 12 pixels, so that distance does not
// matter and coordinates can be counted off as columns. The shape can be tipped about the x axis
// to show it from above or below.
std::string Draw(CS3dGeometry* geometry, S3DRENDERMODE mode, double turnX = 0,
                 const CRefHandle<CS3dMaterial>& material = MakeRef<CPaint>(VEC3F{1, 0, 0}))
{
    constexpr int size = 12;
    const CRefHandle<CS3dShapeNode> shape(new CS3dShapeNode);
    shape->SetGeometry(geometry);
    shape->SetMaterial(material.Get());
    S3dMatRotateAboutAxis(shape->matrix, {}, {1, 0, 0}, turnX);
    CS3dView view;
    view.SetRoot(shape.Get());
    view.SetViewport({0, 0, size, -size});
    CS3dSceneRoot& camera = view.ChangeCamera();
    camera.SetEye({0, 0, 1000});
    camera.SetProjection(S3DPROJ_PARALLEL);
    camera.SetViewWidth(size);
    Stage stage(size, size);
    EXPECT_TRUE(view.Draw(stage.context, 0, mode));
    return stage.canvas.Picture();
}

// Each test of this fixture runs once with flat and once with Gouraud shading, which must give the
// same picture.
class OutlineGeometry : public testing::TestWithParam<S3DRENDERMODE>
{
};

// The way through a ring is open, and what lies in it is solid again.
TEST_P(OutlineGeometry, KeepsItsHoles)
{
    // A row has 12 characters and a line break, so row 6, through the middle, starts at 6 * 13.
    const auto draw = [](std::vector<SHAPEREC> shapes) {
        return Draw(new CS3dExtrudedOutline({std::move(shapes)}, 1, {0, 0, -3}, 1, 1), GetParam())
            .substr(6 * 13, 12);
    };
    EXPECT_EQ(draw({Square(5), Square(3)}), ".rr......rr.");
    // The innermost square comes first here: what is solid follows from how the outlines nest, not
    // from their order.
    EXPECT_EQ(draw({Square(1), Square(5), Square(3)}), ".rr..rr..rr.");
}

// Looked at from below.
TEST_P(OutlineGeometry, MakesPlatesOfLines)
{
    // Level or sloping, the line is 8 wide seen along y, and with a depth of 4 it must cover at
    // least 32 pixels. A line that got no thickness could vanish.
    for (const int32_t rise : {0, 3}) {
        const POINT ends[] = {{-4, -rise}, {4, rise}};
        SHAPELIST line{{ShapeInitPoints(SHAPE_POLYLINE, ends, false)}};
        const std::string picture =
            Draw(new CS3dExtrudedOutline(std::move(line), 1, {0, 0, -4}, 1, 1), GetParam(),
                 std::numbers::pi / 2);
        EXPECT_GE(std::ranges::count(picture, 'r'), 8 * 4) << rise;
    }
}

// Seen from above, the surface of an open line that was turned has an end like a lid.
TEST_P(OutlineGeometry, ClosesOverTheAxis)
{
    // The line stays 4 away from the axis and makes a tube when turned. Columns 2 to 9 are filled
    // without a gap, so the end is covered.
    const POINT side[] = {{4, -2}, {4, 2}};
    SHAPELIST open{{ShapeInitPoints(SHAPE_POLYLINE, side, false)}};
    const std::string picture =
        Draw(new CS3dLatheGeometry(std::move(open), 1, 2 * std::numbers::pi, 0), GetParam(),
             std::numbers::pi / 2);
    EXPECT_EQ(picture.substr(6 * 13, 12), "..rrrrrrrr..");
}

// Notes how far the light of sides leans from the way out of the middle, in degrees.
class CLeaning final : public CPaint
{
public:
    CLeaning() : CPaint({}) {}
    VEC3F Shade(const VEC3F& point, const VEC3F& normal, const VEC3F&,
                const S3DLIGHTS&) const override
    {
        VEC3F way{point.x, point.y, 0};
        S3dVecNormalize(way);
        // The sign is dropped, so normals to either side count alike. Rounding can lift the cosine
        // slightly above 1, where acos would give NAN, hence the limit below.
        const double cosine = std::fabs(S3dVecDot(way, normal));
        // The lids look along z and would lean by 90 degrees; only the sides are measured.
        if (std::fabs(normal.z) < 0.5)
            most = std::max(most, std::acos(std::min(cosine, 1.0)) * 180 / std::numbers::pi);
        return {};
    }

    mutable double most = 0;
};

// Else it would smear over the sides of boxes and letters.
TEST(ExtrudedOutline, ChangesItsLightAtSharpEdges)
{
    constexpr int32_t kRadius = 10000, kDetails[] = {10, 2000};
    const auto makePolygon = [](uint32_t corners) {
        SHAPEREC shape;
        ShapeSetRegularPolygon(shape, {0, 0}, {kRadius, 0}, corners, false);
        return shape;
    };
    // At a corner the normal of a flat side leans by half the angle between two sides, 180 / n
    // degrees: 45 for 4 corners, 30 for 6 and 22.5 for 8. Light smoothed across the corner would
    // lean less. The ellipse has no corners, so there it should follow the way out.
    const struct {
        SHAPEREC outline;
        double leaning;
    } cases[] = {
        {Square(kRadius), 45},
        {makePolygon(6), 30},
        {makePolygon(8), 22.5},
        {ShapeInitBox(SHAPE_ELLIPSE, {-kRadius, -kRadius, kRadius, kRadius}), 0},
    };
    for (const auto& [outline, leaning] : cases) {
        for (const int32_t detail : kDetails) {
            // A new one for each run, since its largest value never goes down.
            const CRefHandle<CLeaning> material(new CLeaning);
            Draw(new CS3dExtrudedOutline({{outline}}, detail, {0, 0, -3}, 1, 1), S3DMODE_GOURAUD, 0,
                 material);
            // One degree leaves room for the ellipse, which is drawn with flat pieces.
            EXPECT_NEAR(material->most, leaning, 1) << detail;
        }
    }
}

INSTANTIATE_TEST_SUITE_P(Modes, OutlineGeometry, testing::Values(S3DMODE_FLAT, S3DMODE_GOURAUD));

} // namespace
