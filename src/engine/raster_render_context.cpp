// Everything ends in pixels of the image, which ignores those outside.
#include "engine/raster_render_context.h"

#include "geometry/points/rectangles.h"
#include "geometry/scan/polygon_scan.h"
#include "geometry/shapes/shape_list.h"
#include "raster/raster_sampling.h"

#include <cstring>

namespace
{

// Width and height are settled separately: a positive asked value wins, then a frame's own
// resolution, then the extent in pixels. An image of 300 by 200 that is no frame, asked for {0,
// 96}, gets {300, 96}.
SIZE FindResolution(const CRaster& image, SIZE asked)
{
    const int32_t own = image.kind == RASTER_FRAME ? image.head.resolution : 0;
    const auto choose = [own](int32_t wanted, int32_t extent) {
        return wanted > 0 ? wanted : own > 0 ? own : extent;
    };
    return {choose(asked.cx, image.width), choose(asked.cy, image.height)};
}

int32_t ToMillimetres(int32_t pixels, int32_t perInch)
{
    // An empty image without an asked resolution has 0 pixels per inch, so the test keeps the
    // division from 0 / 0. Otherwise 600 pixels at 300 per inch are 50.8 mm before truncation.
    return perInch > 0 ? GeoTruncate(pixels * 25.4 / perInch) : 0;
}

// The pixels of a box that a device shows.
template <class Visit> void ForEachPixel(COutputDevice& device, const PIXELBOX& box, Visit visit)
{
    PIXELBOX shown;
    // Both edges of a PIXELBOX belong to it, hence the `<=` in the loops. A box that misses the
    // clip box visits nothing.
    if (!GeoIntersectRect(box, device.GetClipBox(), shown)) return;
    for (POINT at{0, shown.top}; at.y <= shown.bottom; ++at.y) {
        for (at.x = shown.left; at.x <= shown.right; ++at.x)
            visit(at);
    }
}

} // namespace

// ---- the device ----

CRasterDevice::CRasterDevice(CRaster drawn, SIZE resolution)
    : CRasterDevice(std::move(drawn), 0, -1, resolution)
{
}

CRasterDevice::CRasterDevice(CRaster band, int32_t top, int32_t totalHeight, SIZE resolution)
    : image(std::move(band)), top(top)
{
    // Reads the member `image`, because `band` has been moved from by now.
    const SIZE perInch = FindResolution(image, resolution);
    info.kind = DEVKIND_PRINTER;
    info.horzSize = ToMillimetres(image.width, perInch.cx);
    info.vertSize = ToMillimetres(image.height, perInch.cy);
    info.horzRes = image.width;
    // A negative total height says that the image is the whole page, which is what the other
    // constructor passes.
    info.vertRes = totalHeight < 0 ? image.height : totalHeight;
    info.logPixelsX = perInch.cx;
    info.logPixelsY = perInch.cy;
    info.bitsPixel = int32_t(image.bitsPerPixel);
    info.planes = image ? 1 : 0;
    info.aspectX = info.aspectY = 1;
    info.caps |= DEVCAPS_BITBLT;
}

PIXELBOX CRasterDevice::GetClipBox()
{
    // In rows of the page, not of the image: a band of 100 rows with `top` 200 gives rows 200 to
    // 299. The sum is made in 64 bits so that it can't wrap near the end of the range.
    return {0, top, image.width - 1, GeoSaturate(int64_t(top) + image.height - 1)};
}

uint32_t CRasterDevice::CanDrawNatively(const CFillStyle* nextFill, const CLineStyle*,
                                        bool combined)
{
    // A null fill, any fill that isn't solid, and a fill combined with a line all give 0. The line
    // style has no say.
    return !combined && nextFill && nextFill->kind == FILL_SOLID ? uint32_t(NATIVE_FILL) : 0;
}

// Only the image's rows are looked at: a damaged shape may have billions.
bool CRasterDevice::DrawShapes(const SHAPELIST& shapes)
{
    POLYLIST list;
    // A shape that can't be converted ends the call before any pixel has changed.
    if (!ShapeListToPolygons(shapes, list)) return false;
    const auto fillRect = [this](const PIXELBOX& box) {
        FillRect(box);
        return true;
    };
    // The scan is limited in height only; FillWith cuts off what sticks out to the left and right.
    const PIXELBOX rows = GetClipBox();
    return GeoPolyListScanRects(list.polygons, fillRect, fillMode == WINDING, true, rows.top,
                                rows.bottom);
}

void CRasterDevice::FillRect(const PIXELBOX& box)
{
    FillWith(box, GetFillColor());
}

void CRasterDevice::FillWith(const PIXELBOX& box, const COLORVALUE& color)
{
    PIXELBOX shown;
    // Clip first, then subtract `top`: the difference then lies between 0 and the image's height
    // and can't overflow. With `top` 200 and 100 rows, a box of rows 190 to 210 is cut to 200 to
    // 210 and fills image rows 0 to 10.
    if (!GeoIntersectRect(box, GetClipBox(), shown)) return;
    RasterFillRect(image, {shown.left, shown.top - top, shown.right, shown.bottom - top},
                   silhouette ? GreWhite : color);
}

