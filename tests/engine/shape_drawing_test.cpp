// What becomes of shapes on their way to a device that can only set pixels.
#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "engine/image_drawing.h"
#include "engine/recorded_path.h"
#include "engine/render_context.h"
#include "engine/styles/effect_style.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "engine/styles/stroked_line.h"
#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/shapes/shape_record.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/mesh_list.h"
#include "picture_device.h"
#include "platform/canvas.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <functional>

namespace
{

const CGreStartCounter engine;

// Gives each test a fresh picture of 12 by 6 pixels and a context that draws on it. The styles are
// members, so tests can lend them to the context without a copy.
class ShapeDrawing : public testing::Test
{
protected:
    ShapeDrawing() { context.AttachDevice(device); }

    // The context takes charge of it when it is attached, so the fixture keeps a plain pointer for
    // looking at the pixels.
    CPictureDevice* device = new CPictureDevice(12, 6);
    CRenderContext context{RC_DC};
    CSolidFill green{GreGreen}, red{GreRed};
    CSolidLine blueLine{0, GreBlue};
};

// An arrowhead that asks for room and remembers what it was told.
struct NotedLineEnd : CLineEndStyle {
    NotedLineEnd() : CLineEndStyle(LINEEND_ARROWHEADS) {}
    std::unique_ptr<CLineEndStyle> Clone() const override
    {
        return std::make_unique<NotedLineEnd>(*this);
    }
    // Answers with the lengths the test has put in atStart and atEnd, so one object can ask for
    // different room from drawing to drawing.
    bool GetShortening(CRenderContext&, const LINEENDS&, const CLineStyle&, int32_t& start,
                       int32_t& end) override
    {
        start = atStart;
        end = atEnd;
        return true;
    }
    // Keeps the ends and the flag it was handed, for the test to compare with the line it drew.
    bool Draw(CRenderContext&, const LINEENDS& ends, const CLineStyle&, bool isShortened) override
    {
        drawn = ends;
        shortened = isShortened;
        return true;
    }

    int32_t atStart = 0, atEnd = 0;
    LINEENDS drawn;
    bool shortened = false;
};

// Draws the shapes a second time, six pixels to the right.
struct EchoEffect : CEffectStyle {
    EchoEffect() : CEffectStyle(EFFECT_TRANSFORM) {}
    std::unique_ptr<CEffectStyle> Clone() const override
    {
        return std::make_unique<EchoEffect>(*this);
    }
    // Calls back into DrawShapes of the same context. This ends only because the context leaves
    // the effect out while it runs; otherwise it would recurse without limit. The shift lasts
    // until the return.
    bool DrawEffect(CRenderContext& context, SHAPELIST& shapes) override
    {
        ++echoes;
        const TransformLevel moved(context, AFFINEMATRIX(1, 0, 0, 1, 6, 0));
        return context.DrawShapes(shapes);
    }

    int echoes = 0;
};

} // namespace

TEST_F(ShapeDrawing, FillsThenStrokes)
{
    context.SetFillStyle(&green, false);
    context.SetLineStyle(&blueLine, false);
    // Halves the rectangle to {2, 1, 7, 4}. The outline takes columns 2 to 7 and rows 1 to 4, and
    // the fill is left with what lies inside.
    context.SetWorldMatrix({0.5, 0, 0, 0.5, 0, 0});
    EXPECT_TRUE(context.DrawRect({4, 2, 14, 8}));
    EXPECT_EQ(device->GetPicture(), "............\n"
                                    "..bbbbbb....\n"
                                    "..bggggb....\n"
                                    "..bggggb....\n"
                                    "..bbbbbb....\n"
                                    "............\n");
}

TEST_F(ShapeDrawing, PutsWideLinesUnderTheFillWhenTheyAskForIt)
{
    CStrokedLine wide;
    wide.SetFill(red);
    // Reaches 2 pixels to either side of the outline, so half of the line lies over the fill and
    // half outside it.
    wide.penSize = {4, 4};
    context.SetLineStyle(&wide, false);
    context.SetFillStyle(&green, false);
    const POINT square[] = {{4, 2}, {8, 2}, {8, 4}, {4, 4}};
    context.DrawPolyline(square, true);
    // A copy of the text, since the next drawing goes over the same pixels.
    const std::string over = device->GetPicture();
    // With this bit the line is painted first and the fill covers its inner half. Outside the
    // square, as in row 1, the line still shows.
    wide.options |= 0x80;
    context.DrawPolyline(square, true);
    // Rows of the picture are 12 characters and a line break, so this is row 2, column 5.
    EXPECT_EQ(over[2 * 13 + 5], 'r');
    EXPECT_EQ(device->rows[3][6], 'g');
    EXPECT_EQ(device->rows[1][6], 'r');
}

