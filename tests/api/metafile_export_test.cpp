// Drawings that a host takes as metafiles and plays.
#include "api/drawing_fixture.h"
#include "platform/canvas.h"

namespace
{

// The picture in its own size at 96 pixels per inch; it is gone afterwards.
std::unique_ptr<Canvas> PlayPicture(HGLOBAL block)
{
    constexpr int kUnitsPerInch = 2540;
    auto canvas = std::make_unique<Canvas>(300, 300);
    const auto* picture = static_cast<const METAFILEPICT*>(GlobalLock(block));
    if (!picture) return canvas;
    SaveDC(canvas->dc);
    SetMapMode(canvas->dc, picture->mm);
    SetViewportExtEx(canvas->dc, MulDiv(picture->xExt, 96, kUnitsPerInch),
                     MulDiv(picture->yExt, 96, kUnitsPerInch), nullptr);
    EXPECT_EQ(PlayMetaFile(canvas->dc, picture->hMF), 1);
    RestoreDC(canvas->dc, -1);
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
    EXPECT_EQ(HandleCount(), before + 4) << "two canvases";
}
