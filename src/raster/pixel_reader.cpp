// The colours of a palette are looked up once for all pixels.
#include "raster/pixel_reader.h"

// Fills one table of colours when the reader is made, so that a pixel of 1, 4 or 8 bits costs a
// single lookup; ReadOther serves the depths that the inline Read leaves to it.
CPixelReader::CPixelReader(const CRaster& image) : image(image), bits(image.bitsPerPixel)
{
    for (uint32_t place = 0; place < RasterColorCount(bits); ++place) {
        const uint8_t grey = image.kind == RASTER_FRAME ? RasterGreyOf(place, bits) : 255;
        // Places past the end of a short palette are black; without any palette, only a frame
        // shows greys.
        colors[place] = image.palette.empty() ? BGR{grey, grey, grey}
                        : place < image.palette.size()
                            ? ToBgr(ColorToColorRef(image.palette[place]))
                            : BGR{0, 0, 0};
    }
}

BGR CPixelReader::ReadOther(const uint8_t* row, int32_t x) const
{
    switch (bits) {
    case 1:
        return colors[row[x / 8] >> (7 - x % 8) & 1];
    case 4:
        return colors[x % 2 ? row[x / 2] & 0xF : row[x / 2] >> 4];
    case 32:
        return image.kind == RASTER_FRAME ? InksToBgr(row + 4 * size_t(x)) : BGR{0, 0, 0};
    default:
        return {0, 0, 0};
    }
}
