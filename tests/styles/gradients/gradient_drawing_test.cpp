// Gradients on a bitmap: which pixels they cover, and where their colours lie.
#include "styles/gradients/gradient_fill.h"

#include "engine/dc_render_context.h"
#include "engine/device/output_device.h"
#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "geometry/shapes/shape_conversion.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/shapes/shape_record.h"
#include "platform/described_device.h"

#include <gtest/gtest.h>

#include <climits>
#include <cmath>
#include <set>

namespace
{

// Draws gradients through a drawing context and checks the resulting pixels, mostly against a
// solid fill of the same shapes or against band widths worked out by hand. The fixture whitens a
// small bitmap, draws with no outline and reads the pixels back, so white stands for uncovered. A
// second path records the drawing in a metafile, plays it scaled to the same bitmap and counts its
// polygon records, which shows how many bands were recorded. Both paths leave their result in the
// one bitmap of the fixture, so whatever is to be compared has to be read before the next drawing.
const CGreStartCounter engine;

constexpr int kSide = 100;
constexpr COLORREF kRed = RGB(255, 0, 0), kBlue = RGB(0, 0, 255), kWhite = RGB(255, 255, 255);

SHAPEREC Box(const RECT& box)
{
    return ShapeInitBox(SHAPE_RECT, box);
}

SHAPEREC Polygon(const std::vector<POINT>& points)
{
    return ShapeInitPoints(SHAPE_POLYLINE, points, true);
}

class GradientDrawing : public testing::Test
{
protected:
    // Without a line, the fill alone decides which pixels change, and coverage can be compared
    // pixel by pixel.
    GradientDrawing() { context.line.Borrow(GreNoLine); }

    // Draws on fresh white with a clone of the fill. The guard is declared after the clone and so
    // destroyed before it, which means the context is done with the pointer by the time the clone
    // is deleted.
    void Draw(const CFillStyle& fill, const SHAPELIST& shapes)
    {
        PatBlt(context.GetDC(), 0, 0, kSide, kSide, WHITENESS);
        const std::unique_ptr<CFillStyle> current = fill.Clone();
        const StyleGuard guard(context.fill, current.get());
        EXPECT_TRUE(context.DrawShapes(shapes));
    }
    // Recorded in a square of so many units, and played over the whole bitmap. Answers how many
    // polygons that were.
    int PlayRecorded(const CFillStyle& fill, const SHAPELIST& shapes, int32_t side,
                     int64_t room = 100'000'000)
    {
        const HDC recorder = CreateMetaFileA(nullptr), dc = context.GetDC();
        // The window extent counts only in a mapping mode that can be scaled, so the mode comes
        // first. Both calls go into the metafile and take effect again when it is played.
        SetMapMode(recorder, MM_ANISOTROPIC);
        // One unit becomes kSide / side pixels when played: with a side of 4000 a pixel holds 40
        // units, with a side of 5 a unit is 20 pixels wide.
        SetWindowExtEx(recorder, side, side, nullptr);
        {
            CDCRenderContext recording(recorder);
            // Has to be set before the shapes are drawn. Tests pass small values to see how the
            // recording gets by with little room.
            recording.GetDevice()->rowsToClip = room;
            recording.line.Borrow(GreNoLine);
            recording.fill.Own(fill.Clone());
            EXPECT_TRUE(recording.DrawShapes(shapes));
            EXPECT_TRUE(recording.ContinueDrawing());
        }
        // The recording context has ended with its block, since the handle it draws on is no
        // longer valid after this call.
        const HMETAFILE metafile = CloseMetaFile(recorder);
        PatBlt(dc, 0, 0, kSide, kSide, WHITENESS);
        SaveDC(dc);
        SetMapMode(dc, MM_ANISOTROPIC);
        // The recorded window extent is stretched over this viewport. Together they scale the
        // square to the bitmap, whatever its side was.
        SetViewportExtEx(dc, kSide, kSide, nullptr);
        PlayMetaFile(dc, metafile);
        // GetPixel and PatBlt take logical coordinates, so the scaling must be undone before
        // pixels are read or the next drawing begins.
        RestoreDC(dc, -1);
        int polygons = 0;
        // Called for each record. It captures nothing, so that it can be passed as a plain
        // function pointer, and gets the counter through the last argument. Returning 1 keeps the
        // enumeration going, as 0 would end it.
        const auto count = [](HDC, HANDLETABLE*, METARECORD* record, int, LPARAM counted) {
            // A record with several polygons counts once, so a band that a shape cuts into pieces
            // is still one if it is recorded together.
            constexpr uint16_t kPolygon = 0x0324, kPolygons = 0x0538;
            const uint16_t function = record->rdFunction;
            *reinterpret_cast<int*>(counted) += function == kPolygon || function == kPolygons;
            return 1;
        };
        EnumMetaFile(dc, metafile, count, LPARAM(&polygons));
        DeleteMetaFile(metafile);
        return polygons;
    }
    // Fills the whole recorded square, so that every pixel of the bitmap should be covered.
    void PlayRecorded(const GRADIENTDEF& gradient, int32_t side)
    {
        PlayRecorded(CGradientFill(gradient), {{Box({0, 0, side, side})}}, side);
    }
    COLORREF PixelAt(int x, int y) const { return GetPixel(context.GetDC(), x, y); }
    // A picture in text, a line for each row, with '.' for white pixels and '#' for others. A
    // gradient whose own colours include white would seem to have holes, which is why coverage is
    // mostly tested from red to blue: no mixture of these is white.
    std::string GetCovered() const
    {
        std::string covered;
        for (int y = 0; y < kSide; ++y) {
            for (int x = 0; x < kSide; ++x)
                covered += PixelAt(x, y) == kWhite ? '.' : '#';
            covered += '\n';
        }
        return covered;
    }
    // Expects a text from GetCovered, as it compares by index and relies on equal lengths.
    int CountDifferent(const std::string& expected) const
    {
        const std::string covered = GetCovered();
        int different = 0;
        for (size_t i = 0; i < covered.size(); ++i)
            different += covered[i] != expected[i];
        return different;
    }
    // Of the bands that a column or a row of pixels meets.
    std::string GetBandHeights(int x, int top, int bottom) const
    {
        // The row at bottom is not included: from 10 to 21 are 11 pixels.
        return GetBands({x, top}, {0, 1}, bottom - top);
    }
    std::string GetBandWidths(int y) const { return GetBands({0, y}, {1, 0}, kSide); }

private:
    // Writes the length of each run of equal pixels, followed by a blank: four red, four violet
    // and three blue ones give "4 4 3 ". Neighbouring bands of the same colour count as one.
    std::string GetBands(POINT from, POINT step, int count) const
    {
        std::string bands;
        const auto colorAt = [&](int i) {
            return PixelAt(from.x + i * step.x, from.y + i * step.y);
        };
        // The step at i == count closes the last run. Its colour is not read, because the first
        // half of the condition already fails.
        for (int i = 1, start = 0; i <= count; ++i) {
            if (i < count && colorAt(i) == colorAt(i - 1)) continue;
            bands += std::to_string(i - start) + ' ';
            start = i;
        }
        return bands;
    }

protected:
    // Declared before the bitmap's context, which is constructed from it.
    const CDCRenderContext screen{"display", nullptr, nullptr, nullptr};
    CMemoryRenderContext context{screen, kSide, kSide};
};

} // namespace

