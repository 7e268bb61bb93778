// Older drawings as documents: what their records become, and what damaged ones do.
#include "engine/engine_start.h"
#include "engine/styles/stroked_line.h"
#include "import/older_writer.h"
#include "import/record_importer.h"
#include "model/creators.h"
#include "model/exchange/symbol_exchange.h"
#include "model/pages/whole_drawing.h"
#include "model/paths/poly_curve_shape.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/group_symbol.h"
#include "model/symbols/picture_symbol.h"
#include "model/symbols/text_symbol.h"
#include "model/tiles/tiled_fill.h"
#include "platform/temporary_folder.h"
#include "storage/damage.h"
#include "storage/document/drawing_document.h"
#include "storage/memory_block.h"
#include "storage/services/hook_registry.h"
#include "storage/stream/record_stream.h"
#include "styles/style_kinds.h"
#include "text/object/drawing_text.h"

#include <gtest/gtest.h>

namespace
{

constexpr COLORREF kRed = RGB(255, 0, 0);
// An inch is 25400 units in a document and 480 in an older drawing, so one old unit becomes 25400
// / 480, about 52.9 new ones. Expected lengths are cut to whole units: 80 old units give 4233 and
// not 4233.3.
constexpr int32_t kInch = 25400, kOldInch = 480;

// A test puts records together with OlderDrawing, loads them by Load or LoadFromMemory and then
// looks at the document in drawing through Pages() and Symbols(). gtest makes a new fixture for
// each test, so the hook context that a test fills ends with it.
class OlderDrawings : public testing::Test
{
protected:
    // The members are made before this body runs, so the engine has been started by the time that
    // creators, style kinds and texts are registered.
    OlderDrawings()
    {
        SymRegisterCreators(*HookCreateContext());
        StyleRegisterKinds();
        TxtRegisterTexts();
        ImpRegister();
    }
    // The body runs before the members go, so the hook context ends while the drawing still
    // exists.
    ~OlderDrawings() override { HookDestroyContext(); }

    bool Load(const OlderDrawing& source) { return Load(source.bytes); }
    // Writes over the one file at path and puts a new document in place of the last. Pointers that
    // came from Pages() or Symbols() before the call are dead after it. The document stays in
    // drawing when loading fails, so that a test can see what is left in it.
    bool Load(const std::string& bytes)
    {
        WriteWholeFile(path, bytes);
        drawing = std::make_unique<CDrawingDoc>();
        drawing->SetPath(path.c_str());
        return drawing->Load();
    }
    // Out of a block that tells the drawing's size before it.
    bool LoadFromMemory(const std::string& bytes, const std::string& behind = "")
    {
        // Nine bytes come first, with the drawing's size from byte 1 on. What is handed over as
        // behind isn't counted in that size.
        const std::string head = OlderBytes(9).Long(1, uint32_t(bytes.size())).bytes;
        // Has to live until the import returns, for the importer is given the handle as a number
        // and no copy of the bytes.
        const MemoryBlock memory(head + bytes + behind);
        drawing = std::make_unique<CDrawingDoc>();
        return ImpImportDrawing(*drawing, "", HandleValue(memory.block), 0, 1);
    }
    // For a drawing that has been loaded: after a cancelled load there is no head object to
    // dereference. The cast to a reference throws std::bad_cast where the head is of another kind,
    // which fails the test at once.
    CPageContainer& Pages() const
    {
        return dynamic_cast<CPageContainer&>(*drawing->contents.GetHeadObject());
    }
    // On a page's first layer.
    std::vector<CSymbol*> Symbols(size_t page = 0) const
    {
        std::vector<CSymbol*> found;
        // A page or layer that isn't there makes at() throw, which gtest reports as a failure of
        // this test, where [] would read beyond the end. The pointers found still belong to the
        // drawing.
        for (CSymbol& symbol : Pages().pages.at(page)->layers.at(0)->symbols) {
            found.push_back(&symbol);
        }
        return found;
    }

    // Members are destroyed in the reverse order: the drawing first, then path and folder, and the
    // engine last. path is made from folder and so has to stay below it.
    const CGreStartCounter engine;
    const TemporaryFolder folder;
    const std::string path = folder.Path("older");
    std::unique_ptr<CDrawingDoc> drawing;
};

// The width and height of a page in old units, with four words of zero behind them. A width of
// 1000 is expected to become 1000 * 25400 / 480 = 52916.
OlderBytes Layout(int width, int height)
{
    return OlderBytes().Word(width).Word(height).Word(0).Word(0).Word(0).Word(0);
}

} // namespace

