// Shapes recorded in place of being drawn: how they join into figures, and what becomes of them.
#include "engine/recorded_path.h"

#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "engine/styles/stroked_line.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/shapes/shape_record.h"
#include "picture_device.h"
#include "platform/canvas.h"

#include <gtest/gtest.h>

#include <array>

namespace
{

// Checks recorded paths at two levels. The first tests build paths directly and look at the shapes
// they turn into; the later ones record through a render context, where ending the path fills,
// strokes, measures, clips or discards it. Calls nest, so a path takes effect when its outermost
// level ends. Drawings go to a small device that shows letters, or to a canvas, and the last tests
// cover clips, which a device may take over or leave to the context.
const CGreStartCounter engine;

SHAPEREC Line(std::vector<POINT> points, bool closed = false)
{
    return ShapeInitPoints(SHAPE_POLYLINE, points, closed);
}

SHAPELIST Convert(std::vector<SHAPEREC> shapes, uint32_t mode, bool asBeziers)
{
    // Works without a context or matrix, so the points come out in the coordinates they went in.
    GREPATH path = PathInit(mode, false);
    PathAddShapes(path, {std::move(shapes)}, nullptr);
    SHAPELIST out;
    EXPECT_TRUE(PathToShapes(path, out, asBeziers, true, 1));
    return out;
}

// Looks for pure black only, so blended edge pixels don't count as ink.
bool IsInked(const Canvas& canvas, int column)
{
    for (int y = 0; y < canvas.height; ++y)
        if (GetPixel(canvas.dc, column, y) == RGB(0, 0, 0)) return true;
    return false;
}

} // namespace

TEST(RecordedPath, JoinsOpenShapesIntoOneFigure)
{
    const SHAPEREC arc = ShapeInitArc({{10, 0, 30, 20}, {30, 10}, {10, 10}});
    const POINT curve[] = {{0, 50}, {0, 60}, {9, 60}, {9, 50}};
    const SHAPEREC bezier = ShapeInitPoints(SHAPE_BEZIER, curve, false, 3);

    SHAPELIST out = Convert({Line({{50, 10}, {40, 10}}), arc, bezier}, 0, true);
    ASSERT_EQ(out.shapes.size(), 1u);
    const std::vector<POINT>& points = out.shapes[0].points;
    // A chain of curves has one starting point and three more for each segment, so the remainder
    // is 1.
    EXPECT_EQ(points.size() % 3, 1u);
    EXPECT_EQ(points[3], (POINT{40, 10}));
    EXPECT_EQ(points[6], (POINT{30, 10})) << "a straight segment leads to the arc";
    EXPECT_EQ(points[points.size() - 4], curve[0]) << "and another one to the curve";
    EXPECT_FALSE(out.shapes[0].closed);

    // Two segments and the closing one make 3 * 3 + 1 = 10 points. The closing one runs from (0,
    // 30) to (30, 0), and point 7, a third of the way, is (10, 20).
    out = Convert({Line({{30, 0}, {0, 0}, {0, 30}})}, PATH_FILLED, true);
    EXPECT_EQ(out.shapes[0].points.size(), 10u);
    EXPECT_EQ(out.shapes[0].points[7], (POINT{10, 20})) << "closed by a straight segment";
    EXPECT_EQ(out.shapes[0].points[9], (POINT{30, 0}));
}

TEST(RecordedPath, ClosesPolylinesThatHaveAnArea)
{
    // The start is added at the end unless it is there already, and repeated points are kept. Two
    // different points enclose nothing and stay open, while two equal ones leave a closed shape
    // without points.
    const struct {
        std::vector<POINT> points, expected;
        bool closed;
    } cases[] = {
        {{{0, 0}, {9, 0}, {9, 9}}, {{0, 0}, {9, 0}, {9, 9}, {0, 0}}, true},
        {{{0, 0}, {9, 0}, {9, 9}, {0, 0}}, {{0, 0}, {9, 0}, {9, 9}, {0, 0}}, true},
        {{{0, 0}, {0, 0}, {9, 9}}, {{0, 0}, {0, 0}, {9, 9}, {0, 0}}, true},
        {{{0, 0}, {9, 9}}, {{0, 0}, {9, 9}}, false},
        {{{5, 5}, {5, 5}}, {}, true},
    };
    for (const auto& test : cases) {
        const SHAPELIST out = Convert({Line(test.points)}, PATH_FILLED, false);
        EXPECT_EQ(out.shapes[0].points, test.expected);
        EXPECT_EQ(out.shapes[0].closed, test.closed);
    }
}