// A dot and a line through its centre are rounded to pixels separately, yet the line has to come
// out in the middle of the dot. The circle is 5 pixels wide, which leaves two on each side of the
// line.
TEST_F(ShapeDrawing, PutsDotsOnCrossings)
{
    constexpr int32_t kPixel = 100, kRadius = 5 * kPixel / 2, kFar = 20 * kPixel;
    // Places are in hundredths of a pixel: 1040 goes to column 10 and 1060 to column 11, for the
    // dot as for the line. At 1050 the dot spans exactly 8.0 to 13.0 and keeps columns 8 to 12,
    // while the line goes to column 11.
    const struct {
        int32_t place;
        const char* picture;
    } cases[] = {
        {1010, "........##r##......."},
        {1040, "........##r##......."},
        {1060, ".........##r##......"},
        {1070, ".........##r##......"},
        {1090, ".........##r##......"},
        {1050, "........###r#......."}, // the dot lies on whole pixels
    };
    for (const auto& [place, picture] : cases) {
        const Canvas canvas(20, 20);
        CDCRenderContext screen(canvas.dc);
        screen.SetWorldMatrix({1.0 / kPixel, 0, 0, 1.0 / kPixel, 0, 0});
        screen.SetFillStyle(GreBlackFill, false);
        screen.SetLineStyle(GreNoLine, false);
        EXPECT_TRUE(screen.DrawCircle({place, place}, kRadius));
        CSolidLine red(0, GreRed);
        screen.SetLineStyle(&red, false);
        // Runs over the full height of the canvas, 2000 / 100 = 20 pixels, so it crosses the row
        // that is read.
        EXPECT_TRUE(screen.DrawPolyline(std::array{POINT{place, 0}, POINT{place, kFar}}, false));
        // Row 10, at 20 characters and a line break for each row.
        EXPECT_EQ(canvas.Picture().substr(10 * 21, 20), picture) << place;
    }
}

// At a hundred dots per inch, and where the page is shown at half its size.
TEST_F(ShapeDrawing, KeepsDiscsInTheMiddle)
{
    constexpr int32_t kMiddle = 12, kRim = 3, kPlaces = 10;
    const struct {
        int32_t pixel, size;
    } cases[] = {{254, 9}, {254, 11}, {254, 15}, {508, 5}, {508, 7}};
    for (const auto& [pixel, size] : cases) {
        const std::string rim(kRim, '#'), disc(size_t(size), 'r');
        for (int32_t i = 0; i < kPlaces; ++i) {
            // Moves on by a tenth of a pixel each time, from 12.0 to 12.9 pixels.
            const int32_t place = kMiddle * pixel + i * pixel / kPlaces;
            // For size 9 at 254 units the radius is 1143 and the outer one 1143 + 762 = 1905,
            // which makes 15 pixels across.
            const int32_t radius = size * pixel / 2, outer = radius + kRim * pixel;
            const RECT around{place - outer, place - outer, place + outer, place + outer};
            for (const bool isInBox : {false, true}) {
                const Canvas canvas(26, 26);
                CDCRenderContext screen(canvas.dc);
                screen.SetWorldMatrix({1.0 / pixel, 0, 0, 1.0 / pixel, 0, 0});
                screen.SetLineStyle(GreNoLine, false);
                screen.SetFillStyle(GreBlackFill, false);
                EXPECT_TRUE(isInBox ? screen.DrawRect(around) : screen.DrawEllipse(around));
                screen.SetFillStyle(&red, false);
                EXPECT_TRUE(screen.DrawCircle({place, place}, radius));
                const std::string row = canvas.Picture().substr(kMiddle * 27, 26);
                // The dots at both ends matter: without them a rim of four pixels would pass as
                // well.
                EXPECT_NE(row.find('.' + rim + disc + rim + '.'), row.npos) << i << ": " << row;
            }
        }
    }
}

