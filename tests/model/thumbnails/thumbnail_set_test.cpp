// Thumbnails: a page in the middle of its image, made when it is asked for and kept in files.
#include "model/thumbnails/thumbnail_set.h"

#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "model/pages/page.h"
#include "model/records/record_file.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/shape_symbol.h"
#include "model/thumbnails/thumbnail_dither.h"
#include "styles/patterns/pattern_fill.h"

#include <map>

namespace
{

// Renders two single-coloured pages into small images and checks single pixels of them. The
// fixture makes a red and a blue page and attaches the set to them; images come into being at
// GetImage and stay as they are until UpdatePage. Some tests change a page and look where its
// edges fall, others write the set to a record and read it into a second set that has no pages.
// The last one calls the dithering directly, without the fixture.
class Thumbnails : public testing::Test
{
protected:
    Thumbnails()
    {
        for (const COLORVALUE& color : {GreRed, GreBlue}) {
            CPage& page = pages.AddPage(); // letters, upright
            const CSolidFill fill(color);
            auto* const sheet = new CShapeSymbol(new CRectShape({0, 0, 215900, 279400}));
            sheet->SetFillStyle(&fill, 0);
            page.AddLayer().symbols.AddTail(sheet);
        }
        set.Attach(pages, nullptr);
    }

    static COLORREF PixelOf(const CRaster& image, POINT at)
    {
        return ColorToColorRef(RasterGetPixel(image, at));
    }

