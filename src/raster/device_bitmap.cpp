// The layer converts the rows; sizes are limited as devices have them.
#include "raster/device_bitmap.h"

#include "colour/device_guards.h"
#include "raster/packed_dib.h"

namespace
{

// Both directions go through DIBHEAD, the header and colour table by which the layer knows the
// rows. From a bitmap, the layer fills the pixels and the table in one call, and the palette is
// taken from the table afterwards. To a bitmap, the table tells the layer what the pixels mean,
// and the new handle passes to the caller.
constexpr int32_t kLongestSide = 32767;

}

CRaster RasterFromBitmap(HBITMAP bitmap, const COLORVALUE& zeros, const COLORVALUE& ones)
{
    BITMAP form;
    if (!bitmap || !GetObjectA(bitmap, sizeof form, &form)) return {};
    const uint32_t bits = uint32_t{form.bmPlanes} * form.bmBitsPixel;
    // Depths of 16 and 32 bits are asked for as 24, so that no colour masks are needed.
    CRaster raster = RasterMake(form.bmWidth, form.bmHeight, bits <= 8 ? bits : 24);
    if (!raster) return {};
    DIBHEAD head(raster);
    const UNIQUEDC dc(CreateCompatibleDC(nullptr));
    auto& info = reinterpret_cast<BITMAPINFO&>(head.header);
    if (!GetDIBits(dc.get(), bitmap, 0, uint32_t(raster.height), raster.pixels.data(), &info,
                   DIB_RGB_COLORS)) {
        return {};
    }
    std::vector<COLORVALUE> palette;
    for (uint32_t i = 0; i < RasterColorCount(raster.bitsPerPixel); ++i)
        palette.push_back(
            ColorRGB(head.colors[i].rgbRed, head.colors[i].rgbGreen, head.colors[i].rgbBlue));
    if (raster.IsMonochrome()) palette = {zeros, ones};
    RasterSetPalette(raster, palette);
    return raster;
}

HBITMAP RasterToBitmap(const CRaster& raster, HDC like)
{
    if (raster.kind == RASTER_FRAME) return RasterToBitmap(RasterToKind(raster, RASTER_DIB), like);
    if (!raster || raster.width > kLongestSide || raster.height > kLongestSide) return nullptr;
    DIBHEAD head(raster);
    // Fixed black and white keep 0 as 0 and 1 as 1. With the image's own palette, say two dark
    // colours, both could end as the same bit.
    if (raster.IsMonochrome()) { // bits stay bits
        head.colors[0] = {0, 0, 0, 0};
        head.colors[1] = {255, 255, 255, 0};
    }
    const HBITMAP bitmap = raster.IsMonochrome()
                               ? CreateBitmap(raster.width, raster.height, 1, 1, nullptr)
                               : CreateCompatibleBitmap(like, raster.width, raster.height);
    if (bitmap && SetDIBits(like, bitmap, 0, uint32_t(raster.height), raster.pixels.data(),
                            &head.GetInfo(), DIB_RGB_COLORS)) {
        return bitmap;
    }
    if (bitmap) DeleteObject(bitmap);
    return nullptr;
}
