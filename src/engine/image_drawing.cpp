// Boxes come in model units. Where a software clip is on, it draws in place of the device.
#include "engine/image_drawing.h"

#include "engine/device/device_clipper.h"
#include "engine/device/output_device.h"
#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/turned_place.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "raster/packed_dib.h"
#include "raster/pixel_reader.h"
#include "raster/raster_sampling.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace
{

constexpr int32_t After(int32_t last)
{
    return GeoSaturate(int64_t(last) + 1);
}

// The whole image, or a part of it pressed into its edges.
PIXELBOX ClampPart(const CRaster& image, const PIXELBOX* part)
{
    const int32_t right = std::max(image.width - 1, 0);
    const int32_t bottom = std::max(image.height - 1, 0);
    if (!part) return {0, 0, right, bottom};
    return {std::clamp(part->left, 0, right), std::clamp(part->top, 0, bottom),
            std::clamp(part->right, 0, right), std::clamp(part->bottom, 0, bottom)};
}

bool IsUpright(const std::array<POINT, 4>& place)
{
    const auto& [topLeft, bottomLeft, bottomRight, topRight] = place;
    return bottomLeft.x == topLeft.x && topRight.y == topLeft.y && topRight.x == bottomRight.x &&
           bottomLeft.y == bottomRight.y && bottomRight.x >= topLeft.x &&
           bottomRight.y >= topLeft.y;
}

// The pixels of a row from `first` on.
void SampleRow(const CRaster& image, const CPixelReader& reader, const TURNEDROW& row,
               int32_t first, std::span<uint8_t> to)
{
    const size_t count = to.size() / sizeof(BGR);
    if (image.bitsPerPixel != 24) {
        for (size_t i = 0; i < count; ++i) {
            const BGR color = reader.Read(row.SourceOf(first + int32_t(i)));
            std::memcpy(&to[i * sizeof color], &color, sizeof color);
        }
        return;
    }
    // The commonest images, and the largest ones.
    constexpr int64_t kHalf = int64_t(1) << (TURNEDROW::kFractionBits - 1);
    const int64_t skipped = int64_t(first) - row.left;
    int64_t column = row.column + skipped * row.columnStep + kHalf;
    int64_t line = row.line + skipped * row.lineStep + kHalf;
    const uint8_t* const top = image.Row(0);
    const int64_t rowSize = image.bytesPerRow;
    uint8_t* out = to.data();
    for (size_t i = 0; i < count; ++i, out += sizeof(BGR)) {
        std::memcpy(out,
                    top - (line >> TURNEDROW::kFractionBits) * rowSize +
                        (column >> TURNEDROW::kFractionBits) * int64_t(sizeof(BGR)),
                    sizeof(BGR));
        column += row.columnStep;
        line += row.lineStep;
    }
}

// Whether there is anything to draw on. The device is prepared then.
bool PrepareBlit(CRenderContext& context)
{
    COutputDevice* const device = context.GetDevice();
    if (!(context.outputFlags & OUTPUT_ON) || !device || device->info.kind == 0 ||
        !(device->info.caps & DEVCAPS_BITBLT))
        return false;
    device->context = &context;
    device->rop2 = context.rop2;
    return true;
}

// Measures the box first if bounds are wanted.
bool PrepareBlit(CRenderContext& context, const RECT& box)
{
    if (context.outputFlags & OUTPUT_BOUNDS) context.SetBounds(box);
    return PrepareBlit(context);
}
bool PrepareBlit(CRenderContext& context, const PIXELBOX& box)
{
    return PrepareBlit(context, GeoBoundsOf(box));
}

RECT MapToDevice(const CRenderContext& context, RECT box)
{
    if (context.IsInputInModelSpace()) CoordMapModelToDeviceRect(context, box);
    return box;
}
PIXELBOX MapToDevice(const CRenderContext& context, const PIXELBOX& box)
{
    return GeoPixelsUnder(MapToDevice(context, GeoBoundsOf(box)));
}

// Lets the clipper draw where there is one, else the device.
template <class Draw> auto OnTarget(const CRenderContext& context, Draw draw)
{
    CDeviceClipper* const clipper = context.GetClipper();
    return clipper ? draw(*clipper) : draw(*context.GetDevice());
}

bool StretchPiece(CRenderContext& context, const PIXELBOX& box, uint32_t rop, const CRaster& image,
                  const PIXELBOX& part, const PIXELBOX& piece)
{
    return OnTarget(context,
                    [&](auto& to) { return to.StretchRaster(box, rop, image, part, piece); });
}

// The whole box is the image's place; the clip only hides.
bool StretchRaster(CRenderContext& context, const PIXELBOX& box, uint32_t rop, const CRaster& image,
                   const PIXELBOX& part)
{
    PIXELBOX visible;
    return !GeoIntersectRect(box, context.GetDeviceClipRect(), visible) ||
           StretchPiece(context, box, rop, image, part, visible);
}

bool DrawRows(CRenderContext& context, const CTurnedPlace& place, uint32_t rop,
              const CRaster& image, const PIXELBOX& visible)
{
    const bool hasHoles = image.IsMask();
    const bool sendsMask =
        hasHoles && rop == SRCCOPY && context.GetDevice()->info.caps & DEVCAPS_DISPLAY;
    const CPixelReader reader(image);
    CRaster samples = RasterMake(visible.right - visible.left + 1, 1, 24);
    if (!samples) return true;
    if (sendsMask) RasterInitMask(samples, true);

    TURNEDROW row;
    for (int32_t y = visible.top; y <= visible.bottom && place.FindRow(y, row); ++y) {
        const int32_t left = std::max(row.left, visible.left);
        const int32_t count = std::min(row.right, visible.right) - left + 1;
        if (count <= 0) continue;
        const auto send = [&](int32_t from, int32_t to) { // the first one, and that after the last
            const PIXELBOX box{left + from, y, left + to - 1, y};
            return from == to ||
                   StretchPiece(context, box, rop, samples, {from, 0, to - 1, 0}, box);
        };
        SampleRow(image, reader, row, left, {samples.Row(0), size_t(count) * sizeof(BGR)});
        int32_t sent = 0; // and holes passed
        for (int32_t i = 0; i < count && hasHoles; ++i) {
            const bool isClear = RasterIsMaskPixel(image, row.SourceOf(left + i));
            if (sendsMask) {
                RasterSetMaskBit(samples, {i, 0}, !isClear);
            } else if (isClear) {
                if (!send(sent, i)) return false;
                sent = i + 1;
            }
        }
        if (!send(sent, count)) return false;
    }
    return true;
}

// Where an image is enlarged, a block of pixels shows one of its own. The image's edges cut through
// blocks: what all rows of a block have goes at once, the rest row by row.
bool DrawBlocks(CRenderContext& context, const CTurnedPlace& place, uint32_t rop,
                const CRaster& image, const PIXELBOX& visible)
{
    const int32_t size = place.GetBlockSize();
    const POINT corner{place.GetBox().left, place.GetBox().top};
    const int32_t origin = visible.left - (visible.left - corner.x) % size;
    const auto startOf = [&](int32_t i) { return GeoSaturate(origin + int64_t(i) * size); };
    CRaster samples = RasterMake((visible.right - visible.left) / size + 2, 1, 24);
    if (!samples) return true;
    const CPixelReader reader(image);
    std::vector<bool> isClear(size_t(samples.width));
    // Blocks that are cut go by themselves, so that the others keep their size.
    const auto send = [&](const PIXELBOX& piece) {
        if (piece.left > piece.right) return true;
        const auto isWhole = [&](int32_t i) {
            return startOf(i) >= piece.left && startOf(i + 1) - 1 <= piece.right;
        };
        const int32_t end = (piece.right - origin) / size + 1;
        int32_t from = (piece.left - origin) / size, to;
        for (; from < end; from = to) {
            to = from + 1;
            if (isClear[size_t(from)]) continue;
            while (to < end && isWhole(from) && isWhole(to) && !isClear[size_t(to)])
                ++to;
            const PIXELBOX box{std::max(startOf(from), piece.left), piece.top,
                               std::min(startOf(to) - 1, piece.right), piece.bottom};
            if (!StretchPiece(context, box, rop, samples, {from, 0, to - 1, 0}, box)) return false;
        }
        return true;
    };

    std::vector<TURNEDROW> rows;
    int64_t top = visible.top - (visible.top - corner.y) % size;
    for (; top <= visible.bottom; top += size) {
        PIXELBOX shared{visible.left, std::max(int32_t(top), visible.top), visible.right,
                        std::min(GeoSaturate(top + size - 1), visible.bottom)};
        rows.resize(size_t(shared.bottom - shared.top + 1));
        for (size_t i = 0; i < rows.size(); ++i) {
            if (!place.FindRow(shared.top + int32_t(i), rows[i])) return true;
            shared.left = std::max(shared.left, rows[i].left);
            shared.right = std::min(shared.right, rows[i].right);
        }
        for (int32_t i = 0; i < samples.width; ++i) {
            const POINT source = place.FindSource(
                {GeoSaturate(int64_t(startOf(i)) + size / 2), GeoSaturate(top + size / 2)});
            const BGR color = reader.Read(source);
            std::memcpy(samples.Row(0) + size_t(i) * sizeof color, &color, sizeof color);
            isClear[size_t(i)] = RasterIsMaskPixel(image, source);
        }
        if (!send(shared)) return false;
        if (shared.left > shared.right) { // nothing: each row goes alone
            shared.right = visible.right;
            shared.left = After(shared.right);
        }
        for (int32_t y = shared.top; y <= shared.bottom; ++y) {
            const TURNEDROW& row = rows[size_t(y - shared.top)];
            const int32_t left = std::max(row.left, visible.left);
            const int32_t right = std::min(row.right, visible.right);
            if (!send({left, y, std::min(right, shared.left - 1), y}) ||
                !send({shared.right + 1, y, right, y})) {
                return false;
            }
        }
    }
    return true;
}

// The stretches of an upright image between its clear pixels, each as it lies in the whole one.
bool DrawOpaqueParts(CRenderContext& context, const PIXELBOX& box, uint32_t rop,
                     const CRaster& image, const PIXELBOX& part, const PIXELBOX& visible)
{
    CRaster opaque = image;
    opaque.mask.clear();
    opaque.onesAreClear = false;
    if (opaque.kind == RASTER_MASK) opaque.kind = RASTER_DIB;
    const SAMPLING columns{box.left, box.right, part.left, part.right};
    const SAMPLING rows{box.top, box.bottom, part.top, part.bottom};
    PIXELBOX piece = visible;
    for (; piece.top <= visible.bottom; piece.top = After(piece.bottom)) {
        const int32_t source = rows.SourceOf(piece.top);
        piece.bottom = piece.top; // and the rows that show the same
        while (piece.bottom < visible.bottom && rows.SourceOf(piece.bottom + 1) == source)
            ++piece.bottom;
        piece.left = visible.left;
        for (int32_t x = visible.left; x <= visible.right + 1; ++x) {
            if (x <= visible.right && !RasterIsMaskPixel(image, {columns.SourceOf(x), source}))
                continue;
            piece.right = x - 1;
            if (piece.left < x && !StretchPiece(context, box, rop, opaque, part, piece))
                return false;
            piece.left = x + 1;
        }
    }
    return true;
}

bool DrawTurned(CRenderContext& context, const CTurnedPlace& place, uint32_t rop,
                const CRaster& image, const PIXELBOX& visible)
{
    return place.GetBlockSize() == 1 ? DrawRows(context, place, rop, image, visible)
                                     : DrawBlocks(context, place, rop, image, visible);
}

} // namespace

