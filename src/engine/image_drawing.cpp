// Boxes come in model units. Where a software clip is on, it draws in place of the device.
#include "engine/image_drawing.h"

#include "engine/bent_image.h"
#include "engine/dc_render_context.h"
#include "engine/device/device_clipper.h"
#include "engine/device/output_device.h"
#include "engine/engine_start.h"
#include "engine/image_ground.h"
#include "engine/image_pieces.h"
#include "engine/render_context.h"
#include "engine/value_guard.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "raster/device_bitmap.h"
#include "raster/dithering.h"
#include "raster/packed_dib.h"
#include "raster/pixel_reader.h"
#include "raster/raster_sampling.h"
#include "raster/raster_shrinking.h"

#include <algorithm>
#include <utility>

namespace
{

// The whole image, or a part of it pressed into its edges.
PIXELBOX ClampPart(const CRaster& image, const PIXELBOX* part)
{
    // Edges are inclusive, so ten columns give 0 to 9. An image without pixels gives 0 too, for
    // std::clamp needs a lower bound that isn't above the upper one.
    const int32_t right = std::max(image.width - 1, 0);
    const int32_t bottom = std::max(image.height - 1, 0);
    if (!part) return {0, 0, right, bottom};
    // Each edge is pressed in by itself. A mirrored part, whose left is beyond its right, stays
    // mirrored, and one that lies wholly outside shrinks to the nearest edge: 12 to 15 of ten
    // columns become 9 to 9.
    return {std::clamp(part->left, 0, right), std::clamp(part->top, 0, bottom),
            std::clamp(part->right, 0, right), std::clamp(part->bottom, 0, bottom)};
}

// Whether the part fills an upright box. Where its place mirrors it, its sides are swapped instead.
bool StandUpright(const std::array<POINT, 4>& place, PIXELBOX& part)
{
    // The comparison is exact: corners that are off by a single unit count as turned. The part is
    // then left as it came.
    const auto& [topLeft, bottomLeft, bottomRight, topRight] = place;
    if (bottomLeft.x != topLeft.x || topRight.y != topLeft.y || topRight.x != bottomRight.x ||
        bottomLeft.y != bottomRight.y)
        return false;
    // Callers draw into the bounds of the corners, which no longer tell a direction, so the part
    // has to carry it. For a place that runs from x 100 to x 20, columns 0 to 9 become 9 to 0.
    if (bottomRight.x < topLeft.x) std::swap(part.left, part.right);
    if (bottomRight.y < topLeft.y) std::swap(part.top, part.bottom);
    return true;
}

// Whether there is anything to draw on. The device is prepared then.
bool PrepareBlit(CRenderContext& context)
{
    // False isn't a failure: the drawing functions below answer true then, as there is nothing to
    // do. After true they use GetDevice() without asking for null again, so this has to come
    // first.
    COutputDevice* const device = context.GetDevice();
    if (!(context.outputFlags & OUTPUT_ON) || !device || device->info.kind == 0 ||
        !(device->info.caps & DEVCAPS_BITBLT))
        return false;
    // Set anew before each drawing, so that the device doesn't go on with the context of an
    // earlier one.
    device->context = &context;
    device->rop2 = context.rop2;
    return true;
}

// Measures the box first if bounds are wanted.
bool PrepareBlit(CRenderContext& context, const RECT& box)
{
    // This comes before the check, so bounds are also gathered while output is off or no device is
    // there. The box is handed over unmapped.
    if (context.outputFlags & OUTPUT_BOUNDS) context.SetBounds(box);
    return PrepareBlit(context);
}
bool PrepareBlit(CRenderContext& context, const PIXELBOX& box)
{
    return PrepareBlit(context, GeoBoundsOf(box));
}

RECT MapToDevice(const CRenderContext& context, RECT box)
{
    // Input that is in device space already passes unchanged.
    if (context.IsInputInModelSpace()) CoordMapModelToDeviceRect(context, box);
    return box;
}
PIXELBOX MapToDevice(const CRenderContext& context, const PIXELBOX& box)
{
    // Goes through a rectangle of edges, since that is what the mapping takes, and back to the
    // pixels under it.
    return GeoPixelsUnder(MapToDevice(context, GeoBoundsOf(box)));
}

// Lets the clipper draw where there is one, else the device.
template <class Draw> auto OnTarget(const CRenderContext& context, Draw draw)
{
    // The clipper and the device are different types that share the names of their drawing
    // methods, hence the generic `draw`. Without a clipper the device must exist, which
    // PrepareBlit has checked.
    CDeviceClipper* const clipper = context.GetClipper();
    return clipper ? draw(*clipper) : draw(*context.GetDevice());
}

bool StretchPiece(CRenderContext& context, uint32_t rop, const PIXELBOX& box, const CRaster& image,
                  const PIXELBOX& part, const PIXELBOX& piece)
{
    // `box` is the place of the whole part and sets the scale; `piece` is the section of it that
    // gets drawn.
    return OnTarget(context,
                    [&](auto& to) { return to.StretchRaster(box, rop, image, part, piece); });
}

// Cuts up what shows of the image.
bool DrawPieces(
    CRenderContext& context, const CTurnedPlace& place, uint32_t rop, const CRaster& image,
    FunctionRef<bool(const CRaster& plain, const PIXELBOX& visible, ImagePieceSink)> cut)
{
    PIXELBOX visible;
    // An image that is wholly hidden counts as drawn. `visible` is narrowed twice: by the clip of
    // the context, and then by what the clipper or the device lets through.
    if (!GeoIntersectRect(place.GetBox(), context.GetDeviceClipRect(), visible)) return true;
    const CDeviceClipper* const clipper = context.GetClipper();
    COutputDevice& device = *context.GetDevice();
    const bool isSeen = clipper ? clipper->CutToShown(visible)
                                : GeoIntersectRect(visible, device.GetClipBox(), visible);
    if (!isSeen) return true;
    const auto draw = [&](const CRaster& plain) {
        // Bound to the image and to what is visible, so that the same cut can run twice: once to
        // tell the ground what will be covered, and once to draw.
        const auto cutPlain = [&](ImagePieceSink sink) { return cut(plain, visible, sink); };
        // The ground goes out before the pieces, because they have to cover it.
        if (device.info.kind == DEVKIND_METAFILE && rop == SRCCOPY && !context.DrawsFrontFirst())
            GreDrawImageGround(context, place, plain, visible, cutPlain);
        return cutPlain([&](const auto&... piece) { return StretchPiece(context, rop, piece...); });
    };
    // The cutters read single pixels, so packed images are unpacked for the length of this call.
    // One that can't be unpacked is left out, and the answer is still true, so that the caller
    // goes on.
    if (image.HasPlainPixels()) return draw(image);
    const CRaster unpacked = RasterUnpack(image);
    return !unpacked || draw(unpacked);
}

// Whether it is a photograph on a printer with black ink alone. Scans, bar codes, maps and
// screenshots have hardly a colour between dark and light, and stay sharp.
bool NeedsDots(const CRenderContext& context, const CRaster& image)
{
    // The grid has 64 * 64 = 4096 samples whatever the size of the image, and 4096 / 5 = 819 of
    // them must lie between dark and light.
    constexpr int32_t kSamples = 64, kShare = 5; // of a side; one of so many
    constexpr int kDark = 48, kLight = 176;
    if (!context.GetDevice()->HasBlackInkOnly() || !image.HasPlainPixels()) return false;
    const CPixelReader reader(image);
    int32_t between = 0;
    for (int32_t row = 0; row < kSamples; ++row) {
        for (int32_t column = 0; column < kSamples; ++column) {
            // The product is taken in 64 bits, for wide images. It stays below the width: with 10
            // columns, sample 63 reads column 9. Small images have pixels that are read several
            // times.
            const BGR color = reader.Read({int32_t(int64_t{column} * image.width / kSamples),
                                           int32_t(int64_t{row} * image.height / kSamples)});
            // A weighted brightness from 0 to 255. A grey of 100 counts as between; black with 0
            // and white with 255 don't.
            const int light = (color.r * 3 + color.g * 6 + color.b) / 10;
            between += light >= kDark && light < kLight;
        }
    }
    return between >= kSamples * kSamples / kShare;
}

// Whether it can be read from the device, and is there already.
bool KnowsBelow(const CRenderContext& context)
{
    // Tried out with a bitmap of one pixel, which its owner frees at once. Where the front is
    // drawn first, what belongs below isn't there yet.
    COutputDevice& device = *context.GetDevice();
    return !context.DrawsFrontFirst() && UNIQUEBITMAP(device.CreateBitmap(&device, 1, 1));
}

CRaster ReadBelow(const CRenderContext& context, const PIXELBOX& box)
{
    // Copies the box into a bitmap of its own size, so that its top left pixel comes to 0, 0. An
    // empty result makes the mixing in image_pieces.cpp leave out the band.
    const auto [width, height] = GeoCountPixels(box);
    const POINT corner{box.left, box.top};
    CMemoryRenderContext memory(context, uint32_t(width), uint32_t(height));
    if (!memory.HasBitmap()) return {};
    memory.GetDevice()->BitBlt({0, 0, width, height}, SRCCOPY, context.GetDevice(), &corner);
    CRaster below = RasterFromBitmap(UNIQUEBITMAP(memory.DetachBitmap(false)).get());
    // The mixing goes byte by byte through images of equal layout, so other depths are brought to
    // 24 bits.
    if (below.bitsPerPixel == 24) return below;
    return DibConvertRows(below, {0, 0, width - 1, height - 1}, {width, height}, 24, {0, 0});
}

// The whole box is the image's place; the clip only hides. Only displays show images with holes
// whole.
bool StretchRaster(CRenderContext& context, const PIXELBOX& box, uint32_t rop, const CRaster& image,
                   const PIXELBOX& part, bool hasHoles)
{
    PIXELBOX visible;
    if (!GeoIntersectRect(box, context.GetDeviceClipRect(), visible)) return true;
    const bool isShrunk = GreMergesPixels(context, rop, image, part, GeoCountPixels(box));
    // Shrunk pieces have been brought to the size of their place already. The guard holds the
    // setting until this function returns, so it covers the pieces and a ground below them.
    const ValueGuard nearest(context.GetDevice()->drawsNearest, isShrunk);
    if (isShrunk || (hasHoles && !(context.GetDevice()->info.caps & DEVCAPS_DISPLAY))) {
        // The corners run top left, bottom left, bottom right, top right, as in DrawPlaced. A
        // mirrored part needs nothing more, since its sides are swapped.
        const CTurnedPlace place({{{box.left, box.top},
                                   {box.left, box.bottom},
                                   {box.right, box.bottom},
                                   {box.right, box.top}}},
                                 part);
        // The inner `visible` hides the outer one on purpose: it is what DrawPieces has left after
        // the clipper or the device has cut it.
        return DrawPieces(
            context, place, rop, image,
            [&](const CRaster& plain, const PIXELBOX& visible, ImagePieceSink draw) {
                const auto below = [&](const PIXELBOX& piece) { return ReadBelow(context, piece); };
                return isShrunk ? GreCutShrunkUprightImage(box, plain, part, visible, below, draw)
                                : GreCutUprightImage(box, plain, part, visible, draw);
            });
    }
    return StretchPiece(context, rop, box, image, part, visible);
}

// The corners are those of the part, on the device.
bool DrawPlaced(CRenderContext& context, const std::array<POINT, 4>& corners, uint32_t rop,
                const CRaster& image, const PIXELBOX& part, bool hasTurnedNeighbours = false)
{
    const PIXELBOX box = GeoPixelsUnder(GeoPointsBounds(corners));
    // A copy, because StandUpright swaps the sides of a mirrored part.
    PIXELBOX upright = part;
    // Large pixels would end elsewhere than those of the neighbours. A single row has to, though.
    if ((!hasTurnedNeighbours || box.top == box.bottom) && StandUpright(corners, upright))
        return StretchRaster(context, box, rop, image, upright, image.IsMask());
    // From here on the corners count, not the box, which also holds pixels beside the image.
    const CTurnedPlace place(corners, part);
    const bool isShrunk = GreMergesPixels(context, rop, image, part, place.GetSize());
    const ValueGuard nearest(context.GetDevice()->drawsNearest, isShrunk);
    // With a mask, a row full of holes can go out as one piece. Elsewhere the cutter splits the
    // row at its holes. It matters just for images that aren't enlarged, for blocks are cut
    // without it.
    const bool keepsMask = rop == SRCCOPY && context.GetDevice()->info.caps & DEVCAPS_DISPLAY;
    return DrawPieces(
        context, place, rop, image,
        [&](const CRaster& plain, const PIXELBOX& visible, ImagePieceSink draw) {
            const auto below = [&](const PIXELBOX& piece) { return ReadBelow(context, piece); };
            return isShrunk ? GreCutShrunkTurnedImage(corners, plain, part, visible, below, draw)
                            : GreCutTurnedImage(place, plain, visible, keepsMask, draw);
        });
}

// Parts are collected before any is drawn, because the bounds of the whole decide what is visible
// and how many units share a pixel.
struct BENTPART {
    std::array<POINT, 4> place; // on the device
    PIXELBOX part;              // of the image
};

// Metafiles may be tens of thousands of units wide, and would not hold a pixel for each. So many
// have one together, across and down.
int32_t CountUnitsOfPixel(const CRenderContext& context, const PIXELBOX& box)
{
    // Rounds up: a longer side of 2048 units gives 2047 / 2048 + 1 = 1, one of 2049 gives 2, and
    // one of 30000 gives 14 + 1 = 15.
    constexpr int32_t kMostPixels = 2048; // of a side
    if (context.GetDevice()->info.kind != DEVKIND_METAFILE) return 1;
    const SIZE size = GeoCountPixels(box);
    return (std::max(size.cx, size.cy) - 1) / kMostPixels + 1;
}

// Neighbouring parts share pixels, which a raster operation must change only once.
bool CombineBentImage(CRenderContext& context, std::span<const BENTPART> parts, uint32_t rop,
                      const CRaster& image, const PIXELBOX& visible, int32_t units)
{
    // The parts are first put together in one image, which then goes out in pieces that don't
    // overlap. Its size rounds up, so that a rest of units gets a pixel too: 100 units at 15 to a
    // pixel make 99 / 15 + 1 = 7.
    const SIZE pixels = GeoCountPixels(visible);
    const SIZE size{(pixels.cx - 1) / units + 1, (pixels.cy - 1) / units + 1};
    const PIXELBOX whole{0, 0, size.cx - 1, size.cy - 1};
    CRaster bent = RasterMake(size.cx, size.cy, 24);
    if (!bent) return true;
    RasterInitMask(bent, true);
    // The corners are on the device already. Without this flag GreWalkTransformedImage would map
    // them a second time.
    const ValueGuard flags(context.outputFlags, context.outputFlags | OUTPUT_DEVICE_SPACE);
    // Answers true throughout, so that the walk goes on to its end. A clear pixel leaves what an
    // earlier part has put there; an opaque one replaces it and sets its mask bit, by which the
    // cut below tells it from a hole.
    const auto copyPixel = [&](POINT source, POINT at) {
        if (RasterIsMaskPixel(image, source)) return true;
        RasterSetPixel(bent, at, RasterGetPixel(image, source));
        RasterSetMaskBit(bent, at, true);
        return true;
    };
    // Taken by value, as the corners are moved here: they become relative to what is visible and
    // are divided by the units. With 15 units to a pixel, a corner 3000 units from the left comes
    // to 200.
    for (auto [place, part] : parts) {
        for (POINT& corner : place) {
            corner = {GeoSaturate((int64_t{corner.x} - visible.left) / units),
                      GeoSaturate((int64_t{corner.y} - visible.top) / units)};
        }
        // The walk keeps to `whole`, so copyPixel can't write beside the image. That a part has no
        // pixel there is no reason to stop, so its answer isn't used.
        GreWalkTransformedImage(context, place, image, &part, whole, copyPixel);
        if (!context.ContinueDrawing()) return false;
    }
    // The box may reach beyond what is visible, so that its pixels keep their full size: 7 pixels
    // of 15 units take 105 where 100 show. `visible` cuts off the rest.
    const PIXELBOX box{visible.left, visible.top,
                       GeoSaturate(visible.left + int64_t{size.cx} * units - 1),
                       GeoSaturate(visible.top + int64_t{size.cy} * units - 1)};
    return GreCutUprightImage(box, bent, whole, visible, [&](const auto&... piece) {
        return StretchPiece(context, rop, piece...);
    });
}

bool DrawBentImage(CRenderContext& context, const std::array<POINT, 4>& corners, uint32_t rop,
                   const CRaster& image, const PIXELBOX& whole)
{
    // The sink always answers true, so that no part is missing from the bounds.
    std::vector<BENTPART> parts;
    RECT bounds = kEmptyRect;
    GreBendImage(context, corners, whole, [&](const auto& place, const auto& part) {
        parts.push_back({place, part});
        GeoBoundsAddPoints(bounds, place);
        return true;
    });
    PIXELBOX visible;
    // Pixels are read one by one below, so an image that the caller couldn't unpack is left out.
    if (!image.HasPlainPixels() ||
        !GeoIntersectRect(GeoPixelsUnder(bounds), context.GetVisiblePixels(), visible))
        return true;
    const int32_t units = CountUnitsOfPixel(context, visible);
    // A plain copy may draw a shared pixel twice, for the later colour simply stays. Other
    // operations would act on their own result there.
    if (rop != SRCCOPY || units > 1)
        return CombineBentImage(context, parts, rop, image, visible, units);
    // Stops at the first part that fails or after which drawing shall not go on. With more than
    // one part, each is told that it has neighbours, so that they all round their edges in the
    // same way.
    return std::ranges::all_of(parts, [&](const BENTPART& bent) {
        return DrawPlaced(context, bent.place, rop, image, bent.part, parts.size() > 1) &&
               context.ContinueDrawing();
    });
}

} // namespace