bool CRasterDevice::PatBlt(const PIXELBOX& box, uint32_t rop)
{
    // Other codes leave the image as it is and still return true. While the silhouette is on,
    // BLACKNESS paints white too, since FillWith replaces the colour.
    if (rop == WHITENESS) FillWith(box, GreWhite);
    if (rop == BLACKNESS) FillWith(box, GreBlack);
    return true;
}

COLORVALUE CRasterDevice::GetPixel(POINT point)
{
    const int64_t row = int64_t(point.y) - top;
    // Just a band, whose height differs from the page's, answers rows outside itself with a
    // default colour here. For a whole image RasterGetPixel gets the row as it is.
    const bool isElsewhere = image.height != info.vertRes && (row < 0 || row >= image.height);
    return isElsewhere ? COLORVALUE{} : RasterGetPixel(image, {point.x, GeoSaturate(row)});
}

void CRasterDevice::SetPixel(POINT point, const COLORVALUE& color)
{
    // Not clipped here. Saturating keeps a far row far outside, where a 32-bit difference could
    // wrap.
    RasterSetPixel(image, {point.x, GeoSaturate(int64_t(point.y) - top)},
                   silhouette ? GreWhite : color);
}

bool CRasterDevice::BitBlt(const RECT& box, uint32_t, COutputDevice* source, const POINT* origin)
{
    // Without an origin the source is read from {0, 0}. With box.left 10 and from.x 5, column 12
    // takes source column 7.
    const POINT from = origin ? *origin : POINT{0, 0};
    ForEachPixel(*this, GeoPixelsOf(box), [&](POINT at) {
        SetPixel(at, source ? source->GetPixel({from.x + at.x - box.left, from.y + at.y - box.top})
                            : GreWhite);
    });
    return true;
}

bool CRasterDevice::StretchBlt(const PIXELBOX& box, uint32_t, COutputDevice* source,
                               const PIXELBOX& part)
{
    // Set up from the full box, not from its visible part, so clipping doesn't shift which source
    // pixel a column or row takes.
    const SAMPLING columns{box.left, box.right, part.left, part.right};
    const SAMPLING rows{box.top, box.bottom, part.top, part.bottom};
    ForEachPixel(*this, box, [&](POINT at) {
        SetPixel(at, source ? source->GetPixel({columns.SourceOf(at.x), rows.SourceOf(at.y)})
                            : GreWhite);
    });
    return true;
}

bool CRasterDevice::StretchRaster(const PIXELBOX& box, uint32_t, const CRaster& source,
                                  const PIXELBOX& part, const PIXELBOX& piece)
{
    PIXELBOX shown;
    // `piece` chooses the pixels to draw, while `box` and `part` alone set the scale; pieces drawn
    // one by one therefore join without a shift. A piece that is out of sight counts as drawn.
    if (!GeoIntersectRect(piece, GetClipBox(), shown)) return true;
    // Whole rows can be copied only if both sides have 3 bytes per pixel and no pixel needs a
    // decision. Masks and silhouettes take the slower way below, which looks at each pixel.
    if (source.bitsPerPixel == 24 && image.bitsPerPixel == 24 && source.HasPixels() &&
        image.HasPixels() && !source.IsMask() && !silhouette) {
        // The sample covers just `shown`, so its row 0 belongs at image row shown.top - top,
        // starting at byte 3 * shown.left.
        const CRaster sampled = RasterSample(source, part, box, shown);
        for (int32_t y = 0; y < sampled.height; ++y)
            std::memcpy(image.Row(shown.top - top + y) + 3 * ptrdiff_t{shown.left}, sampled.Row(y),
                        3 * size_t(sampled.width));
        return true;
    }
    const SAMPLING columns{box.left, box.right, part.left, part.right};
    const SAMPLING rows{box.top, box.bottom, part.top, part.bottom};
    ForEachPixel(*this, shown, [&](POINT at) {
        const POINT from{columns.SourceOf(at.x), rows.SourceOf(at.y)};
        // Mask pixels are skipped, which leaves what the image held there.
        if (!RasterIsMaskPixel(source, from)) SetPixel(at, RasterGetPixel(source, from));
    });
    return true;
}

// ---- the context ----

CRasterRenderContext::CRasterRenderContext(CRaster image, SIZE resolution)
    : CRasterRenderContext(new CRasterDevice(std::move(image), resolution))
{
}

CRasterRenderContext::CRasterRenderContext(CRaster band, int32_t top, int32_t totalHeight,
                                           SIZE resolution)
    : CRasterRenderContext(new CRasterDevice(std::move(band), top, totalHeight, resolution))
{
}

CRasterRenderContext::CRasterRenderContext(CRasterDevice* made)
    : CRenderContext(RC_RASTER), raster(made)
{
    // The base and `raster` refer to the same device, so what is drawn through the context shows
    // up in GetImage.
    AttachDevice(made);
}
