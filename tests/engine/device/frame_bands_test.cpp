// Large images reach the device row by row, brought to the size of their place.
#include "engine/dc_render_context.h"
#include "engine/device/frame_bands.h"
#include "engine/engine_start.h"
#include "engine/image_drawing.h"
#include "platform/canvas.h"
#include "raster/raster.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace
{

const CGreStartCounter engine;

// A frame of the rows given, the top one first.
CRaster MakeFrame(uint32_t bytesPerPixel, std::vector<std::vector<uint8_t>> rows,
                  std::vector<COLORVALUE> map = {})
{
    // The width comes from the first row alone, so there must be at least one and all must be
    // equally long.
    CRaster frame;
    frame.kind = RASTER_FRAME;
    frame.width = int32_t(rows[0].size() / bytesPerPixel);
    frame.height = int32_t(rows.size());
    frame.bitsPerPixel = 8 * bytesPerPixel;
    frame.bytesPerRow = uint32_t(rows[0].size());
    frame.palette = std::move(map);
    // Frames hold their bottom row first, here without padding between rows.
    for (auto row = rows.rbegin(); row != rows.rend(); ++row)
        frame.pixels.insert(frame.pixels.end(), row->begin(), row->end());
    return frame;
}

bool Draw(CRenderContext& context, const CRaster& frame, const RECT& box)
{
    context.outputFlags |= OUTPUT_DEVICE_SPACE;
    return GreDrawImage(context, GeoPixelsUnder(box), SRCCOPY, frame, nullptr);
}

} // namespace

TEST(FrameBands, ShowEveryFormOfPixel)
{
    const std::vector<COLORVALUE> map = {GreRed, GreGreen, GreBlue};
    // Three bytes run blue, green, red: 0, 0, 255 shows as red.
    const std::vector<uint8_t> colors{0, 0, 255, 0, 255, 0, 255, 0, 0};
    const std::vector<uint8_t> inks{255, 0, 0, 0, 0, 255, 0, 0, 0, 0, 255, 0};
    // Each frame is stretched to six by four pixels, as the box includes its last column and row.
    // Index 9 lies beyond the three colours of the map and shows black; single bytes without a map
    // are greys.
    const struct {
        CRaster frame;
        const char* picture;
    } kCases[] = {
        {MakeFrame(3, {colors}), "rrggbb..\nrrggbb..\nrrggbb..\nrrggbb..\n"},
        {MakeFrame(1, {{0, 1, 2}, {1, 9, 0}}, map), "rrggbb..\nrrggbb..\ngg##rr..\ngg##rr..\n"},
        {MakeFrame(1, {{0, 255, 0}, {255, 0, 0}}), "##..##..\n##..##..\n..####..\n..####..\n"},
        {MakeFrame(4, {inks}), "ccmmyy..\nccmmyy..\nccmmyy..\nccmmyy..\n"},
    };
    for (const auto& [frame, picture] : kCases) {
        const Canvas canvas(8, 4);
        CDCRenderContext context(canvas.dc);
        EXPECT_TRUE(Draw(context, frame, {0, 0, 5, 3}));
        EXPECT_EQ(canvas.Picture(), picture);
    }
}

TEST(FrameBands, StopWhenTheHostSaysSo)
{
    const Canvas canvas(1, 100);
    CDCRenderContext context(canvas.dc);
    context.abortCallback = [](CRenderContext&) { return false; };
    EXPECT_FALSE(Draw(context, MakeFrame(1, {{0}}), {0, 0, 0, 99}));
    const std::string picture = canvas.Picture();
    // Of the hundred rows 81 are painted when the drawing stops, so the count also pins down when
    // the callback is asked.
    EXPECT_EQ(std::ranges::count(picture, '#'), 81);
}

TEST(FrameBands, ReachAcrossWidePaper)
{
    const Canvas canvas(20000, 1);
    CDCRenderContext context(canvas.dc);
    // One pixel of the image fills 20000 columns, and a gap between pieces would show as a dot.
    EXPECT_TRUE(Draw(context, MakeFrame(1, {{0}}), {0, 0, 19999, 0}));
    EXPECT_EQ(canvas.Picture(), std::string(20000, '#') + '\n');
}

TEST(FrameBands, CutLongPlacesWithTheirPartOfTheImage)
{
    const Canvas canvas(4, 1);
    CDCRenderContext context(canvas.dc);
    // The clip is wider than the place, so it does not shorten the 20000 pixels to the four of the
    // canvas.
    context.SetDeviceClipRect({-30000, -30000, 30000, 30000});
    std::vector<uint8_t> row(40000); // two columns for each pixel
    // The place starts at -100, so pixel 1 of the canvas is its pixel 101 and takes columns 202
    // and 203, the only white ones.
    std::fill(row.begin() + 202, row.begin() + 204, uint8_t(255));
    EXPECT_TRUE(Draw(context, MakeFrame(1, {row}), {-100, 0, 19899, 0}));
    EXPECT_EQ(canvas.Picture(), "#.##\n");
}
