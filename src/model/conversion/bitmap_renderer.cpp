// Everything draws itself onto a bitmap as it does on a screen. What covers a pixel is told by
// drawing twice, on white and on black: where the two differ the ground shows.
#include "model/conversion/bitmap_renderer.h"

#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "geometry/transforms/affine_matrix.h"
#include "model/symbols/picture_symbol.h"
#include "raster/device_bitmap.h"
#include "raster/dithering.h"
#include "raster/pixel_reader.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <unordered_map>

namespace
{

// Turns symbols, or whatever a callback draws, into pixel images and wraps these as picture
// symbols. SymRenderAsPicture asks SymRenderImage, which chooses the size in pixels and sets up
// the view, and SymRenderPixels below it calls DrawOn once for each ground. The callback may run
// up to three times, for a smooth image with a mask, and has to draw the same each time, since the
// mask is made of the differences. A drawing that fails on white gives no image.
constexpr int32_t kLeastResolution = 32;
constexpr double kMostPixels = 16 << 20; // four bytes each; what is larger becomes coarser

// The bounds and a unit around them onto the pixels of the context.
AFFINEMATRIX FitBounds(const CRenderContext& context, const RECT& bounds, int32_t width,
                       int32_t height)
{
    AFFINEMATRIX matrix;
    // A side of one pixel would make the target 0 wide and the scale 0, so the matrix stays as
    // constructed.
    if (width < 2 || height < 2) return matrix;
    DRECT target{0, 0, double(width - 1), double(height - 1)};
    // The world matrix works in front of the device mapping, so the pixel box is first taken back
    // through that mapping.
    XformInverseTransformDRect(context.GetDeviceMapping(), target);
    // The extra unit on each side also keeps the divisors below at 2 or more when the bounds have
    // no width or height.
    const DRECT source{bounds.left - 1.0, bounds.top - 1.0, bounds.right + 1.0,
                       bounds.bottom + 1.0};
    const double sx = (target.right - target.left) / (source.right - source.left);
    const double sy = (target.bottom - target.top) / (source.bottom - source.top);
    // The offsets put the source's corner on the target's: with a source of 99 to 199 and a target
    // of 0 to 50, sx is 0.5 and the offset -49.5, so 99 lands on 0 and 199 on 50.
    return AFFINEMATRIX(sx, 0, 0, sy, target.left - source.left * sx, target.top - source.top * sy);
}

CRaster DrawOn(uint32_t ground, SIZE size, FunctionRef<bool(CRenderContext& context)> draw)
{
    const CDCRenderContext screen("display", nullptr, nullptr, nullptr);
    CMemoryRenderContext context(screen, uint32_t(size.cx), uint32_t(size.cy));
    if (!context.HasBitmap()) throw std::bad_alloc(); // else pictures would be lost
    const MemoryWatch memory;
    PatBlt(context.GetDC(), 0, 0, size.cx, size.cy, ground);
    const bool isDrawn = draw(context);
    const UNIQUEBITMAP bitmap(context.DetachBitmap(true));
    CRaster image = isDrawn ? RasterFromBitmap(bitmap.get()) : CRaster();
    memory.Check();
    return image;
}

// The colour that both were mixed with, as at the edges of shrunk pictures. False: there is none.
bool FindMixed(BGR onWhite, BGR onBlack, COLORVALUE& color)
{
    // White shines through by the part left uncovered, so the difference is that part of 255 and
    // the rest is the colour's share. With 227 on white and 100 on black, clear is 127, share 128,
    // and the full colour 100 * 255 / 128 = 199.
    const int clear = onWhite.b - onBlack.b, share = 255 - clear;
    // An untouched pixel differs by 255 and has share 0, which must not reach the division.
    // Channels that differ unequally have no single cover.
    if (clear <= 0 || share <= 0 || onWhite.g - onBlack.g != clear ||
        onWhite.r - onBlack.r != clear)
        return false;
    const auto full = [&](int part) { return uint8_t(std::min(part * 255 / share, 255)); };
    color = ColorRGB(full(onBlack.r), full(onBlack.g), full(onBlack.b));
    return true;
}

void MaskGround(CRaster& image, const CRaster& onBlack)
{
    // If the second drawing failed, the image stays without a mask.
    if (onBlack.pixels.size() != image.pixels.size()) return;
    RasterInitMask(image, false);
    const CPixelReader white(image), black(onBlack);
    for (POINT at{0, 0}; at.y < image.height; ++at.y) {
        for (at.x = 0; at.x < image.width; ++at.x) {
            const BGR shown = white.Read(at), shownOnBlack = black.Read(at);
            if (shown == shownOnBlack) continue;
            COLORVALUE color;
            if (FindMixed(shown, shownOnBlack, color)) {
                // A mask bit knows no half cover, so edge pixels count as covered and get their
                // unmixed colour.
                RasterSetPixel(image, at, color);
            } else {
                RasterSetMaskBit(image, at, false);
            }
        }
    }
}

// With a palette of just its colours, or dithered when they are too many for any.
CRaster MapColors(const CRaster& image, uint32_t bitsPerPixel)
{
    constexpr uint32_t kMostBits = 8;
    std::vector<COLORVALUE> palette;
    std::unordered_map<COLORREF, uint8_t> places;
    const CPixelReader reader(image);
    const auto getColor = [&](POINT at) {
        const BGR color = reader.Read(at);
        return RGB(color.r, color.g, color.b);
    };
    for (POINT at{0, 0}; at.y < image.height; ++at.y) {
        for (at.x = 0; at.x < image.width; ++at.x) {
            const COLORREF color = getColor(at);
            // The place is the palette's size before the colour is added, so places and palette
            // must grow together.
            if (!places.emplace(color, uint8_t(palette.size())).second) continue;
            // Reached with one colour more than fits. The place just entered has wrapped around to
            // 0, but this return leaves before it is used.
            if (palette.size() == RasterColorCount(kMostBits)) {
                const PIXELBOX whole{0, 0, image.width - 1, image.height - 1};
                return DibConvertRows(image, whole, {image.width, image.height}, kMostBits, {0, 0});
            }
            ColorFromColorRef(palette.emplace_back(), color);
        }
    }
    // Depth is raised when the palette needs it, never lowered: 5 colours asked for in 1 bit get 4
    // bits, 20 get 8.
    if (palette.size() > RasterColorCount(bitsPerPixel))
        bitsPerPixel = palette.size() > RasterColorCount(4) ? kMostBits : 4;
    CRaster made = RasterMake(image.width, image.height, bitsPerPixel, palette);
    const auto perByte = int32_t(8 / bitsPerPixel);
    for (POINT at{0, 0}; at.y < made.height; ++at.y) {
        for (at.x = 0; at.x < made.width; ++at.x) {
            // The leftmost pixel takes the highest bits: at 4 bits, x = 0 is shifted by 4 and x =
            // 1 by 0.
            const int32_t behind = perByte - 1 - at.x % perByte; // pixels in the same byte
            made.Row(at.y)[at.x / perByte] |=
                uint8_t(places[getColor(at)] << behind * int32_t(bitsPerPixel));
        }
    }
    return made;
}

CSymbolRef MakePicture(CRaster image, const RECT& bounds)
{
    if (!image) return {};
    const PIXELBOX whole{0, 0, image.width - 1, image.height - 1};
    return MakeRef<CPictureSymbol>(MakeRef<CPictureHandle>(std::move(image)).Get(), whole, bounds);
}

} // namespace

