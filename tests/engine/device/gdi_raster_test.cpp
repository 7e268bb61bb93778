// Images on device contexts: which pixels they cover, and what shows through them.
#include "engine/device/gdi_device.h"
#include "engine/engine_start.h"
#include "platform/canvas.h"
#include "raster/raster.h"

#include <gtest/gtest.h>

namespace
{

const CGreStartCounter engine;

// Four by two pixels: 0011 above 0101.
CRaster MakeImage()
{
    const COLORVALUE colors[] = {GreRed, GreGreen};
    CRaster image = RasterMake(4, 2, 1, colors);
    *image.Row(0) = 0x30;
    *image.Row(1) = 0x50;
    return image;
}

class GdiRaster : public testing::Test
{
protected:
    GdiRaster()
    {
        device.AttachDC(canvas.dc);
        PatBlt(canvas.dc, 0, 0, 4, 3, BLACKNESS);
    }

    Canvas canvas{8, 3};
    CGdiDevice device;
};

} // namespace

TEST_F(GdiRaster, CoversTheSamePixelsStretchedAndPlain)
{
    const CRaster image = MakeImage();
    EXPECT_TRUE(device.DrawRaster({1, 0, 4, 2}, SRCCOPY, image, {1, 0})); // right, bottom outside
    EXPECT_EQ(canvas.Picture(), "#rgg....\n#grg....\n####....\n");
    EXPECT_TRUE(device.DrawRaster({4, 0, 4, 2}, SRCCOPY, image, {0, 0}));
    EXPECT_TRUE(device.StretchRaster({0, 2, 7, 2}, SRCCOPY, image, {0, 1, 3, 1})); // inside
    EXPECT_EQ(canvas.Picture(), "#rgg....\n#grg....\nrrggrrgg\n");
}

TEST_F(GdiRaster, LetsTheBackgroundShowThrough)
{
    CRaster clear = MakeImage(), masked = MakeImage();
    clear.onesAreClear = true;
    RasterSetMaskRows(masked, MakeImage());
    EXPECT_TRUE(device.StretchRaster({2, 0, 5, 1}, SRCCOPY, clear, {0, 0, 3, 1}));
    EXPECT_EQ(canvas.Picture(), "##rr....\n##r#r...\n####....\n");
    EXPECT_TRUE(device.StretchRaster({2, 1, 5, 2}, SRCCOPY, masked, {0, 0, 3, 1}));
    EXPECT_EQ(canvas.Picture(), "##rr....\n##r#gg..\n###g.g..\n");
    const CRaster none;
    EXPECT_FALSE(device.StretchRaster({0, 0, 7, 2}, SRCCOPY, none, {0, 0, 3, 1}));
}