// Whether the device clips, or can't clip to such shapes, or doesn't need to.
TEST_F(GradientDrawing, CoversWhatASolidFillCovers)
{
    // Its edges cross, so the pentagon in the middle is empty with the alternate rule and filled
    // with the winding rule.
    const SHAPEREC star = Polygon({{50, 2}, {80, 95}, {3, 35}, {97, 35}, {20, 95}});
    const SHAPEREC frame = Polygon({{10, 5}, {90, 5}, {90, 80}, {10, 80}});
    // The hole lies within the frame. The cut reaches beyond the bitmap on three sides and ends at
    // 60 as the hole does, so the two share part of an edge.
    const SHAPEREC hole = Box({30, 20, 70, 60}), cut = Box({-50, -50, 150, 60});
    const std::vector<uint32_t> all{GRADIENT_LINEAR, GRADIENT_RADIAL, GRADIENT_RECTANGULAR,
                                    GRADIENT_CONICAL};
    const std::vector<uint32_t> composed{GRADIENT_LINEAR, GRADIENT_RECTANGULAR};
    // Angles are in tenths of a degree: 900 is a quarter turn, and 300 is 30 degrees.
    const std::vector<uint16_t> alongAxes{0, 900, 1800, 2700}, slanted{300, 1350};
    // The polygon of two points has no area and must add nothing. The last two boxes lie wholly
    // outside the bitmap, though the box around both, from 0 to 300, covers it: nothing may show
    // there.
    const struct {
        SHAPELIST shapes;
        std::vector<uint32_t> types;
        std::vector<uint16_t> angles;
    } cases[] = {
        {{{frame}}, all, alongAxes},
        {{{frame, hole}}, all, alongAxes},
        {{{frame, hole}}, all, slanted},
        {{{cut, hole}}, all, alongAxes},
        {{{star}}, all, slanted},
        {{{star, cut, Polygon({{1, 90}, {90, 90}})}}, composed, slanted},
        {{{Box({200, 0, 300, 50}), Box({0, 200, 50, 300})}}, all, slanted},
    };
    // The solid fill with the same rule is the measure, and not a single pixel may differ.
    const auto compare = [&](const SHAPELIST& shapes, const GRADIENTDEF& gradient) {
        for (const uint32_t rule : {FILLRULE_ALTERNATE, FILLRULE_WINDING}) {
            Draw(CSolidFill(GreRed, rule), shapes);
            const std::string expected = GetCovered();
            Draw(CGradientFill(gradient, rule), shapes);
            EXPECT_EQ(GetCovered(), expected)
                << gradient.type << ' ' << gradient.angle << ' ' << rule;
        }
    };
    for (const auto& [shapes, types, angles] : cases) {
        for (const uint32_t type : types) {
            for (const uint16_t angle : angles)
                compare(shapes, {.type = type, .angle = angle, .start = GreRed, .end = GreBlue});
        }
    }
    // Maps x to 100 - x, so left and right edges change places. The frame from 10 to 90 lands on
    // itself, but its corners now come in the opposite order.
    const TransformLevel mirrored(context, AFFINEMATRIX(-1, 0, 0, 1, 100, 0));
    for (const uint16_t angle : {0, 300})
        compare({{frame, hole}}, {.type = GRADIENT_RECTANGULAR, .angle = angle, .start = GreRed});
}

