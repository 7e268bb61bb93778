/*
 * Paints repeated tiles by copying pixels. Paint walks the area block by block: it fetches what
 * the device shows, lets the callback place the cells, and sends the block back. For each cell the
 * callback calls DrawTile, which finds or makes an image of that size and mirroring and copies its
 * opaque runs into the current block, so it has a use only inside Paint. Where no image can serve,
 * DrawTile answers false, and a callback that passes this on ends Paint.
 */
#include "model/tiles/tile_cache.h"

#include "engine/device/output_device.h"
#include "engine/engine_start.h"
#include "engine/image_drawing.h"
#include "engine/value_guard.h"
#include "geometry/points/rectangles.h"
#include "geometry/transforms/affine_matrix.h"
#include "model/conversion/bitmap_renderer.h"
#include "raster/pixel_reader.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr int32_t kBlockSide = 512; // what the processor keeps at hand
constexpr int64_t kMostPixels = 16'000'000;

// Small areas take a small block.
SIZE FindBlockSize(const PIXELBOX& area)
{
    const SIZE size = GeoCountPixels(area);
    return {std::min(size.cx, kBlockSide), std::min(size.cy, kBlockSide)};
}

// Top row first, four bytes a pixel.
HBITMAP MakeBlock(SIZE size, uint32_t*& pixels)
{
    BITMAPINFO info{};
    info.bmiHeader.biSize = sizeof info.bmiHeader;
    info.bmiHeader.biWidth = size.cx;
    // A negative height puts the top row first, so row y begins at pixels + y * size.cx; rows of
    // 32-bit pixels need no padding. On failure pixels stays null, which Paint checks.
    info.bmiHeader.biHeight = -size.cy;
    info.bmiHeader.biPlanes = 1;
    info.bmiHeader.biBitCount = 32;
    void* bits = nullptr;
    const HBITMAP bitmap = CreateDIBSection(nullptr, &info, DIB_RGB_COLORS, &bits, nullptr, 0);
    pixels = static_cast<uint32_t*>(bits);
    return bitmap;
}

// Whether level lines stay level or become upright, and upright ones too.
bool KeepsRightAngles(const LINEARMATRIX& matrix)
{
    constexpr double kNothing = 1e-6; // of the other terms
    // After a turn by 90 degrees only b and c count, after one by 45 all four alike. The smaller
    // sum is measured against the larger, so the scale doesn't matter.
    const double straight = std::abs(matrix.a) + std::abs(matrix.d);
    const double crosswise = std::abs(matrix.b) + std::abs(matrix.c);
    return std::min(straight, crosswise) <= kNothing * std::max(straight, crosswise);
}

// Memory contexts answer like the screen, whatever bitmap they hold: one that is made for them
// tells.
bool HasFewColors(COutputDevice& device)
{
    const HBITMAP like = device.CreateBitmap(&device, 1, 1);
    // Stays zero if no bitmap can be made. That counts as few colours, and the cache isn't used.
    BITMAP form{};
    GetObjectA(like, sizeof form, &form);
    DeleteObject(like);
    return form.bmPlanes * form.bmBitsPixel <= 8;
}

} // namespace

// With few colours an image would be dithered otherwise than what it shows. Under a clip in
// software the first tile lies on top.
bool CTileCache::Serves(const CRenderContext& context)
{
    const DEVICEINFO& info = context.GetDevice()->info;
    return info.kind == DEVKIND_DISPLAY && info.caps & DEVCAPS_BITBLT && !context.HasMeshes() &&
           !context.DrawsFrontFirst() && !HasFewColors(*context.GetDevice());
}

// The order of the members matters: pixels becomes null before MakeBlock sets it, and the DC goes
// before the bitmap, which can't be deleted while it is selected there.
CTileCache::CTileCache(CRenderContext& context, CGroupSymbol& tile, const RECT& bounds,
                       int32_t overhang, const PIXELBOX& area)
    : context(context), tile(tile), bounds(bounds), overhang(overhang), area(area),
      blockSize(FindBlockSize(area)), bitmap(MakeBlock(blockSize, pixels)),
      dc(CreateCompatibleDC(nullptr)), canvas(dc.get())
{
    SelectObject(dc.get(), bitmap.get());
}

bool CTileCache::Paint(FunctionRef<bool(const PIXELBOX& block)> drawCells)
{
    if (!pixels || !canvas.GetDevice()) return false;
    // In 64 bits the step past the far edge can't overflow. Boxes include their last pixels: an
    // area from 0 to 599 gives blocks from 0 to 511 and from 512 to 599.
    for (int64_t top = area.top; top <= area.bottom; top += blockSize.cy) {
        for (int64_t left = area.left; left <= area.right; left += blockSize.cx) {
            block = {int32_t(left), int32_t(top),
                     int32_t(std::min<int64_t>(left + blockSize.cx - 1, area.right)),
                     int32_t(std::min<int64_t>(top + blockSize.cy - 1, area.bottom))};
            const POINT corner{block.left, block.top}, origin{0, 0};
            const SIZE size = GeoCountPixels(block);
            // What the device shows has to be fetched first, for tiles write only their opaque
            // pixels. If the cells fail, this block doesn't go back to the device.
            if (!canvas.GetDevice()->BitBlt({0, 0, size.cx, size.cy}, SRCCOPY, context.GetDevice(),
                                            &corner) ||
                !drawCells(block)) {
                return false;
            }
            // Only the copy back is in device pixels. The guard ends with each block, so the
            // callback never runs under it.
            const ValueGuard onDevice(context.outputFlags,
                                      context.outputFlags | OUTPUT_DEVICE_SPACE);
            GreBlitFromContext(context, GeoRectOf(block), SRCCOPY, &canvas, &origin);
        }
    }
    return true;
}