// ---- 1:1 copies ----

bool GreDrawRaster(CRenderContext& context, const RECT& box, uint32_t rop, const CRaster& image,
                   const POINT* origin)
{
    if (!PrepareBlit(context, box)) return true;
    const RECT target = MapToDevice(context, box);
    RECT visible;
    if (!GeoIntersectRect(target, GeoRectOf(context.GetDeviceClipRect()), visible)) return true;
    POINT from = origin ? *origin : POINT{0, 0};
    from.x = GeoSaturate(int64_t(from.x) + visible.left - target.left);
    from.y = GeoSaturate(int64_t(from.y) + visible.top - target.top);
    return OnTarget(context, [&](auto& to) { return to.DrawRaster(visible, rop, image, from); });
}

bool GreBlitFromContext(CRenderContext& context, const RECT& box, uint32_t rop,
                        const CRenderContext* source, const POINT* origin)
{
    if (!PrepareBlit(context, box)) return true;
    const RECT target = MapToDevice(context, box);
    POINT from = origin ? *origin : POINT{0, 0};
    if (source) CoordMapModelToDevicePoint(*source, from);
    COutputDevice* sourceDevice = source ? source->GetDevice() : nullptr;
    return OnTarget(context, [&](auto& to) { return to.BitBlt(target, rop, sourceDevice, &from); });
}