// Bent strokes, thinner than a pixel.
TEST_F(ShapeDrawing, HoldsThinFillsTogether)
{
    constexpr int32_t kPixel = 100, kPlaces = 10;
    // Shifts the outline by x hundredths of a pixel through the matrix, which leaves the points
    // themselves untouched. No line style is set, so what shows comes from the fill.
    const auto draw = [](int32_t x, std::span<const POINT> outline, bool asPath) {
        const Canvas canvas(20, 20);
        CDCRenderContext screen(canvas.dc);
        screen.SetWorldMatrix({1.0 / kPixel, 0, 0, 1.0 / kPixel, double(x) / kPixel, 0});
        screen.SetFillStyle(GreBlackFill, false);
        screen.SetLineStyle(GreNoLine, false);
        if (asPath) screen.BeginPath(PATH_FILLED | PATH_OWN_FIGURES, false);
        EXPECT_TRUE(screen.DrawPolyline(outline, true));
        EXPECT_TRUE(!asPath || screen.EndPath(false));
        return canvas.Picture();
    };
    // 40 units wide, that is 0.4 of a pixel, with a bend at y = 900.
    const std::vector<POINT> steep{{500, 200},  {700, 900}, {500, 1700},
                                   {540, 1700}, {740, 900}, {540, 200}};
    // The same stroke mirrored at the diagonal, so that columns are tested where the other tests
    // rows.
    std::vector<POINT> flat;
    for (const POINT point : steep)
        flat.push_back({point.y, point.x});
    // Two dots, and the way from one to the other and back.
    const std::vector<POINT> joined{{500, 200},  {700, 200},  {700, 400},  {500, 400},
                                    {500, 200},  {500, 1500}, {700, 1500}, {700, 1700},
                                    {500, 1700}, {500, 1500}};
    // Down, along and up with a broad pen: it goes the other way round on the right.
    const std::vector<POINT> written{{100, 200},  {100, 1700},  {1500, 1600}, {1500, 200},
                                     {1900, 200}, {1900, 1600}, {500, 1700},  {500, 200}};
    for (int32_t place = 0; place < kPixel; place += kPixel / kPlaces) {
        for (const bool asPath : {false, true}) {
            const std::string rows = draw(place, steep, asPath);
            // The stroke covers rows 2 to 17; its ends are left out, as rounding may move them.
            for (size_t i = 4; i < 16; ++i)
                EXPECT_NE(rows.substr(i * 21, 20).find('#'), std::string::npos) << rows;
            for (const auto& outline : {flat, written}) {
                const std::string columns = draw(place, outline, asPath);
                // A column has no substring of its own, so its pixels are gathered row by row, 21
                // characters apart.
                for (size_t i = 4; i < 16; ++i) {
                    bool isInked = false;
                    for (size_t row = 0; row < 20; ++row)
                        isInked |= columns[row * 21 + i] == '#';
                    EXPECT_TRUE(isInked) << columns;
                }
            }
        }
        // Row 8 lies between the dots, which end at y = 400 and begin again at 1500.
        EXPECT_EQ(draw(place, joined, false).substr(8 * 21, 20), std::string(20, '.'));
    }
}

// With OUTPUT_BOUNDS alone, shapes are measured in page space and leave no pixels. The clip
// rectangle must not cut the bounds, nor may measuring change it.
TEST_F(ShapeDrawing, MeasuresWithoutDrawing)
{
    CStrokedLine wide;
    wide.SetFill(red);
    wide.penSize = {20, 20};
    context.SetLineStyle(&wide, false);
    context.SetWorldMatrix({0.01, 0, 0, 0.01, 0, 0}); // the pen is a hairline on the device
    context.SetDeviceClipRect({0, 0, 3, 3});
    context.outputFlags = OUTPUT_BOUNDS;
    const TransformLevel level(context, AFFINEMATRIX(1, 0, 0, 1, 1000, 0));
    const POINT points[] = {{0, 0}, {100, 0}, {100, 50}};
    EXPECT_TRUE(context.DrawPolyline(points, false));
    // The pen adds 20 / 2 = 10 on each side, and the level adds 1000 to x: 0 - 10 + 1000 = 990.
    // The width has to come from the pen itself, not from the hairline it is on the device.
    EXPECT_EQ(context.bounds, (RECT{990, -10, 1110, 60}));
    EXPECT_EQ(context.GetDeviceClipRect(), (PIXELBOX{0, 0, 3, 3}));
    EXPECT_EQ(device->GetPicture().find('r'), std::string::npos);

    context.SetLineStyle(&blueLine, false); // each drawing has its own bounds
    context.DrawRect({5, 5, 6, 6});
    EXPECT_EQ(context.bounds, (RECT{1005, 5, 1006, 6}));

    // With OUTPUT_ON as well, one call both draws and measures.
    context.outputFlags = OUTPUT_BOUNDS | OUTPUT_ON;
    context.SetWorldMatrix({});
    // Nested in the first level, so the shifts of 1000 and -1000 cancel out.
    const TransformLevel back(context, AFFINEMATRIX(1, 0, 0, 1, -1000, 0));
    context.DrawRect({2, 2, 4, 4});
    EXPECT_EQ(context.bounds, (RECT{2, 2, 4, 4}));
    EXPECT_EQ(device->rows[2], "..bbb.......");
    EXPECT_EQ(context.outputFlags, uint32_t(OUTPUT_BOUNDS | OUTPUT_ON));
}