// Angle 0 starts at the bottom, 900 at the right, 1800 at the top and 2700 at the left. Turning
// the drawing has to add to the angle of the gradient, with and without a hole in the shape.
TEST_F(GradientDrawing, TurnsCounterClockwiseWithTheDrawing)
{
    // The side on which the start colour lies.
    const struct {
        int angle;
        POINT side;
    } cases[] = {{0, {50, 98}},  {450, {99, 99}}, {900, {98, 50}}, {1800, {50, 1}},
                 {2250, {0, 0}}, {2700, {1, 50}}, {3150, {0, 99}}};
    const SHAPELIST whole{{Box({0, 0, 100, 100})}};
    const SHAPELIST withHole{{Box({0, 0, 100, 100}), Box({20, 20, 80, 80})}};
    for (const auto& [angle, side] : cases) {
        for (const SHAPELIST* const shapes : {&whole, &withHole}) {
            for (const int turn : {0, 900}) {
                const double c = turn ? 0 : 1, s = turn ? 1 : 0;
                // A quarter turn that takes (x, y) to (y, 100 - x), so the square covers the
                // bitmap as before.
                const TransformLevel turned(context, AFFINEMATRIX(c, -s, s, c, 0, turn ? 100 : 0));
                // Takes the turn of the drawing off the angle, so that the same side is expected
                // either way. For angle 0 and turn 900 this is 2700: the start lies at the left of
                // the box, which the transform brings to the bottom. Adding 3600 keeps the value
                // from going negative before it is narrowed.
                const auto own = uint16_t((angle - turn + 3600) % 3600);
                Draw(CGradientFill({.angle = own, .centreY = 100, .start = GreRed, .end = GreBlue}),
                     *shapes);
                EXPECT_EQ(PixelAt(side.x, side.y), kRed) << angle << ' ' << turn;
                EXPECT_EQ(PixelAt(99 - side.x, 99 - side.y), kBlue) << angle << ' ' << turn;
            }
        }
    }
}

// Draws each shape and a partner with the same bounds, and compares the colours where both are
// covered. Bands must follow from the bounds and the gradient, not from the way in which the shape
// is clipped.
TEST_F(GradientDrawing, HasTheSameBandsWhateverClipsThem)
{
    const RECT bounds{10, 7, 82, 92};
    // Touches all four sides of the bounds, so the box of the same bounds must get the same bands.
    const SHAPEREC triangle = Polygon({{10, 20}, {82, 7}, {50, 92}});
    const SHAPEREC ellipse = ShapeInitBox(SHAPE_ELLIPSE, bounds);
    SHAPEREC outline = ellipse;
    // Only the copy is flattened. The ellipse stays a curve, so that both kinds can be compared.
    ASSERT_TRUE(ShapeFlatten(outline));
    const struct {
        SHAPEREC shape, sameBands;
        uint32_t type;
        std::vector<uint16_t> angles;
    } cases[] = {{triangle, Box(bounds), GRADIENT_LINEAR, {0, 900, 1800, 2700}},
                 {ellipse, outline, GRADIENT_LINEAR, {0, 300, 1350, 2700}},
                 {ellipse, outline, GRADIENT_RADIAL, {0, 300}}};
    for (const auto& [shape, sameBands, type, angles] : cases) {
        for (const uint16_t angle : angles) {
            const CGradientFill fill(
                {.type = type, .angle = angle, .centreY = 30, .start = GreRed, .end = GreBlue});
            Draw(fill, {{sameBands}});
            std::vector<COLORREF> expected;
            for (int i = 0; i < kSide * kSide; ++i)
                expected.push_back(PixelAt(i % kSide, i / kSide));
            Draw(fill, {{shape}});
            for (size_t i = 0; i < expected.size(); ++i) {
                const COLORREF shown = PixelAt(int(i) % kSide, int(i) / kSide);
                // White is no colour of this gradient, so such a pixel is uncovered in one of the
                // drawings. Outlines may differ at the edges, and only colours matter here.
                if (shown == kWhite || expected[i] == kWhite) continue;
                ASSERT_EQ(shown, expected[i]) << type << ' ' << angle << ' ' << i;
            }
        }
    }
}

