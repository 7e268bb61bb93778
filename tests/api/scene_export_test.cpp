// Symbols that travel from a host that can't draw scenes to the library, and back.
#include "api/drawing_fixture.h"
#include "engine/dc_render_context.h"
#include "model/exchange/symbol_exchange.h"
#include "model/paths/compound_shape.h"
#include "platform/canvas.h"
#include "scene3d/geometry/primitive_solids.h"
#include "scene3d/model/group_node.h"
#include "scene3d/model/symbol_solids.h"
#include "scene3d/symbol/scene_symbol.h"
#include "storage/damage.h"
#include "storage/memory_block.h"

namespace
{

// Builds scene symbols from solids and turns lists of symbols into pixels, so that a test can
// compare what a list shows before and after its conversion. NewRing and NewFloor make the shapes
// that are harder to convert, and NewScene gives each shape the same turn, light, fill and mode.
class ConvertedScenes : public HostDrawing
{
protected:
    static CSceneSymbolEx* NewScene(uint32_t solid, POINT place)
    {
        auto* const shape = new CS3dSolidShape(solid);
        S3dMatScale(shape->matrix, 18, 18, 18, true);
        return NewScene(shape, place);
    }

    // The turn is added to the matrix that the shape comes with, so a shape has to be scaled or
    // turned before it is passed in. Turned by 0.7, a cube shows more than one of its sides, and
    // wrong depth or shading would change the picture.
    static CSceneSymbolEx* NewScene(CS3dShapeBase* shape, POINT place)
    {
        const CRefHandle<CSceneContentEx> content(new CSceneContentEx);
        S3dMatRotateY(shape->matrix, 0.7);
        content->view.SetRoot(shape);
        content->view.AddLight(new CS3dSceneLight);
        content->SetUseAppearance(true, true);
        auto* const symbol = new CSceneSymbolEx(content.Get());
        const CSolidFill red(GreRed);
        symbol->SetFillStyle(&red, 0);
        symbol->SetRenderMode(SCENE_FLAT, false);
        symbol->MoveTo(place);
        return symbol;
    }

    // Drawn out into depth.
    static CS3dShapeBase* NewRing()
    {
        // Both ellipses are centred on (10, 10), with radii of 10 and 5, so the band between them
        // is 5 wide all round.
        auto* const ring = new CCompoundShape;
        ring->members.AddTail(new CShapeSymbol(new CEllipseShape({0, 0, 20, 20})));
        ring->members.AddTail(new CShapeSymbol(new CEllipseShape({5, 5, 15, 15})));
        auto* const solid = new CS3dSymbolExtrusion;
        solid->SetSymbol(new CShapeSymbol(ring));
        solid->SetForm({.depth = 6});
        return solid;
    }

    // Boards that go on under the eye: the nearest ones are wider than all the rest.
    static CS3dShapeBase* NewFloor()
    {
        constexpr double width = 40, board = 1;
        auto* const floor = new CS3dGroupNode;
        for (int i = -2; i < 8; ++i) {
            auto* const shape = new CS3dSolidShape(S3DKIND_CUBE_SHAPE);
            S3dMatScale(shape->matrix, width, 0.01, board, true);
            shape->matrix.m[10] = -0.8;
            // Each board is 1 deep and lies 1 from the last: i = -2 gives 42 and i = 7 gives 33,
            // so the ten boards meet without gaps. The offsets are written after the scaling,
            // which would otherwise act on them too.
            shape->matrix.m[11] = width - i * board;
            floor->AddChild(shape);
        }
        S3dMatRotateY(floor->matrix, -0.7); // which NewScene takes back
        return floor;
    }

