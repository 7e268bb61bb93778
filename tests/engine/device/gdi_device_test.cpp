// Shapes, clips and copies on device contexts, seen in the pixels they leave.
#include "colour/engine_settings.h"
#include "engine/device/coordinate_clamp.h"
#include "engine/device/gdi_device.h"
#include "engine/engine_start.h"
#include "engine/recorded_path.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "engine/value_guard.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/shapes/shape_record.h"
#include "platform/canvas.h"
#include "platform/described_device.h"

#include <gtest/gtest.h>

#include <memory>

namespace
{

const CGreStartCounter engine;

SHAPEREC Polyline(std::initializer_list<POINT> points, bool closed)
{
    return ShapeInitPoints(SHAPE_POLYLINE, std::vector(points), closed);
}

class GdiDevice : public testing::Test
{
protected:
    GdiDevice()
    {
        device.AttachDC(canvas.dc);
        // The body runs once all members are built, so it may point the device at a fill that is
        // declared after it.
        device.fill = &red;
        device.line = GreNoLine;
    }

    std::string Draw(SHAPELIST shapes)
    {
        PatBlt(canvas.dc, 0, 0, 8, 6, WHITENESS);
        EXPECT_TRUE(device.DrawShapes(shapes));
        return canvas.Picture();
    }

    Canvas canvas{8, 6};
    CGdiDevice device;
    CSolidFill red{GreRed};
    CSolidLine blueLine{0, GreBlue};
};

} // namespace

// An outlined box covers its right and bottom edges, one without a line does not: {1, 1, 4, 3}
// takes columns 1 to 4 with the blue line and 1 to 3 without it. The open curve has no area to
// fill, so nothing of it is left without its line.
TEST_F(GdiDevice, FillsAndOutlines)
{
    device.line = &blueLine;
    const struct {
        SHAPEREC shape;
        const char* outlined;
        const char* filled;
    } cases[] = {
        {ShapeInitBox(SHAPE_RECT, {1, 1, 4, 3}),
         "........\n.bbbb...\n.brrb...\n.bbbb...\n........\n........\n",
         "........\n.rrr....\n.rrr....\n........\n........\n........\n"},
        {ShapeInitBox(SHAPE_RECT, {2, 1, 2, 4}), // without a width it has one pixel
         "........\n..bb....\n..bb....\n..bb....\n..bb....\n........\n",
         "........\n..r.....\n..r.....\n..r.....\n........\n........\n"},
        {Polyline({{1, 1}, {4, 1}, {4, 3}, {1, 3}}, true),
         "........\n.bbbb...\n.brrb...\n.bbbb...\n........\n........\n",
         "........\n.rrr....\n.rrr....\n........\n........\n........\n"},
        {ShapeInitPoints(SHAPE_BEZIER, std::vector<POINT>{{1, 0}, {1, 0}, {1, 4}, {1, 4}}, false,
                         3),
         ".b......\n.b......\n.b......\n.b......\n.b......\n........\n",
         "........\n........\n........\n........\n........\n........\n"},
    };
    for (const auto& known : cases) {
        device.line = &blueLine;
        EXPECT_EQ(Draw({{known.shape}}), known.outlined);
        device.line = GreNoLine;
        EXPECT_EQ(Draw({{known.shape}}), known.filled);
    }
}