    // Members are destroyed from the last to the first, so the set goes before the pages it is
    // attached to, and the engine outlasts both.
    const CGreStartCounter engine;
    CPageContainer pages;
    CThumbnailSet set;
};

TEST_F(Thumbnails, ShowThePageInTheMiddle)
{
    // The page fills the height of 75, which makes it 75 * 215900 / 279400 = 57.9 wide, cut to 57
    // columns. Half of the 43 that remain, cut to 21, lie to its left.
    const CRaster* const image = set.GetImage(0);
    ASSERT_NE(image, nullptr);
    EXPECT_EQ(image->width, 100);
    EXPECT_EQ(image->height, 75);
    EXPECT_EQ(PixelOf(*image, {20, 37}), RGB(255, 255, 255));
    EXPECT_EQ(PixelOf(*image, {22, 37}), RGB(255, 0, 0)); // columns 21 to 77
    EXPECT_EQ(PixelOf(*image, {76, 37}), RGB(255, 0, 0));
    EXPECT_EQ(PixelOf(*image, {79, 37}), RGB(255, 255, 255));
    // There are two pages, so index 2 is past the end and gives null.
    EXPECT_EQ(set.GetImage(2), nullptr);
    EXPECT_EQ(set.GetImage(0, 1), nullptr);

    // A change shows once the page is said to be out of date.
    pages.pages[0]->layers[0]->symbols.RemoveAll();
    EXPECT_EQ(PixelOf(*set.GetImage(0), {50, 37}), RGB(255, 0, 0));
    set.UpdatePage(0);
    EXPECT_EQ(PixelOf(*set.GetImage(0), {50, 37}), RGB(255, 255, 255));
}

TEST_F(Thumbnails, KeepAllRowsAndColumnsOfPagesOfAnySize)
{
    CPage& page = *pages.pages[0];
    page.layers.clear();
    const CSolidFill fill(GreRed);
    page.SetFillStyle(&fill, 0);
    // Half as high as they are wide, or half as wide: rows 12 to 61, or columns 31 to 67.
    for (int32_t side = 100; side < 50000; side += 100) {
        // Both shapes have exact edges in the image: 100 by 50 leaves 25 rows, 12 of them above,
        // and 37 by 75 leaves 63 columns, 31 to the left. The first and the last pixel of the page
        // are looked at, as a size that rounds badly loses one of them.
        for (const SIZE size : {SIZE{2 * side, side}, SIZE{side, 2 * side}}) {
            page.setup.size = size;
            page.setup.margins = {0, 0, size.cx, size.cy};
            // Without this the image of the previous size would be looked at again.
            set.UpdatePage(0);
            const CRaster& image = *set.GetImage(0);
            const bool isWide = size.cx > size.cy;
            for (const POINT at :
                 {isWide ? POINT{0, 12} : POINT{31, 0}, isWide ? POINT{99, 61} : POINT{67, 74}})
                ASSERT_EQ(PixelOf(image, at), RGB(255, 0, 0)) << size.cx << " by " << size.cy;
        }
    }
}

// Wider than it is high, but less so than the image.
TEST_F(Thumbnails, ShowAllOfPagesThatAreNearlySquare)
{
    CPage& page = *pages.pages[0];
    page.layers.clear();
    const CSolidFill fill(GreRed);
    page.SetFillStyle(&fill, 0);
    page.setup.size = {110000, 100000};
    // The height decides the scale, 75 rows for 100000 units, so the fill from 20000 to 80000
    // takes rows 15 to 59. Fitted to the width, the page would need 90 rows and be cut off.
    page.setup.margins = {0, 20000, 110000, 80000};
    const CRaster& image = *set.GetImage(0);
    EXPECT_EQ(PixelOf(image, {50, 14}), RGB(255, 255, 255));
    EXPECT_EQ(PixelOf(image, {50, 15}), RGB(255, 0, 0));
    EXPECT_EQ(PixelOf(image, {50, 59}), RGB(255, 0, 0));
    EXPECT_EQ(PixelOf(image, {50, 60}), RGB(255, 255, 255));
}

// Tiles of 16 pixels shrink with the page, though not below five, which tell what they show.
TEST_F(Thumbnails, ShowPatternsAsSmallAsTheirPage)
{
    // Setting the first byte of a row makes its first 8 pixels blue, which leaves the right half
    // of each tile red.
    CRaster stripes = RasterMake(16, 16, 1, std::array{GreRed, GreBlue});
    for (int32_t y = 0; y < 16; ++y)
        stripes.Row(y)[0] = 0xFF;
    pages.pages[0]->layers[0]->symbols.GetHead()->symbol->SetFillStyle(
        std::make_unique<CPatternFill>(stripes).get(), 0);
    const CRaster& image = *set.GetImage(0);
    const auto isRed = [&](int32_t x) { return PixelOf(image, {x, 37}) == RGB(255, 0, 0); };
    int32_t tiles = 0;
    // Counts steps from blue to red, one for each tile: 50 columns with tiles of five pixels make
    // 10. The columns up to 75 that are read all lie on the page, which ends at 77.
    for (int32_t x = 25; x < 75; ++x)
        tiles += !isRed(x) && isRed(x + 1);
    EXPECT_EQ(tiles, 10);
}

TEST_F(Thumbnails, ComeOutOfFilesWithoutTheirPages)
{
    for (const uint16_t version : {0x300, 0x400, 0x500}) {
        RecordFile file(WriteRecordFile(
            version, [&](CRecordStream& stream) { return set.WriteRecord(stream); }));
        // Attached to no pages, this set can take its images from the file alone. The second one
        // is compared, as reading has to get past the first to find it.
        CThumbnailSet read;
        uint8_t code = 0;
        // ReadRecord starts behind the code byte, so that is taken off first.
        ASSERT_TRUE(file.stream.ReadValue(code) && read.ReadRecord(file.stream, 0));
        const CRaster* const second = read.GetImage(1);
        ASSERT_NE(second, nullptr);
        EXPECT_EQ(second->pixels, set.GetImage(1)->pixels);
    }
}

TEST_F(Thumbnails, TakeTheColoursOfADisplayWithFew)
{
    const COLORVALUE colors[] = {ColorRGB(128, 0, 0), GreGrey};
    for (size_t i = 0; i < 2; ++i) {
        const CSolidFill fill(colors[i]);
        pages.pages[i]->layers[0]->symbols.GetHead()->symbol->SetFillStyle(&fill, 0);
    }
    RecordFile file(
        WriteRecordFile(0x300, [&](CRecordStream& stream) { return set.WriteRecord(stream); }));
    // Four planes of one bit make 4 bits to the pixel. The record was written before this display
    // is set, so the colours are reduced while reading.
    DEVICEDESCRIPTION display{};
    display.technology = 1;
    display.width = 640;
    display.height = 480;
    display.dpiX = display.dpiY = 96;
    display.planes = 4;
    display.bitsPerPixel = 1;
    display.rasterCaps = 1;
    ASSERT_TRUE(SetScreenDescription(&display));
    CThumbnailSet read;
    uint8_t code = 0;
    // A failed ASSERT would leave the test here and skip the next line, which takes the display
    // away again.
    EXPECT_TRUE(file.stream.ReadValue(code) && read.ReadRecord(file.stream, 0));
    SetScreenDescription(nullptr);

    std::map<COLORREF, int> shown[2];
    for (int32_t page = 0; page < 2; ++page) {
        const CRaster* const image = read.GetImage(page);
        ASSERT_NE(image, nullptr);
        for (int32_t i = 0; i < 64; ++i)
            ++shown[page][PixelOf(*image, {40 + i % 8, 30 + i / 8})];
    }
    // Half black and half full red average 127.5, close to the 128 that was asked for. The grey
    // can be shown as it is and stays even.
    EXPECT_EQ(shown[0], (std::map<COLORREF, int>{{RGB(0, 0, 0), 32}, {RGB(255, 0, 0), 32}}));
    EXPECT_EQ(shown[1], (std::map<COLORREF, int>{{RGB(128, 128, 128), 64}}));
}

TEST(ThumbnailColors, AreMixedOnlyForDisplaysThatLackThem)
{
    for (const uint32_t bits : {4u, 8u, 24u}) {
        CRaster image = RasterMake(8, 8, bits, std::array{GreBlack, ColorRGB(100, 100, 100)});
        for (int32_t i = 0; i < 64; ++i)
            RasterSetPixel(image, {i % 8, i / 8}, ColorRGB(100, 100, 100));
        for (const uint32_t displayBits : {4u, 8u, 24u}) {
            // Three of the nine pairs are mixed: 8 bits on 4, and 24 on 4 or 8. Elsewhere the
            // pixels have to come back unchanged.
            const bool isMixed = displayBits < bits && displayBits < 24;
            const CRaster made = ThumbDither(image, displayBits);
            EXPECT_EQ(made.pixels != image.pixels, isMixed) << bits << " on " << displayBits;
        }
    }
}

} // namespace
