// The plan of a small house, at a scale of 1 to 50: walls with hatching made of lines, doors with
// the arcs in which they swing, furniture, a garden and dimensions. Lengths are millimetres of the
// real house, from its outer corner.
#include "sample_parts.h"

#include "model/annotations/callout_symbol.h"
#include "model/annotations/dimension_symbol.h"
#include "model/paths/poly_curve_shape.h"
#include "model/shapes/ellipse_shape.h"
#include "model/shapes/line_shape.h"
#include "model/shapes/point_list_shape.h"
#include "model/shapes/polygon_shape.h"
#include "model/shapes/rect_shape.h"
#include "model/tiles/tiled_fill.h"
#include "styles/arrowheads/arrowheads.h"
#include "text/object/drawing_text.h"

#include <algorithm>
#include <cstring>
#include <iterator>

namespace
{

// Draws a house plan in layers, from the garden up to the dimensions, where later layers cover
// earlier ones. Most coordinates are those of the real house, and At and Box turn them into page
// units just before a shape is made; the site, the trees and the north arrow are given in page
// units directly. The walls, windows, doors and dimensions repeat the same coordinates in separate
// tables and calls, so moving an opening means changing each of them. Pen widths are in page units
// too and don't follow the scale.
constexpr SIZE kPage{297000, 210000};  // A4, lying
constexpr POINT kCorner{52500, 32000}; // of the house on the page
// A page unit is a thousandth of a millimetre, so a millimetre of the house, drawn 50 times
// smaller, takes 20 units. The house of 9600 by 6400 becomes 192000 by 128000 on the page.
constexpr int32_t kScale = 1000 / 50;

constexpr COLORVALUE kInk = Ink(0x2B3A44), kThinInk = Ink(0x6B7B86), kWall = Ink(0xF3EEE6),
                     kHatch = Ink(0x8A979F), kFurniture = Ink(0xFFFFFF), kWood = Ink(0xF5EBDB),
                     kPlank = Ink(0xE3D4BC), kTile = Ink(0xE4EFF2), kJoint = Ink(0xC2D8DE),
                     kLawn = Ink(0xE9F0DF), kLeaves = Ink(0xC4D8AE), kTwigs = Ink(0x7E9C68),
                     kStone = Ink(0xE6E1D8), kMeasure = Ink(0x3F7CA3), kTextile = Ink(0xDDE5EA),
                     kAccent = Ink(0xEFCDB9);

constexpr POINT At(int32_t x, int32_t y)
{
    return {kCorner.x + x * kScale, kCorner.y + y * kScale};
}
constexpr RECT Box(const RECT& house)
{
    const POINT first = At(house.left, house.top), last = At(house.right, house.bottom);
    return {first.x, first.y, last.x, last.y};
}

// The pieces meet at their edges and don't overlap. What they leave open is filled by kWindows,
// except for the stretch from 6000 to 7000 in the lower wall, which is the front door.
constexpr RECT kOuterWalls[] = {
    {0, 0, 900, 300},        {2100, 0, 3300, 300},     {4500, 0, 6800, 300},
    {8200, 0, 9600, 300},    {0, 300, 300, 2200},      {0, 3800, 300, 6100},
    {0, 6100, 1500, 6400},   {4100, 6100, 6000, 6400}, {7000, 6100, 9600, 6400},
    {9300, 300, 9600, 1200}, {9300, 2400, 9600, 4600}, {9300, 5300, 9600, 6100},
};
// The openings between these are for the inner doors: 4000 to 4900 in the first wall, 5950 to 6850
// in the one across, and 4400 to 5200 in the last.
constexpr RECT kInnerWalls[] = {
    {5600, 300, 5720, 4000},  {5600, 4900, 5720, 6100}, {5720, 3400, 5950, 3520},
    {6850, 3400, 9300, 3520}, {7180, 3520, 7300, 4400}, {7180, 5200, 7300, 6100},
};
constexpr RECT kWindows[] = {
    {900, 0, 2100, 300},      {3300, 0, 4500, 300},     {6800, 0, 8200, 300},
    {0, 2200, 300, 3800},     {9300, 1200, 9600, 2400}, {9300, 4600, 9600, 5300},
    {1500, 6100, 4100, 6400},
};

// The box and its corner radius are in millimetres of the house.
void AddBox(CSymbolList& list, const RECT& house, const COLORVALUE& color, int32_t corner = 0)
{
    Add(list, new CRectShape(Box(house), corner * kScale), Paint(color), Pen(kThinInk, 180));
}
void AddCircle(CSymbolList& list, POINT centre, int32_t radius, const COLORVALUE& color)
{
    Add(list, new CEllipseShape(BoxAbout(At(centre.x, centre.y), radius * kScale, radius * kScale)),
        Paint(color), Pen(kThinInk, 180));
}
void AddLine(CSymbolList& list, POINT from, POINT to, const CLineStyle& line)
{
    Add(list, new CLineShape(At(from.x, from.y), At(to.x, to.y)), kHollow, line);
}

// ---- outside ----

void AddTree(CSymbolList& list, POINT centre, int32_t radius)
{
    // Larger trees get more boughs: a radius of 13500 gives 15. Small ones get at least 7, as 4500
    // / 900 = 5 would look too coarse.
    const int32_t copies = std::max(7, radius / 900);
    // One point lies further in, at 0 degrees, and one on the full radius, half a step on. With 15
    // copies, 24 degrees apart, the outline goes in at 0, out at 12 and in again at 24.
    const Points bough{PointAt(centre, radius * 0.86, 0), PointAt(centre, radius, 180.0 / copies)};
    CSymbolList& tree = AddGroup(list, "Tree").children;
    Add(tree, new CPointListShape(bough, centre, uint32_t(copies), true), Paint(kLeaves),
        Pen(kTwigs, 250));
    Add(tree, new CPolygonShape(centre, PointAt(centre, radius * 0.55, 20), 12, 7, 0),
        Paint(kTwigs), kNoOutline);
}

void DrawGarden(CSymbolList& list)
{
    // Page units, as for the trees below. The terrace and the path go through AddBox and so are
    // measured from the house.
    constexpr RECT site{10000, 10000, 287000, 200000};
    Add(list, new CRectShape(site), Paint(kLawn), Pen(kInk, 500, 4, CAP_FLAT), "Lawn");
    CSymbolList& terrace = AddGroup(list, "Terrace").children;
    AddBox(terrace, {900, 6400, 4900, 7900}, kPlank);
    // The joints start one plank in and stop before 4900, since the outline of the box already
    // draws both edges.
    for (int32_t x = 1100; x < 4900; x += 200)
        AddLine(terrace, {x, 6400}, {x, 7900}, ThinPen(kWood));
    CSymbolList& path = AddGroup(list, "Path").children;
    // Four slabs of 380 with gaps of 100 between them, as wide as the front door and in line with
    // it. The last ends at 8300.
    for (int32_t y = 6480; y < 8300; y += 480)
        AddBox(path, {6000, y, 7000, y + 380}, kStone, 60);
    constexpr struct {
        POINT centre;
        int32_t radius;
    } trees[] = {{{25000, 35000}, 10500},  {{23500, 96000}, 8000},   {{27500, 179000}, 13500},
                 {{265500, 62000}, 15500}, {{272000, 101000}, 9000}, {{259500, 128000}, 6500},
                 {{160500, 176000}, 5500}, {{161000, 189000}, 4500}};
    for (const auto& [centre, radius] : trees)
        AddTree(list, centre, radius);
}

// ---- the house ----

// Thirty centimetres with their joints.
CTiledFill BathroomTiles()
{
    // With the gap of 4 percent below, 288 becomes 299.5, close to the 300 of a real tile and its
    // joint.
    constexpr int32_t kSide = 288 * kScale;
    // No list takes this group over, so a handle holds it.
    const CRefHandle<CGroupSymbol> tile(new CGroupSymbol);
    Add(tile->children, new CRectShape({0, 0, kSide, kSide}), Paint(kTile), kNoOutline);
    CTiledFill tiles;
    tiles.SetTile(tile);
    tiles.recolor = 0;
    tiles.layout = TILE_ROWS;
    tiles.placing.gapX = tiles.placing.gapY = 4; // percent
    tiles.backColor = kJoint;
    return tiles;
}

void DrawFloors(CSymbolList& list)
{
    // The floor runs under the walls, which a later layer draws over it, so it needs no exact edge
    // there.
    Add(list, new CRectShape(Box({0, 0, 9600, 6400})), Paint(kWood), kNoOutline, "Wood");
    for (int32_t y = 300; y < 6100; y += 200)
        AddLine(list, {300, y}, {9300, y}, ThinPen(kPlank));
    // The tiles come last because the planks are drawn across the whole width and have to be
    // covered here.
    Add(list, new CRectShape(Box({5720, 3520, 9300, 6400})), BathroomTiles(), kNoOutline, "Tiles");
}

// Lines that rise to the right, on all walls in step. They end before the outline.
void Hatch(CSymbolList& list, const RECT& wall)
{
    constexpr int32_t pitch = 1500, gap = 320;
    // The wall is already in page units. The strip is taken off the right and the bottom, where
    // the lines would otherwise run up to the edge.
    const RECT box{wall.left, wall.top, wall.right - gap, wall.bottom - gap};
    // On each line x + y is the same sum. Since the sums are multiples of the pitch counted from
    // the page's origin and not from the wall, the lines of neighbouring pieces continue each
    // other. The first sum is rounded down and may miss the box.
    for (int32_t sum = (box.left + box.top) / pitch * pitch; sum < box.right + box.bottom;
         sum += pitch) {
        // These are the x values at which the line enters and leaves the box. For the wall from
        // {52500, 32000} the sum 84000 gives 52500 and 52000, so nothing is drawn; 85500 gives
        // 52500 and 53500, a short line across the corner.
        const int32_t left = std::max(box.left, sum - box.bottom);
        const int32_t right = std::min(box.right, sum - box.top);
        if (left < right)
            Add(list, new CLineShape({left, sum - left}, {right, sum - right}), kHollow,
                ThinPen(kHatch));
    }
}

// Outlines first: what is filled over them joins the pieces.
void DrawWalls(CSymbolList& list)
{
    // Square caps and mitred joins keep the corners of the walls sharp.
    CStrokedLine outline = Pen(kInk, 1000, 0, CAP_SQUARE, JOIN_MITER);
    outline.options |= CStrokedLine::kLiesUnderFill;
    for (const RECT& wall : kOuterWalls)
        Add(list, new CRectShape(Box(wall)), Paint(kWall), outline);
    // A line of 1000 lies half inside and half outside its piece. This second pass covers the
    // halves that reach into a neighbour, such as those at y = 300 where the left wall meets the
    // upper one, and leaves 500 around the whole.
    for (const RECT& wall : kOuterWalls)
        Add(list, new CRectShape(Box(wall)), Paint(kWall), kNoOutline);
    // The hatching has to wait for the second pass, which would paint over it.
    CSymbolList& hatching = AddGroup(list, "Hatching").children;
    for (const RECT& wall : kOuterWalls)
        Hatch(hatching, Box(wall));
    for (const RECT& wall : kInnerWalls)
        Add(list, new CRectShape(Box(wall)), Paint(kInk), kNoOutline);
}

void DrawWindows(CSymbolList& list)
{
    constexpr int32_t sill = 25;
    for (const RECT& window : kWindows) {
        // The longer side tells which way the window runs. The sill then sticks out by 25 on the
        // two faces of the wall and not at the ends, where the window touches the wall.
        const bool isLying = window.right - window.left > window.bottom - window.top;
        const int32_t x = isLying ? 0 : sill, y = isLying ? sill : 0;
        AddBox(list, {window.left - x, window.top - y, window.right + x, window.bottom + y},
               kFurniture);
        // Two lines along the window, 120 and 180 deep in a wall of 300, leave equal strips on
        // both sides of the glass.
        for (const int32_t pane : {120, 180}) {
            const POINT first{window.left + (isLying ? 0 : pane),
                              window.top + (isLying ? pane : 0)};
            const POINT last{isLying ? window.right : first.x, isLying ? first.y : window.bottom};
            AddLine(list, first, last, Pen(kInk, 250));
        }
    }
}

// Directions in degrees: of the opened leaf, and of the closed one.
void AddDoor(CSymbolList& list, POINT hinge, int32_t width, double opened, double closed)
{
    const POINT centre = At(hinge.x, hinge.y);
    const int32_t length = width * kScale;
    const POINT leaf = PointAt(centre, length, opened), frame = PointAt(centre, length, closed);
    CSymbolList& door = AddGroup(list, "Door").children;
    // The arc is drawn counter-clockwise from its first point to its second, so the smaller angle
    // has to come first. A door opened at 90 and closed at 180 starts at the leaf; one opened at
    // 180 and closed at 90 starts at the frame. The wrong order would give the other three
    // quarters of the circle.
    const bool isTurnedBack = opened < closed;
    Add(door,
        new CEllipseShape(BoxAbout(centre, length, length), isTurnedBack ? leaf : frame,
                          isTurnedBack ? frame : leaf, ARC_OPEN),
        kHollow, Pen(kThinInk, 180, 2));
    Add(door, new CLineShape(centre, leaf), kHollow, Pen(kInk, 700, 0, CAP_FLAT));
}

void DrawDoors(CSymbolList& list)
{
    // The hinge is at one end of an opening and the width must be that of the opening: from x =
    // 7000 the closed leaf, at 180 degrees, reaches 6000. At 90 degrees a leaf points up the page,
    // here into the house.
    AddDoor(list, {7000, 6100}, 1000, 90, 180);
    AddDoor(list, {5600, 4900}, 900, 180, 90);
    AddDoor(list, {6850, 3400}, 900, 90, 180);
    AddDoor(list, {7300, 5200}, 800, 0, 90);
}

// ---- what stands in it ----

void DrawKitchen(CSymbolList& list)
{
    AddBox(list, {300, 300, 3300, 900}, kFurniture);
    AddBox(list, {300, 900, 900, 2000}, kFurniture);
    AddBox(list, {1150, 400, 1850, 800}, kTile, 80); // sink
    AddCircle(list, {1500, 600}, 40, kFurniture);
    AddBox(list, {2700, 300, 3300, 900}, kTextile); // fridge
    AddLine(list, {2700, 300}, {3300, 900}, Pen(kThinInk, 180));
    AddBox(list, {380, 1200, 820, 1800}, kTextile, 40); // hob
    // The first element names its type, and the compiler takes the type of the whole list from it.
    for (const POINT plate : {POINT{500, 1350}, {500, 1650}, {710, 1350}, {710, 1650}})
        AddCircle(list, plate, 80, kFurniture);
}

void DrawDiningTable(CSymbolList& list)
{
    // The chairs come before the table, which covers the 150 by which each reaches under it.
    for (const int32_t x : {1850, 2450, 3050}) {
        AddBox(list, {x - 210, 1750, x + 210, 2200}, kTextile, 100);
        AddBox(list, {x - 210, 2850, x + 210, 3300}, kTextile, 100);
    }
    AddBox(list, {1500, 2050, 3400, 3000}, kFurniture, 120);
}

void DrawSittingArea(CSymbolList& list)
{
    // The carpet is drawn first, as the sofa and the round table stand on it.
    Add(list, new CRectShape(Box({3800, 700, 5150, 3300}), 100 * kScale), Paint(kAccent),
        Pen(kFurniture, 300), "Carpet");
    AddBox(list, {4700, 800, 5600, 3200}, kFurniture, 160); // sofa
    // Three cushions, from 950 to 3050, leave 150 of the sofa at each end.
    for (int32_t y = 950; y < 3000; y += 700)
        AddBox(list, {4760, y, 5400, y + 700}, kTextile, 120);
    AddCircle(list, {4250, 2000}, 330, kFurniture);
}

void DrawPiano(CSymbolList& list)
{
    // Sixteen points make five curve segments. The first two form the bent side; the other three
    // are straight, because their controls lie on the line between their ends.
    const Points lid{At(600, 4300),  At(600, 3900),  At(1250, 3800), At(1500, 4200),
                     At(1750, 4600), At(1850, 4700), At(2100, 4750), At(2100, 4950),
                     At(2100, 5200), At(2100, 5400), At(1600, 5400), At(1100, 5400),
                     At(600, 5400),  At(600, 5000),  At(600, 4700),  At(600, 4300)};
    Add(list, new CPolyCurveShape(CURVE_BEZIER, lid, true), Paint(kInk), kNoOutline);
    AddBox(list, {2100, 4750, 2250, 5400}, kFurniture); // keys
    // Nine lines divide the 650 of the keyboard into ten keys of 65.
    for (int32_t y = 4815; y < 5400; y += 65)
        AddLine(list, {2100, y}, {2250, y}, Pen(kInk, 180));
    AddCircle(list, {2550, 5070}, 190, kTextile);
}

void DrawBedroom(CSymbolList& list)
{
    AddBox(list, {5720, 300, 6320, 2300}, kFurniture); // wardrobe
    for (int32_t y = 450; y < 2300; y += 170)
        AddLine(list, {5800, y}, {6240, y + 60}, Pen(kThinInk, 180));
    // The order builds the bed up: the frame, the blanket over its left part, then two pillows on
    // what is left, each 80 from the middle at y = 1800.
    AddBox(list, {7250, 900, 9300, 2700}, kFurniture, 60); // bed
    AddBox(list, {7250, 900, 8500, 2700}, kTextile, 60);
    AddBox(list, {8650, 1000, 9150, 1720}, kFurniture, 120);
    AddBox(list, {8650, 1880, 9150, 2600}, kFurniture, 120);
    // The two bedside tables are centred on these heights, which leaves 80 between each and the
    // bed.
    for (const int32_t y : {620, 2980}) {
        AddBox(list, {8850, y - 200, 9300, y + 200}, kFurniture);
        AddCircle(list, {9080, y}, 120, kAccent);
    }
}

void DrawBathroom(CSymbolList& list)
{
    AddBox(list, {7500, 3520, 9300, 4280}, kFurniture); // tub
    AddBox(list, {7580, 3600, 9220, 4200}, kTile, 280);
    AddCircle(list, {7820, 3900}, 35, kFurniture);
    AddBox(list, {7450, 5620, 8150, 6100}, kFurniture, 60); // basin
    Add(list, new CEllipseShape(Box({7560, 5690, 8040, 6010})), Paint(kTile), Pen(kThinInk, 180));
    AddBox(list, {9120, 5460, 9300, 5960}, kFurniture, 40); // toilet
    // The bowl comes after the cistern and overlaps it by 20, so no gap shows between them.
    Add(list, new CEllipseShape(Box({8560, 5520, 9140, 5900})), Paint(kFurniture),
        Pen(kThinInk, 180));
}

void DrawFurniture(CSymbolList& list)
{
    // The order of the table sets both the stacking and the numbers, from 1 for the kitchen to 6
    // for the bathroom. A new entry in the middle would shift the numbers after it.
    constexpr struct {
        const char* name;
        void (*draw)(CSymbolList& list);
    } groups[] = {{"Kitchen", DrawKitchen},          {"Dining table", DrawDiningTable},
                  {"Sitting area", DrawSittingArea}, {"Piano", DrawPiano},
                  {"Bedroom", DrawBedroom},          {"Bathroom", DrawBathroom}};
    int number = 0;
    for (const auto& [name, draw] : groups) {
        CGroupSymbol& group = AddGroup(list, name);
        SetNumber(group, ++number);
        draw(group.children);
    }
}

// ---- dimensions ----

CTextObject* MakeWords(const char* words = "")
{
    FONTREC font;
    font.height = 4000;
    std::strncpy(font.face, "Liberation Sans", sizeof font.face - 1);
    // The caller takes the new object over; both callers hand it straight to the text of a label.
    auto* const text = new CDrawingText;
    text->format.styles.font = StyleCopy(&font);
    text->format.styles.fill = Paint(kMeasure).Clone();
    text->format.styles.line = kNoOutline.Clone();
    text->SetText(words);
    return text;
}

// From one point to the next, in metres of the house. The line runs through a third point.
void AddDimension(CSymbolList& list, ANNOTATIONKIND kind, POINT from, POINT to, POINT through)
{
    const CRefHandle<CDimensionText> text(new CDimensionText(MakeWords()));
    // Turns page units into metres of the house: 1000 millimetres of 20 units each. An opening of
    // 900 measures 18000 units, and 18000 / 20000 is 0.9.
    text->style.numerator = 1;
    text->style.denominator = 1000 * kScale;
    text->style.abbreviation = 'm';
    text->style.flags = DIMSTYLE_LENGTH;

    const CStrokedLine line = Pen(kMeasure, 180);
    const CArrowheads arrows(2, 2);
    auto* const dimension = new CDimensionSymbol(kind, At(from.x, from.y), At(to.x, to.y));
    list.AddTail(dimension);
    dimension->gap = 3000;
    dimension->extension = 1500;
    dimension->SetLineStyle(&line, 0);
    dimension->SetLineEndStyle(&arrows, 0);
    dimension->SetAnchor(At(through.x, through.y));
    // The value is measured from the symbol itself, so the label agrees with what is drawn. It is
    // set before the text becomes the label.
    text->SetValue(dimension->Measure());
    dimension->SetLabel(text);
    dimension->SetOrientation(LABEL_UPRIGHT);
    dimension->SetHorizontalMode(LABEL_CENTRED);
    dimension->SetVerticalMode(LABEL_ABOVE);
}

void AddCallout(CSymbolList& list, const char* words, POINT target, POINT end)
{
    const CStrokedLine line = Pen(kMeasure, 180);
    // Just one end has a head, the one at the target, unlike the dimensions, which have two.
    const CArrowheads arrow(2, 0);
    auto* const callout = new CCalloutSymbol(At(target.x, target.y), At(end.x, end.y), 3);
    list.AddTail(callout);
    callout->ChangeProperties().SetText(PROPID_NAME, words);
    callout->hasBar = true;
    callout->SetLineStyle(&line, 0);
    callout->SetLineEndStyle(&arrow, 0);
    callout->SetLabel(MakeRef<CLabelText>(MakeWords(words)));
    callout->SetVerticalMode(LABEL_ON_LINE);
}

void DrawDimensions(CSymbolList& list)
{
    // In millimetres of the house, so the chains run 13000 units outside the walls.
    constexpr int32_t distance = 650;
    // These are the edges of the openings in the upper wall, and those below are of the left wall.
    // They have to be changed along with kOuterWalls.
    constexpr int32_t across[] = {0, 900, 2100, 3300, 4500, 6800, 8200, 9600};
    constexpr int32_t down[] = {0, 2200, 3800, 6400};
    CSymbolList& top = AddGroup(list, "Across").children;
    // Each dimension goes from the previous edge to this one, so eight edges give seven. The same
    // distance for each puts them on one straight line.
    for (size_t i = 1; i < std::size(across); ++i) {
        AddDimension(top, ANNOTATION_HORIZONTAL, {across[i - 1], 0}, {across[i], 0},
                     {across[i], -distance});
    }
    CSymbolList& left = AddGroup(list, "Down").children;
    for (size_t i = 1; i < std::size(down); ++i) {
        AddDimension(left, ANNOTATION_VERTICAL, {0, down[i - 1]}, {0, down[i]},
                     {-distance, down[i]});
    }
    AddCallout(list, "Piano", {1500, 4700}, {2700, 4200});
    AddCallout(list, "Terrace", {1500, 7200}, {700, 7600});
}

// Three metres, and where north is.
void DrawScaleAndNorth(CSymbolList& list)
{
    CSymbolList& scale = AddGroup(list, "Scale").children;
    // House coordinates again, so the bar follows the scale: each metre is 20000 units, or 20
    // millimetres on paper.
    constexpr int32_t left = 7300, top = 7700, metre = 1000;
    for (int i = 0; i < 3; ++i) {
        const RECT box{left + i * metre, top, left + (i + 1) * metre, top + 110};
        Add(scale, new CRectShape(Box(box)), Paint(i % 2 ? kFurniture : kInk), Pen(kInk, 250));
    }
    constexpr POINT centre{272000, 177000};
    CSymbolList& north = AddGroup(list, "North").children;
    Add(north, new CEllipseShape(BoxAbout(centre, 7000, 7000)), Paint(kFurniture), Pen(kInk, 350));
    // The two halves of the needle share the edge from the tip, which sticks out of the circle by
    // 2500, to the notch 3500 below the centre. Their feet are on the circle, at 232 degrees for
    // the dark left half and 308 for the light right one.
    for (const int side : {-1, 1}) {
        const Points half{PointAt(centre, 9500, 90), PointAt(centre, 7000, 270 + side * 38),
                          PointAt(centre, 3500, 270)};
        Add(north, new CPolyCurveShape(CURVE_PLAIN, half, true),
            Paint(side < 0 ? kInk : kFurniture), Pen(kInk, 250));
    }
}

} // namespace

void DrawPlanSample(CPageContainer& pages)
{
    CPage& page = AddPage(pages, "Ground floor", kPage, GreWhite);
    // The order matters: floors and furniture may touch or run under the walls because the walls
    // are drawn after them, and the windows come later still, so that their sills lie over the
    // wall's outline.
    DrawGarden(AddLayer(page, "Garden"));
    DrawFloors(AddLayer(page, "Floors"));
    DrawFurniture(AddLayer(page, "Furniture"));
    DrawWalls(AddLayer(page, "Walls"));
    CSymbolList& openings = AddLayer(page, "Windows and doors");
    DrawWindows(openings);
    DrawDoors(openings);
    CSymbolList& measures = AddLayer(page, "Dimensions");
    DrawDimensions(measures);
    DrawScaleAndNorth(measures);
}
