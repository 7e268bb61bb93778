// A page with 3D scenes: a column for each solid, a row for each way to show it, and at last a row
// of lights and materials.
#include "sample_parts.h"

#include "model/paths/poly_curve_shape.h"
#include "model/symbols/text_symbol.h"
#include "scene3d/geometry/line_geometry.h"
#include "scene3d/geometry/primitive_solids.h"
#include "scene3d/model/group_node.h"
#include "scene3d/model/symbol_solids.h"
#include "scene3d/symbol/scene_symbol.h"
#include "text/object/drawing_text.h"

#include <cstring>
#include <numbers>

namespace
{

// US Letter is 279.4 by 215.9 mm, so one unit here is a thousandth of a millimetre, and the other
// lengths follow from that: kSize is 17 mm.
constexpr SIZE kPage{279400, 215900}; // US Letter, lying
// The eighth column starts at 24000 + 7 * 33000 = 255000 and the seventh row at 24000 + 6 * 28000
// = 192000. One more of either would land beyond the page.
constexpr int32_t kSize = 17000, kFirst = 24000, kStep = 33000, kRowStep = 28000;
constexpr COLORVALUE kPaper = Ink(0xF4EFE6), kInk = Ink(0x26374A);
// DrawScenesSample indexes this by column without wrapping round, so a ninth solid needs a ninth
// colour.
constexpr COLORVALUE kColors[] = {Ink(0xE76F51), Ink(0xE9C46A), Ink(0x8AB17D), Ink(0x2A9D8F),
                                  Ink(0x4A7FA5), Ink(0x7D6B91), Ink(0xC8553D), Ink(0x588B8B)};

using Shape = CRefHandle<CS3dShapeBase>;

Shape MakeSolid(uint32_t kind, double size)
{
    const Shape shape(new CS3dSolidShape(kind));
    // The size goes into the shape's matrix, the same one that AddScene turns later.
    S3dMatScale(shape->matrix, size, size, size, true);
    return shape;
}

// A tower on a plate.
Shape MakeTower(double size)
{
    const CRefHandle<CS3dGroupNode> group(new CS3dGroupNode);
    // Sizes and heights are shares of the whole; width serves for x and z alike. Taken as one unit
    // high about its middle, the cylinder reaches up to -0.12 + 0.3 = 0.18, just where the cone
    // begins: 0.38 - 0.2.
    const struct {
        uint32_t kind;
        double width, height, y;
    } parts[] = {{S3DKIND_CUBE_SHAPE, 1, 0.15, -0.5},
                 {S3DKIND_CYLINDER_SHAPE, 0.6, 0.6, -0.12},
                 {S3DKIND_CONE_SHAPE, 0.8, 0.4, 0.38}};
    for (const auto& part : parts) {
        const Shape shape(new CS3dSolidShape(part.kind));
        S3dMatScale(shape->matrix, part.width * size, part.height * size, part.width * size, true);
        // Element 10 is the shift along y. It is written after the scaling of the same matrix
        // because it is a share of the tower's size, not of the part's own height: the cone moves
        // up by 0.38 * 17000 = 6460.
        shape->matrix.m[10] = part.y * size;
        shape->SetDetail(kSize / 10);
        group->AddChild(shape.Get());
    }
    return group;
}

Shape MakeLetters(const char* letters)
{
    FONTREC font;
    font.height = kSize;
    font.weight = 700;
    std::strncpy(font.face, "Liberation Serif", sizeof font.face - 1);
    // The raw pointer serves to set font and letters. Nothing here deletes it: the symbol made
    // round it on the next line takes it over.
    auto* const text = new CDrawingText;
    const CSymbolRef symbol = MakeRef<CTextSymbol>(text);
    text->SetFontRecord(&font);
    text->SetText(letters);
    const CRefHandle<CS3dSymbolExtrusion> solid(new CS3dSymbolExtrusion);
    solid->SetSymbol(symbol.Get());
    solid->SetForm({.depth = kSize / 4});
    return solid;
}

// Half of the cut through it, with the axis on the left.
Shape MakeVase()
{
    // Bezier points come as one start and then three for each curve: 28 = 1 + 9 * 3, so add or
    // remove them in threes. The path runs down the outside from the axis and back along the
    // inside, ending on the axis again. The distance between the two ways is the thickness of the
    // wall, 8500 - 7700 = 800 at the belly.
    const Points half{{0, 20000},    {1700, 20000}, {3400, 20000}, {5000, 20000}, {7000, 18000},
                      {8500, 15000}, {8500, 12000}, {8500, 8000},  {3000, 7500},  {3000, 4000},
                      {3000, 2000},  {4500, 1000},  {5500, 0},     {5200, 0},     {5000, 0},
                      {4700, 0},     {3900, 1000},  {2300, 2200},  {2300, 4000},  {2300, 7500},
                      {7700, 8500},  {7700, 12000}, {7700, 15000}, {6500, 17500}, {4600, 19200},
                      {3000, 19200}, {1500, 19200}, {0, 19200}};
    const CRefHandle<CS3dSymbolRevolution> solid(new CS3dSymbolRevolution);
    solid->SetSymbol(new CShapeSymbol(new CPolyCurveShape(CURVE_BEZIER, half, false)));
    return solid;
}

// Three times round a pillar with so many corners.
Shape MakeRibbon(double size, int corners, uint16_t dashStyle)
{
    std::vector<VEC3F> way;
    // The end is included, so that the third turn closes: with 4 corners there are 13 points, the
    // last at an angle of 6 pi and at the top, size / 2. The number of corners must be at least 1,
    // since it is a divisor.
    for (int i = 0; i <= corners * 3; ++i) {
        const double angle = i * 2 * std::numbers::pi / corners;
        way.push_back(S3dVecSet(size / 2 * std::cos(angle), size * i / (corners * 3) - size / 2,
                                size / 2 * std::sin(angle)));
    }
    auto* const line = new CS3dLineGeometry;
    line->SetPoints(way, {0, 1, 0});
    line->SetForm({.dashStyle = dashStyle, .width = size / 8, .dashUnit = size / 20});
    const CRefHandle<CS3dLineShape> shape(new CS3dLineShape);
    shape->SetGeometry(line);
    return shape;
}

struct VIEW {
    POINT place;
    uint32_t mode;
    COLORVALUE color;
    int32_t perspective = 0;
    // 36 degrees. The default suits callers that don't vary the turn.
    double turn = std::numbers::pi / 5; // to the side
};

// Turns the root's own matrix in place, so a solid passed in twice would be turned twice; callers
// make a new one for each scene. The symbol is returned for changes that must come after the
// styles set here.
CSceneSymbolEx* AddScene(CSymbolList& list, const Shape& root, const S3DLIGHTS& lights,
                         const VIEW& view)
{
    // Turns about different axes can't be swapped: first to the side about y, then the tilt about
    // x by 180 / 7, about 26 degrees.
    S3dMatRotateAboutAxis(root->matrix, {}, {0, 1, 0}, view.turn);
    S3dMatRotateAboutAxis(root->matrix, {}, {1, 0, 0}, std::numbers::pi / 7);
    const CRefHandle<CSceneContentEx> content(new CSceneContentEx);
    content->view.SetRoot(root.Get());
    for (const CRefHandle<CS3dDirectionalLight>& light : lights)
        content->view.AddLight(light.Get());
    // The material is looked up now, so a root that is to have its own must get it before this
    // call.
    if (!root->GetMaterial()) content->SetUseAppearance(true, true);

    auto* const symbol = new CSceneSymbolEx(content.Get());
    const CSolidFill fill(view.color);
    const CSolidLine line = ThinPen(kInk);
    const bool hasLines = view.mode == SCENE_BOXES || view.mode == SCENE_WIREFRAME;
    // The cast gives both branches the common base type that the conditional operator needs.
    Add(list, symbol, fill, hasLines ? static_cast<const CLineStyle&>(line) : kNoOutline, "Scene");
    symbol->SetRenderMode(view.mode, false);
    symbol->SetPerspective(view.perspective, true);
    // This relies on the numeric order of the SCENE_ values: Gouraud and whatever is numbered
    // above it get this quality.
    if (view.mode >= SCENE_GOURAUD) symbol->SetQuality(0, false); // the finest
    symbol->MoveTo(view.place);
    return symbol;
}

// Makes new lights at each call, so no two scenes share them. The sun keeps its default light; the
// sky gets a dim blue one from the other side.
S3DLIGHTS MakeDaylight()
{
    const CRefHandle<CS3dSceneLight> sun(new CS3dSceneLight), sky(new CS3dSceneLight);
    sun->SetPlace(-60, 80, 100);
    sky->SetPlace(100, 60, 30);
    sky->SetLight(Ink(0x506070), 100);
    return {sun, sky};
}

// The same ball in the light of each kind, then what isn't lit, and lines.
void AddLightsAndMaterials(CSymbolList& list, int32_t y)
{
    const CRefHandle<CS3dPositionalLight> lamp(new CS3dPositionalLight);
    const CRefHandle<CS3dPointLight> candle(new CS3dPointLight);
    const CRefHandle<CS3dSpotLight> spot(new CS3dSpotLight);
    // The balls stay at the origin, 17000 * sqrt(3), about 29400, from here. The candle's range of
    // 23800 ends before that point, while the spot's 153000 goes far beyond it. The spot's
    // direction is this vector reversed, so it aims at the middle of the ball.
    constexpr VEC3F above{-kSize, kSize, kSize};
    lamp->SetVector(above);
    candle->SetVector(above);
    candle->SetRange(1.4 * kSize);
    spot->SetVector(above);
    spot->SetRange(9 * kSize);
    spot->SetDirection(S3dVecScale(-1, above));
    spot->SetConeAngle(0.15);
    const CRefHandle<CS3dDirectionalLight> lights[] = {MakeRef<CS3dDirectionalLight>(), lamp,
                                                       candle, spot};
    VIEW view{{kFirst, y}, SCENE_PIXELS, kColors[0]};
    // The view is captured by reference: each call moves the place one column on, and the change
    // of mode further down holds for the calls after it.
    const auto add = [&](const Shape& root, const S3DLIGHTS& with) {
        CSceneSymbolEx* const symbol = AddScene(list, root, with, view);
        view.place.x += kStep;
        return symbol;
    };
    for (const auto& light : lights)
        add(MakeSolid(S3DKIND_SPHERE_SHAPE, kSize), {light});

    view.mode = SCENE_FLAT;
    const Shape plain = MakeSolid(S3DKIND_CUBE_SHAPE, kSize), outlined = MakeTower(kSize);
    const CRefHandle<CS3dColorMaterial> paint(new CS3dColorMaterial);
    paint->base = {0x2A, 0x9D, 0x8F, 0};
    plain->SetMaterial(paint.Get());
    // Without lights, to show a material that needs none.
    add(plain, {});
    outlined->SetMaterial(new CS3dDefaultMaterial); // the symbol's own fill and line
    const CSolidLine line = ThinPen(kInk);
    // The pen is set afterwards because AddScene gives a scene in this mode no outline.
    add(outlined, {})->SetLineStyle(&line, 0);
    // Forty corners to a turn look round, four make a square coil.
    add(MakeRibbon(kSize, 40, 0), MakeDaylight());
    add(MakeRibbon(kSize, 4, 5), MakeDaylight());
}

} // namespace