TEST_F(ShapeDrawing, MakesRoomForLineEnds)
{
    NotedLineEnd arrow;
    // Lent, not copied: a clone would take the notes and leave this object blank.
    context.SetLineEndStyle(&arrow, false);
    context.SetLineStyle(&blueLine, false);
    context.outputFlags |= OUTPUT_LINE_ENDS;

    const POINT line[] = {{1, 2}, {10, 2}};
    // The line from 1 to 10 gives up 2 pixels at the start and 3 at the end, so columns 3 to 7
    // remain.
    arrow.atStart = 2;
    arrow.atEnd = 3;
    EXPECT_TRUE(context.DrawPolyline(line, false));
    EXPECT_EQ(device->rows[2], "...bbbbb....");
    EXPECT_TRUE(arrow.shortened);
    // The line end is told the full line, not the shortened one, as its tip belongs at the
    // original point.
    EXPECT_EQ(arrow.drawn.first, line[0]); // where the whole line ends
    EXPECT_EQ(arrow.drawn.last, line[1]);

    // The line grows from 5 to 10 pixels, but the room of 2 and 4 isn't doubled: columns 2 to 6
    // remain.
    const TransformLevel doubled(context, AFFINEMATRIX(2, 0, 0, 1, 0, 0)); // not so the room
    const POINT shorter[] = {{0, 3}, {5, 3}};
    arrow.atEnd = 4;
    context.DrawPolyline(shorter, false);
    EXPECT_EQ(device->rows[3], "..bbbbb.....");
    // Halves what the level before doubled, so the lines below are in pixels again.
    const TransformLevel back(context, AFFINEMATRIX(0.5, 0, 0, 1, 0, 0));

    // 25 is more than the 9 pixels of the line. It must vanish and not turn round and run out to
    // the left.
    arrow.atStart = 25; // more than there is
    const POINT lower[] = {{1, 4}, {10, 4}};
    context.DrawPolyline(lower, false);
    EXPECT_EQ(device->rows[4].substr(0, 10), "..........");

    // The arrowhead still asks for room, but the line keeps its full length and the end is told
    // so.
    context.shortenAtLineEnds = false;
    const POINT last[] = {{1, 5}, {10, 5}};
    context.DrawPolyline(last, false);
    EXPECT_EQ(device->rows[5], ".bbbbbbbbbb.");
    EXPECT_FALSE(arrow.shortened);
}

TEST_F(ShapeDrawing, DrawsEffectsBehindTheShapesAndOnlyOnce)
{
    EchoEffect echo;
    // Lent so that the count in echo itself goes up and the pointer can be compared afterwards.
    context.SetEffectStyle(&echo, false);
    context.SetFillStyle(&green, false);
    context.SetLineStyle(GreNoLine, false);
    // The rectangle takes columns 0 and 1, and its echo, moved by 6, columns 6 and 7.
    EXPECT_TRUE(context.DrawRect({0, 0, 2, 2}));
    EXPECT_EQ(device->rows[0], "gg....gg....");
    // Leaving the effect out while it draws must be temporary, or the next shape would have none.
    EXPECT_EQ(context.effect.Get(), &echo);
    // Drawn as a path the same rectangle must not raise the count, which therefore stays at 1.
    context.BeginPath(PATH_FILLED, false);
    context.DrawRect({0, 0, 2, 2});
    context.EndPath(false);
    EXPECT_EQ(echo.echoes, 1) << "a path has none, which would lie under it";
}