// Screens take an image of the bands, unless these are to be combined with what is there.
TEST_F(GradientDrawing, LooksTheSameBandByBand)
{
    const SHAPELIST box{{Box({3, 5, 97, 81})}}, triangle{{Polygon({{3, 20}, {97, 7}, {50, 92}})}};
    const auto draw = [&](const CFillStyle& fill, const SHAPELIST& shapes, uint32_t rop2) {
        // On black, combining by XOR leaves the colour itself. A pixel that two bands both cover
        // would be changed twice and come out wrong, so this finds overlaps as well as gaps.
        PatBlt(context.GetDC(), 0, 0, kSide, kSide, BLACKNESS);
        context.rop2 = rop2;
        context.fill.Own(fill.Clone());
        EXPECT_TRUE(context.DrawShapes(shapes));
        std::vector<COLORREF> pixels;
        for (int i = 0; i < kSide * kSide; ++i)
            pixels.push_back(PixelAt(i % kSide, i / kSide));
        return pixels;
    };
    for (const uint32_t type : {GRADIENT_LINEAR, GRADIENT_RECTANGULAR, GRADIENT_CONICAL}) {
        // Values just beside the quarter turns, such as 899 and 901, give edges that are almost
        // but not quite along the axes.
        for (const uint16_t angle : {1, 300, 899, 901, 1350, 1799, 2222, 3599}) {
            for (const SHAPELIST* const shapes : {&box, &triangle}) {
                const CGradientFill fill({.type = type,
                                          .angle = angle,
                                          .centreX = 40,
                                          .centreY = 70,
                                          .start = GreRed,
                                          .end = GreBlue});
                EXPECT_EQ(draw(fill, *shapes, R2_COPYPEN), draw(fill, *shapes, R2_XORPEN))
                    << type << ' ' << angle << ' ' << shapes->shapes[0].kind;
            }
        }
    }
}

// The heights of the bands differ by one row at most, with the higher ones on top: 11 rows in
// three bands are 4, 4 and 3.
TEST_F(GradientDrawing, SharesTheHeightOutAmongItsBands)
{
    // The middle is the centre in percent of the height. At 100 the start colour is in the last
    // row, at 0 in the first. With 50, the 39 rows make five bands and row 20 lies in the third,
    // rows 16 to 23. With 25 they make four, and row 12 lies in the second.
    const struct {
        int height;
        uint8_t resolution, middle;
        const char* bands;
        int startRow; // one that has the start colour
    } cases[] = {
        {11, 4, 100, "4 4 3 ", 10},
        {11, 4, 0, "4 4 3 ", 0},
        {11, 0, 100, "4 4 3 ", 10},
        {11, 20, 100, "11 ", 5},
        {7, 0, 0, "3 2 2 ", 0}, // narrower ones, so that there are three
        {4, 0, 100, "2 1 1 ", 3},
        {3, 0, 0, "1 1 1 ", 0},
        {7, 4, 0, "4 3 ", 0},
        {39, 10, 50, "8 8 8 8 7 ", 20},
        {9, 1, 50, "1 1 1 1 1 1 1 1 1 ", 5}, // one band more than there are rows
        {39, 10, 25, "10 10 10 9 ", 12},
    };
    for (const auto& test : cases) {
        Draw(CGradientFill({.resolution = test.resolution,
                            .centreY = test.middle,
                            .start = GreRed,
                            .end = GreBlue}),
             {{Box({10, 10, 90, 10 + test.height})}});
        EXPECT_EQ(GetBandHeights(50, 10, 10 + test.height), test.bands);
        EXPECT_EQ(PixelAt(50, 10 + test.startRow), kRed) << test.bands;
    }
}

// Else a white start colour would be all of them.
TEST_F(GradientDrawing, ShowsMoreThanTheStartColourInSmallShapes)
{
    for (const int32_t side : {1, 2, 3, 5, 7}) {
        // Answers 0 if all pixels have the start colour and the number of different colours
        // otherwise, so 1 means a single colour other than red.
        const auto count = [&](const GRADIENTDEF& gradient) {
            Draw(CGradientFill(gradient), {{Box({10, 10, 10 + side, 10 + side})}});
            std::set<COLORREF> colors;
            for (int i = 0; i < side * side; ++i)
                colors.insert(PixelAt(10 + i % side, 10 + i / side));
            return colors.contains(kRed) && colors.size() == 1 ? 0 : colors.size();
        };
        for (const uint32_t type : {GRADIENT_LINEAR, GRADIENT_RADIAL, GRADIENT_RECTANGULAR}) {
            GRADIENTDEF gradient{.type = type, .start = GreRed, .end = GreBlue};
            if (type != GRADIENT_LINEAR) gradient.centreX = gradient.centreY = 50;
            // One or two pixels a side may have room for a single colour, which must not be the
            // start colour then. From three on, at least two have to show.
            EXPECT_GE(count(gradient), side < 3 ? 1u : 2u) << type << ' ' << side;
            // Bands of 20 are wider than any of these shapes, so one band in the start colour is
            // right here.
            gradient.resolution = 20; // as the drawing says
            EXPECT_EQ(count(gradient), 0u) << type << ' ' << side;
            gradient.resolution = 0;
            // Both ends are alike and only the stop halfway differs. With red ends, a drawing that
            // shows nothing but the ends would count 0.
            for (const auto& [end, middle] : {std::pair(GreRed, GreBlue), {GreBlue, GreRed}}) {
                gradient.start = gradient.end = end;
                gradient.stops = {{middle, 50}};
                EXPECT_GE(count(gradient), 1u) << type << ' ' << side;
            }
        }
    }
}