CRaster SymRenderPixels(SIZE size, bool hasMask, FunctionRef<bool(CRenderContext& context)> draw)
{
    CRaster image = DrawOn(WHITENESS, size, draw);
    // The drawing on black is spared when the first one failed.
    if (image && hasMask) MaskGround(image, DrawOn(BLACKNESS, size, draw));
    return image;
}

CRaster SymRenderImage(const RECT& bounds, int32_t dotsPerInch, bool hasMask,
                       FunctionRef<bool(CRenderContext& context)> draw, bool isSmooth)
{
    if (dotsPerInch < kLeastResolution || dotsPerInch > kMostResolution || GeoRectIsEmpty(bounds)) {
        return {};
    }
    const auto toPixels = [&](int64_t from, int64_t to) {
        // The difference is taken in 64 bits and then saturated, so bounds far apart don't
        // overflow.
        return GeoMulDivRound(GeoSaturate(to - from), dotsPerInch, kUnitsPerInch);
    };
    SIZE size{toPixels(bounds.left, bounds.right), toPixels(bounds.top, bounds.bottom)};
    if (size.cx < 1 || size.cy < 1) return {};
    // Smooth images are first drawn twice as wide and high, so the limit counts four pixels for
    // each.
    const double pixels = double(size.cx) * size.cy * (isSmooth ? 4 : 1);
    if (pixels > kMostPixels) {
        // The root shares the reduction between both sides: 8192 by 8192 is four times the limit
        // and becomes 4096 by 4096.
        const double coarser = std::sqrt(kMostPixels / pixels);
        size = {std::max(GeoTruncate(size.cx * coarser), 1),
                std::max(GeoTruncate(size.cy * coarser), 1)};
    }
    const auto render = [&](SIZE pixels, bool isMasked) {
        return SymRenderPixels(pixels, isMasked, [&](CRenderContext& context) {
            // Must come before FitBounds, which reads the context's device mapping.
            context.SetResolution(kUnitsPerInch);
            context.SetWorldMatrix(FitBounds(context, bounds, pixels.cx, pixels.cy));
            return draw(context);
        });
    };
    if (!isSmooth) return render(size, hasMask);
    // Drawn without a mask, as bits can't be averaged; the mask comes from another drawing at the
    // final size, where it fits the shrunk image pixel for pixel.
    const CRaster fine = render({2 * size.cx, 2 * size.cy}, false);
    const PIXELBOX whole{0, 0, fine.width - 1, fine.height - 1};
    CRaster image = DibConvertRows(fine, whole, size, 24, {0, 0}, true);
    if (image && hasMask) {
        image.mask = render(size, true).mask;
        image.kind = RASTER_MASK;
    }
    return image;
}

