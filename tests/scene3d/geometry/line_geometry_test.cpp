// Lines in scenes, as a row of the picture that they leave.
#include "scene3d/geometry/line_geometry.h"

#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "scene3d/model/group_node.h"
#include "scene3d/model/node_archive.h"
#include "scene3d/render/scene_view.h"
#include "scene3d/stage.h"
#include "storage/chunk_memory.h"

#include <gtest/gtest.h>

namespace
{

// Draws lines of scenes onto a small canvas and compares the letters of the picture, one for each
// pixel. The helpers build on one another: MakeLine makes a geometry, MakeShape puts it into a
// shape, and the two forms of Draw show a geometry or a whole tree. Blue is the style of a line
// itself, red its paint, and green and yellow are the line and fill set in the context. The camera
// maps one unit of the scene to one pixel.
constexpr int kWidth = 12, kHeight = 6;

// The second picture, which a view may draw from what it kept of the first.
std::string Draw(CS3dShapeBase* root, S3DRENDERMODE mode)
{
    CSolidLine line(0, GreGreen);
    CSolidFill fill(ColorRGB(255, 255, 0));
    CS3dView view;
    view.SetRoot(root);
    view.SetViewport({0, 0, kWidth, -kWidth});
    CS3dSceneRoot& camera = view.ChangeCamera();
    camera.SetEye({0, 0, 1000});
    camera.SetProjection(S3DPROJ_PARALLEL);
    // Twelve units across twelve pixels: x from -6 to 6 covers the columns 0 to 11.
    camera.SetViewWidth(kWidth);
    std::string picture;
    for (int i = 0; i < 2; ++i) {
        // The canvas is new in each round while the view stays, so the second picture must be
        // complete without anything left from the first.
        Stage stage(kWidth, kHeight);
        stage.context.SetLineStyle(&line, true);
        stage.context.SetFillStyle(&fill, true);
        EXPECT_TRUE(view.Draw(stage.context, 0, mode));
        picture = stage.canvas.Picture();
    }
    return picture;
}

CRefHandle<CS3dLineShape> MakeShape(CS3dGeometry* geometry, bool hasStyle)
{
    const CRefHandle<CS3dLineShape> shape(new CS3dLineShape);
    shape->SetGeometry(geometry);
    if (hasStyle)
        shape->SetLineAttribute(new CS3dLineAttribute(std::make_unique<CSolidLine>(0, GreBlue)));
    return shape;
}

std::string Draw(CS3dGeometry* geometry, S3DRENDERMODE mode = S3DMODE_FLAT, bool hasStyle = false)
{
    const CRefHandle<CS3dLineShape> shape = MakeShape(geometry, hasStyle);
    shape->SetMaterial(new CPaint({1, 0, 0}));
    return Draw(shape.Get(), mode);
}

// The new geometry has no owner yet; callers hand it to a shape or a handle, which then keeps it.
CS3dLineGeometry* MakeLine(const std::vector<VEC3F>& points, const CS3dLineGeometry::FORM& form)
{
    auto* const line = new CS3dLineGeometry;
    line->SetPoints(points, {0, 1, 0});
    line->SetForm(form);
    return line;
}

TEST(SceneLine, IsARibbonWithDashes)
{
    const std::vector<VEC3F> way{{-6, 0, 0}, {6, 0, 0}};
    // Style 5 draws two units and leaves one. With a unit of 2.5, the second dash would start at
    // 7.5 and have 4.5 left of its 5, so it is dropped. Style 2 draws one unit and leaves one: at
    // 1.1, dashes start at 0, 2.2, 4.4, 6.6 and 8.8, and the one at 11 has a single unit left and
    // is dropped. The others equal the shortest length and must stay.
    const struct {
        const char* what;
        std::vector<VEC3F> points;
        CS3dLineGeometry::FORM form;
        const char* row;
    } cases[] = {
        {"solid", way, {.width = 4}, "rrrrrrrrrrrr"},
        {"dashed", way, {.dashStyle = 5, .width = 4, .dashUnit = 1}, "rr.rr.rr.rr."},
        {"dashes begin anew behind a corner, short pieces don't count",
         {{-6, 0, 0}, {-5.95f, 0, 0}, {-2, 0, 0}, {6, 0, 0}},
         {.dashStyle = 2, .width = 4, .dashUnit = 2},
         "rr..rr..rr.."},
        {"no dashes that are too short",
         way,
         {.dashStyle = 6, .width = 4, .dashUnit = 1, .shortest = 2},
         "rr...rr...rr"},
        {"nor those that the end cuts too short",
         way,
         {.dashStyle = 5, .width = 4, .dashUnit = 2.5, .shortest = 5},
         "rrrrr......."},
        {"but those that are just long enough",
         way,
         {.dashStyle = 2, .width = 4, .dashUnit = 1.1, .shortest = 1.1},
         "r.r.r..r.r.."},
        {"unknown dashes", way, {.dashStyle = 44, .width = 4}, "rrrrrrrrrrrr"},
        {"dashes without a length",
         way,
         {.dashStyle = 2, .width = 4, .dashUnit = 0},
         "rrrrrrrrrrrr"},
    };
    for (const auto& test : cases) {
        const std::string picture = Draw(MakeLine(test.points, test.form));
        // A row has twelve letters and a line break, so this is the third row, which lies within a
        // ribbon of width 4.
        EXPECT_EQ(picture.substr(2 * (kWidth + 1), kWidth), test.row) << test.what;
    }
}

TEST(SceneLine, ShowsItsOutlineAlone)
{
    // The paint is red here too, but no red may show: this mode draws the edge in the style of the
    // line and leaves the inside empty.
    const std::string picture =
        Draw(MakeLine({{-5, 0, 0}, {5, 0, 0}}, {.width = 4}), S3DMODE_OUTLINES, true);
    EXPECT_EQ(picture, "............\n.bbbbbbbbbbb\n.b.........b\n.b.........b\n.b.........b\n"
                       ".bbbbbbbbbbb\n");
}

TEST(SceneLine, StaysVisibleHoweverThinItIs)
{
    // The ribbon covers a hundredth of a pixel and must still leave twelve.
    const std::string picture = Draw(MakeLine({{-6, 0, 0}, {6, 0, 0}}, {.width = 0.01}));
    EXPECT_EQ(std::ranges::count(picture, 'r'), kWidth) << picture;
}

// As columns of pictures, from the top: of the line, and of a plain face beside it.
TEST(SceneLine, HasAStyleOfItsOwn)
{
    // The line covers the columns 6 to 11 and the face 1 to 4, so both columns lie inside their
    // shapes.
    constexpr size_t lineColumn = 8, faceColumn = 2;
    // A wide line without a style gets no edge at all, not the green one of the context. A thin
    // line has room for one pixel, which shows the paint if there is one, else the style, else the
    // fill.
    const struct {
        const char* what;
        double width;
        bool hasStyle, isPainted;
        const char* column;
    } cases[] = {{"wide", 4, true, false, ".byyyb"},
                 {"wide, no style", 4, false, false, ".yyyy."},
                 {"wide, painted", 4, true, true, ".brrrb"},
                 {"thin", 0.01, true, false, "...b.."},
                 {"thin, no style", 0.01, false, false, "...y.."},
                 {"thin, painted", 0.01, true, true, "...r.."}};
    for (const auto& test : cases) {
        const CRefHandle<CS3dGroupNode> group(new CS3dGroupNode);
        const CRefHandle<CS3dLineShape> line =
            MakeShape(MakeLine({{0, 0, 0}, {6, 0, 0}}, {.width = test.width}), test.hasStyle);
        if (test.isPainted) line->SetMaterial(new CPaint({1, 0, 0}));
        const CRefHandle<CS3dShapeNode> face(new CS3dShapeNode);
        face->SetGeometry(new CPanel({{{-5, -2, 0}, {-2, -2, 0}, {-2, 2, 0}, {-5, 2, 0}}}));
        face->SetMaterial(new CS3dDefaultMaterial);
        group->AddChild(line.Get());
        group->AddChild(face.Get());
        const std::string picture = Draw(group.Get(), S3DMODE_FLAT);
        const auto getColumn = [&](size_t x) {
            std::string column;
            // One step is a row and its line break, so x stays in the same column.
            for (; x < picture.size(); x += kWidth + 1)
                column += picture[x];
            return column;
        };
        EXPECT_EQ(getColumn(lineColumn), test.column) << test.what;
        // The face keeps the green edge and yellow fill of the context, whatever style or paint
        // the line beside it has.
        EXPECT_EQ(getColumn(faceColumn), ".gyyyg") << test.what;
    }
}

TEST(SceneLine, IsStored)
{
    // The handle keeps the geometry beyond the shape that Draw makes for it and lets go again.
    const CRefHandle<CS3dLineGeometry> line(MakeLine(
        {{-6, -1, 0}, {6, -1, 0}}, {.dashStyle = 5, .width = 2, .dashUnit = 1, .shortest = 0.5}));
    const ChunkMemory memory([&](CChunkStream& stream) {
        CS3dArchive archive(stream);
        return S3dWriteNode(archive, *line);
    });
    CRefHandle<CS3dLineGeometry> read;
    EXPECT_TRUE(memory.ReadBack([&](CChunkStream& stream) {
        CS3dArchive archive(stream);
        return S3dReadNodeAs(archive, S3DCAT_GEOMETRY, read);
    }));
    ASSERT_TRUE(read);
    // Equal pictures stand for equal points and form: a lost dash, width or unit would change the
    // row.
    EXPECT_EQ(Draw(read.Get()), Draw(line.Get()));
}

// A last point alone is no segment.
TEST(SceneSegments, AreDrawnInTheLineOfTheirShape)
{
    for (const S3DRENDERMODE mode : {S3DMODE_WIREFRAME, S3DMODE_FLAT}) {
        auto* const segments = new CS3dSegmentsGeometry;
        // Points count in pairs: -5 to -2 and 2 to 5. Each segment covers four pixels with both
        // its ends, eight together; a line drawn through from -2 to 2 would add more.
        segments->points = {{-5, 0, 0}, {-2, 0, 0}, {2, 0, 0}, {5, 0, 0}, {5, 3, 0}};
        const std::string picture = Draw(segments, mode, true);
        EXPECT_EQ(std::ranges::count(picture, 'b'), 8) << picture;
    }
}

} // namespace