TEST_F(ShapeDrawing, PutsStylesBackAfterInvertingAndFilling)
{
    // An owned fill is the harder case: after a swap both the pointer and the ownership have to
    // come back.
    context.fill.Own(green.Clone());
    context.SetLineStyle(&blueLine, false);
    const CFillStyle* own = context.fill.Get();
    context.InvertRect({0, 0, 4, 4});
    EXPECT_EQ(device->rop2, uint32_t(R2_NOT));
    context.FillRect({0, 0, 4, 4}, &red);
    EXPECT_EQ(device->rows[3], "rrrr........");
    // Without a style of its own the call falls back on the fill of the context, so green returns.
    context.FillRect({0, 0, 4, 4}, nullptr);
    EXPECT_EQ(device->rows[3], "gggg........");
    // The mode set for inverting must not linger, or later fills would invert too.
    EXPECT_EQ(device->rop2, uint32_t(R2_COPYPEN));
    EXPECT_EQ(context.fill.Get(), own);
    EXPECT_TRUE(context.fill.IsOwned());
    EXPECT_EQ(context.line.Get(), &blueLine);
}

// FitToDevice turns a line style into one in pixels. A pen that is still wide there stays a
// stroked line, one that shrinks to a pixel becomes a solid line, and one that paints nothing
// becomes no line.
TEST_F(ShapeDrawing, FitsPensToTheDevice)
{
    CStrokedLine wide;
    wide.penSize = {100, 50};
    wide.dashPattern = 3;
    context.SetWorldMatrix({0.1, 0, 0, 0.1, 0, 0});
    auto fitted = wide.FitToDevice(context, nullptr);
    // The casts below rely on this kind, so the test stops here if it is another.
    ASSERT_TRUE(fitted && fitted->kind == LINE_STROKED);
    EXPECT_EQ(static_cast<CStrokedLine&>(*fitted).penSize.cx, 10);
    EXPECT_EQ(static_cast<CStrokedLine&>(*fitted).penSize.cy, 5);
    // 4 * 0.1 = 0.4 would round to nothing, so the height is held at 1.
    wide.penSize.cy = 4;
    fitted = wide.FitToDevice(context, nullptr);
    EXPECT_EQ(static_cast<CStrokedLine&>(*fitted).penSize.cy, 1) << "it stays flat";

    // Without 0x40 the level doesn't count and the pen remains 100 * 0.1 = 10 pixels wide.
    const TransformLevel smaller(context, AFFINEMATRIX(0.1, 0, 0, 0.1, 0, 0));
    fitted = wide.FitToDevice(context, nullptr);
    ASSERT_TRUE(fitted && fitted->kind == LINE_STROKED) << "the pen stays";
    // Now the level counts too: 100 * 0.1 * 0.1 = 1 pixel. The solid line takes over the dash
    // pattern and the colour.
    wide.options |= 0x40; // goes with the symbol
    fitted = wide.FitToDevice(context, nullptr);
    ASSERT_TRUE(fitted && fitted->kind == LINE_SOLID);
    EXPECT_EQ(static_cast<CSolidLine&>(*fitted).dashPattern, 3u);
    EXPECT_TRUE(ColorIsEqual(fitted->GetColor1(), GreBlack));
    wide.SetFill(*GreNoFill);
    EXPECT_EQ(wide.FitToDevice(context, nullptr)->kind, LINE_NONE) << "paints nothing";
}

// Through an envelope that bends nothing yet, or hundreds of points, lines go by places between
// pixels. Their sides stay straight there, and as far apart as those of others.
TEST_F(ShapeDrawing, KeepsTheSidesOfWideLinesSmooth)
{
    constexpr double kPixel = 100;
    constexpr int kSide = 120, kEnd = 11000, kPen = 8;
    XFORMENTRY envelope;
    MeshListAppend(envelope.meshes, {});
    // One patch over the whole canvas. Its points aren't moved, so lines pass through the bending
    // code and come out where they were.
    MeshInit(envelope.meshes.meshes[0], {0, 0, kSide * 100, kSide * 100}, 1, 1, true);
    CStrokedLine line;
    line.penSize = {kPen * 100, kPen * 100};
    for (const int32_t rise : {0, 1700, 4300}) {
        // Quarters of a pixel, so that the line starts at different places between two rows.
        for (const int32_t start : {3000, 3025, 3050, 3075}) {
            const std::vector<POINT> ends{{1000, start}, {kEnd, start + rise}};
            std::vector<POINT> points;
            // A point for each half pixel, 201 in total. Their heights are whole units, so a
            // slanting line has small steps in it.
            for (int32_t x = 1000; x <= kEnd; x += 50)
                points.push_back({x, start + rise * (x - 1000) / (kEnd - 1000)});
            for (const bool isBent : {true, false}) {
                SCOPED_TRACE(testing::Message() << rise << ' ' << start << ' ' << isBent);
                const Canvas canvas(kSide, kSide);
                CDCRenderContext screen(canvas.dc);
                screen.SetDeviceMatrix({1 / kPixel, 0, 0, 1 / kPixel, 0, 0});
                const StyleGuard<CLineStyle> drawn(screen.line, &line);
                // The two ends go through the envelope; the many points go through an empty
                // transform.
                const TransformLevel level(screen, isBent ? envelope : XFORMENTRY());
                EXPECT_TRUE(screen.DrawPolyline(isBent ? ends : points, false));
                int least = kSide, most = 0;
                // The line runs from 10 to 110 pixels. Keeping to the columns from 20 to 99 leaves
                // out its ends, where it isn't full height.
                for (int x = 20; x < 100; ++x) {
                    int height = 0;
                    for (int y = 0; y < kSide; ++y)
                        height += GetPixel(canvas.dc, x, y) == RGB(0, 0, 0);
                    least = std::min(least, height);
                    most = std::max(most, height);
                }
                EXPECT_GE(least, kPen);
                // A level line must be equally high in all these columns. A slanting one may
                // differ by a single pixel: with a rise of 43 in 100 its height is about 8.7, so
                // columns of 8 and 9 alternate.
                EXPECT_LE(most, least + (rise != 0));
            }
        }
    }
}

