// Lights and materials: what colour a point gets.
#include "scene3d/model/materials.h"
#include "scene3d/model/node_archive.h"
#include "scene3d/stage.h"
#include "storage/chunk_memory.h"

#include <gtest/gtest.h>

#include <numbers>

namespace
{

// Compares the strength and colour that lights and materials give at chosen points with values
// worked out by hand. Reread sends a node through an archive and back, so that a stored light or
// material can be judged by what it yields. Strength and Shade cut the calls down to a single
// result, and the last test draws on a small stage instead.
template <class Node> void Reread(Node& node, S3DCATEGORY category, CRefHandle<Node>& read)
{
    const ChunkMemory memory([&](CChunkStream& stream) {
        CS3dArchive archive(stream);
        return S3dWriteNode(archive, node);
    });
    EXPECT_TRUE(memory.ReadBack([&](CChunkStream& stream) {
        CS3dArchive archive(stream);
        return S3dReadNodeAs(archive, category, read);
    }));
}

double Strength(const CS3dDirectionalLight& light, const VEC3F& point)
{
    VEC3F toLight;
    return light.Illuminate(point, toLight);
}

// The normal has a length of 5, so the material must bring it to one: otherwise a diffuse part of
// 0.2 would come out as 1.
VEC3F Shade(const CS3dMaterial& material, CS3dDirectionalLight* light, const VEC3F& eye)
{
    return material.Shade({}, {0, 0, 5}, eye, {CRefHandle<CS3dDirectionalLight>(light)});
}

TEST(SceneLights, ShineFromTheirPlaceAsFarAsTheyReach)
{
    CS3dDirectionalLight sun;
    VEC3F toLight;
    sun.SetVector({0, 0, 2});
    EXPECT_EQ(sun.Illuminate({9, 9, 9}, toLight), 1);
    EXPECT_EQ(toLight, (VEC3F{0, 0, 1}));

    CS3dPointLight lamp;
    lamp.SetVector({});
    EXPECT_NEAR(Strength(lamp, {10, 0, 0}), 0.9, 1e-6);
    // The strength falls in a straight line, 1 - distance / 100, and is not stopped at 0: at 150
    // it is -0.5. Whoever adds up light has to leave out negative values.
    EXPECT_NEAR(Strength(lamp, {150, 0, 0}), -0.5, 1e-6);

    CS3dSpotLight spot;
    spot.SetVector({0, 0, 10});
    EXPECT_GT(Strength(spot, {20, 0, 0}), 0) << "without a direction it shines everywhere";
    spot.SetDirection({0, 0, -3});
    // From a height of 10, this point lies 42 degrees off the direction and the next one 48, so
    // the edge of the cone is in between.
    EXPECT_GT(Strength(spot, {9, 0, 0}), 0);
    EXPECT_EQ(Strength(spot, {11, 0, 0}), 0);
    CRefHandle<CS3dSpotLight> read;
    // Values other than the first ones, so that a range or angle lost in storing would show.
    spot.SetRange(12);
    spot.SetConeAngle(std::numbers::pi / 3);
    Reread(spot, S3DCAT_LIGHT, read);
    // One point out of reach, one inside the cone, and one behind the light.
    for (const VEC3F& point : {VEC3F{11, 0, 0}, VEC3F{0, 3, 0}, VEC3F{0, 0, 11}})
        EXPECT_EQ(Strength(*read, point), Strength(spot, point));
}

TEST(SceneLights, AreDimmedAndPlacedByTheirDrawing)
{
    CS3dSceneLight light;
    light.SetLight(ColorRGB(255, 128, 0), 100);
    // Even at 100 a channel comes out one step lower, 255 as 254 and 128 as 127, while 0 stays 0.
    EXPECT_EQ(light.GetColour(), S3dVecSet(254 / 255.0, 127 / 255.0, 0));
    light.PlaceAround(200);
    VEC3F toLight;
    light.Illuminate({0, 0, 801}, toLight);
    EXPECT_EQ(toLight, (VEC3F{0, 0, -1})) << "it stands at 800";

    COLORVALUE inks; // takes one byte more than white
    inks.modeByte = COLOR_CMYK;
    inks.cmyk = {0, 100, 100, 0};
    light.SetLight(inks, 100);
    CRefHandle<CS3dSceneLight> read;
    Reread(light, S3DCAT_LIGHT, read);
    EXPECT_EQ(read->GetColour(), light.GetColour());
}

TEST(SceneMaterials, AddUpAmbientDiffuseAndSpecularLight)
{
    const CRefHandle<CS3dDirectionalLight> sun(new CS3dDirectionalLight);
    sun->SetVector({0, 0, 1});
    CS3dPhongMaterial material;
    material.base = {51, 0, 0, 0};
    material.diffuse = {0, 51, 0, 0};
    material.specular = {0, 0, 51, 0};
    // Squares are compared, so 1e-10 allows a distance of 1e-5.
    const auto near = [](const VEC3F& a, const VEC3F& b) {
        return S3dVecDot(S3dVecSubtract(a, b), S3dVecSubtract(a, b)) < 1e-10;
    };
    EXPECT_TRUE(near(Shade(material, sun.Get(), {0, 0, 9}), {0.2f, 0.2f, 0.2f}));
    // The eye sees the light's image halfway: r = 0.5, h = 4.
    material.gloss = 2;
    const float half = 0.2f * 1.142857f;
    EXPECT_TRUE(near(Shade(material, sun.Get(), {std::sqrt(3.0f), 0, 1}), {0.2f, 0.2f, half}));
    material.gloss = 0; // all of it in one point, where it would be 0 divided by 0
    EXPECT_TRUE(near(Shade(material, sun.Get(), {0, 0, 9}), {0.2f, 0.2f, 0}));

    const CRefHandle<CS3dPointLight> far(new CS3dPointLight);
    // One unit beyond the reach of 100, the strength is -0.01. It must not darken the point, so
    // the ambient part alone remains.
    far->SetVector({0, 0, 101});
    EXPECT_TRUE(near(Shade(material, far.Get(), {0, 0, 9}), {0.2f, 0, 0}));

    CRefHandle<CS3dPhongMaterial> read;
    material.filter = {255, 0, 255, 0};
    material.name = "brass";
    Reread(material, S3DCAT_MATERIAL, read);
    EXPECT_EQ(Shade(*read, sun.Get(), {0, 0, 9}), Shade(material, sun.Get(), {0, 0, 9}));
    EXPECT_EQ(read->name, "brass");
    EXPECT_TRUE(read->HasSpecular() && read->HasFilter());
    // The inverse is 1 - channel / 255, which leaves just the green that the filter lacks.
    EXPECT_EQ(read->GetInverseFilterColour(), (VEC3F{0, 1, 0}));
    EXPECT_FALSE(CS3dColorMaterial().HasFilter());
}

TEST(SceneMaterials, PaintOtherFiguresInAColourOfTheirs)
{
    Stage stage(4, 4);
    // Black is set first, so the red picture shows that the material's colour takes its place.
    stage.context.SetLineStyle(GreBlackHairline, false);
    S3DRENDERSTATE state = stage.MakeState(S3DMODE_FLAT);
    CS3dColorMaterial().ApplyToRenderContext({1, 0, 0}, state);
    stage.context.DrawPolyline(std::array<POINT, 4>{{{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}}, true);
    EXPECT_EQ(stage.canvas.Picture(), "....\n.rr.\n.rr.\n....\n");
}

} // namespace