    // Draws the list on a fresh canvas and reads it row by row: of the 2400 entries, number 61 is
    // the pixel at x = 1, y = 1. Two lists that look the same give equal vectors.
    static std::vector<COLORREF> PictureOf(CSymbolList& list)
    {
        const Canvas canvas(60, 40);
        CDCRenderContext context(canvas.dc);
        list.Draw(context, 0);
        std::vector<COLORREF> pixels;
        for (int i = 0; i < canvas.width * canvas.height; ++i)
            pixels.push_back(GetPixel(canvas.dc, i % canvas.width, i / canvas.width));
        return pixels;
    }
};

// The list goes through a memory block to the converter and from the new block into a second list.
// Scenes that stand in the list itself have to become other symbols with the same look, while one
// inside a group stays a scene.
TEST_F(ConvertedScenes, LookTheSameInTheirPlaces)
{
    CSymbolList list, flat;
    auto* const group = new CGroupSymbol;
    group->children.AddTail(NewScene(S3DKIND_CUBE_SHAPE, {50, 30}));
    list.AddTail(new CShapeSymbol(new CRectShape({0, 0, 12, 12})));
    list.AddTail(NewScene(S3DKIND_CUBE_SHAPE, {12, 12}));
    list.AddTail(NewScene(S3DKIND_SPHERE_SHAPE, {40, 12}));
    const CSolidFill blue(GreBlue);
    CSceneSymbolEx* const ring = NewScene(NewRing(), {14, 28});
    CSceneSymbolEx* const lined = NewScene(NewRing(), {36, 28});
    // The two rings differ in perspective, fill, line and mode, so each of these has to come
    // through the conversion.
    ring->SetPerspective(80, false);
    lined->SetFillStyle(&blue, 0);
    lined->SetLineStyle(GreBlackHairline, 0);
    lined->SetRenderMode(SCENE_OWN_FILL, false);
    // As fine as the size asks for that it is drawn in.
    auto* const ball = new CS3dSolidShape(S3DKIND_SPHERE_SHAPE);
    S3dMatScale(ball->matrix, 180000, 180000, 180000, true);
    CSceneSymbolEx* const small = NewScene(ball, {50, 12});
    // 180000 * 0.0001 is 18, the scale of the other solids. Facets chosen by the size of the model
    // instead of the size on the page would be far too many. Scaling about the place that the
    // symbol was moved to keeps that point fixed.
    small->Scale({50, 12}, 0.0001, 0.0001);
    list.AddTail(small);
    list.AddTail(ring);
    list.AddTail(lined);
    CSceneSymbolEx* const floor = NewScene(NewFloor(), {30, 20});
    floor->SetPerspective(100, false);
    floor->Scale({30, 20}, 0.1, 0.1);
    list.AddTail(floor);
    // Added last, since the check at the end takes the tail of the converted list for this group.
    list.AddTail(group);
    list.GetHead()->symbol->ChangeProperties().SetTextByName("made by", "a host");

    const MemoryBlock scenes(SymListToGlobal(list, 0, 0));
    const std::string before = scenes.GetBytes();
    const MemoryBlock converted(ReadAndConvert3DScene(scenes.block));
    // The converter must only read the block it is given, which still belongs to the caller.
    EXPECT_EQ(scenes.GetBytes(), before);
    ASSERT_TRUE(SymListFromGlobal(flat, converted.block));
    EXPECT_EQ(PictureOf(flat), PictureOf(list));

    std::string value;
    EXPECT_TRUE(flat.GetHead()->symbol->GetProperties().GetTextByName("made by", value));
    EXPECT_EQ(value, "a host");
    // Eight symbols went in. More than ten can only come out if scenes fall apart into several
    // symbols each.
    ASSERT_GT(flat.GetCount(), 10u);
    for (const CSymbol& symbol : flat)
        EXPECT_NE(symbol.GetType(), SYMTYPE_SCENE3D);
    // The cast to a reference throws if the last symbol is no group, so it also checks that the
    // group kept its kind and its place at the end.
    const auto& last = dynamic_cast<const CGroupSymbol&>(*flat.GetTail()->symbol);
    EXPECT_EQ(last.children.GetHead()->symbol->GetType(), SYMTYPE_SCENE3D) << "inside a group";
}

// The sanitizer finds what would stay.
TEST_F(ConvertedScenes, LeaveNothingOfWhatIsAttachedToEachOther)
{
    CSymbolList list;
    CSymbol *const one = new CGroupSymbol, *const other = new CGroupSymbol;
    for (CSymbol* const symbol : {one, other})
        list.AddTail(symbol);
    // Each symbol now refers to the other, a ring that has to survive the conversion and still be
    // taken apart when the lists are emptied.
    one->AddAttached(other);
    other->AddAttached(one);
    // The inner block is a temporary that lasts to the end of this statement, long enough for the
    // converter to read it.
    const MemoryBlock converted(
        ReadAndConvert3DScene(MemoryBlock(SymListToGlobal(list, 0, 0)).block));
    // Emptied before it is read into again, so that the head and its attached count come from the
    // converted block alone.
    list.RemoveAll(true);
    ASSERT_TRUE(SymListFromGlobal(list, converted.block));
    EXPECT_EQ(list.GetHead()->symbol->GetAttachedCount(), 1u);
    list.RemoveAll(true);
}

// Spoils the bytes of a good scene in 300 ways and converts each result. The fixed seed makes
// every run damage the same bytes, so a failure can be repeated.
TEST_F(ConvertedScenes, DoNoHarmWhenDamaged)
{
    CSymbolList list;
    list.AddTail(NewScene(S3DKIND_CONE_SHAPE, {12, 12}));
    std::string bytes = MemoryBlock(SymListToGlobal(list, 0, 0)).GetBytes();
    // Cuts off the zeros at the end, so that the damage falls on the bytes before them. Were there
    // nothing but zeros, npos + 1 would wrap to 0 and leave an empty string.
    bytes.resize(bytes.find_last_not_of('\0') + 1);
    std::minstd_rand random(5);
    int converted = 0;
    for (int round = 0; round < 300; ++round) {
        // Starts from the good bytes each time, so the damage of one round doesn't add to that of
        // the next.
        std::string damaged = bytes;
        Damage(damaged, random);
        const MemoryBlock block(ReadAndConvert3DScene(MemoryBlock(damaged).block));
        converted += block.block != nullptr;
    }
    // A null block is a valid answer to damage, but a converter that refused nearly everything
    // would prove little, so more than a third of the rounds must give a result.
    EXPECT_GT(converted, 100);
}

} // namespace