// The box, the curve, the text, the group and the picture arrive as five symbols. They are checked
// twice, after the import and after a save in the new form, so that what is right in memory alone
// doesn't pass.
TEST_F(OlderDrawings, BecomeSymbolsThatCanBeSaved)
{
    OlderDrawing source;
    // Word 60 is the width of the line: 24 old units are 24 * 25400 / 480 = 1270 new ones, which
    // is the pen size found below.
    source.Add(7, OlderFigure(10, {kOldInch, 0, 2 * kOldInch, kOldInch}, kRed).Word(60, 24));
    // Names the object before it, here the box.
    source.Add(4, "a box");
    // A Bezier curve takes one point to begin with and three for each segment. Six points are 1 +
    // 3 + 2, so the last segment lacks one, and the import has to repeat the sixth point as the
    // seventh.
    source.AddPoints(OlderObject(23, {0, 0, 480, 480}).Byte(62, 0xE1),
                     {{0, 0}, {0, 240}, {240, 480}, {480, 480}, {500, 480}, {500, 500}});
    OlderBytes text = OlderObject(5, {0, 960, 480, 1000});
    source.Add(21, OlderBytes(51).Byte(0, 2));
    // Word 37 counts the letters in the record 8 that follows, and word 39 is the height of the
    // font, 80 * 25400 / 480 = 4233.
    source.Add(7, text.Byte(36, 2).Word(37, 5).Word(39, 80)).Add(8, "Hello");
    // Word 0 tells how many of the next objects belong to the group: the ellipse and the box that
    // is turned over. As that box is left out, one child remains, and the picture behind it stands
    // outside the group again.
    source.Add(60, OlderBytes(36).Word(0, 2).Long(4, 480).Long(8, 480).Long(12, 960).Long(16, 960));
    source.Add(7, OlderFigure(3, {480, 480, 720, 720}, kRed));
    source.Add(7, OlderFigure(10, {9, 9, 0, 0}, kRed)); // turned over, and left out
    OlderBytes image = OlderObject(26, {0, 0, 96, 96});
    // Eight pixels by two, as the box at 36 names the last pixel and not the one after it. A pixel
    // has one bit (word 44), a row two bytes (word 46); there are two rows (word 50) of eight
    // columns (word 52).
    image.Long(20, 0).Long(56, 0xFFFFFF).Box(36, {0, 0, 7, 1}).Word(44, 1).Word(46, 2).Word(48, 1);
    // Eight bytes stand before the pixels, then come two rows of one byte of pixels and one that
    // fills up the row. The length is given because the literal holds zeros, at which a plain C
    // string would end.
    source.Add(7, image.Word(50, 2).Word(52, 8)).Add(32, std::string("12345678\x0F\0\xF0\0", 12));
    ASSERT_TRUE(Load(source));

    for (const bool isSaved : {false, true}) {
        if (isSaved) { // and read again in the new form
            ASSERT_TRUE(drawing->Save(RECORD_RAW_BODY, folder.Path("new").c_str()));
            // The new file is read whole before Load writes its bytes over the older drawing at
            // path. The symbols have to be fetched again after this, since their document is
            // replaced.
            ASSERT_TRUE(Load(ReadWholeFile(folder.Path("new"))));
        }
        const std::vector<CSymbol*> symbols = Symbols();
        ASSERT_EQ(symbols.size(), 5);
        std::string name;
        EXPECT_TRUE(symbols[0]->GetProperties().GetText(PROPID_NAME, name));
        EXPECT_EQ(name, "a box");
        // The box goes from one inch to two across and from zero to one inch down. Half the pen,
        // 635, is added on each side, which is why the top is negative.
        EXPECT_EQ(symbols[0]->GetGeometryBounds(),
                  (RECT{kInch - 635, -635, 2 * kInch + 635, kInch + 635}));
        EXPECT_EQ(ColorToColorRef(symbols[0]->GetFillStyle()->GetColor1()), kRed);
        const auto& line = dynamic_cast<CStrokedLine&>(*symbols[0]->GetLineStyle());
        EXPECT_EQ(line.penSize.cx, 1270);
        EXPECT_EQ(line.penSize.cy, 1270);

        const CPolyCurveShape* const curve = symbols[1]->GetShape()->AsPolyCurve();
        ASSERT_EQ(curve->GetPointCount(), 7); // the last segment is completed
        EXPECT_EQ(curve->GetPoint(6), curve->GetPoint(5));
        EXPECT_NE(symbols[1]->GetLineEndStyle(), nullptr);

        ASSERT_NE(symbols[2]->GetTextObject(), nullptr);
        EXPECT_EQ(symbols[2]->GetTextObject()->GetText(), "Hello");
        EXPECT_EQ(symbols[2]->GetFontRecord()->height, 4233);

        EXPECT_EQ(dynamic_cast<CGroupSymbol&>(*symbols[3]).children.GetCount(), 1);
        EXPECT_EQ(symbols[3]->GetGeometryBounds().left, kInch);
        const CRaster& pixels =
            dynamic_cast<CPictureSymbol&>(*symbols[4]).GetPictureHandle()->image;
        // The two rows differ, so that a picture read from the bottom up or with its bits inverted
        // would show.
        EXPECT_EQ(*pixels.Row(0), 0x0F);
        EXPECT_EQ(*pixels.Row(1), 0xF0);
    }
}

