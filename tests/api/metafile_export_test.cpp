// Drawings that a host takes as metafiles and plays.
#include "api/drawing_fixture.h"
#include "model/symbols/picture_symbol.h"
#include "platform/canvas.h"

namespace
{

// The picture in its own size at 96 pixels per inch; it is gone afterwards.
std::unique_ptr<Canvas> PlayPicture(HGLOBAL block)
{
    // METAFILEPICT gives xExt and yExt in hundredths of a millimetre, 2540 to the inch, so an
    // extent of 1270 becomes 48 pixels.
    constexpr int kUnitsPerInch = 2540;
    auto canvas = std::make_unique<Canvas>(300, 300);
    const auto* picture = static_cast<const METAFILEPICT*>(GlobalLock(block));
    if (!picture) return canvas;
    // GetPixel takes logical coordinates, so the callers need the mapping put back after playing.
    SaveDC(canvas->dc);
    SetMapMode(canvas->dc, picture->mm);
    SetViewportExtEx(canvas->dc, MulDiv(picture->xExt, 96, kUnitsPerInch),
                     MulDiv(picture->yExt, 96, kUnitsPerInch), nullptr);
    EXPECT_EQ(PlayMetaFile(canvas->dc, picture->hMF), 1);
    RestoreDC(canvas->dc, -1);
    // The block holds only the handle of the metafile, so that goes first; freeing the block alone
    // would leak it.
    EXPECT_EQ(DeleteMetaFile(picture->hMF), 1);
    GlobalFree(block);
    return canvas;
}

} // namespace

TEST_F(HostDrawing, ShowsTheSameAsMetafile)
{
    Draw();
    PlayPicture(DrawPageAsMetafile(drawing, nullptr)); // fonts and brushes that stay
    const int32_t before = HandleCount();
    const auto canvas = PlayPicture(DrawPageAsMetafile(drawing, nullptr));
    int differing = 0;
    for (int y = 0; y < canvas->height; ++y) {
        for (int x = 0; x < canvas->width; ++x) {
            differing += GetPixel(canvas->dc, x, y) != GetPixel(dc, x, y);
        }
    }
    EXPECT_LT(differing, 1500) << "outlines may lie one pixel beside";
    EXPECT_EQ(GetPixel(canvas->dc, 50, 50), kRed);
    EXPECT_EQ(GetPixel(canvas->dc, 240, 50), kBlue);
    EXPECT_EQ(GetPixel(canvas->dc, 150, 250), kGreen);

    const auto symbol = PlayPicture(DrawPageAsMetafile(drawing, Find("blue")));
    EXPECT_EQ(GetPixel(symbol->dc, 24, 24), kBlue) << "it begins at the corner";
    EXPECT_EQ(GetPixel(symbol->dc, 60, 24), RGB(255, 255, 255));
    // Neither canvas existed when `before` was taken, and each holds two handles, so 2 * 2 = 4 is
    // all that may have been added.
    EXPECT_EQ(HandleCount(), before + 4) << "two canvases";
}

// Coordinates of metafiles have 16 bits, which 2.7 m would use up.
TEST_F(HostDrawing, ShowsLargePagesWhole)
{
    auto& far = dynamic_cast<CShapeSymbol&>(*reinterpret_cast<CSymbol*>(Find("blue")));
    // The rectangle fills the right fifth of the width: 3,200,000 to 4,000,000 for 4 metres. At
    // 2000 metres it reaches 2,000,000,000, which still fits int32_t.
    for (const int32_t metres : {4, 2000}) {
        constexpr int32_t kMetre = 1'000'000;
        far.SetShape(new CRectShape({metres * (kMetre / 5 * 4), 0, metres * kMetre, kMetre}));
        const HGLOBAL block = DrawPageAsMetafile(drawing, nullptr);
        const auto* const picture = static_cast<const METAFILEPICT*>(GlobalLock(block));
        ASSERT_NE(picture, nullptr);
        // A metre is 1,000,000 units of the drawing but 100,000 hundredths of a millimetre, hence
        // the division by 10.
        EXPECT_GE(picture->xExt, metres * kMetre / 10);
        const Canvas canvas(100, 100);
        SaveDC(canvas.dc);
        SetMapMode(canvas.dc, picture->mm);
        // The picture is squeezed into 100 pixels, so x = 90 is the middle of the last fifth.
        // PlayPicture would not do: at 96 pixels per inch 4 metres take some 15,118 pixels, and
        // its canvas has 300.
        SetViewportExtEx(canvas.dc, canvas.width, canvas.height, nullptr);
        PlayMetaFile(canvas.dc, picture->hMF);
        RestoreDC(canvas.dc, -1);
        EXPECT_EQ(GetPixel(canvas.dc, 90, 50), kBlue) << metres;
        DeleteMetaFile(picture->hMF);
        GlobalFree(block);
    }
}

// Players know images better than what lies in turned or partly clear ones.
TEST_F(HostDrawing, BecomesAnImageWherePicturesShow)
{
    CRaster pixels = RasterMake(2, 1, 24);
    RasterSetPixel(pixels, {0, 0}, GreBlue);
    RasterSetPixel(pixels, {1, 0}, GreRed);
    // One inch is 96 pixels, so the picture covers x from 96 to 192, blue up to 144 and red after
    // it; hence the samples at 120 and 170.
    auto* const picture = new CPictureSymbol(new CPictureHandle(pixels), {0, 0, 1, 0},
                                             {kInch, 2 * kInch, 2 * kInch, 3 * kInch});
    auto* const group = reinterpret_cast<CSymbol*>(Find("group"));
    dynamic_cast<CGroupSymbol&>(*group).children.AddTail(picture);
    group->Changed();

    const auto countPolygons = [this](HGLOBAL block) {
        int polygons = 0;
        const auto* taken = static_cast<const METAFILEPICT*>(GlobalLock(block));
        // EnumMetaFile takes a plain function pointer, so this lambda captures nothing and gets
        // the counter through LPARAM; returning 0 would end the walk.
        const auto count = [](HDC, HANDLETABLE*, METARECORD* record, int, LPARAM value) {
            constexpr uint16_t kPolygon = 0x324;
            *reinterpret_cast<int*>(value) += record->rdFunction == kPolygon;
            return 1;
        };
        EnumMetaFile(dc, taken->hMF, count, LPARAM(&polygons));
        return polygons;
    };
    for (const char* const name : {"", "group"}) {
        const HSYMBOL symbol = *name ? Find(name) : nullptr;
        // The group begins 192 pixels down the page, but at 0 when it is exported alone.
        const int32_t top = symbol ? 0 : 192;
        HGLOBAL block = DrawPageAsMetafile(drawing, symbol);
        ASSERT_NE(block, nullptr);
        EXPECT_EQ(countPolygons(block), 0) << name;
        const auto canvas = PlayPicture(block);
        EXPECT_EQ(GetPixel(canvas->dc, 40, top + 50), kRed) << name;
        EXPECT_EQ(GetPixel(canvas->dc, 120, top + 50), kBlue) << name;
        EXPECT_EQ(GetPixel(canvas->dc, 170, top + 50), kRed) << name;

        picture->SetVisible(false);
        block = DrawPageAsMetafile(drawing, symbol);
        EXPECT_GT(countPolygons(block), 0) << "nothing to see of it";
        // Played only to free the block and its metafile.
        PlayPicture(block);
        picture->SetVisible(true);
    }
}