// ---- from what another context draws on ----

bool GreBlitFromContext(CRenderContext& context, const RECT& box, uint32_t rop,
                        const CRenderContext* source, const POINT* origin)
{
    if (!PrepareBlit(context, box)) return true;
    const RECT target = MapToDevice(context, box);
    // The origin is in the units of the source, so the source's mapping applies to it and not that
    // of the target. Without a source the device gets null, and the point stays as it came.
    POINT from = origin ? *origin : POINT{0, 0};
    if (source) CoordMapModelToDevicePoint(*source, from);
    COutputDevice* sourceDevice = source ? source->GetDevice() : nullptr;
    return OnTarget(context, [&](auto& to) { return to.BitBlt(target, rop, sourceDevice, &from); });
}

// ---- stretched images ----

bool GreMergesPixels(const CRenderContext& context, uint32_t rop, const CRaster& image,
                     const PIXELBOX& part, SIZE place)
{
    // Measured from 0, since just the ratio matters: 100 columns of the part on 50 pixels are
    // shrunk. One direction is enough.
    const SAMPLING columns{0, place.cx - 1, part.left, part.right};
    const SAMPLING rows{0, place.cy - 1, part.top, part.bottom};
    const COutputDevice& device = *context.GetDevice();
    // The cheap questions come first and KnowsBelow last, because it makes a bitmap. Grey devices
    // mix images that are monochrome, others need many colours. Operations other than a copy keep
    // the pixels as they are.
    return (columns.IsShrunk() || rows.IsShrunk()) && rop == SRCCOPY &&
           (device.HasManyColors() || (device.HasGreys() && image.IsMonochrome())) &&
           (!image.IsMask() || KnowsBelow(context));
}

