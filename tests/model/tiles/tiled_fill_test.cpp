// Tiled fills: where the tiles lie, what they paint, and both file forms.
#include "engine/image_drawing.h"
#include "model/tiles/tiled_fill.h"

#include "engine/dc_render_context.h"
#include "engine/device/output_device.h"
#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/stroked_line.h"
#include "geometry/transforms/affine_matrix.h"
#include "model/creators.h"
#include "model/records/record_file.h"
#include "model/records/style_list_record.h"
#include "model/records/styles_chunk.h"
#include "model/shapes/ellipse_shape.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/shape_symbol.h"
#include "model/tiles/tile_grid.h"
#include "platform/described_device.h"
#include "raster/device_bitmap.h"
#include "storage/chunk_memory.h"
#include "storage/services/hook_registry.h"

namespace
{

// Checks tiled fills from the layout of their cells to the pixels they paint and the files they
// are kept in. The grid tests collect cells as corners and compare them with lists. The painting
// tests fill shapes in a memory context, on described devices or in a metafile, and read back
// single pixels, whole pictures or counts of red ones. Several compare two ways to the same
// picture, such as in one piece and in parts, or with and without images. The last tests write a
// fill as a record or a chunk, read it back and compare settings or pictures.
struct CELL {
    int32_t x, y;
    bool isMirrored = false;
    bool operator==(const CELL&) const = default;
};
// GoogleTest finds this through the namespace of CELL and prints cells as text when two lists
// differ.
void PrintTo(const CELL& cell, std::ostream* out)
{
    *out << cell.x << ',' << cell.y << (cell.isMirrored ? " mirrored" : "");
}

// Tiles are 1000 by 500 here. Cells are listed in the order in which the grid visits them, and the
// callback returns true to go on to the next.
std::vector<CELL> CellsOf(const TILESETTINGS& settings, const RECT& area, const RECT& visible)
{
    std::vector<CELL> cells;
    const CTileGrid grid(settings, area, visible, {1000, 500});
    EXPECT_TRUE(grid.ForEachCell([&](POINT corner, bool isMirrored) {
        cells.push_back({corner.x, corner.y, isMirrored});
        return true;
    }));
    // The count may be more than the cells that are visited, but not less.
    EXPECT_LE(double(cells.size()), grid.GetCellCount());
    return cells;
}

TEST(TileGrid, LaysOutRowsAndColumns)
{
    // Placing is in percent. A gap of 50 makes columns 1500 apart, and a gap of 100 makes rows
    // 1000 apart, which leaves one row in a height of 900. Offsets count from tile to tile, gaps
    // included: 100 is a whole step of 1000 and brings the row back to 0. A stagger of 50 moves
    // every second row by 500, so one more tile is needed at its start. On the chessboard a cell
    // is mirrored where row and column add up to an odd number.
    const struct {
        const char* name;
        TILESETTINGS settings;
        std::vector<CELL> cells;
    } cases[] = {
        {"rows", {.layout = TILE_ROWS}, {{0, 0}, {1000, 0}, {0, 500}, {1000, 500}}},
        {"staggered",
         {.layout = TILE_ROWS, .placing = {.stagger = 50}},
         {{0, 0}, {1000, 0}, {-500, 500}, {500, 500}, {1500, 500}}},
        {"staggered columns",
         {.layout = TILE_COLUMNS, .placing = {.stagger = 50}},
         {{0, 0}, {0, 500}, {1000, -250}, {1000, 250}, {1000, 750}}},
        {"gaps", {.layout = TILE_ROWS, .placing = {.gapX = 50, .gapY = 100}}, {{0, 0}, {1500, 0}}},
        {"an offset",
         {.layout = TILE_ROWS, .placing = {.gapY = 100, .offsetX = 25, .offsetY = 100}},
         {{-750, 0}, {250, 0}, {1250, 0}}},
        {"a chessboard",
         {.layout = TILE_ROWS, .flip = TILEFLIP_CHECKER},
         {{0, 0}, {1000, 0, true}, {0, 500, true}, {1000, 500}}},
        {"every other column",
         {.layout = TILE_COLUMNS, .flip = TILEFLIP_ALTERNATE},
         {{0, 0}, {0, 500}, {1000, 0, true}, {1000, 500, true}}},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        EXPECT_EQ(CellsOf(test.settings, {0, 0, 1800, 900}, kInfiniteRect), test.cells);
    }
}

// Else a window that scrolls shows seams.
TEST(TileGrid, ShowsTheSameCellsInEveryPart)
{
    const RECT area{-300, 200, 40000, 30000}, visible{11111, 12345, 17000, 15000};
    for (const uint16_t layout : {TILE_ROWS, TILE_COLUMNS}) {
        // Negative gaps make tiles overlap: with -33 the columns are 670 apart while the tiles
        // remain 1000 wide.
        for (const int16_t gap : {-33, 0, 41}) {
            const TILESETTINGS settings{
                .layout = layout,
                .placing = {.gapX = gap, .gapY = gap, .stagger = 33, .offsetX = 7},
                .flip = TILEFLIP_CHECKER};
            std::vector<CELL> expected = CellsOf(settings, area, kInfiniteRect);
            // Drops what lies wholly outside the visible part. Cells that just touch its edge
            // stay, so the grid has to report these too. As order and mirroring are compared as
            // well, both must be counted from the area and not from the first visible cell.
            std::erase_if(expected, [&](const CELL& cell) {
                return cell.x > visible.right || cell.x + 1000 < visible.left ||
                       cell.y > visible.bottom || cell.y + 500 < visible.top;
            });
            EXPECT_EQ(CellsOf(settings, area, visible), expected);
        }
    }
}

// ---- painting ----

// A red square, 100 units wide.
CTiledFill MakeFill(uint16_t layout)
{
    // The square has no outline, so its colour ends where the tile does. With recolor at 0 it
    // keeps its own red, and blue shows where the background does.
    const CRefHandle<CShapeSymbol> square(new CShapeSymbol(new CRectShape({0, 0, 100, 100})));
    const CSolidFill red(GreRed);
    square->SetFillStyle(&red, 0);
    square->SetLineStyle(GreNoLine, 0);
    CTiledFill fill;
    fill.SetTile(square);
    fill.recolor = 0;
    fill.backColor = GreBlue;
    fill.layout = layout;
    return fill;
}

class TiledFill : public testing::Test
{
protected:
    TiledFill() : context(CDCRenderContext("display", nullptr, nullptr, nullptr), 200, 200)
    {
        context.SetResolution(25400);
        Zoom(25);
    }