// They would hide what lies below them, in white or in their layer's colour.
TEST_F(OlderDrawings, LeaveFiguresEmptyThatAreOpenOrHaveNoFill)
{
    constexpr uint32_t kEllipse = 3, kPolyline = 8, kRect = 10, kSpline = 19, kBezier = 23;
    OlderDrawing source;
    source.Add(9, OlderBytes().Long(kRed)).Add(10, OlderBytes().Word(1));
    for (const uint32_t type : {kPolyline, kSpline, kBezier}) {
        // The last point lies on the first, so the line comes back to where it began and still
        // counts as open. Four points are also just enough for one Bezier segment.
        source.AddPoints(OlderFigure(type, {0, 0, 480, 480}, kRed),
                         {{0, 0}, {480, 0}, {480, 480}, {0, 0}});
    }
    for (const uint32_t type : {kEllipse, kRect}) {
        // Byte 34 holds the fill, and zero means that there is none. These two are closed figures,
        // unlike those above.
        source.Add(7, OlderFigure(type, {0, 0, 480, 480}, kRed).Byte(34, 0));
    }
    ASSERT_TRUE(Load(source));
    ASSERT_EQ(Symbols().size(), 5);
    const std::vector<uint32_t> picture = PictureOf(*Pages().pages[0]);
    // The picture has red in the third byte, while a COLORREF such as kRed keeps it in the lowest,
    // so the number to count is 0xFF0000 and not kRed.
    const auto inked = std::ranges::count(picture, uint32_t{0xFF0000});
    // Without a lower limit, a page on which the figures were lost would pass as well.
    EXPECT_GT(inked, 100);
    EXPECT_LT(inked, 2000) << "the lines alone";
}

TEST_F(OlderDrawings, RoundBoxesByTheirRadius)
{
    for (const uint8_t version : {1, 2}) { // the first knew one radius
        // 240 old units are half an inch, 12700 new ones. Version 1 is expected to give corners of
        // that size, and version 2 of twice as much, 25400.
        const OlderBytes box = OlderFigure(11, {0, 0, 480, 480}, kRed).Word(47, 240);
        ASSERT_TRUE(Load(OlderDrawing(version).Add(7, box)));
        const auto& shape = dynamic_cast<CRectShape&>(*Symbols().at(0)->GetShape());
        EXPECT_EQ(shape.cornerSize, version == 1 ? kInch / 2 : kInch);
    }
}

// Their tables begin with red. In the oldest drawings the second colour is the one that the first
// isn't.
TEST_F(OlderDrawings, ShowTheColorsOfTheirImages)
{
    constexpr COLORREF kBlue = RGB(0, 0, 255), kWhite = RGB(255, 255, 255);
    // Without a table, version 1 takes the object's colour, 0 here, for the zeros and white for
    // the ones. Version 2 takes the object's colour, red, for the ones and leaves the zeros black.
    // With a table, its first entry is for the zeros and its second for the ones, in both
    // versions.
    constexpr struct {
        uint8_t version;
        bool hasTable;
        COLORREF zeros, ones;
    } cases[] = {
        {1, false, 0, kWhite}, {1, true, kBlue, kRed}, {2, false, 0, kRed}, {2, true, kBlue, kRed}};
    for (const auto& expected : cases) {
        OlderBytes image = OlderObject(26, {0, 0, 96, 96}).Box(36, {0, 0, 7, 0});
        image.Word(44, 1).Word(46, 2).Word(48, 1).Word(50, 1).Word(52, 8);
        OlderDrawing source(expected.version);
        source.Add(7, image.Long(56, expected.version == 1 ? 0 : kRed));
        if (expected.hasTable) source.Add(35, OlderBytes().Long(kBlue).Long(kRed));
        // 0x0F leaves the four pixels on the left at zero and sets the four on the right, so
        // columns 0 and 7 show one colour each.
        source.Add(32, std::string("12345678\x0F\0", 10));
        ASSERT_TRUE(Load(source));
        const CRaster& pixels =
            dynamic_cast<CPictureSymbol&>(*Symbols().at(0)).GetPictureHandle()->image;
        EXPECT_EQ(ColorToColorRef(RasterGetPixel(pixels, {0, 0})), expected.zeros);
        EXPECT_EQ(ColorToColorRef(RasterGetPixel(pixels, {7, 0})), expected.ones);
    }
}

