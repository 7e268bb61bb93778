/*
 * Gives an image colours that a display of 4 or 8 bits can show. An image that needs nothing, or
 * has no pixels, goes back as it came. Otherwise the colour and the place of each pixel together
 * pick a palette index, which goes into a new image of 8 bits a pixel, even for the ten colours.
 */
#include "model/thumbnails/thumbnail_dither.h"

#include "raster/dithering.h"
#include "raster/pixel_reader.h"

namespace
{

// All that lie at the corners of the colour cube, red first, and two greys.
constexpr COLORVALUE kTenColors[] = {GreBlack,
                                     GreRed,
                                     GreGreen,
                                     ColorRGB(255, 255, 0),
                                     GreBlue,
                                     ColorRGB(255, 0, 255),
                                     ColorRGB(0, 255, 255),
                                     GreWhite,
                                     GreGrey,
                                     GreLightGrey};

uint8_t PickOfTen(const BGR& color, uint32_t threshold)
{
    if (color.r == color.g && color.g == color.b) {
        constexpr uint8_t kPlaces[] = {0, 8, 9, 7};
        constexpr uint32_t kLevels[] = {0, 128, 192, 255};
        // Greys are mixed from two neighbouring greys, so that they take on no tint. 160 lies at
        // step 1 with a share of (160 - 128) * 64 / 64 = 32: place 9 where the threshold is below
        // 32, else place 8. 255 stays at step 2, so step + 1 never leaves the tables.
        const uint32_t grey = color.r, step = uint32_t(grey >= 128) + uint32_t(grey >= 192);
        const uint32_t share = (grey - kLevels[step]) * 64 / (kLevels[step + 1] - kLevels[step]);
        return kPlaces[step + uint32_t(share > threshold)];
    }
    const auto shows = [&](uint8_t part) { return uint32_t(part * 64u / 255 > threshold); };
    // Red, green and blue are bits 0, 1 and 2, which is the order of the first eight of
    // kTenColors.
    return uint8_t(shows(color.r) + 2 * shows(color.g) + 4 * shows(color.b));
}

} // namespace

CRaster ThumbDither(CRaster image, uint32_t displayBits)
{
    const bool hasFew = displayBits == 4 && (image.bitsPerPixel == 8 || image.bitsPerPixel == 24);
    const bool hasPalette = displayBits == 8 && image.bitsPerPixel == 24;
    if (!image.HasPixels() || !(hasFew || hasPalette)) return image;
    CRaster made = RasterMake(image.width, image.height, 8,
                              hasFew ? std::span(kTenColors) : DibGetDefaultColors(8));
    const CPixelReader reader(image);
    for (POINT at{0, 0}; at.y < made.height; ++at.y) {
        const int32_t row = made.height - 1 - at.y; // as they are stored
        for (at.x = 0; at.x < made.width; ++at.x) {
            const BGR color = reader.Read(at);
            made.Row(at.y)[at.x] =
                hasFew ? PickOfTen(color, DibThresholdAt(at.x, row))
                       : DibDitherColorIndex(RGB(color.r, color.g, color.b), at.x, row);
        }
    }
    return made;
}
