// Thumbnails: a page in the middle of its image, made when it is asked for and kept in files.
#include "model/thumbnails/thumbnail_set.h"

#include "engine/engine_start.h"
#include "model/pages/page.h"
#include "model/records/record_file.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/shape_symbol.h"
#include "styles/basic/solid_fill.h"

namespace
{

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

    const CGreStartCounter engine;
    CPageContainer pages;
    CThumbnailSet set;
};

TEST_F(Thumbnails, ShowThePageInTheMiddle)
{
    const CRaster* const image = set.GetImage(0);
    ASSERT_NE(image, nullptr);
    EXPECT_EQ(image->width, 100);
    EXPECT_EQ(image->height, 75);
    EXPECT_EQ(PixelOf(*image, {20, 37}), RGB(255, 255, 255));
    EXPECT_EQ(PixelOf(*image, {22, 37}), RGB(255, 0, 0)); // columns 21 to 77
    EXPECT_EQ(PixelOf(*image, {76, 37}), RGB(255, 0, 0));
    EXPECT_EQ(PixelOf(*image, {79, 37}), RGB(255, 255, 255));
    EXPECT_EQ(set.GetImage(2), nullptr);
    EXPECT_EQ(set.GetImage(0, 1), nullptr);

    // A change shows once the page is said to be out of date.
    pages.pages[0]->layers[0]->symbols.RemoveAll();
    EXPECT_EQ(PixelOf(*set.GetImage(0), {50, 37}), RGB(255, 0, 0));
    set.UpdatePage(0);
    EXPECT_EQ(PixelOf(*set.GetImage(0), {50, 37}), RGB(255, 255, 255));
}

TEST_F(Thumbnails, ComeOutOfFilesWithoutTheirPages)
{
    for (const uint16_t version : {0x300, 0x400, 0x500}) {
        RecordFile file(WriteRecordFile(
            version, [&](CRecordStream& stream) { return set.WriteRecord(stream); }));
        CThumbnailSet read;
        uint8_t code = 0;
        ASSERT_TRUE(file.stream.ReadValue(code) && read.ReadRecord(file.stream, 0));
        const CRaster* const second = read.GetImage(1);
        ASSERT_NE(second, nullptr);
        EXPECT_EQ(second->pixels, set.GetImage(1)->pixels);
    }
}

} // namespace
