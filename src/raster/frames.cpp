// Whatever the depth, pixels pass as colours.
#include "raster/frames.h"

#include "raster/dithering.h"
#include "raster/pixel_reader.h"

#include <algorithm>

// Frames are filled in three ways: pixel by pixel as colours, which changes the type; row by row
// as bytes, which looks at no colours; and from squares of four pixels, which halves both sides.
// RasterCopyRows therefore needs images whose pixels are laid out alike, while RasterHalveRows may
// mix depths.
CRaster RasterConvertFrame(const CRaster& frame, uint32_t type)
{
    if (frame.head.frameType == type) return frame;
    const uint32_t bits = type == FRAME_COLORMAP ? 8 : 24;
    CRaster made =
        RasterMake(frame.width, frame.height, bits, DibGetDefaultColors(bits), RASTER_FRAME);
    made.head.resolution = frame.head.resolution;
    for (POINT at{0, 0}; at.y < made.height; ++at.y) {
        for (at.x = 0; at.x < made.width; ++at.x)
            RasterSetPixel(made, at, RasterGetPixel(frame, at));
    }
    return made;
}

void RasterCopyRows(CRaster& frame, const CRaster& source, int32_t first)
{
    if (!frame.HasPixels() || !source.HasPixels() || first < 0) return;
    const uint32_t size = std::min(frame.bytesPerRow, source.bytesPerRow);
    // Rows that don't fit below `first` are dropped, and of longer rows the end is, so nothing is
    // written outside the frame.
    for (int32_t y = 0; y < source.height && y < frame.height - first; ++y)
        std::copy_n(source.Row(y), size, frame.Row(first + y));
}

void RasterHalveRows(CRaster& frame, const CRaster& source, int32_t first)
{
    if (!source.HasPixels()) return;
    const CPixelReader reader(source);
    const bool areColors = frame.bitsPerPixel == 24 && source.bitsPerPixel == 24;
    const auto mean = [areColors](int a, int b, int c, int d) {
        // The parts 1, 0 above 1, 2 give 0 + 3 = 3 and so 0, where the plain sum of 4 would give
        // 1.
        const int upper = areColors ? (a + b) / 2 * 2 : a + b; // rounded by itself
        return uint8_t((upper + c + d) / 4);
    };
    // The last row or column of an odd size has no partner and is left out: 5 become 2.
    for (int32_t y = 0; y < source.height / 2; ++y) {
        for (int32_t x = 0; x < source.width / 2; ++x) {
            const BGR a = reader.Read({2 * x, 2 * y}), b = reader.Read({2 * x + 1, 2 * y});
            const BGR c = reader.Read({2 * x, 2 * y + 1}), d = reader.Read({2 * x + 1, 2 * y + 1});
            RasterSetPixel(frame, {x, first + y},
                           ColorRGB(mean(a.r, b.r, c.r, d.r), mean(a.g, b.g, c.g, d.g),
                                    mean(a.b, b.b, c.b, d.b)));
        }
    }
}