// Lines that meet leave no gap, and one that comes back paints no pixel twice.
TEST_F(GdiDevice, LeadsLinesToTheirLastPoint)
{
    CSolidLine dotted(PS_DOT, GreBlue);
    // The angle has eight pixels. With dots the first four are painted, and the next four fall in
    // a gap that runs round the corner to the end.
    const SHAPEREC angle = Polyline({{1, 1}, {5, 1}, {5, 4}}, false);
    // The line ends where it starts. R2_NOT inverts, so a corner painted twice would turn white
    // again, which a plain colour would hide.
    const SHAPEREC back = Polyline({{1, 1}, {5, 1}, {5, 4}, {1, 4}, {1, 1}}, false);
    const struct {
        SHAPEREC shape;
        CLineStyle& line;
        uint32_t operation;
        const char* picture;
    } cases[] = {
        {angle, blueLine, R2_COPYPEN,
         "........\n.bbbbb..\n.....b..\n.....b..\n.....b..\n........\n"},
        {angle, dotted, R2_COPYPEN, "........\n.bbbb...\n........\n........\n........\n........\n"},
        {back, blueLine, R2_NOT, "........\n.#####..\n.#...#..\n.#...#..\n.#####..\n........\n"},
    };
    for (const auto& known : cases) {
        device.line = &known.line;
        device.rop2 = known.operation;
        EXPECT_EQ(Draw({{known.shape}}), known.picture);
    }

    // Both control points lie on the ends, so the curve is a straight line. It ends at the largest
    // 32-bit coordinate, where a step of one more pixel would overflow.
    const ValueGuard bends(GreSettings.enablePolyBezier, true);
    device.line = &blueLine;
    device.rop2 = R2_COPYPEN;
    EXPECT_EQ(Draw({{ShapeInitPoints(
                  SHAPE_BEZIER, std::vector<POINT>{{1, 1}, {1, 1}, {INT32_MAX, 1}, {INT32_MAX, 1}},
                  false, 3)}}),
              "........\n.bbbbbbb\n........\n........\n........\n........\n");
}

TEST_F(GdiDevice, FillsRingsAsOneFigure)
{
    // The inner box leaves columns 2 and 3 open. Winding closes them, as both boxes run the same
    // way round. The third figure has two equal points and no area, and must not change either
    // picture.
    SHAPELIST ring{{ShapeInitBox(SHAPE_RECT, {0, 0, 7, 5}), ShapeInitBox(SHAPE_RECT, {2, 1, 4, 3}),
                    Polyline({{6, 1}, {6, 1}}, true)}};
    EXPECT_EQ(Draw(ring), "rrrrrrr.\nrr..rrr.\nrr..rrr.\nrrrrrrr.\nrrrrrrr.\n........\n");
    device.fillMode = WINDING;
    EXPECT_EQ(Draw(ring), "rrrrrrr.\nrrrrrrr.\nrrrrrrr.\nrrrrrrr.\nrrrrrrr.\n........\n");

    device.fillMode = ALTERNATE; // the hole stays open beside a line
    device.line = &blueLine;
    // An open line now replaces the empty polygon. It must be drawn beside the ring without
    // joining its area: column 3 of row 2 stays white.
    ring.shapes.back() = Polyline({{5, 2}, {7, 2}}, false);
    EXPECT_EQ(Draw(ring), "bbbbbbbb\nbrbbbrrb\nbrb.bbbb\nbrbbbrrb\nbrrrrrrb\nbbbbbbbb\n");
}

// Start and end lie outside the box and only give directions, right and left of the centre (2, 2).
// Without the clockwise flag the arc runs over the top, with it through the bottom. In the picture
// a row takes nine characters, so 4 * 9 + 2 is column 2 of row 4.
TEST_F(GdiDevice, DrawsArcsInTheirDirection)
{
    device.line = &blueLine;
    const RECT box{0, 0, 4, 4};
    const SHAPEREC upper = ShapeInitArc({box, {9, 2}, {-9, 2}});
    const SHAPEREC lower =
        ShapeInitArc({.box = box, .start = {9, 2}, .end = {-9, 2}, .clockwise = true});
    const std::string over = Draw({{upper}}), under = Draw({{lower}});
    EXPECT_EQ(over[2], 'b');
    EXPECT_EQ(over[4 * 9 + 2], '.');
    EXPECT_EQ(under[2], '.');
    EXPECT_EQ(under[4 * 9 + 2], 'b');
}