CSymbolRef SymRenderAsPicture(CSymbol& symbol, int32_t dotsPerInch, bool hasMask,
                              uint32_t bitsPerPixel)
{
    constexpr uint32_t kFirstNamed = 1001;
    const RECT bounds = symbol.GetBounds();
    CRaster image = SymRenderImage(bounds, dotsPerInch, hasMask, [&](CRenderContext& context) {
        return symbol.Draw(context, DRAW_HIDDEN);
    });
    if (image && bitsPerPixel < 24) {
        CRaster mapped = MapColors(image, bitsPerPixel);
        // The mapped image is a new one without the mask, so kind and mask move over before it
        // replaces the old one.
        mapped.kind = image.kind;
        mapped.mask = std::move(image.mask);
        image = std::move(mapped);
    }
    CSymbolRef made = MakePicture(std::move(image), bounds);
    if (!made) return made;
    std::string text;
    if (symbol.GetProperties().GetText(PROPID_NAME, text)) {
        made->ChangeProperties().SetText(PROPID_NAME, text.c_str());
    }
    uint32_t next = 0;
    // A next of 0 marks the last id, which is still handled before the loop ends. Apart from the
    // name, only ids from 1001 up are copied.
    for (uint32_t id = symbol.GetProperties().GetFirstId(next); id != 0;
         id = next != 0 ? symbol.GetProperties().GetNextId(next) : 0) {
        if (id >= kFirstNamed && symbol.GetProperties().GetTextRaw(id, text)) {
            made->ChangeProperties().SetTextRaw(id, text.c_str());
        }
    }
    // Copied separately, because the pixels were drawn with DRAW_HIDDEN.
    made->SetVisible(symbol.IsVisible());
    return made;
}

bool SymIsOutputAsImage(const CSymbol& symbol)
{
    std::string text;
    // An empty text counts like a missing one.
    return symbol.GetProperties().GetTextByName("WKFOutputAsImage", text) && !text.empty();
}