    // Sets the scale anew, whatever the one before was.
    void Zoom(double scale) { context.SetWorldMatrix(AFFINEMATRIX(scale, 0, 0, scale, 0, 0)); }

    // Covers earlier pictures with white, then draws a box with the fill. The usual box leaves 100
    // units free on each side, which show as blanks at both ends of a row. Scaling moves the
    // object itself, not the context.
    void Paint(const CTiledFill& fill, const RECT& box = {100, 100, 900, 900}, double scale = 1)
    {
        context.FillRect({0, 0, 2000, 2000}, GreWhiteFill);
        const CRefHandle<CShapeSymbol> symbol(new CShapeSymbol(new CRectShape(box)));
        symbol->SetFillStyle(&fill, 0);
        symbol->SetLineStyle(GreNoLine, 0);
        symbol->Scale({0, 0}, scale, scale);
        EXPECT_TRUE(symbol->Draw(context, 0));
        // Whatever the fill pushes or switches off while it paints has to be undone by the time
        // drawing ends.
        EXPECT_TRUE(context.GetStack().entries.empty());
        EXPECT_EQ(context.outputFlags, uint32_t{OUTPUT_ON});
    }

    // A question mark stands for a colour that is none of the three, such as a mixture at an edge,
    // so that it can't pass for one of them.
    char ColorAt(POINT place)
    {
        const COLORVALUE color = GreGetPixel(context, place);
        return ColorIsEqual(color, GreRed)     ? 'r'
               : ColorIsEqual(color, GreBlue)  ? 'b'
               : ColorIsEqual(color, GreWhite) ? ' '
                                               : '?';
    }

    // Every 100 units, in the middle of the first row of tiles.
    std::string Row(int32_t y = 150)
    {
        // Ten letters, for 50 to 950. The first and the last lie outside the usual box.
        std::string colors;
        for (int32_t x = 50; x < 1000; x += 100)
            colors += ColorAt({x, y});
        return colors;
    }

