// Images: pixels with a palette, a transparency plane, and what else files say of them.
#pragma once

#include "colour/colour_value.h"
#include "geometry/geometry_types.h"

#include <array>
#include <span>
#include <vector>

enum RASTERKIND : uint32_t { // the form in which files hold an image
    RASTER_NONE = 0,
    RASTER_DIB = 2,
    RASTER_FRAME = 3,        // stored with another head, and greys without a palette
    RASTER_OLD_DIB = 4,      // in files only
    RASTER_OLD_DIB_WORD = 5, // in files only
    RASTER_MASK = 6          // a DIB with a transparency plane
};

struct RASTERHEAD {           // kept as it came and written back
    uint32_t compression = 0; // pixels of a compressed image are never looked at
    uint32_t imageSize = 0;   // stored bytes; 0: as many as the rows have
    int32_t xPixelsPerMetre = 0, yPixelsPerMetre = 0;
    uint32_t colorsUsed = 0, colorsImportant = 0;

    uint32_t frameType = 0;            // FRAME_COLORMAP, FRAME_BGR or another code
    int32_t resolution = 0;            // dots per inch of a frame
    std::array<uint8_t, 3> mapBytes{}; // of a frame's colour map
    uint16_t mapWord = 0;

    bool operator==(const RASTERHEAD&) const = default;
};
enum : uint32_t { FRAME_COLORMAP = 2, FRAME_BGR = 3 };

// ---- sizes ----
constexpr uint32_t RasterColorCount(uint32_t bitsPerPixel)
{
    return bitsPerPixel == 1 || bitsPerPixel == 4 || bitsPerPixel == 8 ? 1u << bitsPerPixel : 0;
}
// What a frame without a palette shows for a value, from black to white.
constexpr uint8_t RasterGreyOf(uint32_t value, uint32_t bitsPerPixel)
{
    return uint8_t(value * 255 / (RasterColorCount(bitsPerPixel) - 1));
}
constexpr uint64_t RasterRowSize(int64_t width, uint32_t bitsPerPixel)
{
    return (uint64_t(width) * bitsPerPixel + 31) / 32 * 4;
}

// An image, or none. A value: copied, moved and compared whole.
struct CRaster {
    uint32_t kind = RASTER_NONE;
    int32_t width = 0, height = 0;
    uint32_t bitsPerPixel = 0; // 1, 4, 8: places in the palette; 24: blue, green, red; 32: inks
    uint32_t bytesPerRow = 0;
    // An entry for each value that a pixel of this depth can have. Frames have as many as they came
    // with, all others are black, or none, and show greys.
    std::vector<COLORVALUE> palette;
    std::vector<uint8_t> pixels; // bottom row first
    std::vector<uint8_t> mask;   // likewise, one bit a pixel, 1 = opaque; empty: no mask
    bool onesAreClear = false;   // of one-bit images: set bits don't show
    RASTERHEAD head;

    explicit operator bool() const { return kind != RASTER_NONE; }
    bool HasPixels() const // a damaged image may have some, but no rows to put them in
    {
        return !pixels.empty() && head.compression == 0 && width > 0 && height > 0;
    }
    // Whether they can be asked for. Drawings may hold others, which only the layer can read.
    bool HasPlainPixels() const
    {
        const bool isUsual = RasterColorCount(bitsPerPixel) != 0 || bitsPerPixel == 24;
        return HasPixels() && (isUsual || kind == RASTER_FRAME);
    }
    bool IsMonochrome() const { return bitsPerPixel == 1; }
    bool IsMask() const { return !mask.empty() || (onesAreClear && IsMonochrome()); }
    bool Contains(POINT point) const
    {
        return point.x >= 0 && point.x < width && point.y >= 0 && point.y < height;
    }
    uint8_t* Row(int32_t y) { return &pixels[RowStart(y)]; } // counted from the top
    const uint8_t* Row(int32_t y) const { return &pixels[RowStart(y)]; }

private:
    size_t RowStart(int32_t y) const { return size_t(height - 1 - y) * bytesPerRow; }
};

// ---- making images ----

// All pixels 0. No image at all when a side is below 1 or it would take more than 2 GB.
CRaster RasterMake(int32_t width, int32_t height, uint32_t bitsPerPixel,
                   std::span<const COLORVALUE> palette = {}, uint32_t kind = RASTER_DIB);
CRaster RasterMakeHatch(uint32_t index, const COLORVALUE& zeros, const COLORVALUE& ones);
constexpr uint32_t kHatchPatterns = 32;
void RasterSetPalette(CRaster& raster, std::span<const COLORVALUE> colors); // the rest is black
void RasterFlipRows(CRaster& raster);                                       // top row to the bottom
CRaster RasterToKind(const CRaster& raster, uint32_t kind); // the same picture in another form

// ---- pixels; counted from the top left ----

// Nothing happens, and white is answered, outside the image and without pixels.
COLORVALUE RasterGetPixel(const CRaster& raster, POINT point);
void RasterSetPixel(CRaster& raster, POINT point, const COLORVALUE& color);
void RasterFillRect(CRaster& raster, const PIXELBOX& box, const COLORVALUE& color);
void RasterInvertRect(CRaster& raster, const PIXELBOX& box);
uint32_t RasterNearestColor(std::span<const COLORVALUE> palette, COLORREF color);
bool RasterIsEqual(const CRaster& a, const CRaster& b); // two images with masks never are

// ---- transparency ----
bool RasterIsMaskPixel(const CRaster& raster, POINT point); // transparent
CRaster RasterGetOpacity(const CRaster& raster);            // white; clear pixels are black
void RasterInitMask(CRaster& raster, bool isClear);         // the whole plane
void RasterSetMaskBit(CRaster& raster, POINT point, bool isOpaque);
void RasterSetMaskRows(CRaster& raster, const CRaster& oneBit); // set bits are opaque
// Colours between both are transparent, and others opaque; or the other way round.
void RasterMarkColorRange(CRaster& raster, COLORREF low, COLORREF high, bool isClear);
void RasterBuildMask(CRaster& raster, COLORREF low, COLORREF high, bool isClear);

// ---- both stored forms: the kind first, then what the kind stores ----
uint32_t RasterGetStreamSize(const CRaster& raster);
bool RasterRead(CRaster& raster, CChunkStream& stream);
bool RasterWrite(const CRaster& raster, CChunkStream& stream);
bool RasterReadRecord(CRaster& raster, CDocStream& stream);
bool RasterWriteRecord(const CRaster& raster, CDocStream& stream);