// Four inches wide and three high before that.
TEST_F(OlderDrawings, KeepTurnedPicturesInTheirBounds)
{
    constexpr int32_t kUnit = 53; // about, of the drawing
    // Rotations count tenths of a degree. The picture is 1920 by 1440 old units; turned by 30
    // degrees it is 1920 * 0.866 + 1440 * 0.5 = 2383 wide and 1920 * 0.5 + 1440 * 0.866 = 2207
    // high, and its first corner lies 1920 * 0.5 = 960 below the top.
    constexpr struct {
        int32_t rotation;
        SIZE size;
        POINT corner; // the picture's first, from that of the bounds
        // Taken off the size that the turned picture had. In the last case 1440 by 1920 becomes
        // 1440 - 720 = 720 wide and 1920 + 480 = 2400 high, while its corner at 1440 is still
        // given in the width from before.
        SIZE stretch;
    } cases[] = {{300, {2383, 2207}, {0, 960}, {}},
                 {450, {2376, 2376}, {0, 1358}, {}},
                 {900, {1440, 1920}, {0, 1920}, {}},
                 {2000, {2297, 2010}, {2297, 1353}, {}},
                 {2700, {720, 2400}, {1440, 0}, {720, -480}}};
    for (const auto& turned : cases) {
        SCOPED_TRACE(turned.rotation);
        OlderBytes image = OlderObject(26, {0, 0, turned.size.cx, turned.size.cy});
        image.Word(14, turned.rotation).Word(16, turned.stretch.cx).Word(18, turned.stretch.cy);
        // Four columns by three rows with a byte for each pixel make 12 bytes, and with the eight
        // before them the 20 zeros of record 32.
        image.Box(36, {0, 0, 3, 2}).Word(44, 8).Word(46, 4).Word(48, 1).Word(50, 3).Word(52, 4);
        image.Word(64, turned.corner.x).Word(66, turned.corner.y);
        ASSERT_TRUE(Load(OlderDrawing().Add(7, image).Add(32, std::string(20, '\0'))));
        const RECT bounds = Symbols().at(0)->GetGeometryBounds();
        // One old unit of tolerance, since the sizes in the table are rounded to whole units.
        EXPECT_NEAR(bounds.left, 0, kUnit);
        EXPECT_NEAR(bounds.top, 0, kUnit);
        EXPECT_NEAR(bounds.right, turned.size.cx * kInch / kOldInch, kUnit);
        EXPECT_NEAR(bounds.bottom, turned.size.cy * kInch / kOldInch, kUnit);
    }
}

TEST_F(OlderDrawings, AreSavedWithPicturesThatBringNoColors)
{
    for (const uint16_t version : {0x200, 0x500}) {
        for (const int depth : {4, 8}) {
            SCOPED_TRACE(testing::Message() << std::hex << version << " with " << depth);
            OlderBytes image = OlderObject(26, {0, 0, 96, 96}).Box(36, {0, 0, 1, 0});
            // Two pixels in a row of two bytes. With a depth of 4 both lie in the first byte, with
            // 8 each has its own. No record 35 follows, so the picture has no table of colours.
            image.Word(44, depth).Word(46, 2).Word(48, 1).Word(50, 1).Word(52, 2);
            OlderDrawing source;
            source.Add(7, image).Add(32, "12345678\x12\x34");
            // Stands behind the picture: if that were saved with a length that doesn't fit its
            // bytes, this box would be lost on reading, and the count of two below would fail.
            source.Add(7, OlderFigure(10, {0, 0, 96, 96}, kRed));
            ASSERT_TRUE(Load(source));
            drawing->properties.SetNumber(PROPID_FORMAT_VERSION, version);
            // Without a path, this saves over the older drawing that was loaded. The next line
            // reads that file and has Load write the same bytes there again.
            ASSERT_TRUE(drawing->Save(RECORD_RAW_BODY));
            ASSERT_TRUE(Load(ReadWholeFile(path)));
            ASSERT_EQ(Symbols().size(), 2);
            const CRaster& pixels =
                dynamic_cast<CPictureSymbol&>(*Symbols()[0]).GetPictureHandle()->image;
            EXPECT_EQ(ColorToColorRef(RasterGetPixel(pixels, {1, 0})), 0);
        }
    }
}

TEST_F(OlderDrawings, RepeatTheTilesOfTheirFills)
{
    constexpr uint8_t kOnce = 27, kInRows = 28, kHatch = 0xC0, kSolid = 0x40;
    // In rows, 60 and 70 are the left and top of the tile, which is 100 wide and high. A single
    // tile is placed from the middle of the box to its own, in hundredths of the box: (110 - 500)
    // / 1000 gives -39 and (120 - 500) / 1000 gives -38.
    constexpr struct {
        uint8_t type, fill;
        size_t symbols; // the last one has the tiles
        int offsetX, offsetY;
    } cases[] = {{kInRows, 0, 1, 60, 70},
                 {kInRows, kSolid, 1, 60, 70},
                 {kInRows, kHatch, 2, 60, 70},
                 {kOnce, kSolid, 1, -39, -38}};
    for (const auto& expected : cases) {
        OlderDrawing source;
        OlderBytes outline = OlderObject(expected.type, {100, 100, 1100, 1100});
        source.Add(7, outline.Byte(34, expected.fill).Long(35, kRed).Word(43, 1));
        // The outline that is filled, and after it the tile. Neither becomes a symbol of its own
        // beside the filled one.
        source.Add(7, OlderFigure(10, {0, 0, 1000, 1000}, 0));
        source.Add(7, OlderFigure(3, {60, 70, 160, 170}, 0)).Add(4, "a tile");
        ASSERT_TRUE(Load(source));
        const std::vector<CSymbol*> symbols = Symbols();
        ASSERT_EQ(symbols.size(), expected.symbols);
        const auto& tiles = dynamic_cast<CTiledFill&>(*symbols.back()->GetFillStyle());
        EXPECT_EQ(tiles.layout, expected.type == kOnce ? TILE_SINGLE : TILE_ROWS);
        // A solid fill fits into the tiled one as its background. A hatch doesn't, and takes a
        // symbol of its own in front of the tiles' in the list. In the other cases front() and
        // back() are the same symbol.
        EXPECT_EQ(tiles.hasBackground, expected.fill == kSolid);
        // The comparison serves as the tolerance: 1 for a single tile, 0 for rows.
        EXPECT_NEAR(tiles.placing.offsetX, expected.offsetX, expected.type == kOnce);
        EXPECT_NEAR(tiles.placing.offsetY, expected.offsetY, expected.type == kOnce);
        EXPECT_GT(tiles.GetDrawWeight(), 1);
        EXPECT_EQ(symbols.front()->GetFillStyle()->kind == FILL_HATCH, expected.fill == kHatch);
    }
}