// From the left, on the row of the centre.
TEST_F(GradientDrawing, LaysRingsAroundTheCentre)
{
    const SHAPELIST whole{{Box({0, 0, 100, 100})}};
    const SHAPELIST withHole{{Box({0, 0, 100, 100}), Box({40, 5, 60, 20})}};
    // A radial example: the radii shrink by 20 from 71, half the diagonal of the square. On the
    // row of the centre the circle of 51 reaches past both edges, so the ring outside it shows
    // only in the corners. The circle of 31 begins at 19 and that of 11 at 39, which gives 19, 20
    // and then 23 in the middle. A resolution of 200 exceeds the radius and leaves one colour.
    const struct {
        uint32_t type;
        uint16_t angle;
        uint8_t resolution, centreX;
        const char* rings;
    } cases[] = {
        {GRADIENT_RECTANGULAR, 0, 20, 50, "20 20 20 20 20 "},
        {GRADIENT_RECTANGULAR, 900, 20, 0, "9 19 19 19 19 15 "},
        {GRADIENT_RADIAL, 0, 20, 50, "19 20 23 20 18 "}, // radii 71, 51, 31 and 11
        {GRADIENT_RADIAL, 0, 200, 50, "100 "},
    };
    for (const auto& [type, angle, resolution, centreX, rings] : cases) {
        for (const SHAPELIST* const shapes : {&whole, &withHole}) {
            for (const int side : {1, -1}) {
                // Maps y to 100 - y for side -1. The hole, above the measured row, then lies below
                // it, so it interrupts the rings on row 50 in neither case.
                const TransformLevel mirrored(context,
                                              AFFINEMATRIX(1, 0, 0, side, 0, side < 0 ? 100 : 0));
                Draw(CGradientFill({.type = type,
                                    .angle = angle,
                                    .resolution = resolution,
                                    .centreX = centreX,
                                    .centreY = 50,
                                    .start = GreRed,
                                    .end = GreBlue}),
                     *shapes);
                EXPECT_EQ(GetBandWidths(50), rings) << type << ' ' << side;
                EXPECT_EQ(PixelAt(centreX, 50), kRed);
            }
        }
    }
}

// The start colour's side, and the middle of the way on both others.
TEST_F(GradientDrawing, TurnsColoursAroundTheCentre)
{
    const SHAPELIST shapes{{Box({0, 0, 100, 100})}};
    // The last angle is a turn and a half and has to look like 1800.
    const struct {
        uint16_t angle;
        POINT start;
    } cases[] = {{0, {50, 95}}, {900, {95, 50}}, {1800, {50, 4}}, {2700, {4, 50}}, {5400, {50, 4}}};
    for (const auto& [angle, start] : cases) {
        Draw(CGradientFill({.type = GRADIENT_CONICAL,
                            .angle = angle,
                            .centreX = 50,
                            .centreY = 50,
                            .start = GreRed,
                            .end = GreBlue}),
             shapes);
        EXPECT_EQ(PixelAt(start.x, start.y), kRed) << angle;
        EXPECT_EQ(PixelAt(100 - start.x, 100 - start.y), kBlue) << angle;
        // Swapping the coordinates leads to the sides: for a start at (50, 95) these are (95, 50)
        // and (5, 50), both a quarter turn away and so of equal colour.
        EXPECT_EQ(PixelAt(start.y, start.x), PixelAt(100 - start.y, 100 - start.x)) << angle;
    }
}

// With as many bands as there may be, these have to grow with the shape.
TEST_F(GradientDrawing, EndsInTheEndColourHoweverLargeTheShapeIs)
{
    for (const uint32_t type : {GRADIENT_LINEAR, GRADIENT_RADIAL, GRADIENT_RECTANGULAR}) {
        const CGradientFill fill(
            {.type = type, .centreX = 50, .centreY = 50, .start = GreRed, .end = GreBlue});
        for (const int32_t side : {100, 1000, 2050, 2600, 5000, 20000}) {
            // The lower right corner stays at that of the bitmap while the box grows to the upper
            // left. The last pixel is therefore always the one farthest from the centre, and the
            // bitmap shows just the end of a large gradient.
            Draw(fill, {{Box({kSide - side, kSide - side, kSide, kSide})}});
            EXPECT_EQ(PixelAt(kSide - 1, kSide - 1), kBlue) << type << ' ' << side;
        }
    }
}