// Solids have thousands of faces.
TEST_F(ShapeDrawing, RecordsSmallBentFiguresWithFewPoints)
{
    XFORMENTRY envelope;
    MeshListAppend(envelope.meshes, {});
    MESHWARP& arch = envelope.meshes.meshes[0];
    MeshInit(arch, {0, 0, 10000, 10000}, 1, 1, true);
    // Moves the two middle points of each run of four and leaves the outer ones, so the envelope
    // really bends.
    for (const size_t middle : {1, 2, 5, 6, 9, 10, 13, 14})
        arch.grid[middle].y -= 2000;
    const HDC recorder = CreateMetaFileA(nullptr);
    {
        // The inner block ends the context before CloseMetaFile, which makes the recorder's handle
        // invalid.
        CDCRenderContext recording(recorder);
        const TransformLevel level(recording, envelope);
        const POINT face[] = {{2000, 5000}, {2060, 5010}, {2030, 5060}};
        for (int i = 0; i < 100; ++i)
            EXPECT_TRUE(recording.DrawPolyline(face, true));
    }
    const HMETAFILE recorded = CloseMetaFile(recorder);
    // Without a buffer the call returns the size in bytes. At 4 bytes a point, the 150 per
    // triangle would be used up by fewer than 40 points.
    EXPECT_LT(GetMetaFileBitsEx(recorded, 0, nullptr), 100 * 150u);
    DeleteMetaFile(recorded);
}

// Draws a bent, dashed wedge first and then measures it. The measured top must not lie below the
// highest pixel painted, or the mitred tip would be missing from the bounds.
TEST_F(ShapeDrawing, MeasuresTheTipsOfDashedLinesThatAreBent)
{
    constexpr int kSide = 160;
    XFORMENTRY envelope;
    MeshListAppend(envelope.meshes, {});
    MESHWARP& arch = envelope.meshes.meshes[0];
    MeshInit(arch, {0, 0, kSide * 100, kSide * 100}, 1, 1, true);
    for (const size_t middle : {1, 2, 5, 6, 9, 10, 13, 14})
        arch.grid[middle].y -= 2000;
    CStrokedLine line;
    line.penSize = {1000, 1000};
    line.dashPattern = 1;
    // The kind of join is stored from bit 3 upwards.
    line.options = JOIN_MITER << 3;
    // Moves the tip from the left foot almost to the right one, so the corner takes on 16
    // different shapes.
    for (int32_t across = 6000; across < 10000; across += 250) {
        SCOPED_TRACE(across);
        const Canvas canvas(kSide, kSide);
        CDCRenderContext screen(canvas.dc);
        screen.SetDeviceMatrix({0.01, 0, 0, 0.01, 0, 0});
        const StyleGuard<CLineStyle> drawn(screen.line, &line);
        const TransformLevel level(screen, envelope);
        const std::array wedge{POINT{6000, 13000}, POINT{across, 7000}, POINT{10000, 13000}};
        EXPECT_TRUE(screen.DrawPolyline(wedge, true));
        // The first '#' in the text lies in the topmost row with ink; a row has 160 characters and
        // a line break.
        const auto top = int32_t(canvas.Picture().find('#') / (kSide + 1));
        // Without OUTPUT_ON the second drawing is measured and not painted.
        screen.outputFlags = OUTPUT_BOUNDS | OUTPUT_PIXEL_BOUNDS;
        screen.DrawPolyline(wedge, true);
        // Bounds may be too large, but not too small, hence no test for equality.
        EXPECT_LE(screen.GetBoundsInDevice().top, top);
    }
}

