// Numbers, colours and styles between two others.
#include "model/blends/blend_styles.h"

#include "engine/styles/none_styles.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "engine/styles/stroked_line.h"
#include "model/arrowheads/custom_arrowheads.h"
#include "styles/gradients/gradient_fill.h"
#include "styles/hatches/hatch_fill.h"

#include <gtest/gtest.h>

namespace
{

// One half is where rounding shows: 0 and 255 meet at 127.5, which has to become 128. A step is
// its number over a count, so {1, 4} lies nearer to the start than to the end.
constexpr BLENDSTEP kHalf{1, 2};

COLORVALUE Inks(uint8_t c, uint8_t m, uint8_t y, uint8_t k)
{
    COLORVALUE color;
    color.modeByte = COLOR_CMYK;
    color.cmyk = {c, m, y, k};
    return color;
}

COLORVALUE Hue(uint32_t hue, uint8_t lightness)
{
    COLORVALUE color;
    color.modeByte = COLOR_HLS;
    color.hls.hue = hue;
    color.hls.lightness = lightness;
    return color;
}

// Two of these mix into a third as long as their index is the same. Tints 0 and 100 of index 7
// give tint 50, while indexes 7 and 8 have no spot colour in common and end up as CMYK.
COLORVALUE Spot(uint32_t index, uint8_t tint)
{
    COLORVALUE color;
    color.modeByte = COLOR_FIRST_SPOT;
    color.spot.index = index;
    color.spot.tint = tint;
    return color;
}

// The cast is to a reference, so a style of another kind throws and fails the test instead of
// being read as the wrong type. The result points into the style passed in. With a temporary it is
// good until the end of that full expression.
template <class Style> const Style& As(const auto& style)
{
    return dynamic_cast<const Style&>(*style);
}

TEST(BlendValues, RoundNumbersWithoutOverflow)
{
    // Halves go away from zero on both sides: 2.5 becomes 3 and -2.5 becomes -3.
    EXPECT_EQ(BlendInt(0, 5, kHalf), 3);
    EXPECT_EQ(BlendInt(0, -5, kHalf), -3);
    // Weighting the ends themselves would need 30000101 * 100, which is more than 32 bits hold. In
    // the next line even the difference, 4294967295, is too wide for an int32_t; a 32768th of it
    // rounds to 131072.
    EXPECT_EQ(BlendInt(30000000, 30000101, {100, 101}), 30000100);
    EXPECT_EQ(BlendInt(INT32_MIN, INT32_MAX, {1, 32768}), -2147352576);
    EXPECT_EQ(BlendByte(0, 255, kHalf), 128);
    // Angles mix as plain numbers and are brought into one turn afterwards: 3500 and 100 give
    // 1800, and 0 and -200 give -100, which becomes 3500.
    EXPECT_EQ(BlendAngle(3500, 100, kHalf), 1800); // the long way round
    EXPECT_EQ(BlendAngle(0, -200, kHalf), 3500);
    EXPECT_EQ(BlendMatrix({1, 0, 0, 1, 0, 0}, {1, 1, 0, 3, 9, 0}, {1, 3}).tx, 3);
}

TEST(BlendValues, ColorsKeepTheirModelWhereBothHaveIt)
{
    const struct {
        COLORVALUE a, b, expected;
    } cases[] = {
        {GreBlack, GreWhite, ColorRGB(128, 128, 128)},
        {Inks(0, 100, 0, 10), Inks(100, 0, 0, 10), Inks(50, 50, 0, 10)},
        {Inks(0, 0, 0, 100), GreWhite, ColorRGB(128, 128, 128)},
        {Hue(300, 10), Hue(300, 90), Hue(300, 50)},
        {Hue(100, 10), Hue(300, 10), Hue(200, 10)},
        {Spot(7, 0), Spot(7, 100), Spot(7, 50)},
    };
    // Equal models mix part by part, hues as plain numbers: 100 and 300 give 200. Ink black and
    // RGB white have no model in common and meet in RGB.
    for (const auto& test : cases)
        EXPECT_TRUE(ColorIsEqual(BlendColor(test.a, test.b, kHalf), test.expected));
    EXPECT_EQ(BlendColor(Spot(7, 0), Spot(8, 0), kHalf).GetMode(), COLOR_CMYK);
    // Steps finer than a colour can show.
    EXPECT_TRUE(ColorIsEqual(BlendColor(GreBlack, GreWhite, {16384, 32768}), GreGrey));
}

TEST(BlendStyles, FillsOfTwoKindsMeetInTheRicherOne)
{
    const CSolidFill red(GreRed), blue(GreBlue);
    const CGradientFill rings({.type = GRADIENT_RADIAL,
                               .angle = 900,
                               .centreX = 100,
                               .start = GreBlue,
                               .end = GreWhite,
                               .stops = {{GreGreen, 20}, {GreRed, 40}, {GreRed, 60}}});
    const CGradientFill across({.angle = 100,
                                .resolution = 3,
                                .start = GreBlack,
                                .end = GreWhite,
                                .stops = {{GreGreen, 60}, {GreBlue, 80}}});

    EXPECT_TRUE(ColorIsEqual(BlendFill(&red, &blue, kHalf)->GetColor1(), ColorRGB(128, 0, 128)));

    // A plain fill acts as a gradient with the same colour at both ends. Red against blue gives
    // the first colour, red against white the second.
    const auto fromRed = BlendFill(&red, &rings, kHalf);
    EXPECT_EQ(As<CGradientFill>(fromRed).definition.type, GRADIENT_RADIAL);
    EXPECT_TRUE(ColorIsEqual(fromRed->GetColor1(), ColorRGB(128, 0, 128)));
    EXPECT_TRUE(ColorIsEqual(fromRed->GetColor2(), ColorRGB(255, 128, 128)));
    // A quarter of the way from blue to red: 63.75 rounds to 64 and 191.25 to 191.
    EXPECT_TRUE(ColorIsEqual(BlendFill(&rings, &red, {1, 4})->GetColor1(), ColorRGB(64, 0, 191)));

    // Type and resolution can't be mixed and are the end's at one half, while numbers are
    // averaged: the angle is (900 + 100) / 2.
    const auto blended = BlendFill(&rings, &across, kHalf);
    const GRADIENTDEF& gradient = As<CGradientFill>(blended).definition;
    EXPECT_EQ(gradient.type, GRADIENT_LINEAR);
    EXPECT_EQ(gradient.resolution, 3);
    EXPECT_EQ(gradient.angle, 500);
    EXPECT_EQ(gradient.centreX, 50);
    // Stops pair up by their index, and the third one of the rings has no partner. The first pair
    // lies at (20 + 60) / 2, the second mixes red with blue.
    ASSERT_EQ(gradient.stops.size(), 2u);
    EXPECT_EQ(gradient.stops[0].position, 40);
    EXPECT_TRUE(ColorIsEqual(gradient.stops[1].color, ColorRGB(128, 0, 128)));

    CHatchFill hatch(3), crossed(5);
    hatch.lineColor = GreBlue; // on white
    crossed.lineColor = GreRed;
    // A plain fill lends its colour to both the lines and the background and takes over the
    // hatch's style, whichever side it is on. Two hatches show the end's style at one half.
    const struct {
        const CFillStyle &start, &end;
        uint32_t style;
        COLORVALUE lines, background;
    } hatches[] = {
        {red, hatch, 3, ColorRGB(128, 0, 128), ColorRGB(255, 128, 128)},
        {hatch, red, 3, ColorRGB(128, 0, 128), ColorRGB(255, 128, 128)},
        {hatch, crossed, 5, ColorRGB(128, 0, 128), GreWhite},
    };
    for (const auto& test : hatches) {
        const auto between = BlendFill(&test.start, &test.end, kHalf);
        EXPECT_EQ(As<CHatchFill>(between).GetHatchStyle(), test.style);
        EXPECT_TRUE(ColorIsEqual(between->GetColor1(), test.lines));
        EXPECT_TRUE(ColorIsEqual(between->GetColor2(), test.background));
    }

    // The winding rule wins over the other fill's rule, as the start here and as the end in the
    // line after.
    const CSolidFill filledAllOver(GreBlue, FILLRULE_WINDING);
    EXPECT_EQ(BlendFill(&filledAllOver, &red, kHalf)->rule, FILLRULE_WINDING);
    EXPECT_EQ(BlendFill(&rings, &filledAllOver, kHalf)->rule, FILLRULE_WINDING);

    EXPECT_EQ(BlendFill(&red, nullptr, kHalf)->kind, FILL_NONE);
    const CNoFill none;
    EXPECT_EQ(BlendFill(&none, &red, kHalf)->kind, FILL_SOLID); // nothing lies between
}

TEST(BlendStyles, ThinLinesGrowIntoWideOnes)
{
    CStrokedLine wide;
    wide.penSize = {1000, 1000};
    wide.penAngle = 300;
    wide.options = CAP_FLAT | JOIN_MITER << 3 | 0xC0;
    wide.SetFill(CSolidFill(GreRed));
    const CSolidLine thin(2, GreBlue), dotted(3, GreRed);

    // The thin line counts as 176 wide: (176 + 1000) / 2 is 588, and three quarters of the way
    // back 1000 - 618 is 382.
    const auto between = BlendLine(&thin, &wide, kHalf);
    const auto& line = As<CStrokedLine>(between);
    EXPECT_EQ(line.penSize.cx, 588);
    EXPECT_EQ(line.penAngle, 150);
    // Cap and join come from the wide line unchanged; just the bits above them differ.
    EXPECT_EQ(line.options, CAP_FLAT | JOIN_MITER << 3 | 0x40);
    EXPECT_TRUE(ColorIsEqual(line.GetColor1(), GreRed));
    EXPECT_EQ(As<CStrokedLine>(BlendLine(&wide, &thin, {3, 4})).penSize.cx, 382);

    // A missing fill counts as black, so red is halved to 128.
    CStrokedLine black; // without a fill of its own
    black.penSize = {500, 100};
    const auto dark = BlendLine(&wide, &black, kHalf);
    EXPECT_EQ(As<CStrokedLine>(dark).penSize.cy, 550);
    EXPECT_TRUE(ColorIsEqual(dark->GetColor1(), ColorRGB(128, 0, 0)));

    const auto thinner = BlendLine(&thin, &dotted, kHalf);
    // Two thin lines stay thin. A dash pattern can't be mixed and is the end's here, though the
    // colours are.
    EXPECT_EQ(As<CSolidLine>(thinner).dashPattern, 3u);
    EXPECT_TRUE(ColorIsEqual(thinner->GetColor1(), ColorRGB(128, 0, 128)));
    EXPECT_EQ(BlendLine(nullptr, &thin, kHalf)->kind, LINE_NONE);
}

TEST(BlendStyles, LineEndsAreTheSameOnEveryStepOrMissing)
{
    // No step is passed, so one answer serves the whole blend. The start decides: without a second
    // line end its own stays, and without a first there is none.
    const CCustomArrowheads arrows(1, 14), others(2, 3);
    EXPECT_EQ(BlendLineEnd(&arrows, &arrows)->kind, arrows.kind);
    EXPECT_EQ(BlendLineEnd(&arrows, nullptr)->kind, arrows.kind);
    EXPECT_EQ(BlendLineEnd(&arrows, &others)->kind, LINEEND_NONE);
    EXPECT_EQ(BlendLineEnd(nullptr, &arrows)->kind, LINEEND_NONE);
}

} // namespace