// A hatch that the device has, opaque or not.
struct HatchFill : CFillStyle {
    HatchFill() : CFillStyle(FILL_HATCH, FILLRULE_ALTERNATE) {}
    std::unique_ptr<CFillStyle> Clone() const override
    {
        return std::make_unique<HatchFill>(*this);
    }
    const COLORVALUE& GetColor1() const override { return GreGreen; }
    DEVICEHATCH GetDeviceHatch() const override { return hatch; }

    DEVICEHATCH hatch{0, true};
};

TEST_F(GdiDevice, DrawsDashesOverHatches)
{
    HatchFill hatch;
    CSolidLine dotted{PS_DOT, GreBlue};
    // The device can draw an opaque hatch itself; with a transparent one just the line is left to
    // it.
    EXPECT_EQ(device.CanDrawNatively(&hatch, &dotted, false), NATIVE_FILL | NATIVE_LINE);
    hatch.hatch.opaque = false;
    EXPECT_EQ(device.CanDrawNatively(&hatch, &dotted, false), NATIVE_LINE);
    // The guards go before hatch and dotted do, so the device is not left pointing at dead
    // objects.
    const ValueGuard<CFillStyle*> fill(device.fill, &hatch);
    const ValueGuard<CLineStyle*> line(device.line, &dotted);
    for (const bool isOpaque : {true, false}) {
        hatch.hatch.opaque = isOpaque;
        PatBlt(canvas.dc, 0, 0, 8, 6, BLACKNESS);
        device.DrawShapes({{ShapeInitBox(SHAPE_RECT, {0, 0, 7, 5})}});
        // Three rows of nine characters. The dots take four pixels and leave four, going round
        // from the corner. The opaque hatch paints columns 0 to 6, so the gap in row 0 is white
        // there, while column 7 lies beyond the filling and stays black. A transparent hatch
        // leaves the black ground in all of the gap.
        EXPECT_EQ(canvas.Picture().substr(0, 27),
                  isOpaque ? "bbbb...#\n.......b\n.......b\n" : "bbbb####\n#######b\n#######b\n");
    }
}

// One call needs a fill and a line that look alike: black with a plain black line passes, red with
// it does not, nor do dots, nor an outline without a filling. Asked about separate calls, the
// device still offers the fill where it can't draw line style 9.
TEST_F(GdiDevice, KnowsWhatItCanDrawInOneCall)
{
    CSolidFill black{GreBlack};
    CSolidLine dotted{PS_DOT, GreBlack}, fine{9, GreBlack};
    const auto canDraw = [&](const CFillStyle* fill, const CLineStyle* line) {
        return device.CanDrawNatively(fill, line, true) != 0;
    };
    EXPECT_TRUE(canDraw(&red, GreNoLine));
    EXPECT_TRUE(canDraw(&black, GreBlackHairline));
    EXPECT_TRUE(canDraw(GreNoFill, GreNoLine));
    EXPECT_FALSE(canDraw(&red, GreBlackHairline));
    EXPECT_FALSE(canDraw(&black, &dotted));
    EXPECT_FALSE(canDraw(GreNoFill, GreBlackHairline));
    EXPECT_EQ(device.CanDrawNatively(&black, &fine, false), uint32_t(NATIVE_FILL));
}