bool GreDrawImage(CRenderContext& context, const PIXELBOX& box, uint32_t rop, const CRaster& image,
                  const PIXELBOX* part)
{
    // One-bit images take few bytes whole, and players of metafiles find their holes.
    const bool hasHoles = !image.mask.empty();
    // The part is pressed into the image before it is used. The box is mapped after PrepareBlit,
    // which measures it unmapped.
    return !PrepareBlit(context, box) || StretchRaster(context, MapToDevice(context, box), rop,
                                                       image, ClampPart(image, part), hasHoles);
}

// The corners run from the top left one down and on against the clock.
bool GreDrawImageTransformed(CRenderContext& context, const std::array<POINT, 4>& corners,
                             uint32_t rop, const CRaster& image, const PIXELBOX* part)
{
    const bool isBent = context.IsInputInModelSpace() && CoordMapBendsLines(context);
    // The bounds are set here, and not by PrepareBlit, because the four corners enclose more
    // exactly what a box can't tell: a straight image is measured by its corners on the page, a
    // bent one by its curves.
    if (context.outputFlags & OUTPUT_BOUNDS) {
        std::array<POINT, 4> onPage = corners;
        if (context.IsInputInModelSpace()) CoordMapModelToPage(context, onPage);
        context.bounds = isBent ? GreMeasureBentImage(context, corners) : GeoPointsBounds(onPage);
    }
    if (!PrepareBlit(context)) return true;
    // Just bent images are unpacked here, as their pixels are read directly; DrawPieces does it
    // for the others. `plain` may refer to `unpacked`, which therefore has to live until the end.
    const CRaster unpacked = isBent && !image.HasPlainPixels() ? RasterUnpack(image) : CRaster();
    const CRaster& plain = unpacked ? unpacked : image;
    const PIXELBOX whole = ClampPart(image, part);
    // Decided once for the whole image and kept until the function returns, so that the parts of a
    // bent one can't differ in it.
    const ValueGuard dots(context.GetDevice()->drawsDots,
                          rop == SRCCOPY && NeedsDots(context, plain));
    if (isBent) return DrawBentImage(context, corners, rop, plain, whole);
    std::array<POINT, 4> place = corners;
    if (context.IsInputInModelSpace()) CoordMapModelToDevice(context, place);
    return DrawPlaced(context, place, rop, image, whole);
}

