// Copies to the screen that leave out one colour.
#include "described_device.h"
#include "platform/platform.h"

#include <gtest/gtest.h>

#include <cstring>

TEST(KeyedSurfaces, ShowAllPixelsButThoseOfTheKey)
{
    constexpr int kWidth = 4, kHeight = 2;
    void* made = nullptr;
    // The clipper's interface is refused for this class; the next call writes to made afresh.
    EXPECT_NE(CoCreateInstance(CLSID_DirectDraw, nullptr, 7, IID_IDirectDrawClipper, &made), DD_OK);
    ASSERT_EQ(CoCreateInstance(CLSID_DirectDraw, nullptr, 7, IID_IDirectDraw, &made), DD_OK);
    auto* const drawing = static_cast<IDirectDraw*>(made);
    IDirectDrawSurface *screen = nullptr, *surface = nullptr;
    DDSURFACEDESC wanted{DDSD_CAPS, 0, 0, 0, nullptr, DDSCAPS_PRIMARYSURFACE};
    ASSERT_EQ(drawing->CreateSurface(&wanted, &screen, nullptr), DD_OK);
    wanted = {
        DDSD_CAPS | DDSD_HEIGHT | DDSD_WIDTH, kHeight, kWidth, 0, nullptr, DDSCAPS_OFFSCREENPLAIN};
    ASSERT_EQ(drawing->CreateSurface(&wanted, &surface, nullptr), DD_OK);

    // Each value lands in the blue byte, so 1 shows as RGB(0, 0, 1); 0 is the key colour set
    // below.
    constexpr uint32_t kPixels[kHeight][kWidth] = {{1, 0, 2, 3}, {0, 4, 0, 0}};
    DDSURFACEDESC pixels{};
    ASSERT_EQ(surface->Lock(nullptr, &pixels, DDLOCK_WAIT, nullptr), DD_OK);
    // Rows lie lPitch bytes apart, which can be more than the 16 bytes of four pixels.
    for (int y = 0; y < kHeight; ++y)
        std::memcpy(static_cast<uint8_t*>(pixels.lpSurface) + y * pixels.lPitch, kPixels[y],
                    sizeof kPixels[y]);
    surface->Unlock(nullptr);
    const DDCOLORKEY key{0, 0};
    surface->SetColorKey(DDCKEY_SRCBLT, &key);

    const HDC dc = GetDC(nullptr);
    // White ground, so that a pixel left out by the key can be told from one painted black.
    PatBlt(dc, 0, 0, 10, 10, WHITENESS);
    const RECT all{0, 0, kWidth, kHeight}, beyondTheCorner{-1, -1, kWidth - 1, kHeight - 1};
    const RECT inside{2, 3, 2 + kWidth, 3 + kHeight};
    EXPECT_EQ(screen->Blt(&inside, surface, &all, DDBLT_KEYSRC, nullptr), DD_OK);
    // Begins one pixel beyond the top left corner, so the source pixel (1, 1) with its 4 lands on
    // (0, 0). Without the key flag the 0 beside it is painted black.
    EXPECT_EQ(screen->Blt(&beyondTheCorner, surface, &all, 0, nullptr), DD_OK);
    EXPECT_EQ(GetPixel(dc, 2, 3), RGB(0, 0, 1));
    EXPECT_EQ(GetPixel(dc, 3, 3), RGB(255, 255, 255));
    EXPECT_EQ(GetPixel(dc, 5, 3), RGB(0, 0, 3));
    EXPECT_EQ(GetPixel(dc, 3, 4), RGB(0, 0, 4));
    EXPECT_EQ(GetPixel(dc, 0, 0), RGB(0, 0, 4));
    EXPECT_EQ(GetPixel(dc, 1, 0), RGB(0, 0, 0));

    DEVICEDESCRIPTION other = DescribeDevice(DT_RASDISPLAY, {10, 10}, 96, 24);
    EXPECT_EQ(screen->IsLost(), DD_OK);
    // A new description of the screen makes the surface count as lost.
    EXPECT_TRUE(SetScreenDescription(&other));
    EXPECT_NE(screen->IsLost(), DD_OK);
    SetScreenDescription(nullptr);
    ReleaseDC(nullptr, dc);
    surface->Release();
    screen->Release();
    drawing->Release();
}