// ---- stretched images ----

bool GreDrawImage(CRenderContext& context, const PIXELBOX& box, uint32_t rop, const CRaster& image,
                  const PIXELBOX* part)
{
    return !PrepareBlit(context, box) ||
           StretchRaster(context, MapToDevice(context, box), rop, image, ClampPart(image, part));
}

// The corners run from the top left one down and on against the clock.
bool GreDrawImageTransformed(CRenderContext& context, const std::array<POINT, 4>& corners,
                             uint32_t rop, const CRaster& image, const PIXELBOX* part)
{
    if (context.outputFlags & OUTPUT_BOUNDS) {
        std::array<POINT, 4> onPage = corners;
        if (context.IsInputInModelSpace()) CoordMapModelToPage(context, onPage);
        context.bounds = GeoPointsBounds(onPage);
    }
    if (!PrepareBlit(context)) return true;
    const PIXELBOX whole = ClampPart(image, part);
    std::array<POINT, 4> place = corners;
    if (context.IsInputInModelSpace()) CoordMapModelToDevice(context, place);
    const PIXELBOX box = GeoPixelsUnder(GeoPointsBounds(place));
    // Only displays can draw a partly clear image whole.
    COutputDevice& device = *context.GetDevice();
    const bool isWhole = !image.IsMask() || device.info.caps & DEVCAPS_DISPLAY;
    if (IsUpright(place) && (isWhole || box.top == box.bottom))
        return StretchRaster(context, box, rop, image, whole);
    const CTurnedPlace turned(place, whole);
    PIXELBOX visible;
    if (!GeoIntersectRect(turned.GetBox(), context.GetDeviceClipRect(), visible)) return true;
    if (!context.GetClipper() && !GeoIntersectRect(visible, device.GetClipBox(), visible))
        return true;
    const auto draw = [&](const CRaster& plain) {
        return IsUpright(place) && !(device.info.caps & DEVCAPS_METAFILE)
                   ? DrawOpaqueParts(context, box, rop, plain, whole, visible)
                   : DrawTurned(context, turned, rop, plain, visible);
    };
    if (image.HasPlainPixels()) return draw(image);
    const CRaster unpacked = RasterUnpack(image);
    return !unpacked || draw(unpacked);
}