// Corners of bands that lie too far away for the device are no image then.
TEST_F(GradientDrawing, StaysWithinItsBoxHoweverFarAwayItsCentreIs)
{
    for (const int32_t side : {100, 1000, 2000, 4000, 20000}) {
        // Ends in the middle of the bitmap, so that whatever spills over to the right or below is
        // seen.
        const SHAPELIST box{{Box({kSide / 2 - side, kSide / 2 - side, kSide / 2, kSide / 2})}};
        Draw(CSolidFill(GreRed), box);
        const std::string expected = GetCovered();
        for (const uint32_t type :
             {GRADIENT_LINEAR, GRADIENT_RADIAL, GRADIENT_RECTANGULAR, GRADIENT_CONICAL}) {
            // Above 100 the centre lies outside the box. With a side of 20000 the box begins at
            // -19950, and 255 percent puts the centre at 31050.
            for (const uint8_t centre : {0, 50, 100, 200, 255}) {
                Draw(CGradientFill({.type = type,
                                    .angle = 300,
                                    .centreX = centre,
                                    .centreY = centre,
                                    .start = GreRed,
                                    .end = GreBlue}),
                     box);
                EXPECT_EQ(GetCovered(), expected) << side << ' ' << type << ' ' << int(centre);
            }
        }
    }
}

// A strip beside the bitmap, and clips without a pixel in common.
TEST_F(GradientDrawing, LeavesEverythingWhereNothingShows)
{
    constexpr uint32_t kClip = PATH_FILLED | PATH_OWN_FIGURES;
    const std::vector<std::vector<RECT>> cases{{{kSide, 0, kSide + 10, kSide}},
                                               {{0, 0, kSide, 40}, {0, 60, kSide, kSide}}};
    for (const std::vector<RECT>& clips : cases) {
        for (const uint32_t type :
             {GRADIENT_LINEAR, GRADIENT_RADIAL, GRADIENT_RECTANGULAR, GRADIENT_CONICAL}) {
            PatBlt(context.GetDC(), 0, 0, kSide, kSide, WHITENESS);
            // Each path adds a clip within those before it. The two strips of the second case,
            // rows 0 to 39 and 60 to 99, leave nothing when combined.
            for (const RECT& clip : clips) {
                context.BeginPath(kClip, true);
                context.DrawRect(clip);
                context.EndPath(false);
            }
            const CGradientFill fill({.type = type, .start = GreRed, .end = GreBlue});
            context.fill.Own(fill.Clone());
            // The box is larger than the bitmap, so only the clips can keep pixels white.
            EXPECT_TRUE(context.DrawShapes({{Box({-50, -50, 150, 150})}})) << type;
            // One call for each path begun above, as the next type has to start without clips.
            for (size_t i = 0; i < clips.size(); ++i)
                context.EndClip();
            EXPECT_EQ(GetCovered().find('#'), std::string::npos) << type;
        }
    }
}

// Printers draw the rings themselves that lie inside the shapes.
TEST_F(GradientDrawing, LooksTheSameOnPrinters)
{
    DEVICEDESCRIPTION printer = DescribeDevice(DT_RASPRINTER, {kSide, kSide}, 96, 24);
    printer.pageWidth = printer.pageHeight = kSide;
    printer.curveCaps = printer.polygonalCaps = 0xFF;
    printer.rasterCaps = 1;
    const HDC dc = CreateDescribedDC(&printer);
    for (const uint8_t centre : {50, 20, 0}) {
        const CGradientFill fill({.type = GRADIENT_RADIAL,
                                  .centreX = 50,
                                  .centreY = centre,
                                  .start = GreRed,
                                  .end = GreBlue});
        const SHAPELIST shapes{{Polygon({{50, 2}, {98, 60}, {50, 98}, {2, 60}})}};
        // The drawing in memory is the measure for the printed one.
        Draw(fill, shapes);
        PatBlt(dc, 0, 0, kSide, kSide, WHITENESS);
        {
            CDCRenderContext printing(dc);
            printing.line.Borrow(GreNoLine);
            printing.fill.Own(fill.Clone());
            EXPECT_TRUE(printing.DrawShapes(shapes));
        }
        int different = 0;
        std::vector<COLORREF> printed;
        for (int i = 0; i < kSide * kSide; ++i) {
            printed.push_back(GetPixel(dc, i % kSide, i / kSide));
            different += PixelAt(i % kSide, i / kSide) != printed.back();
        }
        // Fewer than 500 of the 10000 pixels may differ, which leaves room for edges that are
        // rounded otherwise.
        EXPECT_LT(different, kSide * kSide / 20) << int(centre);

        PatBlt(dc, 0, 0, kSide, kSide, WHITENESS);
        // Prints the same page again in strips of 20 rows, each with its own clip and a fresh
        // clone of the fill. Every pixel must equal that of the page printed at once, so neither
        // the place nor the colour of a band may depend on the clip.
        CDCRenderContext inBands(dc);
        inBands.line.Borrow(GreNoLine);
        for (int32_t top = 0; top < kSide; top += 20) {
            inBands.BeginPath(PATH_FILLED | PATH_OWN_FIGURES, true);
            inBands.DrawRect({0, top, kSide, top + 20});
            inBands.EndPath(false);
            inBands.fill.Own(fill.Clone());
            EXPECT_TRUE(inBands.DrawShapes(shapes));
            inBands.EndClip();
        }
        for (int i = 0; i < kSide * kSide; ++i)
            ASSERT_EQ(GetPixel(dc, i % kSide, i / kSide), printed[size_t(i)]) << i;
    }
    DeleteDC(dc);
}