TEST(RecordedPath, GivesClosedShapesFiguresOfTheirOwn)
{
    const SHAPEREC triangle = Line({{0, 0}, {9, 0}, {9, 9}}, true);
    // Two figures for the triangles and one that both open lines share, although a triangle comes
    // between them.
    EXPECT_EQ(Convert({triangle, Line({{1, 1}, {2, 2}}), triangle, Line({{3, 3}, {4, 4}})},
                      PATH_OWN_FIGURES, false)
                  .shapes.size(),
              3u);

    // A new path counts as one open level, and the two calls below make it three. Each
    // PathEndFigure returns the levels left: 2, 1, then 0. Shapes go to the figure of the current
    // level, which gives the second figure two triangles and the first one.
    GREPATH path = PathInit(0, false);
    PathBeginFigure(path, true);
    PathBeginFigure(path, false); // goes on in the same figure
    PathAddShapes(path, {{triangle}}, nullptr);
    EXPECT_EQ(PathEndFigure(path), 2u);
    PathAddShapes(path, {{triangle}}, nullptr);
    EXPECT_EQ(PathEndFigure(path), 1u);
    PathAddShapes(path, {{triangle}}, nullptr); // back in the first one
    EXPECT_EQ(path.figures[0].shapes.size(), 1u);
    EXPECT_EQ(path.figures[1].shapes.size(), 2u);
    EXPECT_EQ(PathEndFigure(path), 0u);
}

class PathDrawing : public testing::Test
{
protected:
    PathDrawing()
    {
        context.AttachDevice(device);
        context.SetFillStyle(&green, false);
        context.SetLineStyle(&blueLine, false);
    }
    // Leaves the outer level open, so callers have to end the path once more. Halved by the
    // matrix, the rectangle covers pixels 2 to 7 by 1 to 4. Its right side is in neither polyline
    // and comes from joining the two.
    void RecordTwoHalves(uint32_t mode) // of a rectangle's outline
    {
        const POINT first[] = {{4, 8}, {4, 2}, {14, 2}}, second[] = {{14, 8}, {4, 8}};
        context.SetWorldMatrix({0.5, 0, 0, 0.5, 0, 0});
        EXPECT_EQ(context.BeginPath(mode, false), 1u);
        context.DrawPolyline(first, false);
        EXPECT_EQ(context.BeginPath(0, false), 2u);
        context.DrawPolyline(second, false);
        EXPECT_TRUE(context.EndPath(false));
        EXPECT_TRUE(context.IsRecordingPath());
    }

    CPictureDevice* device = new CPictureDevice(10, 6);
    CRenderContext context{RC_DC};
    CSolidFill green{GreGreen};
    CSolidLine blueLine{0, GreBlue};
    // Initialized before the constructor body attaches the device, so it is the blank picture.
    const std::string nothing = device->GetPicture();
};

TEST_F(PathDrawing, FillsAndStrokesWhatWasRecorded)
{
    // There is nothing to end yet, which is reported as false.
    EXPECT_FALSE(context.EndPath(false));
    RecordTwoHalves(PATH_FILLED | PATH_OWN_FIGURES);
    EXPECT_EQ(device->GetPicture(), nothing);
    SHAPELIST soFar;
    // Reads the path without ending it: the recorded (4, 2) is already halved to (2, 1).
    EXPECT_TRUE(context.PathToPolygons(soFar, false, 1));
    EXPECT_EQ(soFar.shapes[0].points[1], (POINT{2, 1})) << "in device pixels";
    EXPECT_TRUE(context.EndPath(false));
    EXPECT_FALSE(context.IsRecordingPath());
    EXPECT_EQ(device->GetPicture(), "..........\n"
                                    "..bbbbbb..\n"
                                    "..bggggb..\n"
                                    "..bggggb..\n"
                                    "..bbbbbb..\n"
                                    "..........\n");
    // Ending the path has to put back the coordinate space and the fill style that were set
    // before.
    EXPECT_TRUE(context.IsInputInModelSpace());
    EXPECT_EQ(context.fill.Get(), &green);
}

TEST_F(PathDrawing, StrokesAPathThatIsNotFilled)
{
    RecordTwoHalves(PATH_OWN_FIGURES);
    context.EndPath(false);
    // Just the two sides, with nothing between them.
    EXPECT_EQ(device->rows[2], "..b....b..");
}

TEST_F(PathDrawing, ForgetsADiscardedPath)
{
    RecordTwoHalves(PATH_FILLED);
    EXPECT_TRUE(context.EndPath(true));
    EXPECT_FALSE(context.IsRecordingPath());
    EXPECT_EQ(device->GetPicture(), nothing);
    EXPECT_EQ(context.GetShapeBounds(), kEmptyRect);
}