TEST(CoordinateClamp, KeepsFiguresInShape)
{
    // The expected numbers follow from a window of -8192 to 32766 both ways. In the case with 3616
    // the side from (20000, 0) changes by one row for two columns, so it meets row -8192 at 20000
    // - 16384 = 3616.
    std::vector<POINT> out;
    const auto clamp = [&out](std::initializer_list<POINT> points, bool closed) {
        out.clear();
        GreAppendClamped(out, std::vector(points), closed);
        return out;
    };
    using Points = std::vector<POINT>;
    // Repeated points are dropped, and a closed figure gets its first point again at the end.
    EXPECT_EQ(clamp({{0, 0}, {0, 0}, {5, 0}, {5, 5}}, true),
              (Points{{0, 0}, {5, 0}, {5, 5}, {0, 0}}));
    EXPECT_EQ(clamp({{3, 3}}, true), Points());
    // A corner far out is cut off, and both its sides end at the border.
    EXPECT_EQ(clamp({{0, 0}, {100000, 0}, {0, 100000}}, false),
              (Points{{0, 0}, {32766, 0}, {32766, 32766}, {0, 32766}}));
    // So is one beyond a corner of the window, whose sides meet different borders.
    EXPECT_EQ(clamp({{20000, 0}, {-20000, -20000}, {0, 20000}}, false),
              (Points{{20000, 0}, {3616, -8192}, {-8192, -8192}, {-8192, 3616}, {0, 20000}}));
    // What lies beyond one side runs along the border.
    EXPECT_EQ(clamp({{-20000, 5}, {-20000, 50}}, false), (Points{{-8192, 5}, {-8192, 50}}));
    // Differences of extreme coordinates don't wrap.
    EXPECT_EQ(clamp({{INT32_MIN, INT32_MIN}, {INT32_MAX, INT32_MAX}}, false),
              (Points{{-8192, -8192}, {32766, 32766}}));
}

TEST_F(GdiDevice, ClipsToPathsOfOnePolygon)
{
    // The left path lets columns 0 to 4 through and the right one columns 3 to 7, so both together
    // leave 3 and 4. Each EndClipPath takes back the clip begun last. Question marks stand for
    // pixels that can't be read, since GetPixel fails outside the clip.
    const auto boxPath = [](const RECT& box) {
        GREPATH path = PathInit(PATH_FILLED, true);
        PathAddShapes(path, {{ShapeInitBox(SHAPE_RECT, box)}}, nullptr);
        return path;
    };
    GREPATH left = boxPath({0, 0, 5, 6}), right = boxPath({3, 0, 8, 6});
    const auto drawRow = [this] {
        return Draw({{ShapeInitBox(SHAPE_RECT, {0, 0, 8, 1})}}).substr(0, 8);
    };
    EXPECT_TRUE(device.BeginClipPath(left));
    // Nobody sees what lies outside the clip.
    EXPECT_EQ(drawRow(), "rrrrr???");
    EXPECT_TRUE(device.BeginClipPath(right));
    EXPECT_EQ(drawRow(), "???rr???");
    EXPECT_EQ(device.GetClipBox().left, 3);
    {
        // The clone draws on the same context under the same clip. Its end must not end that clip,
        // which the device still undoes step by step below.
        std::unique_ptr<COutputDevice> clone(device.Clone());
        clone->fill = &red;
        clone->line = GreNoLine;
        PatBlt(canvas.dc, 0, 0, 8, 6, WHITENESS);
        clone->FillRect({0, 0, 7, 0});
        EXPECT_EQ(canvas.Picture().substr(0, 8), "???rr???");
    }
    EXPECT_TRUE(device.EndClipPath());
    EXPECT_EQ(drawRow(), "rrrrr???");
    EXPECT_TRUE(device.EndClipPath());
    EXPECT_EQ(drawRow(), "rrrrrrrr");

    PathBeginFigure(left, true);
    PathAddShapes(left, {{ShapeInitBox(SHAPE_RECT, {7, 0, 8, 6})}}, nullptr);
    EXPECT_FALSE(device.BeginClipPath(left)); // two polygons
    // The same path was accepted above; the setting alone turns it away.
    const ValueGuard forced(GreSettings.forceSoftwareClipping, true);
    EXPECT_FALSE(device.BeginClipPath(right));
}

