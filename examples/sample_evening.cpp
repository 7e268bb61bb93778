// A picture of flat colours: bands and hills behind a clip, and one boat that sails three times.
#include "sample_parts.h"

#include "model/paths/poly_curve_shape.h"
#include "model/shapes/ellipse_shape.h"
#include "model/shapes/line_shape.h"
#include "model/shapes/rect_shape.h"

#include <cmath>

namespace
{

// Builds a page from back to front: what is added later covers what was added before, so the
// layers run from the sky over the land and the sea to the boats. The drawing functions share the
// frame of the picture and the horizon, which is where the bands of the sky end, the hills stand
// and the bands of the sea begin. The boat is drawn once around its own origin, then cloned, and
// each copy is scaled and moved into place. The clones have to be taken before the first boat is
// changed itself.
constexpr SIZE kPage{279400, 215900}; // US Letter, lying
constexpr RECT kPicture{12700, 12700, 266700, 203200};
constexpr int32_t kHorizon = 128000;
constexpr COLORVALUE kInk = Ink(0x26374A), kSail = Ink(0xFFFFFF), kJib = Ink(0xE76F51);
constexpr COLORVALUE kSky[] = {Ink(0x24365C), Ink(0x4B5684), Ink(0x8E7394),
                               Ink(0xD28E86), Ink(0xF2B880), Ink(0xF9D99A)};
constexpr COLORVALUE kSea[] = {Ink(0xD79A83), Ink(0x7C7A93), Ink(0x3F5F82), Ink(0x274768),
                               Ink(0x1D3552)};
constexpr COLORVALUE kLight[] = {Ink(0xFFF0CF), Ink(0xF4A261)};

// The points are a start and then three for each segment: two controls and an end. Ten points make
// three segments, and the last point repeats the first to close the outline.
CShape* MakeCurve(const Points& points)
{
    return new CPolyCurveShape(CURVE_BEZIER, points, true);
}

// Each band reaches down to the bottom of the whole area and the next one covers its lower part,
// so no gap can open between neighbours through rounding. The colour runs from the first to the
// last, as i / (count - 1) ends at 1. This needs a count of at least 2, since 1 would give 0 / 0.
void DrawBands(CSymbolList& list, int32_t top, int32_t bottom, int count,
               std::span<const COLORVALUE> colors)
{
    for (int i = 0; i < count; ++i) {
        const int32_t upper = top + (bottom - top) * i / count;
        Add(list, new CRectShape({kPicture.left, upper, kPicture.right, bottom}),
            Paint(Blend(colors, double(i) / (count - 1))), kNoOutline);
    }
}

void DrawHills(CSymbolList& list, int32_t height, int32_t step, double phase,
               const COLORVALUE& color)
{
    Points points;
    // The ridge starts a step left of the frame and goes on past its right side, so that its
    // upright ends fall where the clip hides them.
    for (int32_t x = kPicture.left - step; x <= kPicture.right + step; x += step) {
        // Dividing by the step moves the first sine on by 0.85 radians per point, however wide the
        // steps are. The sum stays within 1/3 + 1/5, about 0.53, so the ridge lies between 0.17
        // and 1.23 times the height above the horizon and never dips below it.
        const double wave =
            std::sin(phase + x * 0.85 / step) / 3 + std::sin(phase * 2 + x * 2.05 / step) / 5;
        points.push_back({x, kHorizon - int32_t(height * (0.7 + wave))});
    }
    points.push_back({kPicture.right + step, kHorizon});
    points.push_back({kPicture.left - step, kHorizon});
    Add(list, new CPolyCurveShape(CURVE_PLAIN, points, true), Paint(color), kNoOutline);
}

// The sun on the water, in pieces that grow towards the viewer.
void DrawReflection(CSymbolList& list, int32_t x)
{
    constexpr int count = 12;
    for (int i = 0; i < count; ++i) {
        // The distance between pieces grows with i: the first tops are at 130500, 133390 and
        // 136660.
        const int32_t top = kHorizon + 2500 + i * (2700 + i * 190);
        // The remainders scatter the pieces without random numbers, so each run draws the same
        // picture. The shifts begin with -2700, 900 and -1800 and stay within 2700 either way; the
        // half widths begin with 17000, 19500 and 22000.
        const int32_t middle = x + (i * 11 % 7 - 3) * 900;
        const int32_t half = 17000 - i * 900 + i * 7 % 5 * 1700;
        Add(list, new CRectShape({middle - half, top, middle + half, top + 1000 + i * 90}, 1000),
            Paint(Blend(kLight, double(i) / count)), kNoOutline);
    }
}

// The water line is at y = 0, the mast at x = 0.
CGroupSymbol& AddBoat(CSymbolList& list)
{
    CGroupSymbol& boat = AddGroup(list, "Boat");
    CSymbolList& parts = boat.children;
    Add(parts,
        MakeCurve({{1200, -52000},
                   {16000, -36000},
                   {22000, -20000},
                   {24000, -8500},
                   {16000, -7600},
                   {8000, -7600},
                   {1200, -8500},
                   {1200, -23000},
                   {1200, -37000},
                   {1200, -52000}}),
        Paint(kSail), kNoOutline, "Main sail");
    Add(parts,
        MakeCurve({{-1200, -47000},
                   {-1200, -34000},
                   {-1200, -21000},
                   {-1200, -8500},
                   {-7000, -7600},
                   {-12000, -7600},
                   {-17000, -8500},
                   {-13000, -20000},
                   {-8000, -34000},
                   {-1200, -47000}}),
        Paint(kJib), kNoOutline, "Jib");
    Add(parts, new CLineShape({0, -55000}, {0, -4000}), kHollow, Pen(kInk, 900), "Mast");
    // The hull comes after the mast and covers its foot.
    Add(parts,
        MakeCurve({{-19000, -5500},
                   {-8000, -4000},
                   {10000, -4000},
                   {27000, -6500},
                   {24000, -2000},
                   {21000, 1500},
                   {17000, 2500},
                   {6000, 3500},
                   {-4000, 3500},
                   {-13000, 2500},
                   {-16000, 500},
                   {-18000, -2500},
                   {-19000, -5500}}),
        Paint(kInk), kNoOutline, "Hull");
    return boat;
}

} // namespace

