// Large images reach the device row by row, brought to the size of their place.
#include "engine/blank_raster.h"
#include "engine/dc_render_context.h"
#include "engine/device/frame_bands.h"
#include "platform/canvas.h"
#include "raster/image_frame.h"
#include "raster/image_holder.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace
{

const CGreStartCounter engine;

struct Frame : CImageFrame {
    Frame(uint32_t bytesPerPixel, std::vector<std::vector<uint8_t>> rows,
          std::vector<RGBQUAD> map = {})
        : bytesPerPixel(bytesPerPixel), rows(std::move(rows)), map(std::move(map))
    {
    }
    uint32_t GetBytesPerPixel() const override { return bytesPerPixel; }
    std::span<const RGBQUAD> GetColorMap() const override { return map; }
    bool SampleRow(POINT from, double step, std::span<uint8_t> pixels) const override
    {
        const size_t count = pixels.size() / bytesPerPixel;
        lastColumn = int32_t(from.x + (double(count) - 0.5) * step);
        ++samples;
        const std::vector<uint8_t>& row = rows[size_t(from.y)];
        if (row.empty()) return false;
        for (size_t i = 0; i < count; ++i) {
            const size_t column = size_t(from.x + (double(i) + 0.5) * step);
            std::copy_n(&row[column * bytesPerPixel % row.size()], bytesPerPixel,
                        &pixels[i * bytesPerPixel]);
        }
        return true;
    }

    const uint32_t bytesPerPixel;
    const std::vector<std::vector<uint8_t>> rows;
    const std::vector<RGBQUAD> map;
    mutable int samples = 0;
    mutable int32_t lastColumn = 0;
};

struct FrameRaster : BlankRaster {
    FrameRaster(const Frame& frame, int32_t width)
        : BlankRaster(width, int32_t(frame.rows.size())), frame(frame)
    {
    }
    bool StretchToDC(const IMAGEPLACE& place) const override
    {
        return BandBufDrawFrame(place, frame);
    }
    std::unique_ptr<CRaster> Clone(bool) override
    {
        return std::make_unique<FrameRaster>(frame, width);
    }

    const Frame& frame;
};

// Draws a whole image into a box of pixels.
bool Draw(CRenderContext& context, const Frame& frame, const RECT& box, int32_t width = 3)
{
    context.outputFlags |= OUTPUT_DEVICE_SPACE;
    FrameRaster raster(frame, width);
    return context.DrawImage(box, SRCCOPY, CImageHolder(raster, true), nullptr);
}

} // namespace

TEST(FrameBands, ShowEveryFormOfPixel)
{
    const std::vector<RGBQUAD> map = {{0, 0, 255, 0}, {0, 255, 0, 0}, {255, 0, 0, 0}};
    const struct {
        Frame frame;
        const char* picture;
    } kCases[] = {
        {{3, {{0, 0, 255, 0, 255, 0, 255, 0, 0}, {}}}, "rrggbb..\nrrggbb..\nrrggbb..\nrrggbb..\n"},
        {{1, {{0, 1, 2}, {1, 9, 0}}, map}, "rrggbb..\nrrggbb..\ngg##rr..\ngg##rr..\n"},
        {{1, {{0, 255, 0}, {255, 0, 0}}}, "##..##..\n##..##..\n..####..\n..####..\n"},
        {{4, {{255, 0, 0, 0, 0, 255, 0, 0, 0, 0, 255, 0}, {}}},
         "ccmmyy..\nccmmyy..\nccmmyy..\nccmmyy..\n"},
    };
    for (const auto& [frame, picture] : kCases) {
        const Canvas canvas(8, 4);
        CDCRenderContext context(canvas.dc);
        EXPECT_TRUE(Draw(context, frame, {0, 0, 5, 3}));
        EXPECT_EQ(canvas.Picture(), picture);
        EXPECT_EQ(frame.samples, 2); // of four rows on the device
    }
}

TEST(FrameBands, StopWhenTheHostSaysSo)
{
    const Canvas canvas(1, 100);
    CDCRenderContext context(canvas.dc);
    context.abortCallback = [](CRenderContext&) { return false; };
    EXPECT_FALSE(Draw(context, {1, {{0}}}, {0, 0, 0, 99}, 1));
    const std::string picture = canvas.Picture();
    EXPECT_EQ(std::ranges::count(picture, '#'), 81);
}

TEST(FrameBands, CutLongPlacesWithTheirPartOfTheImage)
{
    const Canvas canvas(4, 1);
    CDCRenderContext context(canvas.dc);
    context.SetDeviceClipRect({-30000, -30000, 30000, 30000});
    const Frame frame(1, {{0}});
    EXPECT_TRUE(Draw(context, frame, {-100, 0, 19899, 0}, 40000)); // two columns for each pixel
    EXPECT_NEAR(frame.lastColumn, 2 * 16383, 2);
    EXPECT_EQ(canvas.Picture(), "####\n");
}