bool GreWalkTransformedImage(const CRenderContext& context, const std::array<POINT, 4>& corners,
                             const CRaster& image, const PIXELBOX* part, const PIXELBOX& box,
                             FunctionRef<bool(POINT source, POINT pixel)> visit)
{
    // Goes row by row from the top and hands the visitor the pixel of the image and the one on the
    // device. The answer is true as soon as one was visited, also when the visitor ended the walk.
    std::array<POINT, 4> place = corners;
    if (context.IsInputInModelSpace()) CoordMapModelToDevice(context, place);
    PIXELBOX whole = ClampPart(image, part);
    const bool isUpright = StandUpright(place, whole);
    const PIXELBOX all = GeoPixelsUnder(GeoPointsBounds(place));
    PIXELBOX shared;
    if (!image || !GeoIntersectRect(all, box, shared)) return false;
    // The scale comes from the whole place and not from the shared box, so that a pixel shows the
    // same colour whichever box is asked for.
    const SAMPLING columns{all.left, all.right, whole.left, whole.right};
    const SAMPLING rows{all.top, all.bottom, whole.top, whole.bottom};
    const CTurnedPlace turned(place, whole);
    TURNEDROW row;
    bool visited = false;
    for (POINT at{0, shared.top}; at.y <= shared.bottom; ++at.y) {
        // Upright images fill the shared box, so just turned ones need the ends of each row. A row
        // that isn't found ends the walk.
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
    // A box of one pixel, so at most one is visited. Where it is clear or beside the image,
    // `color` keeps its former value.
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
    // The part is in the units of the source and goes through its mapping, while the box went
    // through that of the target.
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
    // PrepareBlit doesn't hand over the fill, so it has to be set before the device draws with it.
    context.GetDevice()->fill = context.fill.Get();
    return OnTarget(context, [&](auto& to) { return to.PatBlt(target, rop); });
}

bool GreFillPixel(CRenderContext& context, POINT point, const COLORVALUE& color)
{
    // Noted before the point is mapped, like the boxes above. The outcome of SetPixel isn't passed
    // on.
    if (context.outputFlags & OUTPUT_BOUNDS) context.SetBoundsToPoint(point);
    if (!PrepareBlit(context)) return true;
    if (context.IsInputInModelSpace()) CoordMapModelToDevicePoint(context, point);
    OnTarget(context, [&](auto& to) { to.SetPixel(point, color); });
    return true;
}

COLORVALUE GreGetPixel(const CRenderContext& context, POINT point)
{
    // Reads from the device even where a clipper is on, and doesn't ask whether output is on.
    if (!context.GetDevice()) return GreWhite;
    if (context.IsInputInModelSpace()) CoordMapModelToDevicePoint(context, point);
    return context.GetDevice()->GetPixel(point);
}

// ---- metafiles ----

namespace
{

bool PlayMetafile(CRenderContext& context, HMETAFILE metafile, const RECT& box, const RECT* window)
{
    // Like PrepareBlit, but it asks for another capability, so the checks stand here again. True
    // also means that there was nothing to play.
    if (context.outputFlags & OUTPUT_BOUNDS) context.SetBounds(box);
    COutputDevice* const device = context.GetDevice();
    if (!(context.outputFlags & OUTPUT_ON) || !device ||
        !(device->info.caps & DEVCAPS_PLAYS_METAFILES))
        return true;

    RECT target = box;
    if (context.IsInputInModelSpace()) {
        // The place comes from mapping the box, the size from mapping it as a vector. With a left
        // edge at 100 and an extent of 300 the right one comes to 400, in 64 bits and pressed into
        // range.
        RECT extent = box;
        CoordMapModelToDeviceRect(context, target);
        CoordMapModelToDeviceVectorRect(context, extent);
        target.right = GeoSaturate(target.left + int64_t(extent.right) - extent.left);
        target.bottom = GeoSaturate(target.top + int64_t(extent.bottom) - extent.top);
        // A mapping that mirrors the page mirrors the picture in its place.
        if (context.GetModelToDevice().a < 0) std::swap(target.left, target.right);
        if (context.GetModelToDevice().d < 0) std::swap(target.top, target.bottom);
    }
    device->PlayMetafile(metafile, target, window);
    return true;
}

} // namespace

bool GreDrawMetafile(CRenderContext& context, HMETAFILE metafile, const RECT& box,
                     uint32_t resolution)
{
    // Position and size are converted separately, so that boxes of one size get frames of one size
    // wherever they lie. The differences are taken in 64 bits, as the edges may be far apart.
    const auto toDots = [&](int64_t units) { return units * resolution / kUnitsPerInch; };
    const int64_t left = toDots(box.left), top = toDots(box.top);
    const RECT frame{GeoSaturate(left), GeoSaturate(top),
                     GeoSaturate(left + toDots(int64_t(box.right) - box.left)),
                     GeoSaturate(top + toDots(int64_t(box.bottom) - box.top))};
    // A resolution of 0 passes no window at all.
    return PlayMetafile(context, metafile, box, resolution ? &frame : nullptr);
}

bool GreDrawMetafile(CRenderContext& context, HMETAFILE metafile, const RECT& box, SIZE extents)
{
    const RECT window{0, 0, extents.cx, extents.cy};
    return PlayMetafile(context, metafile, box, &window);
}
