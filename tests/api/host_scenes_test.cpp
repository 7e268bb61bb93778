// A host turns and mirrors the 3D scenes of a drawing: what it saves looks as what it saw.
#include "platform/temporary_folder.h"
#include "qvxrdr32.h"

#include <gtest/gtest.h>

#include <vector>

namespace
{

// Loads a drawing of 3D scenes, turns and mirrors its symbols through the host's calls, saves it
// and loads it again. PictureOf draws the page into a bitmap of its own each time, and whole
// pictures are compared, so the loaded scenes must match to the pixel.
std::vector<uint32_t> PictureOf(HDRAWING drawing)
{
    constexpr int width = 280, height = 216;
    constexpr RECT page{0, 0, width, height};
    std::vector<uint32_t> pixels(width * height);
    const HDC dc = CreateCompatibleDC(nullptr);
    const HBITMAP bitmap = CreateBitmap(width, height, 1, 32, nullptr);
    SelectObject(dc, bitmap);
    EXPECT_EQ(DrawPage(drawing, dc, &page, nullptr, nullptr, DRAWOPTION_OWN_STYLES, VIEW_FIT, 0),
              1);
    GetBitmapBits(bitmap, int32_t(pixels.size() * sizeof pixels[0]), pixels.data());
    // The context goes first, because a bitmap can't be deleted while it is selected.
    DeleteDC(dc);
    DeleteObject(bitmap);
    return pixels;
}

int32_t Collect(HSYMBOL symbol, uintptr_t list)
{
    reinterpret_cast<std::vector<HSYMBOL>*>(list)->push_back(symbol);
    return 0;
}

TEST(HostScenes, StayTurnedWhenTheyAreSaved)
{
    const TemporaryFolder folder;
    const std::string file = folder.Path("turned.qvx");
    const HDRAWING drawing = LoadDrawing(QVX_SAMPLES "/scenes.qvx");
    ASSERT_NE(drawing, nullptr);
    const std::vector<uint32_t> before = PictureOf(drawing);
    std::vector<HSYMBOL> symbols;
    EnumSymbols(drawing, Collect, reinterpret_cast<uintptr_t>(&symbols), WALK_CURRENT_PAGE);
    for (size_t i = 1; i < symbols.size(); ++i) { // the first is the sheet
        RECT box{};
        EXPECT_EQ(GetSymbolRect(drawing, symbols[i], &box), 1);
        // Turning and scaling about the middle of its own box keeps each symbol about where it
        // was.
        const POINT centre{(box.left + box.right) / 2, (box.top + box.bottom) / 2};
        EXPECT_EQ(RotateSymbol(drawing, symbols[i], 300, &centre), 1);
        // Every second symbol is mirrored and stretched after its turn as well, so the file has to
        // keep turns both with and without a mirror.
        if (i % 2) {
            EXPECT_EQ(ScaleSymbol(drawing, symbols[i], &centre, -1, 1.2), 1);
        }
    }
    const std::vector<uint32_t> turned = PictureOf(drawing);
    // Without this, calls that changed nothing would pass the comparison after loading.
    EXPECT_NE(turned, before);
    // The refused save must leave the drawing fit for the next one, which takes the other format.
    EXPECT_EQ(SaveDrawing(drawing, file.c_str(), 0), 0) << "record files hold no scenes";
    EXPECT_EQ(SaveDrawing(drawing, file.c_str(), SAVE_VERSION_2), 1);
    FreeDrawing(drawing);

    const HDRAWING saved = LoadDrawing(file.c_str());
    ASSERT_NE(saved, nullptr);
    EXPECT_EQ(PictureOf(saved), turned);
    FreeDrawing(saved);
}

} // namespace