    const CGreStartCounter engine;
    CMemoryRenderContext context;
};

TEST_F(TiledFill, PaintsInsideItsObject)
{
    CTiledFill fill = MakeFill(TILE_ROWS);
    // A gap as wide as the tile: red from 100 to 200, blue from 200 to 300, and so on from the
    // left edge of the box.
    fill.placing.gapX = 100;
    Paint(fill);
    EXPECT_EQ(Row(), " rbrbrbrb ");
    EXPECT_EQ(Row(950), "          ");
    fill.hasBackground = false;
    Paint(fill);
    EXPECT_EQ(Row(), " r r r r  ");
    fill.hasBackground = true;

    // With its object, or as it is on the page.
    Paint(fill, {50, 50, 450, 450}, 2);
    EXPECT_EQ(Row(), " rrbbrrbb ");
    fill.isInModelSpace = false;
    Paint(fill, {50, 50, 450, 450}, 2);
    EXPECT_EQ(Row(), " rbrbrbrb ");

    // A single tile lies in the middle of its object: 400 wide, it reaches from 300 to 700. The
    // offset is a part of the object, 25 percent of 800, which moves it up by 200 from 500 to 300.
    CTiledFill single = MakeFill(TILE_SINGLE);
    single.placing.scaleX = 400;
    single.placing.offsetY = -25;
    Paint(single);
    EXPECT_EQ(Row(300), " bbrrrrbb ");
    EXPECT_EQ(Row(500), " bbbbbbbb ");
    // Angles are in tenths of a degree. Turned by 90 degrees the tile is 100 wide, from 450 to
    // 550, so of the places looked at it holds 450, and 550 is just past it.
    single.placing.angle = 900;
    Paint(single);
    EXPECT_EQ(Row(450), " bbbrbbbb ");
}

TEST_F(TiledFill, PaintsOnlyTheBackgroundWhereTilesGetNowhere)
{
    // Four ways to have nothing to repeat: no tile, a group with nothing in it, rows that are 0
    // apart because the gap takes back the whole height, and tiles without width. The last two
    // would otherwise leave a grid that makes no progress.
    CTiledFill fills[] = {MakeFill(TILE_ROWS), MakeFill(TILE_ROWS), MakeFill(TILE_ROWS),
                          MakeFill(TILE_ROWS)};
    fills[0].SetTile({});
    fills[1].SetTile(MakeRef<CGroupSymbol>());
    fills[2].placing.gapY = -100;
    fills[3].placing.scaleX = 0;
    for (const CTiledFill& fill : fills) {
        Paint(fill);
        EXPECT_EQ(Row(), " bbbbbbbb ");
    }
}

// However fine they are, and also where their shape is turned or flat.
TEST_F(TiledFill, IsAsDenseAsItsTiles)
{
    constexpr int kPixels = 200 * 200;
    constexpr double kZooms[][2] = {{25, 25}, {25, 2}, {1.3, 1.3}, {0.0025, 0.0025}};
    for (const auto& [x, y] : kZooms) {
        for (const int16_t angle : {0, 200, 900, -450}) {
            for (const double turned : {0.0, 0.4}) {
                CTiledFill fill = MakeFill(TILE_ROWS);
                fill.placing.angle = angle;
                // The tiles then turn together with their rows. Squares that turned alone in
                // upright cells would leave the corners of the cells bare, and the count below
                // allows no bare pixel.
                fill.rotatesEach = false;
                AFFINEMATRIX world(x, 0, 0, y, 0, 0);
                XformRotateAbout(world, {100, 100}, turned);
                context.SetWorldMatrix(world);
                const auto countTiled = [&] {
                    // The box grows as the zoom shrinks, 8000 units for 25 and 80 million for
                    // 0.0025, so that it covers the whole picture.
                    const int32_t far = GeoTruncate(200'000 / y);
                    Paint(fill, {-far, -far, far, far});
                    int tiled = 0;
                    for (int i = 0; i < kPixels; ++i)
                        tiled += GetPixel(context.GetDC(), i % 200, i / 200) == RGB(255, 0, 0);
                    return tiled;
                };
                EXPECT_EQ(countTiled(), kPixels) << x << ' ' << y << ' ' << angle << ' ' << turned;
                // The lambda refers to the fill, so the second count sees the gap. With one that
                // is as wide as the tile, half of the 40000 pixels should be red, give or take
                // 4000 for upright shapes and 2000 for turned ones.
                fill.placing.gapX = 100;
                const int rounded = kPixels / (turned == 0 ? 10 : 20); // upright ones: to pixels
                EXPECT_NEAR(countTiled(), kPixels / 2, rounded) << x << ' ' << y << ' ' << angle;
            }
        }
    }
}

// Thin parts of a tile are a pixel wide wherever they show.
TEST_F(TiledFill, KeepsItsColoursWhileOneZoomsOut)
{
    const auto tile = MakeRef<CGroupSymbol>();
    // Blue comes first and the red strip, 150 of 1000 wide, is drawn over it.
    for (const auto& [box, color] :
         {std::pair(RECT{0, 0, 1000, 1000}, GreBlue), std::pair(RECT{400, 0, 550, 900}, GreRed)}) {
        const auto figure = MakeRef<CShapeSymbol>(new CRectShape(box));
        const CSolidFill fill(color);
        figure->SetFillStyle(&fill, 0);
        figure->SetLineStyle(GreNoLine, 0);
        tile->children.AddTail(figure.Get());
    }
    CTiledFill fill = MakeFill(TILE_ROWS);
    fill.SetTile(tile);
    std::vector<int> reds;
    // The first size is the measure for the others. At 3.3 pixels to the tile a strip of one pixel
    // takes about a third of the width, at 2 it would take half, so plain drawing would turn the
    // picture redder on the way out.
    for (const double pixels : {3.3, 2.9, 2.4, 2.0, 1.7, 1.4, 0.5}) { // from tile to tile
        context.SetDeviceMatrix(AFFINEMATRIX(pixels / 1000, 0, 0, pixels / 1000, 0, 0));
        context.SetWorldMatrix({});
        context.FillRect({0, 0, 1'000'000, 1'000'000}, &fill);
        reds.push_back(0);
        for (int i = 0; i < 200 * 200; ++i)
            reds.back() += GetPixel(context.GetDC(), i % 200, i / 200) == RGB(255, 0, 0);
        // Allows 800 pixels, 2 percent of the picture.
        EXPECT_NEAR(reds.back(), reds[0], 200 * 200 / 50) << pixels;
    }
}

// Files may hold tiles that don't lie around their origin.
TEST_F(TiledFill, ReachesTheEdgeWhereverItsTilesLie)
{
    constexpr uint32_t kEndTag = 0x800000C3;
    const auto tile = MakeRef<CGroupSymbol>();
    // This square has its corner at the origin and not its middle.
    const auto figure = MakeRef<CShapeSymbol>(new CRectShape({0, 0, 100, 100}));
    const CSolidFill red(GreRed);
    figure->SetFillStyle(&red, 0);
    figure->SetLineStyle(GreNoLine, 0);
    tile->children.AddTail(figure.Get());
    // The chunk is put together here from the group and an end tag, so the tile gets into the fill
    // as it lies in the file.
    const ChunkMemory chunk([&](CChunkStream& stream) {
        return tile->WriteChunk(stream) && stream.WriteValue(kEndTag);
    });
    CTiledFill fill = MakeFill(TILE_ROWS);
    EXPECT_TRUE(chunk.ReadBack([&](CChunkStream& stream) { return fill.ReadChunk(stream); }));
    Zoom(0.5); // pixels to the tile
    Paint(fill, {0, 0, 20000, 20000});
    // The first pixel is the corner of the box, which stays blue or white if the tiles start too
    // far in.
    EXPECT_EQ(GetPixel(context.GetDC(), 0, 0), RGB(255, 0, 0));
}

// Files tell how far it is from tile to tile, whatever has become of what is in them.
TEST_F(TiledFill, KeepsTheDistanceThatItsFileTells)
{
    const auto tile = MakeRef<CGroupSymbol>();
    const CSolidFill red(GreRed);
    // Two squares side by side make a tile of 200 by 100 around the origin.
    for (const int32_t x : {-100, 0}) {
        const auto figure = MakeRef<CShapeSymbol>(new CRectShape({x, -50, x + 100, 50}));
        figure->SetFillStyle(&red, 0);
        figure->SetLineStyle(GreNoLine, 0);
        tile->children.AddTail(figure.Get());
    }
    // Makes the group keep its bounds, which then still say 100 high after the left square has
    // moved up by 400.
    tile->GetBounds();
    tile->children.GetHead()->symbol->MoveBy({0, -400}); // and the group isn't told
    CTiledFill fill = MakeFill(TILE_ROWS), read;
    fill.SetTile(tile);
    // 400 percent of a height of 100, so rows are 500 apart. That is what the file tells, although
    // the squares now reach over 500 units themselves.
    fill.placing.gapY = 400;
    RecordFile file(
        WriteRecordFile(0x510, [&](CRecordStream& stream) { return fill.WriteRecord(stream); }));
    // ReadRecord starts behind the kind byte, so the caller takes that off first.
    EXPECT_TRUE(file.stream.ReadFramed(8, [&] {
        uint8_t kind = 0;
        return file.stream.ReadValue(kind) && read.ReadRecord(file.stream);
    }));
    // With the lower edge at 300, the second row of cells lies out of sight, but its left squares
    // reach into view and have to be drawn all the same.
    for (const int32_t shown : {1000, 300}) { // only the first row of tiles lies there
        context.SetClipRect({0, 0, 1000, shown});
        Paint(read);
        EXPECT_EQ(Row(), " brbrbrbr ");
        // The second row of tiles starts at 600. Its left squares lie 400 higher, from 200 to 300,
        // and fill the places that are blue at 150.
        EXPECT_EQ(Row(250), " rbrbrbrb ");
    }
}

// More than half a million of them.
TEST(TiledFillOnPrinter, DrawsFineTilesToTheEndOfALargeSheet)
{
    const CGreStartCounter engine;
    constexpr int32_t kSide = 1600;
    // At 0.02 pixels to the unit a tile is 2 pixels wide, which makes 800 by 800 or 640000 tiles
    // on the sheet.
    const DEVICEDESCRIPTION printer = DescribeDevice(DT_RASPRINTER, {kSide, kSide}, 150, 24);
    const HDC dc = CreateDescribedDC(&printer);
    {
        CDCRenderContext context(dc);
        context.SetDeviceMatrix(AFFINEMATRIX(0.02, 0, 0, 0.02, 0, 0)); // of two pixels
        CTiledFill fill = MakeFill(TILE_ROWS);
        context.FillRect({0, 0, 50 * kSide, 50 * kSide}, &fill);
    }
    // The last pixel belongs to the last tile, so it is red if the fill got to the end. The
    // context is gone by now and the device context is still there to be read.
    EXPECT_EQ(GetPixel(dc, kSide - 1, kSide - 1), RGB(255, 0, 0));
    DeleteDC(dc);
}

// Tiles beside a slanted band use up nothing of the work that a metafile is worth.
TEST(TiledFillInMetafile, GoesOnToTheEndOfAThinShape)
{
    const CGreStartCounter engine;
    const HDC recorder = CreateMetaFileA(nullptr);
    {
        CDCRenderContext context(recorder);
        context.SetDeviceMatrix({});
        context.GetDevice()->rowsToClip = 300'000;
        CTiledFill fill = MakeFill(TILE_ROWS);
        const StyleGuard<CFillStyle> filled(context.fill, &fill);
        const StyleGuard noLine(context.line, GreNoLine);
        // The band is 100 wide and runs across a square of about 100 by 100 cells, of which it
        // meets two or three in each row. Work has to be counted for those few and not for the
        // 10000 around them.
        EXPECT_TRUE(context.DrawPolyline(
            std::array<POINT, 4>{{{0, 0}, {10000, 10000}, {10100, 10000}, {100, 0}}}, true));
        // Still true, so drawing wasn't broken off halfway.
        EXPECT_TRUE(context.ContinueDrawing());
    }
    // Closing the recorder turns it into a metafile, which has to be deleted in its turn.
    DeleteMetaFile(CloseMetaFile(recorder));
}

// 200 units wide, and worth an image.
CRefHandle<CGroupSymbol> MakeGreenTile()
{
    // The white ellipse has its middle at 70, 80 and the green one at 100, 100, so a tile that is
    // mirrored or turned the wrong way looks different.
    const CRefHandle<CGroupSymbol> tile(new CGroupSymbol);
    for (const auto& [box, color] :
         {std::pair(RECT{0, 0, 200, 200}, GreGreen), std::pair(RECT{0, 60, 140, 100}, GreWhite)}) {
        auto* const figure = new CShapeSymbol(new CEllipseShape(box));
        const CSolidFill fill(color);
        figure->SetFillStyle(&fill, 0);
        figure->SetLineStyle(GreBlackHairline, 0);
        tile->children.AddTail(figure);
    }
    return tile;
}

// A part that is painted again, however small, looks as it did in the whole.
TEST(TileImages, AreTheSameInEveryPart)
{
    const CGreStartCounter engine;
    constexpr int32_t kSide = 600;
    CMemoryRenderContext context(CDCRenderContext("display", nullptr, nullptr, nullptr), kSide,
                                 kSide);
    context.SetDeviceMatrix(AFFINEMATRIX(0.0937, 0, 0, 0.0937, 0, 0)); // cells between pixels
    const CRefHandle<CGroupSymbol> tile = MakeGreenTile();
    const auto getPicture = [&] { return RasterFromBitmap(context.DetachBitmap(true)).pixels; };
    // Limits painting to the visible part, by the clip rectangle and by a path, but fills the same
    // large area each time. The grid therefore starts at the same place for the whole and for the
    // parts.
    const auto paint = [&](CTiledFill& fill, const RECT& visible) {
        context.SetClipRect(visible);
        context.BeginPath(PATH_FILLED | PATH_OWN_FIGURES, true);
        context.DrawRect(visible);
        context.EndPath(false);
        context.FillRect({0, 0, 10 * kSide, 10 * kSide}, &fill);
        context.EndClip();
        context.SetClipRect(kInfiniteRect);
    };
    const TILESETTINGS cases[] = {
        {.layout = TILE_ROWS, .placing = {.stagger = 50}},
        {.layout = TILE_COLUMNS, .flip = TILEFLIP_CHECKER, .mirror = TILE_MIRROR_X},
        {.layout = TILE_ROWS, .placing = {.gapX = -50, .gapY = 50, .angle = 900}},
        {.layout = TILE_ROWS, .placing = {.angle = 900}, .rotatesEach = 0}};
    for (const TILESETTINGS& settings : cases) {
        for (const bool hasBackground : {true, false}) {
            CTiledFill fill;
            // Assigns the settings alone. It comes first so that it can't undo the fields that are
            // set below.
            static_cast<TILESETTINGS&>(fill) = settings;
            fill.SetTile(tile);
            fill.recolor = 0;
            fill.hasBackground = hasBackground;
            const auto cover = [&] { context.FillRect({0, 0, 6000, 6000}, GreWhiteFill); };
            cover();
            paint(fill, {0, 0, 6000, 6000});
            const std::vector<uint8_t> whole = getPicture();
            // Back to white, as without a background the picture of the whole would show through
            // and hide what the parts leave out.
            cover();
            // Parts of 500 units cut through tiles of 200, and at 46.85 pixels their edges fall
            // inside pixels too. That is where a part could round differently from the whole.
            for (int32_t y = 0; y < 6000; y += 500) {
                for (int32_t x = 0; x < 6000; x += 500)
                    paint(fill, {x, y, x + 500, y + 500});
            }
            EXPECT_TRUE(getPicture() == whole) << &settings - cases;
        }
    }
}

// The lower half of a tile.
COLORREF PaintGreenTiles(HDC dc)
{
    CDCRenderContext context(dc);
    context.SetDeviceMatrix(AFFINEMATRIX(0.1, 0, 0, 0.1, 0, 0));
    CTiledFill fill;
    fill.layout = TILE_ROWS;
    fill.SetTile(MakeGreenTile());
    fill.recolor = 0;
    context.FillRect({0, 0, 6000, 6000}, &fill);
    // Tiles are 20 pixels wide here, so this is 10 pixels across and 15 down in one of them: at
    // 100, 150 in its own units, in the green and below the white, which ends at 100.
    return GetPixel(dc, 310, 315);
}

TEST(TileImages, AreNotForDisplaysThatCopyNoPixels)
{
    const CGreStartCounter engine;
    DEVICEDESCRIPTION display = DescribeDevice(DT_RASDISPLAY, {600, 600}, 96, 24);
    display.rasterCaps = 0x2; // something else than RC_BITBLT
    const HDC dc = CreateDescribedDC(&display);
    EXPECT_EQ(PaintGreenTiles(dc), ColorToColorRef(GreGreen));
    DeleteDC(dc);
}

// Copied there, all colours but one would be black.
TEST(TileImages, AreNotForBitmapsOfOneBit)
{
    const CGreStartCounter engine;
    const HDC dc = CreateCompatibleDC(nullptr);
    const HBITMAP bitmap = CreateBitmap(600, 600, 1, 1, nullptr);
    const HGDIOBJ previous = SelectObject(dc, bitmap);
    // Painted directly, green comes out as the lighter of the two colours.
    EXPECT_EQ(PaintGreenTiles(dc), ColorToColorRef(GreWhite));
    // A bitmap can't be deleted while it is selected, so the previous one goes back first.
    SelectObject(dc, previous);
    DeleteObject(bitmap);
    DeleteDC(dc);
}

// Pens keep their width where tiles are shown small, which then reach beyond their cells.
TEST(TileImages, HoldWholeRingsHoweverSmall)
{
    const CGreStartCounter engine;
    constexpr int32_t kSide = 300, kUnits = 10; // of a pixel
    enum PAINTING { WITH_IMAGES, FIGURE_BY_FIGURE, IN_PARTS };
    // Paints rings on a device of its own and returns its pixels. The raster capabilities decide
    // the way: with RC_BITBLT tiles may be copied as images, with the other value they are drawn
    // one figure at a time.
    const auto getPicture = [](const TILESETTINGS& settings, PAINTING painting) {
        DEVICEDESCRIPTION display = DescribeDevice(DT_RASDISPLAY, {kSide, kSide}, 96, 24);
        display.rasterCaps = painting == WITH_IMAGES ? RC_BITBLT : 0x2;
        const HDC dc = CreateDescribedDC(&display);
        {
            CDCRenderContext context(dc);
            context.SetDeviceMatrix(AFFINEMATRIX(1.0 / kUnits, 0, 0, 1.0 / kUnits, 0, 0));
            CStrokedLine wide;
            // At 0.1 pixels to the unit the pen is 10 pixels wide. The ring shrinks to a quarter,
            // 17.5 pixels, while the pen doesn't, so half of its width reaches out on each side.
            wide.penSize = {100, 0};
            const auto ring = MakeRef<CShapeSymbol>(new CEllipseShape({0, 0, 700, 700}));
            ring->SetLineStyle(&wide, 0);
            ring->SetFillStyle(GreNoFill, 0);
            CTiledFill fill;
            static_cast<TILESETTINGS&>(fill) = settings;
            fill.hasBackground = false;
            fill.SetTile(ring);
            fill.recolor = 0;
            // Strips of 23 pixels, 14 of them to get past 3000 units. Each is cleared and painted
            // under its own clip rectangle, while the tiled area stays the whole one.
            const int32_t step = painting == IN_PARTS ? 230 : kSide * kUnits;
            for (int32_t x = 0; x < kSide * kUnits; x += step) {
                context.SetClipRect({x, 0, x + step, kSide * kUnits});
                context.FillRect({x, 0, x + step, kSide * kUnits}, GreWhiteFill);
                context.FillRect({0, 0, kSide * kUnits, kSide * kUnits}, &fill);
            }
        }
        std::vector<COLORREF> pixels;
        // Read after the context is gone and before the device context is deleted.
        for (int32_t i = 0; i < kSide * kSide; ++i)
            pixels.push_back(GetPixel(dc, i % kSide, i / kSide));
        DeleteDC(dc);
        return pixels;
    };
    const TILEPLACING small{.scaleX = 25, .scaleY = 25, .gapX = 100, .gapY = 100};
    const TILESETTINGS cases[] = {{.layout = TILE_ROWS, .placing = small},
                                  {.layout = TILE_COLUMNS,
                                   .placing = small,
                                   .flip = TILEFLIP_CHECKER,
                                   .mirror = TILE_MIRROR_X}};
    for (const TILESETTINGS& settings : cases) {
        // Drawn figure by figure in one go, this is the measure for both of the others.
        const std::vector<COLORREF> whole = getPicture(settings, FIGURE_BY_FIGURE);
        EXPECT_TRUE(getPicture(settings, WITH_IMAGES) == whole) << &settings - cases;
        EXPECT_TRUE(getPicture(settings, IN_PARTS) == whole) << &settings - cases;
    }
}

// ---- file forms ----

// Which have one colour for both.
TEST_F(TiledFill, KeepsTheColourOfItsLinesInOlderFiles)
{
    CTiledFill fill, read;
    fill.SetTile(MakeRef<CShapeSymbol>(new CRectShape({0, 0, 100, 100})));
    fill.layout = TILE_ROWS;
    // Both colours of the tile are replaced, its fill by green and its line by red.
    fill.recolor = TILE_RECOLOR_LINE | TILE_RECOLOR_FILL;
    fill.fillColor = GreGreen;
    fill.lineColor = GreRed;
    const auto getPicture = [&](const CTiledFill& shown) {
        Paint(shown);
        return RasterFromBitmap(context.DetachBitmap(true)).pixels;
    };
    const std::vector<uint8_t> picture = getPicture(fill);
    CTiledFill green = fill;
    green.lineColor = GreGreen;
    // Shows that the colour of the lines can be seen in this picture. Otherwise the comparisons
    // below would hold even if it were lost.
    EXPECT_FALSE(getPicture(green) == picture);
    RecordFile file(
        WriteRecordFile(0x400, [&](CRecordStream& stream) { return fill.WriteRecord(stream); }));
    EXPECT_TRUE(file.stream.ReadFramed(8, [&] {
        uint8_t kind = 0;
        return file.stream.ReadValue(kind) && read.ReadRecord(file.stream);
    }));
    EXPECT_TRUE(getPicture(read) == picture);
    const ChunkMemory chunk([&](CChunkStream& stream) { return fill.WriteChunk(stream); });
    EXPECT_TRUE(chunk.ReadBack([&](CChunkStream& stream) {
        // Two values precede what ReadChunk expects, so they are taken off here.
        uint32_t begin[2];
        return stream.ReadValue(begin) && read.ReadChunk(stream);
    }));
    EXPECT_TRUE(getPicture(read) == picture);
}

CTiledFill MakeOddFill()
{
    CTiledFill fill = MakeFill(TILE_COLUMNS);
    fill.recolor = TILE_RECOLOR_FILL;
    // Values differ from each other, in sign and in size, so that one that is lost, swapped or cut
    // to a byte is noticed.
    fill.placing = {300, 50, -7, 8, 33, -250, 260, 450};
    fill.rotatesEach = 0;
    fill.flip = TILEFLIP_ALTERNATE;
    fill.mirror = TILE_MIRROR_Y;
    fill.isInModelSpace = false;
    fill.fillColor = GreGreen;
    fill.lineColor = GreRed;
    return fill;
}

TEST(TiledFillForms, HoldEverySetting)
{
    const CGreStartCounter engine;
    // Registered before anything is read, as the readers have to make the styles that a file
    // names. The last line takes the context down again.
    SymRegisterCreators(*HookCreateContext());
    STYLESET styles;
    CStrokedLine line;
    // The same fill also sits inside a line, so it is written and read both on its own and as part
    // of another style.
    line.SetFill(MakeOddFill());
    styles.line = line.Clone();
    styles.fill = MakeOddFill().Clone();
    CTiledFill older = MakeOddFill();
    older.lineColor = older.fillColor; // which these forms have no place for

    for (const uint16_t version : {0x300, 0x400, 0x500, 0x510}) {
        RecordFile file(WriteRecordFile(version, [&](CRecordStream& stream) {
            // The letter behind the record shows that reading stops exactly at its end, neither
            // short of it nor beyond.
            return SymWriteStylesRecord(stream, styles) && stream.WriteValue('x');
        }));
        STYLESET read;
        char next = 0;
        EXPECT_TRUE(SymReadStylesRecord(file.stream, STYLE_ALL, read));
        EXPECT_TRUE(file.stream.ReadValue(next) && next == 'x');
        // Forms 0x300 and 0x400 give back the fill colour for the lines as well, while 0x500 and
        // 0x510 keep the two apart.
        const CFillStyle& expected = version < 0x500 ? older : *styles.fill;
        ASSERT_TRUE(read.fill && read.line);
        EXPECT_TRUE(read.fill->IsEqual(expected)) << version;
        EXPECT_TRUE(static_cast<CStrokedLine&>(*read.line).fill->IsEqual(expected)) << version;
    }

    const ChunkMemory chunk(
        [&](CChunkStream& stream) { return SymWriteStylesChunk(stream, styles); });
    STYLESET read;
    EXPECT_TRUE(chunk.ReadBack([&](CChunkStream& stream) {
        uint32_t tag = 0;
        return stream.ReadValue(tag) && SymReadStylesChunk(stream, STYLE_ALL, read);
    }));
    ASSERT_TRUE(read.fill && read.line);
    // The chunk holds one colour for both, like the older records.
    EXPECT_TRUE(read.fill->IsEqual(older));
    EXPECT_TRUE(static_cast<CStrokedLine&>(*read.line).fill->IsEqual(older));
    HookDestroyContext();
}

TEST(TiledFillForms, RecordsHoldTheseBytes)
{
    const CGreStartCounter engine;
    const Bytes file = WriteRecordFile(
        0x510, [](CRecordStream& stream) { return MakeOddFill().WriteRecord(stream); });
    const Bytes expected{101, 6, 2,    1, 0, 3,    1, 0x2C, 1, 50,  0, 0xF9, 0xFF, 8, 0,  33,
                         0,   6, 0xFF, 4, 1, 0xC2, 1, 0,    0, 255, 0, 0,    0,    0, 255};
    constexpr size_t kHeaderSize = 16;
    // The file has to be longer than what is compared, as the end of the range below is taken as
    // the address of an element that must exist. What follows these bytes isn't looked at.
    ASSERT_GT(file.size(), kHeaderSize + expected.size());
    EXPECT_EQ(Bytes(&file[kHeaderSize], &file[kHeaderSize + expected.size()]), expected);
}

} // namespace
