// A page with every fill that isn't plain, wide lines painted with them, all arrowheads and a
// shadow.
#include "sample_parts.h"

#include "geometry/points/fixed_angles.h"
#include "model/paths/poly_curve_shape.h"
#include "model/shapes/ellipse_shape.h"
#include "model/shapes/line_shape.h"
#include "model/shapes/polygon_shape.h"
#include "model/shapes/rect_shape.h"
#include "styles/arrowheads/arrowheads.h"
#include "styles/effects/transform_effect.h"
#include "styles/gradients/gradient_fill.h"
#include "styles/hatches/hatch_fill.h"
#include "styles/patterns/pattern_fill.h"

namespace
{

// Fills a page with four rows of samples, each drawn by a function that gets the top of its row.
// FieldOf divides the width between the margins into equal fields, and the functions number their
// fields from the left and put one sample into each. A fill is set up as a local object and passed
// by its base type, so the same calls serve hatches, gradients and patterns, for areas as well as
// for the pens of wide lines.
constexpr SIZE kPage{279400, 215900};
constexpr int32_t kMargin = 12700, kGap = 4000;
constexpr COLORVALUE kPaper = Ink(0xF4EFE6), kInk = Ink(0x26374A), kSea = Ink(0x2A9D8F),
                     kCoral = Ink(0xE76F51), kSand = Ink(0xE9C46A), kLight = Ink(0xFFF8E7);

// So many fields side by side, from margin to margin.
RECT FieldOf(int32_t top, int32_t height, int number, int count)
{
    // One gap is added to the width because the last field has none after it. For 8 fields the
    // pitch is 258000 / 8 = 32250 and each is 28250 wide, so the last ends at 266700, exactly on
    // the right margin.
    const int32_t pitch = (kPage.cx - 2 * kMargin + kGap) / count;
    const int32_t left = kMargin + number * pitch;
    return {left, top, left + pitch - kGap, top + height};
}

// Six of the device and two of our own.
void DrawHatches(CSymbolList& list, int32_t top)
{
    for (uint32_t i = 0; i < 8; ++i) {
        CHatchFill hatch(i);
        hatch.lineColor = kInk;
        hatch.background = kLight;
        if (i == 6) { // bricks
            // Angles are tenths of a degree: the second set of lines is at right angles to the
            // first and twice as far apart.
            hatch.lines = {{.style = HATCHLINE::kCustom, .spacing = 3000},
                           {.style = HATCHLINE::kCustom, .angle = 900, .spacing = 6000}};
        } else if (i == 7) { // a tartan
            hatch.background = kSand;
            hatch.lineColor = kCoral;
            hatch.widthScale = 100;
            // 30 and 120 degrees, so the two sets cross at right angles. Their different pen
            // widths make the stripes unequal.
            hatch.lines = {
                {.style = HATCHLINE::kCustom, .angle = 300, .spacing = 4000, .penWidth = 900},
                {.style = HATCHLINE::kCustom, .angle = 1200, .spacing = 4000, .penWidth = 400}};
        }
        Add(list, new CRectShape(FieldOf(top, 32000, int(i), 8)), hatch, ThinPen(kInk), "Hatch");
    }
}

// Waves of two colours.
CRaster MakeWaves()
{
    // One bit for each pixel, with the two colours as the palette. The loop sets bits and clears
    // none, so it counts on rows that start out as 0.
    constexpr int32_t side = 16;
    const COLORVALUE colors[] = {kLight, kSea};
    CRaster image = RasterMake(side, side, 1, colors);
    for (int32_t x = 0; x < side; ++x) {
        // One full turn over the 16 columns lets the tile join its neighbours at the sides. The
        // sine moves y between 4 and 12, and with four pixels of thickness the lowest row is 15,
        // the last of the tile.
        const int32_t y = side / 2 + GeoSin(ANGLE10(x * 3600 / side)) * 4 / kFixedOne;
        // The highest bit of a byte is its leftmost pixel: x = 10 sets 0x20 in the second byte.
        for (int32_t thick = 0; thick < 4; ++thick)
            image.Row(y + thick)[x / 8] |= uint8_t(0x80 >> x % 8);
    }
    return image;
}

void DrawGradients(CSymbolList& list, int32_t top)
{
    const GRADIENTDEF definitions[] = {
        {.start = kSea, .end = kLight},
        {.angle = 450, .start = kCoral, .end = kSand, .stops = {{kLight, 50}}},
        {.type = GRADIENT_RECTANGULAR, .centreX = 50, .centreY = 50, .start = kInk, .end = kSand},
        {.type = GRADIENT_RECTANGULAR,
         .angle = 300,
         .centreX = 50,
         .centreY = 50,
         .start = kSea,
         .end = kLight},
        {.type = GRADIENT_RADIAL, .centreX = 40, .centreY = 35, .start = kCoral, .end = kLight},
        {.type = GRADIENT_CONICAL, .centreX = 50, .centreY = 50, .start = kSand, .end = kInk},
    };
    int number = 0;
    for (const GRADIENTDEF& definition : definitions) {
        const RECT box = FieldOf(top, 38000, number++, 7);
        // The cast gives both branches a common type, since pointers to two different shapes have
        // none of their own.
        CShape* const shape = definition.type == GRADIENT_RADIAL
                                  ? static_cast<CShape*>(new CEllipseShape(box))
                                  : new CRectShape(box, 6000);
        Add(list, shape, CGradientFill(definition), kNoOutline, "Gradient");
    }
    // The loop has left number at 6, the last of the seven fields.
    Add(list, new CRectShape(FieldOf(top, 38000, number, 7)), CPatternFill(MakeWaves()),
        ThinPen(kInk), "Pattern");
}

// The pen of a wide line is painted like any other shape.
void DrawWideLines(CSymbolList& list, int32_t top)
{
    CHatchFill hatch(5);
    hatch.lineColor = kCoral;
    hatch.background = kLight;
    const CGradientFill gradient({.angle = 0, .start = kSea, .end = kCoral});
    const CPatternFill pattern(MakeWaves());
    const CFillStyle* const fills[] = {&gradient, &hatch, &pattern};
    int number = 0;
    for (const CFillStyle* fill : fills) {
        const RECT box = FieldOf(top, 30000, number++, 4);
        Points points;
        // Seven points zigzag between the bottom, for even numbers, and the top. The last is 56000
        // from the left of a field that is 60500 wide.
        for (int i = 0; i <= 6; ++i)
            points.push_back(
                {box.left + 5000 + i * 8500, i % 2 ? box.top + 5000 : box.bottom - 5000});
        // The colour given to Pen is replaced at once by the fill. What stays is the width, the
        // round caps and the round joins.
        CStrokedLine pen = Pen(kInk, 7000);
        pen.SetFill(*fill);
        Add(list, new CPolyCurveShape(CURVE_PLAIN, points, false), kHollow, pen, "Wide line");
    }

    CTransformEffect shadow;
    shadow.matrix = AFFINEMATRIX(1, 0, -0.6, 0.5, 0, 0); // leans away and is half as high
    shadow.fill = CSolidFill(Ink(0xCFC6B4)).Clone();
    shadow.line = kNoOutline.Clone();
    const RECT box = FieldOf(top, 30000, number, 4);
    // The star has a radius of 13000, so with its centre 14000 above the bottom it stays inside
    // the field.
    const POINT centre{(box.left + box.right) / 2, box.bottom - 14000};
    CShapeSymbol& star = Add(list, new CPolygonShape(centre, PointAt(centre, 13000, 90), 40, 5, 0),
                             Paint(kCoral), kNoOutline, "Star with a shadow");
    star.SetEffectStyle(&shadow, 0);
}

void DrawArrowheads(CSymbolList& list, int32_t top)
{
    for (uint32_t type = 1; type <= 14; ++type) {
        // Types 1 to 7 make the first row and 8 to 14 the second. The division comes before the
        // multiplication on purpose: type 9 gives 8 / 7 = 1, so it lies 26000 lower, in column 1.
        const RECT box = FieldOf(top + int32_t(type - 1) / 7 * 26000, 10000, int(type - 1) % 7, 7);
        const int32_t y = (box.top + box.bottom) / 2;
        const CArrowheads heads(type, type);
        CShapeSymbol& line = Add(list, new CLineShape({box.left + 6000, y}, {box.right - 6000, y}),
                                 kHollow, type % 2 ? Pen(kInk, 900) : Pen(kSea, 500), "Line ends");
        line.SetLineEndStyle(&heads, 0);
    }
}

} // namespace

void DrawFillsPage(CPageContainer& pages)
{
    CSymbolList& list = AddLayer(AddPage(pages, "Fills and line ends", kPage, kPaper), "Fills");
    // The distances follow from the heights used in the functions: the hatches end at 44700, the
    // gradients go from 52700 to 90700, and the wide lines start at 98700. A taller row has to
    // push down those below it.
    DrawHatches(list, kMargin);
    DrawGradients(list, kMargin + 40000);
    DrawWideLines(list, kMargin + 86000);
    DrawArrowheads(list, kMargin + 132000);
}