// A line one pixel thin would disappear if the fill went over it, so the wish to lie under it is
// ignored here, unlike for the wide line above.
TEST_F(ShapeDrawing, DrawsFineLinesOverTheFillEvenWhereTheyLieUnderIt)
{
    CStrokedLine line;
    line.SetFill(CSolidFill(GreBlue));
    line.options = CStrokedLine::kLiesUnderFill;
    context.SetFillStyle(&green, false);
    context.SetLineStyle(&line, false);
    context.DrawRect({2, 1, 7, 4});
    EXPECT_EQ(device->rows[1], "..bbbbbb....");
    EXPECT_EQ(device->rows[2], "..bggggb....");
}

// Pens that go with the symbol must turn and stretch with it. Angles are in tenths of a degree, so
// the pen starts at 10 degrees.
TEST_F(ShapeDrawing, TurnsPensWithTheObject)
{
    CStrokedLine line;
    line.options = 0x40;
    line.penAngle = 100;
    const struct {
        SIZE pen;
        // A turn adds to the pen's own angle: 100 + 45 * 10 = 550, and 100 - 100 * 10 = -900.
        // Stretched to twice its width, the round pen becomes 160 by 80. A circle has no direction
        // of its own, so the 10 degrees drop out and just the turn of 300 remains.
        double degrees, stretch; // to the side, before it turns
        SIZE fitted;
        ANGLE10 angle;
    } cases[] = {
        {{80, 80}, 45, 1, {80, 80}, 550},
        {{80, 20}, 30, 1, {80, 20}, 400},
        {{80, 20}, -100, 1, {80, 20}, -900},
        {{80, 80}, 30, 2, {160, 80}, 300},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.degrees);
        AFFINEMATRIX view{test.stretch, 0, 0, 1, 0, 0};
        // Comes after the stretch, so the longer side of the pen turns along with it.
        XformRotateAbout(view, {0, 0}, test.degrees * M_PI / 180);
        const TransformLevel level(context, view);
        line.penSize = test.pen;
        const auto fitted = line.FitToDevice(context, nullptr);
        ASSERT_TRUE(fitted && fitted->kind == LINE_STROKED);
        const auto& pen = static_cast<const CStrokedLine&>(*fitted);
        EXPECT_EQ(pen.penSize.cx, test.fitted.cx);
        EXPECT_EQ(pen.penSize.cy, test.fitted.cy);
        EXPECT_EQ(pen.penAngle, test.angle);
    }
}

TEST_F(ShapeDrawing, BuildsEveryFigure)
{
    // As a diameter, a and b are 10 apart with the middle at {3, 4}, so the circle runs from -2 to
    // 8 and from -1 to 9.
    const POINT a{0, 0}, b{6, 8}, centre{50, 50}, corner{60, 50};
    // The second point is 20 to the right of the centre and 5 below. Quarter turns carry that 20
    // to each side, hence bounds of 30 to 70.
    const POINT pattern[] = {{60, 50}, {70, 55}};
    // As a Bezier curve it reaches three quarters of the height of its inner points, 30 * 0.75 =
    // 22.5. Led through the points, it bulges beyond them instead.
    const POINT curve[] = {{0, 0}, {0, 30}, {40, 30}, {40, 0}};
    const struct {
        const char* name;
        std::function<bool(CRenderContext&)> draw;
        // The square takes the larger distance from its centre, 7 against 3. The arc goes through
        // the same three points as the circle but stops at y = 10, half way down.
        RECT bounds;
    } cases[] = {
        {"circle", [&](auto& c) { return c.DrawCircle(centre, 10); }, {40, 40, 60, 60}},
        {"diameter", [&](auto& c) { return c.DrawCircle2P(a, b); }, {-2, -1, 8, 9}},
        {"through three",
         [&](auto& c) { return c.DrawEllipse3P({0, 10}, {20, 10}, {10, 0}); },
         {0, 0, 20, 20}},
        {"square", [&](auto& c) { return c.DrawSquare(centre, {53, 43}); }, {43, 43, 57, 57}},
        {"round", [&](auto& c) { return c.DrawRoundRect({1, 2, 30, 40}, 4, 4); }, {1, 2, 30, 40}},
        {"polygon",
         [&](auto& c) { return c.DrawRegularPolygon(centre, corner, 4, false); },
         {40, 40, 60, 60}},
        {"star", [&](auto& c) { return c.DrawStar(centre, corner, 4, 3); }, {40, 40, 60, 60}},
        {"rotated",
         [&](auto& c) { return c.DrawRotatedPoints(pattern, centre, 4, false); },
         {30, 30, 70, 70}},
        {"bezier", [&](auto& c) { return c.DrawBezier(curve, false, 3); }, {0, 0, 40, 23}},
        {"through points",
         [&](auto& c) { return c.DrawBSpline(curve, false, 3, 0); },
         {-5, 0, 45, 34}},
        {"arc",
         [&](auto& c) { return c.DrawArc3P({0, 10}, {20, 10}, {10, 0}, false, false, false); },
         {0, 0, 20, 10}},
    };
    // Each drawing starts its bounds afresh, so the cases can share one context.
    context.outputFlags = OUTPUT_BOUNDS;
    for (const auto& test : cases) {
        EXPECT_TRUE(test.draw(context)) << test.name;
        const RECT got = context.bounds, want = test.bounds;
        // One unit of tolerance, as curves end between whole numbers, like the Bezier curve at
        // 22.5.
        EXPECT_TRUE(std::abs(got.left - want.left) <= 1 && std::abs(got.top - want.top) <= 1 &&
                    std::abs(got.right - want.right) <= 1 &&
                    std::abs(got.bottom - want.bottom) <= 1)
            << test.name << ": " << got.left << " " << got.top << " " << got.right << " "
            << got.bottom;
    }
}