// Their pixels are larger where they are played.
TEST_F(GradientDrawing, HasAsManyBandsInMetafilesAsLookSmooth)
{
    constexpr int32_t kLarge = 4000;
    // About one band for every two steps of the channel that changes most: 255 steps give 127
    // bands, and from 255 to 205 the 50 steps give 25.
    const struct {
        COLORVALUE end;
        int bands;
    } cases[] = {{GreBlue, 127}, {ColorRGB(205, 0, 0), 25}};
    for (const uint32_t type : {GRADIENT_LINEAR, GRADIENT_RADIAL, GRADIENT_RECTANGULAR}) {
        for (const auto& [end, bands] : cases) {
            const CGradientFill fill({.type = type, .centreY = 100, .start = GreRed, .end = end});
            const int polygons = PlayRecorded(fill, {{Box({0, 0, kLarge, kLarge})}}, kLarge);
            EXPECT_NEAR(polygons, bands, 1) << type;
        }
    }
}

// Players that smooth edges show what lies under them, and there must be few. Cuts are made at
// whole units, which moves edges by a pixel here and there.
TEST_F(GradientDrawing, RecordsBandsAsPolygonsWithinTheShapes)
{
    const SHAPEREC ellipse = ShapeInitBox(SHAPE_ELLIPSE, {0, 10, 100, 90});
    const SHAPEREC star = Polygon({{50, 2}, {80, 95}, {3, 35}, {97, 35}, {20, 95}});
    const struct {
        uint32_t type;
        uint16_t angle;
        int mostPolygons;
    } cases[] = {{GRADIENT_LINEAR, 0, 27},      {GRADIENT_LINEAR, 900, 27},
                 {GRADIENT_LINEAR, 300, 27},    {GRADIENT_RADIAL, 0, 15},
                 {GRADIENT_RECTANGULAR, 0, 15}, {GRADIENT_RECTANGULAR, 300, 15},
                 {GRADIENT_CONICAL, 0, 65}};
    for (const auto& [type, angle, mostPolygons] : cases) {
        const GRADIENTDEF gradient{.type = type,
                                   .angle = angle,
                                   .centreX = 50,
                                   .centreY = 50,
                                   .start = GreRed,
                                   .end = GreBlue};
        for (const uint32_t rule : {FILLRULE_ALTERNATE, FILLRULE_WINDING}) {
            for (const SHAPEREC& shape : {ellipse, star}) {
                // The solid fill is recorded and played in the same way, so the scaling affects
                // both alike.
                PlayRecorded(CSolidFill(GreRed, rule), {{shape}}, kSide);
                const std::string expected = GetCovered();
                const int polygons = PlayRecorded(CGradientFill(gradient, rule), {{shape}}, kSide);
                EXPECT_LE(polygons, mostPolygons) << type << ' ' << angle;
                // Fewer than 200 of the 10000 pixels may differ.
                EXPECT_LT(CountDifferent(expected), kSide * kSide / 50)
                    << type << ' ' << angle << ' ' << rule;
            }
        }
    }
}