bool CTileCache::DrawTile(const AFFINEMATRIX& place, bool isMirrored)
{
    const AFFINEMATRIX toDevice = XformMultiply(place, context.GetModelToDevice());
    if (!KeepsRightAngles(toDevice)) return false; // each cell cuts the pixels in its own way
    RECT box = bounds;
    XformTransformRect(toDevice, box);
    // Hairlines reach farther out when the drawing is shown small.
    box = GeoWidenRect(box, 1 + overhang);
    if (!GeoRectsTouch(GeoPixelsUnder(box), block)) return true;
    const IMAGE* const image = FindImage(place, box, isMirrored);
    if (image) Copy(*image, {box.left - block.left, box.top - block.top});
    return image;
}

const CTileCache::IMAGE* CTileCache::FindImage(const AFFINEMATRIX& place, const RECT& box,
                                               bool isMirrored)
{
    const SIZE extent = GeoRectExtent(box);
    // Only size and mirroring tell images apart, so the places given to one cache may otherwise
    // differ only in where they lie. The pointer holds until the next image is added.
    const auto found = std::ranges::find_if(images, [&](const IMAGE& image) {
        return image.size.cx == extent.cx + 1 && image.size.cy == extent.cy + 1 &&
               image.isMirrored == isMirrored;
    });
    if (found != images.end()) return &*found;
    return AddImage(place, box, isMirrored) ? &images.back() : nullptr;
}

bool CTileCache::AddImage(const AFFINEMATRIX& place, const RECT& box, bool isMirrored)
{
    const SIZE extent = GeoRectExtent(box);
    if ((int64_t{extent.cx} + 1) * (int64_t{extent.cy} + 1) > kMostPixels) return false;
    IMAGE image{{extent.cx + 1, extent.cy + 1}, isMirrored, {}, {}};
    // Cells lie between pixels in many ways. The image is the same for all, whichever is drawn
    // first: its middle is the tile's.
    AFFINEMATRIX scale = place;
    scale.tx = scale.ty = 0;
    DPOINT middle{(double(bounds.left) + bounds.right) / 2,
                  (double(bounds.top) + bounds.bottom) / 2};
    // Finds where the middle falls without the cell's place; the shift below brings it to the
    // middle of the image. If it falls at 210.4 and the extent is 40, the shift is -190.4 and the
    // middle comes to 20.
    XformTransformDPoints(XformMultiply(scale, context.GetModelToDevice()), {&middle, 1});
    AFFINEMATRIX toImage = context.GetDeviceMapping();
    toImage.tx += extent.cx / 2.0 - middle.x;
    toImage.ty += extent.cy / 2.0 - middle.y;
    const CRaster drawn = SymRenderPixels(image.size, true, [&](CRenderContext& target) {
        const StyleGuard noLine(target.line, GreNoLine);
        target.SetDeviceMatrix(toImage);
        target.SetWorldMatrix(context.GetWorld());
        const ExchangedStack levels(target, context.GetStack());
        const TransformLevel level(target, scale);
        return tile.Draw(target, 0);
    });
    if (!drawn) return false;
    const CPixelReader reader(drawn);
    for (POINT at{0, 0}; at.y < drawn.height; ++at.y) {
        // Each row starts afresh, so no run spans two rows, which Copy relies on. Opaque pixels at
        // 3, 4, 5 and 9 make a run of 3 from 3 and a run of 1 from 9.
        bool isInside = false;
        for (at.x = 0; at.x < drawn.width; ++at.x) {
            const bool isOpaque = !RasterIsMaskPixel(drawn, at);
            if (isOpaque && !isInside) image.runs.push_back({at, 0, image.colors.size()});
            isInside = isOpaque;
            if (!isOpaque) continue;
            ++image.runs.back().count;
            const BGR color = reader.Read(at);
            image.colors.push_back(color.b | uint32_t{color.g} << 8 | uint32_t{color.r} << 16);
        }
    }
    images.push_back(std::move(image));
    return true;
}

void CTileCache::Copy(const IMAGE& image, POINT corner)
{
    const auto [width, height] = GeoCountPixels(block);
    for (const RUN& run : image.runs) {
        const int32_t y = corner.y + run.start.y, x = corner.x + run.start.x;
        // Cuts the run to the block. With corner.x at -5, a run of 10 from 2 begins at -3: in a
        // wide block from is 0 and to is 7, and the first 3 colours are passed over.
        const int32_t from = std::max(x, 0), to = std::min(x + run.count, width);
        if (y < 0 || y >= height || from >= to) continue;
        // Rows lie blockSize.cx apart, even where the block at the edge is narrower.
        std::copy_n(&image.colors[run.first + size_t(from - x)], to - from,
                    pixels + y * blockSize.cx + from);
    }
}
