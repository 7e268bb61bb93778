// Drawings in files of every version: a save gives back what a load found, and each older version
// converts what it can't hold.
#include "model/symbols/opaque_symbols.h"
#include "model/symbols/shape_list_symbol.h"
#include "storage/stream/chunk_stream.h"
#include "whole_drawing.h"

namespace
{

// Most tests here go through these forms, save a drawing in each, load it and compare bytes,
// pictures or bounds with what was there before. Where a file is written a second time from what
// was loaded, equal bytes show that the load lost nothing and the save added nothing. The rest
// look at what becomes of symbols that a version can't hold, and at a stream that takes one page.
// Forms below 0x300 are chunks, the others records, plain or packed.
constexpr struct FORM {
    uint16_t version;
    uint32_t flags;
} kForms[] = {
    {0x100, CHUNK_PLAIN_BLOCKS},
    {0x100, CHUNK_RUN_LENGTH_BLOCKS},
    {0x200, CHUNK_PLAIN_BLOCKS},
    {0x200, CHUNK_RUN_LENGTH_BLOCKS},
    {0x300, RECORD_PLAIN_FILE | RECORD_RAW_BODY},
    {0x300, RECORD_PLAIN_FILE | RECORD_PACKED_BODY},
    {0x400, RECORD_PLAIN_FILE | RECORD_RAW_BODY},
    {0x400, RECORD_PLAIN_FILE | RECORD_PACKED_BODY},
    {0x500, RECORD_PLAIN_FILE | RECORD_RAW_BODY},
    {0x500, RECORD_PLAIN_FILE | RECORD_PACKED_BODY},
    {0x500, RECORD_COMPOUND_FILE | RECORD_PACKED_BODY},
    {0x510, RECORD_PLAIN_FILE | RECORD_RAW_BODY},
};

// The version has to be set before the save, which takes from the properties what to write. A
// failed save ends only this function, not the test that called it.
void SaveAs(CDrawingDoc& drawing, const std::string& path, const FORM& form)
{
    drawing.properties.SetNumber(PROPID_FORMAT_VERSION, form.version);
    ASSERT_TRUE(drawing.Save(form.flags, path.c_str()));
}

// What a file of that version holds for it; null when it is no picture.
CRefHandle<CPictureSymbol> SaveAsPicture(CSymbol& symbol, const std::string& path, uint16_t version)
{
    CDrawingDoc original, drawing;
    auto pages = std::make_unique<CPageContainer>();
    pages->AddPage().AddLayer().symbols.AddTail(&symbol);
    original.contents.Insert(std::move(pages));
    SaveAs(original, path, {version, RECORD_PLAIN_FILE | RECORD_RAW_BODY});
    drawing.SetPath(path.c_str());
    if (!drawing.Load()) return {};
    const CSymbolRef read = PagesOf(drawing).pages[0]->layers[0]->symbols.GetHead()->symbol;
    return CRefHandle<CPictureSymbol>(dynamic_cast<CPictureSymbol*>(read.Get()));
}

TEST_F(WholeDrawings, ASaveGivesBackWhatALoadFound)
{
    const std::string again = folder.Path("again.qvx");
    for (const FORM& form : kForms) {
        SCOPED_TRACE(testing::Message() << std::hex << form.version << ' ' << form.flags);
        CDrawingDoc original, drawing;
        FillDrawing(original, form.version, false);
        PictureOf(*PagesOf(original).pages[0]); // its symbols know their bounds now
        SaveAs(original, path, form);
        drawing.SetPath(path.c_str());
        ASSERT_TRUE(drawing.Load());
        // Only then do both drawings know equally much when they are saved, and the bytes can be
        // compared.
        PictureOf(*PagesOf(drawing).pages[0]); // texts measure themselves again
        SaveAs(drawing, again, form);
        // Compared as a bool, so that a failure doesn't print two whole files.
        EXPECT_TRUE(ReadWholeFile(again) == ReadWholeFile(path));

        ASSERT_EQ(PagesOf(drawing).pages.size(), 3u);
        EXPECT_EQ(PagesOf(drawing).currentPage, 1);
        for (int i = 0; i < 3; ++i) {
            CPage &page = *PagesOf(original).pages[i], &read = *PagesOf(drawing).pages[i];
            EXPECT_EQ(read.layers.size(), page.layers.size());
            // The pages have -1, 0 and 1 as their current layers, so the case without one is
            // covered too.
            EXPECT_EQ(read.currentLayer, i - 1);
            EXPECT_TRUE(PictureOf(read) == PictureOf(page)) << "page " << i;
        }
    }
}

constexpr RECT kElsewhere{5000, 6000, 7000, 8000};

// Files tell that it lies elsewhere.
template <class Symbol> struct Misplaced : Symbol {
    using Symbol::drawingBounds;
    using Symbol::Symbol;
    void Misplace()
    {
        // Both bounds are asked for first, so that they count as known. Otherwise the next
        // question would work them out and write over the wrong ones.
        this->GetBounds();
        this->GetGeometryBounds();
        drawingBounds = this->geometryBounds = kElsewhere;
    }
};

// Groups don't learn of all that happens to their members, and other computers have other fonts.
// What is found out here isn't for them.
TEST_F(WholeDrawings, FindSymbolsWhereverTheirFilesPlaceThem)
{
    const std::string again = folder.Path("again.qvx"), seenTwice = folder.Path("twice.qvx");
    const auto find = [](CDrawingDoc& drawing) {
        std::vector<RECT> found;
        for (CSymbol& symbol : PagesOf(drawing).pages[0]->layers[0]->symbols)
            found.push_back(symbol.GetBounds());
        return found;
    };
    for (const FORM& form : kForms) {
        SCOPED_TRACE(testing::Message() << std::hex << form.version << ' ' << form.flags);
        CDrawingDoc original, drawing, seen;
        auto pages = std::make_unique<CPageContainer>();
        CSymbolList& list = pages->AddPage().AddLayer().symbols;
        std::vector<RECT> places;
        // Notes where the symbol really is before misplacing it; the other way round the wrong
        // place would be noted. For symbols that are kept, the place from the file is what a
        // reader has to believe.
        const auto add = [&](auto* symbol, bool isKept = false) {
            list.AddTail(symbol);
            places.push_back(isKept ? kElsewhere : symbol->GetBounds());
            symbol->Misplace();
        };
        auto* const group = new Misplaced<CGroupSymbol>;
        group->children.AddTail(new CShapeSymbol(new CRectShape({0, 0, 300, 300})));
        // The group has moved with its member, so its true place is 1000 further right than the
        // rectangle says.
        group->MoveBy({1000, 0});
        add(group);
        auto* const words = new Misplaced<CGroupSymbol>;
        AddText(words->children, {200, 200}).SetText("words");
        words->Scale({}, 2, 2);
        add(words);
        // Here the words are part of an outline and not of a group, so their bounds come by way of
        // the shape.
        auto* const letters = new CCompoundShape;
        AddText(letters->members, {200, 200}).SetText("words");
        add(new Misplaced<CShapeSymbol>(letters));
        auto* const stretched = new Misplaced<CShapeSymbol>(new CRectShape({0, 0, 300, 300}));
        stretched->Scale({}, 2, 2);
        add(stretched);
        // The same line with two kinds of heads. With 11 the true bounds have to be found again;
        // with 0 the place in the file stands.
        for (const uint32_t round : {11u, 0u}) {
            const CArrowheads heads(2, round);
            auto* const arrow = new Misplaced<CShapeSymbol>(new CLineShape({0, 0}, {300, 300}));
            arrow->SetLineEndStyle(&heads, 0);
            add(arrow, round == 0);
        }
        add(new Misplaced<CGroupSymbol>, true); // nothing of it shows
        original.contents.Insert(std::move(pages));
        SaveAs(original, path, form);

        drawing.SetPath(path.c_str());
        ASSERT_TRUE(drawing.Load());
        SaveAs(drawing, again, form);
        // Nobody has asked for bounds yet, so the wrong places go back into the file just as they
        // were read.
        EXPECT_TRUE(ReadWholeFile(again) == ReadWholeFile(path));
        // Asking for them finds the true places, whatever the file says.
        EXPECT_EQ(find(drawing), places);
        // Saved once more after the question, over the file from before. A second reader still
        // finds the same places, and its own save after asking gives the same bytes.
        SaveAs(drawing, again, form);
        seen.SetPath(again.c_str());
        ASSERT_TRUE(seen.Load());
        EXPECT_EQ(find(seen), places);
        SaveAs(seen, seenTwice, form);
        EXPECT_TRUE(ReadWholeFile(seenTwice) == ReadWholeFile(again));
        const bool isPacked = (form.flags & RECORD_PACKED_BODY) == RECORD_PACKED_BODY;
        if (isPacked) continue; // there equal boxes take next to nothing
        // The bounds that were found out are left out of the file, which makes it smaller than the
        // first, where wrong ones were written.
        EXPECT_LT(ReadWholeFile(again).size(), ReadWholeFile(path).size());
    }
}

// There the file tells how far it is from tile to tile, but words may be wider here. The next file
// tells the same, whoever has looked at them.
TEST_F(WholeDrawings, KeepTheWordsInTilesApart)
{
    const std::string again = folder.Path("again.qvx");
    // Saves a shape filled with a tile of words, whose stated box is narrower by less on both
    // sides, and returns how it looks after a load. A negative number makes the box wider. The
    // loaded drawing is saved and read a second time, and that must look the same.
    const auto getPicture = [&](const FORM& form, uint16_t recolor, int32_t less) {
        const auto tile = MakeRef<Misplaced<CGroupSymbol>>();
        AddText(tile->children, {0, 0}).SetText("words");
        const RECT box = tile->GetBounds();
        // With 100 the box is 200 narrower than the words, with -100 it is 200 wider.
        tile->drawingBounds = {box.left + less, box.top, box.right - less, box.bottom};
        CTiledFill tiles;
        tiles.SetTile(tile);
        tiles.layout = TILE_ROWS;
        tiles.recolor = recolor;
        tiles.lineColor = GreRed;
        CDrawingDoc original, drawing, seen;
        auto pages = std::make_unique<CPageContainer>();
        auto* const symbol = new CShapeSymbol(new CRectShape({0, 0, 5000, 4000}));
        pages->AddPage().AddLayer().symbols.AddTail(symbol);
        symbol->SetFillStyle(&tiles, 0);
        symbol->GetBounds();
        original.contents.Insert(std::move(pages));
        SaveAs(original, path, form);
        drawing.SetPath(path.c_str());
        // Not ASSERT_TRUE, which can't be used in a function that returns a value.
        EXPECT_TRUE(drawing.Load());
        const std::vector<uint32_t> picture = PictureOf(*PagesOf(drawing).pages[0]);
        SaveAs(drawing, again, form);
        // The bytes are compared only for tiles that keep their colours; for the others just the
        // pictures count.
        EXPECT_TRUE(recolor || ReadWholeFile(again) == ReadWholeFile(path));
        seen.SetPath(again.c_str());
        EXPECT_TRUE(seen.Load());
        EXPECT_TRUE(PictureOf(*PagesOf(seen).pages[0]) == picture);
        return picture;
    };
    for (const FORM& form : kForms) {
        // The plus turns the enumerator into an int, so that both entries of the list have one
        // type.
        for (const uint16_t recolor : {0, +TILE_RECOLOR_LINE}) {
            SCOPED_TRACE(testing::Message() << std::hex << form.version << ' ' << recolor);
            const std::vector<uint32_t> picture = getPicture(form, recolor, 0);
            // A box too narrow for the words changes nothing, because the tiles stay as far apart
            // as the words need. A box that is too wide is believed, and the picture differs. So
            // the larger of the two distances is what counts.
            EXPECT_TRUE(getPicture(form, recolor, 100) == picture);
            EXPECT_FALSE(getPicture(form, recolor, -100) == picture);
        }
    }
}

TEST_F(WholeDrawings, BlendsLookTheSameInEveryVersion)
{
    for (const FORM& form : kForms) {
        SCOPED_TRACE(testing::Message() << std::hex << form.version << ' ' << form.flags);
        CDrawingDoc original, drawing;
        FillDrawing(original, form.version);
        SaveAs(original, path, form);
        drawing.SetPath(path.c_str());
        ASSERT_TRUE(drawing.Load());
        // The drawing that was loaded has to make its blends again from what this version holds of
        // them, so pictures are compared here and not bytes.
        EXPECT_TRUE(PictureOf(*PagesOf(drawing).pages[0]) ==
                    PictureOf(*PagesOf(original).pages[0]));
    }
}

TEST_F(WholeDrawings, NothingCountsAsDamagedInWhatASaveWrote)
{
    for (const FORM& form : kForms) {
        SCOPED_TRACE(testing::Message() << std::hex << form.version << ' ' << form.flags);
        CDrawingDoc original, drawing;
        FillDrawing(original, form.version);
        SaveAs(original, path, form);
        original.ReleaseWorkingCopy(); // and with it the file
        drawing.SetPath(path.c_str());
        ASSERT_TRUE(drawing.Load());
        // Without a path the drawing goes back to its own file. The original had to let go of that
        // before.
        EXPECT_TRUE(drawing.Save(form.flags));
    }
}

// Older records hold no turned pictures, but images of them, whatever raster operation these had.
TEST_F(WholeDrawings, TurnedPicturesKeepTheirPixels)
{
    constexpr int32_t side = 400, inch = 25400;
    CRaster grey = RasterMake(side, side, 24);
    // Each byte is 100, so each pixel is the same grey, whichever way the image is turned.
    std::ranges::fill(grey.pixels, uint8_t{100});
    const CPictureHandleRef image(new CPictureHandle(grey));
    // The pixel box includes its last row and column, hence side - 1.
    const CSymbolRef picture(
        new CPictureSymbol(image.Get(), {0, 0, side - 1, side - 1}, {0, 0, inch, inch}, SRCAND));
    picture->Rotate({0, 0}, 900);
    const auto upright = SaveAsPicture(*picture, path, 0x300);
    ASSERT_TRUE(upright && upright->GetPictureHandle());
    // Turning may add or lose a pixel at the edges, so two are allowed for.
    EXPECT_NEAR(upright->GetPictureHandle()->image.width, side, 2);
    EXPECT_NEAR(upright->GetPictureHandle()->image.height, side, 2);
    // With SRCAND the colour depends on what lies below: on white 255 & 100 gives 100, on black it
    // would give 0. The middle pixel is far from edges that the turn may have mixed.
    EXPECT_EQ(
        ColorToColorRef(RasterGetPixel(upright->GetPictureHandle()->image, {side / 2, side / 2})),
        RGB(100, 100, 100));
}

// Page files have images of at most 8 bits in place of the groups and pictures that ask for it.
TEST_F(WholeDrawings, MarkedSymbolsBecomeImages)
{
    constexpr int32_t side = 40, size = 10000;
    CRaster colorful = RasterMake(side, side, 24);
    // All 1600 pixels differ: i / 8 runs from 0 to 199 and tells the groups of eight apart, and
    // the lowest bits of i tell the pixels within a group. An image of 8 bits can't hold so many
    // colours and has to choose.
    for (uint32_t i = 0; i < side * side; ++i)
        RasterSetPixel(colorful, {int32_t(i % side), int32_t(i / side)},
                       ColorRGB(uint8_t(i), uint8_t(i / 8), 0));
    const CPictureHandleRef image(new CPictureHandle(colorful));
    const auto picture = MakeRef<CPictureSymbol>(image.Get(), PIXELBOX{0, 0, side - 1, side - 1},
                                                 RECT{0, 0, size, size});
    const auto group = MakeRef<CGroupSymbol>(SYMTYPE_GROUP);
    // A clone, so that the mark which the loop sets on the picture doesn't reach the one in the
    // group. There the group alone asks to become an image.
    group->children.AddTail(picture->CloneSymbol().Get());
    for (const CSymbolRef& symbol : {CSymbolRef(picture), CSymbolRef(group)}) {
        symbol->ChangeProperties().SetTextByName("WKFOutputAsImage", "yes");
        const auto stored = SaveAsPicture(*symbol, path, 0x510);
        // For the group this is the real question: without the mark a group would come back, and
        // the handle would be null.
        ASSERT_TRUE(stored && stored->GetPictureHandle());
        EXPECT_EQ(stored->GetPictureHandle()->image.bitsPerPixel, 8u);
        // The image may be a little larger or smaller than the symbol, by 1 in 100 at most.
        EXPECT_NEAR(stored->GetBounds().right, size, size / 100);
    }
}

// Readers refuse a drawing that repeats too much. Copies share their outlines and what lies in
// their tiles, which files name again, but only as often as readers take it.
TEST_F(WholeDrawings, OpenHoweverOftenTheyRepeatWhatTheyHold)
{
    CHatchFill dear;
    // Ten lines of a custom style make this hatch costly to draw, so that a few hundred copies
    // weigh enough to matter.
    dear.lines.assign(10, {.style = HATCHLINE::kCustom, .spacing = 900, .dashPattern = 1});
    const auto member = MakeRef<CShapeSymbol>(new CRectShape({0, 0, 90, 90}));
    member->SetFillStyle(&dear, 0);
    const CRefHandle<CCompoundShape> outline(new CCompoundShape);
    // The outline holds a clone, while the tiles hold the member itself.
    outline->members.AddTail(member->CloneSymbol().Get());
    CTiledFill tiles;
    tiles.SetTile(member);
    CBlendSymbol blend(
        {MakeRef<CShapeSymbol>(new CRectShape({0, 0, 90, 90})), member->CloneSymbol()},
        {{{0}, {1}, 1}});
    blend.GetBounds(); // makes its step
    for (const FORM& form : kForms) {
        SCOPED_TRACE(testing::Message() << std::hex << form.version << ' ' << form.flags);
        CDrawingDoc original, drawing;
        auto pages = std::make_unique<CPageContainer>();
        CSymbolList& list = pages->AddPage().AddLayer().symbols;
        for (int i = 0; i < 200; ++i) {
            // Each round adds three symbols that share something with those of the other rounds:
            // the outline, the tile, or what the blend holds. That makes 600 symbols on the page.
            list.AddTail(new CShapeSymbol(outline.Get()));
            list.AddTail(new CShapeSymbol(new CRectShape({0, 0, 90, 90})));
            list.GetTail()->symbol->SetFillStyle(&tiles, 0);
            list.AddTail(blend.CloneSymbol().Get());
        }
        original.contents.Insert(std::move(pages));
        SaveAs(original, path, form);
        drawing.SetPath(path.c_str());
        ASSERT_TRUE(drawing.Load());
        CPage& read = *PagesOf(drawing).pages[0];
        // That is 4194304, or more than 20000 for each of the 200 rounds.
        EXPECT_GT(read.layers[0]->symbols.GetDrawWeight(), 1u << 22); // or nothing was to be seen
        EXPECT_TRUE(PictureOf(read) == PictureOf(*PagesOf(original).pages[0]));
        // About 400 bytes for each of the 600 symbols. Without naming again what is shared the
        // file would grow well beyond what the copies need.
        EXPECT_LT(ReadWholeFile(path).size(), 250'000u);
    }
}

// What is left of it after a save in each version.
TEST_F(WholeDrawings, OlderVersionsConvertWhatTheyCannotHold)
{
    // Each row has a function that tells one thing about the loaded page as text, and what it
    // should say for each version. Forms of version 0x100 use the column for 0x200.
    const struct {
        const char* what;
        std::string (*tell)(const CPage& page);
        const char *in200, *in300, *in400, *in500, *in510;
    } table[] = {
        {"turned points become a path",
         [](const CPage& page) {
             const CSymbolList& symbols = page.layers[0]->symbols;
             return std::to_string(symbols.GetHead()->symbol->GetShape()->GetKind());
         },
         "5", "5", "7", "7", "7"},
        {"lists of outlines become groups",
         [](const CPage& page) {
             return std::to_string(page.layers[1]->symbols.GetHead()->symbol->GetType());
         },
         "5", "5", "5", "109", "109"},
        {"records know two modes of a page",
         [](const CPage& page) { return std::to_string(page.setup.mode); }, "2", "1", "1", "1",
         "1"},
        {"numbers have 16 bits in chunks",
         [](const CPage& page) {
             // 65537 is 0x10001, and its lowest 16 bits are 1, which is what a chunk keeps of it.
             std::string text;
             page.GetProperties().GetText(PROPID_IMPORT_201, text);
             return text;
         },
         "1", "65537", "65537", "65537", "65537"},
        {"chunks go without symbols of unknown records, and without lengths there can be none",
         [](const CPage& page) { return std::to_string(page.layers[0]->symbols.GetCount()); }, "1",
         "2", "2", "2", "1"},
    };
    constexpr uint8_t unknownClass = 200;
    constexpr POINT pattern[] = {{0, 0}, {100, 0}};
    for (const FORM& form : kForms) {
        SCOPED_TRACE(testing::Message() << std::hex << form.version);
        CDrawingDoc original, drawing;
        auto pages = std::make_unique<CPageContainer>();
        CPage& page = pages->AddPage();
        // Chunks give this mode back as it is; from 0x300 on it is read as 1.
        page.setup.mode = 2;
        page.ChangeProperties().SetNumber(PROPID_IMPORT_201, 65537);
        CSymbolList& symbols = page.AddLayer().symbols;
        symbols.AddTail(new CShapeSymbol(new CPointListShape(pattern, {50, 50}, 3, false)));
        // A record of a class that no reader here knows. It can only be carried along as it is,
        // which needs a format that tells how long each record is.
        symbols.AddTail(new CRawRecordSymbol(unknownClass));
        page.AddLayer().symbols.AddTail(new CShapeListSymbol);
        original.contents.Insert(std::move(pages));
        // This version has no place for the unknown record, so the save has to fail as long as it
        // is there. SaveAs can't be used for that, since it demands success. Afterwards the record
        // is taken out, which is why the last row expects one symbol.
        if (form.version == 0x510) {
            original.properties.SetNumber(PROPID_FORMAT_VERSION, form.version);
            EXPECT_FALSE(original.Save(form.flags, path.c_str()));
            symbols.Remove(symbols.GetTail());
        }
        SaveAs(original, path, form);
        drawing.SetPath(path.c_str());
        ASSERT_TRUE(drawing.Load());
        for (const auto& row : table) {
            EXPECT_EQ(row.tell(*PagesOf(drawing).pages[0]), form.version < 0x300    ? row.in200
                                                            : form.version == 0x300 ? row.in300
                                                            : form.version == 0x400 ? row.in400
                                                            : form.version == 0x500 ? row.in500
                                                                                    : row.in510)
                << row.what;
        }
        original.ReleaseWorkingCopy(); // and with it the file
        // What was converted has to be fit to be saved again in the same version, into the file it
        // came from.
        EXPECT_TRUE(drawing.Save(form.flags));
    }
}

TEST_F(WholeDrawings, AStreamMayTakeTheFirstPageOnly)
{
    CDrawingDoc drawing;
    FillDrawing(drawing, 0x300);
    // The flag is given to the stream and not to the drawing, which keeps its pages.
    CRecordStream out(RECORD_MEMORY | RECORD_RAW_BODY | RECORD_FIRST_PAGE_ONLY, {}, 0x300);
    std::string none;
    HGLOBAL block = nullptr;
    ASSERT_EQ(out.Create(none), 0);
    // The block is handed out only when the stream is closed, so the pages have to be written
    // before, and both in this order.
    ASSERT_TRUE(PagesOf(drawing).WriteRecord(out) && out.Close(true, &block));

    CRecordStream in(RECORD_MEMORY);
    ASSERT_EQ(in.Open(none, block), 0);
    CPageContainer pages;
    uint8_t code = 0;
    // WriteRecord puts the code of the content in front, but ReadRecord doesn't expect it. Whoever
    // reads has to take it off first, to learn what kind of content follows.
    ASSERT_TRUE(in.ReadValue(code) && pages.ReadRecord(in, 0));
    EXPECT_EQ(code, CONTENT_PAGES);
    EXPECT_EQ(pages.pages.size(), 1u);
    // The current page has to be one that the stream holds; with a single page that is the first.
    EXPECT_EQ(pages.currentPage, 0);
}

} // namespace