TEST_F(PathDrawing, MeasuresPathsInPageSpace)
{
    context.outputFlags = OUTPUT_BOUNDS;
    RecordTwoHalves(PATH_FILLED);
    // Stays in the units of the calls, 4 to 14, although the pixels run from 2 to 7.
    EXPECT_EQ(context.GetShapeBounds(), (RECT{4, 2, 14, 8}));
    context.EndPath(false);
    EXPECT_EQ(context.bounds, (RECT{4, 2, 14, 8}));

    CStrokedLine wide;
    wide.SetFill(green);
    // The pen reaches 3 units to each side of the outline, so {4, 2, 14, 8} grows to {1, -1, 17,
    // 11}.
    wide.penSize = {6, 6};
    context.SetLineStyle(&wide, false);
    RecordTwoHalves(PATH_FILLED);
    EXPECT_TRUE(context.EndPath(false));
    EXPECT_EQ(context.bounds, (RECT{1, -1, 17, 11}));
    // Measuring must neither change the flags nor draw anything.
    EXPECT_EQ(context.outputFlags, uint32_t(OUTPUT_BOUNDS));
    EXPECT_EQ(device->GetPicture(), nothing);

    // On a diagonal a square cap reaches 3 units onward and 3 sideways, together 3 * 1.414 = 4.24
    // along an axis. From 4 that is -0.24, rounded to 0, and from 14 it is 18.24, rounded to 18.
    wide.options = CAP_SQUARE;
    context.BeginPath(PATH_FILLED, false);
    context.DrawPolyline(std::array{POINT{4, 2}, POINT{14, 12}}, false);
    EXPECT_TRUE(context.EndPath(false));
    EXPECT_EQ(context.bounds, (RECT{0, -2, 18, 16})) << "a lone line has ends";
}

// There a curve arrives at its corner in another direction than on the page.
TEST(RecordedPath, IsMeasuredOnPixelsAsItIsDrawn)
{
    const Canvas canvas(200, 60);
    CDCRenderContext context(canvas.dc);
    CStrokedLine wide;
    wide.penSize = {10, 10};
    // The join is kept three bits above the cap in the same options.
    wide.options = JOIN_MITER << 3;
    context.SetLineStyle(&wide, false);
    const auto draw = [&context] {
        EXPECT_EQ(context.BeginPath(0, false), 1u);
        context.DrawArc({{110, 20, 170, 80}, {170, 50}, {140, 20}});
        context.DrawPolyline(std::array{POINT{140, 20}, POINT{180, 10}}, false);
        EXPECT_TRUE(context.EndPath(false));
    };
    draw();
    int tip = 0;
    // Finds the leftmost ink. On a blank canvas the scan ends at 200, which fails the test below.
    while (tip < canvas.width && !IsInked(canvas, tip))
        ++tip;
    EXPECT_LT(tip, 120);
    context.outputFlags = OUTPUT_BOUNDS | OUTPUT_PIXEL_BOUNDS;
    draw();
    // The measured edge must agree with the ink that was drawn, to one pixel.
    EXPECT_NEAR(context.bounds.left, tip, 1);
    // The line style was declared after the context and so is destroyed first; the context has to
    // let go of it before that.
    context.SetLineStyle(nullptr, false);
}

TEST_F(PathDrawing, MeasuresRecordedShapesWhereRecordingBegan)
{
    const TransformLevel outer(context, AFFINEMATRIX(1, 0, 0, 1, 500, 0));
    context.BeginPath(PATH_FILLED, false);
    const TransformLevel inner(context, AFFINEMATRIX(2, 0, 0, 2, 10, 0));
    context.DrawRect({0, 0, 5, 5});
    // Includes the inner scale and shift, 5 * 2 + 10 = 20, but not the outer shift by 500, which
    // was in force before recording began.
    EXPECT_EQ(context.GetShapeBounds(), (RECT{10, 0, 20, 10}));
    context.EndPath(true);
}

TEST(ClipPath, GoesToTheDeviceFirst)
{
    struct ClippingDevice : COutputDevice {
        bool BeginClipPath(GREPATH& clip) override
        {
            // Its result tells the context whether the device takes over the clip.
            figures = clip.figures.size();
            return clips;
        }
        bool EndClipPath() override { return clips; }
        bool clips = true;
        size_t figures = 0;
    };
    auto* device = new ClippingDevice;
    CRenderContext context(RC_DC);
    EXPECT_FALSE(context.EndClip());
    context.AttachDevice(device);
    context.BeginPath(PATH_FILLED | PATH_OWN_FIGURES, true);
    context.DrawRect({0, 0, 5, 5});
    EXPECT_TRUE(context.EndPath(false));
    // The figure each path starts with, and the rectangle's own.
    EXPECT_EQ(device->figures, 2u);
    // The context keeps no clipper when the device has taken the clip.
    EXPECT_EQ(context.GetClipper(), nullptr);
    EXPECT_TRUE(context.EndClip());

    // With PATH_DEVICE_CLIP a refusal by the device ends in failure, and the context doesn't step
    // in with a clipper.
    device->clips = false;
    context.BeginPath(PATH_FILLED | PATH_OWN_FIGURES | PATH_DEVICE_CLIP, true);
    EXPECT_FALSE(context.EndPath(false));
    EXPECT_EQ(context.GetClipper(), nullptr);
}