bool GreWalkTransformedImage(const CRenderContext& context, const std::array<POINT, 4>& corners,
                             const CRaster& image, const PIXELBOX* part, const PIXELBOX& box,
                             FunctionRef<bool(POINT source, POINT pixel)> visit)
{
    std::array<POINT, 4> place = corners;
    if (context.IsInputInModelSpace()) CoordMapModelToDevice(context, place);
    const PIXELBOX whole = ClampPart(image, part);
    const PIXELBOX all = GeoPixelsUnder(GeoPointsBounds(place));
    PIXELBOX shared;
    if (!image || !GeoIntersectRect(all, box, shared)) return false;
    const SAMPLING columns{all.left, all.right, whole.left, whole.right};
    const SAMPLING rows{all.top, all.bottom, whole.top, whole.bottom};
    const bool isUpright = IsUpright(place);
    const CTurnedPlace turned(place, whole);
    TURNEDROW row;
    bool visited = false;
    for (POINT at{0, shared.top}; at.y <= shared.bottom; ++at.y) {
        if (!isUpright && !turned.FindRow(at.y, row)) return visited;
        const int32_t left = isUpright ? shared.left : std::max(row.left, shared.left);
        const int32_t right = isUpright ? shared.right : std::min(row.right, shared.right);
        for (at.x = left; at.x <= right; ++at.x) {
            visited = true;
            const POINT source =
                isUpright ? POINT{columns.SourceOf(at.x), rows.SourceOf(at.y)} : row.SourceOf(at.x);
            if (!visit(source, at)) return true;
        }
    }
    return visited;
}