void DrawEveningPage(CPageContainer& pages)
{
    constexpr POINT sun{184000, 97000};
    CPage& page = AddPage(pages, "Evening", kPage, GreWhite);
    CSymbolList& sky = AddLayer(page, "Sky");
    DrawBands(sky, kPicture.top, kHorizon, 28, kSky);
    Add(sky, new CEllipseShape(BoxAbout(sun, 17000, 17000)), Paint(kLight[0]), kNoOutline, "Sun");

    auto* const hills =
        new CClipGroupSymbol({kPicture.left, kPicture.top, kPicture.right, kHorizon});
    Add(AddLayer(page, "Land"), hills, kHollow, kNoOutline, "Hills");
    // The far ridge comes first. Each of the next two is lower and darker and hides the foot of
    // the one behind it.
    DrawHills(hills->children, 38000, 23000, 1, Ink(0x9C7A93));
    DrawHills(hills->children, 25000, 19000, 3, Ink(0x6B6288));
    DrawHills(hills->children, 12000, 15000, 5, Ink(0x434E75));

    CSymbolList& sea = AddLayer(page, "Sea");
    DrawBands(sea, kHorizon, kPicture.bottom, 16, kSea);
    DrawReflection(sea, sun.x);

    // The others share the parts of the first.
    CSymbolList& boats = AddLayer(page, "Boats");
    CGroupSymbol& near = AddBoat(boats);
    constexpr struct {
        double size;
        POINT place;
    } others[] = {{0.32, {148000, 133000}}, {0.5, {232000, 142000}}};
    for (const auto& [size, place] : others) {
        const CSymbolRef boat = near.CloneSymbol();
        boats.InsertBefore(nullptr, boat.Get());
        // Scaling about the origin keeps the water line at y = 0, so the move that follows puts it
        // exactly at the given place. The other way round, the place would be scaled as well.
        boat->Scale({0, 0}, size, size);
        boat->MoveBy(place);
    }
    // This waits until the clones are taken, as they would otherwise start from a boat that is
    // already enlarged and moved.
    near.Scale({0, 0}, 1.35, 1.35);
    near.MoveBy({82000, 172000});
}
