// A page of pictures upright, turned and partly clear, a metafile, blends, and arrowheads that are
// symbols; and one of tiles.
#include "sample_parts.h"

#include "model/arrowheads/custom_arrowheads.h"
#include "model/blends/blend_symbol.h"
#include "model/contents/metafile_picture.h"
#include "model/paths/poly_curve_shape.h"
#include "model/shapes/ellipse_shape.h"
#include "model/shapes/polygon_shape.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/embedded_symbol.h"
#include "model/symbols/picture_symbol.h"
#include "model/tiles/tiled_fill.h"

#include <cmath>

namespace
{

// Coordinates count thousandths of a millimetre: 279400 by 215900 is a US Letter page of 279.4 by
// 215.9 mm on its side.
constexpr SIZE kPage{279400, 215900};
constexpr COLORVALUE kPaper = Ink(0xF4EFE6), kInk = Ink(0x26374A), kSea = Ink(0x2A9D8F),
                     kCoral = Ink(0xE76F51), kSand = Ink(0xE9C46A);

// A moon over the sea, as a photograph would hold it.
CRaster MakeNight()
{
    constexpr int32_t width = 240, height = 160, horizon = 100;
    CRaster image = RasterMake(width, height, 24);
    for (POINT at{0, 0}; at.y < height; ++at.y) {
        for (at.x = 0; at.x < width; ++at.x) {
            // Signed distance to the rim of a disc of radius 22 about (165, 45): -22 at its
            // centre, 0 on the rim, positive outside. The sign later tells moon from sky, and the
            // size drives the glow.
            const double moon = std::hypot(at.x - 165, at.y - 45) - 22;
            const bool isSea = at.y >= horizon;
            // The square of the row makes the phase run faster further down, so the ripples change
            // from row to row. The result stays within -14 and 14.
            const double wave = isSea ? std::sin(at.x * 0.35 + at.y * at.y * 0.02) * 14 : 0;
            // The halo starts at 120 on the rim and falls to about 44 at 45 pixels from it; max
            // keeps it from growing inside the disc. The reflection widens downwards, from 19
            // pixels either side of column 165 in row 100 to 78 in row 159.
            const double glow = std::exp(-std::max(moon, 0.0) / 45) * 120 +
                                (isSea && std::abs(at.x - 165) < at.y - 80 ? 60 + wave * 4 : 0);
            const auto level = [&](double base) {
                // Moon pixels leave out the glow and stay near white: in row 45 a red base of 35
                // gives 245 and a blue one of 100 gives 237. The clamp comes before the cast
                // because a double outside 0 to 255 has no defined value as uint8_t, and bright
                // water can pass 255.
                return uint8_t(std::clamp(moon < 0 && !isSea ? 250 - base / 8 : base + glow + wave,
                                          0.0, 255.0));
            };
            RasterSetPixel(image, at,
                           ColorRGB(level(isSea ? 18 : 24 + at.y / 4),
                                    level(isSea ? 40 : 34 + at.y / 3),
                                    level(isSea ? 70 : 78 + at.y / 2)));
        }
    }
    return image;
}

void DrawPictures(CSymbolList& list)
{
    const CRaster night = MakeNight();
    // The box names the last column and row themselves, 239 and 159, not the ones behind them.
    const PIXELBOX whole{0, 0, night.width - 1, night.height - 1};
    const CPictureHandleRef shared(new CPictureHandle(night));
    // 72000 by 48000 has the 3:2 shape of the 240 by 160 raster, 300 units to a pixel, so nothing
    // is stretched.
    const RECT box{12700, 12700, 84700, 60700};
    list.AddTail(new CPictureSymbol(shared.Get(), whole, box));

    auto* const turned = new CPictureSymbol(shared.Get(), whole, box);
    // Turn first, then move: the centre (48700, 36700) is computed from the box where it stands
    // now. After the move, the same point would lie far to the left of the picture.
    turned->Rotate({double(box.left + box.right) / 2, double(box.top + box.bottom) / 2}, 150);
    turned->MoveBy({90000, 4000});
    list.AddTail(turned);

    CRaster porthole = night; // the moon alone
    RasterInitMask(porthole, true);
    for (POINT at{0, 0}; at.y < porthole.height; ++at.y) {
        for (at.x = 0; at.x < porthole.width; ++at.x) {
            // The moon reaches about 51 pixels from (150, 70), so radius 66 holds all of it, along
            // with some sky and the upper rows of the sea. Pixels outside keep the bit that
            // RasterInitMask gave them.
            if (std::hypot(at.x - 150, at.y - 70) < 66) RasterSetMaskBit(porthole, at, true);
        }
    }
    // This picture gets a handle of its own, because its raster carries a mask that the two
    // pictures above must not get.
    auto* const masked = new CPictureSymbol(new CPictureHandle(porthole), whole, box);
    masked->MoveBy({170000, 0});
    list.AddTail(masked);
}

void DrawMetafile(CSymbolList& list)
{
    const HDC recorder = CreateMetaFileA(nullptr);
    // The mode comes before the extents, which count only in the isotropic and anisotropic modes.
    // No viewport is recorded, so whoever plays the metafile decides how large the 100 by 100
    // window becomes.
    SetMapMode(recorder, MM_ANISOTROPIC);
    SetWindowOrgEx(recorder, 0, 0, nullptr);
    SetWindowExtEx(recorder, 100, 100, nullptr);
    const HBRUSH brush = CreateSolidBrush(RGB(233, 196, 106));
    SelectObject(recorder, brush);
    Ellipse(recorder, 2, 2, 98, 98);
    SelectObject(recorder, GetStockObject(4)); // black
    Ellipse(recorder, 30, 30, 42, 46);
    Ellipse(recorder, 58, 30, 70, 46);
    // Arcs run counter-clockwise, and y grows downwards here: from the left point to the right one
    // the line passes below the centre and smiles. With the two points swapped it would arch over
    // the eyes.
    Arc(recorder, 25, 30, 75, 80, 27, 60, 73, 60);
    auto* const smile = new CEmbeddedSymbol(
        new CMetafilePicture(CloseMetaFile(recorder), {4000, 4000}, {0, 0, 40000, 40000}));
    // DeleteObject fails while a context holds the brush. By now the black one has taken its
    // place, and CloseMetaFile has ended the recorder.
    DeleteObject(brush);
    smile->MoveBy({12700, 80000});
    list.AddTail(smile);
}

void DrawBlends(CSymbolList& list)
{
    const auto make = [](CShape* shape, const COLORVALUE& color) {
        auto* const symbol = new CShapeSymbol(shape);
        const CSolidFill fill(color);
        symbol->SetFillStyle(&fill, 0);
        symbol->SetLineStyle(&kNoOutline, 0);
        return CSymbolRef(symbol);
    };
    const CSymbolRef star =
        make(new CPolygonShape({90000, 100000}, {90000, 80000}, 50, 5, 0), kCoral);
    const CSymbolRef disc = make(new CEllipseShape(BoxAbout({240000, 100000}, 20000, 20000)), kSea);
    list.AddTail(new CBlendSymbol({star, disc}, {{{0}, {1}, 7}}));
}

// Leaves at both ends of a branch.
void DrawBranches(CSymbolList& list)
{
    CCustomArrowheads leaves(0, 0);
    // Seven points are two Bezier curves, a start and three points for each: one side out to
    // (-200, 0), the other back to the origin, where the outline closes.
    const Points leaf{{0, 0}, {-40, -60}, {-120, -60}, {-200, 0}, {-120, 60}, {-40, 60}, {0, 0}};
    for (ARROWHEADEND* const end : {&leaves.start, &leaves.end}) {
        const auto group = MakeRef<CGroupSymbol>();
        Add(group->children, new CPolyCurveShape(CURVE_BEZIER, leaf, true), Paint(kSea),
            ThinPen(kInk));
        end->symbol = group;
        end->usesLineStyle = false;
        end->lengthPercent = end->widthPercent = 300;
    }
    for (int i = 0; i < 5; ++i) {
        // The branches start at 20000, 68000 and so on up to 212000; the last one ends at 252000,
        // still on the page.
        const int32_t x = 20000 + i * 48000;
        const Points stem{
            {x, 190000}, {x + 8000, 175000}, {x + 20000, 150000}, {x + 40000, 145000}};
        CShapeSymbol& branch = Add(list, new CPolyCurveShape(CURVE_BEZIER, stem, false), kHollow,
                                   Pen(i % 2 ? kSand : kInk, 700 + 300 * i, 0, CAP_FLAT), "Branch");
        branch.SetLineEndStyle(&leaves, 0);
    }
}

// ---- tiles ----

// A fish, looking left.
CTiledFill Fish(uint16_t layout, const COLORVALUE& water, const COLORVALUE& skin)
{
    const CRefHandle<CGroupSymbol> fish(new CGroupSymbol);
    // Sixteen points make five curves, and the last point repeats the first to close the outline.
    // The nose is at x = 0, and the tail spreads from 8000 to 10400.
    const Points body{{0, 2500},    {2500, 0},     {6000, 0},    {8000, 2000},
                      {8800, 1200}, {9600, 700},   {10400, 700}, {9800, 1900},
                      {9800, 3100}, {10400, 4300}, {9600, 4300}, {8800, 3800},
                      {8000, 3000}, {6000, 5000},  {2500, 5000}, {0, 2500}};
    Add(fish->children, new CPolyCurveShape(CURVE_BEZIER, body, true), Paint(skin), kNoOutline);
    Add(fish->children, new CEllipseShape(BoxAbout({2400, 2000}, 350, 350)), Paint(kInk),
        kNoOutline);
    CTiledFill fill;
    fill.SetTile(fish);
    fill.recolor = 0;
    fill.layout = layout;
    fill.backColor = water;
    return fill;
}

void DrawTilesPage(CPageContainer& pages)
{
    CSymbolList& list = AddLayer(AddPage(pages, "Tiles", kPage, kPaper), "Tiles");
    CTiledFill rows = Fish(TILE_ROWS, kSea, kSand);
    rows.placing.gapX = rows.placing.gapY = 20;
    rows.placing.stagger = 50;
    CTiledFill columns = Fish(TILE_COLUMNS, kSand, kCoral);
    columns.placing.stagger = 50;
    columns.flip = TILEFLIP_ALTERNATE;
    columns.mirror = TILE_MIRROR_X;
    CTiledFill alone = Fish(TILE_SINGLE, kInk, kSea);
    alone.placing.scaleX = alone.placing.scaleY = 500;
    alone.placing.angle = 200;
    CTiledFill turned = Fish(TILE_ROWS, kCoral, kPaper);
    turned.placing.angle = 300;
    turned.rotatesEach = 0;
    turned.flip = TILEFLIP_CHECKER;
    turned.mirror = TILE_MIRROR_X;

    Add(list, new CEllipseShape(BoxAbout({75000, 55000}, 60000, 40000)), rows, kNoOutline, "Rows");
    Add(list, new CRectShape({150000, 15000, 265000, 95000}, 12000), columns, kNoOutline,
        "Columns");
    Add(list, new CPolygonShape({75000, 155000}, {75000, 110000}, 0, 6, 0), alone, kNoOutline,
        "Alone");
    CStrokedLine pen = Pen(kInk, 22000);
    pen.SetFill(turned);
    // The control point at 220000 lies below the page edge of 215900, but the curve only leans
    // towards it and stays between 130000 and 170000. Half the pen's width, 11000, comes on top of
    // that.
    const Points wave{{155000, 170000}, {190000, 90000}, {225000, 220000}, {255000, 130000}};
    Add(list, new CPolyCurveShape(CURVE_BEZIER, wave, false), kHollow, pen, "Wave");
}

} // namespace

void DrawSymbolsSample(CPageContainer& pages)
{
    CSymbolList& list = AddLayer(AddPage(pages, "Symbols", kPage, kPaper), "Symbols");
    DrawPictures(list);
    DrawMetafile(list);
    DrawBlends(list);
    DrawBranches(list);
    // This adds a page of its own, so it comes after everything that draws into the list above.
    DrawTilesPage(pages);
}
