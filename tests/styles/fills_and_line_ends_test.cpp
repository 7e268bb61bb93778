// Hatches, patterns, arrowheads and effects as pixels, one letter for each.
#include "colour/engine_settings.h"
#include "engine/dc_render_context.h"
#include "engine/device/output_device.h"
#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "engine/styles/stroked_line.h"
#include "engine/value_guard.h"
#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/shapes/shape_record.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/mesh_list.h"
#include "platform/canvas.h"
#include "styles/arrowheads/arrowheads.h"
#include "styles/effects/transform_effect.h"
#include "styles/gradients/gradient_fill.h"
#include "styles/hatches/hatch_fill.h"
#include "styles/patterns/pattern_fill.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>

namespace
{

// Paints small shapes onto tiny canvases and compares the result with pictures in text, in which
// r, g and b are red, green and blue, # is black and a dot is blank ground. A render context takes
// its fill, line, line end and effect from slots that the tests fill first, often through guards
// that last for a scope, and a draw call then uses what the slots hold. Where exact pixels would
// say little, a test draws the same thing in two ways and compares the pictures, or counts pixels.
// Sizes are measured in contexts that have no canvas and merely gather bounds. The counter below
// is made before the tests run and lives until the program ends.
const CGreStartCounter engine;

// A box from the second to the last pixel but one, in a model unit for each pixel.
std::string DrawBox(CFillStyle& fill, int width = 12, int height = 8)
{
    // The right and bottom edges of a rectangle aren't painted: on a canvas 5 pixels wide the box
    // runs from 1 to 4 and fills columns 1 to 3.
    const Canvas canvas(width, height);
    CDCRenderContext context(canvas.dc);
    const StyleGuard<CFillStyle> filled(context.fill, &fill);
    // An outline would paint over the edge pixels, which the expected pictures want to see filled.
    const StyleGuard noLine(context.line, GreNoLine);
    EXPECT_TRUE(context.DrawRect({1, 1, width - 1, height - 1}));
    return canvas.Picture();
}

TEST(FillsAndLineEnds, HatchesLieOnTheGridOfTheDevice)
{
    CHatchFill hatch(0); // lines at 4, 12, 20 ... of 96 pixels an inch
    hatch.lineColor = GreRed;
    hatch.background = GreGreen;
    // The box fills rows 1 to 6, so of the lines at 4, 12 and 20 just the one at 4 falls into it.
    // It is counted from the canvas and not from the box, where it would be the fourth row.
    EXPECT_EQ(DrawBox(hatch, 5, 8), ".....\n.ggg.\n.ggg.\n.ggg.\n.rrr.\n.ggg.\n.ggg.\n.....\n");
    hatch.isOpaque = false;
    // A change of style keeps the colour of the lines: the cross comes out red too, crossing at
    // column 4 and row 4. The green is gone because the hatch is no longer opaque.
    EXPECT_TRUE(hatch.SetHatchStyle(4));
    EXPECT_EQ(DrawBox(hatch, 8, 7),
              "........\n....r...\n....r...\n....r...\n.rrrrrr.\n....r...\n........\n");
}

// Other programs fill with a hatched brush as with a plain one.
TEST(FillsAndLineEnds, HatchesAreLinesInMetafiles)
{
    const auto draw = [](uint32_t style) {
        const HDC recorder = CreateMetaFileA(nullptr);
        {
            // The colour of the lines is left as it is made, which is why they show as # below.
            CHatchFill hatch(style);
            hatch.background = GreGreen;
            CDCRenderContext context(recorder);
            context.GetDevice()->info.pageScale = 0.01; // lines lie as close as on screens
            const StyleGuard<CFillStyle> filled(context.fill, &hatch);
            const StyleGuard noLine(context.line, GreNoLine);
            EXPECT_TRUE(
                context.DrawPolyline(std::array<POINT, 3>{{{1, 1}, {14, 1}, {14, 14}}}, true));
        }
        // The block above has ended by now, so the guards and the context have let go of the
        // recorder. Closing the metafile makes that handle invalid, and nothing may use it
        // afterwards.
        const HMETAFILE metafile = CloseMetaFile(recorder);
        const Canvas canvas(15, 15);
        PlayMetaFile(canvas.dc, metafile);
        DeleteMetaFile(metafile);
        return canvas.Picture();
    };
    // The triangle has its corners at (1, 1), (14, 1) and (14, 14). Style 4 puts upright lines at
    // columns 4 and 12 and level ones at rows 4 and 12, with the background between them.
    EXPECT_EQ(draw(4), "...............\n"
                       ".ggg#ggggggg#g.\n"
                       "..gg#ggggggg#g.\n"
                       "...g#ggggggg#g.\n"
                       "....##########.\n"
                       ".....ggggggg#g.\n"
                       "......gggggg#g.\n"
                       ".......ggggg#g.\n"
                       "........gggg#g.\n"
                       ".........ggg#g.\n"
                       "..........gg#g.\n"
                       "...........g#g.\n"
                       "............##.\n"
                       ".............g.\n"
                       "...............\n");
    // Style 5 crosses two sets of diagonals: x - y is 4 or 12 on one, and x + y is 4, 12 or 20 on
    // the other. In row 4 both pass through column 8. The top row shows the first set alone, at
    // columns 5 and 13.
    EXPECT_EQ(draw(5), "...............\n"
                       ".gggg#ggggggg#.\n"
                       "..#ggg#ggg#ggg.\n"
                       "...gggg#g#gggg.\n"
                       "....gggg#ggggg.\n"
                       ".....gg#g#gggg.\n"
                       "......#ggg#ggg.\n"
                       ".......gggg#g#.\n"
                       "........gggg#g.\n"
                       ".........gg#g#.\n"
                       "..........#ggg.\n"
                       "...........ggg.\n"
                       "............gg.\n"
                       ".............g.\n"
                       "...............\n");
}

TEST(FillsAndLineEnds, HatchesOfTheirOwnFollowTheShape)
{
    CHatchFill hatch;
    hatch.isOpaque = false;
    // Angles are in tenths of a degree, so 900 makes upright lines. They are counted from the left
    // edge of the box at 1: the offset gives 1 + 1 = 2, and the spacing of 3 leads on to 5 and 8.
    // The next, 11, is past the box.
    hatch.lines = {{.style = HATCHLINE::kCustom, .angle = 900, .spacing = 3, .offset = 1}};
    EXPECT_EQ(DrawBox(hatch, 12, 4), "............\n..#..#..#...\n..#..#..#...\n............\n");

    // Billions of lines on a few pixels are no more than those pixels can show.
    hatch.lines[0].spacing = 0;
    const Canvas canvas(4, 4);
    CDCRenderContext context(canvas.dc);
    // The shape measures 2000000000 * 1e-6 = 2000 pixels a side, of which the canvas shows 4. A
    // spacing of 0 must still come to an end, with those pixels covered.
    context.SetWorldMatrix({1e-6, 0, 0, 1e-6, 0, 0});
    const StyleGuard<CFillStyle> filled(context.fill, &hatch);
    EXPECT_TRUE(context.DrawRect({0, 0, 2000000000, 2000000000}));
    EXPECT_EQ(canvas.Picture(), "####\n####\n####\n####\n");
}

// Which would lay the lines that go on beyond the shape along its edge.
TEST(FillsAndLineEnds, SlantedHatchesLieInEnvelopesAsWithoutThem)
{
    constexpr int32_t kSide = 40, kUnits = 100; // of a pixel
    constexpr RECT kBox{0, 0, kSide * kUnits, kSide * kUnits};
    XFORMENTRY envelope;
    // The mesh keeps the form it is made with over the box and isn't bent, so a drawing through it
    // has to match one without it.
    MeshInit(MeshListGetAt(envelope.meshes, 0), kBox, 1, 1, false);
    CHatchFill hatch;
    // Slopes of 30, 115 and -45 degrees: lines that are neither level nor upright, leaning both
    // ways.
    for (const int16_t angle : {300, 1150, -450}) {
        hatch.lines = {{.style = HATCHLINE::kCustom, .angle = angle, .spacing = 5 * kUnits}};
        const auto draw = [&](const XFORMENTRY& transform) {
            const Canvas canvas(kSide, kSide);
            CDCRenderContext context(canvas.dc);
            context.SetWorldMatrix({1.0 / kUnits, 0, 0, 1.0 / kUnits, 0, 0});
            const TransformLevel level(context, transform);
            const StyleGuard<CFillStyle> filled(context.fill, &hatch);
            const StyleGuard noLine(context.line, GreNoLine);
            EXPECT_TRUE(context.DrawRect(kBox));
            std::array<int, 4> covered{}; // in each quarter
            for (int i = 0; i < kSide * kSide; ++i) {
                const int x = i % kSide, y = i / kSide;
                const bool isLine = GetPixel(canvas.dc, x, y) == RGB(0, 0, 0);
                // The quarters are numbered by rows: the pixel at x = 25, y = 30 gives 60 / 40 * 2
                // + 50 / 40 = 3, the lower right one. Both divisions must be of whole numbers for
                // this.
                covered[size_t(2 * y / kSide * 2 + 2 * x / kSide)] += isLine;
            }
            return covered;
        };
        // An empty entry transforms nothing and gives the picture to compare with.
        const auto bent = draw(envelope), level = draw({});
        // Slanted lines may round to other pixels on their way through an envelope, so the counts
        // needn't be equal. An eighth is allowed: a quarter with 80 dark pixels may differ by 10.
        // Lines piled up along an edge or missing from a corner would change a quarter by more.
        for (size_t i = 0; i < level.size(); ++i)
            EXPECT_NEAR(bent[i], level[i], level[i] / 8) << angle;
    }
}

TEST(FillsAndLineEnds, PatternsBeginAtTheCornerOfTheShape)
{
    const COLORVALUE colors[] = {GreRed, GreBlue};
    CRaster image = RasterMake(2, 2, 1, colors);
    // White isn't among the two colours of this image. The pixels set to it come out as the second
    // colour, which makes a chequerboard of red and blue.
    RasterSetPixel(image, {1, 0}, GreWhite);
    RasterSetPixel(image, {0, 1}, GreWhite);
    CPatternFill pattern(image);
    // The box begins at (1, 1), and so does the image: that pixel is red, the colour of the
    // image's own first pixel.
    EXPECT_EQ(DrawBox(pattern, 7, 5), ".......\n.rbrbr.\n.brbrb.\n.rbrbr.\n.......\n");
    // The scale is a percentage: at 200 a pixel of the image covers two by two on the canvas.
    pattern.scale = 200;
    EXPECT_EQ(DrawBox(pattern, 7, 5), ".......\n.rrbbr.\n.rrbbr.\n.bbrrb.\n.......\n");
    // This replaces the second entry of the palette, so what was blue turns green and the red
    // stays.
    EXPECT_TRUE(pattern.SetColor2(GreGreen));
    EXPECT_EQ(DrawBox(pattern, 7, 3), ".......\n.rrggr.\n.......\n");
}

// Else they would show one colour of many.
TEST(FillsAndLineEnds, PatternsKeepTheirColoursWhereTheyAreShownSmall)
{
    // With 100 units to a pixel, the rectangle below covers the 8 pixels of the canvas exactly.
    constexpr int32_t kFar = 100;
    const COLORVALUE colors[] = {GreRed, GreBlue};
    // The image of 2 pixels still shows its columns one by one, though the view is a hundredth of
    // its size. In the one of 16 the columns run together, and the ? marks pixels that are neither
    // red nor blue.
    const std::pair<int32_t, const char*> cases[] = {{2, "rbrbrbrb"}, {16, "????????"}};
    for (const auto& [side, expected] : cases) {
        CRaster image = RasterMake(side, side, 1, colors);
        // The bits of 0x55 are 01010101, so a row begins with red and goes on with blue, whatever
        // its width.
        std::ranges::fill(image.pixels, uint8_t{0x55}); // every other column
        const Canvas canvas(8, 1);
        CDCRenderContext context(canvas.dc);
        context.SetWorldMatrix({1.0 / kFar, 0, 0, 1.0 / kFar, 0, 0});
        context.line.Borrow(GreNoLine);
        context.fill.Own(std::make_unique<CPatternFill>(image));
        EXPECT_TRUE(context.DrawRect({0, 0, 8 * kFar, kFar}));
        EXPECT_EQ(canvas.Picture(), std::string(expected) + '\n');
    }
}

TEST(FillsAndLineEnds, PatternsMayBeRunLengthCoded)
{
    const COLORVALUE colors[] = {GreRed, GreBlue};
    CRaster image = RasterMake(3, 1, 8, colors);
    image.pixels = {1, 0, 2, 1, 0, 1}; // a red pixel, two blue ones, the end
    // Without this the six bytes would be taken for plain palette indices rather than for pairs of
    // a count and a colour.
    image.head.compression = BI_RLE8;
    CPatternFill pattern(image);
    EXPECT_EQ(DrawBox(pattern, 9, 3), ".........\n.rbbrbbr.\n.........\n");
    // At a hundred times its size the first pixel of the image is wider than the box, so its red
    // is the one colour to be seen.
    pattern.scale = 10000; // too large to be painted many at once
    EXPECT_EQ(DrawBox(pattern, 9, 3), ".........\n.rrrrrrr.\n.........\n");
}

TEST(FillsAndLineEnds, PatternsCanBeBrushesOfTheDevice)
{
    const COLORVALUE colors[] = {GreRed, GreBlue};
    CRaster image = RasterMake(3, 1, 1, colors);
    RasterSetPixel(image, {2, 0}, GreBlue);
    CPatternFill pattern(image, 400, true, true);
    // The image is red, red, blue and is counted from column 0 of the canvas. The box begins at
    // column 1 and therefore with the second pixel: red, blue, red, red. Laid from the corner of
    // the box it would begin with two red ones.
    EXPECT_EQ(DrawBox(pattern, 9, 3),
              ".........\n.rbrrbrr.\n.........\n"); // neither moved nor scaled
    pattern.SetColor1(GreGreen);                    // the device keeps no old brush
    EXPECT_EQ(DrawBox(pattern, 9, 3), ".........\n.gbggbgg.\n.........\n");
    pattern.SetColor2(GreGreen);
    EXPECT_EQ(DrawBox(pattern, 9, 3), ".........\n.ggggggg.\n.........\n");
    pattern.image.onesAreClear = true; // which brushes can't be
    // A pattern that isn't a brush is scaled again, so the 400 from above has to go. It also
    // begins at the corner of the box again: two green pixels, then a gap where the image has a
    // one.
    pattern.scale = 100;
    EXPECT_EQ(DrawBox(pattern, 9, 3), ".........\n.gg.gg.g.\n.........\n");
}

// In one colour they all look like a solid fill, whoever clips them: no gap at the outline, and
// nothing beyond it.
TEST(FillsAndLineEnds, FillsMeetTheOutlinesOfCurves)
{
    // The index in a failure message tells the fill: 0 to 11 are the gradients, three angles for
    // one type after the other, 12 is the hatch and 13 the pattern.
    std::vector<std::unique_ptr<CFillStyle>> fills;
    for (const uint32_t type :
         {GRADIENT_LINEAR, GRADIENT_RADIAL, GRADIENT_RECTANGULAR, GRADIENT_CONICAL}) {
        for (const uint16_t angle : {0, 900, 300}) {
            fills.push_back(std::make_unique<CGradientFill>(
                GRADIENTDEF{.type = type, .angle = angle, .start = GreRed, .end = GreRed}));
        }
    }
    auto hatch = std::make_unique<CHatchFill>();
    hatch->lines = {{.style = HATCHLINE::kCustom, .angle = 300, .spacing = 5}};
    // Lines and background share the red, so that the hatch leaves no trace of its own.
    hatch->lineColor = hatch->background = GreRed;
    fills.push_back(std::move(hatch));
    CRaster dot = RasterMake(1, 1, 24);
    RasterSetPixel(dot, {0, 0}, GreRed);
    fills.push_back(std::make_unique<CPatternFill>(dot));

    const std::vector<POINT> bent{{10, 10}, {90, 0}, {99, 50}, {60, 90}, {20, 99}, {0, 50}, {9, 9}};
    SHAPEREC rounded = ShapeInitBox(SHAPE_ROUNDRECT, {3, 5, 93, 70});
    rounded.corner = {50, 30};
    SHAPEREC curve = ShapeInitPoints(SHAPE_BEZIER, bent, true);
    // Seven points make two cubic pieces, 1 + 2 * 3. The last point isn't the first, so closing
    // the curve adds a short edge.
    curve.degree = 3;
    const SHAPEREC shapes[] = {ShapeInitBox(SHAPE_ELLIPSE, {3, 5, 93, 70}),
                               ShapeInitBox(SHAPE_ELLIPSE, {10, 10, 41, 92}),
                               ShapeInitBox(SHAPE_ELLIPSE, {10, 10, 17, 17}), rounded, curve};
    const Canvas canvas(100, 100);
    CDCRenderContext context(canvas.dc);
    CSolidLine green(0, GreGreen);
    for (CLineStyle* const line : {static_cast<CLineStyle*>(&green), GreNoLine}) {
        const StyleGuard outlined(context.line, line);
        for (const SHAPEREC& shape : shapes) {
            const SHAPELIST drawn{{shape}};
            const auto draw = [&](CFillStyle& fill) {
                // One canvas serves for all these drawings. Without clearing it, a pixel that a
                // fill misses would still show the red of the drawing before.
                PatBlt(canvas.dc, 0, 0, canvas.width, canvas.height, WHITENESS);
                const StyleGuard filled(context.fill, &fill);
                EXPECT_TRUE(context.DrawShapes(drawn));
                return canvas.Picture();
            };
            CSolidFill red(GreRed);
            // The solid fill is drawn before the setting below is touched, and serves as the
            // measure for both ways of clipping.
            const std::string expected = draw(red);
            for (const bool inSoftware : {false, true}) {
                // The setting is shared by the whole program, so the guard puts the old value back
                // at the end of each round, for the tests that follow.
                const ValueGuard clips(GreSettings.forceSoftwareClipping, inSoftware);
                for (size_t i = 0; i < fills.size(); ++i)
                    EXPECT_EQ(draw(*fills[i]), expected) << i << ' ' << shape.kind;
            }
        }
    }
}

TEST(FillsAndLineEnds, ShadowsLieBehindTheShapeAndKeepTheirAnchor)
{
    const Canvas canvas(8, 6);
    CDCRenderContext context(canvas.dc);
    CTransformEffect effect;
    effect.matrix = AFFINEMATRIX(2, 0, 0, 0.5, 0, 0); // about the left bottom corner
    effect.fill = CSolidFill(GreRed).Clone();
    const StyleGuard<CEffectStyle> shadow(context.effect, &effect);
    const StyleGuard filled(context.fill, GreBlackFill);
    const StyleGuard noLine(context.line, GreNoLine);
    EXPECT_TRUE(context.DrawRect({1, 1, 4, 5}));
    // The shape fills columns 1 to 3 and rows 1 to 4. Twice as wide and half as high about its
    // left bottom corner, the shadow covers columns 1 to 6 and rows 3 and 4. What shows of it is
    // the part to the right of the shape.
    EXPECT_EQ(canvas.Picture(), "........\n.###....\n.###....\n.###rrr.\n.###rrr.\n........\n");
}

// These end at its edges. One that bends nothing shows what a matrix does.
TEST(FillsAndLineEnds, ShadowsLieBesideTheEnvelopeOfTheirShape)
{
    constexpr int kUnits = 100; // in a pixel
    // The edges lie between whole pixels, at 20.2 and 20.1 for example, so a difference in
    // rounding between the two ways would show.
    const RECT bar{2020, 2010, 4020, 2610};
    for (const AFFINEMATRIX& cast :
         {AFFINEMATRIX(1, 0, 0, 1, 700, 400), AFFINEMATRIX(1, 0, 0, -2, 0, 0)}) {
        // The second matrix is a quarter turn, and its shift of 6000 brings the bar back onto the
        // canvas: x then runs from 3390 to 3990 and y from 2020 to 4020.
        for (const AFFINEMATRIX& turn : {AFFINEMATRIX(), AFFINEMATRIX(0, 1, -1, 0, 6000, 0)}) {
            XFORMENTRY envelope;
            MESHWARP mesh;
            MeshInit(mesh, bar, 1, 1, true);
            // Moving the grid by the same matrix makes the envelope do just what the matrix does,
            // which is what lets the two pictures be compared.
            MeshTransformGrid(mesh, turn);
            MeshListAppend(envelope.meshes, mesh);
            const auto draw = [&](const XFORMENTRY& transform) {
                const Canvas canvas(60, 60);
                CDCRenderContext context(canvas.dc);
                context.SetWorldMatrix({1.0 / kUnits, 0, 0, 1.0 / kUnits, 0, 0});
                CTransformEffect effect;
                effect.matrix = cast;
                effect.fill = CSolidFill(GreRed).Clone();
                const StyleGuard<CEffectStyle> shadow(context.effect, &effect);
                const StyleGuard filled(context.fill, GreBlackFill);
                const StyleGuard noLine(context.line, GreNoLine);
                const TransformLevel level(context, transform);
                EXPECT_TRUE(context.DrawRect(bar));
                return canvas.Picture();
            };
            EXPECT_EQ(draw(envelope), draw(turn));
        }
    }
}

// Between all pixels, and also where the view makes less than a pixel of them.
TEST(FillsAndLineEnds, EqualShadowsAreOfEqualWidth)
{
    constexpr int kUnits = 10; // in a pixel
    // Distances in units with the pixels they have to show: 1.4 pixels become 1 and 1.6 become 2,
    // while 0.3 becomes a whole pixel and not none, to either side.
    for (const auto& [way, shown] : {std::pair{14, 1}, {16, 2}, {3, 1}, {-3, -1}}) {
        // The ten starts put the box at each tenth of a pixel in turn. Rounding the edges of box
        // and shadow apart from each other would make the width change with the start.
        for (int32_t left = 100; left < 100 + kUnits; ++left) {
            const Canvas canvas(25, 25);
            CDCRenderContext context(canvas.dc);
            context.SetWorldMatrix({1.0 / kUnits, 0, 0, 1.0 / kUnits, 0, 0});
            CTransformEffect effect;
            effect.matrix = AFFINEMATRIX(1, 0, 0, 1, way, 0);
            effect.fill = CSolidFill(GreRed).Clone();
            const StyleGuard<CEffectStyle> shadow(context.effect, &effect);
            const StyleGuard filled(context.fill, GreBlackFill);
            const StyleGuard noLine(context.line, GreNoLine);
            EXPECT_TRUE(context.DrawRect({left, 100, left + 50, 150}));
            const std::string picture = canvas.Picture();
            // The box is 5 pixels high and hides the rest of its shadow, so a strip of 2 pixels
            // leaves 10 red ones. A strip to the left counts the same as one to the right.
            EXPECT_EQ(std::ranges::count(picture, 'r'), 5 * std::abs(shown)) << way << ' ' << left;
        }
    }
}

TEST(FillsAndLineEnds, ArrowheadsPointAlongTheirLine)
{
    const Canvas canvas(12, 9);
    CDCRenderContext context(canvas.dc);
    CArrowheads heads(2, 7);
    heads.sizing = {6, 1}; // six units of a thin line
    const StyleGuard<CLineEndStyle> ends(context.lineEnd, &heads);
    // DrawPolyline adds heads when this flag asks for them. The tests that call Draw of the heads
    // themselves do without it.
    const ValueGuard open(context.outputFlags, context.outputFlags | OUTPUT_LINE_ENDS);
    const POINT line[] = {{1, 4}, {10, 4}};
    EXPECT_TRUE(context.DrawPolyline(line, false));
    const std::string picture = canvas.Picture();
    // A row of the picture takes 13 characters, 12 pixels and the line break.
    const auto heightAt = [&](size_t x) {
        int dark = 0;
        for (size_t y = 0; y < 9; ++y)
            dark += picture[y * 13 + x] == '#';
        return dark;
    };
    // The start has the triangle with its tip at column 1, and it widens towards the middle of the
    // line. Limits rather than exact heights leave room for the way its slanted sides round.
    EXPECT_LE(heightAt(1), 2);
    EXPECT_GE(heightAt(6), 5); // the back of the triangle
    EXPECT_EQ(heightAt(8), 1);
    EXPECT_GE(heightAt(10), 6); // the bar
}

TEST(FillsAndLineEnds, ShadowsOfArrowheadsLieBehindTheirLine)
{
    CStrokedLine wide;
    wide.penSize = {3, 3};
    CTransformEffect effect;
    effect.matrix.tx = 4;
    effect.fill = CSolidFill(GreRed).Clone();
    effect.line = wide.Clone();
    effect.line->SetFill(*effect.fill);
    const auto draw = [&](const CEffectStyle& shadow) {
        const Canvas canvas(40, 20);
        CDCRenderContext context(canvas.dc);
        CArrowheads heads(2);
        heads.sizing.minSize = 12;
        context.lineEnd.Borrow(&heads);
        context.line.Borrow(&wide);
        context.effect.Own(shadow.Clone());
        context.outputFlags |= OUTPUT_LINE_ENDS;
        const POINT line[] = {{2, 10}, {35, 10}};
        EXPECT_TRUE(context.DrawPolyline(line, false));
        return canvas.Picture();
    };
    const std::string plain = draw(*GreNoEffect);
    std::string shaded = draw(effect);
    // Without this check the comparison below would also hold if no shadow were drawn.
    EXPECT_NE(shaded, plain);
    // With the red taken out, what remains must be the plain picture. A black pixel painted over
    // by the shadow would now be missing.
    std::ranges::replace(shaded, 'r', '.');
    EXPECT_EQ(shaded, plain);
}

TEST(FillsAndLineEnds, SlantedShadowsOfArrowheadsLieFlat)
{
    CTransformEffect shadow;
    shadow.matrix.d = 0.25;
    shadow.line = CSolidLine().Clone();
    CRenderContext context(RC_DC);
    context.outputFlags = OUTPUT_BOUNDS | OUTPUT_LINE_ENDS;
    CArrowheads dot(0, 12);
    dot.sizing.minSize = 1000;
    context.lineEnd.Borrow(&dot);
    context.effect.Borrow(&shadow);
    const POINT ends[] = {{0, 0}, {5000, 0}};
    const SHAPELIST line = ShapeListInitSingle(ShapeInitPoints(SHAPE_POLYLINE, ends, false));
    // This draws the effect and not the line itself, so the bounds hold the shadow alone. The dot
    // is 1000 across, and a quarter of that is left of its height: 250.
    EXPECT_TRUE(context.ApplyEffect(line));
    EXPECT_NEAR(GeoRectExtent(context.bounds).cy, 250, 5);
}

// A path of several pieces looks like one line, whatever paints it.
TEST(FillsAndLineEnds, ArrowheadsStandAtBothEndsOfAPath)
{
    const CSolidLine hairline;
    CStrokedLine plain, hatched, graded;
    CHatchFill lines(0);
    lines.isOpaque = false;
    hatched.SetFill(lines);
    graded.SetFill(CGradientFill(GRADIENTDEF{.start = GreRed, .end = GreRed}));
    for (CStrokedLine* const wide : {&plain, &hatched, &graded}) {
        wide->penSize = {30, 30};
        wide->options = CAP_FLAT;
    }
    CArrowheads heads(2, 7);
    heads.sizing.minSize = 100;
    const POINT whole[] = {{100, 400}, {500, 400}, {900, 200}};
    // The second piece is drawn at twice its size: (250, 200) becomes (500, 400), where the first
    // one ends, and (450, 100) becomes (900, 200). Together they make up the whole line.
    const POINT first[] = {{100, 400}, {500, 400}}, second[] = {{250, 200}, {450, 100}};

    for (const CLineStyle* const line :
         std::initializer_list<const CLineStyle*>{&hairline, &plain, &hatched, &graded}) {
        const auto draw = [&](auto drawLine) {
            const Canvas canvas(100, 60);
            CDCRenderContext context(canvas.dc);
            context.SetWorldMatrix({0.1, 0, 0, 0.1, 0, 0});
            context.lineEnd.Own(heads.Clone());
            context.line.Own(line->Clone());
            context.SetFillStyle(GreNoFill, false);
            context.outputFlags |= OUTPUT_LINE_ENDS | OUTPUT_BOUNDS;
            drawLine(context);
            return std::pair(canvas.Picture(), context.bounds);
        };
        const auto expected = draw([&](CRenderContext& c) { c.DrawPolyline(whole, false); });
        const auto recorded = draw([&](CRenderContext& c) {
            c.BeginPath(PATH_OWN_FIGURES, false);
            c.DrawPolyline(first, false);
            {
                // The matrix holds for the second piece only and is gone before the path ends, so
                // the path has to keep the points as they were transformed when drawn.
                const TransformLevel member(c, AFFINEMATRIX(2, 0, 0, 2, 0, 0));
                c.DrawPolyline(second, false);
            }
            c.EndPath(false);
        });
        // Heads at the inner ends, where the pieces meet, would show here, and so would a head
        // turned the wrong way.
        EXPECT_EQ(recorded.first, expected.first);
        EXPECT_EQ(recorded.second, expected.second);
    }
}

TEST(FillsAndLineEnds, ArrowheadsOfDashedLinesAreWhole)
{
    const CSolidLine thin, thinDashes(2);
    CStrokedLine wide, wideDashes;
    wide.penSize = wideDashes.penSize = {3, 3};
    wideDashes.dashPattern = 2;
    const auto draw = [](const CLineStyle& line) {
        const Canvas canvas(60, 30);
        CDCRenderContext context(canvas.dc);
        CArrowheads heads(3, 6);
        heads.sizing.minSize = 20;
        // Just the heads are drawn, not the line between them. The pictures of a dashed and a
        // whole line can therefore be the same.
        EXPECT_TRUE(heads.Draw(context, {1800, 0, {5, 15}, {55, 15}}, line, false));
        return canvas.Picture();
    };
    EXPECT_EQ(draw(thinDashes), draw(thin));
    EXPECT_EQ(draw(wideDashes), draw(wide));
}

TEST(FillsAndLineEnds, ArrowheadsGrowWithTheirLine)
{
    const CSolidLine hairline;
    CStrokedLine wide;
    wide.penSize = {1000, 1000};
    // With a factor of 4 the wide line gets a head of 4 * 1000 = 4000 units. The hairline gets the
    // same length whether the factor or the fixed sizing is chosen.
    const struct {
        const CLineStyle& line;
        uint32_t sizeFactor;
        int32_t length;
    } cases[] = {{hairline, 4, 1587},
                 {wide, 4, 4000},
                 {hairline, ARROWSIZING::kFixedSizing, 1587},
                 {wide, ARROWSIZING::kFixedSizing, 4381}};
    for (const auto& known : cases) {
        CRenderContext context(RC_DC);
        context.outputFlags = OUTPUT_BOUNDS;
        CArrowheads heads(0, 2);
        heads.sizing.sizeFactor = known.sizeFactor;
        // Drawn with the wide line, the outline of the head would reach beyond it and add to the
        // bounds, which are to give the length of the head alone.
        heads.end.usesLineStyle = false;
        const LINEENDS ends{1800, 0, {0, 0}, {10000, 0}};
        EXPECT_TRUE(heads.Draw(context, ends, known.line, false));
        EXPECT_NEAR(context.bounds.right - context.bounds.left, known.length, 1);
    }
}

TEST(FillsAndLineEnds, RoundArrowheadsAreAsWideAsTheyAreTold)
{
    constexpr double kLength = 1000, kWidth = 250;
    for (const uint32_t type : {11, 12}) {
        for (const ANGLE10 direction : {0, 300, 900, -1350}) {
            CRenderContext context(RC_DC);
            context.outputFlags = OUTPUT_BOUNDS;
            CArrowheads heads(0, type);
            heads.sizing.minSize = uint32_t(kLength);
            heads.end.widthPercent = 25;
            EXPECT_TRUE(
                heads.Draw(context, {1800, direction, {0, 0}, {0, 0}}, CSolidLine(), false));
            const double angle = direction * M_PI / 1800;
            const double cosine = std::cos(angle), sine = std::sin(angle);
            const SIZE extent = GeoRectExtent(context.bounds);
            // The extent of a turned ellipse. At 30 degrees it is 875 wide, from 866 and 125, and
            // 545 high, from 500 and 217. A head that took its width from the unturned box would
            // miss these.
            EXPECT_NEAR(extent.cx, std::hypot(kLength * cosine, kWidth * sine), 5) << direction;
            EXPECT_NEAR(extent.cy, std::hypot(kLength * sine, kWidth * cosine), 5) << direction;
        }
    }
}

// Heads on lines that only grow across their direction don't grow into each other.
TEST(FillsAndLineEnds, ArrowheadsKeepTheirShapeOnLinesThatAreStretched)
{
    const struct {
        double sx, sy;
        ANGLE10 direction;
        double size;
    } cases[] = {{4, 1, 0, 2000}, {4, 1, 900, 1000}, {1, 4, 0, 1000}, {1, 4, 900, 2000}};
    CStrokedLine line;
    line.penSize = {100, 100};
    // The pen grows with the head: 100 on 1000 and 200 on 2000, which is why a tenth is added in
    // both cases below.
    line.options = CStrokedLine::kScalesWithObject;
    for (const auto& known : cases) {
        SCOPED_TRACE(testing::Message() << known.sx << ' ' << known.direction);
        const auto draw = [&](double sx) {
            CRenderContext context(RC_DC);
            context.outputFlags = OUTPUT_BOUNDS;
            const TransformLevel level(context, AFFINEMATRIX(sx, 0, 0, known.sy, 0, 0));
            CArrowheads dot(0, 12);
            dot.sizing.minSize = 1000;
            // The dot would otherwise lie evenly on both sides of its line, and a mirrored one
            // would look the same across it.
            dot.end.offsetY = 50;
            EXPECT_TRUE(dot.Draw(context, {1800, known.direction, {0, 0}, {0, 0}}, line, false));
            return context.bounds;
        };
        const RECT box = draw(known.sx), mirrored = draw(-known.sx);
        const SIZE extent = GeoRectExtent(box);
        // Width and height are compared with the same number: the dot must stay round although the
        // matrix stretches one axis.
        EXPECT_NEAR(extent.cx, known.size * 1.1, 9); // with its outline
        EXPECT_NEAR(extent.cy, known.size * 1.1, 9);
        // A negative scale turns left into right and leaves the height where it was, offset
        // included.
        EXPECT_NEAR(mirrored.left, -box.right, 9);
        EXPECT_NEAR(mirrored.top, box.top, 9);
    }
}

} // namespace