bool GreGetTransformedImagePixel(const CRenderContext& context, const std::array<POINT, 4>& corners,
                                 const CRaster& image, const PIXELBOX* part, POINT pixel,
                                 COLORVALUE& color)
{
    bool isOpaque = false;
    GreWalkTransformedImage(context, corners, image, part, {pixel.x, pixel.y, pixel.x, pixel.y},
                            [&](POINT source, POINT) {
                                isOpaque = !RasterIsMaskPixel(image, source);
                                if (isOpaque) color = RasterGetPixel(image, source);
                                return !isOpaque;
                            });
    return isOpaque;
}

bool GreStretchBlitFromContext(CRenderContext& context, const PIXELBOX& box, uint32_t rop,
                               const CRenderContext& source, const PIXELBOX& part)
{
    if (!PrepareBlit(context, box)) return true;
    const PIXELBOX target = MapToDevice(context, box);
    RECT from = GeoBoundsOf(part);
    CoordMapModelToDeviceRect(source, from);
    return OnTarget(context, [&](auto& to) {
        return to.StretchBlt(target, rop, source.GetDevice(), GeoPixelsUnder(from));
    });
}

// ---- fills and pixels ----

bool GrePatBlt(CRenderContext& context, const PIXELBOX& box, uint32_t rop)
{
    if (!PrepareBlit(context, box)) return true;
    const PIXELBOX target = MapToDevice(context, box);
    context.GetDevice()->fill = context.fill.Get();
    return OnTarget(context, [&](auto& to) { return to.PatBlt(target, rop); });
}

bool GreFillPixel(CRenderContext& context, POINT point, const COLORVALUE& color)
{
    if (context.outputFlags & OUTPUT_BOUNDS) context.SetBoundsToPoint(point);
    if (!PrepareBlit(context)) return true;
    if (context.IsInputInModelSpace()) CoordMapModelToDevicePoint(context, point);
    OnTarget(context, [&](auto& to) { to.SetPixel(point, color); });
    return true;
}

COLORVALUE GreGetPixel(const CRenderContext& context, POINT point)
{
    if (!context.GetDevice()) return GreWhite;
    if (context.IsInputInModelSpace()) CoordMapModelToDevicePoint(context, point);
    return context.GetDevice()->GetPixel(point);
}

// ---- metafiles ----

bool GreDrawMetafile(CRenderContext& context, HMETAFILE metafile, const RECT& box,
                     uint32_t resolution)
{
    if (context.outputFlags & OUTPUT_BOUNDS) context.SetBounds(box);
    COutputDevice* const device = context.GetDevice();
    if (!(context.outputFlags & OUTPUT_ON) || !device ||
        !(device->info.caps & DEVCAPS_PLAYS_METAFILES))
        return true;

    const auto toDots = [&](int64_t units) { return units * resolution / kUnitsPerInch; };
    const int64_t left = toDots(box.left), top = toDots(box.top);
    const RECT frame{GeoSaturate(left), GeoSaturate(top),
                     GeoSaturate(left + toDots(int64_t(box.right) - box.left)),
                     GeoSaturate(top + toDots(int64_t(box.bottom) - box.top))};
    RECT target = box;
    if (context.IsInputInModelSpace()) {
        RECT extent = box;
        CoordMapModelToDeviceRect(context, target);
        CoordMapModelToDeviceVectorRect(context, extent);
        target.right = GeoSaturate(target.left + int64_t(extent.right) - extent.left);
        target.bottom = GeoSaturate(target.top + int64_t(extent.bottom) - extent.top);
        // A mapping that mirrors the page mirrors the picture in its place.
        if (context.GetModelToDevice().a < 0) std::swap(target.left, target.right);
        if (context.GetModelToDevice().d < 0) std::swap(target.top, target.bottom);
    }
    device->PlayMetafile(metafile, target, resolution ? &frame : nullptr);
    return true;
}