TEST_F(OlderDrawings, ShowLengthsOnTheirLines)
{
    constexpr int32_t kHalfTurn = 1800;
    for (const int32_t rotation : {0, kHalfTurn}) {
        OlderDrawing source;
        for (const int32_t length : {2 * kOldInch, 20}) { // the second is too short
            OlderBytes line = OlderObject(6, {kOldInch, 0, kOldInch + length, 0});
            // Word 14 turns the line, in tenths of a degree, and byte 42 asks for its length to be
            // shown.
            line.Word(14, rotation).Word(34, length).Byte(42, 1).Word(43, 1);
            source.Add(7, line.Long(20, kRed));
        }
        ASSERT_TRUE(Load(source));
        const std::vector<CSymbol*> symbols = Symbols();
        // The long line, its label and the short line, which gets no label.
        ASSERT_EQ(symbols.size(), 3);
        auto& label = dynamic_cast<CGroupSymbol&>(*symbols[1]);
        std::string length;
        // The label holds its words twice, as property 201 and in the text of its last child, and
        // the two must agree.
        EXPECT_TRUE(label.GetProperties().GetText(201, length));
        EXPECT_EQ(length, label.children.GetTail()->symbol->GetTextObject()->GetText());
        // atof stops at the first letter, so a unit behind the number does no harm. 960 old units
        // are 2 inches.
        EXPECT_EQ(std::atof(length.c_str()), 2) << length;
        const POINT centre = GeoRectCentre(label.GetBounds());
        // The line runs from 480 to 1440, so its middle is at 960, two inches. After half a turn
        // about its beginning it runs from 480 to -480, with its middle at 0.
        EXPECT_NEAR(centre.x, rotation ? 0 : 2 * kInch, 100);
        EXPECT_NEAR(centre.y, 0, 500); // the letters' middle, not the box's
        EXPECT_GT(label.GetTransform().a, 0) << "upside down";
        // The line and its label are attached to each other, so both directions are looked at.
        EXPECT_TRUE(label.GetAttached()->Find(symbols[0]));
        EXPECT_TRUE(symbols[0]->GetAttached()->Find(&label));

        const std::string head = OlderBytes(9).Long(1, uint32_t(source.bytes.size())).bytes;
        CSymbolList exchanged;
        ASSERT_TRUE(SymListFromGlobal(exchanged, MemoryBlock(head + source.bytes).block));
        EXPECT_EQ(exchanged.GetHead()->symbol->GetAttachedCount(), 1);
        exchanged.ForgetAllAttached(); // or nobody ever frees them
    }
}

TEST_F(OlderDrawings, LieOnThePagesThatTheyReach)
{
    OlderDrawing source;
    source.Add(27, Layout(1000, 2000)).Add(23, "front");
    // Its middle is at 1000, where the second page begins. Measured from there, its left edge is
    // at -100 * 25400 / 480 = -5291.
    source.Add(7, OlderFigure(10, {900, 0, 1100, 100}, kRed));
    source.Add(7, OlderFigure(10, {1000, 0, 1000, 100}, kRed)); // upright, on the edge
    source.Add(7, OlderFigure(10, {-3000, 0, -2000, 100}, kRed));
    ASSERT_TRUE(Load(source));
    ASSERT_EQ(Pages().pages.size(), 2); // those between them are gone
    ASSERT_EQ(Symbols(0).size(), 1);
    ASSERT_EQ(Symbols(1).size(), 2);
    EXPECT_EQ(Symbols(1)[0]->GetGeometryBounds().left, -5291);
    EXPECT_EQ(Pages().pages[0]->setup.size.cx, 52916);
    std::string name;
    // Record 23 names the layer, and the page that isn't the first has to get the name as well.
    EXPECT_TRUE(Pages().pages[1]->layers[0]->GetProperties().GetText(PROPID_NAME, name));
    EXPECT_EQ(name, "front");

    // With this answer the objects aren't spread over pages: the three of them share one. Its
    // width, 105833, is 2000 * 25400 / 480, twice that of a single page above.
    HookRegister<CancelHook>(HOOK_IMPORT_FLAGS, [] { return uint16_t{1}; });
    ASSERT_TRUE(Load(source));
    EXPECT_EQ(Pages().pages.size(), 1);
    EXPECT_EQ(Symbols().size(), 3);
    EXPECT_EQ(Pages().pages[0]->setup.size.cx, 105833);
}