void DrawScenesSample(CPageContainer& pages)
{
    constexpr uint32_t kinds[] = {S3DKIND_CUBE_SHAPE, S3DKIND_PYRAMID_SHAPE, S3DKIND_CONE_SHAPE,
                                  S3DKIND_CYLINDER_SHAPE, S3DKIND_SPHERE_SHAPE};
    constexpr uint32_t modes[] = {SCENE_BOXES, SCENE_WIREFRAME, SCENE_OWN_FILL,
                                  SCENE_FLAT,  SCENE_GOURAUD,   SCENE_PIXELS};
    CSymbolList& list = AddLayer(AddPage(pages, "Scenes", kPage, kPaper), "Scenes");
    for (size_t row = 0; row < std::size(modes); ++row) {
        // New solids for each row, because AddScene changes their matrices.
        std::vector<Shape> solids;
        for (const uint32_t kind : kinds)
            solids.push_back(MakeSolid(kind, kSize));
        // These become columns 5 to 7, after the plain kinds. The test for the extra turn below
        // depends on that order.
        solids.insert(solids.end(), {MakeTower(kSize), MakeLetters("Ag"), MakeVase()});
        for (size_t column = 0; column < solids.size(); ++column) {
            // Odd columns get a perspective of 40, even ones none.
            VIEW view{{kFirst + int32_t(column) * kStep, kFirst + int32_t(row) * kRowStep},
                      modes[row],
                      kColors[column],
                      int32_t(column % 2) * 40};
            // The last three solids turn by 18 degrees from row to row: 36 in the first, 0 in the
            // third, -54 in the sixth.
            if (column >= std::size(kinds)) view.turn -= double(row) * std::numbers::pi / 10;
            AddScene(list, solids[column], MakeDaylight(), view);
        }
    }
    AddLightsAndMaterials(list, kFirst + int32_t(std::size(modes)) * kRowStep);
}