// A device that can't clip, so that the context does.
class SoftwareClip : public testing::Test
{
protected:
    SoftwareClip()
    {
        device->info.kind = DEVKIND_PRINTER; // like all devices that only set pixels
        context.AttachDevice(device);
        context.SetFillStyle(&green, false);
        // Without an outline a filled rectangle ends before its right and bottom edges: {0, 0, 9,
        // 5} paints columns 0 to 8.
        context.SetLineStyle(GreNoLine, false);
    }
    // Unlike such fills, the clip includes its right and bottom edges: {1, 1, 6, 4} lets columns 1
    // to 6 and rows 1 to 4 through.
    void ClipTo(const RECT& box)
    {
        context.BeginPath(PATH_FILLED | PATH_OWN_FIGURES, true);
        context.DrawRect(box);
        EXPECT_TRUE(context.EndPath(false));
    }

    CPictureDevice* device = new CPictureDevice(10, 6);
    CRenderContext context{RC_DC};
    CSolidFill green{GreGreen}, red{GreRed};
};

TEST_F(SoftwareClip, ShowsWhatAllClipsShow)
{
    // Nested clips intersect: columns 1 to 6 with 4 to 8 leave 4 to 6, and rows 1 to 4 with 0 to 3
    // leave 1 to 3.
    ClipTo({1, 1, 6, 4});
    ClipTo({4, 0, 8, 3});
    context.DrawRect({0, 0, 9, 5});
    EXPECT_EQ(device->GetPicture(), "..........\n"
                                    "....ggg...\n"
                                    "....ggg...\n"
                                    "....ggg...\n"
                                    "..........\n"
                                    "..........\n");
    // Each EndClip removes the innermost clip alone, so the first one applies again.
    EXPECT_TRUE(context.EndClip());
    context.DrawRect({0, 0, 9, 5});
    EXPECT_EQ(device->rows[4], ".gggggg...");
    ClipTo({2, 1, 4, 4});
    context.SetFillStyle(&red, false);
    context.DrawRect({0, 0, 9, 5});
    EXPECT_EQ(device->rows[4], ".grrrgg...");
    EXPECT_TRUE(context.EndClip());
    context.SetFillStyle(&green, false);
    EXPECT_TRUE(context.EndClip());
    EXPECT_EQ(context.GetClipper(), nullptr);
    context.DrawRect({0, 5, 10, 6});
    EXPECT_EQ(device->rows[5], "gggggggggg");
}

TEST_F(SoftwareClip, CountsAClipWithoutFigures)
{
    ClipTo({1, 1, 6, 4});
    // A clip without shapes still takes a level. Otherwise the EndClip below would remove the
    // outer clip and row 0 would be painted.
    context.BeginPath(PATH_FILLED, true);
    EXPECT_TRUE(context.EndPath(false));
    EXPECT_TRUE(context.EndClip());
    context.DrawRect({0, 0, 9, 5});
    EXPECT_EQ(device->rows[0], "..........") << "the outer clip is still there";
    EXPECT_EQ(device->rows[1], ".gggggg...");
}

TEST_F(SoftwareClip, LetsWhatIsDrawnFirstHideTheRest)
{
    ASSERT_TRUE(context.BeginSoftwareClip());
    EXPECT_FALSE(context.BeginSoftwareClip());
    EXPECT_FALSE(CRenderContext(context).outputFlags & OUTPUT_SOFTWARE_CLIP) << "copies don't clip";
    // Drawing goes from front to back here: the green square takes its pixels, and the red one
    // drawn later fills just what is still free.
    context.DrawRect({2, 2, 4, 4});
    context.SetFillStyle(&red, false);
    context.DrawRect({0, 1, 6, 3});
    EXPECT_EQ(device->rows[1], "rrrrrr....");
    EXPECT_EQ(device->rows[2], "rrggrr....");
    EXPECT_TRUE(context.EndSoftwareClip());
    EXPECT_FALSE(context.EndSoftwareClip());
    EXPECT_FALSE(context.outputFlags & OUTPUT_SOFTWARE_CLIP);
}

TEST_F(SoftwareClip, GoesWithItsDevice)
{
    ClipTo({1, 1, 6, 4});
    // The fixture's pointer has to follow the new device, as the checks below read their rows
    // through it.
    device = new CPictureDevice(10, 6);
    context.AttachDevice(device);
    // The old clip left row 0 out, so paint there shows that it went with the old device.
    EXPECT_EQ(context.GetClipper(), nullptr);
    context.DrawRect({0, 0, 9, 5});
    EXPECT_EQ(device->rows[0], "ggggggggg.");
}