// Also where these lie in level, upright or evenly spaced rows. One that comes twice counts once.
TEST_F(ShapeDrawing, LeadsSplinesThroughAllTheirPoints)
{
    const std::vector<POINT> points{{5, 5},   {15, 5},  {25, 5}, {25, 15},
                                    {25, 25}, {35, 30}, {45, 35}};
    std::vector<POINT> repeated = points;
    // Puts {25, 15} in twice running. The distance between the two is zero, which mustn't upset
    // the curve.
    repeated.insert(repeated.begin() + 3, points[3]);
    const auto draw = [](const std::vector<POINT>& spline) {
        const Canvas canvas(50, 40);
        CDCRenderContext screen(canvas.dc);
        EXPECT_TRUE(screen.DrawBSpline(spline, false, 3, 0));
        return canvas.Picture();
    };
    const std::string picture = draw(points);
    for (const POINT& point : std::span(points).first(points.size() - 1)) // lines end before theirs
        EXPECT_EQ(picture[size_t(point.y * 51 + point.x)], '#') << point.x << ' ' << point.y;
    // The whole picture is compared, so the repeated point may not even shift the curve.
    EXPECT_EQ(draw(repeated), picture);
}

TEST_F(ShapeDrawing, PlaysMetafilesInTheirPlace)
{
    // Notes where it is asked to play instead of playing. A missing part is stored as kEmptyRect
    // to tell it from one that was passed.
    struct Player : COutputDevice {
        void PlayMetafile(HMETAFILE, const RECT& box, const RECT* part) override
        {
            target = box;
            frame = part ? *part : kEmptyRect;
        }
        RECT target{}, frame{};
    };
    auto* player = new Player;
    context.AttachDevice(player);
    // Mirrors x: 500 - 1000 * 0.1 = 400 and 500 - 3000 * 0.1 = 200. The left side thus ends up
    // greater than the right, and the box must be handed on in that order.
    context.SetWorldMatrix({-0.1, 0, 0, 0.1, 500, 0});
    const RECT box{1000, 2000, 3000, 3000};
    // Counts as success even though the device lacks the capability and isn't asked.
    EXPECT_TRUE(GreDrawMetafile(context, nullptr, box, 0));
    EXPECT_EQ(player->target, RECT()) << "the device plays none";
    player->info.caps = DEVCAPS_PLAYS_METAFILES;
    GreDrawMetafile(context, nullptr, box, 0);
    EXPECT_EQ(player->target, (RECT{400, 200, 200, 300})) << "mirrored";
    EXPECT_EQ(player->frame, kEmptyRect);
    // With 1000 units to the inch the frame is the box times 1000 / 25400: 25400000 gives 1000000,
    // and 2147483647 gives 84546600. The product in between doesn't fit in 32 bits.
    GreDrawMetafile(context, nullptr, {25400000, 0, 2147483647, 25400}, 1000);
    EXPECT_EQ(player->frame, (RECT{1000000, 0, 84546600, 1000}));
}