TEST_F(GdiDevice, CopiesAndStretches)
{
    const std::string row = "rgb.....\n";
    device.SetPixel({0, 0}, GreRed);
    device.SetPixel({1, 0}, GreGreen);
    device.SetPixel({2, 0}, GreBlue);
    EXPECT_EQ(canvas.Picture().substr(0, 9), row);
    EXPECT_TRUE(ColorIsEqual(device.GetPixel({1, 0}), GreGreen));

    Canvas target(8, 1);
    CGdiDevice copy;
    copy.AttachDC(target.dc);
    // This box excludes its right and bottom, so two pixels arrive, from column 1 on. StretchBlt
    // and FillRect include them: columns 2 to 7 give each of the three pixels two places.
    const POINT origin{1, 0};
    copy.BitBlt({0, 0, 2, 1}, SRCCOPY, &device, &origin); // right and bottom outside
    EXPECT_EQ(target.Picture(), "gb......\n");
    copy.StretchBlt({2, 0, 7, 0}, SRCCOPY, &device, {0, 0, 2, 0}); // inside
    EXPECT_EQ(target.Picture(), "gbrrggbb\n");
    copy.fill = &red;
    copy.FillRect({1, 0, 3, 0});
    EXPECT_EQ(target.Picture(), "grrrggbb\n");

    BITMAP like{};
    const HBITMAP bitmap = copy.CreateBitmap(&device, 3, 2);
    EXPECT_NE(GetObjectA(bitmap, sizeof like, &like), 0);
    EXPECT_EQ(like.bmWidth, 3);
    EXPECT_EQ(like.bmHeight, 2);
    DeleteObject(bitmap);
    EXPECT_EQ(copy.CreateBitmap(nullptr, 3, 2), nullptr);
}

TEST(GdiPrinter, DrawsAndClipsByEscapes)
{
    constexpr int32_t kEscapes[] = {EXT_DEVICE_CAPS, SET_POLY_MODE, CLIP_TO_PATH, BEGIN_PATH,
                                    END_PATH};
    DEVICEDESCRIPTION printer = DescribeDevice(DT_RASPRINTER, {40, 40}, 300, 24);
    printer.pathCaps = 0x5;
    printer.escapes = kEscapes;
    printer.escapeCount = std::size(kEscapes);
    const HDC dc = CreateDescribedDC(&printer);
    // Each call returns just the codes added since the last one. The log is read from its start
    // every time into 100 entries, so the whole test must get by with them.
    auto readNewCodes = [dc, seen = 0]() mutable {
        std::vector<ESCAPELOGENTRY> log(100);
        const int count = ReadEscapeLog(dc, log.data(), 100);
        std::vector<int32_t> codes;
        for (int i = std::exchange(seen, count); i < count; ++i)
            codes.push_back(log[size_t(i)].code);
        return codes;
    };
    {
        CGdiDevice device;
        device.AttachDC(dc);
        readNewCodes();
        device.fill = GreBlackFill;
        device.line = GreNoLine;
        GREPATH path = PathInit(PATH_FILLED, true);
        // The curve reaches row 22.5 at its middle, column 15, so (15, 10) lies inside. At column
        // 1 it has only come to about row 9, so (1, 20) stays white.
        const std::vector<POINT> curve{{0, 0}, {0, 30}, {30, 30}, {30, 0}};
        PathAddShapes(path, {{ShapeInitPoints(SHAPE_BEZIER, curve, true, 3)}}, nullptr);

        using Codes = std::vector<int32_t>;
        const Codes figure{BEGIN_PATH, BEGIN_PATH, END_PATH, END_PATH};
        EXPECT_TRUE(device.DrawPath(path));
        EXPECT_EQ(readNewCodes(), figure);
        // Clipping wraps the four codes of drawing the same path in two of CLIP_TO_PATH, six in
        // all.
        Codes clipping{CLIP_TO_PATH};
        clipping.insert(clipping.end(), figure.begin(), figure.end());
        clipping.push_back(CLIP_TO_PATH);
        EXPECT_TRUE(device.BeginClipPath(path));
        EXPECT_EQ(readNewCodes(), clipping);
        EXPECT_TRUE(device.EndClipPath());

        device.fill = GreBlackFill;
        EXPECT_TRUE(device.DrawShapes({{path.figures[0].shapes[0].shape}}));
        EXPECT_EQ(GetPixel(dc, 15, 10), 0u);
        EXPECT_EQ(GetPixel(dc, 1, 20), 0xFFFFFFu);
    }
    DeleteDC(dc);
}
