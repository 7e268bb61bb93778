// Which part of an image reaches which pixels of the device.
#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "raster/raster.h"
#include "styles/basic/solid_fill.h"

#include <gtest/gtest.h>

namespace
{

const CGreStartCounter engine;

struct BlitDevice : COutputDevice {
    BlitDevice()
    {
        info.kind = DEVKIND_DISPLAY;
        info.caps = DEVCAPS_BITBLT;
    }
    bool DrawRaster(const RECT& box, uint32_t, const CRaster&, POINT from) override
    {
        target = box;
        part = {from.x, from.y, from.x, from.y};
        return true;
    }
    bool StretchRaster(const RECT& box, uint32_t, const CRaster&, const RECT& from,
                       const RECT& visible) override
    {
        target = box;
        part = from;
        piece = visible;
        return true;
    }
    bool PatBlt(const RECT& box, uint32_t) override
    {
        target = box;
        return fill != nullptr;
    }
    bool BitBlt(const RECT& box, uint32_t, COutputDevice*, const POINT* from) override
    {
        target = box;
        part = {from->x, from->y, from->x, from->y};
        return true;
    }
    void SetPixel(POINT point, const COLORVALUE& color) override
    {
        target = {point.x, point.y, point.x, point.y};
        painted = color;
    }
    COLORVALUE GetPixel(POINT) override { return painted; }

    RECT target = kEmptyRect, part = kEmptyRect, piece = kEmptyRect;
    COLORVALUE painted;
};

class ImageDrawing : public testing::Test
{
protected:
    ImageDrawing() { context.AttachDevice(device); }

    BlitDevice* device = new BlitDevice;
    CRenderContext context{RC_DC};
};

} // namespace

TEST_F(ImageDrawing, StretchesTheVisiblePart)
{
    const CRaster image = RasterMake(100, 50, 24), none;
    const RECT all{-5, -5, 1000, 1000};
    context.SetWorldMatrix({0.5, 0, 0, 0.5, 0, 0});
    EXPECT_TRUE(context.DrawImage({0, 0, 198, 198}, SRCCOPY, image, &all));
    EXPECT_EQ(device->target, (RECT{0, 0, 99, 99}));
    EXPECT_EQ(device->part, (RECT{0, 0, 99, 49}));

    context.SetDeviceClipRect({0, 50, 200, 200});
    context.DrawImage({0, 0, 198, 198}, SRCCOPY, image, nullptr);
    EXPECT_EQ(device->target, (RECT{0, 0, 99, 99})); // the clip doesn't move the image
    EXPECT_EQ(device->part, (RECT{0, 0, 99, 49}));
    EXPECT_EQ(device->piece, (RECT{0, 50, 99, 99}));

    context.DrawImage({4, 100, 4, 198}, SRCCOPY, none, nullptr); // one pixel wide, of nothing
    EXPECT_EQ(device->part, (RECT{0, 0, 0, 0}));
}

TEST_F(ImageDrawing, CopiesPixelForPixelInsideTheClip)
{
    const CRaster image = RasterMake(100, 50, 24);
    const POINT origin{3, 4};
    context.SetDeviceClipRect({10, 0, 19, 19});
    EXPECT_TRUE(context.DrawRaster({0, 0, 100, 50}, SRCCOPY, image, &origin));
    EXPECT_EQ(device->target, (RECT{10, 0, 20, 20})); // the last clip pixel is painted
    EXPECT_EQ(device->part, (RECT{13, 4, 13, 4}));

    device->target = kEmptyRect;
    EXPECT_TRUE(context.DrawRaster({30, 0, 40, 10}, SRCCOPY, image, nullptr));
    EXPECT_EQ(device->target, kEmptyRect);

    CRenderContext source(RC_DC);
    source.SetWorldMatrix({2, 0, 0, 2, 0, 0});
    context.BlitFromContext({0, 0, 100, 50}, SRCCOPY, &source, &origin);
    EXPECT_EQ(device->target, (RECT{0, 0, 100, 50}));
    EXPECT_EQ(device->part, (RECT{6, 8, 6, 8}));
}

TEST_F(ImageDrawing, PaintsOnlyWhereItCan)
{
    context.SetWorldMatrix({2, 0, 0, 2, 0, 0});
    context.outputFlags |= OUTPUT_BOUNDS;
    EXPECT_TRUE(context.PatBlt({1, 1, 4, 4}, PATCOPY));
    EXPECT_EQ(device->target, (RECT{2, 2, 8, 8}));
    EXPECT_EQ(context.bounds, (RECT{1, 1, 4, 4}));
    EXPECT_TRUE(context.FillPixel({5, 6}, GreRed));
    EXPECT_EQ(device->target, (RECT{10, 12, 10, 12}));
    EXPECT_TRUE(ColorIsEqual(context.GetPixel({0, 0}), GreRed));

    device->info.caps = 0;
    device->target = kEmptyRect;
    EXPECT_TRUE(context.PatBlt({1, 1, 4, 4}, PATCOPY));
    EXPECT_TRUE(context.FillPixel({5, 6}, GreRed));
    EXPECT_EQ(device->target, kEmptyRect);
    context.DetachDevice();
    EXPECT_TRUE(ColorIsEqual(context.GetPixel({0, 0}), GreWhite));
}

TEST_F(ImageDrawing, TakesClippedPiecesFromTheirPlaceInTheImage)
{
    const CRaster image = RasterMake(50, 50, 24);
    context.BeginPath(PATH_FILLED | PATH_OWN_FIGURES, true);
    context.DrawRect({10, 10, 29, 29});
    ASSERT_TRUE(context.EndPath(false));

    context.DrawImage({0, 0, 99, 99}, SRCCOPY, image, nullptr);
    EXPECT_EQ(device->target, (RECT{0, 0, 99, 99}));
    EXPECT_EQ(device->part, (RECT{0, 0, 49, 49}));
    EXPECT_EQ(device->piece, (RECT{10, 10, 29, 29}));
    const POINT origin{3, 4};
    context.DrawRaster({0, 0, 100, 100}, SRCCOPY, image, &origin);
    EXPECT_EQ(device->target, (RECT{10, 10, 30, 30}));
    EXPECT_EQ(device->part, (RECT{13, 14, 13, 14}));
    context.PatBlt({0, 0, 99, 99}, PATCOPY);
    EXPECT_EQ(device->target, (RECT{10, 10, 29, 29}));
}