TEST_F(OlderDrawings, MayReachFartherThanAnyPage)
{
    OlderDrawing source;
    source.Add(25, OlderBytes().Word(1)).Add(27, Layout(1000, 10000)); // an inch for each unit
    // At an inch for each unit, 200000 becomes 200000 * 25400 = 5,080,000,000, more than a signed
    // number of 32 bits can hold. The import has to succeed all the same.
    source.Add(60, OlderBytes(36).Word(0, 1).Long(12, 1100).Long(16, 200'000));
    source.Add(7, OlderFigure(10, {0, 0, 1100, 100}, kRed));
    EXPECT_TRUE(Load(source));
}

TEST_F(OlderDrawings, JoinLinesThatMeet)
{
    OlderDrawing source;
    source.AddPoints(OlderObject(8, {0, 0, 10, 10}), {{0, 0}, {10, 10}});
    // Points count from the corner of their object's box, so this line goes from 10, 10 over 20,
    // 10 to 20, 20 and begins where the first one ends.
    source.AddPoints(OlderObject(8, {10, 10, 20, 20}), {{0, 0}, {10, 0}, {10, 10}});
    source.AddPoints(OlderObject(8, {0, 0, 10, 5}), {{10, 5}, {0, 0}}); // before the first
    source.Add(5, OlderBytes().Long(0)); // the next ones don't touch this
    source.AddPoints(OlderObject(8, {20, 20, 30, 30}), {{0, 0}, {10, 10}});
    ASSERT_TRUE(Load(source));
    ASSERT_EQ(Symbols().size(), 2);
    const CPolyCurveShape& joined = *Symbols()[0]->GetShape()->AsPolyCurve();
    ASSERT_EQ(joined.GetPointCount(), 5);
    // The third line comes first in the joined one, for it ends where the first begins: 10, 5
    // becomes 529, 264. The five points are 10, 5; 0, 0; 10, 10; 20, 10 and 20, 20, as a point
    // that two lines share is kept once.
    EXPECT_EQ(joined.GetPoint(0), (POINT{529, 264}));
    EXPECT_EQ(joined.GetPoint(4), (POINT{1058, 1058}));
    EXPECT_EQ(Symbols()[0]->GetGeometryBounds(), (RECT{0, 0, 1058, 1058}));
}

TEST_F(OlderDrawings, ComeInTwoVersionsAndInMemory)
{
    for (const uint8_t version : {1, 2}) {
        OlderDrawing source(version);
        source.Add(19, std::string(300, '\xFF')); // a long one, and one of runs
        ASSERT_TRUE(Load(source));
        std::string text;
        EXPECT_TRUE(drawing->properties.GetText(PROPID_DOCTEXT, text));
        EXPECT_EQ(text, std::string(300, '\xFF'));
        // A drawing without objects still has a page with one layer.
        EXPECT_EQ(Pages().pages.size(), 1);
        EXPECT_EQ(Pages().pages[0]->layers.size(), 1);
    }
    EXPECT_FALSE(Load(std::string("\x01\xFF\x03", 3)));
    EXPECT_FALSE(Load(std::string("\x02\xFF\x02\x02", 4)));

    const OlderDrawing source = OlderDrawing().Add(7, OlderFigure(10, {0, 0, 9, 9}, kRed));
    // The same drawing stands a second time behind the size that the head tells. One symbol, not
    // two, proves that reading stops there.
    EXPECT_TRUE(LoadFromMemory(source.bytes, source.bytes)); // the rest is of no concern
    EXPECT_EQ(Symbols().size(), 1);
    EXPECT_FALSE(LoadFromMemory(""));
    // Neither a path nor a block: this has to be refused as well.
    EXPECT_FALSE(ImpImportDrawing(*drawing, "", 0, 0, 1));
}

// Half as wide and twice as high as they were, wherever the group's member begins, and whether the
// group was turned before. None reaches the next page.
TEST_F(OlderDrawings, KeepStretchedObjectsInTheirPlace)
{
    // The origin is where the member's zero comes to lie when the group is half as wide and twice
    // as high. A member that begins at 96 needs 480 - 96 / 2 = 432 and 480 - 96 * 2 = 288. With a
    // quarter turn the origin is the bottom of the box, 1440.
    constexpr struct {
        int32_t begin;
        POINT origin;
        int32_t rotation;
    } groups[] = {{0, {480, 480}, 0}, {96, {432, 288}, 0}, {0, {480, 1440}, 900}};
    for (const auto& [begin, origin, rotation] : groups) {
        SCOPED_TRACE(testing::Message() << begin << ", " << rotation);
        OlderBytes group = OlderObject(2, {480, 480, 720, 1440}).Word(2, origin.x);
        OlderDrawing source(1);
        // The stretched objects end at 720, within the page's width of 800. Without the stretching
        // the second box would reach 960 and cross the edge.
        source.Add(27, Layout(800, 2000));
        // Words 16 and 18 are taken off the size: 480 - 240 = 240 across and 480 + 480 = 960 down.
        group.Word(4, origin.y).Word(14, rotation).Word(16, 240).Word(18, -480);
        source.Add(7, group.Word(38, 1));
        source.Add(7, OlderFigure(10, {begin, begin, begin + 480, begin + 480}, kRed));
        constexpr uint32_t kWideButHidden = 3 << 3 | 5; // a line that only the bounds know
        OlderBytes box = OlderFigure(10, {480, 480, 960, 960}, kRed).Byte(1, kWideButHidden);
        // These bounds go 24 units beyond the stretched box of 480, 480, 720, 1440 on each side,
        // for the hidden line. The geometry must come out without them.
        source.Add(7, box.Box(6, {456, 456, 744, 1464}).Word(16, 240).Word(18, -480));
        ASSERT_TRUE(Load(source));
        EXPECT_EQ(Pages().pages.size(), 1);
        ASSERT_EQ(Symbols().size(), 2);
        for (CSymbol* const symbol : Symbols()) {
            EXPECT_EQ(symbol->GetGeometryBounds(), (RECT{kInch, kInch, kInch * 3 / 2, 3 * kInch}));
        }
    }
}

TEST_F(OlderDrawings, AreExchangedWithoutTheirPages)
{
    OlderDrawing source;
    source.Add(27, Layout(1000, 2000));
    // Comes first in the drawing but lies beyond the page's width of 1000, so the list is expected
    // to have it last: the objects go by page and not by their order in the records.
    source.Add(7, OlderFigure(10, {1200, 0, 1300, 100}, kRed)).Add(4, "second page");
    source.Add(7, OlderFigure(10, {0, 0, 100, 100}, kRed)).Add(4, "first page");
    const std::string head = OlderBytes(9).Long(1, uint32_t(source.bytes.size())).bytes;
    CSymbolList list;
    ASSERT_TRUE(SymListFromGlobal(list, MemoryBlock(head + source.bytes).block));
    std::string names;
    for (const CSymbol& symbol : list) {
        std::string name;
        EXPECT_TRUE(symbol.GetProperties().GetText(PROPID_NAME, name));
        names += name + ", ";
    }
    EXPECT_EQ(names, "first page, second page, ");
    // A drawing without its head, a head that promises bytes that don't follow, and ten bytes that
    // are neither.
    for (const std::string& other : {source.bytes, head, std::string("1234567890")})
        EXPECT_FALSE(SymListFromGlobal(list, MemoryBlock(other).block));
}

TEST_F(OlderDrawings, StopAtAnyObjectWhenTheHostWantsIt)
{
    // Static, since a lambda that is handed over as a plain function can't capture. It is set to
    // zero here because statics outlive the test when tests are repeated.
    static int records;
    records = 0;
    // The third call alone gets a 1. If loading went on after it, the count checked below would be
    // higher than 3.
    HookRegister<CancelHook>(HOOK_LOAD_CANCEL, [] { return uint16_t(++records == 3); });
    OlderDrawing source;
    for (int i = 0; i < 5; ++i) {
        source.Add(7, OlderFigure(10, {0, 0, 9, 9}, kRed));
    }
    EXPECT_FALSE(Load(source));
    EXPECT_EQ(records, 3);
    EXPECT_EQ(drawing->contents.GetHeadObject(), nullptr);
}

// Not of those that these become in memory.
TEST_F(OlderDrawings, TellTheHostOfTheBytesThatWereRead)
{
    static size_t told;
    HookRegister<NumberHook>(HOOK_LOAD_PROGRESS, [](uint32_t bytes) { told += bytes; });
    constexpr uint8_t kPacked = 95, kPlain = 150;
    const std::string body(50000, '\0');
    // The body of 50000 zeros comes twice, once as a record that shrinks in the file. The host has
    // to hear of the size that the drawing has there, not of what the bodies unpack to.
    const OlderDrawing source = OlderDrawing().Add(kPacked, body).Add(kPlain, body).Add(4, "end");
    told = 0;
    ASSERT_TRUE(LoadFromMemory(source.bytes));
    // The nine bytes of the head that LoadFromMemory puts before the drawing aren't told.
    EXPECT_EQ(told, source.bytes.size());

    WriteWholeFile(path, source.bytes);
    told = 0;
    ASSERT_TRUE(ImpImportDrawing(*drawing, path.c_str(), 0, 0, 0));
    EXPECT_EQ(told, source.bytes.size());
}

TEST_F(OlderDrawings, AskTheHostOnceForItsRecords)
{
    static std::string taken;
    constexpr uint8_t kLeft = 40, kRead = 41, kReadTwice = 42, kRefused = 43;
    HookRegister<ImportRecordHook>(
        HOOK_IMPORT_RECORD_QUERY, [](CRecordImporter& importer, uint32_t type, uint32_t) {
            RecordBody body;
            taken += std::to_string(type) + ":";
            // The type says how often the hook reads the body: 40 not at all, 41 once, 42 twice.
            // 43 reads nothing and hands the record back by returning 0.
            for (uint32_t reads = type == kRefused ? kLeft : type; reads > kLeft; --reads) {
                importer.ReadBody(body);
                taken += std::string(body.bytes.begin(), body.bytes.end()) + ";";
            }
            return uint16_t(type != kRefused);
        });
    OlderDrawing source;
    for (const uint8_t type : {kLeft, kRead, kReadTwice, kRefused})
        source.Add(type, "body").Add(7, OlderFigure(10, {0, 0, 9, 9}, kRed));
    taken.clear();
    ASSERT_TRUE(Load(source));
    // The second reading for 42 finds nothing left, hence the empty piece between the semicolons.
    // Each type appears once, also the refused one.
    EXPECT_EQ(taken, "40:41:body;42:body;;43:");
    // The box after each record is found, however much of the body the hook has read.
    EXPECT_EQ(Symbols().size(), 4);
}

// Objects of other programs and of hosts can't be held without these, and damage hides what follows
// it. Zeros at the end only fill up the file.
TEST_F(OlderDrawings, KeepTheirFilesForWhatIsLeftOut)
{
    OlderDrawing embedded, hosted;
    embedded.Add(61, OlderBytes().Long(1)).Add(63, "embedded");
    hosted.Add(44, OlderBytes().Word(1)).Add(7, OlderObject(10, {0, 0, 9, 9}));
    const std::string whole = OlderDrawing().Add(7, OlderFigure(10, {0, 0, 9, 9}, kRed)).bytes;
    const std::string zeros(512, '\0'), cutText("\x09\x13text");
    const struct {
        std::string bytes;
        bool isWhole;
    } cases[] = {{whole, true},
                 {whole + zeros[0], true},
                 {whole + zeros, true},
                 {whole + zeros + "more", false},
                 {whole + std::string(512, '\xFF') + "more", false},
                 {whole + cutText, false},
                 {whole + cutText[0], false},
                 {embedded.bytes, false},
                 {hosted.bytes, false}};
    const std::string other = folder.Path("other.qvx");
    for (const auto& expected : cases) {
        SCOPED_TRACE(&expected - cases);
        ASSERT_TRUE(Load(expected.bytes));
        CDrawingDoc another; // others can't write the file as long as it is open
        another.SetPath(path.c_str());
        ASSERT_TRUE(another.Load());
        EXPECT_FALSE(another.Save(RECORD_RAW_BODY));
        // To another path, saving works for each case, because the older file stays as it is.
        EXPECT_TRUE(drawing->Save(RECORD_RAW_BODY, other.c_str()));
        std::filesystem::remove(other);
        // Loaded anew, so that the save over the file itself is that of a document which hasn't
        // been saved elsewhere.
        ASSERT_TRUE(Load(expected.bytes));
        EXPECT_EQ(drawing->Save(RECORD_RAW_BODY), expected.isWhole);
    }
}

// The seed is fixed; set QVX_FUZZ_ROUNDS to a large number to look for new faults.
TEST_F(OlderDrawings, DoNoHarmWhenDamaged)
{
    OlderDrawing source;
    source.Add(27, Layout(300, 300)).Add(30, OlderBytes(6).Byte(0, 1)).Add(23, "front");
    source.Add(21, OlderBytes(51)).Add(28, OlderBytes(17).Byte(0, 40)).Add(2, "face");
    source.Add(60, OlderBytes(36).Word(0, 2).Long(12, 200).Long(16, 200));
    for (uint8_t type = 0; type < 31; ++type) { // each with any record that one of them reads
        OlderBytes object = OlderFigure(type, {0, 0, 200, 200}, kRed);
        // From type 12 on the sum is larger than a byte, of which the low part alone can stay:
        // 0x101 becomes 0x01. The high half thus runs through its 16 values while the low half
        // remains 1.
        source.Add(7, object.Byte(34, 0x41 + 0x10 * type).Word(41, 2).Word(43, 1));
        source.Add(6, OlderBytes(8)).Add(8, "abc").Add(32, std::string(40, 'a')).Add(4, "name");
    }
    source.Add(7, OlderObject(6, {0, 0, 900, 0}).Word(38, 900).Byte(42, 1)); // shows its length
    source.Add(61, OlderBytes().Long(2)).Add(63, "embedded").Add(63, "data");
    source.Add(44, OlderBytes().Word(1)).Add(7, OlderObject(10, {0, 0, 9, 9}));

    const char* const wanted = std::getenv("QVX_FUZZ_ROUNDS");
    // Text that isn't a number gives no rounds, and then the last check fails, as 0 isn't greater
    // than 0.
    const long rounds = wanted ? std::atol(wanted) : 300;
    std::minstd_rand random(7);
    long loaded = 0;
    for (long round = 0; round < rounds; ++round) {
        // A fresh copy for each round, so that damage doesn't pile up.
        std::string bytes = source.bytes;
        Damage(bytes, random);
        // Cuts off up to 99 bytes. The drawing has to stay longer than that, or the size would
        // wrap around.
        bytes.resize(bytes.size() - random() % 100);
        // Odd rounds go through the file and even ones through memory. A refusal is a good answer
        // to damage.
        if (!(round % 2 ? Load(bytes) : LoadFromMemory(bytes))) continue;
        ++loaded;
        // Drawing and saving use what the import made of the bytes, as harm may show no sooner
        // than there. The result of the save doesn't matter.
        PictureOf(*Pages().pages[0]);
        drawing->Save(RECORD_RAW_BODY, folder.Path("new").c_str());
    }
    // If nearly all rounds were refused, the lines above would hardly be reached and the test
    // would prove little.
    EXPECT_GT(loaded, rounds / 4);
}