// The metafile goes on however little room for cuts is left.
TEST_F(GradientDrawing, HasFewerBandsWhereItsPageIsFullOfDetails)
{
    constexpr int32_t kMiddle = 10000;
    std::vector<POINT> coast;
    for (int i = 0; i < 3000; ++i) {
        // Five bays and capes, between 6500 and 9500 units from the middle, so the outline stays
        // within the square of 20000.
        const double angle = i * 2 * M_PI / 3000, reach = 8000 + 1500 * std::sin(5 * angle);
        coast.push_back({kMiddle + int32_t(reach * std::cos(angle)),
                         kMiddle + int32_t(reach * std::sin(angle))});
    }
    const SHAPELIST shapes{{Polygon(coast)}};
    PlayRecorded(CSolidFill(GreRed), shapes, 2 * kMiddle);
    const std::string expected = GetCovered();
    for (const uint32_t type :
         {GRADIENT_LINEAR, GRADIENT_RADIAL, GRADIENT_RECTANGULAR, GRADIENT_CONICAL}) {
        const CGradientFill fill({.type = type,
                                  .angle = 300,
                                  .centreX = 50,
                                  .centreY = 50,
                                  .start = GreRed,
                                  .end = GreBlue});
        int most = INT_MAX;
        // The room shrinks from one recording to the next, and each may have at most as many
        // polygons as the one before. The outline has to stay right even when a single polygon is
        // left.
        for (const int64_t room : {100'000'000, 25'080'000, 20'000}) {
            const int polygons = PlayRecorded(fill, shapes, 2 * kMiddle, room);
            EXPECT_LE(polygons, most) << type << ' ' << room;
            EXPECT_LT(CountDifferent(expected), kSide * kSide / 50) << type << ' ' << room;
            most = polygons;
        }
        EXPECT_EQ(most, 1) << type; // in the mean colour
    }
}

// Two thousand lines, each of which crosses nearly all others.
TEST_F(GradientDrawing, RecordsFiguresThatWouldTakeTooLongInOneColour)
{
    // Each pair runs from the top to the mirrored place at the bottom, so the lines meet around
    // the middle. Coordinates end at 32000, because metafiles of this kind store them in 16 bits,
    // up to 32767.
    std::vector<POINT> points;
    for (int i = 0; i < 1000; ++i)
        points.insert(points.end(), {{i * 32, 0}, {32000 - i * 32, 32000}});
    const CGradientFill fill({.start = GreRed, .end = GreBlue});
    EXPECT_EQ(PlayRecorded(fill, {{Polygon(points)}}, 32000), 1);
    EXPECT_NE(GetCovered().find('#'), std::string::npos);
}

// With fewer points the outline of a wide line that goes round ten thousand times would cover what
// it goes round.
TEST_F(GradientDrawing, RecordsLinesThatGoRoundAndRoundWithoutTheirInside)
{
    constexpr int32_t kMiddle = 16000;
    std::vector<POINT> laps;
    // Four calls in a row go once round the middle. The varying part lies between 0 and 2999, so
    // the first laps reach 12000 to 14999 units out and those of the way back 12500 to 15499, all
    // within the square of 32000.
    const auto add = [&](int i, int32_t reach) {
        reach += i * 7 % 3000;
        laps.push_back({kMiddle + (i % 4 < 2 ? reach : -reach),
                        kMiddle + (i % 4 == 1 || i % 4 == 2 ? reach : -reach)});
    };
    for (int i = 0; i < 40000; ++i)
        add(i, 12000);
    // Goes back in the opposite direction, so the laps cancel each other in the middle. With the
    // winding rule the inside then counts as empty.
    for (int i = 40000; i-- > 0;)
        add(i, 12500);
    const CGradientFill fill({.centreY = 100, .start = GreRed, .end = GreBlue}, FILLRULE_WINDING);
    PlayRecorded(fill, {{Polygon(laps)}}, 2 * kMiddle);
    // A pixel holds 320 units. Rows 8 and 92 both lie inside the wide line, which covers roughly
    // rows 2 to 12 and their mirror image at the bottom.
    const COLORREF top = PixelAt(kSide / 2, 8), bottom = PixelAt(kSide / 2, kSide - 8);
    // Blue is the highest byte of a COLORREF, so the bluer pixel is the larger number. The start
    // colour, red, is at the bottom as the centre is at 100 percent.
    EXPECT_GT(top, bottom); // blue, and red
    EXPECT_NE(top, kWhite);
    EXPECT_EQ(PixelAt(kSide / 2, kSide / 2), kWhite);
}

// However narrow the bands are that the drawing asks for.
TEST_F(GradientDrawing, ShowsSmallShapesInMetafilesThatBeginInTheColourOfThePaper)
{
    for (const uint32_t type : {GRADIENT_LINEAR, GRADIENT_RADIAL, GRADIENT_RECTANGULAR}) {
        for (const uint8_t resolution : {0, 4}) {
            for (const int32_t side : {5, 25}) {
                // White on white paper shows nothing, so some band of another colour has to be
                // recorded, even for a square of five units with bands of four.
                PlayRecorded({.type = type,
                              .resolution = resolution,
                              .centreX = 50,
                              .centreY = 50,
                              .start = GreWhite,
                              .end = GreBlue},
                             side);
                EXPECT_NE(GetCovered().find('#'), std::string::npos) << type << ' ' << side;
            }
        }
    }
}

// 737 units on 100 pixels are 7.37 to a pixel, so edges of bands fall inside pixels. Neighbours
// that didn't meet or overlap there would let the white paper through.
TEST_F(GradientDrawing, LeavesNoGapsWhereMetafilesArePlayedSmaller)
{
    for (const uint32_t type : {GRADIENT_LINEAR, GRADIENT_RECTANGULAR, GRADIENT_CONICAL}) {
        PlayRecorded({.type = type,
                      .angle = 1300,
                      .centreX = 40,
                      .centreY = 40,
                      .start = GreRed,
                      .end = GreBlue},
                     737);
        const std::string covered = GetCovered();
        EXPECT_EQ(covered.find('.'), std::string::npos) << type;
    }
}

// A callback that answers false has to make DrawShapes fail, and the context must then be as it
// was: with the caller's fill, not one used for the bands, and with its output flags restored.
TEST_F(GradientDrawing, EndsWhenTheHostSaysSo)
{
    const SHAPELIST shapes{{Box({0, 0, 100, 100}), Box({20, 20, 80, 80})}};
    context.abortCallback = [](CRenderContext&) { return false; };
    for (const uint16_t angle : {0, 300}) {
        // A resolution of 1 asks for many bands, for which the drawing has to stop early.
        CGradientFill fill({.angle = angle, .resolution = 1, .start = GreRed, .end = GreBlue});
        const StyleGuard guard(context.fill, static_cast<CFillStyle*>(&fill));
        EXPECT_FALSE(context.DrawShapes(shapes));
        EXPECT_EQ(context.fill.Get(), &fill);
        EXPECT_EQ(context.outputFlags, uint32_t(OUTPUT_ON));
    }
}
