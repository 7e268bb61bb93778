// Where arrowheads stand, told by their bounds.
#include "engine/engine_start.h"
#include "engine/picture_device.h"
#include "engine/render_context.h"
#include "engine/styles/solid_line.h"
#include "engine/styles/stroked_line.h"
#include "geometry/shapes/line_ends.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/mesh_list.h"
#include "model/arrowheads/custom_arrowheads.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/shape_symbol.h"

#include <gtest/gtest.h>

#include <cmath>

namespace
{

// The bounds of the heads of a line on the page.
RECT BoundsOfHeads(CCustomArrowheads& heads, const CLineStyle& line, POINT from, POINT to,
                   const XFORMENTRY& transform = {})
{
    // Nothing is painted; the context only gathers the bounds of what is drawn. They start as
    // kEmptyRect, so a head that draws nothing gives back just that.
    CRenderContext context(RC_DC);
    context.outputFlags = OUTPUT_BOUNDS;
    context.bounds = kEmptyRect;
    // The transform holds as long as this object lives, so it needs a name and has to come before
    // Draw.
    const TransformLevel level(context, transform);
    const POINT points[] = {from, to};
    EXPECT_TRUE(heads.Draw(context, GeoPolylineEnds(points), line, false));
    return context.bounds;
}

void ExpectNear(const RECT& box, const RECT& expected, int32_t tolerance = 2)
{
    EXPECT_NEAR(box.left, expected.left, tolerance);
    EXPECT_NEAR(box.top, expected.top, tolerance);
    EXPECT_NEAR(box.right, expected.right, tolerance);
    EXPECT_NEAR(box.bottom, expected.bottom, tolerance);
}

// A triangle is 1587 long and wide on a hairline.
TEST(ArrowheadPlacement, HeadsPointOutwardAndGrowWithTheLine)
{
    const CSolidLine hairline;
    // The two numbers are the types at the start and at the end, where 0 means no head.
    CCustomArrowheads atEnd(0, 2), atStart(2, 0);
    // The tip is on the end point: 10000 - 1587 = 8413, with half of 1587 to either side.
    ExpectNear(BoundsOfHeads(atEnd, hairline, {0, 0}, {10000, 0}), {8413, -794, 10000, 794});
    ExpectNear(BoundsOfHeads(atStart, hairline, {0, 0}, {10000, 0}), {0, -794, 1587, 794});
    ExpectNear(BoundsOfHeads(atEnd, hairline, {0, 0}, {0, -10000}), {-794, -10000, 794, -8413});

    // On a turned page the head turns with its line, but keeps its size when the page is scaled.
    AFFINEMATRIX turned;
    XformRotateAbout(turned, {0, 0}, M_PI / 2);
    ExpectNear(BoundsOfHeads(atEnd, hairline, {0, 0}, {10000, 0}, turned),
               {-794, -10000, 794, -8413});
    // The end moves to 20000, but the head is still 1587 long and so begins at 18413.
    ExpectNear(BoundsOfHeads(atEnd, hairline, {0, 0}, {10000, 0}, AFFINEMATRIX(2, 0, 0, 2, 0, 0)),
               {18413, -794, 20000, 794});

    // The offset counts in hundredths of the head's length as shortened: half of 1587 is 794, and
    // moving out by all of that puts the head from 10000 to 10794.
    atEnd.end.offsetX = 100;
    atEnd.end.lengthPercent = 50;
    ExpectNear(BoundsOfHeads(atEnd, hairline, {0, 0}, {10000, 0}), {10000, -794, 10794, 794});
    atEnd.end.widthPercent = 0;
    EXPECT_TRUE(BoundsOfHeads(atEnd, hairline, {0, 0}, {10000, 0}) == kEmptyRect);
}

TEST(ArrowheadPlacement, SymbolsStandInPlaceOfFigures)
{
    const CSolidLine hairline;
    CCustomArrowheads heads(2, 2);
    heads.sizeFactor = 8; // 1587 of a hairline, which counts as 198 wide
    for (ARROWHEADEND* head : {&heads.start, &heads.end}) {
        // The rectangle of 100 by 50 is scaled until it is as long as a head, so it becomes 1587
        // by 794. It stands beyond the end of the line, not on it as the triangle does.
        head->symbol = MakeRef<CGroupSymbol>();
        head->symbol->children.AddTail(new CShapeSymbol(new CRectShape({0, 0, 100, 50})));
    }
    // The side of positive y is the same at both ends.
    const RECT box = BoundsOfHeads(heads, hairline, {0, 0}, {10000, 0});
    ExpectNear(box, {-1587, 0, 11587, 794}, 20);

    // Without a symbol and with type 0 the end has no head left, so the bounds show the mirrored
    // start alone, now on the side of negative y.
    heads.end.symbol = {};
    heads.end.type = 0;
    heads.start.mirror = 1;
    ExpectNear(BoundsOfHeads(heads, hairline, {0, 0}, {10000, 0}), {-1587, -794, 0, 0}, 20);

    CStrokedLine wide; // is as wide around them
    // The size is 8 x 400 = 3200 by 1600, and half the pen, 200, is added all around: -3400 to 200
    // across and -1800 to 200 down.
    wide.penSize = {400, 400};
    ExpectNear(BoundsOfHeads(heads, wide, {0, 0}, {10000, 0}), {-3400, -1800, 200, 200}, 20);
}

TEST(ArrowheadPlacement, WideLinesDrawBackBehindTheirHeads)
{
    CStrokedLine wide;
    wide.penSize = {1000, 1000};
    const POINT points[] = {{0, 0}, {10000, 0}};
    const LINEENDS ends = GeoPolylineEnds(points);
    // A line this wide would show past the tip of its head, so it ends earlier. A head of a tenth
    // of the width hides less of it and needs 3943 instead of 985. Without a type or a length
    // there is nothing to draw back for.
    const struct {
        uint32_t type, lengthPercent, widthPercent;
        int32_t pullBack; // by (2 x 1000 + 2381) / 200 and a pen of 45 such units
    } cases[] = {{0, 100, 100, 0},   {1, 100, 100, 2672}, {2, 100, 100, 985},
                 {2, 100, 10, 3943}, {7, 100, 100, 0},    {2, 0, 100, 0}};
    CRenderContext context(RC_DC);
    for (const auto& c : cases) {
        CCustomArrowheads heads(0, c.type);
        heads.end.lengthPercent = c.lengthPercent;
        heads.end.widthPercent = c.widthPercent;
        // Starting at -1 shows that the call sets both values, even the 0 for the end without a
        // head.
        int32_t atStart = -1, atEnd = -1;
        EXPECT_TRUE(heads.GetShortening(context, ends, wide, atStart, atEnd));
        EXPECT_EQ(atStart, 0);
        EXPECT_NEAR(atEnd, c.pullBack, 1) << c.type << ' ' << c.widthPercent;
    }

    POINT a{0, 0}, b{0, 1000};
    // Moves each end towards the other by its own amount, 0 to 100 and 1000 to 700.
    SymShortenSegment(a, 100, b, 300);
    EXPECT_TRUE((a == POINT{0, 100}));
    EXPECT_TRUE((b == POINT{0, 700}));
}

// A line with an arrow at its end, from one point to the other in the transform's coordinates.
std::string DrawArrow(uint32_t type, const AFFINEMATRIX& transform, int32_t pen, uint8_t options,
                      POINT from, POINT to)
{
    CRenderContext context(RC_DC);
    auto* device = new CPictureDevice(120, 60);
    context.AttachDevice(device);
    // One pixel is 100 units, so the picture of 120 by 60 covers 12000 by 6000.
    context.SetWorldMatrix({0.01, 0, 0, 0.01, 0, 0});
    context.outputFlags |= OUTPUT_LINE_ENDS;
    CStrokedLine wide;
    wide.penSize = {pen, pen};
    // Flat caps keep the line from reaching past its ends, where it could hide a gap before the
    // head.
    wide.options = uint8_t(options | CAP_FLAT);
    CCustomArrowheads heads(0, type);
    context.SetLineStyle(&wide, false);
    context.SetLineEndStyle(&heads, false);
    const TransformLevel level(context, transform);
    const POINT line[] = {from, to};
    context.DrawPolyline(line, false);
    // The device is read while the context it was attached to still exists.
    return device->GetPicture();
}

TEST(ArrowheadPlacement, LinesReachTheirHeadsUnderTransforms)
{
    constexpr uint8_t kScalesWithObject = 0x40;
    for (const uint32_t type : {1, 2, 3}) {
        SCOPED_TRACE(type);
        const std::string plain = DrawArrow(type, {}, 400, 0, {2000, 3000}, {10000, 3000});
        // A row is 120 pixels and a line end, so this is row 30, or y 3000, from column 20, or x
        // 2000. The 72 pixels run into the head, and one blank among them would be a gap between
        // line and head.
        EXPECT_EQ(plain.substr(size_t{121} * 30 + 20, 72), std::string(72, '#'));
        // The points are a quarter as large and the transform makes them four times larger, so the
        // picture must be the same. The pen stays at 400, since it doesn't scale here.
        EXPECT_EQ(DrawArrow(type, {4, 0, 0, 4, 0, 0}, 400, 0, {500, 750}, {2500, 750}), plain);
        // Mirrored, x becomes 12000 - 4x, which takes 2500 to 2000 and 500 to 10000. This pen does
        // scale, so 100 becomes 400.
        EXPECT_EQ(DrawArrow(type, {-4, 0, 0, 4, 12000, 0}, 100, kScalesWithObject, {2500, 750},
                            {500, 750}),
                  plain);
    }
}

// An envelope bends the line in its middle, farther from the head than that is long.
TEST(ArrowheadPlacement, HeadsStandAlongLinesThatAreBent)
{
    XFORMENTRY bent;
    MESHWARP& mesh = MeshListGetAt(bent.meshes, 0);
    // Two cells across give grid points at x 0, 10000 and 20000. Lowering only the last ones by
    // 5000 leaves the line level as far as 10000 and then slopes it down to {20000, 10000}.
    MeshInit(mesh, {0, 0, 20000, 10000}, 2, 1, false);
    for (POINT& point : mesh.grid)
        point.y += point.x == 20000 ? 5000 : 0;
    CCustomArrowheads head(0, 2);
    // The head must follow the bent half, which drops 5000 over 10000. A direction taken from the
    // two end points would drop 5000 over 20000 and turn the head too little.
    ExpectNear(BoundsOfHeads(head, CSolidLine(), {0, 5000}, {20000, 5000}, bent),
               BoundsOfHeads(head, CSolidLine(), {10000, 5000}, {20000, 10000}), 5);
}

} // namespace
