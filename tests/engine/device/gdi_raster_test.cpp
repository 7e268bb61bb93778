// Images on device contexts: which pixels they cover, and what shows through them.
#include "engine/blank_raster.h"
#include "engine/device/dc_state.h"
#include "engine/device/gdi_device.h"
#include "engine/device/gdi_rasters.h"
#include "engine/engine_start.h"
#include "platform/canvas.h"
#include "raster/image_holder.h"

#include <gtest/gtest.h>

namespace
{

const CGreStartCounter engine;

struct OneBitDib { // four by two pixels: 0011 above 0101
    BITMAPINFOHEADER header{40, 4, 2, 1, 1, BI_RGB, 0, 0, 0, 0, 0};
    RGBQUAD colors[2];
    uint8_t bits[8] = {0x50, 0, 0, 0, 0x30, 0, 0, 0};

    const BITMAPINFO& GetInfo() const { return reinterpret_cast<const BITMAPINFO&>(header); }
};
constexpr RGBQUAD kRed{0, 0, 255, 0}, kGreen{0, 255, 0, 0}, kBlack{0, 0, 0, 0},
    kWhite{255, 255, 255, 0};

using Show = bool (*)(const IMAGEPLACE& place);

struct ShownRaster : BlankRaster {
    explicit ShownRaster(Show show) : BlankRaster(0, 0), show(show) {}
    bool StretchToDC(const IMAGEPLACE& place) const override { return show(place); }
    std::unique_ptr<CRaster> Clone(bool) override { return std::make_unique<ShownRaster>(show); }

    const Show show;
};

class GdiRaster : public testing::Test
{
protected:
    GdiRaster()
    {
        device.AttachDC(canvas.dc);
        PatBlt(canvas.dc, 0, 0, 4, 3, BLACKNESS);
    }

    CImageHolder Hold(Show show)
    {
        ShownRaster raster(show);
        return CImageHolder(raster, true);
    }

    Canvas canvas{8, 3};
    CGdiDevice device;
};

} // namespace

TEST_F(GdiRaster, CoversTheSamePixelsStretchedAndPlain)
{
    const CImageHolder dib = Hold([](const IMAGEPLACE& place) {
        const OneBitDib dib{.colors = {kRed, kGreen}};
        return GreStretchDib(place, dib.GetInfo(), dib.bits);
    });
    EXPECT_TRUE(device.DrawRaster({1, 0, 4, 2}, SRCCOPY, dib, {1, 0})); // right, bottom outside
    EXPECT_EQ(canvas.Picture(), "#rgg....\n#grg....\n####....\n");
    EXPECT_TRUE(device.DrawRaster({4, 0, 4, 2}, SRCCOPY, dib, {0, 0}));
    EXPECT_TRUE(device.StretchRaster({0, 2, 7, 2}, SRCCOPY, dib, {0, 1, 3, 1})); // inside
    EXPECT_EQ(canvas.Picture(), "#rgg....\n#grg....\nrrggrrgg\n");
}

TEST_F(GdiRaster, ShowsBitmapsInTheirTwoColors)
{
    const CImageHolder bitmap = Hold([](const IMAGEPLACE& place) {
        const uint8_t bits[] = {0x30, 0};
        const COLORREF colors[] = {RGB(255, 0, 0), RGB(0, 255, 0)};
        const HBITMAP bitmap = CreateBitmap(4, 1, 1, 1, bits);
        const bool shown = GreStretchBitmap(place, bitmap, colors);
        return DeleteObject(bitmap) && shown;
    });
    EXPECT_TRUE(device.StretchRaster({0, 1, 7, 1}, SRCCOPY, bitmap, {0, 0, 3, 0}));
    EXPECT_EQ(canvas.Picture(), "####....\nrrrrgggg\n####....\n");
}

TEST_F(GdiRaster, LetsTheBackgroundShowThrough)
{
    const CImageHolder transparent = Hold([](const IMAGEPLACE& place) {
        const OneBitDib dib{.colors = {kRed, kGreen}};
        return GreStretchTransparentDib(place, dib.GetInfo(), dib.bits);
    });
    const CImageHolder masked = Hold([](const IMAGEPLACE& place) {
        const OneBitDib dib{.colors = {kRed, kGreen}}, mask{.colors = {kWhite, kBlack}};
        return GreStretchMaskedDib(place, dib.GetInfo(), dib.bits, mask.GetInfo(), mask.bits);
    });
    EXPECT_TRUE(device.StretchRaster({2, 0, 5, 1}, SRCCOPY, transparent, {0, 0, 3, 1}));
    EXPECT_EQ(canvas.Picture(), "##rr....\n##r#r...\n####....\n");
    EXPECT_TRUE(device.StretchRaster({2, 1, 5, 2}, SRCCOPY, masked, {0, 0, 3, 1}));
    EXPECT_EQ(canvas.Picture(), "##rr....\n##r#gg..\n###g.g..\n");
}
